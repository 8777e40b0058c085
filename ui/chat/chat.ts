import { createContext, type ReactNode, useContext } from 'react';
import type { GroupLabel } from '../../core/foundation/vocabulary/group-names.ts';
import type { MessageKind } from '../../core/foundation/vocabulary/message-kinds.ts';
import type { Message, Vorl } from '../../core/foundation/vocabulary/records.ts';

/** What the messages of any chat share. */
export interface AnyChat {
  /** A moment of the owner's current day. */
  today: number;
  /** Lets the owner answer this message. */
  reply(message: Message): void;
  /** Brings a message into view. */
  show(messageId: string): void;
  /** What a vorl is called here. In a vorl's own chat, that is always its name. */
  nameOf(vorlId: unknown): string;
  /** Set in a group. */
  group?: {
    labels: GroupLabel[];
    /** Sets off the names of those that a text speaks to. */
    mark(text: string): ReactNode;
    /** Also those that have left, since their words stay. */
    vorls: Vorl[];
  };
}

/** A chat with one vorl. Only there are cards. */
export interface Chat extends AnyChat {
  vorl: Vorl;
}

/** What a card, or whatever else shows one message, is given. */
export interface MessageProps<Kind extends MessageKind = MessageKind> {
  message: Message<Kind>;
}

export const ChatContext = createContext<AnyChat | Chat | null>(null);

export function useAnyChat(): AnyChat {
  const chat = useContext(ChatContext);
  if (!chat) throw new Error('This belongs into a chat.');
  return chat;
}

export function useChat(): Chat {
  const chat = useAnyChat();
  if (!('vorl' in chat)) throw new Error("This belongs into a vorl's own chat.");
  return chat as Chat;
}

/** Whether a message is the newest of its chat. */
export const IsNewest = createContext(false);
