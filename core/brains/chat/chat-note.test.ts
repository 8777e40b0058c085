/*
 * Checks what a vorl is told before a chat turn: earlier messages, open questions, the call,
 * memories, folders and writing style. The session is the record of what has been told already, so
 * many tests make a note, append it to the session and ask again. A fresh runtime and session
 * before each test keep one test's notes out of the next.
 */
import { beforeEach, expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { FolderGrant, Message } from '../../foundation/vocabulary/records.ts';
import { pendingCall } from '../../tools/call-records.ts';
import { Session } from '../sessions/session.ts';
import { type ChatTurn, foldersOnce, memoryNote, styleOnce, turnNote } from './chat-note.ts';

let runtime: TestRuntime;
let session: Session;

beforeEach(() => {
  runtime = testRuntime();
  const { context, vorl } = runtime;
  session = Session.create(context, {
    system: '',
    tools: [],
    vorlId: vorl.id,
    taskId: null,
    kind: 'conversation',
  });
});

function says(text: string, role: Message['role'] = 'owner', channel = 'web'): Message {
  // Moves the clock on by a minute, so no two messages share a time.
  runtime.clock.advance(60_000);
  return runtime.context.writing.postMessage({ vorlId: runtime.vorl.id, text, role, channel });
}

/**
 * Defaults to a web turn with no messages and no style, so a test names only what it is about. It
 * doesn't append the note; a test that wants it to count as told calls note() itself.
 */
const noteFor = (turn: Partial<ChatTurn>) =>
  turnNote(runtime.context, session, runtime.vorl, { messages: [], channel: 'web', style: null, ...turn });

const note = (text: string) => session.append({ role: 'note', text });

test('older messages on the same subject come back, unless they are still in view', () => {
  says('The plumber is called Rui Matos, he comes on Tuesday');
  says('Noted, the plumber Rui comes on Tuesday.', 'vorl', 'call:call_1');
  const inView = says('The plumber wants to be paid in cash');
  // Only this message goes into the session. The two before it are just in the store, so they may
  // come back, while this one would be a repeat.
  session.append({ role: 'user', text: inView.text });

  const text = noteFor({ messages: [says('what was the plumber called?')] });
  expect(text).toContain(
    'From earlier in your chats (no longer in view; use it as your own memory):\n' +
      '- Sep 29 · Sam: The plumber is called Rui Matos, he comes on Tuesday\n' +
      '- Sep 29, on a call · you: Noted, the plumber Rui comes on Tuesday.',
  );
  expect(text).not.toContain('in cash');
});

test('a long old message is shown around the word that matters', () => {
  // The zebra comes after 500 characters of filler and is followed by 360 more, so a cut from the
  // start alone would lose it.
  says(
    `${'Something else entirely. '.repeat(20)}The zebra is in the garden. ${'And more of that. '.repeat(20)}`,
  );
  const text = noteFor({ messages: [says('where is the zebra?')] });
  // An ellipsis on both sides shows that the excerpt was cut at both ends; the m flag lets $ match
  // at the end of that line.
  expect(text).toMatch(/- Sep 29 · Sam: ….*The zebra is in the garden\..*…$/m);
});

test('the note tells where the vorl thinks and what is under way', () => {
  const text = noteFor({});
  // The first line is left out of the comparison. The rest must match exactly, so with nothing
  // else to tell, no empty headings may appear.
  expect(text.split('\n').slice(1)).toEqual([
    'Brain: on their computer, private; what they tell you stays there.',
    'Open projects: none',
  ]);
});

test('a question that a project waits on is told with its id, so that an answer finds its way', () => {
  const { vorl, context } = runtime;
  // Posted before the project is added, as the waiting call needs its id. That questionId is what
  // ties the question to the project's title in the note.
  const question = context.writing.postMessage({
    vorlId: vorl.id,
    kind: 'question',
    text: 'Window or aisle?',
  });
  const call = pendingCall({ id: 'call_1', name: 'ask_owner', input: {} });
  runtime.addTask({
    title: 'Flights to Lisbon',
    status: 'waiting',
    waiting: { calls: [{ ...call, wait: 'answer', questionId: question.id }] },
  });
  expect(noteFor({})).toContain(
    `Questions waiting for their answer:\n- ${question.id} (project "Flights to Lisbon"): Window or aisle?`,
  );
});

test('a call is explained once', () => {
  const turn = { channel: 'call:call_1', greeting: 'Hello Sam!' };
  const first = noteFor(turn);
  expect(first).toContain(
    'Live voice call: you picked up with "Hello Sam!" and everything you write is spoken aloud.',
  );
  // From here on the explanation stands in the session, so the same turn gets the short form.
  note(first);
  expect(noteFor(turn)).toContain('Still on the voice call');
});

test('notes are shown once in a chat', () => {
  const { context, vorl } = runtime;
  // A function, so that each use reads the memory and the session as they are by then.
  const notes = () => memoryNote(context, session, vorl.id, 'tea');
  expect(notes()).toBe('');
  const { note: tea } = context.memory.add(vorl.id, 'preference', 'Likes tea', 'vorl');
  expect(notes()).toBe(`What they like:\n- Likes tea [${tea.id}]`);
  note(notes());
  // Notes that were all told already give this line, while a memory without notes gives an empty
  // text.
  expect(notes()).toBe('(nothing new since earlier in this chat)');
});

test('folders and writing style are told only when they changed', () => {
  const grant: FolderGrant = {
    id: 'fld_1',
    vorlId: runtime.vorl.id,
    path: '/photos',
    label: 'Photos',
    access: 'read',
    createdAt: runtime.vorl.createdAt,
  };
  // Five turns in a row on one session. The first empty list is not worth a word, but the fourth
  // is, because the session still says that Photos may be read. The third and fifth repeat what
  // was told last.
  const told = [[], [grant], [grant], [], []].map((grants) => {
    const line = foldersOnce(session, grants);
    // The line is stored inside a longer note, so foldersOnce has to find it there and not as an
    // entry of its own.
    if (line) note(`Now: today\n${line}`);
    return line;
  });
  expect(told).toEqual([
    null,
    'Folders you may look in: Photos (read)',
    null,
    'Folders you may look in: none now',
    null,
  ]);

  const style = 'How Sam writes in this chat: short messages.';
  expect(styleOnce(session, style)).toBe(style);
  note(style);
  expect(styleOnce(session, style)).toBeNull();
  // Unlike folders that were taken away, a missing style is not announced, even after one was
  // told.
  expect(styleOnce(session, '')).toBeNull();
});
