/*
 * Pins the words that taskState gives for a status, and when it tells a step. Each call gets a
 * fixed now, and the owner's time zone is set where a clock time is shown, so the results depend
 * neither on the day nor on the machine.
 */
import { afterEach, expect, test } from 'vitest';
import { setOwnerTimeZone } from '../../kit/words/times.ts';
import { type TaskFields, taskState } from './task-state.ts';

const NOW = Date.parse('2026-10-05T12:00:00Z');
/**
 * A project that began so many seconds before NOW: since(95) starts at 11:58:25 UTC.
 */
const since = (seconds: number) => ({
  status: 'running',
  startedAt: new Date(NOW - seconds * 1000).toISOString(),
});

// The zone outlives a test, so it is reset lest Lisbon reach the next one.
afterEach(() => setOwnerTimeZone());

test.each<[TaskFields, label: string]>([
  [since(29), 'Working on it'],
  [since(30), 'Working on it · 30 s'],
  [since(95), 'Working on it · 2 min'],
  [since(6000), 'Working on it · 1 h 40 min'],
  [since(7200), 'Working on it · 2 h'],
  [{ status: 'running', startedAt: 'soon' }, 'Working on it'],
  [{ status: 'waiting', waitingOn: 'you' }, 'Waiting for you'],
  [{ status: 'waiting', waitingOn: 'timer', until: '2026-10-05T14:05:00Z' }, 'Checking back at 15:05'],
  [{ status: 'waiting', waitingOn: 'timer', until: 'later' }, 'Checking back later'],
  [{ status: 'waiting', waitingOn: 'helper' }, 'Waiting for a helper'],
  [{ status: 'failed' }, "Couldn't finish"],
  [{}, 'Up next'],
])('%j reads “%s”', (task, label) => {
  // On this date Lisbon is an hour ahead of UTC, which is why 14:05Z reads as 15:05.
  setOwnerTimeZone('Europe/Lisbon');
  expect(taskState(task, NOW).label).toBe(label);
});

test('only a running project tells its step', () => {
  expect(taskState({ ...since(1), now: ' Read a page ' }, NOW).doing).toBe('Read a page');
  expect(taskState({ status: 'completed', now: 'Read a page' }, NOW).doing).toBeNull();
});

test('a project that sleeps until another day tells which', () => {
  setOwnerTimeZone('Europe/Lisbon');
  // There it is past midnight, though not yet in Greenwich.
  const task = { status: 'waiting', waitingOn: 'timer', until: '2026-10-05T23:30:00Z' };
  expect(taskState(task, NOW).label).toMatch(/^Checking back tomorrow at /);
});
