import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';

test('a reminder is ticked off once, and whoever set it hears of it', () => {
  const { runtime, context, vorl } = testRuntime();
  const reminderDone = vi.spyOn(runtime.family, 'reminderDone');
  const data = { reminderId: 'rem_1' };
  const { id } = context.postMessage({ vorlId: vorl.id, kind: 'reminder', text: 'Feed the cat', data });
  const done = runtime.completeReminder(id);
  expect(done.data.doneAt).toEqual(expect.any(String));
  expect(runtime.completeReminder(id)).toEqual(done);
  expect(reminderDone.mock.calls).toEqual([['rem_1']]);

  const chat = context.postMessage({ vorlId: vorl.id, text: 'Hi' });
  expect(() => runtime.completeReminder(chat.id)).toThrow("That reminder isn't here.");
});
