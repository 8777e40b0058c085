import { type ReactNode, useEffect, useRef } from 'react';

interface StepProps {
  title: string;
  lead?: ReactNode;
  picture?: ReactNode;
  wide?: boolean;
  /** What the main button says. */
  next: string;
  /** Going on leaves the step undone, so it isn't the main thing to do. */
  isSkip?: boolean;
  canGoOn?: boolean;
  onNext(): void;
  onBack?: () => void;
  canGoBack?: boolean;
  /** Stands below the main button. */
  otherWay?: ReactNode;
  children?: ReactNode;
}

/** One question at a time, with the ways on and back always at the same place. */
export function Step({
  title,
  lead,
  picture,
  wide = false,
  next,
  isSkip = false,
  canGoOn = true,
  onNext,
  onBack,
  canGoBack = true,
  otherWay,
  children,
}: StepProps) {
  const heading = useRef<HTMLHeadingElement>(null);
  useEffect(() => {
    // A field that wants the focus has taken it by now; otherwise a screen reader begins with the new title.
    if (!heading.current?.closest('form')?.contains(document.activeElement)) heading.current?.focus();
    // The step before may have been scrolled.
    window.scrollTo(0, 0);
  }, []);

  return (
    <form
      className={wide ? 'step is-wide' : 'step'}
      onSubmit={(event) => {
        event.preventDefault();
        if (canGoOn) onNext();
      }}
    >
      <div className="step-content">
        {picture}
        <h1 ref={heading} tabIndex={-1}>
          {title}
        </h1>
        {lead && <p className="step-lead">{lead}</p>}
        {children}
      </div>
      <div className="step-actions">
        {onBack && (
          <button type="button" className="button" disabled={!canGoBack} onClick={onBack}>
            Back
          </button>
        )}
        <button type="submit" className={isSkip ? 'button' : 'button is-main'} disabled={!canGoOn}>
          {next}
        </button>
      </div>
      {otherWay && <div className="step-other-way">{otherWay}</div>}
    </form>
  );
}
