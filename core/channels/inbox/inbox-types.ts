// What feeds the inbox, and what it keeps.

import type { FlagCardEntry } from '../../foundation/vocabulary/cards/flag-card.ts';
import type { InboxAction } from '../../foundation/vocabulary/inbox-words.ts';
import type { QuietHours } from '../../foundation/vocabulary/records.ts';

export type SourceKind = FlagCardEntry['sourceKind'];

/** Knows the places where messages reach a vorl's owner. It is asked again before every look. */
export interface InboxSourceProvider {
  sourcesFor(vorlId: string): InboxSource[] | Promise<InboxSource[]>;
}

export interface InboxSource {
  /** Unique among the vorl's sources. */
  id: string;
  kind: SourceKind;
  label: string;
  /** How long a poll may take, where 20 seconds won't do. */
  timeoutMs?: number;
  /** What is to be judged; bringing a message again does no harm. The owner reads the words of its failure. */
  poll(signal: AbortSignal): InboxItem[] | Promise<InboxItem[]>;
  /** For a source that brings each message only once: called in the transaction that stores what `poll` brought. */
  keepPlace?(): void;
  /** For a source that knows some senders by their names alone: whether several have this one. */
  isShared?(name: string): Promise<boolean>;
}

/** A message as its source brings it, written by a stranger. */
export interface InboxItem {
  sourceId: string;
  /** The source's own id for it: what keeps it from being judged twice. */
  itemId: string | number;
  /** A name, or an address or number where there is none. */
  from: string;
  fromAddress?: string;
  subject?: string;
  snippet: string;
  /** Without one, it counts as received now. */
  receivedAt?: string;
  unread: boolean;
  /** The source knows that a machine sent it. */
  automated?: boolean;
  threadKey?: string;
  /** The owner has answered it. */
  replied?: boolean;
  /** The owner has written to its sender before. */
  fromKnown?: boolean;
}

/** A message after cleaning. */
export interface CleanItem {
  itemId: string;
  fromName: string;
  fromAddress: string;
  senderKey: string;
  subject: string;
  snippet: string;
  receivedAt: string;
  unread: boolean;
  automated: boolean;
  threadKey: string | null;
  replied: boolean;
}

/** What was made of a message. */
export interface Judgement {
  /** `new` waits for the brain or for a card; `seen` had been read before the inbox found it. */
  status: 'new' | 'flagged' | 'skipped' | 'seen' | 'muted';
  /** 0 ignore, 1 can wait, 2 worth telling, 3 should know now. */
  importance: number;
  reason: string;
  oneLine: string;
  action: InboxAction;
  flagMessageId: string | null;
  /** Null while it waits for the brain. */
  decidedBy: 'rules' | 'brain' | 'owner' | null;
  decidedAt: string | null;
  /** Answers of the brain that had nothing usable for it. */
  attempts: number;
  /** The day of the summary that counted it. */
  digested: string | null;
}

export interface InboxRecord extends CleanItem, Judgement {
  id: string;
  vorlId: string;
  sourceId: string;
  sourceKind: SourceKind;
  /** All messages of one poll share it. */
  firstSeenAt: string;
  firstLook: boolean;
}

export interface InboxSourceState {
  label: string;
  enabled: boolean;
  lastCheckedAt: string | null;
  lastOkAt: string | null;
  error: string | null;
  /** In a row. */
  failures: number;
  /** Null when it is due now. */
  nextPollAt: string | null;
}

export interface SenderFacts {
  /** How much the owner cares, from 0 to 1. */
  score: number;
  /** Their messages that were found read, and answered. */
  opens: number;
  replies: number;
  muted: boolean;
  vip: boolean;
}

export interface InboxSender extends SenderFacts {
  vorlId: string;
  key: string;
  name: string;
}

export const DEFAULT_SENDER_SCORE = 0.5;

export const DEFAULT_SENDER_FACTS: SenderFacts = {
  score: DEFAULT_SENDER_SCORE,
  opens: 0,
  replies: 0,
  muted: false,
  vip: false,
};

export interface InboxSettingsRecord {
  enabled: boolean;
  quietHours: QuietHours | null;
  /** The owner's hour from which the daily summary may go out. */
  digestHour: number | null;
  sensitivity: 'important' | 'urgent';
}

export const DEFAULT_INBOX_SETTINGS: InboxSettingsRecord = {
  enabled: false,
  quietHours: { start: '21:00', end: '08:00' },
  digestHour: null,
  sensitivity: 'important',
};
