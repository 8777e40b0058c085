import { type KeyboardEvent, type MouseEvent, useEffect, useRef, useState } from 'react';
import { useSubmit } from '../actions/use-action.ts';
import type { Question } from '../sheets/confirm-sheet.tsx';
import { Row, RowButton, type RowProps } from './rows.tsx';

interface RemovableRowProps extends RowProps {
  /** Without its question mark, the title names the trash button. */
  question: Question;
}

/** Only one row of the page asks at a time. */
let closeLastQuestion: (() => void) | undefined;

/** A row with a trash button after its controls, which turns the row into the question whether to remove it. */
export function RemovableRow({ question, children, ...row }: RemovableRowProps) {
  const [isAsking, setIsAsking] = useState(false);
  const trash = useRef<HTMLButtonElement>(null);
  const hasAsked = useRef(false);

  // The focus comes back from the question, unless the owner has taken it elsewhere.
  useEffect(() => {
    if (!isAsking && hasAsked.current && document.activeElement === document.body) trash.current?.focus();
    hasAsked.current = isAsking;
  }, [isAsking]);

  const close = () => setIsAsking(false);
  function ask(): void {
    closeLastQuestion?.();
    closeLastQuestion = close;
    setIsAsking(true);
  }

  if (isAsking) return <QuestionRow {...question} onClose={close} />;
  return (
    <Row {...row}>
      {children}
      <RowButton
        ref={trash}
        icon="trash"
        label={question.title.replace(/\?$/, '')}
        title={question.confirm}
        onClick={ask}
      />
    </Row>
  );
}

function QuestionRow(props: Question & { onClose(): void }) {
  const { title, lead, confirm, cancel = 'Cancel', onConfirm, onClose } = props;
  const { busy, refusal, run } = useSubmit();
  const cancelButton = useRef<HTMLButtonElement>(null);
  useEffect(() => cancelButton.current?.focus(), []);

  function remove({ detail: clicks }: MouseEvent): void {
    // This button stands where the trash button stood, so a double click would be its own answer.
    if (clicks > 1) return;
    // It is about to be disabled, and would drop the focus.
    cancelButton.current?.focus();
    void run(() => onConfirm().then(onClose));
  }

  function closeOnEscape(event: KeyboardEvent): void {
    if (event.key !== 'Escape') return;
    event.preventDefault();
    onClose();
  }

  return (
    <Row wraps icon="trash" tint="red" title={title} detail={lead} error={refusal}>
      <fieldset className="row-controls" aria-label={title} onKeyDown={closeOnEscape}>
        <button ref={cancelButton} type="button" className="button is-small" onClick={onClose}>
          {cancel}
        </button>
        <button type="button" className="button is-danger is-small" disabled={busy} onClick={remove}>
          {confirm}
        </button>
      </fieldset>
    </Row>
  );
}
