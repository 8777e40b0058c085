import type { LiveVorl } from '../../client/live/use-vorl.ts';
import { settingsApi } from '../../client/requests/vorl-settings.ts';
import { attempt } from '../../kit/actions/use-action.ts';

/** Whether a vorl is paused, and the way to turn that round. */
export function pauseSwitch({ vorl, setVorl }: LiveVorl) {
  const isPaused = vorl.status === 'paused';
  const ask = isPaused ? settingsApi.resume : settingsApi.pause;
  return { isPaused, toggle: () => attempt(() => ask(vorl.id).then(setVorl)) };
}
