/*
 * Keeps marks in a map, so tests need no `localStorage`.
 */
import type { Marks } from './marks.ts';

export function marksInMemory(): Marks {
  const marks = new Map<string, string | null>();
  return { get: (name) => marks.get(name) ?? null, set: (name, value) => void marks.set(name, value) };
}
