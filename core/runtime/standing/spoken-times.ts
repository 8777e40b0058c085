// Times as people say them. A small brain hands them on as it heard them, and doesn't reckon with dates and zones.

import { DAY_MS, HOUR_MS, MINUTE_MS, timeAfter } from '../../foundation/clock.ts';
import { hourIn, localDay, zoneClock } from '../../foundation/text/local-time.ts';
import { IN_TWO_DAYS, inEnglish, withoutAmounts } from '../../foundation/text/time-words.ts';
import type { Schedule } from '../../foundation/vocabulary/records.ts';
import { REMINDS_OF } from '../../tools/policy/routine-words.ts';
import { momentOf } from './schedules.ts';

const UNITS: Record<string, number> = { s: 1000, m: MINUTE_MS, h: HOUR_MS, d: DAY_MS };

const FROM_NOW =
  /\b(?:(\d+)|(?:in|for) (an?|half an)|^(half an))[ -]?(seconds?|secs?|minutes?|mins?|hours?|hrs?|days?|(?<=(?:^|\bin )\d+[ -]?)[mh])\b/gi;

const CLOCK =
  /\b(?:at |for |by )?(?<hour>\d{1,2})(?:[:.h](?<minute>\d\d))? ?(?<half>[ap])\.?m\b|(?<!\bin )\b(?<hour2>\d{1,2})[:.h](?<minute2>\d\d)\b|\b(?:at|(?<=\balarm )to|(?:for|by)(?= \d+(?:$|[,.;!?]| (?:to|on|in|please|tomorrow|today|tonight|every)\b))) (?<hour3>\d{1,2})\b(?![/.:-])/gi;

const LATER_HALF = /\b(?:tonight|evening|afternoon|(?:tomorrow|every|each|at|[a-z]+day) night)\b/i;

/** "Tonight at 2" isn't at 14:00, but "at 2" may be, for what is planned tonight. */
const MAYBE_NIGHT = { until: 4, said: /\b(?:tonight|evening|(?:tomorrow|every|each|at|[a-z]+day) night)\b/i };

/** Nobody means the small hours, unless they say so. */
const SMALL_HOURS = {
  last: 5,
  said: /\b(?:wake|morning|early|get(?: me)? up|out of bed|i (?:need to|have to|must) be up|night)\b/i,
};

/** As cron counts them, from Sunday. */
const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'];
const WEEKDAY =
  /\b(sun|mon|tue|wed|thu|fri|sat)(?:days?|s?day|nesday|rsday|urday|(?<=\b(?:on|every|each|next|and|mon|tue|wed|thu|fri),? \w{3}))\b/gi;
const REPEATS = /\b(?:every|each|daily|weekdays|weekends)\b/i;

/** Another number may be another time, unless it counts something: "take 2 pills". */
const OTHER_NUMBER =
  /(?:\b(?:and|or|to|past|till|until|und|oder|bis|et|ou|y|o|e) |[-,/:.])\d|\d(?!\d| (?!(?:and|und|oder) )\p{L}{3})/iu;

/** With one of these it may be any day or time. */
const OTHER_DAY =
  /\d(?:st|nd|rd|th)\b|\d[./]|\b(?:after(?! all)|past (?!\d)|before|in time|but|not on|except|other|second|third|twice|\d times|(?:a|am|par|al|por|per) day|in may|years?|and a half|weeks?|months?|(?:jan|febr)uary|march|april|june|july|august|(?:septem|octo|novem|decem)ber|\d+ (?:jan|feb|mar|apr|may|jun|jul|aug|sept?|oct|nov|dec))\b/i;

/** "Half an hour later", "5 more minutes" */
const SHIFT =
  /\b(\d+|half an|an?) (?:more (?=[a-z]+$)|(?=[a-z]+ (later|longer|after|earlier|sooner|before)\b))(minute|hour|day)/i;

/** "Make it 8", "8 is better" */
const MERE_NUMBER = /(?<!\bat )\b\d{1,2}\b(?![:.]|[ -]?(?:[ap]\.?m\b|min|hour|h\b|sec|day))/i;

/** "At 7 pm New York time", "at 8 in Tokyo" */
const ELSEWHERE = /\d(?: ?[ap]\.?m)?\b (?:(?!to )(?:\S+ ){1,2}time|UTC|GMT|[ECMP][DS]?T|in \p{Lu}\p{L}+)\b/u;

/** "Remind me at 3 to be there at 4" has one time for it, "at 3 to eat, then at 4 to go" has two. */
const NEXT_CLAUSE = /[,.;!?](?!\d)|\b(?:and|then|und|dann|et|puis|y|luego|e|poi|dan)\b/i;
const NAMES_TIME = /\d|\b(?:every|each|daily|morning|evening|night|noon)\b/i;

/** When "tomorrow at 7", "in 10 minutes" or "every weekday at 8:30" is; null unless just one time is named. */
export function spokenSchedule(said: string, timeZone: string, now: Date): Schedule | null {
  const words = withoutAmounts(inEnglish(said));
  // Than what? And "on 15.10." is a day.
  if (ELSEWHERE.test(said) || SHIFT.test(words) || /\b(?:on|am) \d\d?\.\d\d?\./i.test(words)) return null;
  const whole = scheduleIn(words, timeZone, now);
  if (whole || OTHER_DAY.test(words.replace(CLOCK, ''))) return whole;
  const [beforePurpose = ''] = words.split(/ to (?=[a-z])/i, 1);
  const [, ...others] = words.slice(beforePurpose.length).split(NEXT_CLAUSE);
  return others.some((clause) => NAMES_TIME.test(clause)) ? null : scheduleIn(beforePurpose, timeZone, now);
}

/**
 * What "make it 8", "half an hour later" or "on Thursday" make of a schedule, which keeps the day or the time that nobody
 * changes; null where that isn't clear.
 */
export function changedSchedule(was: Schedule, said: string, timeZone: string, now: Date): Schedule | null {
  const { day, hour, minute, hasPassed } = partsOf(was, timeZone, now);
  const words = withoutAmounts(inEnglish(said))
    .replace(/\bhalf past\b/, `${hour}:30`)
    .replace(/\bquarter past\b/, `${hour}:15`);
  const [shift, amount = '', way, unit = ''] = SHIFT.exec(words) ?? [];
  if (shift) {
    const span = (Number(amount) || (amount.startsWith('half') ? 0.5 : 1)) * (UNITS[unit.charAt(0)] ?? 0);
    const other = shifted(was, /earlier|sooner|before/.test(way ?? '') ? -span : span);
    return other?.kind === 'once' && new Date(other.at) <= now ? null : other;
  }
  if (!day) return null;

  // "7" is the one of the two on a clock that is nearer to what it was.
  const isSaid = LATER_HALF.test(words) || SMALL_HOURS.said.test(words);
  const nearest = (written: string) => {
    const halves = [Number(written) % 12, (Number(written) % 12) + 12].filter((half) => !hasPassed(half));
    const distance = (half: number) => Math.min(Math.abs(half - hour), 24 - Math.abs(half - hour));
    return halves.sort((one, other) => distance(one) - distance(other))[0] ?? Number(written);
  };
  const isOnlyOne = words.match(/\d+/g)?.length === 1;
  const timed = isOnlyOne ? words.replace(MERE_NUMBER, 'at $&') : words;
  const correction = timed.replace(CLOCK, (time, ...found) => {
    const { half, ...clock } = found.at(-1);
    const written = clock.hour2 ?? clock.hour3 ?? '';
    if (half || isSaid || written.startsWith('0') || Number(written) > 12) return time;
    return ` at ${twoDigits(nearest(written))}:${clock.minute2 ?? '00'}`;
  });
  if (!namesTime(correction) && !namesDay(correction)) return null;
  const time = namesTime(correction) ? '' : `at ${twoDigits(hour)}:${twoDigits(minute)}`;
  const isRepeated = was.kind === 'cron' ? 'every' : '';
  return scheduleIn(`${isRepeated} ${namesDay(correction) ? '' : day} ${time} ${correction}`, timeZone, now);
}

/** Its day in words, "" where it has none, and its time on the owner's clocks. */
function partsOf(schedule: Schedule, timeZone: string, now: Date) {
  if (schedule.kind === 'once') {
    const at = new Date(schedule.at);
    const [hour = 0, minute = 0] = zoneClock(at, timeZone).split(':').map(Number);
    const date = localDay(at, timeZone);
    const isToday = date === localDay(now, timeZone);
    const isSoon = at.getTime() - now.getTime() < 6 * DAY_MS;
    const day = isToday ? 'today' : isSoon ? `next ${WEEKDAYS[new Date(date).getUTCDay()]}` : '';
    return { day, hour, minute, hasPassed: (other: number) => isToday && other <= hourIn(now, timeZone) };
  }
  const [, minute, hour, days = ''] = /^(\d+) (\d+) \* \* (\S+)$/.exec(schedule.expr) ?? [];
  const names = { '*': 'day', '1-5': 'weekday', '0,6': 'weekend' }[days];
  const day = names ?? days.replace(/\d/g, (at) => WEEKDAYS[Number(at)] ?? '').replaceAll(',', ' and ');
  return { day, hour: Number(hour), minute: Number(minute), hasPassed: () => false };
}

function shifted(schedule: Schedule, span: number): Schedule | null {
  if (schedule.kind === 'once') return { kind: 'once', at: timeAfter(new Date(schedule.at), span) };
  const [minute, hour, ...days] = schedule.expr.split(' ');
  const time = Number(hour) * 60 + Number(minute) + span / MINUTE_MS;
  const isSameDay = time >= 0 && time < 24 * 60;
  return isSameDay ? { kind: 'cron', expr: [time % 60, Math.floor(time / 60), ...days].join(' ') } : null;
}

const twoDigits = (number: number) => String(number).padStart(2, '0');
const namesTime = (words: string) => words.search(CLOCK) >= 0 || words.search(FROM_NOW) >= 0;
const namesDay = (words: string) =>
  words.search(WEEKDAY) >= 0 || daysAhead(words) > 0 || /\bweek(?:day|end)s?\b/i.test(words);

function scheduleIn(words: string, timeZone: string, now: Date): Schedule | null {
  const spans = [...words.matchAll(FROM_NOW)];
  const clocks = [...words.matchAll(CLOCK)];
  if (spans.length + clocks.length !== 1) return null;
  const rest = words.replace(FROM_NOW, '').replace(CLOCK, '');
  if (OTHER_NUMBER.test(rest) || OTHER_DAY.test(rest)) return null;
  const clock = clocks[0]?.groups;
  if (!clock) {
    if (REPEATS.test(words)) return null;
    const [, amount, one, half, unit = ''] = spans[0] ?? [];
    const count = amount ? Number(amount) : half || one?.startsWith('half') ? 0.5 : 1;
    const span = count * (UNITS[unit.charAt(0).toLowerCase()] ?? MINUTE_MS);
    return { kind: 'once', at: new Date(now.getTime() + span).toISOString() };
  }

  const hour = hourOf(clock, words);
  // "Every morning and evening at 8" is two times.
  if (hour === null || /\bmornings?\b.*\b(?:evening|night)|\b(?:evening|night).*\bmorning/is.test(words))
    return null;
  const minute = clock.minute ?? clock.minute2 ?? '00';
  const weekdays = [...words.matchAll(WEEKDAY)].map(([, day = '']) => WEEKDAYS.indexOf(day.toLowerCase()));
  if (REPEATS.test(words)) {
    if (UNUSUAL.test(words)) return null;
    const days = /weekend/i.test(words) ? '0,6' : /weekday/i.test(words) ? '1-5' : weekdays.join(',') || '*';
    return { kind: 'cron', expr: `${Number(minute)} ${hour} * * ${days}` };
  }

  // Once on each of them, or every week?
  if (weekdays.length > 1) return null;
  if (/\bweekend\b/i.test(words)) weekdays.push(6);
  const momentAt = (days: number, hour: number) => {
    const day = localDay(new Date(now.getTime() + days * DAY_MS), timeZone);
    const fits = weekdays.length === 0 || weekdays.includes(new Date(day).getUTCDay());
    const moment = momentOf(`${day}T${twoDigits(hour)}:${minute}`, timeZone);
    return fits && moment && moment > now ? moment : null;
  };
  // Who goes to bed after midnight says "tomorrow" of the same day.
  const isSameDay = hourIn(now, timeZone) < SMALL_HOURS.last && /\btomorrow\b/i.test(words);
  const days = Array.from({ length: 8 }, (_, day) => day).slice(isSameDay ? 0 : daysAhead(words));
  // "Today at 6" is in the evening once the morning has passed.
  const isToday = TODAY.test(words) && hour < 12 && !clock.half;
  // "Remind me at 6" is the next one that a clock shows, if that is soon.
  const isNext =
    REMINDS_OF.test(words) && isEitherHalf(words) && weekdays.length === 0 && daysAhead(words) === 0;
  const halves = [hour % 12, (hour % 12) + 12].filter((half) => half === 0 || half > SMALL_HOURS.last);
  const next = (isNext ? halves : []).flatMap((half) => [momentAt(0, half), momentAt(1, half)]);
  const moment =
    (isToday && (momentAt(0, hour) ?? momentAt(0, hour + 12))) ||
    next.find((time) => time && time.getTime() - now.getTime() < SOON_MS) ||
    days.map((day) => momentAt(day, hour)).find(Boolean);
  return moment ? { kind: 'once', at: moment.toISOString() } : null;
}

const SOON_MS = 6 * HOUR_MS;
const TODAY = /\b(?:today|nap)\b/i;
/** "Every other day", "every day but Sunday", "each year" */
const UNUSUAL =
  /\b(?:other|second|2nd|zweite\p{L}*|deux|segund\p{L}*|tweede|secondo)\b|\b(?:every|each) year|(?:day|weekend|morning|evening)s? (?:but|except|außer|sauf|salvo|menos)\b/iu;

/** "Tomorrow at 7", "in 10 minutes" */
export const isJustOnce = (said: string): boolean =>
  /\b(?:today|tonight|tomorrow)\b|\b(?:in|for) (?:\d|an? |half )/i.test(inEnglish(said)) ||
  inEnglish(said).includes(IN_TWO_DAYS);

/** Whether a time so far from now may be what "Set a timer for 1:30" or "for 20" means. */
export function mayBeFromNow(said: string, span: number): boolean {
  const numbers = inEnglish(said).matchAll(/(?<!\bat )\b(\d{1,3})(?:[:.h](\d\d))?\b(?! ?[ap]\.?m\b)/gi);
  return [...numbers].some(([, count, minutes]) => {
    const meant = minutes ? Number(count) * 60 + Number(minutes) : Number(count);
    return Math.abs(meant * MINUTE_MS - span) <= MINUTE_MS;
  });
}

/** "At 6" is in the morning or in the evening, unless it is said which. */
export function isEitherHalf(said: string): boolean {
  const words = inEnglish(said);
  const [clock] = [...words.matchAll(CLOCK)].map(({ groups }) => groups);
  const written = clock?.hour2 ?? clock?.hour3 ?? '13';
  const isSaid = LATER_HALF.test(words) || SMALL_HOURS.said.test(words);
  return !isSaid && !written.startsWith('0') && Number(written) <= 12;
}

const DAYS = '(?:(?:sun|mon|tues|wednes|thurs|fri|satur|week)?day|weekend|morning|afternoon|evening|night)s?';
const OFTEN = `(?:(?:every|each)(?: (?:single|l[eo]s|[ao]s))? ${DAYS}|daily|weekdays|weekends)`;
const TIMED =
  '(?:at )?\\d{1,2}(?:[:.h]\\d\\d)?(?: ?[ap]\\.?m\\b)?(?: in the (?:morning|afternoon|evening)| at night)?';
const OFTEN_TIMED = new RegExp(
  `\\b(?:${OFTEN}(?:,? (?:and|on|in|the|${DAYS}))*,? ${TIMED}|${TIMED},? ${OFTEN}(?:(?:,| and|, and) ${DAYS})*)` +
    '(?![\\w:.]\\w| (?:in|on|if|when|while|during|from) [a-z]| (?:\\S+ ){0,2}(?:time|utc|gmt|[ecmp][ds]?t)\\b)',
);

/** "Every morning at 8" in "Every morning at 8 tell me what's on", but not in "every morning at 8 in Tokyo" or "on school days" */
export const repeatedTime = (said: string): string => OFTEN_TIMED.exec(inEnglish(said))?.[0] ?? '';

export const isOften = (said: string): boolean => new RegExp(`\\b${OFTEN}\\b`).test(inEnglish(said));

/** "Next Tuesday" isn't today. */
const daysAhead = (words: string) =>
  words.includes(IN_TWO_DAYS) ? 2 : /\b(?:tomorrow|next [a-z]+day)\b/i.test(words) ? 1 : 0;

function hourOf(clock: Record<string, string | undefined>, words: string): number | null {
  const written = clock.hour ?? clock.hour2 ?? clock.hour3 ?? '';
  const hour = Number(written);
  if (clock.half) return (hour % 12) + (clock.half.toLowerCase() === 'p' ? 12 : 0);
  if (MAYBE_NIGHT.said.test(words) && (hour <= MAYBE_NIGHT.until || hour === 12)) return null;
  const isSmall = hour > 0 && hour <= SMALL_HOURS.last && !written.startsWith('0');
  const isLater = hour < 12 && (LATER_HALF.test(words) || (isSmall && !SMALL_HOURS.said.test(words)));
  return isLater ? hour + 12 : hour;
}
