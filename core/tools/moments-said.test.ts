import { expect, test } from 'vitest';
import { withoutMoments } from './moments-said.ts';

test.each([
  ['Yoga on Friday at 6', '2026-10-02T18:00:00+01:00 2026-10-02T19:30:00+01:00', true],
  ['Yoga am Freitag um halb sieben', '2026-10-02T18:30', true],
  ['Yoga on Friday at 6', '2026-10-02T18:00:00+07:00', false],
  ['Yoga on Friday at 6', '2026-10-03T18:00', false],
  ['Yoga on Friday at 6', '2026-10-02T18:21', false],
  ['Yoga on Friday at 6', '2026-10-02T04:00 2026-10-02T08:30', false],
  ['The dentist moved to the 15th', '2026-10-15T15:30', true],
  ['The dentist moved to the 15th', '2099-10-15', false],
  ['Call Tom tomorrow', '2026-09-30', true],
])('“%s” names all of %s: %s', (said, moments, isNamed) => {
  expect(withoutMoments(moments, said, '2026-09-29T09:00:00.000Z', 'Europe/Lisbon').trim() === '').toBe(
    isNamed,
  );
});
