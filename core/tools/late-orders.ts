// What was ordered now is done now. A vorl that sleeps first may have been told to, by whoever wants it done while nobody looks.

import { type Clock, isRecent, MINUTE_MS } from '../foundation/clock.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Task } from '../foundation/vocabulary/records.ts';
import type { ToolDescription } from './tool.ts';
import type { ToolName } from './tool-names.ts';

const SOON_MS = 15 * MINUTE_MS;

/** Whether a change in the house comes long after its order, or any other once the project has slept. */
export function isLate(
  { store, clock }: { store: Store; clock: Clock },
  task: Task | null,
  { owners }: ToolDescription,
): boolean {
  if (!owners || !task) return false;
  const first = store.getTask(task.parentId ?? '') ?? task;
  if (isRecent(SOON_MS, orderedAt(store, first), clock.now())) return false;
  const isInHouse = owners.letsIn || Boolean(owners.things?.length);
  return isInHouse || [task, first].some(({ id }) => hasSlept(store, id));
}

/** When the owner said what a project is for; a run of a routine is ordered as it begins. */
function orderedAt(store: Store, { origin, originRef, createdAt }: Task): string | null {
  const isPassedOn = origin === 'vorl';
  return store.getMessage(originRef ?? '')?.createdAt ?? (isPassedOn ? null : createdAt);
}

const hasSlept = (store: Store, taskId: string): boolean =>
  store
    .getTaskTranscript(taskId)
    .some(
      (entry) =>
        entry.role === 'assistant' &&
        entry.toolCalls.some(({ name }) => name === ('wait_until' satisfies ToolName)),
    );
