/*
 * Checks that ids from `newId` sort as text in the order they were made.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { newId } from './identifiers.ts';

afterEach(() => vi.useRealTimers());

test('ids sort by creation, within a millisecond and when the clock steps back', () => {
  // A minute ahead of the real clock, so the first id opens a new millisecond and its counter is
  // 0000.
  vi.useFakeTimers({ now: Date.now() + 60_000 });
  const ids = [newId('msg'), newId('msg')];
  vi.setSystemTime(Date.now() - 5000);
  ids.push(newId('msg'));
  // 5,000 ms back and 5,001 forward end one past the first millisecond.
  vi.setSystemTime(Date.now() + 5001);
  ids.push(newId('msg'));

  expect([...ids].sort()).toEqual(ids);
  expect(ids[0]).toMatch(/^msg_[0-9a-z]{9}0000[0-9a-f]{8}$/);
});
