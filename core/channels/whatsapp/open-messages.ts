// What a message in a chat agrees to stands above it. So a card shows that.

import { inPlainSigns } from '../../foundation/text/look-alikes.ts';
import { cleanLine, normalName } from './chat-text.ts';
import type { WhatsAppChatRow, WhatsAppMessage } from './whatsapp-types.ts';

type Said = Pick<WhatsAppMessage, 'direction' | 'from' | 'text'>;

interface Seen {
  read: string[];
  unread: number;
  preview: string;
}

/** What is left out could be the question that a yes answers. */
const wholeLine = (text: string) => cleanLine(text, text.length);
const GOES_ON = "(it goes on, and I haven't read the rest)";
const MORE_ABOVE = "(I haven't read what stands above this)";
const OWN = 'You: ';
/** An offer is mostly followed by some words to and fro. */
const MOST_SHOWN = 10;

/** What stands last in each chat of a vorl's, as far as it has seen it. */
export class OpenMessages {
  readonly #chats = new Map<string, Seen>();

  noteList(chats: Pick<WhatsAppChatRow, 'name' | 'unread' | 'preview'>[]): void {
    for (const { name, unread, preview } of chats) this.#note(name, { unread, preview });
  }

  /** Once a chat has been opened, nothing in it is unread. */
  noteChat(name: string, messages: Said[]): void {
    this.#note(name, { read: linesOf(name, messages).slice(-MOST_SHOWN), unread: 0 });
  }

  noteSent(name: string, text: string): void {
    const { read } = this.#of(name);
    this.#note(name, { read: read.length > 0 ? [...read, wholeLine(OWN + text)] : [], unread: 0 });
  }

  forget(name: string): void {
    this.#chats.delete(normalName(name));
  }

  /** Of those that the vorl hasn't read, only the last is known. It stays while its owner reads along. */
  textsIn(name: string): string[] {
    const { read, unread, preview } = this.#of(name);
    const above = read.length === 0 && preview ? [MORE_ABOVE] : [];
    const others = unread > 1 ? [`(${unread - 1} more that I haven't read)`] : [];
    const last = preview.endsWith('…') ? `${preview} ${GOES_ON}` : preview;
    return [...above, ...read, ...others, ...(says(read.at(-1), preview) ? [] : [last])];
  }

  /** Whether somebody else has written, changed or taken back anything there since `textsIn` told of it. */
  hasChanged(name: string, messages: Said[]): boolean {
    const { read, preview } = this.#of(name);
    const now = linesOf(name, messages);
    const theirs = (lines: string[]) => lines.filter((line) => !line.startsWith(OWN)).join('\n');
    if (read.length > 0 && theirs(now.slice(-read.length)) === theirs(read)) return false;
    const isNews = !says(read.at(-1), preview) && says(now.at(-1), preview);
    return (read.length > 0 || preview !== '') && !(isNews && theirs(now).includes(theirs(read)));
  }

  #of = (name: string): Seen => this.#chats.get(normalName(name)) ?? { read: [], unread: 0, preview: '' };

  #note(name: string, seen: Partial<Seen>): void {
    this.#chats.set(normalName(name), { ...this.#of(name), ...seen });
  }
}

/** Whether a message is the one of which a list shows that. */
const says = (message = '', preview: string): boolean =>
  preview.endsWith('…') ? message.includes(preview.slice(0, -1)) : message.endsWith(preview);

const linesOf = (name: string, messages: Said[]): string[] =>
  messages.map(({ direction, from, text }) => {
    const sender = from ?? name;
    const shown = /^you$/i.test(inPlainSigns(sender)) ? 'Somebody else' : sender;
    return wholeLine(direction === 'out' ? OWN + text : `${shown}: ${text}`);
  });
