// What of a text is said aloud, and in which pieces.

import { collapseSpaces } from '../../../../core/foundation/text/text.ts';

const SENTENCE_END = /(?<![.!?…])[.!?…]+["')\]]*(?:\s+|$)|\n+/g;
const CLAUSE_MARK = /[,;:—–]\s+/g;
const CLAUSE_MIN_WORDS = 3;
const CODE_BLOCK = /```.*?```/gs;

/** Without markup, code and emoji; "" when there is nothing to say. */
export function speakable(text: string): string {
  return collapseSpaces(
    text
      .replace(CODE_BLOCK, ' ')
      .replace(/`([^`]*)`/g, '$1')
      .replace(/!\[[^[\]]*\]\([^)]*\)/g, ' ')
      .replace(/\[([^[\]]*)\]\([^)]*\)/g, '$1')
      .replace(/https?:\/\/\S+/g, 'the link')
      .replace(/^\s{0,3}(?:#{1,6}|[-*+]|\d+[.)])\s+/gm, '')
      .replace(/[*_~>|#]/g, '')
      .replace(/\p{Extended_Pictographic}|\p{Emoji_Modifier}|\u200d|\ufe0f/gu, ''),
  );
}

/** Where the sentences of a text end. One that may still grow has no end yet at "3." or "Dr.". */
function* sentenceEnds(text: string, { isGrowing }: { isGrowing: boolean }): Generator<number, undefined> {
  for (const { index, 0: mark } of withCodeHidden(text).matchAll(SENTENCE_END)) {
    if (!isGrowing || /\s$/.test(mark)) yield index + mark.length;
  }
}

/** Cut in the middle, a block of code would no longer be known for one, and be read out. */
const withCodeHidden = (text: string) => text.replace(/```.*?(?:```|$)/gs, (code) => '`'.repeat(code.length));

/** Where the first clause worth saying ends, if that is before the limit; else the limit. 0 is none. */
function clauseEnd(text: string, limit: number): number {
  for (const { index, 0: mark } of withCodeHidden(text).matchAll(CLAUSE_MARK)) {
    if (limit > 0 && index + mark.length >= limit) break;
    if (text.slice(0, index).trim().split(/\s+/).length >= CLAUSE_MIN_WORDS) return index + mark.length;
  }
  return limit;
}

/** The start of a growing text, up to the end of its last whole sentence. */
export function completeSentences(text: string): string {
  return text.slice(0, [...sentenceEnds(text, { isGrowing: true })].at(-1) ?? 0);
}

/** The first that is worth saying of a growing text: a clause will do, so that the voice starts early. */
export function firstSpeechPiece(text: string): string {
  return text.slice(0, clauseEnd(text, sentenceEnds(text, { isGrowing: true }).next().value ?? 0));
}

/** A finished text in the pieces that are said one after the other. */
export function splitSpeech(text: string, mayBeginWithClause = true): string[] {
  const ends = [...sentenceEnds(text, { isGrowing: false }), text.length];
  if (mayBeginWithClause) ends.unshift(clauseEnd(text, ends[0] ?? 0));
  return ends.map((end, at) => text.slice(ends[at - 1] ?? 0, end)).filter((piece) => piece.trim());
}
