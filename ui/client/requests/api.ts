import type { z } from 'zod';
import type { newVorlSchema, onboardingSchema } from '../../../api/schemas.ts';
import type { Decision } from '../../../api/views.ts';
import type { Reaction, Span, VoiceNote } from '../../../core/foundation/vocabulary/message-data.ts';
import { linkTo, request } from '../request.ts';

export type NewVorl = z.input<typeof newVorlSchema>;
export type FirstRun = z.input<typeof onboardingSchema>;

export interface SendOptions {
  /** The id of the message it answers. */
  replyTo?: string;
  pasted?: Span[];
  think?: boolean;
  /** The ids of uploads. */
  attachments?: string[];
  /** The id of the call that it was said on. */
  call?: string;
  /** The vorl was still speaking there. */
  talkedOver?: boolean;
  voiceNote?: Omit<VoiceNote, 'transcript'>;
}

/** How many messages a page of a chat holds. */
export const MESSAGE_PAGE = 200;

/** The core's routes for the chats and those who talk in them. Other things have clients of their own beside this one. */
export const api = {
  state: () => request('GET /api/state'),
  onboard: (answers: FirstRun) => request('POST /api/onboard', {}, answers),
  seen: () => request('POST /api/seen'),

  chats: () => request('GET /api/chats'),
  createVorl: (vorl: NewVorl) => request('POST /api/vorls', {}, vorl),
  vorl: (id: string) => request('GET /api/vorls/:id', { id }),
  introduce: (id: string) => request('POST /api/vorls/:id/introduce', { id }),
  markRead: (id: string) => request('POST /api/vorls/:id/read', { id }),
  /** Lets the brain get ready while the owner is still typing. */
  warm: (id: string) => request('POST /api/vorls/:id/warm', { id }),
  /** Stops the answer that the vorl is writing. */
  interrupt: (id: string) => request('POST /api/vorls/:id/interrupt', { id }),
  relationship: (id: string) => request('GET /api/vorls/:id/relationship', { id }),
  tasks: (id: string) => request('GET /api/vorls/:id/tasks', { id }),
  openTasks: (id: string) => request('GET /api/vorls/:id/tasks', { id, status: 'open' }),
  task: (taskId: string) => request('GET /api/tasks/:id', { id: taskId }),
  cancelTask: (taskId: string) => request('POST /api/tasks/:id/cancel', { id: taskId }),
  pendingApprovals: (id: string) => request('GET /api/vorls/:id/approvals', { id, status: 'pending' }),

  /** The newest page, or the newest before a time; oldest first. */
  messages: (id: string, before = '') =>
    request('GET /api/vorls/:id/messages', { id, limit: MESSAGE_PAGE, before }),
  send: (id: string, text: string, options: SendOptions = {}) =>
    request('POST /api/vorls/:id/messages', { id }, { text, ...options }),
  answer: (questionId: string, answer: string, pasted?: Span[]) =>
    request('POST /api/messages/:id/answer', { id: questionId }, { answer, pasted }),
  accept: (suggestionId: string) => request('POST /api/messages/:id/accept', { id: suggestionId }),
  dismiss: (suggestionId: string) => request('POST /api/messages/:id/dismiss', { id: suggestionId }),
  /** With `remember`, the owner isn't asked for such things again. */
  decide: (approvalId: string, decision: Decision, remember?: 'always') =>
    request('POST /api/approvals/:id', { id: approvalId }, { decision, remember }),
  /** Those of a message's files that are on this device: their attachments' ids, and their paths. */
  filesHere: (messageId: string) => request('GET /api/messages/:id/files', { id: messageId }),
  react: (messageId: string, emoji: Reaction | null) =>
    request('POST /api/messages/:id/react', { id: messageId }, { emoji }),

  eventsUrl: () => linkTo('GET /api/events', {}),
};
