import type { VorlView } from '../client/live/use-vorl.ts';
import { attempt } from '../client/use-action.ts';
import { settingsApi } from '../client/vorl-settings.ts';

/** Whether a vorl is paused, and the way to turn that round. */
export function pauseSwitch({ vorl, setVorl }: VorlView) {
  const isPaused = vorl.status === 'paused';
  const ask = isPaused ? settingsApi.resume : settingsApi.pause;
  return { isPaused, toggle: () => attempt(() => ask(vorl.id).then(setVorl)) };
}
