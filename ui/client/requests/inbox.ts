import type { InboxSettingsRecord } from '../../../core/channels/inbox/inbox-types.ts';
import type { InboxView } from '../../../core/channels/inbox/inbox-views.ts';
import type { Decided, SenderChange } from '../../../core/channels/inbox/owner-choices.ts';
import type { InboxDecision } from '../../../core/foundation/vocabulary/inbox-words.ts';
import { path, request } from '../request.ts';

export const inboxApi = {
  view: (vorlId: string) => request<InboxView>('GET', path`/api/vorls/${vorlId}/inbox`),
  save: (vorlId: string, change: Partial<InboxSettingsRecord>) =>
    request('PUT', path`/api/vorls/${vorlId}/inbox`, change),
  setSource: (vorlId: string, sourceId: string, enabled: boolean) =>
    request('PUT', path`/api/vorls/${vorlId}/inbox/sources/${sourceId}`, { enabled }),
  setSender: (vorlId: string, change: SenderChange) =>
    request('PUT', path`/api/vorls/${vorlId}/inbox/senders`, change),
  check: (vorlId: string) => request<{ queued: number }>('POST', path`/api/vorls/${vorlId}/inbox/check`),
  decide: (vorlId: string, itemId: string, decision: InboxDecision) =>
    request<Decided>('POST', path`/api/vorls/${vorlId}/inbox/items/${itemId}/decision`, { decision }),
  reply: (vorlId: string, itemId: string) =>
    request('POST', path`/api/vorls/${vorlId}/inbox/items/${itemId}/reply`),
};
