/*
 * Lets a guardian write a new reminder or change an existing one. ReminderSheet keeps the text,
 * the vorl and a When, which holds the fields of all kinds of schedule at once; whenAtFirst fills
 * it from the stored schedule and WhenFields edits it through partial changes. On saving,
 * scheduleOf cuts it down to the one chosen kind. Times are typed and shown on the child's clock,
 * so the same zone must be used on the way in and on the way out.
 */
import { useState } from 'react';
import type { FamilyLink } from '../../../core/devices/family/links/link-view.ts';
import type { FamilyReminder, ReminderSchedule } from '../../../core/devices/family/relay/messages.ts';
import { REMINDER_LENGTH } from '../../../core/foundation/vocabulary/family.ts';
import { ApiError } from '../../client/request.ts';
import { familyApi } from '../../client/requests/family.ts';
import { Segmented } from '../../kit/controls/segmented.tsx';
import { FormSheet } from '../../kit/sheets/form-sheet.tsx';
import { weekdayName } from '../../kit/words/schedule-words.ts';
import { fromLocalInput, toLocalInput } from '../../kit/words/times.ts';
import { linkTimeZone } from './texts.ts';

const HOW_OFTEN = [
  { value: 'daily', label: 'Every day' },
  { value: 'weekly', label: 'Some days' },
  { value: 'once', label: 'Once' },
] as const;
/**
 * Day numbers in the order of the buttons; the first five are the usual choice for a new reminder.
 */
const WEEK = [1, 2, 3, 4, 5, 6, 7];
const AFTER_SCHOOL = '16:00';

/** The fields of all three kinds, so that trying another kind loses nothing. `at` is on the child's clock. */
interface When {
  kind: ReminderSchedule['kind'];
  /**
   * A date and time without a zone, in the form that a datetime-local input takes; used for
   * 'once'.
   */
  at: string;
  /**
   * Numbers from WEEK; used for 'weekly'.
   */
  days: number[];
  /**
   * Hours and minutes such as 16:00, shared by 'daily' and 'weekly'.
   */
  time: string;
}

interface ReminderSheetProps {
  link: FamilyLink;
  /** The one to change. */
  reminder?: FamilyReminder;
  onClose(): void;
  onSaved(link: FamilyLink): void;
}

/**
 * The fields are filled from the props on the first render only, so a link that is refreshed while
 * the sheet is open doesn't overwrite what was typed.
 */
export function ReminderSheet({ link, reminder, onClose, onSaved }: ReminderSheetProps) {
  const { id, peerName: child, policy, status } = link;
  const zone = linkTimeZone(link);
  const vorls = status?.vorls ?? [];
  const [text, setText] = useState(reminder?.text ?? '');
  const [when, setWhen] = useState(() => whenAtFirst(reminder?.schedule, zone));
  // An empty value means no particular vorl and is saved as null. With fewer than two vorls the
  // select isn't shown, and a stored id goes back unchanged.
  const [vorlId, setVorlId] = useState(reminder?.vorlId ?? '');
  // Zone names carry underscores, so America/New_York is shown as America/New York.
  const clockNote = zone
    ? `Times are on ${child}'s clock (${zone.replaceAll('_', ' ')}).`
    : `Times are on ${child}'s clock, which is this one until their device says otherwise.`;

  // scheduleOf can throw before any request is made; then, as with a failed request, the promise
  // rejects and onSaved isn't called.
  async function save(): Promise<void> {
    const given = { text: text.trim(), schedule: scheduleOf(when, zone), vorlId: vorlId || null };
    onSaved(
      await (reminder ? familyApi.updateReminder(id, reminder.id, given) : familyApi.addReminder(id, given)),
    );
  }

  return (
    <FormSheet
      title={reminder ? 'Change reminder' : 'New reminder'}
      submit="Save"
      ready={text.trim() !== '' && (when.kind !== 'weekly' || when.days.length > 0)}
      onSubmit={save}
      onClose={onClose}
    >
      <label className="field">
        What should {child}'s vorl say?
        <input
          // biome-ignore lint/a11y/noAutofocus: the sheet begins with it
          autoFocus
          required
          maxLength={REMINDER_LENGTH}
          placeholder="Time for homework"
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
        <small>
          It appears in their chat as “Reminder from {policy?.guardianName || 'you'}”, with a button to tick
          it off.
        </small>
      </label>
      <WhenFields when={when} clockNote={clockNote} set={(change) => setWhen({ ...when, ...change })} />
      {vorls.length > 1 && (
        <label className="field">
          Which vorl says it
          <select value={vorlId} onChange={({ target }) => setVorlId(target.value)}>
            <option value="">The one they talked to last</option>
            {vorls.map((vorl) => (
              <option key={vorl.id} value={vorl.id}>
                {vorl.name}
              </option>
            ))}
          </select>
        </label>
      )}
    </FormSheet>
  );
}

interface WhenFieldsProps {
  when: When;
  clockNote: string;
  set(change: Partial<When>): void;
}

function WhenFields({ when: { kind, at, days, time }, clockNote, set }: WhenFieldsProps) {
  // Keeps a day when exactly one of two things holds: it was chosen, or it is the one pressed.
  // With [1, 3], pressing 2 gives [1, 2, 3] and pressing 3 gives [1]. Filtering WEEK also keeps
  // the days in order.
  const toggle = (day: number) => set({ days: WEEK.filter((one) => days.includes(one) !== (one === day)) });
  return (
    <>
      <div className="field family-field">
        How often
        <Segmented label="How often" value={kind} options={HOW_OFTEN} onChange={(kind) => set({ kind })} />
      </div>
      {kind === 'weekly' && (
        <fieldset className="family-days" aria-label="Days">
          {WEEK.map((day) => (
            <button
              key={day}
              type="button"
              className="chip"
              aria-pressed={days.includes(day)}
              onClick={() => toggle(day)}
            >
              {weekdayName(day)}
            </button>
          ))}
        </fieldset>
      )}
      {kind === 'once' ? (
        <label className="field">
          When
          <input
            type="datetime-local"
            required
            value={at}
            onChange={({ target }) => set({ at: target.value })}
          />
          <small>{clockNote}</small>
        </label>
      ) : (
        <label className="field">
          At
          <input type="time" required value={time} onChange={({ target }) => set({ time: target.value })} />
          <small>{clockNote}</small>
        </label>
      )}
    </>
  );
}

function whenAtFirst(schedule: ReminderSchedule | undefined, zone?: string): When {
  // One day in milliseconds is added to now; the first ten characters of the result are its date
  // on the child's clock.
  const tomorrow = toLocalInput(Date.now() + 86_400_000, zone).slice(0, 10);
  const usual: When = {
    kind: 'daily',
    at: `${tomorrow}T${AFTER_SCHOOL}`,
    days: WEEK.slice(0, 5),
    time: AFTER_SCHOOL,
  };
  // Later spreads win: the stored schedule replaces the usual values, and a 'once' schedule's
  // instant is then turned into local input text. Without that last step the input would get an
  // instant it can't show. For other kinds the last part is false and adds nothing.
  return { ...usual, ...schedule, ...(schedule?.kind === 'once' && { at: toLocalInput(schedule.at, zone) }) };
}

/**
 * Drops the fields that belong to the other kinds, which When keeps only for editing.
 */
function scheduleOf({ kind, at, days, time }: When, zone?: string): ReminderSchedule {
  if (kind === 'daily') return { kind, time };
  if (kind === 'weekly') return { kind, days, time };
  // Reads the text in the same zone that whenAtFirst wrote it in, so an untouched time stays the
  // same instant to the precision of the input.
  const instant = fromLocalInput(at, zone);
  if (!instant) throw new ApiError('Pick a date and time.', 400);
  return { kind, at: instant };
}
