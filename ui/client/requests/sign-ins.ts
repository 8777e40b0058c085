/*
 * Two sets of calls sent through `request`: one for the sites a vorl is signed in to, the other
 * for its saved secrets. A sign-in window is opened for a site or for an approval, then addressed
 * by its handoff id for input and until it is done or closed. Most calls name the vorl in the
 * address.
 */
import type { NewSecretBody } from '../../../api/routes/secrets.ts';
import type { LiveInputEvent } from '../../../core/foundation/vocabulary/live-view.ts';
import type { WebmailId } from '../../../core/foundation/vocabulary/webmail-providers.ts';
import { request } from '../request.ts';

/** The sites that a vorl's browser is signed in to, and the windows for signing in. */
export const signInsApi = {
  view: (vorlId: string) => request('GET /api/vorls/:id/accounts', { id: vorlId }),
  // `live` can be true or absent, never false. Without options the body holds the address of the
  // site alone.
  open: (vorlId: string, url: string, options: { live?: true } = {}) =>
    request('POST /api/vorls/:id/accounts/open', { id: vorlId }, { url, ...options }),
  // Goes by the approval alone, so the caller needn't know the vorl.
  openForApproval: (approvalId: string) => request('POST /api/approvals/:id/open', { id: approvalId }),
  chooseEmail: (vorlId: string, messageId: string, provider: WebmailId) =>
    request('POST /api/vorls/:id/accounts/connect/:messageId', { id: vorlId, messageId }, { provider }),
  // Takes a list, so several events can go in one request, in the order given.
  input: (vorlId: string, handoffId: string, events: LiveInputEvent[]) =>
    request('POST /api/vorls/:id/accounts/:handoffId/input', { id: vorlId, handoffId }, { events }),
  done: (vorlId: string, handoffId: string) =>
    request('POST /api/vorls/:id/accounts/:handoffId/done', { id: vorlId, handoffId }),
  close: (vorlId: string, handoffId: string) =>
    request('POST /api/vorls/:id/accounts/:handoffId/close', { id: vorlId, handoffId }),
  signOut: (vorlId: string, site: string) =>
    request('DELETE /api/vorls/:id/accounts/:site', { id: vorlId, site }),
  // The same address as for one site, but without the site at its end.
  signOutAll: (vorlId: string) => request('DELETE /api/vorls/:id/accounts', { id: vorlId }),
};

/** Saved logins and keys. Their values go in and never come out. */
export const secretsApi = {
  list: (vorlId: string) => request('GET /api/vorls/:id/secrets', { id: vorlId }),
  // The secret goes in the body, which keeps it out of the address.
  add: (vorlId: string, secret: NewSecretBody) =>
    request('POST /api/vorls/:id/secrets', { id: vorlId }, secret),
  remove: (vorlId: string, secretId: string) =>
    request('DELETE /api/vorls/:id/secrets/:secretId', { id: vorlId, secretId }),
};
