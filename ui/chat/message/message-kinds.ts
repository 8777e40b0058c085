import type { ComponentType } from 'react';
import type { MessageKind } from '../../../core/foundation/vocabulary/message-kinds.ts';
import { FolderFilesBlock } from '../attachments/folder-files-block.tsx';
import { ApprovalCard } from '../cards/approval/approval-card.tsx';
import { ConnectCard } from '../cards/connect/connect-card.tsx';
import { FlagCard } from '../cards/flags/flag-card.tsx';
import { FoundCards } from '../cards/found/found-cards.tsx';
import { MailCard } from '../cards/mail/mail-card.tsx';
import { ResultCard, TaskCard } from '../cards/project-cards.tsx';
import { QuestionCard } from '../cards/question-card.tsx';
import { RelayCard } from '../cards/relay-card.tsx';
import { ReminderCard } from '../cards/reminder-card.tsx';
import { SuggestionCard } from '../cards/suggestion-card.tsx';
import type { MessageProps } from '../chat.ts';
import { CallCard } from '../voice/call/call-card.tsx';
import { Notice, Words } from './message-words.tsx';

/** What shows a message of each kind. Cards stand in `../cards/`. */
const SHOWN_BY: { [Kind in MessageKind]: ComponentType<MessageProps<Kind>> } = {
  text: Words,
  checkin: Words,
  notice: Notice,
  task: TaskCard,
  result: ResultCard,
  approval: ApprovalCard,
  question: QuestionCard,
  suggestion: SuggestionCard,
  reminder: ReminderCard,
  connect: ConnectCard,
  cards: FoundCards,
  file: FolderFilesBlock,
  mail: MailCard,
  relay: RelayCard,
  call: CallCard,
  flag: FlagCard,
};

/** A kind that only a newer Kelvo on another device knows is told in its words. */
export const componentOf = (kind: MessageKind) => (SHOWN_BY[kind] ?? Words) as ComponentType<MessageProps>;
