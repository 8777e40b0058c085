// Dates and times that an owner named: "Friday at 5" is "2026-10-02T17:00".

import { MONTHS } from '../foundation/text/day-names.ts';
import { dayNumber, localDay, timeFormat } from '../foundation/text/local-time.ts';
import { wordsOf } from '../foundation/text/text.ts';
import { IN_TWO_DAYS, inEnglish } from '../foundation/text/time-words.ts';

const DATE = /(?<!\d)20\d\d-[01]\d-[0-3]\d(?!\d)/g;
const TIME = /(?<!\d)T?([0-2]?\d):([0-5]\d)(?::00(?:\.000)?)?(Z|[+-]\d\d:\d\d)?(?!\d)/g;
const A_DAY = /\b(?:week|days|today|tonight|tomorrow|mon|tue|wed|thu|fri|sat|sun)/i;
const AN_HOUR = /\bat \d\d?(?::\d\d)?|\b\d\d?(?::\d\d| ?[ap]\.?m\b)/gi;
/** "An hour later" */
const A_WHILE = /\b(\d+|an?|half an) (hour|minute)/i;
export const datesIn = (text: string): string[] => text.match(DATE) ?? [];

/** An appointment begins and ends: with more of these, any number could be told. */
const MOST = 2;
const numbersIn = (text: string) => (text.match(/\d+/g) ?? []).map(Number);

/** What the times are for: to look for something, to tell somebody, or to put something there, or elsewhere. */
export type TimesFor = 'look' | 'tell' | 'add' | 'move';

interface Asked {
  /** When they said it. */
  now: string;
  timeZone?: string;
  use?: TimesFor;
  /** What stood there: "Move it to Friday" leaves the hour as it is. */
  was?: string;
}

/**
 * A text without these. "Friday" is the next one, and "at 3" by day. Where something is put, it may also have one full or half hour more,
 * since an appointment ends at some time. A calendar often wants to know their zone, too.
 */
export function withoutMoments(
  text: string,
  said: string,
  { now, timeZone = 'UTC', use = 'add', was = '' }: Asked,
): string {
  const english = inEnglish(said);
  if (datesIn(text).length > MOST || (text.match(TIME) ?? []).length > MOST) return text;
  const isThen = hoursSaid(english);
  const zone = timeFormat({ timeZoneName: 'longOffset' }, timeZone, 'en');
  const offsets = ['Z', '+00:00', ...['2026-01-01', '2026-07-01'].map((day) => zone?.format(new Date(day)))];
  const stays = timesLeft(was, english);
  const isNamed = ([, hour = '', minute = '', offset = 'Z']: string[]) =>
    offsets.some((one) => one?.endsWith(offset)) &&
    (isThen(Number(hour), Number(minute)) || stays(hour, minute));
  // Who says when it begins leaves open only when it ends.
  const isOpenHour = !english.match(AN_HOUR) && !/T\d\d:/.test(was);
  const isBegun = isOpenHour || [...text.matchAll(TIME)].some(isNamed);
  let others = use !== 'tell' && isBegun ? 1 : 0;
  const isNear = daysSaid(said, localDay(new Date(now), timeZone), use);
  return text
    .replace(/^\w+\/.+$/gm, (line) => (line === timeZone ? '' : line))
    .replace(DATE, (date) => (isNear(date) || was.includes(date) ? '' : date))
    .replace(TIME, (...time) => {
      const [whole, hour, minute, offset = 'Z'] = time;
      const mayEnd =
        offsets.some((one) => one?.endsWith(offset)) && Number(minute) % 30 === 0 && Number(hour) > 6;
      return isNamed(time) || (mayEnd && others-- > 0) ? '' : whole;
    });
}

/** Whether something stays at that time, or is moved to there: "Push it back by half an hour" */
function timesLeft(was: string, english: string): (hour: string, minute: string) => boolean {
  const [, many = '0', unit] = A_WHILE.exec(english) ?? [];
  const count = Number(many) || (many.startsWith('half') ? 0.5 : many === '0' ? 0 : 1);
  const later = count * (unit === 'hour' ? 60 : 1) * (/\b(?:earlier|forward)\b/i.test(english) ? -1 : 1);
  const left = [...was.matchAll(/T(\d\d):(\d\d)/g)].map(
    ([, hour, minute]) => Number(hour) * 60 + Number(minute) + later,
  );
  return (hour, minute) => left.includes(Number(hour) * 60 + Number(minute));
}

/** Whether a date is one of those that they named. */
function daysSaid(said: string, today: string, use: TimesFor): (date: string) => boolean {
  const english = inEnglish(said);
  const numbers = numbersIn(english.replace(AN_HOUR, ''));
  const months = wordsOf(said).flatMap((word) => MONTHS.get(word) ?? []);
  const isDated = months.length > 0 || /\d(?:st|nd|rd|th|\. ?\w)/.test(english.replace(AN_HOUR, ''));
  const says = (words: string) => new RegExp(`\\b(?:${words})`, 'i').test(english);
  return (date) => {
    const day = new Date(date);
    const days = dayNumber(date) - dayNumber(today);
    const ahead = use === 'look' ? Math.abs(days) : days;
    if (ahead < 0 || ahead > 366) return false;
    const month = day.getUTCMonth();
    const isMonth = months.length > 0 ? months.includes(month) : ahead < 32 || numbers.includes(month + 1);
    if (numbers.includes(day.getUTCDate()) && isMonth) return true;
    if (use === 'look' && ahead < 3) return true;
    if (isDated) return false;
    if (!A_DAY.test(english)) return use === 'add' && ahead < 3;
    if (says('mon|tue|wed|thu|fri|sat|sun'))
      return ahead < (says('week|next') ? 15 : 8) && says(day.toUTCString().slice(0, 3));
    const near = ['today|tonight', 'tomorrow', IN_TWO_DAYS][days] ?? 'days';
    return ahead < 15 && says(use === 'move' || use === 'tell' ? near : `week|days|${near}`);
  };
}

/** Whether that is one of the hours that they named. */
function hoursSaid(english: string): (hour: number, minute: number) => boolean {
  const numbers = numbersIn((english.match(AN_HOUR) ?? [english]).join(' '));
  const isAtNight = /\b(?:night|tonight)\b/i.test(english);
  // "Um 3 am Freitag"
  const isEarly = /\d ?a\.?m\b(?! \w+day)|\b(?:0\d:|morning|early)/i.test(english);
  const isLate = isAtNight || /\d ?p\.?m\b|\b(?:afternoon|evening)\b/i.test(english);
  const isMeant = (hour: number) =>
    isEarly || isLate
      ? (isEarly && hour < 12) || (isLate && hour > 11) || (isAtNight && hour < 5)
      : hour > 6 && hour < 22;
  return (hour, minute) =>
    [0, ...numbers].includes(minute) &&
    numbers.some((one) =>
      one === hour ? one > 12 || isMeant(hour) : one < 13 && (one - hour) % 12 === 0 && isMeant(hour),
    );
}
