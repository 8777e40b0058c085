/*
 * Checks how a vorl's state grows out of events, page loads and the mood drawn from it. The tests
 * fold small made-up events over one empty vorl, with no stream or server, and compare either the
 * resulting state or the ids of its messages. The later tests set tasks, questions and flags
 * directly to see which of them decides the mood.
 */
import { expect, test } from 'vitest';
import type { EventView } from '../../../api/views.ts';
import type { Message, Task, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import { joinPages, withLoaded } from './chat-state.ts';
import { demeanour, foldVorlEvent, unknownVorl, type VorlState } from './vorl-state.ts';

const UNKNOWN_VORL = unknownVorl({ id: 'pip', name: 'Pip' } as Vorl);

/**
 * The id doubles as the creation time, so alphabetical order is time order and a string such as
 * "abc" shows both which messages are there and how they are sorted.
 */
const message = (id: string, more: Partial<Message> = {}) =>
  ({ id, createdAt: id, role: 'vorl', kind: 'text', text: id, data: {}, taskId: null, ...more }) as Message;

const created = (message: Message): EventView => ({ type: 'message.created', vorlId: 'pip', message });
const typed = (more: object): EventView =>
  ({ type: 'vorl.typing', vorlId: 'pip', taskId: null, delta: '', ...more }) as EventView;

const after = (...events: EventView[]) => events.reduce(foldVorlEvent, UNKNOWN_VORL);
const idsOf = ({ messages }: VorlState) => messages.map(({ id }) => id).join('');

test('the reply grows with what is typed, and ends with its message', () => {
  // The third piece belongs to a task, so it must not end up in the chat's reply: "Hel" and "lo"
  // give "Hello".
  const typing = [
    typed({ delta: 'Hel' }),
    typed({ delta: 'lo' }),
    typed({ delta: 'Not here', taskId: 't1' }),
  ];
  expect(after(...typing).typing).toBe('Hello');
  expect(after(...typing, typed({ delta: 'Hi', replace: true })).typing).toBe('Hi');
  expect(after(...typing, typed({ tool: 'search_web' }))).toMatchObject({ doing: 'search_web' });
  const done = after(...typing, typed({ thinking: true }), created(message('a')));
  expect(done).toMatchObject({ typing: null, pondering: false, doing: null });
});

test('messages stand in order of time, whichever way they come', () => {
  const state = after(created(message('c')), created(message('a')), created(message('b')));
  expect(idsOf(state)).toBe('abc');
  const update: EventView = {
    type: 'message.updated',
    vorlId: 'pip',
    message: message('b', { text: 'new' }),
  };
  expect(foldVorlEvent(state, update).messages[1]?.text).toBe('new');
});

test('loading again keeps earlier pages', () => {
  const loaded = { ...UNKNOWN_VORL, messages: [message('c'), message('d')], hasEarlier: true };
  const scrolledUp = { ...loaded, messages: joinPages([message('a'), message('b')], loaded.messages) };
  expect(idsOf(scrolledUp)).toBe('abcd');
  expect(idsOf({ ...loaded, messages: joinPages([message('b'), message('c')], loaded.messages) })).toBe(
    'bcd',
  );

  // The fresh page "cd" overlaps what is already there, so the earlier "ab" can stay in front of
  // it.
  expect(idsOf(withLoaded(scrolledUp, loaded))).toBe('abcd');
  // Nothing here overlaps "abcd", so messages may lie between the two. Keeping both would hide
  // that gap, hence only the new page remains.
  const muchLater = { ...loaded, messages: [message('x'), message('y')] };
  expect(idsOf(withLoaded(scrolledUp, muchLater))).toBe('xy');
});

test('a change to a message before the first page leaves no gap', () => {
  // With `hasEarlier` set, unseen messages may lie between "a" and "c". Putting "a" in front would
  // make them look like neighbours.
  const state = { ...UNKNOWN_VORL, messages: [message('c')], hasEarlier: true };
  const update: EventView = { type: 'message.updated', vorlId: 'pip', message: message('a') };
  expect(idsOf(foldVorlEvent(state, update))).toBe('c');
});

/**
 * The status serves as id, so tasks of different status count as different tasks, while two
 * completed ones are the same task told twice.
 */
const task = (status: Task['status'], origin: Task['origin'] = 'owner') =>
  ({ id: status, status, origin }) as Task;
const question = message('q', { kind: 'question', data: { status: 'open' } });
const calm = { thinking: false, happy: false };

// Paused outranks thinking, thinking outranks open questions, and those outrank a happy moment.
// Mood and text part ways below that: a queued project alone is counted in the text but leaves the
// mood idle, and being happy changes the mood while the text still counts projects.
test.each([
  [{}, calm, 'idle', 'Here for you'],
  [{ tasks: [task('running', 'proactive')] }, calm, 'idle', 'Here for you'],
  [{ tasks: [task('queued')] }, calm, 'idle', 'Working on 1 project'],
  [{ tasks: [task('queued'), task('running')] }, calm, 'working', 'Working on 2 projects'],
  [{ tasks: [task('running')] }, { ...calm, happy: true }, 'happy', 'Working on 1 project'],
  [{ messages: [question] }, { ...calm, happy: true }, 'waiting', 'Needs you for one thing'],
  [{ messages: [question, question] }, calm, 'waiting', 'Needs you for 2 things'],
  [{ messages: [question] }, { ...calm, thinking: true }, 'thinking', 'Thinking…'],
  [{ vorl: { status: 'paused' } as Vorl }, { ...calm, thinking: true }, 'paused', 'Paused'],
])('%#: a vorl shows what matters most', (state, now, mood, statusText) => {
  expect(demeanour({ ...UNKNOWN_VORL, ...state }, now)).toEqual({ mood, statusText });
});

test('only a project of the owner that just ended well is a success', () => {
  const ended = (task: Task): EventView => ({ type: 'task.updated', vorlId: 'pip', task });
  // The second event finds the task already completed and adds nothing. The proactive one gets its
  // own id, so that only its origin keeps it from counting.
  const state = after(
    ended(task('completed')),
    ended(task('completed')),
    ended({ ...task('completed', 'proactive'), id: 'p' }),
  );
  expect(state.successes).toBe(1);
});
