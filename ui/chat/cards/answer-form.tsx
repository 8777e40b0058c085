import { type FormEvent, useState } from 'react';
import { api } from '../../client/requests/api.ts';
import { Icon } from '../../kit/icon.tsx';
import { useCardRequest } from './use-card-request.ts';
import './answer-form.css';

interface AnswerFormProps {
  questionId: string;
  options: string[];
  onAnswered?: () => void;
}

/** Answers a project's question with one of its options or in the owner's own words. */
export function AnswerForm({ questionId, options, onAnswered }: AnswerFormProps) {
  const { busy, send } = useCardRequest();
  const [draft, setDraft] = useState('');

  async function answer(words: string): Promise<void> {
    if (await send(api.answer(questionId, words.trim()))) onAnswered?.();
  }

  function submit(event: FormEvent): void {
    event.preventDefault();
    if (draft.trim() && !busy) void answer(draft);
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
              onClick={() => answer(option)}
            >
              {option}
            </button>
          ))}
        </div>
      )}
      <form className="answer-form" onSubmit={submit}>
        <input
          value={draft}
          placeholder="Reply…"
          aria-label="Your answer"
          maxLength={8000}
          readOnly={busy}
          onChange={(event) => setDraft(event.target.value)}
        />
        <button
          type="submit"
          className="icon-button"
          aria-label="Send answer"
          disabled={busy || !draft.trim()}
        >
          <Icon name="send" size={18} />
        </button>
      </form>
    </>
  );
}
