/*
 * Pins how group members get labels, how a text's mentions and opening words resolve to member
 * ids, and how stored turn states are filtered. The title, mention and spoken-to cases build their
 * labels with the real `groupLabels`, so a change to labelling can fail them too.
 */
import { expect, test } from 'vitest';
import {
  groupLabels,
  groupTitle,
  mentionSpans,
  mentionsIn,
  nameList,
  readers,
  spokenTo,
  turnsOf,
} from './group-names.ts';

/**
 * Ids count up from v1 in argument order, which the expected id lists rely on.
 */
const labelsOf = (...names: string[]) => groupLabels(names.map((name, at) => ({ id: `v${at + 1}`, name })));

test.each([
  [
    ['Pip', '  Luna   Moon '],
    ['Pip', 'Luna'],
  ],
  [
    ['Luna Moon', 'luna Sky', 'Pip'],
    ['Luna Moon', 'luna Sky', 'Pip'],
  ],
  [
    ['Pip', 'pip', ''],
    ['Pip', 'pip (2)', 'Vorl'],
  ],
])('members named %j are labelled %j', (names, labels) => {
  expect(labelsOf(...names).map(({ label }) => label)).toEqual(labels);
});

// Up to three labels are written out. With five, the first three stay and the rest become a count,
// 5 - 3 = 2.
test.each([
  ['  Book   club ', ['A'], 'Book club'],
  ['', [], 'Group'],
  ['', ['A'], 'A'],
  ['', ['A', 'B'], 'A & B'],
  ['', ['A', 'B', 'C'], 'A, B & C'],
  ['', ['A', 'B', 'C', 'D', 'E'], 'A, B, C & 2 more'],
])('a group named "%s" of %j is titled %s', (name, names, title) => {
  expect(groupTitle(name, labelsOf(...names))).toBe(title);
});

test('mentions name vorls, or everyone, where they stand in the text', () => {
  const labels = labelsOf('Luna Moon', 'Luna Sky', 'İpek', 'C++');
  // "İ" grows to two code units in lower case, so folding must leave it alone or every later
  // offset would shift.
  const text = 'İ @luna moon! and @LUNA, @İpek @c++ @team';
  const spans = mentionSpans(text, labels);
  expect(spans.map(({ start, end }) => text.slice(start, end))).toEqual([
    '@luna moon',
    '@LUNA',
    '@İpek',
    '@c++',
    '@team',
  ]);
  expect(spans.map(({ ids }) => ids)).toEqual([['v1'], ['v1', 'v2'], ['v3'], ['v4'], []]);
  expect(mentionsIn(text, labels)).toEqual({ ids: ['v1', 'v2', 'v3', 'v4'], everyone: true });
});

test.each(['me@team.test', 'a.@luna', '@lunatic', '@allen', 'luna'])('%s mentions nobody', (text) => {
  expect(mentionsIn(text, labelsOf('Luna'))).toEqual({ ids: [], everyone: false });
});

test('a member called Team is meant by @team', () => {
  expect(mentionsIn('@team', labelsOf('Team'))).toEqual({ ids: ['v1'], everyone: false });
});

// Mentioned ids come before the one opened by name, hence v2 ahead of v1.
test.each([
  ['Pip, look', ['v1']],
  [' pip — look, @luna', ['v2', 'v1']],
  ['Pip look', []],
  [', look', []],
])('"%s" speaks to %j', (text, ids) => {
  expect(spokenTo(text, labelsOf('Pip', 'Luna'))).toEqual(ids);
});

test('names are listed for a sentence', () => {
  expect([[], ['A'], ['A', 'B'], ['A', 'B', 'C']].map(nameList)).toEqual(['', 'A', 'A and B', 'A, B and C']);
});

test('turn states are read from a message, and nothing else is', () => {
  const data = { turns: { a: 'queued', b: 'done', c: 'asleep', d: 'passed' } };
  expect(turnsOf(data)).toEqual({ a: 'queued', b: 'done', d: 'passed' });
  expect(readers(data)).toEqual(['b', 'd']);
  // If an array passed as a record, its "done" would come back under key 0.
  expect(turnsOf({ turns: ['done'] })).toEqual({});
});
