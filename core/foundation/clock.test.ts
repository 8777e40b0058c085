import { afterEach, expect, test, vi } from 'vitest';
import { ManualClock, sleep } from './clock.ts';

afterEach(() => vi.useRealTimers());

test('a manual clock moves only by hand', () => {
  const clock = new ManualClock();
  clock.advance(60_000);
  expect(clock.now().toISOString()).toBe('2026-09-29T09:01:00.000Z');
  clock.set('2027-01-01T00:00:00.000Z');
  expect(clock.now().getUTCFullYear()).toBe(2027);
});

test('sleep ends when its signal fires, and leaves no listener behind', async () => {
  vi.useFakeTimers();
  const controller = new AbortController();
  const forgotten = vi.spyOn(controller.signal, 'removeEventListener');
  const whole = sleep(1000, controller.signal);
  vi.advanceTimersByTime(1000);
  await whole;
  expect(forgotten).toHaveBeenCalled();

  const cut = sleep(1000, controller.signal);
  controller.abort();
  await cut;
  await sleep(1000, controller.signal);
  expect(vi.getTimerCount()).toBe(0);
});
