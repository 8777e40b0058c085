/*
 * Lets the owner choose the voice a vorl has on calls and, when not on a phone, hear a sample of
 * it. `hearIt` starts the sample, and `playSample` reports its stages back through `setStatus`.
 * That one status does three jobs: it replaces the row's detail, turns the play icon into a
 * spinner and holds off a second sample.
 */
import { useState } from 'react';
import { errorMessage } from '../../../core/foundation/text/text.ts';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { VORL_VOICES, type VoiceId, voiceOf } from '../../../core/foundation/vocabulary/voices.ts';
import { unlockAudio } from '../../chat/voice/audio/playback.ts';
import { withProgress } from '../../chat/voice/voice-words.ts';
import { isCloudVoice } from '../../client/requests/voice.ts';
import { useCloudSettings } from '../../client/stores/cloud-settings.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { isPhone } from '../../kit/device/platform.ts';
import { Icon } from '../../kit/icon.tsx';
import { SelectRow } from '../../kit/rows/rows.tsx';

const VOICES = VORL_VOICES.map(({ id, name, accent }) => ({ value: id, label: `${name} · ${accent}` }));

export function VoicePicker({ vorl, onChange }: { vorl: Vorl; onChange(voice: VoiceId): void }) {
  const isCloud = isCloudVoice(useCloudSettings());
  const [status, setStatus] = useState<string | null>(null);

  async function hearIt(): Promise<void> {
    // `aria-disabled` doesn't stop clicks as `disabled` would, so a press during a sample has to
    // be turned away here.
    if (status) return;
    // Comes before the first await, while the click still counts as the user's own: browsers may
    // refuse sound that starts without one.
    unlockAudio();
    // A failure becomes a toast, so the status is cleared below in either case and the button
    // works again.
    await playSample(vorl, isCloud, setStatus).catch((error) => toast(errorMessage(error)));
    setStatus(null);
  }

  return (
    <SelectRow
      icon="volume"
      tint="red"
      title="Voice"
      detail={status ?? (isCloud ? "How it sounds on calls, in OpenAI's voice" : 'How it sounds on calls')}
      value={voiceOf(vorl)}
      options={VOICES}
      onChange={onChange}
    >
      {!isPhone() && (
        <button
          type="button"
          className="icon-button row-button"
          aria-label={`Hear ${vorl.name}'s voice`}
          aria-disabled={status !== null}
          title="Hear it"
          onClick={hearIt}
        >
          {status ? <span className="spinner" /> : <Icon name="play" size={18} />}
        </button>
      )}
    </SelectRow>
  );
}

async function playSample(vorl: Vorl, isCloud: boolean, show: (status: string) => void): Promise<void> {
  show(isCloud ? 'Asking OpenAI…' : 'Getting voices ready…');
  const engine = (await import('../../chat/voice/engine/engines.ts')).voiceEngine(isCloud);
  await engine.prepare((progress) => show(withProgress('Getting voices ready', progress)));
  show('Playing…');
  await engine.speak(`Hi! I'm ${vorl.name}. This is how I sound when you call me.`, voiceOf(vorl));
  // Read once speaking is over. A problem found here didn't make `speak` fail, so the toast tells
  // the owner whose voice was heard.
  if (engine.problem)
    toast(`OpenAI's voice isn't working yet (${engine.problem}). That was this computer's voice.`);
}
