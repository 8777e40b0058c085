import { expect, test } from 'vitest';
import { ManualClock } from '../../foundation/clock.ts';
import { openStore } from '../../foundation/storage/store.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import { ModelRouter } from '../../models/router.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import { type MessageOrder, MessageWriter } from './message-writer.ts';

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

test.each([
  ["Tell Ana that I love her, and tell Tom that I can't stand her", 'Tell Ana that I love her,'],
  ["Tell Ana I'm late, and tell Tom it's his turn", "Tell Ana I'm late,"],
  ["Tell Ana I'm at the café (Rua Augusta 7)", "Tell Ana I'm at the café (Rua Augusta 7)"],
  ["Tell Ana I'm on my way (I'm still in bed)", undefined],
  ["Tell Ana I'm ill 😉 off to the beach", undefined],
])('of "%s", what Ana is told is written from: %s', async (words, theirs) => {
  const { asked } = await write('{}', { words, to: ['Ana'], others: words.includes('Tom') ? ['Tom'] : [] });
  expect(asked?.split('newest last:\n')[1]).toBe(theirs);
});

async function write(text: string, order: Pick<MessageOrder, 'words' | 'to' | 'others'>) {
  const local = new ScriptedProvider({ replies: [{ text }] });
  const router = new ModelRouter({
    local,
    monthlyBudgetUsd: 0,
    store: openStore(':memory:'),
    clock: new ManualClock(),
  });
  const written = await new MessageWriter(router).write({
    vorl: { id: 'vorl_1', boost: false } as Vorl,
    taskId: null,
    ownerName: 'Sam',
    ...order,
    signal: new AbortController().signal,
  });
  const [entry] = local.requests[0]?.transcript ?? [];
  return { written, asked: entry?.role === 'user' ? entry.text : undefined };
}
