// Brings back older messages that the brain no longer sees, when the owner writes about the same thing.

import { monthDay } from '../../foundation/text/local-time.ts';
import { withoutPasted, writtenBy } from '../../foundation/text/pasted.ts';
import { collapseSpaces, truncate, wordSet, wordsOf } from '../../foundation/text/text.ts';
import { isCallChannel } from '../../foundation/vocabulary/channels.ts';
import type { MessageKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { Message, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';
import { MOST_TERMS, toFtsQuery } from '../memory/text-search.ts';
import { ownerLine } from '../prompts/owner-message.ts';
import type { Session } from './session.ts';

const RECALL_KINDS: MessageKind[] = ['text', 'result', 'suggestion', 'question'];

/** Words of everyday chat, which would bring back anything. */
const CHAT_WORDS = wordSet(
  `about again also and any are can could did does doing done get got hey hi how just know let lets like more
  much need nice now okay please really should some sure thank thanks that the then there they this very
  want was well what when where which who why will with would yeah yes you your`,
);

export interface RecallOptions {
  /** The id of the vorl or group whose chat is searched. */
  chat: string;
  /** Nothing from earlier comes back. */
  since?: string;
  /** Who wrote a message, in a word for the brain. */
  writerOf: (message: Message) => string;
  timeZone: string;
  /** What the owner just wrote. */
  messages: Message[];
  /** The most characters to bring back. */
  budget: number;
}

/** One line for each older message, oldest first; null when there is nothing to recall. */
export function recallLines(
  { store, shortMode }: RuntimeContext,
  session: Session,
  { chat, since = '', writerOf, timeZone, messages, budget }: RecallOptions,
): string | null {
  const words = topicWords(messages.map(ownerLine).join(' '));
  const inView = textInView(session.transcript);
  const isNew = new Set(messages.map(({ id }) => id));
  const found = store
    .searchMessages(chat, toFtsQuery(words.join(' ')), 40)
    .filter(({ id, createdAt }) => !isNew.has(id) && createdAt >= since)
    // What Kelvo told there, a small brain would say again.
    .map((message) => ({
      ...message,
      text: writtenBy(message).replace(String(message.data.undone ?? ''), ''),
    }))
    .filter(({ kind, text }) => RECALL_KINDS.includes(kind) && isWorthRecalling(text, inView))
    .slice(0, shortMode.short ? 3 : 6);
  if (found.length === 0) return null;

  const lines = found.map((message) => {
    const { channel, text, createdAt } = message;
    const when = `${monthDay(new Date(createdAt), timeZone)}${isCallChannel(channel) ? ', on a call' : ''}`;
    const said = clipAround(collapseSpaces(withoutPasted(text)), words, shortMode.short ? 160 : 240);
    return { createdAt, line: `- ${when} · ${writerOf(message)}: ${said}` };
  });
  return withinBudget(lines, budget)
    .sort((a, b) => (a.createdAt < b.createdAt ? -1 : 1))
    .map(({ line }) => line)
    .join('\n');
}

/** All that the brain still reads of a chat, apart from what tools answered. */
export function textInView(transcript: TranscriptEntry[]): string {
  return transcript.map((entry) => (entry.role === 'tool_results' ? '' : entry.text)).join('\n');
}

/** Whether a message is long enough to mean something and not in view any more. */
function isWorthRecalling(message: string, inView: string): boolean {
  const text = message.trim();
  if (text.length < 12) return false;
  const isInView =
    inView.includes(text.slice(0, 80)) && (text.length <= 140 || inView.includes(text.slice(-60)));
  return !isInView;
}

/** The first line always, then every further one that fits. */
function withinBudget<Line extends { line: string }>(lines: Line[], budget: number): Line[] {
  let size = 0;
  return lines.filter(({ line }, at) => {
    const longer = size + line.length + 1;
    if (at > 0 && longer > budget) return false;
    size = longer;
    return true;
  });
}

/** What the message is about, by its first words when it is long. */
function topicWords(text: string): string[] {
  const telling = wordsOf(text).filter((word) => word.length > 2 && !CHAT_WORDS.has(word));
  return [...new Set(telling)].slice(0, MOST_TERMS);
}

/** The part of a long text where the first of the words stands. */
function clipAround(text: string, words: string[], length: number): string {
  if (text.length <= length) return text;
  const lower = text.toLowerCase();
  const at = Math.min(...words.map((word) => lower.indexOf(word)).filter((position) => position >= 0));
  if (at === Number.POSITIVE_INFINITY || at < length * 0.4) return truncate(text, length);
  const start = Math.round(at - length * 0.3);
  const end = start + length - 2;
  return `…${text.slice(start, end).trim()}${end < text.length ? '…' : ''}`;
}
