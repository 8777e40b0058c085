// Times as people say them. A small brain hands them on as it heard them, and doesn't reckon with dates and zones.

import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../foundation/clock.ts';
import { localDay } from '../../foundation/text/local-time.ts';
import { IN_TWO_DAYS, inEnglish } from '../../foundation/text/time-words.ts';
import type { Schedule } from '../../foundation/vocabulary/records.ts';
import { momentOf } from './schedules.ts';

const UNITS: Record<string, number> = { s: 1000, m: MINUTE_MS, h: HOUR_MS, d: DAY_MS };

const FROM_NOW =
  /\b(?:(\d+)|(?:in|for) (an?|half an)|^(half an))[ -]?(seconds?|secs?|minutes?|mins?|hours?|hrs?|days?|(?<=(?:^|\bin )\d+[ -]?)[mh])\b/gi;

const CLOCK =
  /\b(?:at |for |by )?(?<hour>\d{1,2})(?:[:.h](?<minute>\d\d))? ?(?<half>[ap])\.?m\b|(?<!\bin )\b(?<hour2>\d{1,2})[:.h](?<minute2>\d\d)\b|\b(?:at|(?:for|by)(?= \d+(?:$|[,.;!?]| (?:to|on|in|please|tomorrow|today|tonight|every)\b))) (?<hour3>\d{1,2})\b(?![/.:-])/gi;

const LATER_HALF = /\b(?:tonight|evening|afternoon|(?:tomorrow|every|each|at|[a-z]+day) night)\b/i;

/** "Tonight at 2" isn't at 14:00, but "at 2" may be, for what is planned tonight. */
const MAYBE_NIGHT = { until: 4, said: /\b(?:tonight|evening|(?:tomorrow|every|each|at|[a-z]+day) night)\b/i };

/** Nobody means the small hours, unless they say so. */
const SMALL_HOURS = { last: 5, said: /\b(?:wake|morning|early|get up|night)\b/i };

const NUMBERS = 'zero one two three four five six seven eight nine ten eleven twelve'.split(' ');
/** After an hour these are its minutes. */
const MINUTES: Record<string, number> = {
  fifteen: 15,
  twenty: 20,
  'twenty-five': 25,
  thirty: 30,
  forty: 40,
  'forty-five': 45,
  fifty: 50,
};
const MINUTE_WORDS = '(fifteen|twenty(?:-five)?|thirty|forty(?:-five)?|fifty)(?![-\\w])';

/** As cron counts them, from Sunday. */
const WEEKDAYS = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat'];
const WEEKDAY =
  /\b(sun|mon|tue|wed|thu|fri|sat)(?:days?|s?day|nesday|rsday|urday|(?<=\b(?:on|every|each|next|and|mon|tue|wed|thu|fri),? \w{3}))\b/gi;
const MONDAY_TO_FRIDAY = /\bmon(?:days?)? ?(?:to|till|through|until|bis|à|au|a|-|–) ?fri(?:days?)?\b/gi;
const REPEATS = /\b(?:every|each|daily|weekdays|weekends)\b/i;

/** Another number may be another time, unless it counts something: "take 2 pills". */
const OTHER_NUMBER =
  /(?:\b(?:and|or|to|past|till|until|und|oder|bis|et|ou|y|o|e) |[-,/:.])\d|\d(?!\d| \p{L}{3})/iu;

/** With one of these it may be any day or time. */
const OTHER_DAY =
  /\d(?:st|nd|rd|th)\b|\d[./]|\b(?:after|before|in time|but not|not on|except|and a half|weeks?|months?|(?:jan|febr)uary|march|april|june|july|august|(?:septem|octo|novem|decem)ber|\d+ (?:jan|feb|mar|apr|may|jun|jul|aug|sept?|oct|nov|dec))\b/i;

const ANOTHER = /(?:,| and| und| et| y| e) (?:at|in) (?:\d|an? )/i;

/** When "tomorrow at 7", "in 10 minutes" or "every weekday at 8:30" is; null unless just one time is named. */
export function spokenSchedule(
  said: string,
  timeZone: string,
  now: Date,
  before: string[] = [],
): Schedule | null {
  const correction = inDigits(inEnglish(said));
  if (before.length > 0 && !namesTime(correction) && !namesDay(correction)) return null;
  const words = [...before.map((text) => inDigits(inEnglish(text))), correction].reduce(
    (known, next) => `${stillTrue(known, next)} ${next}`,
  );
  const whole = scheduleIn(words, timeZone, now);
  if (whole || OTHER_DAY.test(words.replace(CLOCK, ''))) return whole;
  // "Remind me at 3 to be there at 4", but not "Remind me at 3 to eat and at 4 to go"
  const [beforePurpose = ''] = words.split(/ to (?=[a-z])/i, 1);
  return ANOTHER.test(words.slice(beforePurpose.length)) ? null : scheduleIn(beforePurpose, timeZone, now);
}

/** What a correction leaves as it was: of "every Monday at 8" the day after "at 9", and the time after "Tuesday". */
function stillTrue(before: string, correction: string): string {
  const [clock] = before.matchAll(CLOCK);
  const isLater = clock?.groups && Number(hourOf(clock.groups, before)) >= 12;
  // From 5 in the afternoon it is put off to 6, not to the next morning.
  const other = isLater ? ' afternoon ' : ' ';
  const withoutTime = namesTime(correction) ? before.replace(CLOCK, other).replace(FROM_NOW, ' ') : before;
  return namesDay(correction)
    ? withoutTime.replace(WEEKDAY, ' ').replace(/\b(?:tomorrow|overmorrow)\b/g, ' ')
    : withoutTime;
}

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
  if (hour === null) return null;
  const minute = clock.minute ?? clock.minute2 ?? '00';
  const weekdays = [...words.matchAll(WEEKDAY)].map(([, day = '']) => WEEKDAYS.indexOf(day.toLowerCase()));
  if (REPEATS.test(words)) {
    const days = /weekend/i.test(words) ? '0,6' : /weekday/i.test(words) ? '1-5' : weekdays.join(',') || '*';
    return { kind: 'cron', expr: `${Number(minute)} ${hour} * * ${days}` };
  }

  // Once on each of them, or every week?
  if (weekdays.length > 1) return null;
  const time = `${String(hour).padStart(2, '0')}:${minute}`;
  for (let days = daysAhead(words); days <= 7; days++) {
    const day = localDay(new Date(now.getTime() + days * DAY_MS), timeZone);
    const moment = momentOf(`${day}T${time}`, timeZone);
    if (!moment) return null;
    const fits = weekdays.length === 0 || weekdays.includes(new Date(day).getUTCDay());
    if (fits && moment > now) return { kind: 'once', at: moment.toISOString() };
  }
  return null;
}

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

/** "half past three" is "3:30", "an hour and a half" is "90 minutes". */
function inDigits(words: string): string {
  return words
    .replace(/(?<![-\w])[a-z]{3,6}\b/gi, (word) => {
      const number = NUMBERS.indexOf(word.toLowerCase());
      return number < 0 ? word : String(number);
    })
    .replace(
      new RegExp(`\\b(\\d{1,2}) ${MINUTE_WORDS}`, 'gi'),
      (_, hour, minute) => `${hour}:${MINUTES[minute.toLowerCase()]}`,
    )
    .replace(new RegExp(`\\b${MINUTE_WORDS}`, 'gi'), (word) => String(MINUTES[word.toLowerCase()]))
    .replace(MONDAY_TO_FRIDAY, 'every weekday')
    .replace(/\b(?:a )?quarter of an hour\b/gi, '15 minutes')
    .replace(/\b(?:the )?day after tomorrow\b/gi, IN_TWO_DAYS)
    .replace(/\b(?:an hour and a half|(?:1|an?) and a half hours)\b/gi, '90 minutes')
    .replace(
      /\b(\d{1,2}|an) hours?,? (?:and |und |et |y |e )?(\d{1,2}) min(?:ute)?s?\b/gi,
      (_, hours, minutes) => `${(Number(hours) || 1) * 60 + Number(minutes)} minutes`,
    )
    .replace(/\bhalf (?:past )?(\d{1,2})\b/gi, '$1:30')
    .replace(/\bquarter past (\d{1,2})\b/gi, '$1:15')
    .replace(/\bquarter to (\d{1,2})\b/gi, (_, hour) => `${(Number(hour) + 11) % 12 || 12}:45`)
    .replace(/\b(?:at )?around (?=\d)/gi, 'at ')
    .replace(/\b(?:noon|midday)\b/gi, '12:00')
    .replace(/\bmidnight\b/gi, '00:00');
}
