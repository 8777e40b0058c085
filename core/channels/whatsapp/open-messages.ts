// What a message in a chat agrees to stands above it. So a card shows that.

import { cleanLine, normalName } from './chat-text.ts';
import type { WhatsAppChatRow, WhatsAppMessage } from './whatsapp-types.ts';

interface Seen {
  read: string[];
  unread: number;
  preview: string;
}

/** What is left out could be the question that a yes answers. */
const wholeLine = (text: string) => cleanLine(text, text.length);
const GOES_ON = "(it goes on, and I haven't read the rest)";
const MORE_ABOVE = "(I haven't read what stands above this)";
/** An offer is mostly followed by some words to and fro. */
const MOST_SHOWN = 10;

/** What stands last in each chat of a vorl's, as far as it has seen it. */
export class OpenMessages {
  readonly #chats = new Map<string, Seen>();

  noteList(chats: Pick<WhatsAppChatRow, 'name' | 'unread' | 'preview'>[]): void {
    for (const { name, unread, preview } of chats) this.#note(name, { unread, preview });
  }

  /** Once a chat has been opened, nothing in it is unread. */
  noteChat(name: string, messages: Pick<WhatsAppMessage, 'direction' | 'from' | 'text'>[]): void {
    const read = messages
      .slice(-MOST_SHOWN)
      .map(({ direction, from, text }) =>
        wholeLine(`${direction === 'out' ? 'You' : (from ?? name)}: ${text}`),
      );
    this.#note(name, { read, unread: 0 });
  }

  noteSent(name: string, text: string): void {
    const { read = [] } = this.#chats.get(normalName(name)) ?? {};
    this.#note(name, { read: read.length > 0 ? [...read, wholeLine(`You: ${text}`)] : [], unread: 0 });
  }

  forget(name: string): void {
    this.#chats.delete(normalName(name));
  }

  /** Of those that the vorl hasn't read, only the last is known. It stays while its owner reads along. */
  textsIn(name: string): string[] {
    const { read = [], unread = 0, preview = '' } = this.#chats.get(normalName(name)) ?? {};
    const last = read.at(-1) ?? '';
    const isCut = preview.endsWith('…');
    const isRead = isCut ? last.includes(preview.slice(0, -1)) : last.endsWith(preview);
    const above = read.length === 0 && preview ? [MORE_ABOVE] : [];
    const others = unread > 1 ? [`(${unread - 1} more that I haven't read)`] : [];
    return [...above, ...read, ...others, ...(isRead ? [] : [isCut ? `${preview} ${GOES_ON}` : preview])];
  }

  #note(name: string, seen: Partial<Seen>): void {
    const before = this.#chats.get(normalName(name));
    this.#chats.set(normalName(name), { read: [], unread: 0, preview: '', ...before, ...seen });
  }
}
