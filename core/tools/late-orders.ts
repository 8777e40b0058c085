// What was ordered now is done now, and once. A vorl that waits first may have been told to, by whoever wants it done while nobody looks.

import { type Clock, isRecent, MINUTE_MS } from '../foundation/clock.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Task } from '../foundation/vocabulary/records.ts';

const SOON_MS = 15 * MINUTE_MS;

const MOST_OPENED = 100;

/** A helper does what its project was ordered to. */
const firstOf = (store: Store, task: Task): Task => store.getTask(task.parentId ?? '') ?? task;

/** Whether a project's order has become too old to open a door by it. A run of a routine is ordered as it begins. */
export function isLate({ store, clock }: { store: Store; clock: Clock }, task: Task | null): boolean {
  if (!task) return false;
  const { origin, originRef, createdAt } = firstOf(store, task);
  const orderedAt = store.getMessage(originRef ?? '')?.createdAt ?? (origin === 'vorl' ? null : createdAt);
  return !isRecent(SOON_MS, orderedAt, clock.now());
}

const openedFor = (store: Store, { vorlId }: Task): string[] =>
  store.getKvList<string>(ROW_KEYS.doorsOpened + vorlId);

const orderOf = (store: Store, task: Task): string => {
  const { id, originRef } = firstOf(store, task);
  return originRef ?? id;
};

/** Whether a door was opened for the order of a project before: since then they may have closed it and left. */
export const hasOpened = (store: Store, task: Task | null): boolean =>
  task !== null && openedFor(store, task).includes(orderOf(store, task));

export function noteOpened(store: Store, task: Task): void {
  const opened = [...openedFor(store, task), orderOf(store, task)];
  store.setKvJson(ROW_KEYS.doorsOpened + task.vorlId, opened.slice(-MOST_OPENED));
}
