import type { WaitingOn } from './project-statuses.ts';
import type { Task, ToolCall } from './records.ts';

/** What a waiting project waits on: the owner first, whatever else it waits on too. */
export function waitingOn(task: Task): WaitingOn | null {
  if (task.status !== 'waiting') return null;
  const pending = pendingCallsOf(task);
  if (pending.some(({ wait }) => wait === 'approval' || wait === 'answer')) return { on: 'you' };
  const [until] = pending.flatMap(({ wait, wakeAt }) => (wait === 'timer' && wakeAt ? [wakeAt] : [])).sort();
  if (until) return { on: 'timer', until };
  return { on: pending.some(({ wait }) => wait === 'tasks') ? 'helper' : 'you' };
}

/** The calls whose results a project waits for. */
export function pendingCallsOf({ waiting }: Pick<Task, 'waiting'>): ToolCall[] {
  return waiting?.calls.filter(({ state }) => state === 'pending') ?? [];
}
