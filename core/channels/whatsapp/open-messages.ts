// What a plain "yes" in a chat answers: whatever others wrote there last. So it has to be known how much of that is open.

import type { Clock } from '../../foundation/clock.ts';
import { normalName } from './chat-text.ts';
import type { WhatsAppMessage } from './whatsapp-types.ts';

interface Open {
  /** Of others, since the owner last wrote there. */
  read: number;
  unread: number;
  /** When the last of them was first seen. */
  since: string;
}

/** How many messages of others wait for an answer in each chat of a vorl's, as far as it has seen. */
export class OpenMessages {
  readonly #clock: Clock;
  readonly #chats = new Map<string, Open>();

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  noteList(chats: { name: string; unread: number }[]): void {
    for (const { name, unread } of chats) this.#note(name, { unread });
  }

  /** Once a chat has been opened, nothing in it is unread. */
  noteChat(name: string, messages: Pick<WhatsAppMessage, 'direction'>[]): void {
    const answered = messages.findLastIndex(({ direction }) => direction === 'out');
    this.#note(name, { read: messages.length - 1 - answered, unread: 0 });
  }

  /** Whether no more than one was open at that time, and none has come since. */
  isOnlyOne(name: string, at: string): boolean {
    const open = this.#chats.get(normalName(name));
    return open !== undefined && open.read + open.unread <= 1 && open.since <= at;
  }

  #note(name: string, seen: Partial<Open>): void {
    const before = this.#chats.get(normalName(name));
    const now = { read: 0, unread: 0, since: '', ...before, ...seen };
    const isSame = before && now.read + now.unread <= before.read + before.unread;
    this.#chats.set(normalName(name), isSame ? now : { ...now, since: this.#clock.now().toISOString() });
  }
}
