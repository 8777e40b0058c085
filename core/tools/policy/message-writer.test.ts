/*
 * Checks which answers of a model MessageWriter lets through as a message, and which end in null
 * so that the owner sees a text first. The write helper scripts a single reply and runs the real
 * writer and router on it, so reading the JSON and comparing it with the owner's words are both
 * covered.
 */
import { expect, test } from 'vitest';
import { ManualClock } from '../../foundation/clock.ts';
import { openStore } from '../../foundation/storage/store.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import { ModelRouter } from '../../models/router.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import { type MessageOrder, MessageWriter } from './message-writer.ts';

// A capital in "Send" and an extra "why" do no harm. The "unclear" row has a usable text, so its
// decision alone stops it; 10:30 and Friday fail because the owner named neither, and the contract
// because no word of theirs is left.
test.each([
  ['{"decision": "send", "subject": "", "message": "Running late!"}', 'Running late!'],
  ['Sure! {"decision": "Send", "message": "Running late!", "subject": "Late", "why": ""}', 'Running late!'],
  ['{"decision": "send", "subject": "Late", "message": " "}', undefined],
  ['{"decision": "unclear", "subject": "", "message": "Running late!"}', undefined],
  ['{"decision": "wait", "subject": "", "message": ""}', undefined],
  ['Running late!', undefined],
  ['{"decision": "send", "subject": "", "message": "Late for the meeting at 10:30"}', undefined],
  ['{"decision": "send", "subject": "", "message": "Late, see you on Friday"}', undefined],
  ['{"decision": "send", "subject": "", "message": "I am late, [name]"}', undefined],
  ['{"decision": "send", "subject": "", "message": "Can you show me the contract?"}', undefined],
])('a brain that answers %s lets go: %s', async (text, message) => {
  const { written } = await write(text, { words: "Tell Ana I'm late", to: ['Ana'] });
  expect(written?.message).toBe(message);
});

// The first message has the right figures, 5 and 10, but in the wrong order; the second drops the
// "can't".
test.each([
  ['Tell Ana to give Leo 5 ml and Mia 10 ml', 'Give Leo 10 ml and Mia 5 ml.'],
  ["Tell Ana that Leo can't have nuts", 'Leo can have nuts.'],
])('for “%s” nobody gets “%s” unseen', async (words, message) => {
  const answer = JSON.stringify({ decision: 'send', subject: '', message });
  expect((await write(answer, { words, to: ['Ana'] })).written).toBeNull();
});

async function write(text: string, order: Pick<MessageOrder, 'words' | 'to'>) {
  const local = new ScriptedProvider({ replies: [{ text }] });
  const router = new ModelRouter({
    local,
    monthlyBudgetUsd: 0,
    store: openStore(':memory:'),
    clock: new ManualClock(),
  });
  // The writer turns any error into null, so the rows that expect a text also show that this setup
  // works.
  const written = await new MessageWriter(router).write({
    vorl: { id: 'vorl_1', boost: false } as Vorl,
    taskId: null,
    ownerName: 'Sam',
    isChat: false,
    ...order,
    signal: new AbortController().signal,
  });
  const [entry] = local.requests[0]?.transcript ?? [];
  return { written, asked: entry?.role === 'user' ? entry.text : undefined };
}
