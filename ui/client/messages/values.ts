// Readers for what a message carries in `data`: it comes from tools and models, so each value is checked.

import { truncateTrimmed } from '../../../core/foundation/text/text.ts';

export const nonBlankText = (value: unknown): string | null =>
  typeof value === 'string' && value.trim() ? value : null;

export const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);

/** The texts in a list that say something. */
export const textsIn = (value: unknown): string[] =>
  listOf(value).flatMap((entry) => nonBlankText(entry) ?? []);

export const numberOrNull = (value: unknown): number | null =>
  typeof value === 'number' && Number.isFinite(value) ? value : null;

export const httpUrlOrNull = (value: unknown): string | null =>
  typeof value === 'string' && /^https?:\/\//i.test(value) ? value : null;

export const httpsUrlOrNull = (value: unknown): string | null =>
  typeof value === 'string' && /^https:\/\//i.test(value) ? value : null;

export function clipText(value: unknown, max: number): string | null {
  const text = nonBlankText(value);
  return text && truncateTrimmed(text, max);
}

/** The value when it is one of the words, else null. */
export const oneOf = <Word extends string>(words: readonly Word[], value: unknown): Word | null =>
  words.find((word) => word === value) ?? null;
