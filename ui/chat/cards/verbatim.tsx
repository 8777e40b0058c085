import './verbatim.css';

interface VerbatimProps {
  label: string;
  /** For what the owner is asked: what is out of sight could be what does harm. */
  isWhole?: boolean;
  /** What a computer wrote, or reads. */
  isCode?: boolean;
  children: string;
}

/** A text word for word. A long one is scrolled, unless it has to be seen whole. */
export function Verbatim({ label, isWhole, isCode, children }: VerbatimProps) {
  const className = `verbatim${isCode ? ' is-code' : ''}`;
  return isWhole ? (
    <section className={className} aria-label={label}>
      {children}
    </section>
  ) : (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can scroll it
    <section className={`${className} is-scrolled`} aria-label={label} tabIndex={0}>
      {children}
    </section>
  );
}
