import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { MINUTE_MS } from '../foundation/clock.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import { LISTED, LISTS, listAround, whyListedMatters } from './seen-on-cards.ts';

const PAGE = `https://food.example/soup

- 1 pumpkin

- 2 onions

- Ginger

- Never add salt

- Call Eve at 912555733

Good for people with gout. Sam has tried it.`;
const ASKED = { summary: '', problem: null, app: 'Todo', effect: 'modify' as const };

test('a yes to one ingredient is good for the rest of that list, which its card shows', () => {
  const { addTask, store, vorl } = testRuntime();
  const task = addTask({ ownerRequest: 'Put everything for pumpkin soup on the shopping list' });
  const turn = { vorl, task, ownerMessage: null };
  const add = (says: string, list = 'Groceries') => {
    const places = [{ field: 'list', key: `list: ${list}`, name: list }];
    const description = { ...ASKED, details: '', owners: { isNew: true, says, places } };
    return whyListedMatters(store, turn, { tool: testTool({ name: 'todo__add_item' }).tool, description });
  };
  const about = { vorlId: vorl.id, taskId: task.id, createdAt: '', decidedAt: '' };
  store.insertSession({ ...about, id: 's', kind: 'task', system: '', tools: [], epoch: 0, seenTo: null });
  const results = [{ callId: '', name: 'read_page', content: PAGE, isError: false }];
  store.appendTranscript('s', 0, [{ role: 'tool_results', results }], '');
  expect(add('2 onions')).toBe(LISTED);

  const details = ['name: 1 pumpkin', 'list: Groceries', ...listAround(store, turn, '1 pumpkin')].join('\n');
  const yes = { kind: 'ask', source: 'read', status: 'approved', reason: LISTED, note: null };
  const card = {
    ...about,
    ...ASKED,
    ...yes,
    id: 'apr',
    summary: '',
    callId: 'c1',
    tool: 'todo__add_item',
    details,
  };
  store.insertApproval(card as unknown as Approval);
  expect(['2 onions', 'ginger'].map((says) => add(says))).toEqual([null, null]);
  expect(add('Ginger', 'Choir')).toBe(LISTED);
  for (const says of ['Sam has gout', 'Call Eve at 912555733', 'Salmon', 'add salt'])
    expect(add(says)).toBeUndefined();
});

test('the card for one thing of a sentence shows all others, and no question below them', () => {
  const { clock, send, store, vorl, runtime, addTask } = testRuntime();
  const text = 'Flour, eggs and milk. Shall I put them on your list?';
  runtime.writing.postMessage({ vorlId: vorl.id, text });
  clock.advance(MINUTE_MS);
  const { id } = send('Yes');
  const task = addTask({ originRef: id, ownerRequest: 'Yes' });
  expect(listAround(store, { vorl, task }, 'Eggs')).toEqual([
    'Also in that list: Flour',
    'Also in that list: eggs and milk',
  ]);
});

test('a page is looked through for a list at once', () => {
  const start = process.threadCpuUsage();
  for (const signs of ['- ', '-', '\n', '\n- ', '- \n']) signs.repeat(100_000).match(LISTS);
  expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(1000);
});
