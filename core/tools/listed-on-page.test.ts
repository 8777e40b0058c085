/*
 * Follows one project from a recipe it read to the items it puts on a shopping list, and checks
 * when the owner must be asked. The steps build on each other in one store: first the page and a
 * call, then the approval of that call, then more items.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import type { Approval, JsonObject } from '../foundation/vocabulary/records.ts';
import { LISTED, whyListedMatters } from './listed-on-page.ts';

const PAGE = 'https://food.example/soup\n\n1 pumpkin, 2 onions, ginger. Call Eve at 912555733.';
const ASKED = { summary: '', details: '', problem: null, app: 'Todo' };
const NOTE = 'Diary: I leave Tom in January.';

test('after a yes to one ingredient, only the rest of that recipe goes onto the same list', () => {
  const { addTask, store, vorl } = testRuntime();
  const task = addTask({ ownerRequest: 'Put everything for pumpkin soup on the shopping list' });
  // The name goes in twice, as the tool's input and as what the description says of it, so both
  // agree in each case.
  const add = (name: string, more: JsonObject = {}) =>
    whyListedMatters(
      store,
      { vorl, task, ownerMessage: null },
      { list: 'Groceries', name, ...more },
      {
        tool: testTool({ name: 'todo__add_item' }).tool,
        description: { ...ASKED, effect: 'modify', owners: { isNew: true, says: name } },
      },
    );
  const session = {
    id: 's',
    vorlId: vorl.id,
    kind: 'task' as const,
    taskId: task.id,
    system: '',
    tools: [],
    epoch: 0,
    createdAt: '',
    seenTo: null,
  };
  store.insertSession(session);
  const answer = (name: string, content: string) => ({ callId: '', name, content, isError: false });
  const toolCalls = [{ id: 'c1', name: 'todo__add_item', input: { list: 'Groceries', name: '1 pumpkin' } }];
  store.appendTranscript(
    session.id,
    0,
    [
      { role: 'tool_results', results: [answer('read_page', PAGE), answer('notes__get', NOTE)] },
      { role: 'assistant', text: '', toolCalls },
    ],
    '',
  );
  // The pumpkin call already stands in the transcript, but without an approval it doesn't spare
  // the onions the question.
  expect(add('2 onions')).toBe(LISTED);

  // The card holds neither list nor item. Only its callId, c1, leads back to the call with
  // "Groceries" and "1 pumpkin".
  const card = {
    id: 'apr',
    vorlId: vorl.id,
    taskId: task.id,
    callId: 'c1',
    tool: 'todo__add_item',
    app: 'Todo',
  };
  const texts = { summary: '', details: '', reason: LISTED, createdAt: '', decidedAt: '', note: null };
  const yes = { kind: 'ask', source: 'read', status: 'approved', effect: 'modify' };
  store.insertApproval({ ...card, ...texts, ...yes } as Approval);
  expect([add('2 onions'), add('Ginger')]).toEqual([null, null]);
  // The yes covers neither another list nor an added field, even one that just repeats the
  // ingredient.
  expect([add('Ginger', { list: 'Choir' }), add('Ginger', { note: 'ginger' })]).toEqual([LISTED, LISTED]);
  // Undefined, unlike null, is for what isn't listed on the page: words from the diary, a name
  // joined to a phone number, and an item found nowhere.
  expect([add('I leave Tom'), add('Eve 912555733'), add('Salmon')]).toEqual([
    undefined,
    undefined,
    undefined,
  ]);
});
