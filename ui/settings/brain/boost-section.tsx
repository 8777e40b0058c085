/*
 * Turns the boost on or off for one vorl and takes in the Claude key it depends on. With a key
 * known to the status, the switch patches the vorl directly; without one it opens a dialog, and a
 * saved key then leads to the same patch. Where no budget is set, turning on also marks that the
 * budget field should get the focus, which an effect does once that field can be there.
 */
import { useEffect, useState } from 'react';
import type { StatusView } from '../../../api/views.ts';
import { CLAUDE_KEY_PREFIX, isClaudeKey } from '../../../core/foundation/text/key-forms.ts';
import { brainApi } from '../../client/requests/brain.ts';
import { attempt } from '../../kit/actions/use-action.ts';
import { SwitchRow } from '../../kit/rows/rows.tsx';
import { FormSheet } from '../../kit/sheets/form-sheet.tsx';
import type { SectionProps } from '../section-props.ts';
import { BUDGET_FIELD } from './budget-row.tsx';
import { whereChatsGo } from './cloud-texts.ts';
import { KeyField, KeyRow } from './keys.tsx';

const CLAUDE_KEYS_URL = 'https://console.anthropic.com/settings/keys';

interface BoostSectionProps extends Pick<SectionProps, 'vorl' | 'patch'> {
  status: StatusView | null;
  hasBudget: boolean;
  onChanged(): void;
}

/** The switch is this vorl's; the key and the budget are those of all. */
export function BoostSection({ vorl, patch, status, hasBudget, onChanged }: BoostSectionProps) {
  const [isAsking, setAsking] = useState(false);
  // A wish that outlives the click: it waits through the closing of the dialog and the arrival of
  // the new status.
  const [wantsBudget, setWantsBudget] = useState(false);
  const health = status?.model.boost;
  const source = status?.claude.source;
  const chats = whereChatsGo(status?.cloud);

  // The field is only there once the status tells of the boost, and the sheet gives the focus back as it goes.
  useEffect(() => {
    // All three must hold, or the focus would go to a missing field or be taken back by the
    // closing sheet. Clearing the wish afterwards keeps later status changes from pulling the
    // focus again.
    if (!wantsBudget || !health || isAsking) return;
    document.getElementById(BUDGET_FIELD)?.focus();
    setWantsBudget(false);
  }, [wantsBudget, health, isAsking]);

  // The boost is switched on even without a budget; the message then says what is still needed
  // before it runs.
  function turnOn(): void {
    setWantsBudget(!hasBudget);
    void patch({ boost: true }, hasBudget ? 'Saved' : 'Boost is on. Set a monthly budget so it can run.');
  }

  // Turning on without a key patches nothing yet, so cancelling the dialog leaves the vorl as it
  // was.
  function turn(on: boolean): void {
    if (!on) void patch({ boost: false });
    else if (health) turnOn();
    else setAsking(true);
  }

  // The order matters: if saving the key rejects, neither the refresh nor the patch happens, and
  // the rejection goes back to the dialog's form.
  async function save(key: string): Promise<void> {
    await brainApi.saveClaudeKey(key);
    onChanged();
    turnOn();
  }

  const offer = health
    ? 'Projects use Claude, a stronger brain, only within your monthly budget.'
    : 'Bring your own Claude key to let projects use a stronger brain, within a monthly budget you set.';
  // Only for a key with the source `saved`, the one case in which the advice to remove it and add
  // another is given.
  const advice =
    source === 'saved' ? " If the key was changed on Claude's side, remove it and add the new one." : '';
  return (
    <>
      <SwitchRow
        icon="sparkle"
        tint="orange"
        title="Boost with Claude"
        label="Boost"
        detail={`${offer} Chats ${chats}.`}
        warning={Boolean(health) && !hasBudget && 'Set a monthly budget below, or boost never runs.'}
        checked={Boolean(health) && vorl.boost}
        disabled={!health && !status?.claude.canAdd}
        onChange={turn}
      />
      {health && source && (
        <KeyRow
          title="Claude key"
          source={source}
          variable="ANTHROPIC_API_KEY"
          warning={!health.ok && `Claude isn't answering with it right now.${advice}`}
          onRemove={() => attempt(() => brainApi.removeClaudeKey().then(onChanged), 'Key removed')}
        />
      )}
      {isAsking && <ClaudeKeyDialog chats={chats} onSave={save} onClose={() => setAsking(false)} />}
    </>
  );
}

interface ClaudeKeyDialogProps {
  /** Where they go. */
  chats: string;
  onSave(key: string): Promise<void>;
  onClose(): void;
}

function ClaudeKeyDialog({ chats, onSave, onClose }: ClaudeKeyDialogProps) {
  const [typed, setTyped] = useState('');
  // Trimmed once and used for the check and for saving alike, so a space or line break pasted
  // around the key does no harm.
  const key = typed.trim();
  return (
    <FormSheet
      title="Add your Claude key"
      lead={`Boost lets a vorl's projects use Claude, which is stronger than the free brain on your computer. You pay Claude directly, only within the monthly budget you set. Chats ${chats}; the projects a vorl works on (what you asked for and what it finds) go to Claude.`}
      submit="Save key"
      submitting="Checking…"
      ready={isClaudeKey(key)}
      onSubmit={() => onSave(key)}
      onClose={onClose}
    >
      <p className="form-lead">
        Make a key at{' '}
        <a href={CLAUDE_KEYS_URL} target="_blank" rel="noreferrer">
          {new URL(CLAUDE_KEYS_URL).host}
        </a>
        , then paste it here.
      </p>
      <KeyField
        id="claude-key"
        label="Claude key"
        placeholder={`${CLAUDE_KEY_PREFIX}…`}
        value={typed}
        onChange={setTyped}
        mistake={
          !isClaudeKey(key) && `A Claude key starts with “${CLAUDE_KEY_PREFIX}” and has no spaces or quotes.`
        }
      />
      <p className="group-note">Stored encrypted on this computer. It's only ever sent to Claude.</p>
    </FormSheet>
  );
}
