// What the inbox flags in the chat.

import { quoted } from '../../text/quoted.ts';
import { truncate } from '../../text/text.ts';
import type { InboxAction, InboxDecision } from '../inbox-words.ts';

export interface FlagCardEntry {
  /** The inbox's own id for the message. */
  itemId: string;
  source: string;
  sourceKind: 'email' | 'whatsapp';
  /** What they call themselves */
  from: string;
  fromAddress?: string;
  subject: string;
  snippet: string;
  importance: number;
  reason: string;
  action: InboxAction;
  /** The whole flag in one sentence. */
  line: string;
  decision?: InboxDecision | 'replied';
  /** The project that drafts the reply. */
  taskId?: string;
}

/** The first entry also stands at its top level. */
export type FlagCardData = Partial<Omit<FlagCardEntry, 'line'>> & {
  items: FlagCardEntry[];
  /** How many more wait for a later card. */
  waiting?: number;
  /** The owner asked for this card. */
  requested?: true;
  /** These two make it a daily summary. */
  digest?: { day: string; looked: number; flagged: number; skipped: number };
  skipped?: Pick<FlagCardEntry, 'itemId' | 'from' | 'fromAddress' | 'subject' | 'decision'>[];
};

/** A flagged message in one sentence. */
export function flagLine(kind: string, from: string, subject: string, snippet: string): string {
  const line =
    kind === 'whatsapp'
      ? `${from} messaged you${snippet && `: ${quoted(truncate(snippet, 90))}`}`
      : `${from} wrote to you${subject && ` about ${quoted(truncate(subject, 80))}`}`;
  return truncate(line, 200);
}
