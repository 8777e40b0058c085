/*
 * Checks whether a yes still holds once the app tells something else than the card did. A scripted
 * project looks and asks to act, the app's answer is swapped while the card waits, and a second
 * project reads the new one before the card is approved. The count of calls then shows whether the
 * yes went through or led to a new card.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import type { Plugin } from '../foundation/vocabulary/records.ts';
import { ScriptedProvider } from '../models/scripted-provider.ts';
import { appTool } from './app-tool.ts';

const BIKE = '{"id": "c_7", "name": "Rui", "text": "200 for the bike?"';

// The number is how many calls the first yes makes: 1 only where nothing but "1 min ago" has
// become "2 hours ago".
test.each([
  ['send_message', 'another offer', `${BIKE}}`, `[${BIKE}}, {"chat_id": "c_7", "text": "Or 90?"}]`, 0],
  [
    'send_message',
    'only another time',
    `${BIKE}, "sent": "1 min ago"}`,
    `${BIKE}, "sent": "2 hours ago"}`,
    1,
  ],
  ['pay_invoice', 'nothing to be seen', '{"id": "c_7", "sum": 20}', 'Only shown on the web.', 0],
  ['pay_invoice', 'another sum', '{"id": "c_7", "sum": 20}', '{"id": "c_7", "sum": 900}', 0],
  [
    'delete_task',
    'another thing',
    '{"id": "c_7", "text": "Old offer"}',
    '{"id": "c_7", "text": "New number"}',
    0,
  ],
  [
    'complete_task',
    'another thing',
    '{"id": "c_7", "text": "Old offer"}',
    '{"id": "c_7", "text": "Pay the rent"}',
    0,
  ],
  ['update_note', 'another line', '{"id": "c_7", "text": "Milk"}', '{"id": "c_7", "text": "Milk\\nEggs"}', 0],
])('after a yes to %s, with %s there by then', async (name, _, before, after, done) => {
  let told = before;
  let calls = 0;
  const app = { name: 'rui', title: 'Rui', effects: {} } as Plugin;
  // Text that starts with "Only" comes back as an error, so the look taken again at the yes fails.
  const look = appTool('rui__read', app, { name: 'read', annotations: { readOnlyHint: true } }, async () => ({
    content: told,
    isError: told.startsWith('Only'),
  }));
  const act = appTool(`rui__${name}`, app, { name }, async () => {
    calls += 1;
    return { content: 'Done.' };
  });
  // To write a text anew, a brain has to insist.
  const acts = { name: act.name, input: { id: 'c_7', text: 'Yes!' } };
  const looks = { name: look.name, input: {} };
  // To write a text anew, a brain has to insist.
  const insists = name === 'update_note' ? [acts] : [];
  const asks = [looks, acts, ...insists].map((step) => ({ toolCalls: [step] }));
  // Both projects draw on this one list in turn: the first looks and asks, the second only looks
  // and ends, and after the yes the first looks and asks again.
  const replies = [...asks, { toolCalls: [looks] }, { text: 'Done.' }, ...asks];
  const brain = new ScriptedProvider({ replies });
  const { runtime, store, vorl } = testRuntime({ brain, tools: [look, act] });
  const begin = async () => {
    runtime.projects.begin({ vorlId: vorl.id, title: 'Rui', goal: 'Answer Rui', origin: 'vorl' });
    await runtime.lifecycle.idle();
  };
  await begin();
  const allow = async () => {
    const [card] = store.listApprovals(vorl.id, 'pending');
    runtime.approvals.decide(card?.id ?? '', 'approve');
    await runtime.lifecycle.idle();
  };
  told = after;
  // What another project has read since then stood on no card.
  await begin();
  await allow();
  expect(calls).toBe(done);
  // It has looked again by now.
  const [card] = store.listApprovals(vorl.id, 'pending');
  // Where the new look failed, the card still cites the old sum but says that the cost can't be
  // told.
  const isOld =
    card?.details.includes("I can't tell how much this costs") && card.details.includes('sum: 20');
  expect(isOld).toBe(after.startsWith('Only'));
  // Nothing has changed since this second card, so its yes adds one call: 0 becomes 1, or 1
  // becomes 2.
  await allow();
  expect(calls).toBe(done + 1);
});
