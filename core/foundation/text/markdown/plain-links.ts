// Readers of Markdown differ in what they take for a link, and in where it ends. So a text is written such that all of them find the
// same ones in it, and who judges these has judged all.

import { utf8ToBytes } from '../../crypto.ts';
import { seenText } from '../unseen.ts';
import { ADDRESS } from './shown-text.ts';

/** A link or a picture that all of them understand */
export const PLAIN_LINK = /\[([^[\]\n]*)\]\(((?:[^\s<>()[\]]|\([^\s<>()[\]]*\))*)\)/g;
/** The same, or whatever else one of them could take for it */
const LINK_OR_LIKE = new RegExp(`(?<!!)(!*)${PLAIN_LINK.source}|(?<!!)!+(?=\\[)|\\](?=\\()`, 'g');

/** "plan.png" beside a text, or one within it */
const IN_A_FILE = /^(?:data:image\/|(?!\/\/)[\p{L}\d_./#%-]*$)/iu;
const MAILBOX = /^mailto:[\p{L}\p{N}.+_%-]+@[\p{L}\p{N}.-]+$/iu;
/** What a link has its reader write could be a letter of its own, and stand far below theirs. */
const LETTER = /mailto:[^\s<>()]*/gi;

/** Whatever is no link for all is words for all, and a picture that would be fetched is a link. Code stays as it is. */
export const withPlainLinks = (written: string): string =>
  wordsAndCode(seenText(written))
    .map((part, at) => (at % 2 === 1 ? part : wordsWithPlainLinks(part)))
    .join('');

/** A text in pieces: every other one is a block of code. There is none where some reader could see words in it. */
function wordsAndCode(text: string): string[] {
  const parts = text.split(CODE);
  const isClear = parts.every((part, at) => at % 2 === 1 || !MAY_HOLD_CODE.test(part));
  return isClear ? parts : [text];
}
const CODE = /^(```[\w+#.-]*\n(?:(?!.*```).*\n)*```)$/m;
const MAY_HOLD_CODE = /```|~~~|<(?!https?:)[!?/a-z]/i;

const wordsWithPlainLinks = (words: string): string =>
  words
    .replace(LETTER, (letter) => letter.replace(/\?.*/, ''))
    .replace(/<(https?:[^\s<>()[\]"'`]+)>/gi, '[$1]($1)')
    .replace(LINK_OR_LIKE, (like, mark = '', words?: string, target = '') => {
      if (words === undefined) return like === ']' ? '] ' : '';
      const address = plainTarget(target);
      if (address === null) return `[${words}] (${target})`;
      if (mark && IN_A_FILE.test(address)) return `![${words}](${address})`;
      const label = words.trim() ? words : mark && 'Picture';
      return label || !address ? `[${label}](${address})` : address;
    });

/** Null for what is no address that a link may have. */
function plainTarget(written: string): string | null {
  const target = written.replace(/\\(?=[!-/:-@[-`{-~])/g, '');
  if (IN_A_FILE.test(target) || MAILBOX.test(target)) return target;
  const address = target.replace(ODD_SIGN, inPercent);
  return IS_ADDRESS.test(address) ? address : null;
}

const IS_ADDRESS = new RegExp(`^${ADDRESS}$`, 'iu');
/** In an address, or at its end */
const ODD_SIGN = /[^\p{L}\p{M}\p{N}/&=%#@+$:.?,;!~_()-]|[:.?,;!~_]$/gu;
const inPercent = (sign: string): string =>
  Array.from(utf8ToBytes(sign), (byte) => `%${byte.toString(16).padStart(2, '0')}`).join('');

/** Also one that only some readers understand */
const ADDRESSES = new RegExp(`(<?)(?:(${ADDRESS})(\\)?)|https?:\\/\\/)`, 'giu');
/** What stands behind an address where all agree that it is over, and behind one in "<…>" */
const IS_OVER = /[.,;:!?*_~)’”"'`]{0,4}(?:[\s<>]|$)/y;
const IS_CLOSED = /[\s>]|$/y;
/** Within a line */
const LONGEST_CODE = 500;

export const addressesOf = (text: string): string[] =>
  [...text.matchAll(ADDRESSES)].flatMap(([, , address]) => address ?? []);

/**
 * A text with others in place of its addresses, and a gap behind each to which somebody could add what follows. `behind` one that
 * stands by itself, more may be told of it.
 */
export const withAddresses = (
  text: string,
  other: (address: string) => string,
  hasCode = true,
  behind = (_address: string) => '',
): string =>
  (hasCode ? wordsAndCode(text) : [text])
    .map((part, at) =>
      part.replace(ADDRESSES, (all: string, opening: string, address = '', close = '', start: number) => {
        // Nobody makes a link of what stands in code, and a gap could break it.
        if (at % 2 === 1) return address ? opening + other(address) + close : all;
        if (!address) return `${all} `;
        const end = opening ? IS_CLOSED : IS_OVER;
        end.lastIndex = start + all.length - (opening ? close.length : 0);
        const gap = end.test(part) ? '' : ' ';
        const link = other(address);
        const [before = ''] = part
          .slice(Math.max(0, start - LONGEST_CODE), start)
          .split('\n')
          .slice(-1);
        const isIn = (code: string) => before.endsWith(code) || part.startsWith(code, start + all.length);
        const [rest = ''] = part.slice(start + all.length).split('\n', 1);
        const isCode = before.split('`').length % 2 === 0 && rest.includes('`');
        const more = isIn('](') || isCode ? '' : behind(link);
        const told = isIn(more) ? '' : more;
        return opening ? opening + link + gap + close + told : link + close + told + gap;
      }),
    )
    .join('');
