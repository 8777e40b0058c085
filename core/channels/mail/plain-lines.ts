// Text from outside as people see it: without characters that show nothing, and short enough for a line.

import { collapseSpaces, truncateTrimmed } from '../../foundation/text/text.ts';
import { seenText } from '../../foundation/text/unseen.ts';

export function clipLine(text: string, length = 200): string {
  return truncateTrimmed(collapseSpaces(seenText(text)), length);
}

/** Without blanks at the ends of its lines. Not by a pattern: that takes seconds on a long run of blanks. */
function trimLineEnds(text: string): string {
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
