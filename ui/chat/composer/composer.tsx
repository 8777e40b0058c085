/*
 * Offers the field in which a message is written, along with its files, its reply and the marks on
 * pasted parts, and leaves the sending itself to the `send` it is given. The draft moves to
 * `sending` for as long as the request runs, and both are saved together. Success takes the sent
 * words out of the stored draft, and failure puts them back before anything typed since.
 */
import {
  type ChangeEvent,
  type KeyboardEvent,
  type ReactNode,
  type RefObject,
  type SubmitEvent,
  useEffect,
  useState,
} from 'react';
import { trimmed } from '../../../core/foundation/text/pasted.ts';
import { LONGEST_MESSAGE } from '../../../core/foundation/vocabulary/message-data.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { errorText } from '../../kit/actions/refusal.ts';
import { toast } from '../../kit/actions/toast.tsx';
import { isComposing } from '../../kit/device/keyboard.ts';
import { hasFinePointer } from '../../kit/device/platform.ts';
import { Icon } from '../../kit/icon.tsx';
import { Spinner } from '../../kit/states/loading.tsx';
import { UploadTray } from '../attachments/upload/upload-tray.tsx';
import type { Uploads } from '../attachments/upload/use-uploads.ts';
import { useLetters } from '../frame/chat-keys.ts';
import { ReplyBar } from '../message/message-shell.tsx';
import { forgetSent, readDraft, saveDraft } from './composer-memory.ts';
import { type Draft, EMPTY, together } from './draft.ts';
import { useDraft } from './use-draft.ts';
import './composer.css';

/** What a chat gives its composer. */
export interface ComposerPlace {
  field: RefObject<HTMLTextAreaElement | null>;
  /** The message that the next one answers. */
  replyTo: Message | null;
  onReplyTo(change: (chosen: Message | null) => Message | null): void;
  onSend(): void;
}

interface ComposerProps extends ComposerPlace {
  chatId: string;
  /** Who the owner writes to. */
  name: string;
  /**
   * Gets the words with their pasted spans and the id of the answered message, but not the files.
   * It has to reject on failure, since only that brings the words back.
   */
  send(words: Draft, replyTo: string | undefined): Promise<unknown>;
  /** Called when the owner seems about to write. */
  onBegin?: () => void;
  /** Stands where the send button comes when there is something to send. */
  whenEmpty?: ReactNode;
  /** The files that go with the next message. */
  uploads?: Uploads;
  children?: ReactNode;
}

/** Where the owner writes. It keeps its words to itself, so that typing redraws nothing else. */
export function Composer({
  chatId,
  name,
  send,
  onBegin,
  whenEmpty,
  uploads,
  children,
  ...place
}: ComposerProps) {
  const { field, replyTo, onReplyTo, onSend } = place;
  const { draft, setDraft, field: typing } = useDraft(() => readDraft(chatId));
  const { text } = draft;
  // Null, not an empty draft, means that nothing is on its way: a message of files alone has an
  // empty text and must still block a second send.
  const [sending, setSending] = useState<Draft | null>(null);
  const cancelReply = () => onReplyTo(() => null);
  const isSending = sending !== null;
  // Files are enough for a message, even when the text is blank.
  const hasSomething = Boolean(text.trim() || uploads?.items.length);

  // What is on its way counts as unsent until the core has it.
  useEffect(() => saveDraft(chatId, together(sending ?? EMPTY, draft)), [chatId, sending, draft]);
  useEffect(() => {
    if (hasFinePointer()) field.current?.focus();
  }, [field]);
  useLetters(field);

  async function sendChatMessage(event?: SubmitEvent): Promise<void> {
    event?.preventDefault();
    // Trims text and spans together, so that the marks still fit the words once blanks are gone
    // from the start.
    const words = trimmed(text, draft.pasted);
    if (!hasSomething || isSending) return;
    // Enter bypasses the disabled button, so the hold-up is checked here as well. Like the check
    // of the length, it comes before the draft is cleared, and nothing is lost.
    if (uploads?.holdUp) return toast(uploads.holdUp);
    if (words.text.length > LONGEST_MESSAGE)
      return toast("That's too long for one message. Send it in parts.");
    setDraft(EMPTY);
    setSending(words);
    cancelReply();
    onSend();
    try {
      await send(words, replyTo?.id);
      // Works because the words on their way were saved in front of the newer ones: with "Hi" sent
      // and "and you" typed since, the stored "Hi\nand you" shrinks to "and you". It goes by the
      // stored draft and not by this component's state, which may be gone by now.
      forgetSent(chatId, words.text);
    } catch (error) {
      // Uses the draft as it is now, not as it was when sending began, or whatever was typed
      // meanwhile would be overwritten.
      setDraft((typed) => together(words, typed));
      onReplyTo((chosen) => chosen ?? replyTo);
      toast(errorText(error));
    }
    setSending(null);
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'Escape') cancelReply();
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      void sendChatMessage();
    }
  }

  // Takes the place of the `onChange` that `typing` brings, so it must pass the event on, or the
  // draft would never change.
  function onChange(event: ChangeEvent<HTMLTextAreaElement>): void {
    if (!text) onBegin?.();
    typing.onChange(event);
  }

  // The spread of `typing` comes first, so that the props after it win. The spinner, the send
  // button and `whenEmpty` share one place, and only one of them shows at a time.
  return (
    <form className="composer" onSubmit={sendChatMessage}>
      {replyTo && <ReplyBar message={replyTo} onCancel={cancelReply} />}
      {uploads && <UploadTray {...uploads} />}
      {children}
      <div className="composer-field" data-text={text}>
        <textarea
          {...typing}
          ref={field}
          rows={1}
          placeholder="Message"
          aria-label={`Message ${name}`}
          enterKeyHint="send"
          onChange={onChange}
          onFocus={onBegin}
          onKeyDown={onKeyDown}
        />
        {isSending && <Spinner label="Sending" />}
        {!isSending && (hasSomething ? <SendButton uploads={uploads} /> : whenEmpty)}
      </div>
    </form>
  );
}

/** Pressing it leaves the focus in the field, and so a phone's keyboard open. */
export function SendButton({ uploads }: { uploads?: Uploads }) {
  // Disabled by any hold-up, while the hint appears only for files that are still uploading.
  return (
    <button
      type="submit"
      className="send-button"
      aria-label="Send"
      disabled={Boolean(uploads?.holdUp)}
      title={uploads?.busy ? 'Waiting for your files to upload' : undefined}
      onMouseDown={(event) => event.preventDefault()}
    >
      <Icon name="send" />
    </button>
  );
}
