// Years of messages take seconds to delete. They go in slices, so that Kelvo answers in between.

import { sleep } from '../clock.ts';
import type { Store } from './store.ts';

const markOf = (id: string) => `deleting:${id}`;

export interface Deletion {
  /** Other chats that go with it. */
  alongWith?: string[];
  endWork(): Promise<void>;
  /** Called once its work has ended. What is left takes seconds after years of use. */
  onEnded?(): void;
  /** The cascade that takes it away. */
  deleteRest(): void;
}

/** Deletes a vorl or a group. Cut off in the middle, it `isBeingDeleted` still at the next start. */
export async function deleteForGood(
  store: Store,
  id: string,
  { alongWith = [], endWork, onEnded, deleteRest }: Deletion,
): Promise<void> {
  store.setKv(markOf(id), '');
  await endWork();
  onEnded?.();
  let hasPaused = false;
  for (const chat of [id, ...alongWith]) {
    for (const _slice of store.deleteHistory(chat)) {
      hasPaused = true;
      await sleep(0);
    }
  }
  // The owner may have written meanwhile.
  if (hasPaused) await endWork();
  store.transaction(() => {
    deleteRest();
    store.deleteKv(markOf(id));
  });
}

export function isBeingDeleted(store: Store, id: string): boolean {
  return store.getKv(markOf(id)) !== null;
}
