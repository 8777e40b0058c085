// Which messages stand in a chat, and how they hang together.

import { isCallChannel } from '../../../core/foundation/vocabulary/channels.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { hasContent } from '../../client/chat-list/chat-rows.ts';
import { isSameDay } from '../../kit/words/times.ts';

const HOUR_MS = 3_600_000;

/** Leaves out what was said in calls, blank words, and the card of a project whose result stands in the chat. */
export function shownMessages(messages: Message[]): Message[] {
  const results = messages.filter((message) => message.kind === 'result');
  const finished = new Set(results.map(({ data }) => data.taskId));
  return messages.filter((message) => {
    if (isCallChannel(message.channel)) return false;
    if (message.kind === 'task') return !finished.has(message.data.taskId);
    return message.role === 'owner' || message.kind !== 'text' || hasContent(message);
  });
}

/** Whether the time is told above a message. */
export function hasStamp(message: Message, previous: Message | undefined): boolean {
  if (!previous) return true;
  const pause = Date.parse(message.createdAt) - Date.parse(previous.createdAt);
  return pause >= HOUR_MS || !isSameDay(message.createdAt, previous.createdAt);
}

/** Whether a message is the last of several that one of those who talk said in a row. */
export function endsRun(message: Message, next: Message | undefined): boolean {
  if (!next || next.role !== message.role || next.authorId !== message.authorId) return true;
  if (next.data.replyTo || hasStamp(next, message)) return true;
  return !isSaid(message) || !isSaid(next);
}

/** Cards stand for themselves. */
const isSaid = ({ role, kind }: Message) => role === 'owner' || kind === 'text' || kind === 'checkin';
