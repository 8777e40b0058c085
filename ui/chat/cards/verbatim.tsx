import './verbatim.css';

/** A text word for word. A long one is scrolled. */
export function Verbatim({ label, children }: { label: string; children: string }) {
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: so that the keyboard can scroll it
    <section className="verbatim is-scrolled" aria-label={label} tabIndex={0}>
      {children}
    </section>
  );
}
