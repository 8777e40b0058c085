/*
 * Calls for the apps of a vorl, sent through `request`. Listing and adding need only the vorl's
 * id, while the rest take an AppView and read both ids from it.
 */
import type { AppSource } from '../../../api/routes/apps.ts';
import type { AppChange, AppView } from '../../../api/views.ts';
import { request } from '../request.ts';

export const appsApi = {
  list: (vorlId: string) => request('GET /api/vorls/:id/apps', { id: vorlId }),
  /** Each comes back tried once. */
  add: (vorlId: string, source: AppSource) => request('POST /api/vorls/:id/apps', { id: vorlId }, source),
  // In the route `:id` is the vorl and `:appId` the app, so the view's own `id` has to be passed
  // as `appId`.
  change: ({ vorlId, id }: AppView, change: AppChange) =>
    request('PATCH /api/vorls/:id/apps/:appId', { id: vorlId, appId: id }, change),
  connect: ({ vorlId, id }: AppView) =>
    request('POST /api/vorls/:id/apps/:appId/connect', { id: vorlId, appId: id }),
  remove: ({ vorlId, id }: AppView) =>
    request('DELETE /api/vorls/:id/apps/:appId', { id: vorlId, appId: id }),
};
