export type TaskOrigin = 'owner' | 'routine' | 'trigger' | 'proactive' | 'vorl';
export type TaskStatus = 'queued' | 'running' | 'waiting' | 'completed' | 'failed' | 'cancelled';

/** What a waiting project waits on. */
export type WaitingOn = { on: 'you' | 'helper' } | { on: 'timer'; until: string };

/** The project statuses in which there is still something to do. */
export const OPEN_STATUSES: TaskStatus[] = ['queued', 'running', 'waiting'];

/** The project statuses after which nothing more happens. */
export const FINISHED_STATUSES: ReadonlySet<TaskStatus> = new Set<TaskStatus>([
  'completed',
  'failed',
  'cancelled',
]);
