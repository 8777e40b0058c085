/*
 * Calls for a vorl's mail accounts, sent through `request`. The presets belong to no vorl and need
 * no id.
 */
import type { MailAccountView, NewMailAccount } from '../../../core/channels/mail/mail-accounts.ts';
import { request } from '../request.ts';

export const mailApi = {
  presets: () => request('GET /api/mail/presets'),
  list: (vorlId: string) => request('GET /api/vorls/:id/mail/accounts', { id: vorlId }),
  add: (vorlId: string, account: NewMailAccount) =>
    request('POST /api/vorls/:id/mail/accounts', { id: vorlId }, account),
  // `:id` is the vorl here and `:aid` the account, so the two ids of the view must not be swapped.
  test: ({ vorlId, id }: MailAccountView) =>
    request('POST /api/vorls/:id/mail/accounts/:aid/test', { id: vorlId, aid: id }),
  remove: ({ vorlId, id }: MailAccountView) =>
    request('DELETE /api/vorls/:id/mail/accounts/:aid', { id: vorlId, aid: id }),
};
