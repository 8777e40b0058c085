// What the inbox flagged, as its messages carry it, and the words around the inbox.

import { isRecord } from '../../../core/foundation/text/json.ts';
import { collapseSpaces } from '../../../core/foundation/text/text.ts';
import {
  type FlagCardData,
  type FlagCardEntry,
  flagLine,
} from '../../../core/foundation/vocabulary/cards/flag-card.ts';
import type { InboxAction } from '../../../core/foundation/vocabulary/inbox-words.ts';
import { INBOX_ACTIONS, INBOX_DECISIONS } from '../../../core/foundation/vocabulary/inbox-words.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import type { Stored } from '../../../core/foundation/vocabulary/stored.ts';
import { clipText, listOf, numberOrNull, oneOf } from './values.ts';

const CHOICES = [...INBOX_DECISIONS, 'replied'] as const;

/** How each kind of source is drawn. */
export const INBOX_SOURCE_SIGNS = {
  email: { icon: 'mail', tone: 'blue' },
  whatsapp: { icon: 'chat', tone: 'green' },
  other: { icon: 'chat', tone: 'muted' },
} as const;

export interface FlagEntry {
  itemId: string;
  kind: 'email' | 'whatsapp' | 'other';
  from: string;
  subject: string;
  snippet: string;
  urgent: boolean;
  reason: string;
  action: InboxAction;
  /** The whole flag in one sentence. */
  line: string;
  /** What the owner did about it. */
  choice: (typeof CHOICES)[number] | null;
  taskId: string | null;
}

export interface SkippedEntry {
  itemId: string;
  from: string;
  subject: string;
  flagged: boolean;
}

export interface Flags {
  entries: FlagEntry[];
  /** How many more wait to be shown. */
  waiting: number;
  /** The owner asked for this look. */
  asked: boolean;
  /** Only in a daily summary. */
  digest: { looked: number; flagged: number; skipped: number } | null;
  skipped: SkippedEntry[];
  text: string;
}

export function readFlags(message: Pick<Message<'flag'>, 'text' | 'data'>): Flags {
  const data: Message<'flag'>['data'] = isRecord(message.data) ? message.data : {};
  const items = listOf(data.items);
  const digest = digestOf(data.digest);
  return {
    // A single flag may stand in the data itself.
    entries: (items.length > 0 ? items.slice(0, 12) : [data]).flatMap((item) => readFlagEntry(item) ?? []),
    waiting: countOf(data.waiting) ?? 0,
    asked: data.requested === true,
    digest,
    skipped: digest ? listOf(data.skipped).flatMap(readSkipped).slice(0, 60) : [],
    text: cleanSnippet(message.text, 300),
  };
}

export function readFlagEntry(value: unknown): FlagEntry | null {
  if (!isRecord(value)) return null;
  const entry: Stored<FlagCardEntry> = value;
  const kind = oneOf(['email', 'whatsapp'], entry.sourceKind) ?? 'other';
  const from = cleanSnippet(entry.from, 80);
  const subject = cleanSnippet(entry.subject, 160);
  const snippet = cleanSnippet(entry.snippet, 200);
  const line = cleanSnippet(entry.line, 220);
  if (!line && !from && !subject && !snippet) return null;
  return {
    itemId: idOf(entry.itemId),
    kind,
    from,
    subject,
    snippet,
    urgent: entry.importance === 3,
    reason: cleanSnippet(entry.reason, 100),
    action: oneOf(INBOX_ACTIONS, entry.action) ?? 'read',
    line: line || flagLine(kind, from || 'Someone', subject, snippet),
    choice: oneOf(CHOICES, entry.decision),
    taskId: idOf(entry.taskId) || null,
  };
}

function digestOf(value: unknown): Flags['digest'] {
  if (!isRecord(value)) return null;
  const digest: Stored<FlagCardData['digest']> = value;
  const [looked, flagged, skipped] = [digest.looked, digest.flagged, digest.skipped].map(countOf);
  if (looked == null || flagged == null || skipped == null) return null;
  return { looked, flagged, skipped };
}

function readSkipped(value: unknown): SkippedEntry[] {
  const entry: Stored<FlagCardEntry> = isRecord(value) ? value : {};
  if (!idOf(entry.itemId)) return [];
  return [
    {
      itemId: idOf(entry.itemId),
      from: cleanSnippet(entry.from, 80) || 'Someone',
      subject: cleanSnippet(entry.subject, 160),
      flagged: entry.decision === 'important',
    },
  ];
}

const idOf = (value: unknown): string => (typeof value === 'string' ? value.trim().slice(0, 200) : '');

function countOf(value: unknown): number | null {
  const count = numberOrNull(value);
  return count !== null && count >= 0 ? Math.floor(count) : null;
}

/** Words from outside on one line, without the characters that hide or turn text around. */
export function cleanSnippet(value: unknown, max: number): string {
  if (typeof value !== 'string') return '';
  const visible = value
    .slice(0, 4 * max)
    .replace(/\p{Cc}/gu, ' ')
    .replace(/\p{Cf}/gu, '');
  return clipText(collapseSpaces(visible), max) ?? '';
}

/** What a flag says once the owner chose. */
export function flagChoiceText({ choice, from }: Pick<FlagEntry, 'choice' | 'from'>): string {
  if (choice === 'replied') return "Drafting a reply. You'll be asked before anything is sent.";
  if (choice === 'not_important') return 'Marked not important.';
  if (choice === 'important') return 'You said this matters.';
  if (choice === 'mute_sender')
    return `Won't flag ${shortSender(from)} any more. You can change this in Settings.`;
  return '';
}

export function shortSender(from: string): string {
  if (!from) return 'them';
  const isAddress = /[@\p{Nd}]/u.test(from);
  return isAddress ? from.slice(0, 40) : (from.split(' ')[0] ?? '').slice(0, 24);
}

interface CheckedSource {
  enabled: boolean;
  lastCheckedAt: string | null;
  error: string | null;
}

/** How the last look at an inbox went; `ago` words the time. */
export function inboxCheckText(
  { enabled, lastCheckedAt, error }: CheckedSource,
  ago: (instant: string) => string,
): { text: string; problem: boolean } {
  if (error) {
    const why = cleanSnippet(error, 160).replace(/[.!]+$/, '');
    return { text: `Couldn't check just now${why ? `: ${why}` : ''}.`, problem: true };
  }
  if (!enabled) return { text: 'Not looking at this one.', problem: false };
  if (!lastCheckedAt) return { text: "Hasn't looked yet.", problem: false };
  return { text: `Last looked ${ago(lastCheckedAt).replace('Yesterday', 'yesterday')}.`, problem: false };
}
