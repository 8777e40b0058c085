import type { Task } from './records.ts';

export type WaitingOn = { on: 'you' | 'helper' } | { on: 'timer'; until: string };

/** What a waiting project waits on: the owner first, whatever else it waits on too. */
export function waitingOn({ status, waiting }: Task): WaitingOn | null {
  if (status !== 'waiting') return null;
  const pending = (waiting?.calls ?? []).filter(({ state }) => state === 'pending');
  if (pending.some(({ wait }) => wait === 'approval' || wait === 'answer')) return { on: 'you' };
  const [until] = pending.flatMap(({ wait, wakeAt }) => (wait === 'timer' && wakeAt ? [wakeAt] : [])).sort();
  if (until) return { on: 'timer', until };
  return { on: pending.some(({ wait }) => wait === 'tasks') ? 'helper' : 'you' };
}
