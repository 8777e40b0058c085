// What a plain "yes" in a chat answers: whatever others wrote there last. So it has to be known what of that is open.

import type { Clock } from '../../foundation/clock.ts';
import { cleanLine, normalName } from './chat-text.ts';
import type { WhatsAppChatRow, WhatsAppMessage } from './whatsapp-types.ts';

interface Open {
  /** Of others, since the owner last wrote there. */
  read: string[];
  unread: number;
  preview: string;
  /** When the last of them was first seen. */
  since: string;
}

const LONGEST_SHOWN = 200;

/** The messages of others that wait for an answer in each chat of a vorl's, as far as it has seen them. */
export class OpenMessages {
  readonly #clock: Clock;
  readonly #chats = new Map<string, Open>();

  constructor(clock: Clock) {
    this.#clock = clock;
  }

  noteList(chats: Pick<WhatsAppChatRow, 'name' | 'unread' | 'preview'>[]): void {
    for (const { name, unread, preview } of chats) this.#note(name, { unread, preview });
  }

  /** Once a chat has been opened, nothing in it is unread. */
  noteChat(name: string, messages: Pick<WhatsAppMessage, 'direction' | 'from' | 'text'>[]): void {
    const answered = messages.findLastIndex(({ direction }) => direction === 'out');
    const read = messages.slice(answered + 1).map(({ from, text }) => `${from ?? name}: ${text}`);
    this.#note(name, { read, unread: 0 });
  }

  forget(name: string): void {
    this.#chats.delete(normalName(name));
  }

  /** Whether no more than one was open at that time, and none has come since. */
  isOnlyOne(name: string, at: string): boolean {
    const open = this.#chats.get(normalName(name));
    return open !== undefined && countOf(open) <= 1 && open.since <= at;
  }

  /** Of those that the vorl hasn't read, only the last is known. It stays while its owner reads along. */
  textsIn(name: string): string[] {
    const { read = [], unread = 0, preview = '' } = this.#chats.get(normalName(name)) ?? {};
    const isRead = read.at(-1)?.endsWith(preview) ?? preview === '';
    const others = unread > 1 ? [`(${unread - 1} more that I haven't read)`] : [];
    return [...read, ...others, ...(isRead ? [] : [preview])].map((text) => cleanLine(text, LONGEST_SHOWN));
  }

  #note(name: string, seen: Partial<Open>): void {
    const before = this.#chats.get(normalName(name));
    const now = { read: [], unread: 0, preview: '', since: '', ...before, ...seen };
    const isSame = before && countOf(now) <= countOf(before);
    this.#chats.set(normalName(name), isSame ? now : { ...now, since: this.#clock.now().toISOString() });
  }
}

const countOf = ({ read, unread }: Open): number => read.length + unread;
