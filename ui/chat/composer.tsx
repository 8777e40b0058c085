/*
 * Takes down a message to one vorl and sends it, keeping the unsent words in the browser's memory.
 * On sending, the words move from `text` to `sending`, so the field is free for the next ones
 * while the request runs. If it fails, they come back in front of what was typed meanwhile. The
 * start of writing also gives the brain a signal to warm up, at most once in a set time.
 */
import {
  type ChangeEvent,
  type KeyboardEvent,
  memo,
  type RefObject,
  type SubmitEvent,
  useEffect,
  useRef,
  useState,
} from 'react';
import { LONGEST_MESSAGE } from '../../core/foundation/message-data.ts';
import type { Message } from '../../core/foundation/records.ts';
import { api } from '../shell/client/api.ts';
import { errorText } from '../shell/client/request.ts';
import { Spinner } from '../shell/kit/controls.tsx';
import { Icon } from '../shell/kit/icon.tsx';
import { isComposing } from '../shell/kit/keyboard.ts';
import { toast } from '../shell/kit/toast.tsx';
import { hasFinePointer } from '../shell/platform.ts';
import { useChat } from './chat.ts';
import { forgetSent, joinDrafts, readDraft, readThink, saveDraft, saveThink } from './composer-memory.ts';
import { ReplyBar } from './message-shell.tsx';
import { useInSight } from './use-in-sight.ts';
import './composer.css';

interface ComposerProps {
  field: RefObject<HTMLTextAreaElement | null>;
  /** The message that the next one answers. */
  replyTo: Message | null;
  /**
   * Takes a function of the present choice, not a value, so that a failed send can respect a reply
   * chosen in the meantime.
   */
  onReplyTo(change: (chosen: Message | null) => Message | null): void;
  onSend(): void;
}

/** Where the owner writes. It keeps its words to itself, so that typing redraws nothing else. */
export const Composer = memo(function Composer({ field, replyTo, onReplyTo, onSend }: ComposerProps) {
  const { vorl } = useChat();
  const [text, setText] = useState(() => readDraft(vorl.id));
  // The words on their way, or '' when there are none. It also serves as the lock against a second
  // send.
  const [sending, setSending] = useState('');
  const [thinks, setThinks] = useState(() => readThink(vorl.id));
  const warmUp = useWarmUp(vorl.id);
  const cancelReply = () => onReplyTo(() => null);

  // What is on its way counts as unsent until the core has it.
  useEffect(() => saveDraft(vorl.id, joinDrafts(sending, text)), [vorl.id, sending, text]);
  // Without a fine pointer the field is left alone, as focus would open a phone's keyboard over
  // the chat.
  useEffect(() => {
    if (hasFinePointer()) field.current?.focus();
  }, [field]);

  // Enter gets here without the send button, so blank words and a running send are turned away
  // here too. The length is checked before anything is cleared, and a message that is too long
  // stays in the field.
  async function sendChatMessage(event?: SubmitEvent): Promise<void> {
    event?.preventDefault();
    const words = text.trim();
    if (!words || sending) return;
    if (words.length > LONGEST_MESSAGE) return toast("That's too long for one message. Send it in parts.");
    setText('');
    setSending(words);
    cancelReply();
    onSend();
    try {
      // `replyTo` is still the one from the render in which sending began, though `cancelReply`
      // has already cleared the choice.
      await api.send(vorl.id, words, { replyTo: replyTo?.id, think: thinks || undefined });
      forgetSent(vorl.id, words);
    } catch (error) {
      // The older words go first. Their reply returns only if no other was chosen while the
      // request ran.
      setText((typed) => joinDrafts(words, typed));
      onReplyTo((chosen) => chosen ?? replyTo);
      toast(errorText(error));
    }
    setSending('');
  }

  function onKeyDown(event: KeyboardEvent): void {
    // An Enter that confirms a word in an input method must not send the message.
    if (isComposing(event.nativeEvent)) return;
    if (event.key === 'Escape') cancelReply();
    if (event.key === 'Enter' && !event.shiftKey) {
      event.preventDefault();
      void sendChatMessage();
    }
  }

  function onChange({ target }: ChangeEvent<HTMLTextAreaElement>): void {
    // `text` is still the value from before this change, so this fires on the first letter in an
    // empty field.
    if (!text) warmUp();
    setText(target.value);
  }

  function switchThinking(): void {
    // `thinks` keeps its old value throughout this call, so both lines store the same new one.
    setThinks(!thinks);
    saveThink(vorl.id, !thinks);
    field.current?.focus();
  }

  return (
    <form className="composer" onSubmit={sendChatMessage}>
      {replyTo && <ReplyBar message={replyTo} onCancel={cancelReply} />}
      <ThinkSwitch name={vorl.name} isOn={thinks} onSwitch={switchThinking} />
      <div className="composer-field" data-text={text}>
        <textarea
          ref={field}
          rows={1}
          value={text}
          placeholder="Message"
          aria-label={`Message ${vorl.name}`}
          enterKeyHint="send"
          onChange={onChange}
          onFocus={warmUp}
          onKeyDown={onKeyDown}
        />
        {sending && <Spinner label="Sending" />}
        {text.trim() && !sending && (
          // Pressing it leaves the focus in the field, and so a phone's keyboard open.
          <button
            type="submit"
            className="send-button"
            aria-label="Send"
            onMouseDown={(event) => event.preventDefault()}
          >
            <Icon name="send" />
          </button>
        )}
      </div>
    </form>
  );
});

interface ThinkSwitchProps {
  name: string;
  isOn: boolean;
  onSwitch(): void;
}

function ThinkSwitch({ name, isOn, onSwitch }: ThinkSwitchProps) {
  // Describes the mode that is on, not the one a press would bring.
  const meaning = isOn
    ? `${name} thinks it through before answering, and takes its time over a project. Slower, better for plans and tricky questions.`
    : `${name} answers right away, and projects go quickly.`;
  return (
    <button type="button" className="think-switch" aria-pressed={isOn} title={meaning} onClick={onSwitch}>
      <Icon name={isOn ? 'bulb' : 'bolt'} size={18} />
      {isOn ? 'Think' : 'Fast'}
    </button>
  );
}

const WARM_MS = 20_000;

/** Lets the brain get ready as soon as the owner seems about to write. */
function useWarmUp(vorlId: string): () => void {
  // Lets the first call through. Starting at 0, a call 3,000 ms after the page opened would count
  // as too soon, as 3,000 is less than 20,000.
  const last = useRef(Number.NEGATIVE_INFINITY);
  const warmUp = () => {
    if (performance.now() - last.current < WARM_MS) return;
    // Set before the request, so a failed one also holds back the next for the full time.
    last.current = performance.now();
    // It only saves time.
    api.warm(vorlId).catch(() => {});
  };
  useInSight(vorlId, warmUp);
  return warmUp;
}
