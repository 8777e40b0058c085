/*
 * Draws messages that consist of words, with their files, voice note and quote, and the plain
 * notices. `Words` first sorts the attachments into files and the note's recording, then picks the
 * text, and only then splits by writer. The owner's side has the quote above the shell; a vorl's
 * side has the thought before it and the spoken reply after it.
 */
import type { ReactNode } from 'react';
import { plainText } from '../../../core/foundation/text/markdown/markdown-text.ts';
import { attachmentsOf, quoteIn, voiceNoteOf } from '../../../core/foundation/vocabulary/message-data.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { chatPreview } from '../../client/messages/previews.ts';
import { clockTime } from '../../kit/words/times.ts';
import { LightMarkdown, withLinks } from '../../markdown/light-markdown.tsx';
import { attachmentUrl } from '../attachments/addresses.ts';
import { AttachmentList } from '../attachments/attachment-list.tsx';
import { useFilesHere } from '../attachments/use-files-here.ts';
import { type MessageProps, useAnyChat } from '../chat.ts';
import { VoiceOfReply } from '../voice/chat-voice.tsx';
import { VoiceNoteContent } from '../voice/notes/voice-note-bubble.tsx';
import { MessageShell, ThoughtToggle } from './message-shell.tsx';
import './message-words.css';

/** A message that is told in words, in a bubble on its writer's side. */
export function Words({ message }: { message: Message }) {
  const { group } = useAnyChat();
  const note = voiceNoteOf(message.data);
  const attached = attachmentsOf(message.data);
  // The note's recording is played inside the bubble, so it isn't listed as a file too. Without a
  // note the comparison is with undefined, and every attachment stays.
  const files = attached.filter(({ id }) => id !== note?.audio);
  const isHere = useFilesHere(
    message,
    attached.map(({ id }) => id),
  );
  // Until the recording is here, the note is still shown, but with null as its source.
  const recording = attached.find(({ id }) => id === note?.audio && isHere(id));
  const spoken = note && (
    <VoiceNoteContent note={note} source={recording ? attachmentUrl(recording.id) : null} />
  );
  // Blank text falls back to the one-line preview only if there are no files. A blank message with
  // a photo gets false and shows the photo without a bubble, while a lone voice note without a
  // transcript still gets words and so a bubble.
  const words = message.text.trim() ? message.text : files.length === 0 && chatPreview(message);
  if (!words && files.length === 0) return null;
  if (message.role === 'owner') {
    return (
      <>
        <QuoteAbove message={message} />
        <MessageShell message={message}>
          <AttachmentList files={files} isHere={isHere} />
          {words && <Bubble message={message}>{spoken ?? withLinks(words, group?.mark)}</Bubble>}
        </MessageShell>
      </>
    );
  }
  // A vorl's text is rendered as markdown, whereas the owner's, above, only has its links made
  // live and otherwise appears as typed. In both, a voice note takes the place of the text.
  return (
    <>
      <ThoughtToggle thought={message.data.thought} />
      <MessageShell message={message}>
        <AttachmentList files={files} isHere={isHere} />
        {words && (
          <Bubble message={message}>{spoken ?? <LightMarkdown text={words} mark={group?.mark} />}</Bubble>
        )}
      </MessageShell>
      <VoiceOfReply message={message} />
    </>
  );
}

/** Up to three emoji and nothing else: shown large. `\p{RGI_Emoji}` would be shorter, but takes 170 ms to compile. */
const ONLY_EMOJI =
  /^(?:(?:\p{RI}{2}|\p{ExtPict}[\u{FE0F}\p{EMod}]*(?:\u{200D}\p{ExtPict}\u{FE0F}?)*)\s*){1,3}$/u;

/**
 * The emoji test runs on trimmed text and is skipped for voice notes. Three thumbs pass and four
 * don't; a flag, which is two regional indicators, counts as one, and so does a family joined by
 * zero-width joiners.
 */
export function Bubble({ message, children }: { message: Message; children: ReactNode }) {
  const { nameOf } = useAnyChat();
  return (
    <div
      className="bubble"
      title={clockTime(message.createdAt)}
      dir="auto"
      data-emoji={(!message.data.voiceNote && ONLY_EMOJI.test(message.text.trim())) || undefined}
    >
      {/* With a direction of its own it has no say in that of the words. */}
      <span className="for-screen-readers" dir="ltr">
        {message.role === 'owner' ? 'You' : nameOf(message.authorId)}:{' '}
      </span>
      {children}
    </div>
  );
}

/** The message that the owner answered. */
function QuoteAbove({ message }: { message: Message }) {
  const { nameOf, show } = useAnyChat();
  const quote = quoteIn(message.data);
  if (!quote) return null;
  // The quote keeps its own copy of the text, so it can be drawn without finding the message; the
  // id is needed only for the jump. A vorl's markdown is flattened here, the owner's text isn't.
  const { id, role, text, by } = quote;
  return (
    <button type="button" className="quote" onClick={() => show(id)}>
      <strong>{role === 'owner' ? 'You' : nameOf(by)}</strong>
      <span>{role === 'owner' ? text : plainText(text)}</span>
    </button>
  );
}

/** What happened, said by nobody. */
export const Notice = ({ message }: MessageProps<'notice'>) => (
  <div className="notice">
    <p>{message.text}</p>
  </div>
);
