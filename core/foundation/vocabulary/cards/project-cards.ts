// The cards on which the owner follows a vorl's projects.

import type { DocumentRef } from '../message-data.ts';
import type { TaskOrigin, TaskStatus, WaitingOn } from '../project-statuses.ts';

export type TaskCardData = {
  taskId: string;
  title: string;
  status: TaskStatus;
  origin: TaskOrigin;
  steps?: number;
  startedAt?: string | null;
  /** The step that a running project is on. */
  now?: string | null;
  /** For whom or what it waits, and for a timer until when. */
  waitingOn?: WaitingOn['on'] | null;
  until?: string | null;
};

export type ResultCardData = {
  taskId: string;
  title: string;
  status: TaskStatus;
  document?: DocumentRef;
};

export type QuestionCardData = {
  status: 'open' | 'answered' | 'closed';
  options: string[];
  callId: string;
  taskTitle: string;
  answer?: string;
  /** A brain took what the owner wrote in the chat for the answer: they may have answered something else there. */
  isGuess?: true;
};
