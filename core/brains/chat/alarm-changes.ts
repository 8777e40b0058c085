// What the owner wants with alarms that are set: "Make it half past six", "Another at 7:10", "Cancel that". "It" is the alarm
// that was set last, until they speak of anything else.

import { HOUR_MS, timeAfter } from '../../foundation/clock.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import { alarmLabel, isAlarm } from '../../foundation/vocabulary/alarm.ts';
import type { Message, Routine, Schedule } from '../../foundation/vocabulary/records.ts';
import { AND, NO } from '../../tools/policy/order-words.ts';
import { excepts } from '../../tools/policy/owners-say.ts';
import { withoutCourtesies } from '../../tools/policy/requests.ts';
import {
  heardBefore,
  isAllAbout,
  isOtherTime,
  ONE_DAY,
  rungLately,
  tellingWords,
} from '../../tools/policy/routine-orders.ts';
import { ALL, CHANGES, KINDS, MOVES, TELLS } from '../../tools/policy/routine-words.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import { alarmsAskedFor, anyOf, ENDS } from '../replies/alarm-requests.ts';
import { asksForText, partsOf } from '../replies/requests.ts';
import { hasBegunProject, hasDoneOther, type TurnSoFar } from '../replies/turn-so-far.ts';
import { asksBack } from '../replies/undone.ts';

export interface AlarmChange {
  /** None where it isn't clear which the owner means. */
  alarms: Routine[];
  /** Whether these end, also for another time. */
  ends: boolean;
  /** The new time; null where it isn't understood, and missing where there should be none. */
  schedule?: Schedule | null;
}

/** "It" may be the alarm for so long. */
const SPOKEN_OF_MS = HOUR_MS;

const CORRECTS_ALL = anyOf(`^(?:${NO}|actually|doch)`);
const BEFORE_ORDER = new RegExp(
  `^(?:(?:(?:${NO})(?:,|(?= wait))|(?:actually|so|then|wait|hm+|you can|i(?:'d| want)(?: like)?(?: to)?|i(?= (?:don'?t |no longer )?(?:need|want|mean|like|wish))|ich|donc|pues),?)(?: |$))+`,
  'i',
);
const SMILES = /<3+|(?<!\S)(?::3|8-?\))(?!\S)/g;
const WE_SAY = /\b(?:let's|(?:can|could|shall) we) (?:say|do|make it)\b/i;
const REASON = / (?:in case|because|since|so that|weil|falls|parce que|porque) .*/i;
/** "Push it back an hour", "Add 5 minutes" */
const PUTS_OFF =
  /\b(?:add|(?:extend|push|put|move) (?:it|that|((?:the|my) \S+))(?: back)?)(?: by)? ((?:\d+|an?|half an) (?:more )?(?:min(?:ute)?|hour)s?)\b/i;

const ENDS_FIRST = anyOf(`^(?:${ENDS})`);
/** "Den Wecker brauche ich nicht mehr", "Kannst du ihn löschen?" */
const ENDS_LAST = anyOf(
  "not needed|\\S+n't needed|brauche? .*nicht(?: mehr)?|(?:ausschalten|ausmachen|abstellen|löschen)\\W*$|plus besoin|no (?:l[ao] )?necesito|não preciso",
);
/** These may be said of anything. */
const FORGETS =
  /^(?:forget|no need|never ?mind|stop|drop|end|undo|vergiss|laisse|oublie|olvída|esquece|deixa)/i;
const MEANS_ALL = anyOf(ALL);
const THAT = anyOf('that|this|it|diesen|den da|ça|es[ae]|esse');

/** "I need one at 8 too" */
const MORE = anyOf(
  'also|too|as well|one more|plus(?= one)|another|second|again|add|auch|noch|aussi|encore|autre|ajoute|también|otra|também|outro',
);
const GOES_ON = new RegExp(`^(?:${AND}) `, 'i');
/** That a time is another one, and neither an answer nor a fact: "Better at 8" */
const CORRECTS = anyOf(
  '^(?:make|(?:re)?set (?:it|that|the|my)|put (?:it|that)|reschedule|update|let me sleep|back to|mean|meant|mach|stell|mets|décale|pon\\p{L}*|põe)|better|rather|besser|lieber|plutôt|mieux|mejor|melhor|(?:instead|stattdessen|verschieben|ändern|stellen)\\W*$',
);
const LONGEST_TIMER_MS = 6 * HOUR_MS;
/** What comes each day, or tomorrow, is none. */
const isTimer = ({ schedule, nextRunAt, createdAt }: Routine): boolean =>
  schedule.kind === 'once' && (nextRunAt ?? '') < timeAfter(new Date(createdAt), LONGEST_TIMER_MS);

/** Tells nothing of which alarm or time. */
const AROUND = anyOf(
  "need|want|like|ones?|other|back to|was right|off|o'clock|is (?:fine|enough|good|okay)|sleep|till|until|reset|reschedule|update|rings?|meant?|make|stell|stellen|wieder|klingeln|draus|mets|mettre|décale|sonner?|pon\\p{L}*|suene|sonar|põe|toca|tocar",
);
/** "Half an hour later" */
const SHIFTS = /\b(?:minute|hour|day)s? (?:later|longer|earlier|sooner)\b|\bmore (?:minute|hour)/;
const SPAN = /\d (?:minute|hour|day)/;
/** A mere number can be of anything. */
const CLOCK = /\bat \d|\d:\d\d|\d ?[ap]m\b/;

/** What the owner wants changed; null if it is nothing of the kind. */
export function alarmChange(context: RuntimeContext, turn: TurnSoFar): AlarmChange | null {
  // After a call, or where another vorl asks
  if (turn.messages.length === 0) return null;
  const set = alarmsSet(context, turn);
  const asked = turn.asked
    .replace(SMILES, '')
    .replace(WE_SAY, 'can you make it')
    .replace(PUTS_OFF, '$1 $2 later');
  // "Push the meeting back an hour", "Drop it": the brain has done that to something else.
  const isOther =
    hasBegunProject(turn) || hasDoneOther(turn) || (!set.isFresh && followsProject(context, set));
  // "Shall I answer her?", "No, forget it"
  const heard = turn.messages[0] ? heardBefore(context.store, turn.messages[0]) : '';
  const { last } = set;
  const isAlone = last
    ? isAllAbout(heard, `${last.instructions} ${last.ownerRequest} ${KINDS}`)
    : heard === '';
  const isElsewhere = isOther || (!isAlone && heard.includes('?'));
  if (set.alarms.length === 0 || asksForText(asked)) return null;
  if (isElsewhere && !tellingWords(asked).some(isKind)) return null;
  const orders = partsOf(asked)
    .flat()
    .map((part) => ({ part, order: withoutCourtesies(part).replace(BEFORE_ORDER, '').replace(REASON, '') }))
    .filter(({ part, order }) => order && !part.includes('?'));
  const isEnd = ({ order }: Order) => ENDS_FIRST.test(order) || ENDS_LAST.test(order);
  const moves = orders
    .filter((order) => !isEnd(order))
    .map((order) => moved(context, turn, set, order, orders.length));
  const ends = orders.filter(isEnd).map((order) => ended(context, turn, set, order));
  // "Cancel that, make it 8"
  const change = [...moves, ...ends].find(Boolean);
  if (change) {
    // "Delete all reminders but the pills": which these are, only a brain can tell.
    if (change.ends && !change.schedule && excepts(asked)) return { ...change, alarms: [] };
    // "Tomorrow at 9 instead" leaves as it is what rings each weekday.
    const isOneDay = ONE_DAY.test(inEnglish(asked));
    const mayChange = ({ schedule }: Routine) => schedule.kind === 'once' || (set.isFresh && !isOneDay);
    return {
      ...change,
      alarms: isAlone && (set.isFresh || set.isRinging) ? change.alarms.filter(mayChange) : [],
    };
  }
  if (alarmsAskedFor(asked).length > 0) return null;
  const isAbout = ({ part, order }: Order) =>
    !TELLS.test(part) &&
    !/\bwent off\b/i.test(part) &&
    CHANGES.test(order) &&
    tellingWords(order).some(isKind);
  return orders.some(isAbout) ? { alarms: [], ends: true } : null;
}

/** "Find a hotel for the weekend", "I meant next weekend": that is for the project, which hears it. */
const followsProject = ({ store }: RuntimeContext, { before }: AlarmsSet): boolean =>
  before !== undefined && store.listTasks(before.vorlId).some(({ originRef }) => originRef === before.id);

interface Order {
  part: string;
  /** Without courtesies. */
  order: string;
}

interface AlarmsSet {
  alarms: Routine[];
  /** "It". */
  last?: Routine;
  /** What the owner wrote last before this. */
  before?: Message;
  /** Whether one was set, and the owner has written nothing since. */
  isFresh: boolean;
  /** Whether one rings: then "the alarm" is that. */
  isRinging: boolean;
  /** What they speak of in the same message: "I called mum already, delete that" */
  spoken: string[];
}

/**
 * Whether an alarm was set for what this turn answers, by the brain or before a stop cut the turn off. Behind a slow brain, one
 * that was asked for before may have been set since these messages were written.
 */
export function isSetFor({ messages }: TurnSoFar, { createdAt, ownerRequest }: Routine): boolean {
  const asked = asOneMessage(messages)?.text ?? '';
  return createdAt >= (messages[0]?.createdAt ?? '') && asked.includes(ownerRequest ?? '');
}

function alarmsSet({ store }: RuntimeContext, turn: TurnSoFar): AlarmsSet {
  const { vorl, messages } = turn;
  const now = messages[0]?.createdAt ?? '';
  const alarms = store
    .listRoutines(vorl.id)
    .filter((one) => one.status === 'active' && isAlarm(one) && !isSetFor(turn, one));
  const last = alarms.findLast(({ createdAt }) => createdAt >= timeAfter(new Date(now), -SPOKEN_OF_MS));
  const before = store
    .listMessages(vorl.id, { before: now, limit: 50 })
    .findLast(({ role, kind }) => role === 'owner' && kind === 'text');
  const hasSpoken = before && last && before.createdAt > last.createdAt;
  const isRinging = messages[0] !== undefined && rungLately(store, messages[0]) !== undefined;
  return {
    alarms,
    last,
    before,
    isFresh: last !== undefined && !hasSpoken && !isRinging,
    isRinging,
    spoken: tellingWords(turn.asked),
  };
}

function ended(
  context: RuntimeContext,
  turn: TurnSoFar,
  set: AlarmsSet,
  { order }: Order,
): AlarmChange | null {
  const [rest = ''] = without(MORE, without(AROUND, order.replace(ENDS_FIRST, ''))).split(',', 1);
  const words = tellingWords(without(CHANGES, rest));
  if (words.length === 0 && !set.isFresh && FORGETS.test(order)) return null;
  const spoken = meant(set, words, rest);
  if (!spoken) return null;
  // "The 7 o'clock one"
  const times = set.alarms.map((alarm) => timeIn(context, turn, rest, alarm));
  const timed = set.alarms.filter(({ schedule }, at) => isSame(schedule, times[at]));
  const alarms = !times.some(Boolean) ? spoken : timed.length === 1 ? timed : [];
  return { alarms, ends: true };
}

function moved(
  context: RuntimeContext,
  turn: TurnSoFar,
  set: AlarmsSet,
  { part, order }: Order,
  orders: number,
): AlarmChange | null {
  const isShift = SHIFTS.test(inEnglish(order));
  const corrects = CORRECTS_ALL.test(turn.asked) || CORRECTS.test(order) || MOVES.exec(order)?.index === 0;
  const adds = MORE.test(part) || (!corrects && orders === 1 && GOES_ON.test(part));
  const wish = without(AROUND, without(MORE, order));
  const words = corrects || adds || isShift ? tellingWords(without(MOVES, wish)) : [];
  const time = wish.replace(/\p{L}+/gu, (word) => (words.includes(word.toLowerCase()) ? '' : word));
  if (!isOtherTime(time)) return null;
  // "When do you leave?" "At 9"
  if (!corrects && !adds && (orders > 1 || asksBack(turn.said.at(-1) ?? ''))) return null;
  const isClock = CLOCK.test(inEnglish(time));
  const isMereTime = !corrects && !adds && !isShift;
  if (isMereTime && !isClock && (!set.isFresh || SPAN.test(inEnglish(time)))) return null;
  const alarms = meant(set, words, order);
  if (!alarms) return null;
  const [alarm] = alarms;
  // "12 eggs" are no hour.
  const counts = words.some((word) => !isKind(word) && wish.toLowerCase().search(`\\d ${word}`) >= 0);
  const schedule = alarm && !counts ? timeIn(context, turn, time, alarm) : null;
  // "No, 7 is fine"
  if (alarm && isSame(alarm.schedule, schedule)) return null;
  return { alarms: alarm ? [alarm] : [], ends: !adds, schedule };
}

/** Those that an order is about; null if it is about something else. */
function meant(
  { alarms, last, isFresh, isRinging, spoken }: AlarmsSet,
  words: string[],
  order: string,
): Routine[] | null {
  const saysAlarm = words.some(isKind);
  if (/timer/i.test(order) && !alarms.some(isTimer)) return [];
  const isKnown = (word: string) => isKind(word) || alarms.some((alarm) => tells(alarm, word));
  if (!words.every(isKnown)) return saysAlarm ? [] : null;
  const calledBy = (words: string[]) => alarms.filter((alarm) => words.some((word) => tells(alarm, word)));
  const named = words.some((word) => !isKind(word)) ? calledBy(words) : calledBy(spoken);
  if (named.length > 0) return named.length === 1 ? named : [];
  if (MEANS_ALL.test(order) && (saysAlarm || isFresh)) return alarms;
  if (saysAlarm && !THAT.test(order)) return alarms.length === 1 && !isRinging ? alarms : [];
  if (last) return isFresh ? [last] : [];
  return saysAlarm ? [] : null;
}

const kinds = wordsOf(KINDS);
const isKind = (word: string) => kinds.some((kind) => word.startsWith(kind));
/** Behind its name may stand in what words it was asked for, with whatever else they wanted. */
const tells = (alarm: Routine, word: string) =>
  wordsOf(alarmLabel(alarm).replace(/ \(“.*/s, '')).includes(word);

const without = (words: RegExp, text: string) => text.split(words).join(' ');
const isSame = (one: Schedule, other?: Schedule | null) => JSON.stringify(one) === JSON.stringify(other);

/** The time that these words make of an alarm's. */
function timeIn({ routines }: RuntimeContext, turn: TurnSoFar, words: string, alarm: Routine) {
  const isTimer = /time|tempo|minut/i.test(alarm.instructions) && /\d\W*$/.test(words);
  const said = isTimer ? `${words} minutes` : words;
  return routines.spokenTime(turn.vorl.id, said, asOneMessage(turn.messages), alarm.schedule);
}
