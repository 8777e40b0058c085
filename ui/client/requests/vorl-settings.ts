import type { z } from 'zod';
import type { VorlsSettingsView, WebSettingsView } from '../../../api/brain-views.ts';
import type { VorlChange } from '../../../api/routes/owner-and-vorls.ts';
import type { regionSchema } from '../../../api/schemas.ts';
import type { Owner, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { path, request } from '../request.ts';

export type RegionChange = z.input<typeof regionSchema>;

/** What the owner can change about a vorl, about all of them and about themselves. Each answers what was stored. */
export const settingsApi = {
  updateVorl: (id: string, change: VorlChange) => request<Vorl>('PATCH', path`/api/vorls/${id}`, change),
  pause: (id: string) => request<Vorl>('POST', path`/api/vorls/${id}/pause`),
  resume: (id: string) => request<Vorl>('POST', path`/api/vorls/${id}/resume`),
  /** Deletes the vorl with all it has. */
  reset: (id: string) => request('DELETE', path`/api/vorls/${id}`),
  setRegion: (change: RegionChange) => request<{ owner: Owner }>('PATCH', '/api/owner', change),

  web: () => request<WebSettingsView>('GET', '/api/settings/web'),
  setWebSearch: (search: boolean) => request<WebSettingsView>('PATCH', '/api/settings/web', { search }),
  vorlsTalk: () => request<VorlsSettingsView>('GET', '/api/settings/vorls'),
  setVorlsTalk: (talk: boolean) => request<VorlsSettingsView>('PATCH', '/api/settings/vorls', { talk }),
};
