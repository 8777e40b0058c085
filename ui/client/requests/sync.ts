import type { SyncView } from '../../../api/routes/phone-sync.ts';
import type { Moved } from '../../../core/devices/sync/changes.ts';
import type { Pairing } from '../../../core/devices/sync/host.ts';
import { path, request } from '../request.ts';

export const syncApi = {
  status: () => request<SyncView>('GET', '/api/sync'),

  // On a computer
  pairing: () => request<Pairing>('POST', '/api/sync/pairing'),
  removePhone: (id: string) => request<SyncView>('DELETE', path`/api/sync/phones/${id}`),

  // On a phone
  connect: (code: string) => request<SyncView>('POST', '/api/sync/connect', { code }),
  now: () => request<Moved & SyncView>('POST', '/api/sync/now'),
  disconnect: () => request<SyncView>('DELETE', '/api/sync'),
};
