/*
 * Calls for groups, their members and their messages, sent through `request`. Chats of a group are
 * read in pages as long as those of a single vorl, since both use MESSAGE_PAGE. To go further
 * back, a caller passes `before`.
 */
import type { GroupReplyMode } from '../../../core/foundation/vocabulary/group-names.ts';
import type { Span } from '../../../core/foundation/vocabulary/message-data.ts';
import { request } from '../request.ts';
import { MESSAGE_PAGE } from './api.ts';

export const groupsApi = {
  list: () => request('GET /api/groups'),
  /** With an empty name it is called after its members. */
  create: (name: string, vorlIds: string[]) => request('POST /api/groups', {}, { name, vorlIds }),
  get: (groupId: string) => request('GET /api/groups/:id', { id: groupId }),
  // A field that is left out or undefined isn't in the JSON: `{ name: 'Crew' }` sends the name
  // alone and says nothing of the reply mode.
  update: (groupId: string, changes: { name?: string; replyMode?: GroupReplyMode }) =>
    request('PATCH /api/groups/:id', { id: groupId }, changes),
  remove: (groupId: string) => request('DELETE /api/groups/:id', { id: groupId }),
  // The new member is named in the body, whereas removing one names it in the address.
  addMember: (groupId: string, vorlId: string) =>
    request('POST /api/groups/:id/members', { id: groupId }, { vorlId }),
  removeMember: (groupId: string, vorlId: string) =>
    request('DELETE /api/groups/:id/members/:vorlId', { id: groupId, vorlId }),

  /** The newest page, or the newest before a time; oldest first. */
  messages: (groupId: string, before = '') =>
    request('GET /api/groups/:id/messages', { id: groupId, limit: MESSAGE_PAGE, before }),
  // `pasted` is required here, so a message without pasted parts needs an empty list.
  send: (groupId: string, message: { text: string; pasted: Span[]; replyTo?: string }) =>
    request('POST /api/groups/:id/messages', { id: groupId }, message),
  /** Ends the round: nobody else answers. */
  interrupt: (groupId: string) => request('POST /api/groups/:id/interrupt', { id: groupId }),
  read: (groupId: string) => request('POST /api/groups/:id/read', { id: groupId }),
};
