// Dates and times that an owner named: "Friday at 5" is "2026-10-02T17:00".

import { dayNumber, timeFormat } from '../foundation/text/local-time.ts';
import { IN_TWO_DAYS, inEnglish } from '../foundation/text/time-words.ts';

const DATE = /(?<!\d)20\d\d-[01]\d-[0-3]\d(?!\d)/g;
const TIME = /(?<!\d)T?([0-2]?\d):([0-5]\d)(?::00(?:\.0+)?)?(Z|[+-]\d\d:\d\d)?(?!\d)/g;
const A_DAY = /\b(?:week|days|today|tonight|tomorrow|mon|tue|wed|thu|fri|sat|sun)/i;

/**
 * A text without these. Unless `onlyNamed` counts, it may also have one full or half hour more, since an appointment ends at some time,
 * and any day close by.
 */
export function withoutMoments(
  text: string,
  said: string,
  now: string,
  timeZone = 'UTC',
  onlyNamed = false,
): string {
  const english = inEnglish(said);
  const numbers = (english.match(/\d+/g) ?? []).map(Number);
  // Who names no day leaves it to the letter that tells it.
  if (!onlyNamed && numbers.length === 0 && !A_DAY.test(english))
    return text.replace(DATE, '').replace(TIME, '');
  const isNear = (date: string) => {
    const day = new Date(date);
    const days = dayNumber(date) - dayNumber(now.slice(0, 10));
    const ahead = Math.abs(days);
    const near = ['today|tonight', 'tomorrow', IN_TWO_DAYS][days] ?? 'days';
    const some = onlyNamed ? near : `week|days|${near}`;
    const isNamed = new RegExp(`\\b(?:${some}|${day.toUTCString().slice(0, 3)})`, 'i').test(english);
    return (
      (ahead < 3 && !onlyNamed) ||
      (ahead < 15 && isNamed) ||
      (ahead < 366 && numbers.includes(day.getUTCDate()))
    );
  };
  const zone = timeFormat({ timeZoneName: 'longOffset' }, timeZone, 'en');
  const offsets = ['Z', '+00:00', ...['2026-01-01', '2026-07-01'].map((day) => zone?.format(new Date(day)))];
  let others = onlyNamed ? 0 : 1;
  // "At 10" is in the morning.
  const isLate = /\dpm|\b(?:pm|night|tonight|evening)\b/i.test(english);
  const isThen = (hour: string, minute: string) =>
    (numbers.some((one) => (one - Number(hour)) % 12 === 0 && (Number(hour) < 22 || one > 12 || isLate)) &&
      [0, ...numbers].includes(Number(minute))) ||
    (Number(minute) % 30 === 0 && others-- > 0);
  return text
    .replace(DATE, (date) => (isNear(date) ? '' : date))
    .replace(TIME, (time, hour, minute, offset = 'Z') => {
      const isZone = offsets.some((one) => one?.endsWith(offset));
      return isZone && isThen(hour, minute) ? '' : time;
    });
}
