import { expect, test } from 'vitest';
import { aMessage, aTask } from '../../tests/fixtures/records.ts';
import { openStore } from '../foundation/storage/store.ts';
import { callChannel } from '../foundation/vocabulary/channels.ts';
import { opensNoDoor } from './late-orders.ts';

test.each([
  ['web', '2026-10-05T12:05:00.000Z', false],
  ['web', '2026-10-05T12:20:00.000Z', true],
  [callChannel('1'), '2026-10-05T12:00:05.000Z', true],
])('an order by %s opens no door at %s: %s', (channel, now, expected) => {
  const store = openStore(':memory:');
  const order = aMessage({ role: 'owner', channel, createdAt: '2026-10-05T12:00:00.000Z' });
  store.insertMessage(order);
  const task = aTask({ origin: 'owner', originRef: order.id });
  expect(opensNoDoor({ store, clock: { now: () => new Date(now) } }, task)).toBe(expected);
});
