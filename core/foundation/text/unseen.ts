// Signs that no screen shows. They can hide words from a reader or turn a line around, and a row of them can hold a whole letter.

/** Tabs and line breaks are none of them. The last ones are no letters, but show as little. */
const SIGN = '[^\\P{Cc}\\t\\n]|\\p{DI}|[\\u2800\\ufff9-\\ufffc]';

/** What emojis, flags and some scripts need of them: one at a time, and none behind what is taken out. */
const NEEDED = [
  '(?<=[^\\s\\p{P}\\p{N}\\p{C}\\p{DI}\\p{ExtPict}\\p{EMod}\\p{sc=Latin}\\p{sc=Greek}\\p{sc=Cyrillic}\\u2800])[\\u061c\\u200c-\\u200f]',
  '(?<=[\\p{ExtPict}\\p{EMod}]\\ufe0f?)\\u200d(?=\\p{ExtPict})',
  '(?<=(?!\\p{EPres})\\p{ExtPict})\\ufe0f|\\ufe0f\\u20e3',
].join('|');

/** England, Scotland and Wales have a black flag with unseen letters behind it. */
const FLAGS = ['gbeng', 'gbsct', 'gbwls']
  .map((land) => [...land, '\x7f'].map((sign) => String.fromCodePoint(0xe0000 + sign.charCodeAt(0))))
  .map((tags) => `\u{1f3f4}${tags.join('')}`)
  .join('|');

const UNSEEN = new RegExp(SIGN, 'u');
const HIDING = new RegExp(`(${FLAGS})|(?=${SIGN})(?!${NEEDED}).`, 'gsu');

/** Whether anything in a text can't be seen, so that a card would read otherwise than the command runs. */
export const hasUnseen = (text: string): boolean => UNSEEN.test(text);

/** A text without what hides in it. */
export const withoutUnseen = (text: string): string => text.replace(HIDING, '$1');

/** Behind letters that are read from the right, all but one of these signs are at home. Elsewhere people would see "109" for "901". */
const TURNING = /[\u061c\u200f\u202b\u202e\u2067]/;
const FROM_THE_RIGHT = '(?=\\p{L})[\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufefc]';
const AT_HOME = new RegExp(`(?:^(?=\\P{L}*${FROM_THE_RIGHT})|${FROM_THE_RIGHT})\\P{L}*`, 'gu');
const withoutTurned = (line: string): string => {
  const at = line.replace(AT_HOME, (part) => part.replace(/[^\u202e]/g, ' ')).search(TURNING);
  return at >= 0 && /\p{N}/u.test(line.slice(at)) ? `${line.slice(0, at)}[numbers that run backwards]` : line;
};

/** Text from outside as people see it, with plain blanks and line breaks. */
export function seenText(text: string): string {
  const lines = text.replace(/\r\n?|[\u2028\u2029]/g, '\n').split('\n');
  return withoutUnseen(lines.map(withoutTurned).join('\n')).replace(/[^\P{Zs} ]/gu, ' ');
}
