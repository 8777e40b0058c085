// Attachments over the whole page.

import { type ReactNode, useEffect, useRef, useState } from 'react';
import type { AttachmentRef } from '../../../../core/foundation/vocabulary/message-data.ts';
import { formatBytes } from '../../../client/messages/files.ts';
import { Icon } from '../../../kit/icon.tsx';
import { Modal } from '../../../kit/sheets/modal.tsx';
import { attachmentUrl } from '../addresses.ts';
import './viewer.css';

interface ViewerProps {
  file: AttachmentRef;
  label: string;
  className: string;
  onClose(): void;
  children: ReactNode;
}

/** A dialog with the file's name, its download and the way out in a bar on top. */
export function Viewer({ file: { id, name, bytes }, label, className, onClose, children }: ViewerProps) {
  const close = useRef<HTMLButtonElement>(null);
  // The empty dependency list moves focus to the close button once, when the dialog appears; later
  // renders, such as a step to another picture, leave the focus where it is.
  useEffect(() => close.current?.focus(), []);
  return (
    <Modal className={`viewer ${className}`} aria-label={label} onClose={onClose}>
      <div className="viewer-bar">
        <strong>{name}</strong>
        <small>{formatBytes(bytes)}</small>
        <a
          className="icon-button"
          href={attachmentUrl(id, { download: true })}
          download={name}
          aria-label={`Download ${name}`}
          title="Download"
        >
          <Icon name="download" />
        </a>
        <button
          ref={close}
          type="button"
          className="icon-button"
          aria-label="Close"
          title="Close"
          onClick={onClose}
        >
          <Icon name="x" />
        </button>
      </div>
      {children}
    </Modal>
  );
}

interface LightboxProps {
  pictures: AttachmentRef[];
  start: number;
  onClose(): void;
}

/**
 * Shows one of several pictures in the viewer, with arrow keys and buttons to move between them.
 * It stops at both ends instead of wrapping round.
 */
export function Lightbox({ pictures, start, onClose }: LightboxProps) {
  // The start is read on the first render only; a later change of that prop doesn't move an open
  // lightbox.
  const [at, setAt] = useState(start);
  const last = pictures.length - 1;

  // The listener sits on the window, so the arrows work wherever the focus is in the page. It
  // updates from the current position, not a captured one, and so needs replacing only when the
  // number of pictures changes.
  useEffect(() => {
    const onKeyDown = ({ key }: KeyboardEvent) => {
      if (key === 'ArrowLeft') setAt((shown) => Math.max(0, shown - 1));
      if (key === 'ArrowRight') setAt((shown) => Math.min(last, shown + 1));
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [last]);

  const picture = pictures[at];
  // Covers an empty list, where last is -1, and a start outside the list.
  if (!picture) return null;
  // Builds a button that goes to a given position and is disabled when that lies outside the list:
  // on the first of three pictures, back would lead to -1. A lone picture gets no buttons, as last
  // is then 0.
  const step = (label: string, icon: 'back' | 'chevron', to: number) => (
    <button
      type="button"
      className={`icon-button lightbox-${icon}`}
      aria-label={label}
      disabled={to < 0 || to > last}
      onClick={() => setAt(to)}
    >
      <Icon name={icon} />
    </button>
  );
  return (
    <Viewer file={picture} label={picture.name} className="lightbox" onClose={onClose}>
      <img src={attachmentUrl(picture.id)} alt={picture.name} />
      {last > 0 && step('Previous picture', 'back', at - 1)}
      {last > 0 && step('Next picture', 'chevron', at + 1)}
    </Viewer>
  );
}
