/*
 * Puts an approved archive card straight into the store, so that a test can begin with newsletters
 * that need no further question.
 */
import type { Store } from '../../../foundation/storage/store.ts';
import type { Approval, Vorl } from '../../../foundation/vocabulary/records.ts';
import { FROM_NOW_ON } from './mailbox-tools.ts';

/** The owner has said yes to a card for newsletters of these senders. */
export function allowsNewsletters(store: Store, { id: vorlId }: Vorl, senders: string[]): void {
  const card = {
    id: 'apr_newsletters',
    vorlId,
    taskId: 'task_earlier',
    callId: 'call_earlier',
    status: 'approved',
  };
  const asked = { tool: 'mail_archive', app: 'mail', effect: 'modify', kind: 'ask', summary: '', reason: '' };
  // Each sender has to read as nameOf writes it after "from", with its list, and the sentence must
  // come last, or sendersAllowed finds no match.
  const details = [...senders.map((sender) => `“News” from ${sender}`), FROM_NOW_ON].join('\n');
  const rest = { source: 'default', note: null, createdAt: '', decidedAt: '' };
  store.insertApproval({ ...card, ...asked, ...rest, details } as Approval);
}
