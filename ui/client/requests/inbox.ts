/*
 * Calls for a vorl's inbox: its settings, sources and senders, and the items waiting in it. Each
 * goes through `request` with the vorl's id in the address, and what is to change in the body.
 */
import type { InboxSettingsRecord } from '../../../core/channels/inbox/inbox-types.ts';
import type { SenderChange } from '../../../core/channels/inbox/owner-choices.ts';
import type { InboxDecision } from '../../../core/foundation/vocabulary/inbox-words.ts';
import { request } from '../request.ts';

export const inboxApi = {
  view: (vorlId: string) => request('GET /api/vorls/:id/inbox', { id: vorlId }),
  // Takes part of the settings, and only the fields given are sent.
  save: (vorlId: string, change: Partial<InboxSettingsRecord>) =>
    request('PUT /api/vorls/:id/inbox', { id: vorlId }, change),
  setSource: (vorlId: string, sourceId: string, enabled: boolean) =>
    request('PUT /api/vorls/:id/inbox/sources/:sourceId', { id: vorlId, sourceId }, { enabled }),
  // Unlike a source, a sender has no place in the address, so the change itself must say whom it
  // concerns.
  setSender: (vorlId: string, change: SenderChange) =>
    request('PUT /api/vorls/:id/inbox/senders', { id: vorlId }, change),
  check: (vorlId: string) => request('POST /api/vorls/:id/inbox/check', { id: vorlId }),
  decide: (vorlId: string, itemId: string, decision: InboxDecision) =>
    request('POST /api/vorls/:id/inbox/items/:itemId/decision', { id: vorlId, itemId }, { decision }),
  reply: (vorlId: string, itemId: string) =>
    request('POST /api/vorls/:id/inbox/items/:itemId/reply', { id: vorlId, itemId }),
};
