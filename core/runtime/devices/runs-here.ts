// Projects and calls travel between the owner's devices, but only the one that started them runs them.
// Its mark stands in the key-value table, which doesn't travel, and names the vorl.

import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';

const markOf = (id: string) => ROW_KEYS.runsHere + id;

export function isHere(store: Store, id: string): boolean {
  return store.getKv(markOf(id)) !== null;
}

export function markHere(store: Store, id: string, vorlId: string): void {
  store.setKv(markOf(id), vorlId);
}

export function unmarkHere(store: Store, id: string): void {
  store.deleteKv(markOf(id));
}

export function projectsHere(store: Store): string[] {
  return store.listKv(markOf('task_')).map(({ key }) => key.slice(markOf('').length));
}

export function callsHere(store: Store): { callId: string; vorlId: string }[] {
  const marks = store.listKv(markOf('call_'));
  return marks.map(({ key, value }) => ({ callId: key.slice(markOf('').length), vorlId: value }));
}
