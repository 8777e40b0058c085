/*
 * Writes the result of one tool call into a waiting task and saves the task, which is queued again
 * once all its calls are done. It reads the task afresh from the store, so a caller may hold an
 * older copy.
 */
import type { RuntimeContext } from '../../brains/context.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { FINISHED_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { ToolCall } from '../../foundation/vocabulary/records.ts';
import { pendingCallsOf } from '../../foundation/vocabulary/waiting-on.ts';
import { doneCall } from '../../tools/call-records.ts';

export type CallResult = NonNullable<ToolCall['result']>;

/** Gives a pending call its result; with the last one the project goes on. False when nothing waits for it any more. */
export function settleCall(
  { store, context }: { store: Store; context: Pick<RuntimeContext, 'projects'> },
  taskId: string,
  callId: string,
  result: CallResult,
): boolean {
  const task = store.getTask(taskId);
  if (!task?.waiting || FINISHED_STATUSES.has(task.status)) return false;
  // A call that is no longer pending keeps the result it has.
  if (!pendingCallsOf(task).some(({ id }) => id === callId)) return false;

  const calls = task.waiting.calls.map((call) => (call.id === callId ? doneCall(call, result) : call));
  // With two calls, the first result leaves the task waiting and the second queues it.
  const isReady = calls.every(({ state }) => state === 'done');
  context.projects.save({ ...task, waiting: { calls }, status: isReady ? 'queued' : 'waiting' });
  return true;
}
