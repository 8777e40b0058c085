/*
 * Checks which dates and times withoutMoments takes out of a text because the owner named them.
 * Each row pairs what was said with the moments to be written, and expects an empty rest just
 * where the words cover them all. The first table puts something new into a calendar, and the
 * second moves what already stands there, so that the old day and hour count as well.
 */
import { expect, test } from 'vitest';
import { withoutMoments } from './moments-said.ts';

/**
 * It is 10:00 in Lisbon then, one hour ahead of UTC, so "+01:00" fits the zone and "+07:00"
 * doesn't. "Friday" is 2 October, three days ahead.
 */
const TUESDAY = { now: '2026-09-29T09:00:00.000Z', timeZone: 'Europe/Lisbon' };

// "At 6" means 18:00, since a bare hour is taken by day, from 7 to 21. The 19:30 beside it passes
// as the one full or half hour left open for the end; 20:00 alone fails, because no named
// beginning stands with it. Three dates are more than an appointment needs, so that text comes
// back whole.
test.each([
  ['Yoga on Friday at 6', '2026-10-02T18:00:00+01:00 2026-10-02T19:30:00+01:00', true],
  ['Yoga am Freitag um halb sieben', '2026-10-02T18:30', true],
  ['Yoga on Friday at 6', '2026-10-02T18:00:00+07:00', false],
  ['Yoga on Friday at 6', '2026-10-02T18:00\nEurope/Lisbon', true],
  ['Yoga on Friday at 6', '2026-10-02T18:00\nAmerica/Chicago', false],
  ['Yoga on Friday at 6', '2026-10-03T18:00', false],
  ['Yoga on Friday at 6', '2026-10-02T18:21', false],
  ['Yoga on Friday at 6', '2026-10-02T04:00 2026-10-02T08:30', false],
  ['Yoga on Friday at 6', '2026-10-09T18:00', false],
  ['Yoga on Friday at 6', '2026-10-02T06:00', false],
  ['Yoga on Friday at 6', '2026-10-02T20:00', false],
  ['Yoga on Friday at 6am', '2026-10-02T06:00', true],
  ['Yoga on Friday', '2026-10-02T03:00', false],
  ['Yoga next Friday at 11', '2026-10-09T11:00', true],
  ['Yoga on Friday at 11', '2026-10-02T23:00', false],
  ['Yoga on Tuesday at 6pm', '2026-10-06T18:00', true],
  ['Yoga heute um 18 Uhr', '2026-09-29T18:00', true],
  ['The dentist moved to the 15th', '2026-10-15T15:30', true],
  ['The dentist moved to the 15th', '2026-11-15T15:30', false],
  ['The dentist moved to the 15th', '2026-09-30T15:30', false],
  ['Wedding on 14 December at 3', '2026-12-14T15:00', true],
  ['Hochzeit am 14. Dezember um 3', '2026-12-14T15:00', true],
  ['Wedding on 14 December at 3', '2026-10-14T15:00', false],
  ['The dentist moved to the 15th', '2099-10-15', false],
  ['Call Tom tomorrow', '2026-09-30', true],
  ["Eve's party", '2026-10-16', false],
  ['Yoga this week', '2026-09-30\n2026-10-02\n2026-10-01', false],
])('“%s” names all of %s: %s', (said, moments, isNamed) => {
  expect(withoutMoments(moments, said, TUESDAY).trim() === '').toBe(isNamed);
});

// "An hour" back turns 16:00 into 17:00, and "half an hour earlier" into 15:30. With only a new
// day named, 16:00 stays valid and 15:00 doesn't.
test.each([
  ['Move it to Friday', '2026-10-02T16:00', true],
  ['Move it to Friday', '2026-10-02T16:00 2026-10-02T17:30', true],
  ['Move it to Friday', '2026-10-02T15:00', false],
  ['Move it to 5', '2026-10-01T17:00', true],
  ['Move it to 5', '2026-09-30T17:00', false],
  ['Push it back by an hour', '2026-10-01T17:00', true],
  ['Push it back by an hour', '2026-10-01T20:00', false],
  ['Half an hour earlier, please', '2026-10-01T15:30', true],
])('“%s” moves what was on Thursday at 4 to %s: %s', (said, moments, isNamed) => {
  const was = '2026-10-01T16:00:00+01:00';
  expect(withoutMoments(moments, said, { ...TUESDAY, use: 'move', was }).trim() === '').toBe(isNamed);
});
