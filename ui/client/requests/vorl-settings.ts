import type { z } from 'zod';
import type { VorlChange } from '../../../api/routes/owner-and-vorls.ts';
import type { regionSchema } from '../../../api/schemas.ts';
import { request } from '../request.ts';

export type RegionChange = z.input<typeof regionSchema>;

/** What the owner can change about a vorl, about all of them and about themselves. Each answers what was stored. */
export const settingsApi = {
  updateVorl: (id: string, change: VorlChange) => request('PATCH /api/vorls/:id', { id }, change),
  pause: (id: string) => request('POST /api/vorls/:id/pause', { id }),
  resume: (id: string) => request('POST /api/vorls/:id/resume', { id }),
  /** Deletes the vorl with all it has. */
  reset: (id: string) => request('DELETE /api/vorls/:id', { id }),
  setRegion: (change: RegionChange) => request('PATCH /api/owner', {}, change),

  web: () => request('GET /api/settings/web'),
  setWebSearch: (search: boolean) => request('PATCH /api/settings/web', {}, { search }),
  vorlsTalk: () => request('GET /api/settings/vorls'),
  setVorlsTalk: (talk: boolean) => request('PATCH /api/settings/vorls', {}, { talk }),
};
