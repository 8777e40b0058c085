import type { ReactNode, SubmitEvent } from 'react';
import { useSubmit } from '../../client/use-action.ts';
import { Sheet } from '../../kit/controls.tsx';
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

/** Asks the owner for something: a few fields, or whether they are sure. */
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
    explain,
    whenRefused,
    onClose,
    children,
  } = props;
  const { busy, refusal, clearRefusal, run } = useSubmit(explain);

  async function send(event: SubmitEvent): Promise<void> {
    event.preventDefault();
    await run(() => onSubmit().then(() => onClose()));
  }

  return (
    <Sheet title={title} onClose={onClose}>
      <form className="form" onSubmit={send} onChange={clearRefusal}>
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
