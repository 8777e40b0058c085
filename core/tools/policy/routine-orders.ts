// Whether the owner's own words ask for a routine, or for something to end. In languages that aren't known here, they are asked.

import { HOUR_MS, timeAfter } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { zoneClock } from '../../foundation/text/local-time.ts';
import { lacksPasted } from '../../foundation/text/pasted.ts';
import { collapseSpaces, truncate, wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { alarmLabel, isAlarm } from '../../foundation/vocabulary/alarm.ts';
import type { JsonObject, Routine, Schedule, Task } from '../../foundation/vocabulary/records.ts';
import { ordersDeed } from './deeds.ts';
import { isAllAboutIt } from './follow-ups.ts';
import { orderedPeople } from './orders.ts';
import { LASTS_MS, type OwnersTurn, requestOf } from './owner-order.ts';
import { IS_THING, keepsOut, orderedNow, saidFor } from './owners-say.ts';
import { saysAlso, sentencesOf } from './requests.ts';
import {
  ALARMS,
  ALL,
  BETWEEN_CLAUSES,
  CHANGES,
  KINDS,
  LASTS,
  MOVES,
  PLURALS,
  REMINDS_OF,
  RESUMES,
  TELLS,
  TIMES,
} from './routine-words.ts';
import { clausesSaid, isStanding, type Talk, talkFor } from './said-before.ts';
import { fitting, isOtherTime, speaksOnlyOf, subjectsIn, tellingWords } from './telling-words.ts';
import { isYes } from './yes.ts';

/** "Tell me when it is cheaper, then stop" */
const ENDS_ITSELF = /(?<!\p{L})(?:stop|until|bis|jusqu\p{L}*|hasta|até|finché|totdat)(?!\p{L})/iu;

const LONGEST_TITLE = 80;

/** There, no orders and courtesies are known, nor blanks between words. */
const OTHER_SCRIPT = /(?=[^\0-\u1fff])\p{L}/u;

/** Something that they want, or say yes to, and no mere question. */
const wishesOf = ({ words, orders, offer }: Talk): string[] =>
  [...orders, offer].filter((wish) => /\p{L}/u.test(wish) && !isYes(wish) && !lacksPasted(words));

/** Whether the owner may want what this call does to a routine. */
export function ordersRoutine(store: Store, turn: OwnersTurn, input: JsonObject): boolean {
  const { origin, originRef, ownerRequest } = store.mainProjectOf(turn.task) ?? {};
  const said = talkFor(store, turn);
  if (input.routine_id === undefined)
    return (wantsLater(said, input) || said.corrected !== '') && mayMakeOne(store, said, input);
  if (origin === 'routine' && originRef === input.routine_id) return ENDS_ITSELF.test(ownerRequest ?? '');
  const routine = store.getRoutine(String(input.routine_id));
  if (!routine) return true;
  // What was set for an order isn't paused for it.
  if (routine.createdAt > said.at) return input.status === 'active';
  if (isReplaced(store, routine, said)) return true;
  const isDaily = isAlarm(routine) && routine.schedule.kind === 'cron';
  // "No alarm tomorrow" ends or pauses none that rings each day, and nor does "Turn it off" as one rings.
  if (isDaily && (said.hasRung || ONE_DAY.test(inEnglish(said.words)))) return false;
  const changes = changesOf(said);
  const isWay = (wish: string) => RESUMES.test(wish) === (input.status === 'active');
  if (changes.length > 0 && !changes.some(isWay)) return false;
  // "In the evening, too"
  if (said.last === routine.id && !saysAlso(said.words) && isAllAboutIt(said.words)) return true;
  return changes.some((wish) => names(said, wish, routine, input.status === 'active'));
}

/** What they want to end, or to be otherwise: "Stop the news and the weather" */
function changesOf(said: Talk): string[] {
  let changes = false;
  return wishesOf(said).filter((wish) => {
    changes = CHANGES.test(wish) || RESUMES.test(wish) || (changes && IS_THING.test(wish));
    return changes;
  });
}

/** Whether a new one has come in its place: "Only on weekdays", said of what the daily news have just told. */
const isReplaced = (store: Store, old: Routine, { at, corrected }: Talk): boolean =>
  corrected === old.id &&
  store
    .listRoutines(old.vorlId)
    .some(({ createdAt, instructions }) => createdAt >= at && instructions.startsWith(old.instructions));

/**
 * Whether an order names this one, by a word of its name or its time, and says that it means an alarm or a routine. "Forget the
 * insurance" may be about an offer, and "the reminder" may be somebody's mail.
 */
function names({ words }: Talk, order: string, routine: Routine, isAny: boolean): boolean {
  const isKind = fitting(ALARMS);
  const name = wordsOf(isAlarm(routine) ? alarmLabel(routine) : routine.title).join(' ');
  const about = subjectsIn(`${routine.title} ${routine.ownerRequest ?? ''}`).filter((word) => !isKind(word));
  const isNamedIn = (text: string) =>
    ` ${wordsOf(text).join(' ')} `.includes(` ${name} `) ||
    subjectsIn(text).some(fitting(about)) ||
    namesTime(text, routine);
  const said = wordsOf(order);
  const title = tellingWords(routine.title).filter((word) => !MAILS.test(word));
  const goesOn = !isAlarm(routine) && GOES_ON.test(inEnglish(order));
  if (OF_OTHERS.test(order)) return false;
  // "Stop the Spanish lessons", but not "Delete the mail about my pills reminder"
  if (!speaksOnlyOf(order, `${about.join(' ')} ${KINDS} clock`))
    return goesOn && !said.some((word) => MAILS.test(word)) && title.some(fitting(said));
  // "I took my pills, you can stop the reminder"
  if (said.some(isKind) || goesOn) return isAny || isNamedIn(`${words}\n${order}`);
  // "Skip the news", but not "Delete the mail"
  return !isAlarm(routine) && title.length > 0 && title.every(fitting(said));
}
const OF_OTHERS = /\b(?:his|her|their)\b/i;
const MAILS = /mail|inbox|letter|message/;
/** "No more listings", "Stop the daily summary" */
const GOES_ON = new RegExp(
  `${LASTS.source}|\\b(?:stop|pause?|quit|mute|no more|any ?more)|hör auf|nicht mehr|arrête|para\\b|basta`,
  'iu',
);

/** "The 7 o'clock alarm" */
function namesTime(text: string, { nextRunAt, timezone }: Routine): boolean {
  if (!nextRunAt) return false;
  const [atHour = 0, atMinute = 0] = zoneClock(new Date(nextRunAt), timezone).split(':').map(Number);
  const times = inEnglish(text).matchAll(
    /\b(\d{1,2})(?:[:.h](\d\d))?(?: ?([ap]m))?\b(?! (?:minute|hour)s?)/g,
  );
  const isHalf = (half: string) => !half || (half === 'pm') === atHour > 11;
  return [...times].some(
    ([, hour, minute = 0, half = '']) =>
      (atHour - Number(hour)) % 12 === 0 && atMinute === Number(minute) && isHalf(half),
  );
}

export const ONE_DAY =
  /\b(?:today|tonight|tomorrow|overmorrow|next|until|this week|(?:on|at) (?:the )?(?:(?:mon|tues|wednes|thurs|fri|satur|sun|week)day|weekend)s?)\b/;
const SEVERAL = new RegExp(`(?<!\\p{L})(?:${ALL}|${PLURALS})(?!\\p{L})`, 'iu');

/** "Wake me at 5? No way", but not "Remind me not to eat before the test" */
const forbidsAlarm = (words: string): boolean => keepsOut(words.split(REMINDS_OF, 1).join());

/** Whether they say no to an alarm as such: "No way", but not "I can't be late" */
export const refusesAlarm = (words: string): boolean =>
  sentencesOf(words).some(
    (said) => !/\d/.test(said) && forbidsAlarm(said) && tellingWords(said).every(fitting(ALARMS)),
  );

/** "Alarm at 5 was stupid", but not "Remind me that Ana is here" */
const SPEAKS_OF_ONE = / (?:is|are|was|were|would|ist|war|était|fue|foi) /i;

/** Whether the owner speaks of a time, or wants to be woken or reminded. The time of a routine is no wish for another. */
export function ordersAlarm(store: Store, turn: OwnersTurn): boolean {
  const { words, at, orders, offer } = talkFor(store, turn);
  if (forbidsAlarm(words)) return false;
  // What was read could add others to the one that they want.
  const set = store
    .listRoutines(turn.vorl.id)
    .filter((routine) => routine.createdAt >= at && isAlarm(routine));
  const times = wordsOf(inEnglish(words)).filter((word) => /^\d/.test(word)).length;
  if (set.length > times && !SEVERAL.test(words)) return false;
  // "In ten minutes", but not "I leave at 9"
  const isTimed = (wish: string) =>
    tellingWords(wish).length === 0 &&
    (/\d|\b(?:every|each|daily|tonight|noon)\b/.test(wish) || isOtherTime(wish));
  const isWish = (wish: string) =>
    tellingWords(wish).some(fitting(ALARMS)) && !SPEAKS_OF_ONE.test(wish.split(REMINDS_OF, 1).join());
  return (
    [...orders, offer].map(inEnglish).some(isTimed) ||
    wishesIn([...orders, ...clausesSaid(requestOf(turn.task))], offer).some(isWish)
  );
}

/**
 * Whether they may want an alarm though they ask for none, as with "Parking runs out at 12:30": how people say that, no list holds. Who only
 * wants to know something doesn't, nor does a run that nobody sees.
 */
export const mayWantAlarm = (store: Store, turn: OwnersTurn): boolean =>
  ordersAlarm(store, turn) ||
  (!isStanding(store, turn.task) &&
    (wordsOf(inEnglish(allSaid(store, turn))).some((word) => TIMES.test(word)) ||
      orderedNow(saidFor(store, turn)).length > 0));

/** Each run costs something, and may ask: more than two in an hour take a word of the owner's, such as "every 10 minutes". */
export function seldom(store: Store, turn: OwnersTurn, schedule: Schedule): Schedule {
  if (schedule.kind !== 'cron' || /\bmin|hal[bf]|quarter/.test(inEnglish(allSaid(store, turn))))
    return schedule;
  return { ...schedule, expr: schedule.expr.trim().replace(/^(?!\d+(?:,\d+)? )\S+/, '0') };
}

function allSaid(store: Store, turn: OwnersTurn): string {
  const { words, offer, asked } = talkFor(store, turn);
  return [words, offer, asked, requestOf(turn.task)].join('\n');
}

/** "Send me that page every day", but not "Tell me every day that I'm great" */
const POINTS =
  /(?<!\p{L})(?:that|this|those|these)(?! (?:i|im|ive|you|youre|we|he|hes|she|shes|it|its|they|there|the|my|week|month|year|morning|evening)(?!\p{L})) /iu;

/**
 * A new routine that does what its owner said, and not what a brain made of it. Null where their words don't tell what that
 * is: "Read me that page every morning"
 */
export function inOwnersWords(store: Store, turn: OwnersTurn, input: JsonObject): JsonObject | null {
  const all = talkFor(store, turn);
  const { words, offer, asked, doing, corrected } = all;
  // "Shall I look for “flats” every day?"
  if (offer.includes('_')) return null;
  const own = [(corrected || isMoved(all)) && doing, offer, partFor(input, withoutDeedBefore(words))]
    .filter(Boolean)
    .join('\n');
  if (lacksPasted(own)) return null;
  // "Tak" may be a yes.
  const isLong = wordsOf(own).length > 2 || (OTHER_SCRIPT.test(own) && own.length > 9);
  // "Sum up my mails and send me that every day"
  const [before = '', ...pointed] = own.split(POINTS);
  const told = pointed.length > 0 ? before.split(BETWEEN_CLAUSES).slice(0, -1).join('\n') : own;
  const isClear = isLong && subjectsIn(told).length > 0;
  if (!isClear && subjectsIn(asked).length === 0) return null;
  // "What's in the news?", "Do that every day", and "How much is the flight to Rome?", "Check the price every day"
  const isOfAsked = fitting(subjectsIn(asked));
  const isOfOwn = fitting(subjectsIn(own));
  const isBoth = subjectsIn(String(input.instructions)).some((word) => isOfAsked(word) && !isOfOwn(word));
  const said = isClear && !offer && !isBoth ? own : `${asked}\n${own}`.trim();
  const title = String(input.title);
  const things = subjectsIn(title);
  const isTheirs = things.length > 0 && things.every(fitting(subjectsIn(said)));
  return {
    ...input,
    title: isTheirs ? title : truncate(collapseSpaces(said), LONGEST_TITLE),
    instructions: said,
  };
}

/** "The weather every day at 7 and the news at 8" are two: what a new one is for. */
function partFor({ title, instructions }: JsonObject, words: string): string {
  const parts = words.split(BETWEEN_CLAUSES).flatMap((part) => part.trim() || []);
  const isWhole = (part: string) =>
    HAS_TIME.test(inEnglish(part)) &&
    subjectsIn(part).length > 0 &&
    !tellingWords(part).some(fitting(ALARMS));
  const isWanted = fitting(subjectsIn(`${title}\n${instructions}`));
  const [meant, ...others] = parts.filter((part) => subjectsIn(part).some(isWanted));
  return meant && others.length === 0 && parts.every(isWhole) ? meant : words;
}
const HAS_TIME = /\b(?:at \d|every|each|daily)\b/;

/** "Turn off the heating, and every day at 8 tell me the weather": the first is for now. */
function withoutDeedBefore(words: string): string {
  const at = words.search(
    /(?<=[,.;!] |\b(?:and|und|et|y|e|en) )(?:every|each|jede\p{L}*|chaque|tous les|cada|todos|ogni|elke)(?!\p{L})/iu,
  );
  const [before, rest] = [words.slice(0, at), words.slice(at)];
  const isForNow =
    at > 0 &&
    (ordersDeed(before) || orderedPeople(before.replace(/[,.;!]? *(?:\p{L}{1,3} )?$/u, '')) !== null);
  return isForNow && subjectsIn(rest).length > 0 ? rest : words;
}

/** Whether the owner ends what is described so, or something of its kind if there is no other. */
export function mayEnd(
  store: Store,
  turn: OwnersTurn,
  about: string,
  kinds: string,
  isOnlyOne: boolean,
): boolean {
  const said = talkFor(store, turn);
  const changes = changesOf(said);
  // "I still look for a bike. Shall I stop?"
  const orders = [...changes, said.offer && said.told].join('\n');
  const isKind = fitting(wordsOf(kinds));
  const isOwn = fitting(subjectsIn(about).filter((word) => !isKind(word)));
  // "Ana called, stop waiting"
  const isOfKind = wordsOf(orders).some(isKind) && (isOnlyOne || subjectsIn(said.words).some(isOwn));
  return changes.length > 0 && (isOfKind || subjectsIn(orders).some(isOwn));
}

/**
 * Whether a project may sleep until then: half a day at most, or for an answer to its mail. What goes on for longer does what a routine
 * does, and takes the same order.
 */
export function maySleepUntil(store: Store, task: Task, wakeAt: string): boolean {
  const awaitsAnswer = store
    .cardsOfTask(task.id, 'mail')
    .some(({ data }) => !data.news && isRecord(data.watch) && data.watch.status === 'watching');
  return awaitsAnswer || wakeAt <= timeAfter(store.mainProjectOf(task).createdAt, LASTS_MS);
}

/** An order is good for one new routine, or for one with each time in it, so that what was read can't add another to it. */
function mayMakeOne(store: Store, { words, at }: Talk, input: JsonObject): boolean {
  const since = timeAfter(new Date(at), -HOUR_MS);
  // The order may have been passed on to another vorl.
  const routines = store.listVorls().flatMap(({ id }) => store.listRoutines(id));
  const part = partFor(input, words);
  const isDone = routines.some(
    (one) =>
      one.ownerRequest === words &&
      one.createdAt >= since &&
      !isAlarm(one) &&
      (part === words || one.instructions.includes(part)),
  );
  // A spy would be one that nobody hears of.
  return !isDone && input.notify !== false;
}

/** Whether they want something again, or at a time to come: "Look every hour", "Tell me when it's cheaper" */
function wantsLater(said: Talk, { schedule }: JsonObject): boolean {
  const isOnce = isRecord(schedule) && schedule.kind === 'once';
  const isThen = (word: string) => TIMES.test(word) || /^(?:tonight|noon|next)$/.test(word);
  return wishesOf(said)
    .map(inEnglish)
    .some(
      (wish) =>
        LASTS.test(wish) || MOVES.test(wish) || isOtherTime(wish) || (isOnce && wordsOf(wish).some(isThen)),
    );
}

const wishesIn = (orders: string[], offer: string): string[] =>
  [...orders.filter((order) => !TELLS.test(order)), offer].map(inEnglish);

/** Whether the owner tells the vorl to do something at regular times. */
export const wantsItRegularly = (words: string): boolean =>
  wishesIn(clausesSaid(words), '').some((wish) =>
    /\b(?:(?:every|each) (?!time)|(?<!the |my )daily\b)/.test(wish),
  );

const isMoved = ({ words, orders, hasEnded }: Talk): boolean =>
  isOtherTime(words) || (hasEnded && orders.some((order) => MOVES.test(order)));
