import { RuntimeError } from '../../foundation/errors.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';
import type { ServiceContext } from '../context.ts';

/** Ticks off what a parent reminded of, and lets them know, once. */
export function completeReminder({ store, writing, family }: ServiceContext, messageId: string): Message {
  const message = store.getMessage(messageId);
  if (message?.kind !== 'reminder') throw new RuntimeError("That reminder isn't here.", 404);
  const { doneAt, reminderId } = message.data;
  if (doneAt) return message;
  const done = writing.mergeMessageData(message, { doneAt: writing.now() });
  if (typeof reminderId === 'string') family.reminderDone(reminderId);
  return done;
}
