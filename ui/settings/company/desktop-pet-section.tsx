/*
 * Settings for a pet that the desktop app shows outside the window. The app owns the pet's state
 * and is reached through the bridge on window.kelvoDesktop; PetRows reads it once, then follows it
 * through onChange. Each control sends just the fields it changes, and the state the app answers
 * with replaces the one shown. The list of chats supplies the vorls to choose from.
 */
import { useEffect } from 'react';
import { errorMessage } from '../../../core/foundation/text/text.ts';
import { api } from '../../client/requests/api.ts';
import { useAnswer } from '../../client/use-answer.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { Segmented } from '../../kit/controls/segmented.tsx';
import type { DesktopPet, DesktopPetState } from '../../kit/device/desktop-app.ts';
import { Row, SelectRow, SwitchRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import type { SectionProps } from '../section-props.ts';

const PET_SIZE_CHOICES = [
  { value: 'small', label: 'Small' },
  { value: 'medium', label: 'Medium' },
  { value: 'large', label: 'Large' },
] as const;

/** Only inside a desktop app that can show a pet. */
export function DesktopPetSection({ vorl }: SectionProps) {
  // The hooks sit in PetRows, so without a bridge none of them run and the chats aren't requested.
  const bridge = window.kelvoDesktop?.pet;
  return bridge ? <PetRows bridge={bridge} openVorlId={vorl.id} /> : null;
}

function PetRows({ bridge, openVorlId }: { bridge: DesktopPet; openVorlId: string }) {
  const { answer: pet, setAnswer: setPet } = useAnswer(() => bridge.get(), '');
  const { answer: chats } = useAnswer(api.chats, '');
  // What onChange returns is handed to React as the cleanup for when the bridge changes or the
  // section goes away.
  useEffect(() => bridge.onChange(setPet), [bridge, setPet]);
  if (!pet) return null;

  // The map makes a new array, so the sort doesn't reorder the answer that useAnswer holds.
  const vorls = (chats ?? [])
    .map(({ vorl }) => vorl)
    .sort((one, other) => one.name.localeCompare(other.name));
  const withId = (wanted: string | null) => vorls.find(({ id }) => id === wanted);
  // The pet's own vorl comes first, then the one whose settings are open, then the first by name.
  // If the pet's vorl is no longer in the chats, the open one takes its place. Until the chats
  // arrive this is undefined, and turning the pet on then sends no vorlId.
  const chosen = withId(pet.vorlId) ?? withId(openVorlId) ?? vorls[0];
  const name = chosen?.name ?? 'your vorl';

  async function change(changes: Partial<DesktopPetState>): Promise<void> {
    try {
      const next = await bridge.set(changes);
      // An empty answer leaves the rows as they were, without a message.
      if (!next) return;
      setPet(next);
      // Speaks up only when the switch itself was moved and the app agreed. For a change such as {
      // size: 'large' }, changes.enabled is undefined and matches neither true nor false.
      if (next.enabled === changes.enabled)
        toast(next.enabled ? `${name} will be on your desktop when you leave Vorls` : `${name} went home`);
    } catch (error) {
      toast(errorMessage(error));
    }
  }

  return (
    <Section
      title="Desktop pet"
      note="Drag it anywhere. Click it to open the chat, or right-click it for a quiet hour. It stays still if your computer is set to reduce motion."
    >
      <SwitchRow
        icon="paw"
        tint="teal"
        title={`Show ${name} on the desktop`}
        detail={`A small ${name} that sits above your other windows and says hi when it writes. It steps aside while you're in Vorls.`}
        label="Show on the desktop"
        checked={pet.enabled}
        onChange={(enabled) => change(enabled && chosen ? { enabled, vorlId: chosen.id } : { enabled })}
      />
      {pet.enabled && (
        <>
          {chosen && vorls.length > 1 && (
            <SelectRow
              icon="smile"
              tint="green"
              title="Which vorl"
              label="Which vorl lives on the desktop"
              value={chosen.id}
              options={vorls.map((vorl) => ({ value: vorl.id, label: vorl.name }))}
              onChange={(vorlId) => change({ vorlId })}
            />
          )}
          <Row wraps icon="grid" tint="blue" title="Size">
            <Segmented
              label="Size"
              value={pet.size}
              options={PET_SIZE_CHOICES}
              onChange={(size) => change({ size })}
            />
          </Row>
          <SwitchRow
            icon="activity"
            tint="orange"
            title="Wander around"
            detail="Now and then it walks a little along the bottom of the screen, and naps in the corner when nothing is happening."
            checked={pet.roam}
            onChange={(roam) => change({ roam })}
          />
        </>
      )}
    </Section>
  );
}
