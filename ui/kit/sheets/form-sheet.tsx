import type { ReactNode, SubmitEvent } from 'react';
import { ErrorLine } from '../actions/error-line.tsx';
import { useSubmit } from '../actions/use-action.ts';
import { Sheet } from './sheet.tsx';

export interface FormSheetProps {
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
  /** Fields, each a `<label className="field">`. */
  children?: ReactNode;
}

/** Asks the owner for a few fields. */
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
        <ErrorLine>{refusal}</ErrorLine>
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
