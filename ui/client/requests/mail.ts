import type { MailAccountView, NewMailAccount } from '../../../core/channels/mail/mail-accounts.ts';
import type { MailPreset } from '../../../core/channels/mail/presets.ts';
import { path, request } from '../request.ts';

export const mailApi = {
  presets: () => request<MailPreset[]>('GET', '/api/mail/presets'),
  list: (vorlId: string) => request<MailAccountView[]>('GET', path`/api/vorls/${vorlId}/mail/accounts`),
  add: (vorlId: string, account: NewMailAccount) =>
    request<MailAccountView>('POST', path`/api/vorls/${vorlId}/mail/accounts`, account),
  test: ({ vorlId, id }: MailAccountView) =>
    request<MailAccountView>('POST', path`/api/vorls/${vorlId}/mail/accounts/${id}/test`),
  remove: ({ vorlId, id }: MailAccountView) =>
    request('DELETE', path`/api/vorls/${vorlId}/mail/accounts/${id}`),
};
