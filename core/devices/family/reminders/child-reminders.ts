// A guardian's reminders on the child's device, where they are said whether the guardian is there or not.

import { HOUR_MS } from '../../../foundation/clock.ts';
import { writeReminder } from '../../../foundation/vocabulary/cards/reminder-card.ts';
import type { Vorl } from '../../../foundation/vocabulary/records.ts';
import type { FamilyContext } from '../context.ts';
import type { FamilyReminder, ReminderEvent } from '../relay/messages.ts';
import { scheduleJson } from './reminder-rows.ts';
import { nextReminderRun } from './reminder-times.ts';

/** Later than this a reminder is no help, and is passed over. */
const LATEST_MS = { once: 12 * HOUR_MS, daily: 3 * HOUR_MS, weekly: 3 * HOUR_MS };
const KEPT_EVENTS = 20;

/** Takes over the guardian's list. What this device knows of a reminder holds while its schedule is the same. */
export function replaceChildReminders(context: FamilyContext, linkId: string, list: FamilyReminder[]): void {
  const { reminders, clock, timeZone } = context;
  for (const sent of list) {
    const stored = reminders.get(linkId, sent.id);
    const same = stored && scheduleJson(stored) === scheduleJson(sent) ? stored : undefined;
    const lastRunAt = same?.lastRunAt ?? null;
    const status = same?.status === 'done' && sent.status === 'active' ? 'done' : sent.status;
    const nextRunAt =
      status === 'active'
        ? (same?.nextRunAt ?? nextReminderRun(sent.schedule, timeZone, clock.now(), lastRunAt))
        : null;
    reminders.save(linkId, { ...sent, status, lastRunAt, nextRunAt });
  }
  for (const { id } of reminders.of(linkId)) {
    if (!list.some((sent) => sent.id === id)) reminders.delete(linkId, id);
  }
}

/** One that no vorl is here to say stays due until it is too late. */
export function runDueReminders(context: FamilyContext): void {
  const now = context.clock.now();
  for (const { linkId, reminder } of context.reminders.due(now)) {
    const { schedule } = reminder;
    const isInTime = now.getTime() - Date.parse(reminder.nextRunAt ?? '') <= LATEST_MS[schedule.kind];
    const vorl = isInTime ? whoSays(context, reminder) : undefined;
    if (isInTime && !vorl) continue;

    const nextRunAt = schedule.kind === 'once' ? null : nextReminderRun(schedule, context.timeZone, now);
    context.store.transaction(() => {
      if (vorl) deliverReminder(context, linkId, reminder, vorl);
      context.reminders.save(linkId, {
        ...reminder,
        status: nextRunAt ? 'active' : 'done',
        nextRunAt,
        lastRunAt: vorl ? now.toISOString() : reminder.lastRunAt,
        updatedAt: now.toISOString(),
      });
      context.announce('family');
    });
  }
}

/** The guardian hears of it with the next status. */
export function noteReminderEvent(
  { links, clock }: FamilyContext,
  linkId: string,
  reminderId: string,
  what: ReminderEvent[1],
): void {
  const { events = [] } = links.notes(linkId);
  const event: ReminderEvent = [reminderId, what, clock.now().toISOString()];
  links.note(linkId, { events: [...events, event].slice(-KEPT_EVENTS) });
}

function deliverReminder(context: FamilyContext, linkId: string, reminder: FamilyReminder, vorl: Vorl): void {
  const { id: reminderId, fromName, text } = reminder;
  context.writing.postMessage({
    vorlId: vorl.id,
    kind: 'reminder',
    text: writeReminder(fromName, text),
    data: { reminderId, fromName },
  });
  noteReminderEvent(context, linkId, reminderId, 'delivered');
}

/** The one that was asked for, else the waking one that the child wrote to last, else the oldest. */
function whoSays({ store }: FamilyContext, { vorlId }: FamilyReminder): Vorl | undefined {
  const vorls = store.listVorls();
  const writtenTo = ({ id, createdAt }: Vorl) => Date.parse(store.lastOwnerMessageAt(id) ?? createdAt);
  const awake = vorls.filter(({ status }) => status === 'active');
  return (
    vorls.find(({ id }) => id === vorlId) ??
    awake.sort((one, other) => writtenTo(other) - writtenTo(one))[0] ??
    vorls[0]
  );
}
