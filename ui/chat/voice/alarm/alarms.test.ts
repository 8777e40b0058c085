/*
 * Checks which messages set off an alarm, by replacing fields of one that does.
 */
import { expect, test } from 'vitest';
import { aMessage } from '../../../../tests/fixtures/records.ts';
import { isAlarmMessage } from './alarms.ts';

/**
 * 08:59:59 is exactly 60 seconds earlier, and the limit itself no longer rings.
 */
const NOW = Date.parse('2026-09-29T09:00:59Z');

test.each([
  ['that just went off', {}, true],
  ['of a minute ago', { createdAt: '2026-09-29T08:59:59Z' }, false],
  ['that was missed', { data: { alarm: { label: 'Tea', missed: true } } }, false],
  ['that is only a word', { data: {} }, false],
])('an alarm %s rings: %s', (_, fields, rings) => {
  // fields comes last, so its data replaces the alarm whole.
  const alarm = aMessage({ role: 'vorl', data: { alarm: { label: 'Tea' } }, ...fields });
  expect(isAlarmMessage(alarm, NOW)).toBe(rings);
});
