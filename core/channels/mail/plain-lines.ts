// Text from outside as people see it: without characters that show nothing, and short enough for a line.

import { collapseSpaces, truncateTrimmed } from '../../foundation/text/text.ts';

const BLANKS = /[\u00a0\u1680\u2000-\u200a\u202f\u205f\u3000]/g;

/** They show nothing, but can hide words from a reader or turn a line around. Tabs and line breaks are none of them. */
const INVISIBLE = new RegExp(
  `[${[
    '\\u0000-\\u0008\\u000b\\u000c\\u000e-\\u001f\\u007f-\\u009f\\u00ad\\u034f\\u061c\\u115f\\u1160\\u17b4\\u17b5',
    '\\u180b-\\u180f\\u200b-\\u200f\\u202a-\\u202e\\u2060-\\u206f\\u2800\\u3164\\ufe00-\\ufe0f\\ufeff\\uffa0',
    '\\ufff9-\\ufffc\\u{e0000}-\\u{e01ef}\\u{1d173}-\\u{1d17a}',
  ].join('')}]`,
  'gu',
);

export function stripInvisible(text: string): string {
  return text
    .replace(/\r\n?|[\u2028\u2029]/g, '\n')
    .replace(BLANKS, ' ')
    .replace(INVISIBLE, '');
}

export function clipLine(text: string, length = 200): string {
  return truncateTrimmed(collapseSpaces(stripInvisible(text)), length);
}

/** Without blanks at the ends of its lines. Not by a pattern: that takes seconds on a long run of blanks. */
export function trimLineEnds(text: string): string {
  return text
    .split('\n')
    .map((line) => line.trimEnd())
    .join('\n');
}

export function tidyText(text: string): string {
  return trimLineEnds(text)
    .replace(/^[ \t]{4,}/gm, '  ')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

const EMAIL_TAG = /<\s*(?:\/\s*)?emails?(?:[\s/][^>]*)?>/gi;

/** Takes out the tags that mark mail for a brain, until the halves around them form no new one. For short texts. */
export function stripEmailTags(text: string): string {
  let rest = text;
  for (let before = ''; before !== rest; rest = rest.replace(EMAIL_TAG, '')) before = rest;
  return rest;
}

/** "12,000" */
export function countText(count: number): string {
  return count.toLocaleString('en-US');
}
