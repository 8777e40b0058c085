import type { z } from 'zod';
import type { VorlChange } from '../../api/routes/owner-and-vorls.ts';
import type { regionSchema } from '../../api/schemas.ts';
import type { Owner, Vorl } from '../../core/foundation/vocabulary/records.ts';
import { path, request } from './request.ts';

export type RegionChange = z.input<typeof regionSchema>;

/** What the owner can change about a vorl and about themselves. Each answers what was stored. */
export const settingsApi = {
  updateVorl: (id: string, change: VorlChange) => request<Vorl>('PATCH', path`/api/vorls/${id}`, change),
  pause: (id: string) => request<Vorl>('POST', path`/api/vorls/${id}/pause`),
  resume: (id: string) => request<Vorl>('POST', path`/api/vorls/${id}/resume`),
  /** Deletes the vorl with all it has. */
  reset: (id: string) => request('DELETE', path`/api/vorls/${id}`),
  setRegion: (change: RegionChange) => request<{ owner: Owner }>('PATCH', '/api/owner', change),
};
