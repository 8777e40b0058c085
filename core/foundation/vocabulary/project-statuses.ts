import type { TaskStatus } from './records.ts';

/** The project statuses in which there is still something to do. */
export const OPEN_STATUSES: TaskStatus[] = ['queued', 'running', 'waiting'];

/** The project statuses after which nothing more happens. */
export const FINISHED_STATUSES: ReadonlySet<TaskStatus> = new Set<TaskStatus>([
  'completed',
  'failed',
  'cancelled',
]);
