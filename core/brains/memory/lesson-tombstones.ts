// What the owner removed of a vorl's lessons, so that no device learns it again.

import type { Clock } from '../../foundation/clock.ts';
import { sha256Hex } from '../../foundation/crypto.ts';
import { parseJsonOr } from '../../foundation/storage/row-mapping.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { overlap, stemsOf } from './text-search.ts';

/** Remembers that a lesson was removed, by the hashes of its words: the text itself is gone. */
export function tombstoneLesson(store: Store, clock: Clock, vorlId: string, text: string): void {
  const stems = stemsOf(text);
  if (stems.length === 0) return;
  const hash = lessonHash(stems);
  store.db.run(
    'INSERT OR REPLACE INTO lesson_tombstones (id, vorl_id, hash, words_json, created_at) VALUES (?, ?, ?, ?, ?)',
    // The same on every device, so that two that remove the same lesson write the same row.
    `tomb_${sha256Hex(`${vorlId}|${hash}`).slice(0, 24)}`,
    vorlId,
    hash,
    JSON.stringify(wordHashes(stems)),
    clock.now().toISOString(),
  );
}

/** Whether the owner removed a lesson that says the same, or nearly. */
export function isForgotten(store: Store, vorlId: string, text: string): boolean {
  const stems = stemsOf(text);
  if (stems.length === 0) return false;
  const hash = lessonHash(stems);
  const words = wordHashes(stems);
  return store.db
    .all('SELECT hash, words_json FROM lesson_tombstones WHERE vorl_id = ?', vorlId)
    .some((removed) => removed.hash === hash || nearlyTheSame(words, parseJsonOr(removed.words_json, null)));
}

function lessonHash(stems: string[]): string {
  return sha256Hex(stems.toSorted().join(' ')).slice(0, 24);
}

function wordHashes(stems: string[]): string[] {
  return stems.toSorted().map((stem) => sha256Hex(stem).slice(0, 10));
}

function nearlyTheSame(words: string[], removed: unknown): boolean {
  return (
    Array.isArray(removed) && words.length >= 4 && removed.length >= 4 && overlap(words, removed) >= 0.75
  );
}
