// What of a text is said aloud.

import { collapseSpaces } from '../../../../core/foundation/text/text.ts';
import { readOut } from './read-out.ts';

/** One that was never closed reaches to the end. */
export const CODE_BLOCK = /```.*?(?:```|$)/gs;
/** A link or a picture, and its label. */
export const LINK = /!?\[([^[\]]*)\]\([^()]*(?:\([^()]*\)[^()]*)*\)/g;
export const WEB_ADDRESS = /https?:\/\/\S*[^\s.,:;!?'")\]>*_]/g;
/** How one is read. */
export const ADDRESS_WORDS = 'the link';

const HEADINGS_AND_BULLETS = /^ ?(?:(?:#{1,6}|[-*+•]|\[[ x]\]) )+/gim;
/** In the middle of a line it is an answer: "How many? 42. Why?" */
const LIST_NUMBER = /^1[.)] |(?<=\n ?)\d+[.)] /g;

/** "2\\*5" */
const ESCAPES = /\\(?=[!-/:-@[-`{-~])/g;
/** But "<not for Leo>" is none. */
const TAG = /<\/?[a-z][a-z\d]*(?:\s[^<>]*=[^<>]*)?\s*\/?>/gi;
const STRUCK_OUT = /~~[^~\n]+~~/g;
/** Without these words, a text could say the opposite: "❌ Grapefruit", "<5 kg", "5*3" */
const SIGNS: [RegExp, string][] = [
  // "1 500" with a blank that parts no words
  [/(?<=\d)[\u00a0\u2009\u202f](?=\d{3}(?!\d))/g, ''],
  [/(?<=\d)\*\*(?=\d)/g, '^'],
  [/(?<=\d)[*·✖]\ufe0f?(?=\d)|(?<=\d )[*✖]\ufe0f?(?= \d)/g, ' times '],
  [/[❌🚫⛔✖✗✘👎]\ufe0f?(?=[ *]*[\p{L}\p{N}])/gu, ' no: '],
  // "Nuts ❌, eggs ✅"
  [/ ?[❌🚫⛔✖✗✘👎]/gu, ' no'],
  [/(?<![-=])[-=]>/g, '→'],
  [/<=(?= ?\d)/g, '≤'],
  [/>=(?= ?\d)/g, '≥'],
  [/<(?= ?\d)/g, ' under '],
  [/>(?= ?\d)/g, ' over '],
];

/** Without markup, code and emoji; "" when there is nothing to say. */
export function plainWords(text: string): string {
  const written = text.replace(ESCAPES, '').replace(TAG, ' ');
  const plain = SIGNS.reduce((said, [sign, word]) => said.replace(sign, word), written)
    .replace(/```([^\n`]+)```/g, '$1')
    .replace(CODE_BLOCK, ' ')
    .replace(/[^\S\n]+/g, ' ')
    .replace(LINK, (found, label) => (found.startsWith('!') ? ' ' : label))
    .replace(WEB_ADDRESS, ADDRESS_WORDS)
    .replace(STRUCK_OUT, '')
    .replace(HEADINGS_AND_BULLETS, '')
    .replace(LIST_NUMBER, '')
    // A table's lines go, and its cells are parted.
    .replace(/^(?=.*\|)[ |:-]+$/gm, '')
    .replace(/^ ?\| ?| ?\| ?$/gm, '')
    .replace(/ ?\| ?/g, ', ')
    .replace(/[*`<>]|~~|[~#](?!\d)/g, '')
    // Inside a name it is part of it.
    .replace(/(?<![\p{L}\p{N}_])_+|(?<!_)_+(?![\p{L}\p{N}_])/gu, '')
    .replace(
      /\p{Extended_Pictographic}|\p{Emoji_Modifier}|\p{Regional_Indicator}|[\u200d\u20e3\ufe0f]/gu,
      '',
    );
  return /[\p{L}\p{N}]/u.test(plain) ? collapseSpaces(plain) : '';
}

/** The same as people read it, for a voice that knows only English. */
export const speakable = (text: string): string => readOut(inEnglish(plainWords(text)));

/** Without words in scripts that such a voice would spell. Where they are most of it, the rest would say something else. */
export function inEnglish(text: string): string {
  // "µ" belongs to no script.
  const others = /[^\P{L}\p{Script=Latin}\p{Script=Greek}\p{Script=Common}]+/gu;
  const english = text.replace(others, ' ');
  const wordsIn = (words: string) => words.match(/\p{L}+/gu)?.length ?? 0;
  if (english !== text && wordsIn(english) <= (text.match(others)?.length ?? 0)) return '';
  return collapseSpaces(english);
}
