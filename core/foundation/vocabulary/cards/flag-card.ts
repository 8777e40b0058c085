// What the inbox flags in the chat.

import { truncate } from '../../text/text.ts';
import type { InboxAction, InboxDecision } from '../inbox-words.ts';

export interface FlagCardEntry {
  /** The inbox's own id for the message. */
  itemId: string;
  source: string;
  sourceKind: 'email' | 'whatsapp';
  from: string;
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
  skipped?: Pick<FlagCardEntry, 'itemId' | 'from' | 'subject' | 'decision'>[];
};

/** A flagged message in one sentence. No sign of theirs may end the quote: what follows would be the vorl's own words. */
export function flagLine(kind: string, from: string, subject: string, snippet: string): string {
  const quoted = (text: string, length: number) => text && `“${truncate(withoutQuotes(text), length)}”`;
  const line =
    kind === 'whatsapp'
      ? `${withoutQuotes(from)} messaged you${snippet && `: ${quoted(snippet, 90)}`}`
      : `${withoutQuotes(from)} wrote to you${subject && ` about ${quoted(subject, 80)}`}`;
  return truncate(line, 200);
}
const withoutQuotes = (text: string): string => text.replace(/["“”„‟«»]/g, "'");
