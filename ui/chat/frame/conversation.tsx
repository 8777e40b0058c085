import { type ReactNode, type RefObject, useCallback, useMemo, useRef, useState } from 'react';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import type { ReadingPlace } from '../../client/live/chat-state.ts';
import { type AnyChat, type Chat, ChatContext } from '../chat.ts';
import type { ComposerPlace } from '../composer/composer.tsx';
import { glideToEnd } from '../list/glide.ts';
import { MessageList } from '../list/message-list.tsx';
import { NewestWords } from '../list/newest-words.tsx';
import { shownMessages } from '../list/shown-messages.ts';
import { useInSight } from '../list/use-in-sight.ts';
import { useToday } from '../list/use-today.ts';
import { turnPages } from './chat-keys.ts';
import './conversation.css';

type Made = 'today' | 'reply' | 'show';

interface ConversationProps {
  /** Who the owner talks with. */
  name: string;
  /** What the messages need to know of those who talk. */
  voices: Omit<Chat, Made> | Omit<AnyChat, Made>;
  /** Oldest first. */
  messages: Message[];
  place: RefObject<ReadingPlace | null>;
  hasEarlier: boolean;
  loadEarlier(): Promise<void> | undefined;
  /** What became of the last message that the owner sent. */
  receipt: string;
  header: ReactNode;
  /** What stands between the header and the messages. */
  banner?: ReactNode;
  /** What stands in place of the list while it is empty. */
  greeting: ReactNode;
  /** Those who talk, below the newest message. */
  atWork: ReactNode;
  composer(place: ComposerPlace): ReactNode;
  /** Marks the chat as read. */
  onSeen(): void;
}

/** A chat from its header to its composer, whoever the owner talks with. */
export function Conversation({ name, voices, onSeen, ...props }: ConversationProps) {
  const messages = useMemo(() => shownMessages(props.messages), [props.messages]);
  const list = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const [replyTo, setReplyTo] = useState<Message | null>(null);
  const [wanted, setWanted] = useState<string | null>(null);
  const today = useToday();

  const chat = useMemo(() => {
    const reply = (message: Message) => {
      setReplyTo(message);
      field.current?.focus();
    };
    return { ...voices, today, reply, show: setWanted };
  }, [voices, today]);
  const showEnd = useCallback(() => glideToEnd(list.current), []);
  useInSight(messages.findLast(({ role }) => role === 'vorl')?.id, onSeen);

  return (
    <ChatContext value={chat}>
      <section
        className="chat"
        aria-label={`Chat with ${name}`}
        onKeyDown={(event) => turnPages(event, { field: field.current, list: list.current })}
      >
        <div className="chat-top">
          {props.header}
          {props.banner}
        </div>
        {(messages.length === 0 && props.greeting) || (
          <MessageList
            list={list}
            place={props.place}
            label={`Messages with ${name}`}
            messages={messages}
            receipt={props.receipt}
            hasEarlier={props.hasEarlier}
            loadEarlier={props.loadEarlier}
            wanted={wanted}
            onShown={() => setWanted(null)}
          >
            {props.atWork}
          </MessageList>
        )}
        <NewestWords message={messages.at(-1)} />
        {props.composer({ field, replyTo, onReplyTo: setReplyTo, onSend: showEnd })}
      </section>
    </ChatContext>
  );
}
