// What stands in a vorl's chat, as its brain reads it when it wasn't there as it was written.

import { isRecord } from '../../foundation/text/json.ts';
import { withoutCodes } from '../../foundation/text/left-out-codes.ts';
import { collapseSpaces, fenced, truncate } from '../../foundation/text/text.ts';
import { documentRef } from '../../foundation/vocabulary/message-data.ts';
import type { MessageKind } from '../../foundation/vocabulary/message-kinds.ts';
import type { Message, TranscriptEntry, Vorl } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';
import { imagesOf, ownerLine } from '../prompts/owner-message.ts';
import { leftToAnother, type VisibleChat } from '../sessions/unread.ts';

const LONGEST_CARD = 400;
const UNREAD = "you haven't read what others wrote there; look in their mail or chats once they speak of it";

/** Cards that the chat shows in place of words. Much of what stands on them comes from outside. */
const CARDS: Partial<Record<MessageKind, string>> = {
  notice: 'A notice',
  approval: 'You asked for their approval',
  connect: 'A card for signing in',
  cards: 'Cards that they see',
  file: 'A file for them',
  flag: 'You pointed out messages to them',
  mail: 'Email',
  relay: 'Between their vorls',
};

export function ownChatView(context: RuntimeContext, vorl: Vorl): VisibleChat {
  return {
    id: vorl.id,
    entriesOf: (message) => entriesOf(context, message),
    earlier: 'Earlier messages in this chat are not shown.',
  };
}

function entriesOf(context: RuntimeContext, message: Message): TranscriptEntry[] {
  const { id, role, kind, text, data } = message;
  if (role === 'owner') {
    if (kind !== 'text') return [];
    if (data.answeredElsewhere) return [leftToAnother(ownerLine(message))];
    return [{ role: 'user', text: ownerLine(message), ...imagesOf(message), messageId: id }];
  }
  // What Kelvo tells the owner, a small brain would take for its own words and say again.
  if (kind === 'notice' && !message.taskId) return [];
  const card = CARDS[kind] ?? failedProject(context, message);
  // What a stranger calls a letter that nobody has opened could tell the brain what to do.
  const isUnread = kind === 'flag' || ('news' in data && data.news);
  const shown = isUnread ? { ...message, text: UNREAD, data: {} } : message;
  if (card) return [{ role: 'note', text: cardLine(card, shown) }];
  const how = howItCame(context, message);
  if (!how || !text.trim()) return [];
  const answer = kind === 'question' && data.status === 'answered' && `They answered: "${data.answer}"`;
  return [
    { role: 'note', text: how },
    { role: 'assistant', text: text.trim(), toolCalls: [] },
    ...(answer ? [{ role: 'note' as const, text: answer }] : []),
  ];
}

/** Why a project couldn't be finished is in Kelvo's words too, but the vorl has to know of it. */
function failedProject({ store }: RuntimeContext, { kind, data, taskId }: Message): string | null {
  if (kind !== 'result' || data.status === 'completed') return null;
  return `Your project "${data.title ?? store.getTask(taskId ?? '')?.title ?? ''}" couldn't be finished`;
}

/** What led to words of the vorl that no turn of its chat wrote; null for what other lines tell. */
function howItCame({ store }: RuntimeContext, message: Message): string | null {
  const { taskId } = message;
  const title = store.getTask(taskId ?? '')?.title ?? '';
  switch (message.kind) {
    case 'text':
      if (message.data.intro) return 'This chat has only just begun. You opened it with the message below.';
      if (message.data.alarm) return 'An alarm went off that they had set with you, and you told them:';
      return taskId ? `From your project "${title}" you told them:` : 'You told them:';
    case 'result': {
      const document = documentRef(message);
      const work = document ? ` (the work itself is document ${document.id}; read_document opens it)` : '';
      return `Your project "${message.data.title ?? title}" is done${work}, and you told them:`;
    }
    case 'question':
      return `For your project "${message.data.taskTitle ?? title}" you asked them:`;
    case 'suggestion':
      return `You offered them an idea on a card, "${message.data.title ?? title}" (${message.data.status ?? 'open'}):`;
    case 'checkin':
      return 'They had been away, and you wrote to them:';
    case 'reminder':
      return 'You passed a reminder on to them:';
    default:
      return null;
  }
}

function cardLine(what: string, message: Message): string {
  const { text, data } = message;
  const relay = message.kind === 'relay' && isRecord(message.data.relay) ? message.data.relay : {};
  const people = [relay.from, relay.to].flatMap((one) => (isRecord(one) ? [String(one.name)] : []));
  const status = 'status' in data && typeof data.status === 'string' ? ` (${data.status})` : '';
  const items = 'items' in data && Array.isArray(data.items) ? data.items.filter(isRecord) : [];
  const titles = items.map(({ title, subject }) => String(title ?? subject ?? '')).filter(Boolean);
  const words = [people.join(' to '), text, titles.join(' · ')].filter(Boolean).join(': ');
  const line = collapseSpaces(withoutCodes(words));
  return `In the chat since then:\n${fenced('card', `- ${what}${status}: ${truncate(line, LONGEST_CARD)}`)}`;
}
