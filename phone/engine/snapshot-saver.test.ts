/*
 * Runs the saver on a fake clock and counts its saves.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { SnapshotSaver } from './snapshot-saver.ts';

afterEach(() => vi.useRealTimers());

test('a steady stream of changes does not put the copy off, and one that failed is made up for', async () => {
  vi.useFakeTimers();
  const save = vi.fn(async () => {}).mockRejectedValueOnce(new Error('no room'));
  const saver = new SnapshotSaver(save, 3000);
  // Changes come at 0, 1000 and 2000 ms, and the save at 3000; restarting the delay each time
  // would put it at 5000.
  for (let second = 0; second < 3; second++) {
    saver.changed();
    await vi.advanceTimersByTimeAsync(1000);
  }
  expect(save).toHaveBeenCalledTimes(1);
  // This one repeats the failed save; the next finds nothing to do.
  await saver.flush();
  await saver.flush();
  expect(save).toHaveBeenCalledTimes(2);
});
