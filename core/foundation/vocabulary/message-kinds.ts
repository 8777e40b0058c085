// The kinds of message, and what each carries in `data`. Its writers are held to this. Its readers check every value, since
// an older Kelvo or another device may have written it.

import type { AlarmData } from './alarm.ts';
import type { ApprovalCardData } from './cards/approval-card.ts';
import type { CallCardData } from './cards/call-card.ts';
import type { ConnectCardData } from './cards/connect-card.ts';
import type { FlagCardData } from './cards/flag-card.ts';
import type { CardsData } from './cards/found-cards.ts';
import type { MailCardData } from './cards/mail-card.ts';
import type { QuestionCardData, ResultCardData, TaskCardData } from './cards/project-cards.ts';
import type { RelayCardData } from './cards/relay-card.ts';
import type { ReminderCardData } from './cards/reminder-card.ts';
import type { SuggestionCardData } from './cards/suggestion-card.ts';
import type { RoundProgress } from './group-names.ts';
import type { Quote, SentAlong, SharedFile, Span, Thought, VoiceReply } from './message-data.ts';

export interface DataOfKind {
  text: OwnerWords & VorlWords & SentAlong;
  checkin: { reason: 'away'; awayMs: number };
  /**
   * `routineId` stands in what tells of a routine or an alarm that the vorl made or changed, and `instructions` in one whose
   * text has only their beginning.
   */
  notice: {
    event?: 'joined' | 'left';
    vorlId?: string;
    routineId?: string;
    instructions?: string;
    /** The message that it only adds something to: neither the list of chats nor its badge tells of it. */
    noteTo?: string;
  };
  approval: ApprovalCardData;
  question: QuestionCardData;
  result: ResultCardData;
  task: TaskCardData;
  call: CallCardData;
  connect: ConnectCardData;
  cards: CardsData;
  file: { files: SharedFile[] };
  flag: FlagCardData;
  mail: MailCardData;
  relay: RelayCardData;
  reminder: ReminderCardData;
  suggestion: SuggestionCardData;
}

export type MessageKind = keyof DataOfKind;

interface OwnerWords extends RoundProgress {
  /** Nobody has answered yet. */
  pending?: boolean;
  /** Another device of the owner is still answering it. */
  answeredElsewhere?: true;
  think?: true;
  replyTo?: Quote;
  pasted?: Span[];
  /** All of it, where the text is only what they said themselves. It is never stored. */
  written?: string;
  /** For whom it is settled, as the owner named them: a message went out for it, or they want none any more. */
  sentFor?: string[];
}

interface VorlWords {
  thought?: Thought;
  /** What Kelvo tells at the end of it: that something isn't done. */
  undone?: string;
  /** The words with which a chat begins. */
  intro?: true;
  /** On a call, the owner spoke before it was all said. */
  talkedOver?: true;
  alarm?: AlarmData;
  voiceReply?: VoiceReply;
  /** In a group, what the writer was called there. */
  authorName?: string;
}

/** What any message can gather once it is in the chat. */
export interface GatheredData {
  /** Emoji by "owner", "vorl" in a vorl's own chat, or a vorl's id. */
  reactions?: Record<string, unknown>;
  feedback?: 1 | -1;
}

type FieldOf<Data> = Data extends unknown ? keyof Data : never;

/**
 * The data of a kind as its readers get it: any field can be missing or wrong. Of a message of any kind one may ask what
 * words can carry, such as files or a quote: a card has none.
 */
export type DataRead<Kind extends MessageKind> = {
  [Field in FieldOf<DataOfKind[Kind | 'text'] | GatheredData>]?: unknown;
};
