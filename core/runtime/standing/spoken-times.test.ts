/*
 * Pins down which schedule comes out of the owner's own words, in several languages, both for a
 * new request and for a change to an existing schedule. Everything is read on Lisbon's clocks, one
 * hour ahead of UTC on these September dates, so an expected moment is an hour less than the time
 * spoken. Phrases that name no single clear time must give null instead of a guess.
 */
import { expect, test } from 'vitest';
import { changedSchedule, spokenSchedule } from './spoken-times.ts';

/** Tuesday, 11:00 in Lisbon. */
const now = new Date('2026-09-29T10:00:00Z');

test.each([
  ['Wake me at 7', '2026-09-30T06:00:00.000Z'],
  ['Remind me today at 6 to turn off the oven', '2026-09-29T17:00:00.000Z'],
  ['today at 11:30', '2026-09-29T10:30:00.000Z'],
  ['wake me at 4, I take a nap', '2026-09-29T15:00:00.000Z'],
  ['wake me at 0630', '2026-09-30T05:30:00.000Z'],
  ['Get me up at 5', '2026-09-30T04:00:00.000Z'],
  ['07:00', '2026-09-30T06:00:00.000Z'],
  ['tell me in 10 minutes', '2026-09-29T10:10:00.000Z'],
  ['in half an hour', '2026-09-29T10:30:00.000Z'],
  ['Remind me to call the dentist on Thursday at half past three.', '2026-10-01T14:30:00.000Z'],
  ['tonight at eight', '2026-09-29T19:00:00.000Z'],
  ['tomorrow 8:15 pm', '2026-09-30T19:15:00.000Z'],
  ['tomorrow at noon', '2026-09-30T11:00:00.000Z'],
  ['every weekday at 8:30', '30 8 * * 1-5'],
  ['each Sunday at 10 am', '0 10 * * 0'],
  ['Get me up at six thirty', '2026-09-30T05:30:00.000Z'],
  ['Weck mich morgen um 7 Uhr 30', '2026-09-30T06:30:00.000Z'],
  ['jeden Montag um 9', '0 9 * * 1'],
  ['elke dag om half acht', '30 7 * * *'],
  ['Réveille-moi à 7h', '2026-09-30T06:00:00.000Z'],
  ['dans une heure', '2026-09-29T11:00:00.000Z'],
  ['mañana a las 8', '2026-09-30T07:00:00.000Z'],
  ['in twenty-five minutes', '2026-09-29T10:25:00.000Z'],
  ['in an hour and a half', '2026-09-29T11:30:00.000Z'],
  ['Remind me at 3 pm to be in room 12 at 4', '2026-09-29T14:00:00.000Z'],
  ['Remind me at 3 to eat and at 4 to go', null],
  ['Remind me every other day at 8 to take my pill', null],
  ['around 5', '2026-09-29T16:00:00.000Z'],
  ['in einer Viertelstunde', '2026-09-29T10:15:00.000Z'],
  ['à midi', '2026-09-29T11:00:00.000Z'],
  ['Remind me at 5 to take 2 pills', '2026-09-29T16:00:00.000Z'],
  ['Weck mich um halb sieben', '2026-09-30T05:30:00.000Z'],
  ['in zwanzig Minuten', '2026-09-29T10:20:00.000Z'],
  ['Réveille-moi à six heures et demie', '2026-09-30T05:30:00.000Z'],
  ['a las once', '2026-09-30T10:00:00.000Z'],
  ['Acorda-me amanhã às sete e meia', '2026-09-30T06:30:00.000Z'],
  ['daqui a meia hora', '2026-09-29T10:30:00.000Z'],
  ['às três da tarde', '2026-09-29T14:00:00.000Z'],
  ['heute Nacht um 2', '2026-09-30T01:00:00.000Z'],
  ['um Mitternacht', '2026-09-29T23:00:00.000Z'],
  ['Remind me at 3 to buy wine for tonight', '2026-09-29T14:00:00.000Z'],
  ['tonight at 2', null],
  ['Wake me at 7 pm New York time', null],
  ['übermorgen um 7', '2026-10-01T06:00:00.000Z'],
  ['the day after tomorrow at 8 am', '2026-10-01T07:00:00.000Z'],
  ['tomorrow night at 9', '2026-09-30T20:00:00.000Z'],
  ['every night at 10', '0 22 * * *'],
  ['a timer for half an hour', '2026-09-29T10:30:00.000Z'],
  ["dans un quart d'heure", '2026-09-29T10:15:00.000Z'],
  ['le 5 octobre à 9h', null],
  ['cook for 3 people', null],
  ['every 2 hours', null],
  ['at ten to five', null],
  ['on the 5th at 9', null],
  ['in 1h30', null],
  ['every Monday and Thursday at 8', '0 8 * * 1,4'],
  ['7 am Monday to Friday', '0 7 * * 1-5'],
  ['on mon and wed at 7', null],
  ['next Tuesday at 3 pm', '2026-10-06T14:00:00.000Z'],
  ['every weekday at 7 but not on Friday', null],
  ['every other day at 8', null],
  ['every day but Sunday at 8', null],
  ['on the weekend at 9', '2026-10-03T08:00:00.000Z'],
  ['soon', null],
  ['at 7, and the meeting is at 9', null],
  ['2 litres of milk', null],
])('%s is %s', (words, when) => {
  const schedule = spokenSchedule(words, 'Europe/Lisbon', now);
  // A one-off is compared by its moment and a repeating schedule by its expression; null passes
  // through as it is.
  expect(schedule && (schedule.kind === 'once' ? schedule.at : schedule.expr)).toBe(when);
});

/**
 * 15:00 in Lisbon, four hours after `now`.
 */
const THREE_PM = { kind: 'once', at: '2026-09-29T14:00:00.000Z' } as const;
const MONDAYS = { kind: 'cron', expr: '0 8 * * 1' } as const;
const DAILY = { kind: 'cron', expr: '30 7 * * *' } as const;

// What the words leave out is kept from the old schedule: "make it 4" stays in the afternoon,
// "tomorrow" keeps 15:00, and "make it Tuesday" keeps 8:00. Null comes back where the result would
// be in the past, as with five hours before 15:00 when it is already 11:00, or where 7:30 less
// eight hours would fall on the day before.
test.each([
  [THREE_PM, 'make it 4', '2026-09-29T15:00:00.000Z'],
  [THREE_PM, 'make it 10', '2026-09-29T21:00:00.000Z'],
  [THREE_PM, 'half past', '2026-09-29T14:30:00.000Z'],
  [THREE_PM, 'tomorrow', '2026-09-30T14:00:00.000Z'],
  [THREE_PM, '7 or 8', null],
  [THREE_PM, '5 hours earlier', null],
  [MONDAYS, 'make it Tuesday', '0 8 * * 2'],
  [MONDAYS, 'at 9', '0 9 * * 1'],
  [DAILY, 'only on weekdays', '30 7 * * 1-5'],
  [DAILY, 'an hour earlier', '30 6 * * *'],
  [DAILY, '8 hours earlier', null],
])('of %j, "%s" makes %s', (was, said, when) => {
  const schedule = changedSchedule(was, said, 'Europe/Lisbon', now);
  expect(schedule && (schedule.kind === 'once' ? schedule.at : schedule.expr)).toBe(when);
});

// The time of asking is in UTC, so 23:30 is already 00:30 on the 30th in Lisbon, and "tomorrow"
// still means the morning of that same day. At 22:00 there, "at 12" is the coming midnight, not
// noon. At 11:00, "at 8" goes to the next morning and not to 20:00.
test.each([
  ['Wake me at 7 tomorrow', '23:30', '2026-09-30T06:00'],
  ['Remind me at 6 to take the cake out', '16:45', '2026-09-29T17:00'],
  ['Remind me at 12 to give the baby her bottle', '21:00', '2026-09-29T23:00'],
  ['Remind me at 8 to call Ana', '10:00', '2026-09-30T07:00'],
])('"%s", said at %s, is at %s', (said, time, at) => {
  const schedule = spokenSchedule(said, 'Europe/Lisbon', new Date(`2026-09-29T${time}:00Z`));
  expect(schedule).toEqual({ kind: 'once', at: `${at}:00.000Z` });
});
