// For when an owner wants an alarm or a routine: their own words count, and not what a brain makes of them.

import { z } from 'zod';
import { alarmsAskedFor } from '../../brains/replies/alarm-requests.ts';
import { HOUR_MS, MINUTE_MS } from '../../foundation/clock.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { zoneClock } from '../../foundation/text/local-time.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import type { Schedule } from '../../foundation/vocabulary/records.ts';
import { timesAlarm } from '../../tools/policy/alarm-names.ts';
import { requestOf } from '../../tools/policy/owner-order.ts';
import { MOVES } from '../../tools/policy/routine-words.ts';
import { isOtherTime } from '../../tools/policy/telling-words.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { momentOf, nextRunAfter, runsWith, validateSchedule } from '../standing/schedules.ts';
import { isEitherHalf, isJustOnce, isOften, mayBeFromNow, repeatedTime } from '../standing/spoken-times.ts';
import { type RuntimeServices, timezoneFor } from './runtime-services.ts';

export const toolScheduleSchema = z.discriminatedUnion('kind', [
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

/** As the brain was told to write it; else as the owner said it, or as the brain puts it in words. */
export function scheduleOf(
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
export function asSaid(wanted: Schedule | null, context: DescribeContext<RuntimeServices>): Schedule | null {
  const read = readTime(wanted, context);
  if (!read || !wanted || read === wanted) return read;
  const words = wordsSaid(context);
  const endsRepeating = wanted.kind === 'cron' && read.kind === 'once' && !isJustOnce(words);
  return endsRepeating || !timesAlarm(words) ? null : read;
}

function readTime(wanted: Schedule | null, context: DescribeContext<RuntimeServices>): Schedule | null {
  const { services, ownerMessage } = context;
  const words = wordsSaid(context);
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
export function repeatedAsSaid(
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
  const whole = timeIn(wordsSaid(context));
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

/** In the chat, or what a project was begun with. */
export const wordsSaid = ({ ownerMessage, task }: DescribeContext<RuntimeServices>) =>
  ownerMessage?.text ?? requestOf(task);
