// How a vorl keeps its owner's routines and alarms.

import { z } from 'zod';
import { alarmsAskedFor } from '../../brains/replies/alarm-requests.ts';
import { formatLocalTime, monthDay, timeOfDay } from '../../foundation/text/local-time.ts';
import { withoutPasted } from '../../foundation/text/pasted.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import { collapseSpaces, truncate } from '../../foundation/text/text.ts';
import { ALARM, alarmLabel, isAlarm } from '../../foundation/vocabulary/alarm.ts';
import type { Routine, Schedule } from '../../foundation/vocabulary/records.ts';
import { cronWords } from '../../foundation/vocabulary/repeats.ts';
import { holdsAllOf } from '../../tools/policy/alarm-names.ts';
import { withoutCourtesies } from '../../tools/policy/requests.ts';
import { mayWantAlarm, seldom } from '../../tools/policy/routine-orders.ts';
import { ANY_KIND } from '../../tools/policy/routine-words.ts';
import { type DescribeContext, failed, type ToolContext, toJsonSchema } from '../../tools/tool.ts';
import { momentOf, nextRunAfter, validateSchedule } from '../standing/schedules.ts';
import { labelOf } from './alarm-label.ts';
import { defineBuiltInTool, type RuntimeServices, timezoneFor } from './runtime-services.ts';
import { asSaid, repeatedAsSaid, scheduleOf, toolScheduleSchema, wordsSaid } from './times-meant.ts';

/**
 * Routines and alarms are one kind of record, and an alarm is a routine whose instructions begin
 * with ALARM. Both ways to make one end in plan, which settles the time zone and how often it
 * runs, checks the schedule, takes an equal active one or creates it, and posts a notice in the
 * chat. Before that, the brain's schedule is compared with what was said, and their words win
 * unless the call was approved. Changing a status posts a notice as well, so none of these changes
 * depends on the brain to mention it.
 */
const NO_TIME =
  'Say when, with schedule: {"kind": "once", "at": "2026-10-01T07:00:00-05:00"}. If they named no time, ask for it.';

const NO_MORE_ROUTINES =
  "A routine's run can't make routines or repeating alarms. If one would help, say so in your result.";

export const createRoutine = defineBuiltInTool({
  name: 'create_routine',
  description:
    'Schedule work: a one-off reminder or a recurring check (e.g. every weekday at 9:00 review the calendar). At each ' +
    'run you get the instructions as a new project. Confirm the schedule back to them in plain words.',
  input: z.object({
    title: z.string().min(1).max(80),
    instructions: z.string().min(1).describe('What to do on each run, self-contained'),
    schedule: toolScheduleSchema,
    notify: z.boolean().default(true).describe('Tell them when each run finishes'),
  }),
  app: 'routines',
  effect: 'owner',
  sessions: ['conversation', 'task'],
  // Research may only look and suggest, but what it scheduled would act.
  activeOnly: true,
  // The refusal is thrown here and isn't repeated in run, so create_routine counts on describe
  // being called first.
  describe({ title, instructions, schedule, notify }, context) {
    // Before anybody is asked: at each run they would be again.
    if (comesFromRoutine(context)) throw new Error(NO_MORE_ROUTINES);
    return {
      summary: [
        `Set the routine ${quoted(title)}`,
        runsOnCard(schedule, context),
        !notify && 'without telling you',
      ]
        .filter(Boolean)
        .join(' · '),
      details: instructions,
    };
  },
  async run({ schedule, ...work }, context) {
    // An approved schedule is kept as it is, and so is a single time. Only a repeating one that
    // nobody approved is replaced by what they said, if repeatedAsSaid finds it, and otherwise the
    // brain's stands.
    const isSet = context.approved || schedule.kind === 'once';
    const said = isSet ? null : repeatedAsSaid(schedule, wordsSaid(context), context);
    const made = plan(context, said ?? schedule, work);
    if ('problem' in made) return failed(`Invalid schedule: ${made.problem}`);
    return { content: `Routine ${made.id} scheduled; next run ${firstRunOf(made, context)}.` };
  },
});

const STOPS =
  'They want one stopped, and none set. Find it with list_routines, and end it with update_routine.';
/**
 * The order must open the message, and no comma or full stop may come between it and the end. So
 * "Cancel the meeting, and set an alarm" isn't taken for one. The \S* after the verb lets longer
 * forms through, such as "lösche".
 */
const STOPS_ONE = new RegExp(
  `^(?:stop|cancel|delete|remove|turn off|lösch|supprime|annule|borra|elimina|apaga|verwijder)\\S* [^,.;:]{0,40}(?:${ANY_KIND})[^,.;]{0,20}$`,
  'i',
);

const NOT_WANTED =
  'They asked something, and for no alarm. If one would help, ask them "Shall I …?", and set it after their yes.';

/** Of what they said themselves, nothing is cut. */
const LONGEST_LABEL = 1000;
/**
 * The length that the brain is told to keep to, and the most that a card's summary shows. A longer
 * label is still accepted, up to 1000.
 */
const USUAL_LABEL = 120;

/**
 * What the brain is shown. The tool itself parses with a looser schema, so a time in another shape
 * reaches scheduleOf instead of being turned away.
 */
const alarmInput = z.object({
  label: z.string().min(1).max(USUAL_LABEL).describe("What it's for, as it should read when it goes off"),
  schedule: toolScheduleSchema,
});

export const setAlarm = defineBuiltInTool({
  name: 'set_alarm',
  description:
    'Set an alarm or timer: at its time they get a message, a sound and a notification, without you having to think. ' +
    'For "wake me at 7", "tell me in 10 minutes", "every weekday at 8:30". For something you must do or work out at ' +
    'that time, use create_routine instead. Confirm the time back in plain words.',
  // A small brain writes the time in any way, and wherever it likes.
  input: z.looseObject({ label: z.string().trim().max(1000).default('') }),
  inputJsonSchema: toJsonSchema(alarmInput),
  app: 'routines',
  effect: 'owner',
  sessions: ['conversation', 'task'],
  activeOnly: true,
  // "In 10 minutes" is over once its card has waited for as long.
  inFull({ label, ...time }, context) {
    // For a project the time is worked out now and kept as a fixed schedule. Otherwise "in 10
    // minutes", approved after 15, would be counted from the approval. Outside a project, or when
    // no time can be read, the input stays as it came.
    const schedule = context.task && scheduleOf(time, context);
    return schedule ? { label, schedule } : { label, ...time };
  },
  // "No time" stands for two cases: nothing readable was given, or the schedule is invalid and
  // runsOnCard returns an empty text. A label of more than 120 characters is cut in the summary
  // and shown whole in the details.
  describe({ label, ...time }, context) {
    const schedule = scheduleOf(time, context);
    const rings = (schedule && runsOnCard(schedule, context)) || 'no time';
    return {
      summary: `Alarm ${quoted(truncate(label, USUAL_LABEL))} (${rings})`,
      details: label.length > USUAL_LABEL ? label : undefined,
      isSaid: asSaid(schedule, context) !== null,
    };
  },
  async run({ label, ...time }, context) {
    // A small brain takes the first tool that has to do with alarms.
    const said = context.ownerMessage?.text ?? '';
    // Courtesies go first because STOPS_ONE looks at the very start of the message. Even then an
    // alarm asked for in the same message wins, so replacing one alarm by another isn't refused.
    if (STOPS_ONE.test(withoutCourtesies(said)) && alarmsAskedFor(said).length === 0) return failed(STOPS);
    const wanted = scheduleOf(time, context);
    // After an approval the brain's time stands, since that is what was agreed to. Otherwise the
    // time found in their words takes its place below.
    const asked = context.approved ? null : asSaid(wanted, context);
    // Comes before the check for a time, so that the brain isn't told to ask "when?" about an
    // alarm that nobody wanted.
    if (!context.approved && !asked && !mayWantAlarm(context.services.store, context))
      return failed(NOT_WANTED);
    const schedule = asked ?? wanted;
    if (!schedule) return failed(NO_TIME);
    // An alarm for one time may still come from a routine's run: it rings once and starts nothing
    // further.
    if (schedule.kind === 'cron' && comesFromRoutine(context)) return failed(NO_MORE_ROUTINES);
    const text = truncate(labelOf(label, context), LONGEST_LABEL);
    // The title is cut for lists, while the instructions carry the text at length. The ALARM in
    // front is what makes isAlarm recognise the record later.
    const made = plan(context, schedule, { title: `⏰ ${truncate(text, 70)}`, instructions: ALARM + text });
    if ('problem' in made) return failed(`Invalid time: ${made.problem}`);
    // The remark is needed when the brain wrote one time and another was set. If it wrote 7:00 and
    // they had said 8:00, it would otherwise confirm 7:00.
    const isMoved = asked !== null && wanted !== null && !runsAt(asked, wanted, made);
    const remark = isMoved ? " That is when they said, which isn't what you wrote." : '';
    return { content: `Alarm ${made.id} set; it goes off ${firstRunOf(made, context)}.${remark}` };
  },
});

/**
 * Single times are compared as moments: 07:00 at -05:00 and 12:00Z on the same day are equal.
 * Repeating ones are compared as text, so two expressions for the same hours count as different if
 * they are spelled differently.
 */
const runsAt = (one: Schedule, other: Schedule, { timezone }: Routine): boolean =>
  one.kind === 'once' && other.kind === 'once'
    ? momentOf(one.at, timezone)?.getTime() === momentOf(other.at, timezone)?.getTime()
    : timesOf(one) === timesOf(other);

export const listRoutines = defineBuiltInTool({
  name: 'list_routines',
  description: 'List scheduled routines.',
  input: z.object({}),
  app: 'routines',
  effect: 'read',
  sessions: ['conversation', 'task'],
  async run(_, context) {
    const routines = context.services.routines.list(context.vorl.id);
    const lines = routines.map((routine) => routineLine(routine, nextRunOf(routine, context)));
    return { content: lines.join('\n') || 'No routines.' };
  },
});

export const updateRoutine = defineBuiltInTool({
  name: 'update_routine',
  description: 'Pause, resume or delete a routine.',
  input: z.object({ routine_id: z.string(), status: z.enum(['active', 'paused', 'deleted']) }),
  app: 'routines',
  effect: 'owner',
  // A project can wait for the owner's yes.
  sessions: ['conversation', 'task'],
  activeOnly: true,
  // An unknown id is still named on the card by the id itself, and run then refuses it.
  describe({ routine_id: id, status }, { services }) {
    const routine = services.store.getRoutine(id);
    const change = { active: 'Resume', paused: 'Pause', deleted: 'Delete' }[status];
    const what = routine ? named(routine) : `routine ${id}`;
    return { summary: `${change} the ${what}`, touches: { routine_id: what } };
  },
  async run({ routine_id: id, status }, context) {
    const { services, vorl } = context;
    const routine = services.store.getRoutine(id);
    // A missing routine has no vorlId, so this one comparison turns away both an unknown id and
    // another vorl's routine.
    if (routine?.vorlId !== vorl.id) return failed('No such routine.');
    const { schedule, timezone, lastRunAt } = routine;
    // Resuming needs a run to come. A single time that has passed has none, and would stay active
    // without ever going off. Pausing and deleting need no such check.
    if (status === 'active' && !nextRunAfter(schedule, timezone, services.clock.now(), lastRunAt))
      return failed('That was for one time, which has passed. Set a new one.');
    services.routines.setStatus(vorl.id, id, status);
    // Uses the routine as read before the change, so its name is at hand even when it has just
    // been deleted.
    showInChat(context, routine, status === 'active' ? 'resumed' : status);
    return { content: `Routine ${id} is now ${status}.` };
  },
});

/** Routines that make routines would multiply with nobody asked. A helper has no helpers, so its parent tells. */
const comesFromRoutine = ({ services, task }: DescribeContext<RuntimeServices>): boolean =>
  services.store.mainProjectOf(task)?.origin === 'routine';

/** Keeps it on the owner's clocks and with the owner's own words, or says what is wrong with the schedule. */
function plan(
  context: ToolContext<RuntimeServices>,
  wanted: Schedule,
  work: { title: string; instructions: string; notify?: boolean },
): Routine | { problem: string } {
  const { services, vorl, ownerMessage, task, approved } = context;
  const timezone = timezoneFor(context);
  // Without approval, seldom may make it run less often than wanted. This happens before
  // validation and the search for an equal one, so both look at the schedule that would really be
  // kept.
  const schedule = approved ? wanted : seldom(services.store, context, wanted);
  const now = services.clock.now();
  const problem = validateSchedule(schedule, timezone);
  if (problem) return { problem };
  // If the time can't be read, now stands in for it and isn't earlier than itself, so the call
  // isn't refused here as past.
  if (schedule.kind === 'once' && (momentOf(schedule.at, timezone) ?? now) < now) {
    return {
      problem: `that has passed, it's ${localTime(now, context)} now. Give a time to come.`,
    };
  }
  // An empty message counts as none, hence || and not ??. A project falls back on its own request,
  // without what was pasted into it, and null is kept if nothing is left.
  const ownerRequest = ownerMessage?.text || withoutPasted(task?.ownerRequest ?? '') || null;
  // Who says it again, as when an answer takes long, wants to be woken once. A project may also do what was done in the chat for the same
  // message. But "my pill" isn't "Leo's pill".
  const isSame = (one: Routine) =>
    one.status === 'active' &&
    one.schedule.kind === schedule.kind &&
    runsAt(one.schedule, schedule, one) &&
    (one.instructions === work.instructions ||
      (isAlarm(one) &&
        isAlarm(work) &&
        one.ownerRequest === ownerRequest &&
        holdsAllOf(work.instructions, one.instructions)));
  const made =
    services.store.listRoutines(vorl.id).find(isSame) ??
    services.routines.create({ vorlId: vorl.id, ...work, schedule, timezone, ownerRequest });
  // Also posted when an existing one was found, so asking twice gets a visible answer both times.
  showInChat(context, made, 'set');
  return made;
}

/** Whatever a vorl does to a routine or an alarm, its owner sees it where they talk, also what it doesn't speak of. */
function showInChat(
  { services, vorl, task }: ToolContext<RuntimeServices>,
  routine: Routine,
  done: 'set' | 'paused' | 'resumed' | 'deleted',
): void {
  const { id, title, instructions, ownerRequest } = routine;
  const rings = isAlarm(routine);
  // Their own words stand right above.
  const isOther = instructions !== ownerRequest;
  // An alarm reads like "Alarm set: Flight · Oct 5, 9:00 AM". The times and the instructions are
  // left out when it is paused, resumed or deleted.
  const facts = [
    `${rings ? 'Alarm' : 'Routine'} ${done}: ${rings ? alarmLabel(routine) : title}`,
    done === 'set' && firstRunsOf(routine, services.store.getOwner(vorl.ownerId)?.locale),
    done === 'set' && !rings && isOther && collapseSpaces(instructions),
  ];
  services.writing.postMessage({
    vorlId: vorl.id,
    kind: 'notice',
    text: facts.filter(Boolean).join(' · '),
    data: { routineId: id, ...(!rings && { instructions }) },
    taskId: task?.id,
  });
}

/** "alarm “Flight”" */
const named = (routine: Routine) =>
  isAlarm(routine) ? `alarm ${quoted(alarmLabel(routine))}` : `routine ${quoted(routine.title)}`;

/** "Oct 5, 9:00 AM" or "Every day at 9:00 AM". Where there are no such words, the second time tells every month from every week. */
function firstRunsOf(
  { schedule, timezone, nextRunAt }: Pick<Routine, 'schedule' | 'timezone' | 'nextRunAt'>,
  locale?: string | null,
): string {
  // Empty when it won't run again. The filters on the card and in the notice drop it, and
  // set_alarm says "no time" instead.
  if (!nextRunAt) return '';
  const first = new Date(nextRunAt);
  const clock = () => timeOfDay(first, timezone, locale);
  const often = schedule.kind === 'cron' && cronWords(schedule.expr, clock);
  if (often) return often;
  // The search starts from the first run. If that is Oct 5, a second on Oct 12 shows a week and
  // one on Nov 5 a month. A single time has no second and is shown alone.
  const second = schedule.kind === 'cron' && nextRunAfter(schedule, timezone, first, nextRunAt);
  const [one, other] = [first, second].map(
    (time) => time && `${monthDay(time, timezone)}, ${timeOfDay(time, timezone, locale)}`,
  );
  return other ? `${one}, then ${other} and so on` : String(one);
}

/** The same of one that isn't set yet. */
function runsOnCard(schedule: Schedule, context: DescribeContext<RuntimeServices>): string {
  const { services, vorl } = context;
  const timezone = timezoneFor(context);
  // An invalid schedule is not an error on a card: it gives no next run and so an empty text. The
  // refusal with its reason comes from plan.
  const next = validateSchedule(schedule, timezone)
    ? null
    : nextRunAfter(schedule, timezone, services.clock.now(), null);
  const nextRunAt = next?.toISOString() ?? null;
  return firstRunsOf({ schedule, timezone, nextRunAt }, services.store.getOwner(vorl.ownerId)?.locale);
}

/**
 * The schedule stands here as stored, a date-time or a cron expression, so the brain sees exactly
 * what is set, next to the local time of the next run.
 */
function routineLine({ id, status, title, schedule }: Routine, next: string): string {
  return `${id} · ${status} · "${title}" · ${timesOf(schedule)} · next ${next}`;
}

/** On the owner's clocks, as they would read it. */
function nextRunOf({ nextRunAt }: Routine, context: Pick<ToolContext<RuntimeServices>, 'services' | 'vorl'>) {
  return nextRunAt ? localTime(new Date(nextRunAt), context) : 'never';
}

/** With how often, which may be less than the brain wanted. */
function firstRunOf(routine: Routine, context: ToolContext<RuntimeServices>): string {
  const locale = context.services.store.getOwner(context.vorl.ownerId)?.locale;
  // A single time is complete with its next run, so just the repeating ones get the words for how
  // often in brackets.
  const often = routine.schedule.kind === 'cron' ? ` (${firstRunsOf(routine, locale)})` : '';
  return nextRunOf(routine, context) + often;
}

function localTime(time: Date, context: Pick<ToolContext<RuntimeServices>, 'services' | 'vorl'>) {
  const { services, vorl } = context;
  return formatLocalTime(time, timezoneFor(context), services.store.getOwner(vorl.ownerId)?.locale);
}

function timesOf(schedule: Schedule): string {
  return schedule.kind === 'once' ? schedule.at : schedule.expr;
}
