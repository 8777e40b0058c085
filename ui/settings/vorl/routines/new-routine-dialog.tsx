/*
 * Lets the owner write a new routine, choose when it runs and add it to a vorl. The dialog keeps
 * two pieces of state, the order and the raw form fields, and derives the schedule from those
 * fields on each render. That one derived value decides whether the form is ready, whether the
 * note about a past time shows, and what is sent. WhenFields holds no state of its own and reports
 * partial changes, which the dialog merges into the form.
 */
import { useState } from 'react';
import { routinesApi } from '../../../client/requests/vorl-lists.ts';
import { toast } from '../../../kit/actions/toast.tsx';
import { Segmented } from '../../../kit/controls/segmented.tsx';
import { FormSheet } from '../../../kit/sheets/form-sheet.tsx';
import { weekdayName } from '../../../kit/words/schedule-words.ts';
import { deviceTimeZone, toLocalInput } from '../../../kit/words/times.ts';
import { isFilledIn, NO_ORDER, OrderFields } from './order-fields.tsx';
import { type ScheduleForm, scheduleFromForm } from './schedule-form.ts';
import './routines.css';

const REPEATS: { value: ScheduleForm['repeat']; label: string }[] = [
  { value: 'once', label: 'Once' },
  { value: 'daily', label: 'Daily' },
  { value: 'weekdays', label: 'Weekdays' },
  { value: 'weekly', label: 'Weekly' },
  { value: 'custom', label: 'Custom' },
];
/**
 * 0 is Sunday, as in the fifth field of a cron expression, where the chosen number ends up
 * unchanged.
 */
const WEEKDAYS = [0, 1, 2, 3, 4, 5, 6];
const CRON_EXAMPLE = '0 9 * * 1-5';

const EXAMPLE = {
  title: 'Morning briefing',
  instructions: 'Look at my calendar and inbox, and send me a short summary of what matters today.',
};

/**
 * Fills every field, also those not on show, so that switching the repeat finds something usable
 * at once. These values come out as 0 9 * * 1-5, the same as the custom example. The date is today
 * in the device's time zone: the first ten characters of the local date and time.
 */
const weekdayMornings = (): ScheduleForm => ({
  repeat: 'weekdays',
  time: '09:00',
  date: toLocalInput(Date.now(), deviceTimeZone()).slice(0, 10),
  weekday: 1,
  custom: CRON_EXAMPLE,
});

export function NewRoutineDialog({ vorlId, onClose }: { vorlId: string; onClose(): void }) {
  const [order, setOrder] = useState(NO_ORDER);
  const [when, setWhen] = useState(weekdayMornings);
  const schedule = scheduleFromForm(when);

  async function add(): Promise<void> {
    if (!schedule) return;
    // A refusal throws here, so the toast appears only after the request has succeeded.
    await routinesApi.add(vorlId, { ...order, schedule });
    toast('Routine scheduled');
  }

  return (
    <FormSheet
      title="New routine"
      submit="Schedule"
      ready={isFilledIn(order) && schedule !== null}
      onSubmit={add}
      onClose={onClose}
    >
      <OrderFields order={order} onChange={setOrder} question="What should happen?" example={EXAMPLE} />
      <WhenFields when={when} set={(change) => setWhen({ ...when, ...change })} />
      {when.repeat === 'custom' && (
        <p className="group-note">
          Minute, hour, day of the month, month and weekday. A * stands for every one of them.
        </p>
      )}
      {schedule?.kind === 'once' && Date.parse(schedule.at) < Date.now() && (
        <p className="group-note">That time has passed, so it starts right away.</p>
      )}
    </FormSheet>
  );
}

/**
 * Fields that are hidden keep their values: a time of 18:30 survives a switch to custom and back.
 * The select hands over its value as a string, so the weekday is turned back into a number.
 */
function WhenFields({ when, set }: { when: ScheduleForm; set(change: Partial<ScheduleForm>): void }) {
  const { repeat, date, weekday, custom, time } = when;
  return (
    <fieldset className="routine-when">
      <legend className="field">When</legend>
      <Segmented label="Repeat" value={repeat} options={REPEATS} onChange={(repeat) => set({ repeat })} />
      <div className="routine-time">
        {repeat === 'once' && (
          <input
            type="date"
            aria-label="Date"
            value={date}
            onChange={({ target }) => set({ date: target.value })}
          />
        )}
        {repeat === 'weekly' && (
          <select
            aria-label="Day"
            value={weekday}
            onChange={({ target }) => set({ weekday: Number(target.value) })}
          >
            {WEEKDAYS.map((day) => (
              <option key={day} value={day}>
                {weekdayName(day, 'long')}
              </option>
            ))}
          </select>
        )}
        {repeat === 'custom' ? (
          <input
            aria-label="Cron expression"
            placeholder={CRON_EXAMPLE}
            spellCheck={false}
            value={custom}
            onChange={({ target }) => set({ custom: target.value })}
          />
        ) : (
          <input
            type="time"
            aria-label="Time"
            value={time}
            onChange={({ target }) => set({ time: target.value })}
          />
        )}
      </div>
    </fieldset>
  );
}
