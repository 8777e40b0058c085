import { useCallback, useMemo, useRef, useState } from 'react';
import type { Message, Vorl } from '../../core/foundation/records.ts';
import { EmptyState } from '../shell/kit/controls.tsx';
import type { VorlView } from '../shell/live/use-vorl.ts';
import { Avatar } from '../village/avatar/avatar.tsx';
import { type Chat, ChatContext } from './chat.ts';
import { ChatHeader } from './chat-header.tsx';
import { writeOrTurnPages } from './chat-keys.ts';
import { Composer } from './composer.tsx';
import { MessageList } from './message-list.tsx';
import { NewestWords } from './newest-words.tsx';
import { shownMessages } from './shown-messages.ts';
import { useInSight } from './use-in-sight.ts';
import { useToday } from './use-today.ts';
import { VorlAtWork } from './vorl-at-work.tsx';
import './chat-screen.css';

interface ChatScreenProps {
  state: VorlView;
  /** How many messages wait in other chats. */
  unreadElsewhere: number;
  /** Marks the chat as read. */
  onSeen(): void;
}

/** The owner's chat with one vorl. */
export function ChatScreen({ state, unreadElsewhere, onSeen }: ChatScreenProps) {
  const { vorl, thinking, phase } = state;
  const messages = useMemo(() => shownMessages(state.messages), [state.messages]);
  const list = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const [replyTo, setReplyTo] = useState<Message | null>(null);
  const [wanted, setWanted] = useState<string | null>(null);
  const today = useToday();

  const chat = useMemo<Chat>(() => {
    const reply = (message: Message) => {
      setReplyTo(message);
      field.current?.focus();
    };
    return { vorl: vorl as Vorl, today, reply, show: setWanted };
  }, [vorl, today]);
  const showEnd = useCallback(() => list.current?.scrollTo({ top: 0 }), []);
  useInSight(messages.findLast(({ role }) => role === 'vorl')?.id, onSeen);

  if (!vorl) return null;
  const isEmpty = messages.length === 0 && !thinking;
  return (
    <ChatContext value={chat}>
      <section
        className="chat"
        aria-label={`Chat with ${vorl.name}`}
        onKeyDown={(event) => writeOrTurnPages(event, { field: field.current, list: list.current })}
      >
        <ChatHeader {...state} vorl={vorl} unreadElsewhere={unreadElsewhere} />
        {isEmpty ? (
          <EmptyState
            art={<Avatar look={vorl.look} mood={state.mood} size={150} title="" />}
            title={`Say hi to ${vorl.name}`}
          >
            Ask a question, hand over a project, or tell {vorl.name} what to keep an eye on.
          </EmptyState>
        ) : (
          <MessageList
            list={list}
            label={`Messages with ${vorl.name}`}
            messages={messages}
            receipt={phase === 'delivered' ? 'Delivered' : 'Read'}
            hasEarlier={state.hasEarlier}
            loadEarlier={state.loadEarlier}
            wanted={wanted}
            onShown={() => setWanted(null)}
          >
            <VorlAtWork {...state} />
          </MessageList>
        )}
        <NewestWords message={messages.at(-1)} />
        <Composer field={field} replyTo={replyTo} onReplyTo={setReplyTo} onSend={showEnd} />
      </section>
    </ChatContext>
  );
}
