// What the chat shows of a vorl's text. The page finds links and code in it by the same rules.

import { withoutUnseen } from '../unseen.ts';

/** Begins or ends code. Nothing in such a line is shown. */
export const isFence = (line: string): boolean => line.trimStart().startsWith('```');

/** A text as its owner saw it. Anything else could be a stranger's wish. */
export const shownText = (text: string): string =>
  withoutLinks(
    text
      .split(/\r?\n/)
      .filter((line) => !isFence(line))
      .join('\n')
      .replaceAll('![', '['),
  );

/** Without what stands behind its links, and the site that may be named there. Pictures stay as they are written. */
export function withoutLinks(text: string): string {
  return withoutUnseen(text).split('\n').map(labelsIn).join('\n');
}

function labelsIn(line: string): string {
  const linkAt = linkFinder(line);
  const site = / \([^\s()]+\)/y;
  let shown = '';
  let end = 0;
  for (let at = line.indexOf('['); at >= 0; at = line.indexOf('[', Math.max(at + 1, end))) {
    const link = line[at - 1] === '!' ? null : linkAt(at);
    if (!link) continue;
    shown += line.slice(end, at) + link.label;
    site.lastIndex = link.end;
    end = site.test(line) ? site.lastIndex : link.end;
  }
  return shown + line.slice(end);
}

/** With one pair of parentheses inside another, the whole address is shown. */
const ADDRESS = /https?:\/\/(?:[^\s()[\]]|\([^\s()[\]]*\))+(?=\))/y;

/** Reads "[label](address)" at an opening bracket. Asked from left to right, it looks at each address once. */
export function linkFinder(line: string) {
  let closing = -1;
  let address = '';
  return (bracket: number) => {
    if (closing <= bracket) {
      const next = line.indexOf(']', bracket);
      closing = next < 0 ? line.length : next;
      ADDRESS.lastIndex = closing + 2;
      address = (line[closing + 1] === '(' && ADDRESS.exec(line)?.[0]) || '';
    }
    if (!address || closing === bracket + 1) return null;
    return { label: line.slice(bracket + 1, closing), address, end: closing + address.length + 3 };
  };
}
