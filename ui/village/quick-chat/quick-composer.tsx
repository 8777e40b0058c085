/*
 * A small message form that empties itself as soon as a send begins, so the owner can go on typing
 * meanwhile. Enter and the form's own submit share one function, and `sending` lets only one
 * message go at a time. If a send fails, its words return to the draft together with whatever was
 * typed since, and the problem shows above the field.
 */
import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { trimmed } from '../../../core/foundation/text/pasted.ts';
import { SendButton } from '../../chat/composer/composer.tsx';
import { EMPTY, together } from '../../chat/composer/draft.ts';
import { useDraft } from '../../chat/composer/use-draft.ts';
import { ApiError } from '../../client/request.ts';
import { api } from '../../client/requests/api.ts';
import { ErrorLine } from '../../kit/actions/error-line.tsx';
import { isComposing } from '../../kit/device/keyboard.ts';
import { hasFinePointer } from '../../kit/device/platform.ts';

/** Plain words only, and no draft is kept: the full chat may be open beside it with one of its own. */
export function QuickComposer({ vorlId, name }: { vorlId: string; name: string }) {
  const { draft, setDraft, field: typing } = useDraft(() => EMPTY);
  const { text } = draft;
  const [sending, setSending] = useState(false);
  const [problem, setProblem] = useState('');
  const field = useRef<HTMLTextAreaElement>(null);
  const focus = () => field.current?.focus({ preventScroll: true });

  useEffect(() => {
    // Skipped on touch screens, where focusing a field tends to bring up the keyboard over the
    // chat.
    if (hasFinePointer()) field.current?.focus({ preventScroll: true });
  }, []);

  async function send(event: SyntheticEvent): Promise<void> {
    event.preventDefault();
    // The pasted parts are kept with the text, since both are sent and both must come back on
    // failure.
    const words = trimmed(text, draft.pasted);
    if (!words.text || sending) return;
    // Cleared before the wait, so what is typed during it belongs to the next message.
    setDraft(EMPTY);
    setProblem('');
    setSending(true);
    try {
      await api.send(vorlId, words.text, { pasted: words.pasted });
    } catch (error) {
      // The updater gets the draft as it is now; `draft` in this closure is still the one from
      // before the send.
      setDraft((typed) => together(words, typed));
      setProblem(error instanceof ApiError ? error.message : "Couldn't send that.");
    }
    // Reached after a failure too, because the catch doesn't throw again.
    setSending(false);
    focus();
  }

  function onKeyDown(event: KeyboardEvent): void {
    // Shift+Enter still makes a new line, and an Enter that only confirms an input method's word
    // doesn't send.
    if (event.key === 'Enter' && !event.shiftKey && !isComposing(event.nativeEvent)) void send(event);
  }

  return (
    <form className="quick-composer" onSubmit={send}>
      <ErrorLine>{problem}</ErrorLine>
      <div className="composer-field" data-text={text}>
        <textarea
          {...typing}
          ref={field}
          rows={1}
          placeholder={`Message ${name}`}
          aria-label={`Message ${name}`}
          enterKeyHint="send"
          onKeyDown={onKeyDown}
        />
        {text.trim() && !sending && <SendButton />}
      </div>
    </form>
  );
}
