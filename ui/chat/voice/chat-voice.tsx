// What single messages need to know of the rest of their chat to show their voice.

import { createContext, type ReactNode, useContext } from 'react';
import { isCallChannel } from '../../../core/foundation/vocabulary/channels.ts';
import { voiceNoteOf } from '../../../core/foundation/vocabulary/message-data.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { voiceOf } from '../../../core/foundation/vocabulary/voices.ts';
import { useSteady } from '../../kit/use-steady.ts';
import { filesOnThisDevice } from '../attachments/addresses.ts';
import { type MessageProps, useChat } from '../chat.ts';
import { type ReplyInMaking, useVoiceReplies, voiceReplyStatusText } from './notes/voice-replies.ts';
import { ReadAloudButton } from './read-aloud/read-aloud-button.tsx';

/** The lines of all calls, oldest first. */
export const SaidOnCalls = createContext<Message[]>([]);
/** The ids of the written replies to voice notes. */
const Listenable = createContext<string[]>([]);
const InMaking = createContext<ReplyInMaking | null>(null);

const isOnCall = ({ channel }: Message) => isCallChannel(channel);

/** Wraps a vorl's chat, and records the vorl's spoken replies while it is open. */
export function ChatVoice({ messages, children }: { messages: Message[]; children: ReactNode }) {
  const said = useSteady(messages.filter((message) => isOnCall(message) && message.text.trim()));
  const listenable = useSteady(filesOnThisDevice() ? repliesToVoiceNotes(messages) : []);
  return (
    <SaidOnCalls value={said}>
      <Listenable value={listenable}>
        <InMaking value={useVoiceReplies(messages)}>{children}</InMaking>
      </Listenable>
    </SaidOnCalls>
  );
}

function repliesToVoiceNotes(messages: Message[]): string[] {
  let wasSpokenTo = false;
  return messages.flatMap((message) => {
    const { id, role, kind, text, data } = message;
    if (isOnCall(message)) return [];
    if (role === 'owner') wasSpokenTo = voiceNoteOf(data) !== null;
    return wasSpokenTo && role === 'vorl' && kind === 'text' && text.trim() && !voiceNoteOf(data) ? id : [];
  });
}

/** Below a vorl's words: how far their recording is, or the offer to read them out. */
export function VoiceOfReply({ message }: MessageProps) {
  const isListenable = useContext(Listenable).includes(message.id);
  const making = useContext(InMaking);
  if (making?.id === message.id) return <RecordingStatus making={making} />;
  return isListenable && <Listen message={message} />;
}

function RecordingStatus({ making }: { making: ReplyInMaking }) {
  return (
    <p className="below-reply" role="status">
      <span className="spinner" />
      {voiceReplyStatusText(making, useChat().vorl.name)}
    </p>
  );
}

function Listen({ message: { id, text } }: MessageProps) {
  return <ReadAloudButton id={id} text={text} voice={voiceOf(useChat().vorl)} />;
}
