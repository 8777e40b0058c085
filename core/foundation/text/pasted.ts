// What an owner pastes may be anybody's words: it is never their order. Where it has to stay readable, as in what a project was
// begun with, it stands between ❝ and ❞.

import type { Span } from '../vocabulary/message-data.ts';
import type { Message } from '../vocabulary/records.ts';
import type { Stored } from '../vocabulary/stored.ts';
import { wordsOf } from './text.ts';

export const MOST_PASTED = 200;

/** The parts of a text that were pasted. */
export const pastedIn = ({ pasted }: Stored<{ pasted: Span[] }>): Span[] =>
  Array.isArray(pasted) && areSpans(pasted) ? pasted : [];

/** Whether these are parts of a text, one behind the other. */
export function areSpans(spans: unknown[]): spans is Span[] {
  let end = 0;
  return spans.every((span) => {
    const [from, to] = Array.isArray(span) ? span : [];
    const isNext = Number.isInteger(from) && Number.isInteger(to) && from >= end && to > from;
    end = to;
    return isNext;
  });
}

/** The same parts in a piece of the text. */
export const spansWithin = (spans: Span[], from: number, to: number): Span[] =>
  spans
    .map(([start, end]): Span => [Math.max(start, from) - from, Math.min(end, to) - from])
    .filter(([start, end]) => end > start);

/** A text with its edges trimmed, and where its pasted parts stand then. */
export function trimmed(text: string, pasted: Span[]): { text: string; pasted: Span[] } {
  const from = text.length - text.trimStart().length;
  const words = text.trim();
  return { text: words, pasted: spansWithin(pasted, from, from + words.length) };
}

/** All that the owner wrote: "Sum this up: ❝Dear customer, …❞" */
export function quotingPasted(text: string, pasted: Span[]): string {
  let end = 0;
  const parts = pasted.map(([from, to]) => {
    const typed = text.slice(end, from);
    end = to;
    return `${typed}❝${text.slice(from, to).replace(/[❝❞]/g, '"')}❞`;
  });
  return parts.join('') + text.slice(end);
}

/** The text as it was written, without the marks. */
export const unmarked = (written: string): string => written.replace(/[❝❞]/g, '');

/** What they said themselves: "Sum this up: _" */
export const withoutPasted = (text: string): string => text.replace(/❝[^❞]*(?:❞|$)/g, '_');

export const holdsPasted = (written: string): boolean => written.includes('❝');

export const partsPasted = (written: string): string[] =>
  [...written.matchAll(/❝([^❞]*)/g)].map(([, part = '']) => part);

/** "Trailrunner 5 by Passo Shoes" might as well be typed. */
export const areShort = (parts: string[]): boolean => wordsOf(parts.join(' ')).length <= 5;

/** Whether something longer was pasted, which could order anything. */
export const holdsLetter = (written: string): boolean => !areShort(partsPasted(written));

export const withoutLetters = (written: string): string =>
  holdsLetter(written) ? withoutPasted(written) : unmarked(written);

/** Whether something is missing in what the owner said themselves. */
export const lacksPasted = (text: string): boolean => /(?<![\p{L}\p{N}])_|_(?![\p{L}\p{N}])/u.test(text);

/** A message as its owner said it themselves. */
export function asSaid<Kept extends Pick<Message, 'text' | 'data'>>(message: Kept): Kept {
  const pasted = pastedIn(message.data);
  if (pasted.length === 0) return message;
  const written = quotingPasted(message.text, pasted);
  return { ...message, text: withoutPasted(written), data: { ...message.data, pasted: undefined, written } };
}

/** All of a message, with the marks. */
export const writtenBy = ({ text, data }: Pick<Message, 'text' | 'data'>): string =>
  String((data as Stored<{ written: string }>).written ?? quotingPasted(text, pastedIn(data)));
