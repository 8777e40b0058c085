/*
 * Calls for syncing a computer with phones, sent through `request`: one side hands out a pairing
 * and removes phones, the other connects with a code.
 */
import { request } from '../request.ts';

export const syncApi = {
  status: () => request('GET /api/sync'),

  // On a computer
  pairing: () => request('POST /api/sync/pairing'),
  removePhone: (id: string) => request('DELETE /api/sync/phones/:id', { id }),

  // On a phone
  connect: (code: string) => request('POST /api/sync/connect', {}, { code }),
  now: () => request('POST /api/sync/now'),
  disconnect: () => request('DELETE /api/sync'),
};
