/*
 * Makes the shortened copy of a message that a reply carries along, after checking that the
 * message belongs to the same chat.
 */
import { RuntimeError } from '../../foundation/errors.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { truncate } from '../../foundation/text/text.ts';
import { attachmentPreview, type Quote } from '../../foundation/vocabulary/message-data.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';

export function quoteOf({ id, role, text, data, authorId }: Message): Quote {
  // Blank text gives way to a preview of the attachments, or to nothing if there is none.
  const shown = text.trim() ? text : (attachmentPreview(data) ?? '');
  return { id, role, text: truncate(shown, 280), by: authorId };
}

/** The quote of a message that the owner answers; refuses one of another chat. */
export function quoteFrom(store: Store, chat: string, messageId: string): Quote {
  const quoted = store.getMessage(messageId);
  // A missing message fails the same comparison, so both cases end in one 404.
  if (quoted?.vorlId !== chat) throw new RuntimeError("That message isn't here.", 404);
  return quoteOf(quoted);
}
