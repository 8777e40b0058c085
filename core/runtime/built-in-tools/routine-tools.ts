// How a vorl keeps its owner's routines and alarms.

import { z } from 'zod';
import { alarmsAskedFor } from '../../brains/replies/alarm-requests.ts';
import { HOUR_MS, MINUTE_MS } from '../../foundation/clock.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { formatLocalTime, monthDay, timeOfDay, zoneClock } from '../../foundation/text/local-time.ts';
import { lacksPasted, withoutPasted } from '../../foundation/text/pasted.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import { capitalized, collapseSpaces, truncate } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { ALARM, alarmLabel, isAlarm } from '../../foundation/vocabulary/alarm.ts';
import type { Routine, Schedule } from '../../foundation/vocabulary/records.ts';
import { cronWords } from '../../foundation/vocabulary/repeats.ts';
import { tellsStrange } from '../../tools/payees-read.ts';
import { holdsAllOf, isNameFor, saysOnlyWhen, timesAlarm } from '../../tools/policy/alarm-names.ts';
import { requestOf, talkBefore, wordsBefore, writtenFor } from '../../tools/policy/owner-order.ts';
import { pointsBack, withoutCourtesies } from '../../tools/policy/requests.ts';
import { mayWantAlarm, seldom } from '../../tools/policy/routine-orders.ts';
import { ANY_KIND, MOVES, PLURALS, REMINDS_OF } from '../../tools/policy/routine-words.ts';
import { justSet } from '../../tools/policy/said-before.ts';
import { isOtherTime, tellingWords } from '../../tools/policy/telling-words.ts';
import { agreedTo } from '../../tools/policy/yes.ts';
import { type DescribeContext, failed, type ToolContext, toJsonSchema } from '../../tools/tool.ts';
import { momentOf, nextRunAfter, runsWith, validateSchedule } from '../standing/schedules.ts';
import { isEitherHalf, isJustOnce, isOften, mayBeFromNow, repeatedTime } from '../standing/spoken-times.ts';
import { defineBuiltInTool, type RuntimeServices, timezoneFor } from './runtime-services.ts';

const NO_TIME =
  'Say when, with schedule: {"kind": "once", "at": "2026-10-01T07:00:00-05:00"}. If they named no time, ask for it.';

const NO_MORE_ROUTINES =
  "A routine's run can't make routines or repeating alarms. If one would help, say so in your result.";

const toolScheduleSchema = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('once'),
    at: z.string().describe('ISO 8601 date-time with timezone offset, e.g. 2026-10-01T09:00:00-05:00'),
  }),
  z.object({
    kind: z.literal('cron'),
    expr: z
      .string()
      .describe("5-field cron in the owner's timezone, e.g. '0 9 * * 1-5' for weekdays at 9:00"),
  }),
]);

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
    const isSet = context.approved || schedule.kind === 'once';
    const said = isSet ? null : repeatedAsSaid(schedule, wordsOf(context), context);
    const made = plan(context, said ?? schedule, work);
    if ('problem' in made) return failed(`Invalid schedule: ${made.problem}`);
    return { content: `Routine ${made.id} scheduled; next run ${firstRunOf(made, context)}.` };
  },
});

const STOPS =
  'They want one stopped, and none set. Find it with list_routines, and end it with update_routine.';
const STOPS_ONE = new RegExp(
  `^(?:stop|cancel|delete|remove|turn off|lösch|supprime|annule|borra|elimina|apaga|verwijder)\\S* [^,.;:]{0,40}(?:${ANY_KIND})[^,.;]{0,20}$`,
  'i',
);

const NOT_WANTED =
  'They asked something, and for no alarm. If one would help, ask them "Shall I …?", and set it after their yes.';

/** Of what they said themselves, nothing is cut. */
const LONGEST_LABEL = 1000;
const USUAL_LABEL = 120;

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
    const schedule = context.task && scheduleOf(time, context);
    return schedule ? { label, schedule } : { label, ...time };
  },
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
    if (STOPS_ONE.test(withoutCourtesies(said)) && alarmsAskedFor(said).length === 0) return failed(STOPS);
    const wanted = scheduleOf(time, context);
    const asked = context.approved ? null : asSaid(wanted, context);
    if (!context.approved && !asked && !mayWantAlarm(context.services.store, context))
      return failed(NOT_WANTED);
    const schedule = asked ?? wanted;
    if (!schedule) return failed(NO_TIME);
    if (schedule.kind === 'cron' && comesFromRoutine(context)) return failed(NO_MORE_ROUTINES);
    const text = truncate(labelOf(label, context), LONGEST_LABEL);
    const made = plan(context, schedule, { title: `⏰ ${truncate(text, 70)}`, instructions: ALARM + text });
    if ('problem' in made) return failed(`Invalid time: ${made.problem}`);
    const isMoved = asked !== null && wanted !== null && !runsAt(asked, wanted, made);
    const remark = isMoved ? " That is when they said, which isn't what you wrote." : '';
    return { content: `Alarm ${made.id} set; it goes off ${firstRunOf(made, context)}.${remark}` };
  },
});

const runsAt = (one: Schedule, other: Schedule, { timezone }: Routine): boolean =>
  one.kind === 'once' && other.kind === 'once'
    ? momentOf(one.at, timezone)?.getTime() === momentOf(other.at, timezone)?.getTime()
    : timesOf(one) === timesOf(other);

/** In the chat, or what a project was begun with. */
const wordsOf = ({ ownerMessage, task }: DescribeContext<RuntimeServices>) =>
  ownerMessage?.text ?? requestOf(task);

/** It is read as the vorl's own word, each time that it goes off. So it is a piece of what the owner typed, or else all of that. */
function labelOf(label: string, context: ToolContext<RuntimeServices>): string {
  if (label && context.approved) return label;
  const said = wishBehind(context);
  const own = withoutPasted(said);
  // "Text mum that I'm late, and remind me at 3 to call Tom"
  const starts = alarmsAskedFor(own).map(({ words }) => own.indexOf(words.split(' ', 3).join(' ')));
  const wishes = starts.map((start, at) => own.slice(start, starts[at + 1]));
  if ([own, ...wishes].some((wish) => isNameFor(label, wish))) return capitalized(label);
  const isFound = label !== '' && label.length <= LONGEST_FOUND && SEVERAL.test(wordsOf(context));
  // By then, nobody knows any more who wrote it.
  if (isFound && !tellsStrange(context.services.store, label, context)) return `From what I read: ${label}`;
  const name = withoutCourtesies(said);
  return ONLY_WAKES.test(name) && saysOnlyWhen(name) ? 'Wake up' : capitalized(name);
}
/** "Wake me at 7 tomorrow" */
const ONLY_WAKES = /\bwake me\b(?!.* (?:to|and|for) )/i;

/** "Remind me to pay it", "No, at 9" and "Yes" say nothing without what was said before. */
function wishBehind({ services: { store }, ownerMessage, task }: ToolContext<RuntimeServices>): string {
  const said = collapseSpaces(writtenFor({ ownerMessage, task }));
  if (!ownerMessage) return said;
  const moved = isOtherTime(said) && justSet(store, ownerMessage);
  if (moved && isAlarm(moved)) return alarmLabel(moved).replace(OLD_TIME, '');
  const talk = talkBefore(store, ownerMessage).flatMap(({ role, text }) => (role === 'owner' ? text : []));
  const asked = isOtherTime(said) ? talk.findLastIndex((text) => alarmsAskedFor(text).length > 0) : -1;
  const [before = '', ...since] = talk.slice(asked);
  const offer = agreedTo(said, wordsBefore(store, ownerMessage));
  const isPart =
    offer !== '' ||
    isOtherTime(said) ||
    (pointsBack(said) && tellingWords(said).length < 3) ||
    (REMINDS_OF.test(said) && saysOnlyWhen(said));
  if (!isPart || !before || lacksPasted(before)) return offer || said;
  return [before, ...since.filter(isOtherTime), offer || said].join(' – ');
}

/** "Wake me at 7" isn't what rings at 8. */
const OLD_TIME = / (?:at|for|um|auf|à|a las|às|para as) \d[\d:.h]*(?: ?[ap]m| uhr)?(?=\W*$| to )/i;

/** "Set reminders for all the deadlines in that letter": what they are for stands only there. */
const SEVERAL = new RegExp(`(?<!\\p{L})(?:${PLURALS}|promemoria)(?!\\p{L})`, 'iu');
const LONGEST_FOUND = 40;

/** As the brain was told to write it; else as the owner said it, or as the brain puts it in words. */
function scheduleOf(
  time: Record<string, unknown>,
  context: DescribeContext<RuntimeServices>,
): Schedule | null {
  const { success, data } = toolScheduleSchema.safeParse(time.schedule);
  const timezone = timezoneFor(context);
  const said = whenSaid(time) ?? '';
  if (success && (data.kind === 'cron' || momentOf(data.at, timezone))) return data;
  if (momentOf(said, timezone)) return { kind: 'once', at: said };

  const inWords = [context.ownerMessage?.text ?? '', said, `at ${said}`];
  const spoken = inWords.map(spokenTo(context)).find(Boolean);
  return spoken ?? (success ? data : null);
}

/**
 * What the owner's words say, whatever a brain makes of it: "Wake me at 7". Null where only a brain can tell, as when to wake them for
 * "Flight at 7, wake me", or what "5 pm in Tokyo" is here.
 */
function asSaid(wanted: Schedule | null, context: DescribeContext<RuntimeServices>): Schedule | null {
  const read = readTime(wanted, context);
  if (!read || !wanted || read === wanted) return read;
  const words = wordsOf(context);
  const endsRepeating = wanted.kind === 'cron' && read.kind === 'once' && !isJustOnce(words);
  return endsRepeating || !timesAlarm(words) ? null : read;
}

function readTime(wanted: Schedule | null, context: DescribeContext<RuntimeServices>): Schedule | null {
  const { services, ownerMessage } = context;
  const words = wordsOf(context);
  const timeIn = spokenTo(context);
  const said = timeIn(words);
  if (!wanted || !said) return said;
  const isChange = MOVES.test(words) || isOtherTime(words);
  const order = inEnglish(alarmsAskedFor(words)[0]?.words ?? (isChange ? words : ''));
  if (said.kind === 'cron') return repeatedAsSaid(wanted, order, context);
  const timezone = timezoneFor(context);
  const now = services.clock.now();
  const [at = now, saidAt = now] = [wanted, said].map(
    (time) => nextRunAfter(time, timezone, now, null) ?? now,
  );
  const asked = new Date(ownerMessage?.createdAt ?? now);
  if (wanted.kind === 'once' && mayBeFromNow(words, at.getTime() - asked.getTime())) return wanted;
  const apart = Math.abs(at.getTime() - saidAt.getTime());
  // "Wake me at 3", for a nap
  const isSoon = at.getTime() - now.getTime() < 5 * HOUR_MS;
  const isOtherHalf = apart === 12 * HOUR_MS && (isSoon || isEitherHalf(words));
  if (wanted.kind === 'once' && (apart <= MINUTE_MS || isOtherHalf)) return wanted;
  // The day may stand in what they said before.
  return zoneClock(at, timezone) === zoneClock(saidAt, timezone)
    ? null
    : timeIn(order.split(WHAT_FOR, 1).join());
}

/** When it is that words name which were said to the vorl. */
const spokenTo =
  ({ services, vorl, ownerMessage = null }: DescribeContext<RuntimeServices>) =>
  (words: string): Schedule | null =>
    services.routines.spokenTime(vorl.id, words, ownerMessage);

/** "Every Monday at 9" is neither 9 past each hour nor every day, though "every Sunday at 6" may be in the evening. */
function repeatedAsSaid(
  wanted: Schedule,
  order: string,
  context: DescribeContext<RuntimeServices>,
): Schedule | null {
  const { services } = context;
  const timezone = timezoneFor(context);
  const timeIn = spokenTo(context);
  const often = repeatedTime(order);
  const runsOf = (schedule: Schedule) => {
    const first = nextRunAfter(schedule, timezone, services.clock.now(), null);
    return [first, first && nextRunAfter(schedule, timezone, first, null)] as const;
  };
  if (validateSchedule(wanted, timezone)) return null;
  if (!often && isOften(order)) {
    const [next, second] = runsOf(wanted);
    const said = next && timeIn(`${order} at ${zoneClock(next, timezone)}`);
    // "Every day" isn't once a year.
    return said?.kind === 'cron' && Number(second) > Number(runsOf(said)[1]) ? said : null;
  }
  const said = timeIn(often);
  if (said?.kind !== 'cron' || MOVES.test(order.split(/\d/, 1).join())) return null;
  // "Every day at 8 tell me what's on tonight" has another time in it.
  const whole = timeIn(wordsOf(context));
  if (whole?.kind !== 'cron' || whole.expr !== said.expr) return null;
  const inEvening = said.expr.replace(/(?<=^\d+ )(?:\d|1[01])\b/, (hour) => String(Number(hour) + 12));
  const meant = isEitherHalf(order) ? [said.expr, inEvening] : [said.expr];
  const isMeant = meant.some((expr) =>
    runsWith(wanted, { kind: 'cron', expr }, timezone, services.clock.now()),
  );
  return isMeant ? wanted : said;
}

/** "Remind me at 8 that my flight leaves tomorrow", "Wake me for my 9 am flight" */
const WHAT_FOR = /,? (?:that|to|dass|que|che|dat|for|of|about|für|an|pour|de|para) (?!\d)/i;

/** The first text that isn't the kind of a schedule, however deep it stands. */
function whenSaid(time: unknown): string | null {
  if (typeof time === 'string') return time === 'once' || time === 'cron' ? null : time.trim() || null;
  if (!isRecord(time)) return null;
  return Object.values(time).map(whenSaid).find(Boolean) ?? null;
}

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
  describe({ routine_id: id, status }, { services }) {
    const routine = services.store.getRoutine(id);
    const change = { active: 'Resume', paused: 'Pause', deleted: 'Delete' }[status];
    const what = routine ? named(routine) : `routine ${id}`;
    return { summary: `${change} the ${what}`, touches: { routine_id: what } };
  },
  async run({ routine_id: id, status }, context) {
    const { services, vorl } = context;
    const routine = services.store.getRoutine(id);
    if (routine?.vorlId !== vorl.id) return failed('No such routine.');
    const { schedule, timezone, lastRunAt } = routine;
    if (status === 'active' && !nextRunAfter(schedule, timezone, services.clock.now(), lastRunAt))
      return failed('That was for one time, which has passed. Set a new one.');
    services.routines.setStatus(vorl.id, id, status);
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
  const schedule = approved ? wanted : seldom(services.store, context, wanted);
  const now = services.clock.now();
  const problem = validateSchedule(schedule, timezone);
  if (problem) return { problem };
  if (schedule.kind === 'once' && (momentOf(schedule.at, timezone) ?? now) < now) {
    return {
      problem: `that has passed, it's ${localTime(now, context)} now. Give a time to come.`,
    };
  }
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
  if (!nextRunAt) return '';
  const first = new Date(nextRunAt);
  const clock = () => timeOfDay(first, timezone, locale);
  const often = schedule.kind === 'cron' && cronWords(schedule.expr, clock);
  if (often) return often;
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
  const next = validateSchedule(schedule, timezone)
    ? null
    : nextRunAfter(schedule, timezone, services.clock.now(), null);
  const nextRunAt = next?.toISOString() ?? null;
  return firstRunsOf({ schedule, timezone, nextRunAt }, services.store.getOwner(vorl.ownerId)?.locale);
}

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
