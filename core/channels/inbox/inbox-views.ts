// The inbox as the owner's page gets it.

import type { InboxRecord, InboxSender, InboxSettingsRecord } from './inbox-types.ts';
import type { SourceView } from './sources.ts';

/**
 * These types follow what the functions return, so a field added there reaches the page's types by
 * itself.
 */
export type SenderView = ReturnType<typeof senderView>;
export type ItemView = ReturnType<typeof itemView>;
export type WholeItemView = ReturnType<typeof wholeItemView>;

export interface InboxView {
  sources: SourceView[];
  settings: InboxSettingsRecord;
  /** Newest first. */
  recent: ItemView[];
  senders: { vip: SenderView[]; muted: SenderView[] };
  /** Whether it is quiet `now`, and whether a `parent` says so. */
  quiet: { now: boolean; parent: boolean; start: string | null; end: string | null };
}

/**
 * A sender without a name is shown by the key, and a score of 0.8333 goes out as 0.83.
 */
export function senderView({ key, name, score, opens, replies, muted, vip }: InboxSender) {
  return { key, name: name || key, score: Math.round(score * 100) / 100, opens, replies, muted, vip };
}

/**
 * Fields are picked by name, so a new one in the record stays out until it is added here.
 */
export function itemView(item: InboxRecord) {
  const { id, sourceId, sourceKind, fromName: from, subject, receivedAt, firstSeenAt } = item;
  const { status, importance, reason, oneLine, decidedBy, flagMessageId } = item;
  const message = { id, sourceId, sourceKind, from, subject, receivedAt, firstSeenAt };
  return { ...message, status, importance, reason, oneLine, decidedBy, flagMessageId };
}

/**
 * Adds what the list leaves out: the address, the preview and the sender's key.
 */
export function wholeItemView(item: InboxRecord) {
  const { fromAddress, snippet, senderKey } = item;
  return { ...itemView(item), fromAddress, snippet, senderKey };
}
