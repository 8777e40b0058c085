// What an owner's words say about how things went.

import { keywordsOf, overlap } from '../../brains/memory/text-search.ts';

/**
 * Joins only the sources, so flags on the single patterns are lost and i applies to all. Each
 * pattern needs its own ^, as the alternatives share none.
 */
const anyOf = (patterns: RegExp[]) => new RegExp(patterns.map(({ source }) => source).join('|'), 'i');

/**
 * A bare "no" needs punctuation and then more words, so "No, the blue one" fits and "Nobody came"
 * doesn't.
 */
const CORRECTION_OPENINGS = anyOf([
  /^(?:no|nope|nah)[,.!:;—–]\s*\S/,
  /^actually[,:]?\s+\S/,
  /^i (?:meant|said)\s+\S/,
  /^(?:that's|that is|that isn't|this isn't|this is not)\s+(?:not\s+)?(?:what|how)\s+i\b/,
  /^not what i\s+(?:asked|meant|said|wanted)\b/,
]);

/**
 * Tested before the openings, because "nope, all good" would fit those as well.
 */
const POLITE_NO =
  /^(?:no|nope|nah)[,.!:;—–]?\s+(?:thanks|thank you|thx|worries|problem|rush|need|idea|that'?s (?:ok|okay|fine|all)|it'?s (?:ok|okay|fine)|i'?m (?:good|fine|ok|okay)|all good|not (?:yet|now|really)|i don'?t|i do not)\b/i;

const PRAISE_WORDS =
  /\b(?:great|perfect|thanks|thank you|love|awesome|brilliant|sounds good|looks good|nice)\b/i;

const THANKS_OPENINGS = anyOf([
  /^(?:thanks|thank you|thank u|thx|ty|cheers|perfect|great|awesome|amazing|brilliant|excellent|nice)\b/,
  /^(?:love (?:it|this|that)|well done|good job|looks (?:great|good))\b/,
  /^(?:that'?s (?:perfect|great|exactly|just what)|exactly what i (?:wanted|needed|was after))\b/,
]);

/**
 * The u flag is needed for \p, and in the next pattern it keeps each emoji whole instead of
 * splitting it into halves.
 */
const ONLY_EMOJI = /^[\p{Extended_Pictographic}\p{Emoji_Modifier}\p{Variation_Selector}\s]+$/u;
const THANKFUL_EMOJI = /[👍🙏❤🎉👏🙌]/u;

/** A phone's keyboard curls its apostrophes. */
const plain = (text: string): string => text.trim().replaceAll('’', "'");

/** A "no" that answers a question corrects nothing. */
export function looksLikeCorrection(text: string, previous: string | null): boolean {
  const said = plain(text);
  if (said.length > 300 || previous?.trim().endsWith('?') || POLITE_NO.test(said)) return false;
  // Only after "actually" does praise cancel a correction, and only within the first 80
  // characters: "Actually, that's perfect" is none.
  const praises = /^actually/i.test(said) && PRAISE_WORDS.test(said.slice(0, 80));
  return CORRECTION_OPENINGS.test(said) && !praises;
}

export function looksLikeThanks(text: string): boolean {
  const said = plain(text);
  // A message of nothing but emoji is judged by its emoji, any other by its opening words, so "🎉
  // x" isn't thanks.
  return said.length <= 140 && (ONLY_EMOJI.test(said) ? THANKFUL_EMOJI : THANKS_OPENINGS).test(said);
}

export function asksAgain(before: string, now: string): boolean {
  // Without duplicates, a word said twice before can't make up the two shared words by itself.
  const earlier = [...new Set(keywordsOf(before))];
  const later = keywordsOf(now);
  return earlier.filter((word) => later.includes(word)).length >= 2 && overlap(earlier, later) >= 0.5;
}
