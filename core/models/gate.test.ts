/*
 * Checks who may run at the local brain, and when, by starting calls that stay open until the test
 * ends them. Each test starts or ends calls, lets the pending promise callbacks run by waiting for
 * settled, and then reads which calls have begun. Without that wait a call that was just let
 * through could still look as if it were waiting.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { describe, expect, test } from 'vitest';
import { type GatePriority, ModelGate } from './gate.ts';

/** A call that stays at the brain until it is ended. */
function startCall(gate: ModelGate, priority: GatePriority, signal?: AbortSignal) {
  const { promise, resolve: end } = Promise.withResolvers<void>();
  const call = { running: false, end };
  // The promise of run isn't awaited, since it would settle only after end is called. The flag
  // turns true when the gate invokes the function, so it tells a started call from a queued one.
  gate.run(
    priority,
    () => {
      call.running = true;
      return promise;
    },
    signal,
  );
  return call;
}

describe('the gate to the local brain', () => {
  test('background work leaves a slot to conversations, which also go first', async () => {
    const gate = new ModelGate({ slots: 2 });
    const research = startCall(gate, 'background');
    const learning = startCall(gate, 'background');
    const chat = startCall(gate, 'conversation');
    const secondChat = startCall(gate, 'conversation');
    await settled();
    expect([research, learning, chat, secondChat].map((call) => call.running)).toEqual([
      true,
      false,
      true,
      false,
    ]);

    // The freed slot goes to the second chat, although the learning call has waited longer.
    research.end();
    await settled();
    expect([learning.running, secondChat.running]).toEqual([false, true]);

    secondChat.end();
    await settled();
    expect(learning.running).toBe(true);
    expect(gate.state).toEqual({ conversation: 1, background: 1, waiting: 0, call: false });
  });

  test('with a single slot background work may use it', async () => {
    // More slots are reserved than exist, and still the background call must start, or it would
    // wait forever.
    const work = startCall(new ModelGate({ slots: 1, reserved: 3 }), 'background');
    await settled();
    expect(work.running).toBe(true);
  });

  test('during a voice call background work runs one at a time', async () => {
    const gate = new ModelGate({ slots: 4 });
    gate.callOn('call_1');
    const calls = [1, 2, 3].map(() => startCall(gate, 'background'));
    await settled();
    expect(calls.map((call) => call.running)).toEqual([true, false, false]);

    // No running call has ended here, so the end of the voice call must itself wake those that
    // wait.
    gate.callOff('call_1');
    await settled();
    expect(calls.map((call) => call.running)).toEqual([true, true, true]);
  });

  test('a waiting call that is aborted runs at once, outside the count', async () => {
    const gate = new ModelGate({ slots: 1 });
    const holder = startCall(gate, 'conversation');
    const abort = new AbortController();
    const aborted = startCall(gate, 'conversation', abort.signal);
    const next = startCall(gate, 'conversation');
    abort.abort();
    await settled();
    expect([aborted.running, next.running]).toEqual([true, false]);

    // The aborted call never held the slot, so its end must not let the next one in; only the
    // holder's end does.
    aborted.end();
    await settled();
    expect(next.running).toBe(false);

    holder.end();
    await settled();
    expect(next.running).toBe(true);
  });

  test('a failed call gives its slot back', async () => {
    const gate = new ModelGate({ slots: 1 });
    // The error has to reach the caller unchanged, and the count must be back at zero afterwards,
    // or the only slot would stay taken.
    await expect(gate.run('conversation', () => Promise.reject(new Error('no answer')))).rejects.toThrow(
      'no answer',
    );
    expect(gate.state.conversation).toBe(0);
  });
});
