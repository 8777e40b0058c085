import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { VORL_VOICES, type VoiceId, voiceOf } from '../../../core/foundation/vocabulary/voices.ts';
import { SelectRow } from '../../kit/rows.tsx';

const VOICES = VORL_VOICES.map(({ id, name, accent }) => ({ value: id, label: `${name} · ${accent}` }));

export function VoicePicker({ vorl, onChange }: { vorl: Vorl; onChange(voice: VoiceId): void }) {
  return (
    <SelectRow
      icon="volume"
      tint="red"
      title="Voice"
      detail="How it sounds on calls"
      value={voiceOf(vorl)}
      options={VOICES}
      onChange={onChange}
    />
  );
}
