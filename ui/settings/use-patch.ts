import { useRef } from 'react';
import type { VorlChange } from '../../api/routes/owner-and-vorls.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import type { LiveVorl } from '../client/live/use-vorl.ts';
import { settingsApi } from '../client/requests/vorl-settings.ts';
import { attempt } from '../kit/actions/use-action.ts';

/**
 * Saves changed fields of the vorl, says `told` ("Saved") or why not, and answers whether it worked.
 * A change that builds on what is stored, such as a list without one entry, is given as a function.
 */
export type Patch = (change: VorlChange | ((vorl: Vorl) => VorlChange), told?: string) => Promise<boolean>;

/** Saves go one after another, so that a quick second one builds on the answer to the first. */
export function usePatch({ vorl, setVorl }: LiveVorl): Patch {
  const lastSave = useRef<Promise<Vorl> | null>(null);

  return async (change, told = 'Saved') => {
    const before = lastSave.current ?? Promise.resolve(vorl);
    const answer = before.then((known) =>
      settingsApi.updateVorl(known.id, typeof change === 'function' ? change(known) : change),
    );
    const after = answer.catch(() => before);
    lastSave.current = after;

    const worked = await attempt(() => answer.then(setVorl), told);
    if (lastSave.current === after) lastSave.current = null;
    return worked;
  };
}
