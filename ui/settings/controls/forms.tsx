// Asking the owner for something: a few fields, or whether they are sure.

import { type ReactNode, type SubmitEvent, useEffect, useRef, useState } from 'react';
import { errorText } from '../../client/request.ts';
import { Sheet } from '../../kit/controls.tsx';
import { RowButton } from '../../kit/rows.tsx';
import './forms.css';

interface FormSheetProps {
  title: string;
  /** What is said before the fields. */
  lead?: ReactNode;
  /** What the button that sends it says. */
  submit: string;
  /** What it says while the core is asked, where that takes a while. */
  submitting?: string;
  /** What the button that closes it says. */
  cancel?: string;
  /** Whether sending takes something away. */
  danger?: boolean;
  /** False keeps the button disabled. */
  ready?: boolean;
  /** When it works the sheet closes; when the core refuses, its sentence is shown and the fields stay. */
  onSubmit(): Promise<unknown>;
  /** Puts a refusal into words, where the core's own sentence isn't the whole of it. */
  explain?(error: unknown): string;
  /** Another way on, offered below a refusal. */
  whenRefused?: ReactNode;
  onClose(): void;
  /** Fields, each a `<label className="field">`. Without any the sheet is a plain confirmation. */
  children?: ReactNode;
}

export function FormSheet(props: FormSheetProps) {
  const {
    title,
    lead,
    submit,
    submitting = submit,
    cancel = 'Cancel',
    danger,
    ready = true,
    onSubmit,
    explain = errorText,
    whenRefused,
    onClose,
    children,
  } = props;
  const [busy, setBusy] = useState(false);
  const [refusal, setRefusal] = useState<string | null>(null);

  async function send(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    setBusy(true);
    setRefusal(null);
    try {
      await onSubmit();
      onClose();
    } catch (error) {
      setRefusal(explain(error));
    }
    setBusy(false);
  }

  return (
    <Sheet title={title} onClose={onClose}>
      <form className="form" onSubmit={send} onChange={() => setRefusal(null)}>
        {lead && <p className="form-lead">{lead}</p>}
        {children}
        {refusal && (
          <p className="error" role="alert">
            {refusal}
          </p>
        )}
        {refusal && whenRefused}
        <div className="actions">
          <button type="button" className="button" onClick={onClose}>
            {cancel}
          </button>
          <button
            type="submit"
            className={`button ${danger ? 'is-danger' : 'is-main'}`}
            disabled={!ready || busy}
          >
            {busy ? submitting : submit}
          </button>
        </div>
      </form>
    </Sheet>
  );
}

interface RemoveInPlaceProps {
  /** "Delete Notes": names the button and, with a question mark, the question. */
  label: string;
  cancel?: string;
  confirm?: string;
  /** Whether the question is open. The list keeps that, so that only one of its rows asks. */
  isAsked: boolean;
  onAsk(isAsked: boolean): void;
  busy?: boolean;
  onRemove(): void;
}

/** A row's trash button, which asks in its own place before it removes anything. */
export function RemoveInPlace(props: RemoveInPlaceProps) {
  const { label, cancel = 'Cancel', confirm = 'Remove', isAsked, onAsk, busy, onRemove } = props;
  const button = useRef<HTMLButtonElement>(null);
  const wasAsked = useRef(isAsked);

  // The focus stays in this place, whichever of the two stands in it.
  useEffect(() => {
    if (isAsked !== wasAsked.current && document.activeElement === document.body) button.current?.focus();
    wasAsked.current = isAsked;
  }, [isAsked]);

  if (!isAsked) return <RowButton ref={button} icon="trash" label={label} onClick={() => onAsk(true)} />;
  return (
    <fieldset
      className="actions remove-in-place"
      aria-label={`${label}?`}
      onKeyDown={(event) => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        onAsk(false);
      }}
    >
      <button ref={button} type="button" className="button is-small" onClick={() => onAsk(false)}>
        {cancel}
      </button>
      <button type="button" className="button is-danger is-small" disabled={busy} onClick={onRemove}>
        {confirm}
      </button>
    </fieldset>
  );
}
