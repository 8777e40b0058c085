import type { NewSecretBody } from '../../../api/routes/secrets.ts';
import type { AccountsView, OpenedWindow, SecretMeta, SignedOut } from '../../../api/views.ts';
import type { LiveInputEvent } from '../../../core/foundation/vocabulary/live-view.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { path, request } from '../request.ts';

/** The sites that a vorl's browser is signed in to, and the windows for signing in. */
export const accountsApi = {
  view: (vorlId: string) => request<AccountsView>('GET', path`/api/vorls/${vorlId}/accounts`),
  open: (vorlId: string, url: string, options: { live?: true } = {}) =>
    request<OpenedWindow>('POST', path`/api/vorls/${vorlId}/accounts/open`, { url, ...options }),
  openForApproval: (approvalId: string) =>
    request<OpenedWindow>('POST', path`/api/approvals/${approvalId}/open`),
  chooseEmail: (vorlId: string, messageId: string, provider: string) =>
    request<Message>('POST', path`/api/vorls/${vorlId}/accounts/connect/${messageId}`, { provider }),
  input: (vorlId: string, handoffId: string, events: LiveInputEvent[]) =>
    request('POST', path`/api/vorls/${vorlId}/accounts/${handoffId}/input`, { events }),
  done: (vorlId: string, handoffId: string) =>
    request('POST', path`/api/vorls/${vorlId}/accounts/${handoffId}/done`),
  signOut: (vorlId: string, site: string) =>
    request<SignedOut>('DELETE', path`/api/vorls/${vorlId}/accounts/${site}`),
  signOutAll: (vorlId: string) => request<SignedOut>('DELETE', path`/api/vorls/${vorlId}/accounts`),
};

/** Saved logins and keys. Their values go in and never come out. */
export const secretsApi = {
  list: (vorlId: string) => request<SecretMeta[]>('GET', path`/api/vorls/${vorlId}/secrets`),
  add: (vorlId: string, secret: NewSecretBody) =>
    request<SecretMeta>('POST', path`/api/vorls/${vorlId}/secrets`, secret),
  remove: (vorlId: string, secretId: string) =>
    request('DELETE', path`/api/vorls/${vorlId}/secrets/${secretId}`),
};
