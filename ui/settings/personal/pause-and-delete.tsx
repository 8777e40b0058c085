/*
 * Offers to pause or resume a vorl and to delete it. Pausing happens with one tap, while deleting
 * first opens a dialog that wants the vorl's name typed. Once the deletion has worked, the address
 * is replaced with the start page, because the page of the deleted vorl has nothing left to show.
 */
import { useState } from 'react';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { settingsApi } from '../../client/requests/vorl-settings.ts';
import { replaceAddress } from '../../kit/pages/way-back.tsx';
import { ButtonRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { ConfirmSheet } from '../../kit/sheets/confirm-sheet.tsx';
import { pauseSwitch } from '../controls/pause-switch.ts';
import type { SectionProps } from '../section-props.ts';

export function PauseAndDelete({ vorl, state }: SectionProps) {
  // The button's title follows the stored status, so it changes only when the answer to the toggle
  // has been put into the state.
  const { isPaused, toggle } = pauseSwitch(state);
  const [isAsking, setIsAsking] = useState(false);
  return (
    <Section
      title={vorl.name}
      note={`Pausing stops work until you resume. Deleting removes ${vorl.name} with its conversations, memories, routines and rules. Your other vorls aren't affected.`}
    >
      <ButtonRow title={`${isPaused ? 'Resume' : 'Pause'} ${vorl.name}`} onClick={toggle} />
      <ButtonRow kind="danger" title={`Delete ${vorl.name}…`} onClick={() => setIsAsking(true)} />
      {isAsking && <DeleteVorlDialog vorl={vorl} onClose={() => setIsAsking(false)} />}
    </Section>
  );
}

function DeleteVorlDialog({ vorl: { id, name }, onClose }: { vorl: Vorl; onClose(): void }) {
  // The dialog is mounted only while it is asked for, so the field starts out empty each time.
  const [typed, setTyped] = useState('');
  // Spaces around the typed name don't count but capitals do: for "Ada", " Ada " is accepted and
  // "ada" is not.
  return (
    <ConfirmSheet
      title={`Delete ${name}?`}
      lead={`This permanently deletes ${name} here and on every device in step with this one, with its conversations, memories, routines, rules and saved logins. Things it already did in your apps stay done.`}
      confirm="Delete"
      ready={typed.trim() === name}
      onConfirm={() => settingsApi.reset(id).then(() => replaceAddress('#/'))}
      onClose={onClose}
    >
      <label className="field">
        Type “{name}” to confirm
        <input
          value={typed}
          autoComplete="off"
          autoCapitalize="off"
          onChange={(event) => setTyped(event.target.value)}
        />
      </label>
    </ConfirmSheet>
  );
}
