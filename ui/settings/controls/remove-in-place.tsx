import { useEffect, useRef } from 'react';
import { RowButton } from '../../kit/rows.tsx';
import './forms.css';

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
