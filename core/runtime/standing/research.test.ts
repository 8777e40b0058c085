/*
 * Drives the background looks of a vorl through a whole test runtime and counts the tasks whose
 * origin is 'proactive'. The setup meets the conditions for a look, so the first test can pin the
 * moment it starts, and the table below can spoil one condition at a time and expect no task after
 * the same 180 minutes.
 */
import { beforeEach, expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../../tests/fixtures/test-tool.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';

let kelvo: TestRuntime;
const act = testTool({ name: 'act', effect: 'modify' });

/** It is 9:00 UTC, an hour later in Lisbon; the vorl looks around every three hours, but not at night. */
beforeEach(() => {
  kelvo = testRuntime({ tools: [act.tool] });
  kelvo.runtime.vorls.update(kelvo.vorl.id, {
    proactive: { enabled: true },
    instructions: 'Watch the ferry.',
  });
});

/**
 * One jump and one tick, so the conditions are tested at the end of the time and not on the way.
 */
const passTime = (minutes: number) => {
  kelvo.clock.advance(minutes * MINUTE_MS);
  kelvo.runtime.lifecycle.tick();
  return research().length;
};
const research = () => kelvo.store.listTasks(kelvo.vorl.id).filter(({ origin }) => origin === 'proactive');

test('while its owner is away a vorl looks around now and then, and only looks', async () => {
  expect(passTime(179)).toBe(0);
  kelvo.brain.push({ toolCalls: [{ name: 'act', input: {} }] });
  expect(passTime(1)).toBe(1);
  await kelvo.runtime.lifecycle.idle();
  expect(research()).toMatchObject([{ mode: 'background', status: 'completed' }]);
  expect(act.run).not.toHaveBeenCalled();

  // The next three hours count from the first look, so 179 minutes bring none and the 180th does.
  expect(passTime(179)).toBe(1);
  expect(passTime(1)).toBe(2);
});

test.each<[when: string, arrange: () => void]>([
  ['it is switched off', () => kelvo.runtime.vorls.update(kelvo.vorl.id, { proactive: { enabled: false } })],
  ['the vorl is paused', () => kelvo.runtime.vorls.pause(kelvo.vorl.id)],
  ['it has a project to do', () => void kelvo.addTask({ status: 'queued' })],
  ['it knows nothing of its owner', () => kelvo.runtime.vorls.update(kelvo.vorl.id, { instructions: '' })],
  ['the owner sleeps', () => kelvo.clock.advance(12 * 60 * MINUTE_MS)],
  [
    'an idea waits for an answer',
    () => {
      kelvo.context.writing.postMessage({
        vorlId: kelvo.vorl.id,
        kind: 'suggestion',
        text: 'I could…',
        data: { status: 'open', title: 'An idea' },
      });
    },
  ],
  [
    'the owner was here just now',
    () => {
      // The message is stamped 170 minutes ahead, then the clock goes back. After the 180 minutes
      // it is 10 minutes old, within the 15 that count as being here.
      kelvo.clock.advance(170 * MINUTE_MS);
      kelvo.context.writing.postMessage({ vorlId: kelvo.vorl.id, role: 'owner', text: 'Hi' });
      kelvo.clock.advance(-170 * MINUTE_MS);
    },
  ],
])('not when %s', (_, arrange) => {
  arrange();
  expect(passTime(180)).toBe(0);
});
