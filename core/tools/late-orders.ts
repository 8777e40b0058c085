// What was ordered now is done now. A vorl that waits first may have been told to, by whoever wants it done while nobody looks.

import { type Clock, isRecent, MINUTE_MS } from '../foundation/clock.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Task } from '../foundation/vocabulary/records.ts';

const SOON_MS = 15 * MINUTE_MS;

/** Whether a project's order has become too old to open a door by it. A run of a routine is ordered as it begins. */
export function isLate({ store, clock }: { store: Store; clock: Clock }, task: Task | null): boolean {
  if (!task) return false;
  const { origin, originRef, createdAt } = store.getTask(task.parentId ?? '') ?? task;
  const orderedAt = store.getMessage(originRef ?? '')?.createdAt ?? (origin === 'vorl' ? null : createdAt);
  return !isRecent(SOON_MS, orderedAt, clock.now());
}
