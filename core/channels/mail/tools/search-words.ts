import { parseAddressList } from '../addresses.ts';

const MOST_WORDS = 5;
const AROUND_WORDS = /^[\s"'“”„«»<>(),;]+|[\s"'“”„«»<>(),;]+$/g;

/** What each has to occur in a mail: the words, and the phrases that stand in quotes. */
export function searchWords(query: string): string[] {
  const pieces = query.match(/["“„«][^"“”„«»]+["“”»]|\S+/g) ?? [];
  return pieces.flatMap((piece) => withoutShortNumbers(bare(piece)) || []).slice(0, MOST_WORDS);
}

/** The address in "Kim Lee <kim@example.com>", as results show senders, or else the name. */
export function searchSender(text: string): string {
  return parseAddressList(text).addresses[0]?.address ?? bare(text);
}

function bare(text: string): string {
  return text.replace(AROUND_WORDS, '');
}

const SHORTEST_NUMBER = 4;

/** Whoever may look for "4", "48" and "482" finds a code that they never get to read. */
const withoutShortNumbers = (piece: string): string =>
  piece
    .split(/\s+/)
    .filter((word) => !/\d/.test(word) || (word.match(/[\p{L}\d]/gu) ?? []).length >= SHORTEST_NUMBER)
    .join(' ');
