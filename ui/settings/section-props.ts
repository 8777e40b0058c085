import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import type { LiveVorl } from '../client/live/use-vorl.ts';
import type { Patch } from './use-patch.ts';

/** What the settings page hands to each of its sections. */
export interface SectionProps {
  vorl: Vorl;
  state: LiveVorl;
  patch: Patch;
}
