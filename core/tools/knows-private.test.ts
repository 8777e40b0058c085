import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { beginOpen, knowsPrivate, noteAnswers } from './knows-private.ts';

test.each([
  ['Where is my parcel JD014600006281?', 'https://parcels.example/?n=JD014600006281', true],
  ['Is this fair? https://docs.example/d/8Kx2mQ7vLp4Zt9', 'https://docs.example/d/8Kx2mQ7vLp4Zt9', true],
  ['Is the ISBN 978-0-552-15297-6 still sold?', 'https://books.example/978-0-552-15297-6', false],
  ['Where do parcels go?', 'https://parcels.example/?n=JD014600006281', false],
])('after “%s” a project that reads %s knows private things: %s', (goal, address, knows) => {
  const { store, addTask } = testRuntime();
  const task = addTask();
  beginOpen(store, task, goal);
  const content = `<page>\n${address}\n\nFor Sam Rivers\n</page>`;
  noteAnswers(store, task, [{ callId: 'call_1', name: 'read_page', content, isError: false }]);
  expect(knowsPrivate(store, { task })).toBe(knows);
});

test('a project that has read a skill, which may be a folder of its owner’s, knows private things', () => {
  const { store, addTask } = testRuntime();
  const task = addTask();
  beginOpen(store, task, 'Find a soup');
  noteAnswers(store, task, [{ callId: 'call_1', name: 'use_skill', content: 'Invoices', isError: false }]);
  expect(knowsPrivate(store, { task })).toBe(true);
});
