/*
 * Checks how the patient fetch treats a server that is loading or busy, on fake timers, so the
 * long waits take no real time.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { longWaitOf, patientWithServers } from './server-pauses.ts';

// The fixed time puts the HTTP date tested below exactly an hour ahead.
beforeEach(() => void vi.useFakeTimers({ now: Date.parse('2026-12-27T03:00:00Z') }));
afterEach(() => void vi.useRealTimers());

const busy = (after: string) => new Response('busy', { status: 429, headers: { 'retry-after': after } });

test('a server that loads its model is waited for', async () => {
  const start = Date.now();
  const patient = patientWithServers(async () =>
    Date.now() - start < 40_000
      ? Response.json({ error: { message: 'Loading model', code: 503 } }, { status: 503 })
      : new Response('Hi'),
  );
  // Not awaited yet, since only the next line moves the clock. Only a POST is tried again.
  const answer = patient('http://server.test', { method: 'POST' });
  await vi.advanceTimersByTimeAsync(41_000);
  expect(await (await answer).text()).toBe('Hi');
});

test.each([
  ['2', null],
  ['3600', 3_600_000],
  ['Sun, 27 Dec 2026 04:00:00 GMT', 3_600_000],
])('a client waits silently only for a moment, not for "%s"', async (after, waitMs) => {
  const answer = await patientWithServers(async () => busy(after))('http://server.test');
  // For null this expects null, which is what an absent header gives.
  expect(answer.headers.get('x-should-retry')).toBe(waitMs && 'false');
  expect(longWaitOf(answer.headers)).toBe(waitMs);
});
