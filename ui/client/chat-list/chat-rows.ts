// The rows of the chat list: one for each vorl and each group.

import type { ChatSummary, GroupSummary } from '../../../api/views.ts';
import { groupLabels, groupTitle, lastLine } from '../../../core/foundation/vocabulary/group-names.ts';
import { attachmentsOf, readFiles } from '../../../core/foundation/vocabulary/message-data.ts';
import type { Message, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import type { Previewed } from '../messages/previews.ts';
import { chatPreview } from '../messages/previews.ts';

/** `at` orders the rows: the time of the last message, or of the beginning. */
export type ChatRow =
  | { kind: 'vorl'; id: string; at: string; summary: ChatSummary }
  | { kind: 'group'; id: string; at: string; summary: GroupSummary };

export function mergeChatRows(chats: ChatSummary[], groups: GroupSummary[]): ChatRow[] {
  const rows: ChatRow[] = [
    ...chats.map((summary) => ({ kind: 'vorl' as const, summary, ...placeOf(summary.vorl, summary.last) })),
    ...groups.map((summary) => ({
      kind: 'group' as const,
      summary,
      ...placeOf(summary.group, summary.last),
    })),
  ];
  return rows.sort((a, b) => (a.at < b.at ? 1 : a.at > b.at ? -1 : 0));
}

export const vorlsOf = (rows: ChatRow[]): Vorl[] =>
  rows.flatMap((row) => (row.kind === 'vorl' ? [row.summary.vorl] : []));

const placeOf = (chat: { id: string; createdAt: string }, last: { at: string } | null) => ({
  id: chat.id,
  at: last?.at ?? chat.createdAt,
});

/** Whether a message shows something of its own, and so counts as news. */
export const hasContent = (message: Previewed): boolean =>
  message.text.trim() !== '' ||
  (message.kind === 'file' && readFiles(message).length > 0) ||
  attachmentsOf(message.data).length > 0;

export const groupName = ({ group, members }: GroupSummary): string =>
  groupTitle(group.name, groupLabels(members));

export function groupPreview({ last, members }: GroupSummary): string {
  if (!last) return 'Say hi!';
  const writer = groupLabels(members).find(({ vorlId }) => vorlId === last.by);
  return lastLine(last.role === 'owner' ? 'You' : (writer?.label ?? null), last.text);
}

/** Whether a message is something new to read. */
export const isArrival = (message: Message): boolean =>
  message.role === 'vorl' && message.kind !== 'notice' && hasContent(message);

/** A vorl's row after a message; `isRead` when the owner is looking at the chat. */
export function withMessage(row: ChatSummary, message: Message, isRead: boolean): ChatSummary {
  return {
    ...row,
    // Neither a project's words nor a notice along the way are the answer.
    thinking:
      message.role === 'owner' || (row.thinking && (message.taskId !== null || message.kind === 'notice')),
    last: hasContent(message)
      ? { role: message.role, kind: message.kind, text: chatPreview(message), at: message.createdAt }
      : row.last,
    unread: row.unread + Number(isArrival(message) && !isRead),
  };
}
