/*
 * Lets the owner turn WhatsApp on for a vorl after ticking a box, and then check the page and name
 * chats to leave alone. The loaded view is the shared state: answers to requests go back into it
 * through setView, and the rows draw from it. One action is shared too, so a request from one row
 * holds back the controls of the others. Where the state may change later without an event,
 * lookAgainSoon reads the view again in several rounds.
 */
import { useId, useState } from 'react';
import type { WhatsAppCheck, WhatsAppView } from '../../../api/routes/whatsapp.ts';
import { collapseSpaces } from '../../../core/foundation/text/text.ts';
import type { Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { whatsappApi } from '../../client/requests/whatsapp.ts';
import { useAction } from '../../kit/actions/use-action.ts';
import { ChipField } from '../../kit/controls/chip-field.tsx';
import { NoteRow, Row, SwitchRow, TallRow } from '../../kit/rows/rows.tsx';
import { Section } from '../../kit/rows/section.tsx';
import { useRounds } from '../../kit/timers.ts';
import { fullDate } from '../../kit/words/times.ts';
import { useSectionLoad } from '../section-load.tsx';
import type { SectionProps } from '../section-props.ts';
import { SelfCheck } from './self-check.tsx';
import { WhatsAppSignInRow } from './whatsapp-sign-in-row.tsx';
import { checkedAtText, footerText, offText, stateLine, WEB_IS_OFF, warningText } from './whatsapp-texts.ts';
import './whatsapp.css';

/** After a sign-in the core looks at the page by itself, and no event tells when it has. */
const LOOK_AGAIN_MS = [0, 4000, 10_000, 20_000];
/**
 * Checked only when a chat is added here; a longer list that comes with the view is still shown
 * whole.
 */
const MOST_MUTED = 100;
const SWITCH = { icon: 'chat', tint: 'green', label: 'Let it use my WhatsApp' } as const;

interface RowsProps {
  vorl: Vorl;
  view: WhatsAppView;
  setView(view: WhatsAppView): void;
  action: ReturnType<typeof useAction>;
}

/** Lets a vorl use the owner's WhatsApp, once they have said that they know the risk. */
export function WhatsAppSection({ vorl }: SectionProps) {
  const { view, setView, refresh } = useSectionLoad(() => whatsappApi.view(vorl.id));
  const lookAgainSoon = useRounds(LOOK_AGAIN_MS, refresh);
  const action = useAction();
  const [isTicked, setIsTicked] = useState(false);
  // Must stay below the hooks, because React needs them called in the same order on each render,
  // loaded or not.
  if (!view) return null;
  const { enabled, allowed, available, acknowledgedAt } = view;
  const { name } = vorl;

  async function turn(on: boolean): Promise<void> {
    const told = on ? `${name} can use your WhatsApp` : 'WhatsApp is off';
    // The tick is sent along with the request. If it fails, the function stops here, so the tick
    // stays and the owner can try again.
    if (!(await action.run(() => whatsappApi.setEnabled(vorl.id, on, isTicked).then(setView), told))) return;
    // Turning WhatsApp on again after switching it off therefore takes a fresh tick.
    setIsTicked(false);
    if (on) lookAgainSoon();
  }

  const rows = { vorl, view, setView, action };
  const acknowledged = `You said you understand on ${fullDate(acknowledgedAt ?? '')}.`;
  // Turning off needs only that no request is running, even when WhatsApp is no longer allowed or
  // available. Turning on needs the tick, allowed and available together.
  return (
    <Section
      title="WhatsApp"
      action={<span className="pill whatsapp-pill">Experimental</span>}
      note={footerText(view.limits, name)}
    >
      <NoteRow>{warningText(name)}</NoteRow>
      {!enabled && (
        <label className="row">
          <input
            type="checkbox"
            checked={isTicked}
            disabled={!allowed}
            onChange={({ target }) => setIsTicked(target.checked)}
          />
          I understand and want to try it
        </label>
      )}
      <SwitchRow
        {...SWITCH}
        title={enabled ? `WhatsApp is on for ${name}` : `Let ${name} use my WhatsApp`}
        detail={enabled ? (allowed ? acknowledged : WEB_IS_OFF) : offText(view, isTicked, name)}
        checked={enabled}
        disabled={action.busy || !(enabled || (isTicked && allowed && available))}
        onChange={turn}
      />
      {enabled && (
        <>
          <WhatsAppSignInRow vorlId={vorl.id} disabled={action.busy} onChanged={lookAgainSoon} />
          <CheckRows {...rows} onFailed={lookAgainSoon} />
          <MutedChats {...rows} />
        </>
      )}
    </Section>
  );
}

function CheckRows({ vorl, view, setView, action, onFailed }: RowsProps & { onFailed(): void }) {
  // The last check made here, kept for its report. A failed check leaves the earlier one in place.
  const [result, setResult] = useState<WhatsAppCheck | null>(null);
  // The shared action is busy for other rows' requests too, so this flag tells whether the button
  // should say that it is checking.
  const [isChecking, setIsChecking] = useState(false);
  const { tone, text } = stateLine(view.status);
  const report = result?.selfCheck;

  async function check(): Promise<void> {
    setIsChecking(true);
    const hasWorked = await action.run(async () => {
      const found = await whatsappApi.check(vorl.id);
      setResult(found);
      // The answer doubles as the new status, so the row's tone and text change without another
      // read.
      setView({ ...view, status: found });
    });
    setIsChecking(false);
    // A failed check put nothing into the view, so it is read again to pick up the current state.
    if (!hasWorked) onFailed();
  }

  // A report with something missing is shown in any state; one with nothing missing is shown only
  // while signed in.
  return (
    <>
      <Row
        icon="shield"
        tint="teal"
        title="Check"
        detail={
          <>
            <span role="status" className="toned" data-tone={tone}>
              {text}
            </span>
            {view.status.checkedAt && checkedAtText(view.status.checkedAt)}
          </>
        }
      >
        <button
          type="button"
          className="button is-small"
          disabled={action.busy || view.signInOpen || !view.available}
          onClick={check}
        >
          {isChecking ? 'Checking…' : 'Check'}
        </button>
      </Row>
      {report && (report.missing.length > 0 || result.state === 'signed_in') && <SelfCheck report={report} />}
    </>
  );
}

function MutedChats({ vorl, view, setView, action }: RowsProps) {
  const id = useId();
  const [typed, setTyped] = useState('');
  const chats = view.mutedChats;

  // Shows the new list before the request is answered, then takes the view from the answer. If the
  // request fails, the view from before returns: with two chats and a third just added, the row
  // falls back to two.
  async function save(mutedChats: string[]): Promise<void> {
    setView({ ...view, mutedChats });
    if (!(await action.run(() => whatsappApi.setMuted(vorl.id, mutedChats).then(setView)))) setView(view);
  }

  function add(): void {
    const name = collapseSpaces(typed);
    setTyped('');
    // Ignores case, so "family" isn't added beside "Family"; the first spelling stays.
    const isNew = !chats.some((chat) => chat.toLowerCase() === name.toLowerCase());
    // An empty name, a duplicate or a full list sends nothing, though the field has been cleared
    // by then. With 99 chats one more fits, with 100 none.
    if (name && isNew && chats.length < MOST_MUTED) void save([...chats, name]);
  }

  return (
    <TallRow
      title="Chats to leave alone"
      detail={`${vorl.name} won't open these or message them, and leaves them out of what's unread.`}
      fieldId={id}
    >
      <ChipField
        id={id}
        chips={chats}
        removeLabel={(chat) => `Stop leaving ${chat} alone`}
        busy={action.busy}
        onRemove={(gone) => save(chats.filter((chat) => chat !== gone))}
        onAdd={add}
        value={typed}
        maxLength={120}
        placeholder="Add a chat…"
        aria-label="Add a chat to leave alone"
        onChange={({ target }) => setTyped(target.value)}
      />
    </TallRow>
  );
}
