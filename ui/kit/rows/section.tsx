import { type ReactNode, useId } from 'react';
import { Icon } from '../icon.tsx';
import './section.css';

interface SectionProps {
  title?: string;
  /** What a screen reader calls it, where another section has the same title. */
  label?: string;
  /** Names the title, for an address that leads here. */
  id?: string;
  /** It belongs to the section before it, and has the smaller title. */
  minor?: boolean;
  /** What is said before the rows. */
  lead?: ReactNode;
  /** A small button beside the title. */
  action?: ReactNode;
  /** What is said below the rows. */
  note?: ReactNode;
  /** The rows; without any, only the title and the note are shown. */
  children?: ReactNode;
}

/** Rows on one card, under a title. */
export function Section({ title, label, id, minor, lead, action, note, children }: SectionProps) {
  const ownId = useId();
  const titleId = id ?? ownId;
  const Heading = minor ? 'h3' : 'h2';
  return (
    <section className="section" aria-label={label} aria-labelledby={title && !label ? titleId : undefined}>
      {title && (
        <div className="section-head">
          <Heading id={titleId} className="group-title">
            {title}
          </Heading>
          {action}
        </div>
      )}
      {lead && <p className="group-note section-lead">{lead}</p>}
      <div className="group">{children}</div>
      {note && <p className="group-note">{note}</p>}
    </section>
  );
}

/** A section's `action`. Where a page has several, `label` tells a screen reader what is added. */
export function AddButton({ label, onClick }: { label?: string; onClick(): void }) {
  return (
    <button type="button" className="button is-quiet is-small" aria-label={label} onClick={onClick}>
      <Icon name="plus" size={16} /> Add
    </button>
  );
}
