import type { AppSource } from '../../../api/routes/apps.ts';
import type { AppChange, AppView } from '../../../api/views.ts';
import { path, request } from '../request.ts';

export const appsApi = {
  list: (vorlId: string) => request<AppView[]>('GET', path`/api/vorls/${vorlId}/apps`),
  /** Each comes back tried once. */
  add: (vorlId: string, source: AppSource) =>
    request<AppView[]>('POST', path`/api/vorls/${vorlId}/apps`, source),
  change: ({ vorlId, id }: AppView, change: AppChange) =>
    request<AppView>('PATCH', path`/api/vorls/${vorlId}/apps/${id}`, change),
  connect: ({ vorlId, id }: AppView) =>
    request<AppView>('POST', path`/api/vorls/${vorlId}/apps/${id}/connect`),
  remove: ({ vorlId, id }: AppView) => request('DELETE', path`/api/vorls/${vorlId}/apps/${id}`),
};
