/*
 * Runs voice calls against a test runtime with a fake clock and a scripted brain, from ringing to
 * the note left afterwards. Before each test the runtime, the model gate and the vorl's id are
 * made anew, and the helpers share them. Time passes only when a test advances the clock, and the
 * results are read back from the chat's messages, the gate's state and the requests that reached
 * the brain.
 */
import { beforeEach, describe, expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { ModelGate } from '../../models/gate.ts';
import { callGreeting, callLength } from './calls.ts';

const SECOND = 1000;

let kelvo: TestRuntime;
let gate: ModelGate;
let vorlId: string;

beforeEach(() => {
  gate = new ModelGate({ slots: 2 });
  open();
});

/**
 * Given a store, this starts a second runtime on the same data, as after a restart. The gate goes
 * into the router so that tests can see whether a call holds it.
 */
function open(store?: TestRuntime['store']): void {
  kelvo = testRuntime({ store });
  Object.assign(kelvo.runtime.router, { gate });
  vorlId = kelvo.vorl.id;
}

/** Answers the id of the new call. */
const ring = () => String(kelvo.runtime.calls.open(vorlId).call.data.callId);

async function say(callId: string, text: string): Promise<void> {
  kelvo.send(text, { channel: `call:${callId}` });
  await kelvo.runtime.lifecycle.idle();
}

async function passTime(ms: number): Promise<void> {
  kelvo.clock.advance(ms);
  await kelvo.runtime.lifecycle.idle();
}

const cards = () => kelvo.chat().filter((message) => message.kind === 'call');
const spoken = (callId: string) =>
  kelvo
    .chat()
    .filter(({ channel }) => channel === `call:${callId}`)
    .map(({ text }) => text);

/** What the brain was told that no owner said. */
function notes(start: string): string[] {
  const isNote = (entry: TranscriptEntry) => entry.role === 'note';
  // Only the latest note of each request counts, so a note that is still the latest in a following
  // request is counted again.
  const told = kelvo.brain.requests.map(({ transcript }) => transcript.findLast(isNote));
  const texts = told.map((entry) => (entry && 'text' in entry ? entry.text : ''));
  return texts.filter((text) => text.includes(start));
}

test('a call has its card, its greeting and its own channel, and leaves a note to think about', async () => {
  const callId = ring();
  const [card] = cards();
  expect(card).toMatchObject({ role: 'owner', data: { callId, status: 'live' } });
  expect(spoken(callId)).toEqual([card?.data.greeting]);
  expect(gate.state.call).toBe(true);

  kelvo.brain.push({ text: 'Milk, got it.' });
  await say(callId, 'I need milk.');
  kelvo.clock.advance(90 * SECOND);
  const ended = kelvo.runtime.calls.end(vorlId, callId);
  expect(ended.data).toMatchObject({ status: 'ended', endedBy: 'owner', durationSec: 90 });
  expect(gate.state.call).toBe(false);
  // Ending an ended call hands back its card as it is: "dropped" doesn't replace "owner".
  expect(kelvo.runtime.calls.end(vorlId, callId, 'dropped')).toEqual(ended);
  await kelvo.runtime.lifecycle.idle();
  expect(spoken(callId)).toEqual([card?.data.greeting, 'I need milk.', 'Milk, got it.']);
  // 90 seconds are 1.5 minutes, which round to 2 in the note, while the card keeps the exact 90.
  expect(notes('Your voice call with your owner just ended (2 minutes).')).toHaveLength(1);
});

test('a new call ends the one before, and one on which nobody spoke is soon forgotten', async () => {
  ring();
  ring();
  expect(cards().map(({ data }) => data.status)).toEqual(['ended', 'live']);
  await kelvo.runtime.lifecycle.idle();
  // The greeting is a fixed text, and the closing note is told only if the owner spoke, so the
  // brain has nothing to do here.
  expect(kelvo.brain.requests.filter(({ meta }) => meta?.job === 'conversation')).toEqual([]);
  expect(() => kelvo.runtime.calls.end(vorlId, 'call_other')).toThrow("That call isn't here.");
});

describe('when the owner goes quiet', () => {
  const CHECK = 'They have gone quiet';
  const GOODBYE = "They still haven't said anything";

  test('the vorl asks, then says goodbye', async () => {
    const callId = ring();
    await say(callId, 'Hello?');
    // Silence must exceed 75 seconds, so exactly 75 isn't enough yet; the next 10 take it over.
    await passTime(75 * SECOND);
    expect(notes(CHECK)).toHaveLength(0);

    kelvo.brain.push({ text: 'Still there?' });
    await passTime(10 * SECOND);
    expect(spoken(callId).at(-1)).toBe('Still there?');
    // The count starts again at the vorl's own "Still there?", and the second note needs more than
    // 45 seconds: 40 are too few, 50 are enough.
    await passTime(40 * SECOND);
    expect(notes(GOODBYE)).toHaveLength(0);

    kelvo.brain.push({ text: 'Bye for now!', toolCalls: [{ name: 'end_call', input: { why: 'silence' } }] });
    await passTime(10 * SECOND);
    expect([notes(CHECK).length, notes(GOODBYE).length > 0]).toEqual([1, true]);
    expect(cards()[0]?.data).toMatchObject({ status: 'ended', endedBy: 'vorl', why: 'silence' });
  });

  test('an answer starts it all over', async () => {
    const callId = ring();
    await passTime(80 * SECOND);
    await say(callId, 'Yes, wait a moment.');
    // The owner's words set the notes back to the first, which needs 75 seconds. Had the count of
    // notes stayed at one, the goodbye would have come after 45, within these 60.
    await passTime(60 * SECOND);
    expect([notes(CHECK).length, notes(GOODBYE).length]).toEqual([1, 0]);
    await passTime(20 * SECOND);
    expect([notes(CHECK).length, notes(GOODBYE).length]).toEqual([2, 0]);
  });

  test('for five minutes, the call is over', async () => {
    ring();
    // The limit has to be exceeded, hence the extra millisecond, and it is checked before the
    // notes about silence.
    await passTime(300 * SECOND + 1);
    expect(cards()[0]?.data).toMatchObject({ endedBy: 'dropped', why: 'nobody was there' });
  });
});

test('a call ends with the window that holds its line, unless another one takes it', async () => {
  const callId = ring();
  const hold = () => {
    const window = new AbortController();
    const over = kelvo.runtime.calls.hold(vorlId, callId, window.signal);
    const close = async () => {
      window.abort();
      // Waits until the line has counted this window out, before any time passes.
      await over;
    };
    return { over, close };
  };
  const closed = hold();
  await passTime(20 * SECOND);
  await closed.close();
  // Calls are looked at no more than every 10 seconds, so 11 allow one look. A line must be found
  // free on two looks in a row: this is the first, and the new window then breaks the row.
  await passTime(11 * SECOND);
  const again = hold();
  await passTime(11 * SECOND);
  expect(cards()[0]?.data.status).toBe('live');
  await again.close();
  await passTime(11 * SECOND);
  await passTime(11 * SECOND);
  expect(cards()[0]?.data).toMatchObject({ status: 'ended', endedBy: 'owner' });
  // Holding a call that is over resolves at once, or this would never return.
  await hold().over;
});

test('a call that was cut off by a crash is ended at the next start, but not that of another device', () => {
  ring();
  // This card is live but was never marked as a call of this device, so recovering leaves it
  // alone.
  kelvo.context.writing.postMessage({
    vorlId,
    role: 'owner',
    kind: 'call',
    text: 'Voice call',
    data: { callId: 'call_elsewhere', status: 'live', startedAt: '', greeting: 'Hey!' },
  });
  open(kelvo.store);
  kelvo.runtime.services.recover();
  expect(cards().map(({ data }) => data.status)).toEqual(['ended', 'live']);
});

test('deleting a vorl hangs up', async () => {
  ring();
  await kelvo.runtime.removal.remove(vorlId).catch(() => undefined);
  expect(gate.state.call).toBe(false);
});

describe('a vorl that wants to hang up', () => {
  const hangUp = { text: 'Bye!', toolCalls: [{ name: 'end_call', input: {} }] };
  // What the tool answered, as the brain got it back in its latest request.
  const answer = () => {
    const results = kelvo.brain.requests.at(-1)?.transcript.findLast(({ role }) => role === 'tool_results');
    return results?.role === 'tool_results' ? results.results[0]?.content : undefined;
  };

  test('can do so once the owner has spoken', async () => {
    kelvo.brain.push(hangUp);
    await say(ring(), 'Please hang up now.');
    expect(cards()[0]?.data).toMatchObject({ status: 'ended', endedBy: 'vorl' });
  });

  test('has to be on a call', async () => {
    ring();
    kelvo.brain.push(hangUp);
    // Sent without the call's channel, so the turn isn't on the call, although one is live.
    kelvo.send('I am typing this.');
    await kelvo.runtime.lifecycle.idle();
    expect(answer()).toBe("You're not on a call, so there's nothing to hang up.");
    expect(cards()[0]?.data.status).toBe('live');
  });
});

test.each([
  [1, '1 second'],
  [59, '59 seconds'],
  [60, '1 minute'],
  [90, '2 minutes'],
])('%i seconds are %s', (seconds, text) => {
  expect(callLength(seconds)).toBe(text);
});

test('one call always begins with the same words', () => {
  expect(callGreeting('Sam', 'call_a')).toBe(callGreeting('Sam', 'call_a'));
  // Without a name there are three greetings, picked by the id's hash; 40 ids must reach them all.
  expect(new Set(Array.from({ length: 40 }, (_, at) => callGreeting(null, `call_${at}`))).size).toBe(3);
});
