// What a message in a chat agrees to stands above it. So a card shows what the vorl has read of that.

import { inPlainSigns } from '../../foundation/text/look-alikes.ts';
import { cleanLine, normalName } from './chat-text.ts';
import type { WhatsAppChatRow, WhatsAppMessage } from './whatsapp-types.ts';

type Said = Pick<WhatsAppMessage, 'direction' | 'from' | 'text'>;

interface Seen {
  read: string[];
  /** What the list shows of the last message, and what it showed when the chat was read. */
  preview: string;
  listed: string;
}

const wholeLine = (text: string) => cleanLine(text, text.length);
const OWN = 'You: ';
/** An offer is mostly followed by some words to and fro. */
const MOST_SHOWN = 10;

/** What stands last in each chat of a vorl's, as far as it has seen it. */
export class OpenMessages {
  readonly #chats = new Map<string, Seen>();

  noteList(chats: Pick<WhatsAppChatRow, 'name' | 'preview'>[]): void {
    for (const { name, preview } of chats) this.#chats.set(normalName(name), { ...this.#of(name), preview });
  }

  noteChat(name: string, messages: Said[]): void {
    this.#noteRead(name, linesOf(name, messages).slice(-MOST_SHOWN));
  }

  noteSent(name: string, text: string): void {
    const { read } = this.#of(name);
    this.#noteRead(name, read.length > 0 ? [...read, wholeLine(OWN + text)] : []);
  }

  /** Of those that the vorl hasn't read, only the last is known. */
  textsIn(name: string): string[] {
    return [...this.#of(name).read, ...this.#newsIn(name).flatMap((preview) => ['…', preview])];
  }

  /** Whether somebody else has written, changed or taken back anything there since `textsIn` told of it, or more than it told. */
  hasChanged(name: string, messages: Said[]): boolean {
    const { read } = this.#of(name);
    const news = this.#newsIn(name);
    const now = linesOf(name, messages);
    const shown = read.length + news.length;
    // A short chat was read whole.
    if (read.length > 0 && read.length < MOST_SHOWN && now.length !== shown) return true;
    const last = shown > 0 ? now.slice(-shown) : [];
    const isThere = (line: string, at: number) => line === last[at] || [line, last[at]].every(isOwn);
    return !read.every(isThere) || !news.every((preview) => says(last.at(-1), preview));
  }

  #newsIn(name: string): string[] {
    const { read, preview, listed } = this.#of(name);
    return preview === listed || says(read.at(-1), preview) ? [] : [preview];
  }

  #of = (name: string): Seen => this.#chats.get(normalName(name)) ?? { read: [], preview: '', listed: '' };

  #noteRead(name: string, read: string[]): void {
    const { preview } = this.#of(name);
    this.#chats.set(normalName(name), { read, preview, listed: preview });
  }
}

const isOwn = (line = ''): boolean => line.startsWith(OWN);

/** Whether a message is the one of which a list shows that. */
const says = (message = '', preview: string): boolean =>
  preview.endsWith('…') ? message.includes(preview.slice(0, -1)) : message.endsWith(preview);

const linesOf = (name: string, messages: Said[]): string[] =>
  messages.map(({ direction, from, text }) => {
    const sender = from ?? name;
    const shown = /^you$/i.test(inPlainSigns(sender)) ? 'Somebody else' : sender;
    return wholeLine(direction === 'out' ? OWN + text : `${shown}: ${text}`);
  });
