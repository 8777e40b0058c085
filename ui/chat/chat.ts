import { createContext, useContext } from 'react';
import type { Message, Vorl } from '../../core/foundation/records.ts';

/** What the messages and cards of a chat share. */
export interface Chat {
  vorl: Vorl;
  /** A moment of the owner's current day. */
  today: number;
  /** Lets the owner answer this message. */
  reply(message: Message): void;
  /** Brings a message into view. */
  show(messageId: string): void;
}

export const ChatContext = createContext<Chat | null>(null);

export function useChat(): Chat {
  const chat = useContext(ChatContext);
  if (!chat) throw new Error('This belongs into a chat.');
  return chat;
}

/** Whether a message is the newest of its chat. */
export const IsNewest = createContext(false);
