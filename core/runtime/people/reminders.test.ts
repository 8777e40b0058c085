/*
 * Checks that completing a reminder stamps it and tells the family side, and that a message of
 * another kind is refused.
 */
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';

test('a reminder is ticked off once, and whoever set it hears of it', () => {
  const { runtime, context, vorl } = testRuntime();
  const reminderDone = vi.spyOn(runtime.family, 'reminderDone');
  const data = { reminderId: 'rem_1', fromName: 'Mum' };
  const { id } = context.writing.postMessage({
    vorlId: vorl.id,
    kind: 'reminder',
    text: 'Feed the cat',
    data,
  });
  const done = runtime.reminders.complete(id);
  expect(done.data.doneAt).toEqual(expect.any(String));
  // The second call finds `doneAt` set and hands back the stored message, so the spy below still
  // holds a single call.
  expect(runtime.reminders.complete(id)).toEqual(done);
  expect(reminderDone.mock.calls).toEqual([['rem_1']]);

  const chat = context.writing.postMessage({ vorlId: vorl.id, text: 'Hi' });
  expect(() => runtime.reminders.complete(chat.id)).toThrow("That reminder isn't here.");
});
