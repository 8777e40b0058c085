import type { z } from 'zod';
import type { newVorlSchema, onboardingSchema } from '../../../api/schemas.ts';
import type { ChatSummary, Decision, StateView, TaskView, VorlView } from '../../../api/views.ts';
import type { Reaction, VoiceNote } from '../../../core/foundation/vocabulary/message-data.ts';
import type { RelationshipView } from '../../../core/foundation/vocabulary/play.ts';
import type { Approval, Message, Owner, Task, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { path, request, withToken } from '../request.ts';

export type NewVorl = z.input<typeof newVorlSchema>;
export type FirstRun = z.input<typeof onboardingSchema>;

export interface SendOptions {
  /** The id of the message it answers. */
  replyTo?: string;
  think?: boolean;
  /** The ids of uploads. */
  attachments?: string[];
  /** The id of the call that it was said on. */
  call?: string;
  voiceNote?: Omit<VoiceNote, 'transcript'>;
}

/** How many messages a page of a chat holds. */
export const MESSAGE_PAGE = 200;

/** The core's routes for the chats and those who talk in them. Other things have clients of their own beside this one. */
export const api = {
  state: () => request<StateView>('GET', '/api/state'),
  onboard: (answers: FirstRun) => request<{ owner: Owner; vorl: Vorl }>('POST', '/api/onboard', answers),
  seen: () => request('POST', '/api/seen'),

  chats: () => request<ChatSummary[]>('GET', '/api/chats'),
  createVorl: (vorl: NewVorl) => request<Vorl>('POST', '/api/vorls', vorl),
  vorl: (id: string) => request<VorlView>('GET', path`/api/vorls/${id}`),
  introduce: (id: string) => request('POST', path`/api/vorls/${id}/introduce`),
  markRead: (id: string) => request<ChatSummary>('POST', path`/api/vorls/${id}/read`),
  /** Lets the brain get ready while the owner is still typing. */
  warm: (id: string) => request<null>('POST', path`/api/vorls/${id}/warm`),
  relationship: (id: string) => request<RelationshipView>('GET', path`/api/vorls/${id}/relationship`),
  tasks: (id: string) => request<Task[]>('GET', path`/api/vorls/${id}/tasks`),
  openTasks: (id: string) => request<Task[]>('GET', path`/api/vorls/${id}/tasks?status=open`),
  task: (taskId: string) => request<TaskView>('GET', path`/api/tasks/${taskId}`),
  cancelTask: (taskId: string) => request<Task>('POST', path`/api/tasks/${taskId}/cancel`),
  pendingApprovals: (id: string) =>
    request<Approval[]>('GET', path`/api/vorls/${id}/approvals?status=pending`),

  /** The newest page, or the newest before a time; oldest first. */
  messages: (id: string, before = '') =>
    request<Message[]>('GET', path`/api/vorls/${id}/messages?limit=${`${MESSAGE_PAGE}`}&before=${before}`),
  send: (id: string, text: string, options: SendOptions = {}) =>
    request<Message>('POST', path`/api/vorls/${id}/messages`, { text, ...options }),
  answer: (questionId: string, answer: string) =>
    request<Message>('POST', path`/api/messages/${questionId}/answer`, { answer }),
  accept: (suggestionId: string) => request('POST', path`/api/messages/${suggestionId}/accept`),
  dismiss: (suggestionId: string) => request('POST', path`/api/messages/${suggestionId}/dismiss`),
  /** With `remember`, the owner isn't asked for such things again. */
  decide: (approvalId: string, decision: Decision, remember?: 'always') =>
    request<Approval>('POST', path`/api/approvals/${approvalId}`, { decision, remember }),
  react: (messageId: string, emoji: Reaction | null) =>
    request<Message>('POST', path`/api/messages/${messageId}/react`, { emoji }),

  eventsUrl: (id: string) => withToken(path`/api/vorls/${id}/events`),
  allEventsUrl: () => withToken('/api/events'),
};
