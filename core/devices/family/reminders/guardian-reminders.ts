// A guardian's reminders for a child: setting them, and hearing that they were said.

import { collapseSpaces, firstChars } from '../../../foundation/text/text.ts';
import { REMINDER_LENGTH } from '../../../foundation/vocabulary/family.ts';
import type { FamilyContext } from '../context.ts';
import { newFamilyId, type StoredLink } from '../links/links.ts';
import { FamilyError } from '../policy.ts';
import { MOST_REMINDERS, type ReminderEvent, type ReminderSchedule } from '../relay/messages.ts';
import { nextReminderRun, parseReminderSchedule } from './reminder-times.ts';

/**
 * In a change, a missing vorlId keeps the vorl chosen before, while null clears the choice.
 */
export interface NewReminder {
  text: string;
  schedule: ReminderSchedule;
  vorlId?: string | null;
}

export type ReminderChange = Partial<NewReminder & { status: 'active' | 'paused' }>;

/**
 * Runs inside the transaction of FamilyService, which stores the raised policy version right
 * after, so a refusal here leaves both as they were.
 */
export function addReminder(context: FamilyContext, link: StoredLink, given: NewReminder): void {
  const { reminders, clock } = context;
  // Paused and done reminders count too, as of() returns them all.
  if (reminders.of(link.id).length >= MOST_REMINDERS)
    throw new FamilyError("That's a lot of reminders. Remove one before adding another.");
  const now = clock.now();
  const text = cleanReminderText(given.text);
  const schedule = parseReminderSchedule(given.schedule, now);
  reminders.save(link.id, {
    id: newFamilyId('rem'),
    text,
    schedule,
    vorlId: given.vorlId,
    status: 'active',
    nextRunAt: nextReminderRun(schedule, childsZone(context, link), now),
    lastRunAt: null,
    fromName: link.policy?.guardianName ?? '',
    createdAt: now.toISOString(),
    updatedAt: now.toISOString(),
  });
}

/** A new schedule brings back one that was done. */
export function updateReminder(
  context: FamilyContext,
  link: StoredLink,
  id: string,
  change: ReminderChange,
): void {
  const old = context.reminders.get(link.id, id);
  if (!old) throw new FamilyError("That reminder isn't here any more.", 404);
  const now = context.clock.now();
  const text = cleanReminderText(change.text ?? old.text);
  // Only a new schedule is parsed. Parsing the old one again would refuse a mere change of text
  // once a single reminder's time had passed.
  const schedule = change.schedule ? parseReminderSchedule(change.schedule, now) : old.schedule;
  // The defaults fill in only what is undefined. A status given in the change wins; without one, a
  // new schedule wakes a done reminder but leaves a paused one paused.
  const { vorlId = old.vorlId, status = old.status === 'done' && change.schedule ? 'active' : old.status } =
    change;
  // The next run is worked out afresh even when only the text changed. With a new schedule
  // lastRunAt starts empty, since it told of the old one.
  context.reminders.save(link.id, {
    ...old,
    text,
    schedule,
    vorlId,
    status,
    nextRunAt: status === 'active' ? nextReminderRun(schedule, childsZone(context, link), now) : null,
    lastRunAt: change.schedule ? null : old.lastRunAt,
    updatedAt: now.toISOString(),
  });
}

/** Each status repeats the newest events, so hearing one again changes nothing. */
export function applyReminderEvents(
  { reminders }: FamilyContext,
  linkId: string,
  events: ReminderEvent[],
): void {
  for (const [id, what, at] of events) {
    // Events of another kind, and those for a reminder removed meanwhile, end up falsy here and
    // are skipped.
    const reminder = what === 'delivered' && reminders.get(linkId, id);
    if (!reminder) continue;
    const { schedule } = reminder;
    // Both times are UTC strings from toISOString, so comparing them as text compares the moments.
    // A single reminder moved to 3 July 15:00 ignores the event of 2 July 15:00 and stays active.
    if (schedule.kind !== 'once') reminders.save(linkId, { ...reminder, lastRunAt: at });
    // What was said before its time was said for an earlier one, and the reminder is still to come.
    else if (at >= schedule.at)
      reminders.save(linkId, { ...reminder, lastRunAt: at, status: 'done', nextRunAt: null });
  }
}

/**
 * Spaces are collapsed before the cut, so they don't use up the length: ' Feed  the cat ' is kept
 * as 'Feed the cat'. Text that comes out empty is refused.
 */
function cleanReminderText(text: string): string {
  const clean = firstChars(collapseSpaces(text), REMINDER_LENGTH);
  if (!clean) throw new FamilyError('What should the reminder say?');
  return clean;
}

/**
 * Until the child's device has reported a time zone, the guardian's own stands in.
 */
const childsZone = (context: FamilyContext, { status }: StoredLink) => status?.timezone || context.timeZone;
