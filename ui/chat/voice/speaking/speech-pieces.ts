// Cuts a text into the pieces that are said one after the other: each is made while the one before it plays.

import { ABBREVIATED } from './read-out.ts';
import { ADDRESS_WORDS, CODE_BLOCK, LINK, WEB_ADDRESS } from './speakable.ts';

/** A line break belongs to what follows it. */
const SENTENCE_END = /(?<![.!?…])[.!?…]+["')\]]*(?:[^\S\n]+|(?=\n)|$)|(?<!\n)(?=\n)/g;
const CLAUSE_MARK = /[,;:—–]\s+$/;
const CLAUSE_MIN_WORDS = 3;

/** In letters: what is made of the first words is waited for, and no voice makes more than 500 at once. */
const LONGEST = { first: 50, later: 70 };
/** A cut that leaves less behind isn't worth it. */
const REST = 15;
/** Before these, people breathe. */
const JOINTS =
  /^(?:and|or|but|so|because|if|when|while|where|which|who|that|to|for|with|in|on|at|from|than|as)\b/i;

/** A full stop behind these ends no sentence, nor one behind an initial; behind the others none if a number follows. */
const SHORT_WORD = new RegExp(`(?<![\\p{L}\\p{N}])(?:${ABBREVIATED}|dr|mr|mrs|ms|st|(?!i$)\\p{L})$`, 'iu');
const SHORT_WORD_OF_NUMBERS =
  /(?<=[\p{L},(] ?)Nos?$|\b(?:p|pp|ca|Jan|Feb|Mar|Apr|Jun|Jul|Aug|Sept?|Oct|Nov|Dec|Mon|Tues?|Wed|Thu(?:rs?)?|Fri|Sat|Sun)$/u;

/** The pieces of a text, blank ones too. Of one that may still grow, those that are sure by now. */
export function speechPieces(text: string, { isFirst = true, isGrowing = false } = {}): string[] {
  const heard = asHeard(text, isGrowing);
  const pieces: string[] = [];
  let start = 0;
  let isStillFirst = isFirst;
  const cut = (end: number, isOpen: boolean) => {
    for (const length of pieceLengths(heard.slice(start, end), isStillFirst, isOpen)) {
      const piece = text.slice(start, start + length);
      pieces.push(piece);
      start += length;
      if (piece.trim()) isStillFirst = false;
    }
  };
  for (const end of sentenceEnds(heard, isGrowing)) cut(end, false);
  cut(text.length, isGrowing);
  return pieces;
}

/** An unfinished link. */
const LINK_BEGUN = /\[[^[\]]*(?:\](?:\([^()]*(?:\([^()]*\)[^()]*)*)?)?$/;

/** The text, in which markup takes as much room as before, but has backticks for what isn't heard and no gaps. */
function asHeard(text: string, isGrowing: boolean): string {
  const whole = (markup: string, words: string) => words.replace(/\s/g, '_').padEnd(markup.length, '`');
  const heard = text
    .replace(CODE_BLOCK, (code) => whole(code, ''))
    .replace(LINK, (link, label) => whole(link, label))
    .replace(WEB_ADDRESS, (address) => whole(address, ADDRESS_WORDS))
    // "1 – 2 tablets"
    .replace(/(?<=\d) [–-] (?=\d|$)/g, '___');
  return isGrowing ? heard.replace(LINK_BEGUN, (link) => whole(link, '')) : heard;
}

/** "3." and "No." may go on, while the text grows. */
function* sentenceEnds(text: string, isGrowing: boolean): Generator<number> {
  for (const { index, 0: mark } of text.matchAll(SENTENCE_END)) {
    const end = index + mark.length;
    const before = text.slice(Math.max(0, index - 10), index);
    const isSure =
      end < text.length || (isGrowing && /\s$/.test(mark) && !SHORT_WORD_OF_NUMBERS.test(before));
    if (isSure && endsSentence(before, mark, text.charAt(end))) yield end;
  }
}

function endsSentence(before: string, mark: string, next: string): boolean {
  if (!mark.startsWith('.') || next === '\n') return true;
  if (SHORT_WORD.test(before) || /\p{Ll}/u.test(next)) return false;
  return !(SHORT_WORD_OF_NUMBERS.test(before) && /\d/.test(next));
}

/** How long the pieces of a sentence are, in all that was written. */
function* pieceLengths(sentence: string, isFirst: boolean, isOpen: boolean): Generator<number> {
  const words: string[] = sentence.match(/^\s*\S*\s*|\S+\s*/g) ?? [];
  for (let from = 0; from < words.length; ) {
    // No piece has more words than letters.
    const count = wordsAtOnce(words.slice(from, from + LONGEST.later + REST + 1), isFirst && from === 0);
    if (isOpen && from + count === words.length) break;
    yield words.slice(from, from + count).join('').length;
    from += count;
  }
}

/** How many of these words are said at once. */
function wordsAtOnce(words: string[], isFirst: boolean): number {
  const longest = isFirst ? LONGEST.first : LONGEST.later;
  let length = 0;
  const lengths = words.map((word) => (length += word.replaceAll('`', '').length));
  const head = words.slice(0, Math.max(1, lengths.filter((each) => each <= longest).length));
  const isClause = (word: string, at: number) => at + 1 >= CLAUSE_MIN_WORDS && CLAUSE_MARK.test(word);
  if (isFirst && head.some(isClause)) return head.findIndex(isClause) + 1;
  if (length <= longest + REST) return words.length;
  if (head.some(isClause)) return head.findLastIndex(isClause) + 1;
  const joint = head.findLastIndex((word) => JOINTS.test(word));
  return joint >= CLAUSE_MIN_WORDS ? joint : head.length;
}
