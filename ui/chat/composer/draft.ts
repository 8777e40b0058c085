// What the owner is writing, and which parts of it they pasted: those may be anybody's words, and are no order of theirs.

import { MOST_PASTED, spansWithin, trimmed } from '../../../core/foundation/text/pasted.ts';
import { hasUnseen } from '../../../core/foundation/text/unseen.ts';
import type { Span } from '../../../core/foundation/vocabulary/message-data.ts';

export interface Draft {
  text: string;
  pasted: Span[];
}

export const EMPTY: Draft = { text: '', pasted: [] };

/** The draft after an edit: `isPasted` judges what was added in place of what, and what stood there before keeps its marks. */
export function edited(
  { text: before, pasted }: Draft,
  text: string,
  isPasted: (added: string, replaced: string) => boolean,
): Draft {
  const shorter = Math.min(before.length, text.length);
  let begin = 0;
  while (begin < shorter && before[begin] === text[begin]) begin++;
  let same = 0;
  while (same < shorter - begin && before.at(-1 - same) === text.at(-1 - same)) same++;

  const end = text.length - same;
  const replaced = before.slice(begin, before.length - same);
  const added: Span[] = end > begin && isPasted(text.slice(begin, end), replaced) ? [[begin, end]] : [];
  const kept = spansWithin(pasted, before.length - same, before.length);
  return { text, pasted: joined([...spansWithin(pasted, 0, begin), ...added, ...movedBy(end, kept)]) };
}

/** Two drafts for one field, the older first. */
export function together(older: Draft, newer: Draft): Draft {
  if (!older.text || !newer.text) return older.text ? older : newer;
  const text = `${older.text}\n`;
  return { text: text + newer.text, pasted: [...older.pasted, ...movedBy(text.length, newer.pasted)] };
}

/** What is left of a draft once its first words were sent. */
export const without = ({ text, pasted }: Draft, sent: string): Draft =>
  text.startsWith(sent)
    ? trimmed(text.slice(sent.length), spansWithin(pasted, sent.length, text.length))
    : { text, pasted };

/**
 * Some phones' keyboards paste without telling. Nobody types, swipes or dictates several lines at once, but a dictation may be corrected
 * over several.
 */
export const areLinesAtOnce = (added: string, replaced: string): boolean =>
  replaced === '' && added.trim().includes('\n');

/** "PT50 0002 …", "18h30" */
const MOST_LETTERS = 6;

/** A link, an address, a name, a number: who pastes one into their own words says them as they are. */
export function isAsTyped(text: string): boolean {
  const words = text.trim().split(/\s+/);
  const isNumber = () =>
    words.every((word) => /\d|^\P{L}*$/u.test(word)) && text.replace(/\P{L}/gu, '').length <= MOST_LETTERS;
  return !hasUnseen(text) && ((words.length === 1 && isOneThing(text.trim())) || isNumber());
}

const LONGEST_NAME = 30;
/** One sign says as much as a short word, and no blanks part them. */
const WORD_SIGN = /[\p{sc=Han}\p{sc=Hira}\p{sc=Kana}\p{sc=Thai}\p{sc=Lao}\p{sc=Khmr}\p{sc=Mymr}]/gu;

const isOneThing = (word: string): boolean =>
  /^(?:https?:\/\/\S+|[\w.+-]+@[\w.-]+)$/.test(word) || word.replace(WORD_SIGN, '...').length <= LONGEST_NAME;

const movedBy = (by: number, spans: Span[]): Span[] => spans.map(([from, to]) => [from + by, to + by]);

/** Parts that touch are one. Of too many, all between the first and the last counts as pasted. */
function joined(spans: Span[]): Span[] {
  const parts: Span[] = [];
  for (const [from, to] of spans) {
    const last = parts.at(-1);
    if (last?.[1] === from) last[1] = to;
    else parts.push([from, to]);
  }
  const [first, end] = [parts[0], parts.at(-1)];
  return first && end && parts.length > MOST_PASTED ? [[first[0], end[1]]] : parts;
}
