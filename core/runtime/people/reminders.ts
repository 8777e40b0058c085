/*
 * Marks a reminder message as done and passes its id to the family side, which `complete` does at
 * most once for a message that already carries `doneAt`.
 */
import { RuntimeError } from '../../foundation/errors.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';

export interface RemindersOptions {
  store: Store;
  writing: Writing;
  family: { reminderDone(reminderId: string): void };
}

export class Reminders {
  readonly #needs: RemindersOptions;

  constructor(options: RemindersOptions) {
    this.#needs = options;
  }

  /** Ticks off what a parent reminded of, and lets them know, once. */
  complete(messageId: string): Message<'reminder'> {
    const { store, writing, family } = this.#needs;
    const message = store.getMessage(messageId);
    if (message?.kind !== 'reminder') throw new RuntimeError("That reminder isn't here.", 404);
    const { doneAt, reminderId } = message.data;
    // A repeated tick, say from a second window, keeps the first time and sends no second notice.
    if (doneAt) return message;
    return store.transaction(() => {
      // Comes before the stamp: if it throws, `doneAt` stays unset and the reminder can be ticked
      // off again.
      if (typeof reminderId === 'string') family.reminderDone(reminderId);
      return writing.mergeMessageData(message, { doneAt: writing.now() });
    });
  }
}
