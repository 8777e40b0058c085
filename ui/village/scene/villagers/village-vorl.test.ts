/*
 * Checks what a vorl shows: how its bubble wraps and cuts text, what its sign says, and how long
 * it stays out. The last two tests fold bare events into an empty activity, so they cover
 * `foldActivity` along with `workSummary` and `isOut`.
 */
import { expect, test } from 'vitest';
import type { EventView } from '../../../../api/views.ts';
import type { Task } from '../../../../core/foundation/vocabulary/records.ts';
import { bubbleLines } from './village-vorl.ts';
import type { Activity } from './vorl-activity.ts';
import { EMPTY_ACTIVITY, foldActivity, isOut, workSummary } from './vorl-activity.ts';

// A word of 30 letters can't be broken and is cut to 17 and the ellipsis. A fourth line is
// dropped, and the third shows it.
test.each([
  ['  \n ', []],
  [
    "Sorry. Let's put that energy somewhere useful.",
    ["Sorry. Let's put", 'that energy', 'somewhere useful.'],
  ],
  ['a'.repeat(30), [`${'a'.repeat(17)}…`]],
  ['one\ntwo\r\nthree\nfour', ['one', 'two', 'three…']],
])('a bubble says %j as %j', (text, lines) => {
  expect(bubbleLines(text)).toEqual(lines);
});

const task = (title: string, status: Task['status'], origin = 'owner') =>
  ({ id: title, title, status, origin, createdAt: '2026-01-01', startedAt: null }) as Task;
/**
 * Every event happens at time 0, so the `now` given to `isOut` is also the time since the last
 * chat.
 */
const after = (...events: object[]) =>
  events.reduce<Activity>((activity, event) => foldActivity(activity, event as EventView, 0), EMPTY_ACTIVITY);
const updated = (task: Task) => ({ type: 'task.updated', task });

test('the sign tells of the running project and its tool, never of research in the background', () => {
  const begun = [
    updated(task('Bikes', 'queued')),
    updated(task('Trip', 'running')),
    updated(task('News', 'running', 'proactive')),
  ];
  const searching = { type: 'vorl.typing', taskId: 'Trip', tool: 'search_web' };
  expect(workSummary(after(...begun, searching))).toEqual({
    title: 'Trip',
    detail: 'Searching the web… · 1 more after this',
  });
  // Completing Trip clears its tool, so Bikes doesn't inherit the search.
  const next = [updated(task('Trip', 'completed')), updated(task('Bikes', 'running'))];
  expect(workSummary(after(...begun, searching, ...next))).toEqual({
    title: 'Bikes',
    detail: 'Working on it',
  });
});

test('a vorl stays out while it thinks, and for twenty minutes after its reply', () => {
  const said = (role: string) => ({ type: 'message.created', message: { role, taskId: null } });
  // An hour is past the window, so only `thinking` keeps it out.
  expect(isOut(after(said('owner')), 60 * 60_000)).toBe(true);
  const replied = after(said('owner'), said('vorl'));
  expect([isOut(replied, 19 * 60_000), isOut(replied, 21 * 60_000)]).toEqual([true, false]);
});
