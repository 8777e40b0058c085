import { type ReactNode, useId } from 'react';
import { Icon } from '../icon.tsx';
import { Modal } from './modal.tsx';
import './sheet.css';

interface SheetProps {
  title: string;
  onClose(): void;
  /** A control beside the close button. */
  action?: ReactNode;
  children: ReactNode;
}

/** A dialog that rises over the page, with a title and a close button. */
export function Sheet({ title, onClose, action, children }: SheetProps) {
  const titleId = useId();
  return (
    <Modal className="sheet" aria-labelledby={titleId} onClose={onClose}>
      <div className="sheet-head">
        <h2 id={titleId}>{title}</h2>
        {action}
        <button type="button" className="icon-button sheet-close" aria-label="Close" onClick={onClose}>
          <Icon name="x" size={18} />
        </button>
      </div>
      <div className="sheet-body">{children}</div>
    </Modal>
  );
}

interface AlertSheetProps {
  /** What a screen reader calls it. */
  name: string;
  title: string;
  lead: string;
  onClose(): void;
  children: ReactNode;
}

/** A sheet that wants an answer, and so has no close button. */
export function AlertSheet({ name, title, lead, onClose, children }: AlertSheetProps) {
  const leadId = useId();
  return (
    <Modal className="sheet" role="alertdialog" aria-label={name} aria-describedby={leadId} onClose={onClose}>
      <div className="sheet-head">
        <h2>{title}</h2>
      </div>
      <div className="sheet-body form">
        <p id={leadId} className="form-lead">
          {lead}
        </p>
        {children}
      </div>
    </Modal>
  );
}
