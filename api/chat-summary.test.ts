/*
 * Checks the summary of a chat for the list: which line stands for its last message, and how many
 * questions wait for the owner. Messages and questions go through the runtime, as in real use.
 */
import { expect, test } from 'vitest';
import type { MessageKind } from '../core/foundation/vocabulary/message-kinds.ts';
import type { JsonObject } from '../core/foundation/vocabulary/records.ts';
import { pendingCall } from '../core/tools/call-records.ts';
import { testRuntime } from '../tests/fixtures/test-runtime.ts';
import { chatSummary } from './chat-summary.ts';

const file = (name: string) => ({ path: `/home/sam/${name}` });

// Of 200 letters 159 stay, and the ellipsis makes 160. Blank text gives way to what is attached;
// three files show the first name and 3 − 1 = 2 more. An empty notice, or one with `noteTo`, is
// passed over for the message before it.
test.each<[string, MessageKind, string, JsonObject]>([
  ['Hello', 'text', 'Hello', {}],
  [`${'x'.repeat(159)}…`, 'text', 'x'.repeat(200), {}],
  ['Photo', 'text', ' ', { attachments: [{ id: 'att_12345678', type: 'image/png' }] }],
  ['Files: a.txt and 2 more', 'file', 'Here they are', { files: ['a.txt', 'b.txt', 'c.txt'].map(file) }],
  ['Document: Flats', 'result', 'Done!', { document: { id: 'doc_1', title: 'Flats' } }],
  ['said before', 'notice', '', {}],
  ['said before', 'notice', '912 345 678: from help.example.', { noteTo: 'msg_1' }],
])('the list shows "%s" for a %s', (line, kind, text, data) => {
  const { runtime, vorl, clock } = testRuntime();
  runtime.writing.postMessage({ vorlId: vorl.id, text: 'said before' });
  // Gives the second message a later time than the first.
  clock.advance(1);
  runtime.writing.postMessage({ vorlId: vorl.id, kind, text, data });
  expect(chatSummary(runtime, vorl).last?.text).toBe(line);
});

test('a chat counts the questions of its projects until they are answered', () => {
  const { runtime, vorl, addTask, store } = testRuntime();
  const task = addTask();
  const question = runtime.waitingCalls.askQuestion(task, 'call_1', 'Which city?', []);
  const call = {
    ...pendingCall({ id: 'call_1', name: 'ask_owner', input: {} }),
    wait: 'answer' as const,
    questionId: question.id,
  };
  // Sets the project waiting by hand, with `questionId` tying the call to its question.
  store.updateTask({ ...task, status: 'waiting', waiting: { calls: [call] } });
  expect(chatSummary(runtime, vorl).needsYou).toBe(1);
  runtime.waitingCalls.answerQuestion(question.id, 'Lisbon', vorl.id);
  expect(chatSummary(runtime, vorl).needsYou).toBe(0);
});
