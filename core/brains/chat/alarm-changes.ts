// What the owner wants with the alarm that was just set: "Make it half past six", "Another at 7:10", "Cancel that". Once anything
// else has been said, only the brain can tell which one they mean.

import { inEnglish } from '../../foundation/text/time-words.ts';
import { alarmLabel, isAlarm } from '../../foundation/vocabulary/alarm.ts';
import type { Routine, Schedule } from '../../foundation/vocabulary/records.ts';
import { AND, NO } from '../../tools/policy/order-words.ts';
import { excepts } from '../../tools/policy/owners-say.ts';
import { withoutCourtesies } from '../../tools/policy/requests.ts';
import { ONE_DAY } from '../../tools/policy/routine-orders.ts';
import { ALARMS, CHANGES, MOVES, TELLS } from '../../tools/policy/routine-words.ts';
import { justSet } from '../../tools/policy/said-before.ts';
import { fitting, isOtherTime, tellingWords } from '../../tools/policy/telling-words.ts';
import type { RuntimeContext } from '../context.ts';
import { asOneMessage } from '../prompts/owner-message.ts';
import { alarmsAskedFor, anyOf, ENDS } from '../replies/alarm-requests.ts';
import { asksForText, partsOf } from '../replies/requests.ts';
import { hasBegunProject, hasDoneOther, type TurnSoFar } from '../replies/turn-so-far.ts';

export interface AlarmChange {
  /** None where it isn't clear which the owner means. */
  alarm?: Routine;
  /** Whether it ends, also for another time. */
  ends: boolean;
  /** The new time; null where it isn't understood, and missing where there should be none. */
  schedule?: Schedule | null;
}

const BEFORE_ORDER = new RegExp(
  `^(?:(?:(?:${NO})(?:,|(?= wait))|(?:actually|so|then|wait|hm+|you can|i(?:'d| want)(?: like)?(?: to)?|i(?= (?:don'?t |no longer )?(?:need|want|mean|like|wish))|ich|donc|pues),?)(?: |$))+`,
  'i',
);
const REASON = / (?:in case|because|since|so that|weil|falls|parce que|porque) .*/i;

const ENDS_FIRST = anyOf(`^(?:${ENDS})`);
/** "Den Wecker brauche ich nicht mehr", "Kannst du ihn löschen?" */
const ENDS_LAST = anyOf(
  "not needed|\\S+n't needed|brauche? .*nicht(?: mehr)?|(?:ausschalten|ausmachen|abstellen|löschen)\\W*$|plus besoin|no (?:l[ao] )?necesito|não preciso",
);

/** "I need one at 8 too" */
const MORE = anyOf(
  'also|too|as well|one more|plus(?= one)|another|second|again|add|auch|noch|aussi|encore|autre|ajoute|también|otra|também|outro',
);
const GOES_ON = new RegExp(`^(?:${AND}) `, 'i');

/** Tells nothing of which alarm or time. */
const AROUND = anyOf(
  "need|want|like|ones?|other|back to|was right|off|o'clock|is (?:fine|enough|good|okay)|sleep|till|until|reset|reschedule|update|rings?|meant?|make|stell|stellen|wieder|klingeln|draus|mets|mettre|décale|sonner?|pon\\p{L}*|suene|sonar|põe|toca|tocar",
);

/** What the owner wants changed; null if it is nothing of the kind. */
export function alarmChange(context: RuntimeContext, turn: TurnSoFar): AlarmChange | null {
  const { store } = context;
  const [message] = turn.messages;
  const alarms = store
    .listRoutines(turn.vorl.id)
    .filter((one) => one.status === 'active' && isAlarm(one) && !isSetFor(turn, one));
  // After a call, or where another vorl asks, there is no message.
  if (!message || alarms.length === 0 || asksForText(turn.asked)) return null;
  const orders = partsOf(turn.asked.replace(/<3+/g, ''))
    .flat()
    .map((part) => ({ part, order: withoutCourtesies(part).replace(BEFORE_ORDER, '').replace(REASON, '') }))
    .filter(({ part, order }) => order && !part.includes('?'));
  const last = justSet(store, message);
  const alarm = alarms.find(({ id }) => id === last?.id);
  // "Push the meeting back an hour", "Drop it": the brain has done that to something else.
  if (alarm && !hasBegunProject(turn) && !hasDoneOther(turn)) {
    const change = orders.map((order) => changeOf(context, turn, alarm, order)).find(Boolean);
    // "Tomorrow at 9 instead" leaves as it is what rings each weekday. Which are "all but the pills", only a brain can tell.
    const isDaily = alarm.schedule.kind === 'cron' && ONE_DAY.test(inEnglish(turn.asked));
    const isOneOfSeveral = alarms.length > 1 && tellingWords(turn.asked).some(isKind);
    if (change) return isDaily || isOneOfSeveral || excepts(turn.asked) ? { ends: true } : change;
  }
  if (alarmsAskedFor(turn.asked).length > 0 && !MOVES.test(turn.asked)) return null;
  const isAbout = ({ part, order }: Order) =>
    !TELLS.test(part) &&
    !/\bwent off\b/i.test(part) &&
    CHANGES.test(order) &&
    tellingWords(order).some(isKind);
  return orders.some(isAbout) ? { ends: true } : null;
}

interface Order {
  part: string;
  /** Without courtesies. */
  order: string;
}

/**
 * Whether an alarm was set for what this turn answers, by the brain or before a stop cut the turn off. Behind a slow brain, one
 * that was asked for before may have been set since these messages were written.
 */
export function isSetFor({ messages }: TurnSoFar, { createdAt, ownerRequest }: Routine): boolean {
  const asked = asOneMessage(messages)?.text ?? '';
  return createdAt >= (messages[0]?.createdAt ?? '') && asked.includes(ownerRequest ?? '');
}

/** What one order does to this alarm, if it speaks of nothing else. */
function changeOf(
  { routines }: RuntimeContext,
  turn: TurnSoFar,
  alarm: Routine,
  { part, order }: Order,
): AlarmChange | null {
  const isOwn = fitting(tellingWords(alarmLabel(alarm)));
  const withoutOwn = (text: string) =>
    // "12 eggs" are no hour.
    text
      .toLowerCase()
      .replace(/(?:\d+ )?(\p{L}+)/gu, (whole, word) => (isKind(word) || isOwn(word) ? '' : whole));
  if (ENDS_FIRST.test(order) || ENDS_LAST.test(order)) {
    const rest = withoutOwn(without(AROUND, order.replace(ENDS_FIRST, '')));
    return tellingWords(without(CHANGES, rest)).length === 0 && !/\d/.test(inEnglish(rest))
      ? { alarm, ends: true }
      : null;
  }
  if (alarmsAskedFor(order).length > 0 && !MOVES.test(order)) return null;
  const time = withoutOwn(without(AROUND, without(MORE, order)));
  if (!isOtherTime(time)) return null;
  const isTimer = /time|tempo|minut/i.test(alarm.instructions) && /\d\W*$/.test(time);
  const said = isTimer ? `${time} minutes` : time;
  const schedule = routines.spokenTime(turn.vorl.id, said, asOneMessage(turn.messages), alarm.schedule);
  // "No, 7 is fine"
  if (JSON.stringify(schedule) === JSON.stringify(alarm.schedule)) return null;
  return { alarm, ends: !MORE.test(part) && !GOES_ON.test(part), schedule };
}

const isKind = fitting(ALARMS);
const without = (words: RegExp, text: string) => text.split(words).join(' ');
