// What a plain "yes" in a chat answers: whatever others wrote there last. So a card shows what of that is open.

import { cleanLine, normalName } from './chat-text.ts';
import type { WhatsAppChatRow, WhatsAppMessage } from './whatsapp-types.ts';

interface Open {
  /** Of others, since the owner last wrote there. */
  read: string[];
  unread: number;
  preview: string;
}

/** What is left out could be the question that a yes answers. */
const wholeLine = (text: string) => cleanLine(text, text.length);
const GOES_ON = "(it goes on, and I haven't read the rest)";

/** The messages of others that wait for an answer in each chat of a vorl's, as far as it has seen them. */
export class OpenMessages {
  readonly #chats = new Map<string, Open>();

  noteList(chats: Pick<WhatsAppChatRow, 'name' | 'unread' | 'preview'>[]): void {
    for (const { name, unread, preview } of chats) this.#note(name, { unread, preview });
  }

  /** Once a chat has been opened, nothing in it is unread. */
  noteChat(name: string, messages: Pick<WhatsAppMessage, 'direction' | 'from' | 'text'>[]): void {
    const answered = messages.findLastIndex(({ direction }) => direction === 'out');
    const read = messages.slice(answered + 1).map(({ from, text }) => wholeLine(`${from ?? name}: ${text}`));
    this.#note(name, { read, unread: 0 });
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
    const others = unread > 1 ? [`(${unread - 1} more that I haven't read)`] : [];
    return [...read, ...others, ...(isRead ? [] : [isCut ? `${preview} ${GOES_ON}` : preview])];
  }

  #note(name: string, seen: Partial<Open>): void {
    const before = this.#chats.get(normalName(name));
    this.#chats.set(normalName(name), { read: [], unread: 0, preview: '', ...before, ...seen });
  }
}
