import type { GroupSummary } from '../../../api/views.ts';
import type { GroupReplyMode } from '../../../core/foundation/vocabulary/group-names.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { path, request, withToken } from '../request.ts';
import { MESSAGE_PAGE } from './api.ts';

export const groupsApi = {
  list: () => request<GroupSummary[]>('GET', '/api/groups'),
  /** With an empty name it is called after its members. */
  create: (name: string, vorlIds: string[]) =>
    request<GroupSummary>('POST', '/api/groups', { name, vorlIds }),
  get: (groupId: string) => request<GroupSummary>('GET', path`/api/groups/${groupId}`),
  update: (groupId: string, changes: { name?: string; replyMode?: GroupReplyMode }) =>
    request<GroupSummary>('PATCH', path`/api/groups/${groupId}`, changes),
  remove: (groupId: string) => request('DELETE', path`/api/groups/${groupId}`),
  addMember: (groupId: string, vorlId: string) =>
    request<GroupSummary>('POST', path`/api/groups/${groupId}/members`, { vorlId }),
  removeMember: (groupId: string, vorlId: string) =>
    request<GroupSummary>('DELETE', path`/api/groups/${groupId}/members/${vorlId}`),

  /** The newest page, or the newest before a time; oldest first. */
  messages: (groupId: string, before = '') =>
    request<Message[]>(
      'GET',
      path`/api/groups/${groupId}/messages?limit=${`${MESSAGE_PAGE}`}&before=${before}`,
    ),
  send: (groupId: string, text: string, replyTo?: string) =>
    request<Message>('POST', path`/api/groups/${groupId}/messages`, { text, replyTo }),
  /** Ends the round: nobody else answers. */
  interrupt: (groupId: string) =>
    request<{ interrupted: boolean }>('POST', path`/api/groups/${groupId}/interrupt`),
  read: (groupId: string) => request<GroupSummary>('POST', path`/api/groups/${groupId}/read`),
  eventsUrl: (groupId: string) => withToken(path`/api/groups/${groupId}/events`),
};
