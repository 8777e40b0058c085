/*
 * Checks the hand-driven clock, the clean-up of sleep, and the edges of isRecent.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { isRecent, ManualClock, sleep } from './clock.ts';

afterEach(() => vi.useRealTimers());

test('a manual clock moves only by hand', () => {
  const clock = new ManualClock();
  clock.advance(60_000);
  expect(clock.now().toISOString()).toBe('2026-09-29T09:01:00.000Z');
  clock.set('2027-01-01T00:00:00.000Z');
  expect(clock.now().getUTCFullYear()).toBe(2027);
});

test('sleep ends when its signal fires, and leaves no listener behind', async () => {
  // Fake timers must be in place before sleep is called, so that its timeout is one that the test
  // can advance and count.
  vi.useFakeTimers();
  const controller = new AbortController();
  const forgotten = vi.spyOn(controller.signal, 'removeEventListener');
  const whole = sleep(1000, controller.signal);
  vi.advanceTimersByTime(1000);
  await whole;
  expect(forgotten).toHaveBeenCalled();

  // The first sleep is cut short while it waits; the next one starts with a signal that has
  // already fired and must set no timer.
  const cut = sleep(1000, controller.signal);
  controller.abort();
  await cut;
  await sleep(1000, controller.signal);
  expect(vi.getTimerCount()).toBe(0);
});

// The span is exclusive: 59,999 ms is recent, 60,000 is not.
test.each([
  ['a moment ago', '2026-09-29T08:59:00.001Z', true],
  ['a whole span ago', '2026-09-29T08:59:00.000Z', false],
  ['tomorrow, by a clock that was set back', '2026-09-30T09:00:00.000Z', false],
  ['never', null, false],
  ['before all time', Number.NEGATIVE_INFINITY, false],
])('whether something done %s is recent', (_, moment, recent) => {
  expect(isRecent(60_000, moment, new ManualClock().now())).toBe(recent);
});
