// What the chat shows of a vorl's text. Whoever judges its links and whoever draws them find them by the same rules.

import { seenText, withoutUnseen } from '../unseen.ts';

const SIGNS = '\\p{L}\\p{M}\\p{N}/&=%#@+$}\\-';
/** "Porto_(city)" and "?size[]=4" */
const PAIRS = `\\([${SIGNS}:.?,;!~*_{]*\\)|\\[\\w*\\](?!\\()`;

/** A web address, without the signs that end a sentence. */
export const ADDRESS = `https?:\\/\\/(?:[${SIGNS}:.?,;!~*_{]|${PAIRS})*(?:[${SIGNS}]|${PAIRS})`;

/** "[words](address)" */
export const LINK = `\\[([^[\\]\\n]+)\\]\\((${ADDRESS})\\)`;

/** With the site that may be named behind it. Pictures stay as they are written. */
const LINKS = new RegExp(`(?<!!)${LINK}(?: \\([^\\s()]+\\))?`, 'gu');

/** Begins or ends code. */
export const isFence = (line: string): boolean => /^\s*`{3,}[^`]*$/.test(line);

/** A chat's text for who passes it on, without what they saw nothing of: many empty lines, and rows of blanks. */
export function copiedText(text: string): string {
  let isCode = false;
  const lines = seenText(text)
    .split('\n')
    .map((line) => {
      if (isFence(line)) isCode = !isCode;
      return (isCode ? line : line.replace(/(?<=\S)\s+/g, ' ')).trimEnd();
    });
  return lines.join('\n').replace(/\n{4,}/g, '\n\n\n');
}

/** A text as its owner saw it. Anything else could be a stranger's wish. */
export const shownText = (text: string): string =>
  withoutLinks(
    text
      .split(/\r?\n/)
      .filter((line) => !isFence(line))
      .join('\n')
      .replaceAll('![', '['),
  );

/** Without what stands behind its links, and the site that may be named there. */
export const withoutLinks = (text: string): string => withoutUnseen(text).replace(LINKS, '$1');
