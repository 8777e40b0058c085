/*
 * Walks `deliveryPhase` through its phases by adding each returned `change` to the time of the
 * next call, so the test needs neither timers nor the real clock.
 */
import { expect, test } from 'vitest';
import { deliveryPhase } from './delivery.ts';

const createdAt = '2026-09-29T09:00:00.000Z';
const sent = Date.parse(createdAt);

test('a message is delivered, read and answered in a person’s time', () => {
  const delivered = deliveryPhase({ createdAt }, sent);
  // Asked exactly when the first wait runs out: elapsed then equals the delivery delay, and the
  // strict `<` already gives the next phase. One millisecond less would still be delivered.
  const read = deliveryPhase({ createdAt }, sent + (delivered.change ?? 0));
  const typing = deliveryPhase({ createdAt }, sent + (delivered.change ?? 0) + (read.change ?? 0));
  expect([delivered.phase, read.phase, typing.phase]).toEqual(['delivered', 'read', 'typing']);
  expect(delivered.change).toBeGreaterThanOrEqual(5000);
  expect(delivered.change).toBeLessThanOrEqual(9000);
  expect(read.change).toBeGreaterThanOrEqual(3000);
  expect(read.change).toBeLessThanOrEqual(5000);
  expect(typing.change).toBeNull();
});

test('nobody waits on a call, nor for a message without a time', () => {
  expect(deliveryPhase({ createdAt, channel: 'call:c1' }, sent).phase).toBe('typing');
  expect(deliveryPhase({ createdAt: 'soon' }, sent).phase).toBe('typing');
  expect(deliveryPhase(null, sent).phase).toBe('none');
});
