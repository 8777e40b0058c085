import type { Store } from '../../foundation/storage/store.ts';
import type { Message } from '../../foundation/vocabulary/records.ts';

/**
 * The owner's messages in a chat that no conversation has taken yet, oldest first. They are always
 * the newest ones, so only the end of the chat is read.
 */
export function unansweredMessages(store: Store, chat: string): Message[] {
  for (let limit = 50; ; limit *= 4) {
    const newest = store.listMessages(chat, { limit });
    const answered = newest.findLastIndex(({ role, data }) => role === 'owner' && data.pending === false);
    if (answered < 0 && newest.length === limit) continue;
    return newest.slice(answered + 1).filter(({ role, data }) => role === 'owner' && data.pending === true);
  }
}
