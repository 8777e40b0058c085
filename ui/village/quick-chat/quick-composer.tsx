import { type KeyboardEvent, type SyntheticEvent, useEffect, useRef, useState } from 'react';
import { SendButton } from '../../chat/composer/composer.tsx';
import { joinDrafts } from '../../chat/composer/composer-memory.ts';
import { ApiError } from '../../client/request.ts';
import { api } from '../../client/requests/api.ts';
import { ErrorLine } from '../../kit/actions/error-line.tsx';
import { isComposing } from '../../kit/device/keyboard.ts';
import { hasFinePointer } from '../../kit/device/platform.ts';

/** Plain words only, and no draft is kept: the full chat may be open beside it with one of its own. */
export function QuickComposer({ vorlId, name }: { vorlId: string; name: string }) {
  const [text, setText] = useState('');
  const [sending, setSending] = useState(false);
  const [problem, setProblem] = useState('');
  const field = useRef<HTMLTextAreaElement>(null);
  const focus = () => field.current?.focus({ preventScroll: true });

  useEffect(() => {
    if (hasFinePointer()) field.current?.focus({ preventScroll: true });
  }, []);

  async function send(event: SyntheticEvent): Promise<void> {
    event.preventDefault();
    const words = text.trim();
    if (!words || sending) return;
    setText('');
    setProblem('');
    setSending(true);
    try {
      await api.send(vorlId, words);
    } catch (error) {
      setText((typed) => joinDrafts(words, typed));
      setProblem(error instanceof ApiError ? error.message : "Couldn't send that.");
    }
    setSending(false);
    focus();
  }

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Enter' && !event.shiftKey && !isComposing(event.nativeEvent)) void send(event);
  }

  return (
    <form className="quick-composer" onSubmit={send}>
      <ErrorLine>{problem}</ErrorLine>
      <div className="composer-field" data-text={text}>
        <textarea
          ref={field}
          rows={1}
          value={text}
          placeholder={`Message ${name}`}
          aria-label={`Message ${name}`}
          enterKeyHint="send"
          onChange={({ target }) => setText(target.value)}
          onKeyDown={onKeyDown}
        />
        {text.trim() && !sending && <SendButton />}
      </div>
    </form>
  );
}
