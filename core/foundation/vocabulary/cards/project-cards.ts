// The cards on which the owner follows a vorl's projects.

import type { DocumentRef } from '../message-data.ts';
import type { Task } from '../records.ts';
import type { WaitingOn } from '../waiting-on.ts';

export type TaskCardData = Pick<Task, 'title' | 'status' | 'origin'> & {
  taskId: string;
  steps?: number;
  startedAt?: string | null;
  /** The step that a running project is on. */
  now?: string | null;
  /** For whom or what it waits, and for a timer until when. */
  waitingOn?: WaitingOn['on'] | null;
  until?: string | null;
};

export type ResultCardData = Pick<Task, 'title' | 'status'> & {
  taskId: string;
  document?: DocumentRef;
};

export type QuestionCardData = {
  status: 'open' | 'answered' | 'closed';
  options: string[];
  callId: string;
  taskTitle: string;
  answer?: string;
};
