/*
 * Offers a question's options as chips above a field for free text, and both ways end in the same
 * `answer`. A chip sends its own words at once, past the draft, while the form sends what was
 * typed. While a request is busy, chips and button are disabled and the field is read-only, so one
 * answer goes out at a time.
 */
import type { FormEvent } from 'react';
import { trimmed } from '../../../core/foundation/text/pasted.ts';
import { api } from '../../client/requests/api.ts';
import { Icon } from '../../kit/icon.tsx';
import { type Draft, EMPTY } from '../composer/draft.ts';
import { useDraft } from '../composer/use-draft.ts';
import { useCardRequest } from './use-card-request.ts';
import './answer-form.css';

interface AnswerFormProps {
  questionId: string;
  /**
   * Each one is also its chip's React key, so they have to differ from one another.
   */
  options: string[];
  onAnswered?: () => void;
}

/** Answers a project's question with one of its options or in the owner's own words. */
export function AnswerForm({ questionId, options, onAnswered }: AnswerFormProps) {
  const { busy, send } = useCardRequest();
  const { draft, field } = useDraft(() => EMPTY);

  // Text and pasted parts are trimmed together, so that the two still fit each other. `onAnswered`
  // is called only when the request went through; after a failure the form stays as it is.
  async function answer(words: Draft): Promise<void> {
    const { text, pasted } = trimmed(words.text, words.pasted);
    if (await send(api.answer(questionId, text, pasted))) onAnswered?.();
  }

  // Without `preventDefault` the browser would submit the form itself and reload the page. The
  // checks repeat those of the button, so a submit that doesn't come from it is held to them too.
  function submit(event: FormEvent): void {
    event.preventDefault();
    if (draft.text.trim() && !busy) void answer(draft);
  }

  return (
    <>
      {options.length > 0 && (
        <div className="chips">
          {options.map((option) => (
            <button
              key={option}
              type="button"
              className="chip"
              disabled={busy}
              onClick={() => answer({ text: option, pasted: [] })}
            >
              {option}
            </button>
          ))}
        </div>
      )}
      <form className="answer-form" onSubmit={submit}>
        <input {...field} placeholder="Reply…" aria-label="Your answer" maxLength={8000} readOnly={busy} />
        <button
          type="submit"
          className="icon-button"
          aria-label="Send answer"
          disabled={busy || !draft.text.trim()}
        >
          <Icon name="send" size={18} />
        </button>
      </form>
    </>
  );
}
