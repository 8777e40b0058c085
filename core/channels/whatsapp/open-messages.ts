// What a message in a chat agrees to stands above it. So a card shows what the vorl has read of that.

import { inPlainSigns } from '../../foundation/text/look-alikes.ts';
import { cleanLine, normalName } from './chat-text.ts';
import type { WhatsAppChatRow, WhatsAppMessage } from './whatsapp-types.ts';

type Said = Pick<WhatsAppMessage, 'direction' | 'from' | 'text'>;

interface Seen {
  read: string[];
  /** Of the last, as the list shows it. */
  preview: string;
}

const wholeLine = (text: string) => cleanLine(text, text.length);
const OWN = 'You: ';
/** An offer is mostly followed by some words to and fro. */
const MOST_SHOWN = 10;

/** What stands last in each chat of a vorl's, as far as it has seen it. */
export class OpenMessages {
  readonly #chats = new Map<string, Seen>();

  noteList(chats: Pick<WhatsAppChatRow, 'name' | 'preview'>[]): void {
    for (const { name, preview } of chats) this.#note(name, { preview });
  }

  noteChat(name: string, messages: Said[]): void {
    this.#note(name, { read: linesOf(name, messages).slice(-MOST_SHOWN), preview: '' });
  }

  noteSent(name: string, text: string): void {
    const { read } = this.#of(name);
    this.#note(name, { read: read.length > 0 ? [...read, wholeLine(OWN + text)] : [], preview: '' });
  }

  /** Of those that the vorl hasn't read, only the last is known. */
  textsIn(name: string): string[] {
    const { read, preview } = this.#of(name);
    return says(read.at(-1), preview) ? read : [...read, preview];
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

  #of = (name: string): Seen => this.#chats.get(normalName(name)) ?? { read: [], preview: '' };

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
