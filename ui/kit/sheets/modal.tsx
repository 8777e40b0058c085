import {
  type ComponentProps,
  type SyntheticEvent,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
} from 'react';
import { createPortal } from 'react-dom';
import { isComposing } from '../device/keyboard.ts';
import './modal.css';

interface ModalProps extends ComponentProps<'div'> {
  onClose(): void;
}

/**
 * A dialog over the whole page. It takes the focus, keeps it inside and gives it back; Escape and a press on the
 * backdrop close it. Name it with `aria-label` or `aria-labelledby`.
 */
export function Modal({ onClose, children, ...attributes }: ModalProps) {
  const dialog = useRef<HTMLDivElement>(null);
  const pressBeganOutside = useRef(false);
  const [opener] = useState(() => document.activeElement);
  const [openersPage] = useState(() => opener?.closest('[tabindex="-1"]'));

  useLayoutEffect(() => {
    if (!dialog.current?.contains(document.activeElement)) dialog.current?.focus({ preventScroll: true });
    return () => {
      // What was done in the dialog may have taken its opener away.
      const before = opener?.isConnected ? opener : openersPage;
      if (before instanceof HTMLElement) before.focus({ preventScroll: true });
    };
  }, [opener, openersPage]);

  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    if (!dialog.current || !isTopmost(dialog.current) || event.defaultPrevented || isComposing(event)) return;
    if (event.key === 'Escape') {
      event.preventDefault();
      onClose();
    }
    if (event.key === 'Tab') keepFocusInside(dialog.current, event);
  });
  useEffect(() => {
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, []);

  return createPortal(
    // biome-ignore lint/a11y/noStaticElementInteractions: the backdrop is for pointers, the keyboard has Escape
    <div
      className="modal"
      role="presentation"
      onPointerDown={(event) => {
        event.stopPropagation();
        pressBeganOutside.current = event.target === event.currentTarget;
      }}
      onClick={(event) => {
        event.stopPropagation();
        if (pressBeganOutside.current) onClose();
      }}
      onDoubleClick={stayInside}
      onContextMenu={stayInside}
      onSubmit={stayInside}
    >
      <div ref={dialog} role="dialog" aria-modal="true" tabIndex={-1} {...attributes}>
        {children}
      </div>
    </div>,
    document.body,
  );
}

/** React hands events of a dialog on to the component that opened it; they are none of its business. */
const stayInside = (event: SyntheticEvent) => event.stopPropagation();

const isTopmost = (dialog: Element) => [...document.querySelectorAll('[aria-modal=true]')].at(-1) === dialog;

const FOCUSABLE =
  'a[href], button:enabled, input:enabled, select:enabled, textarea:enabled, summary, [tabindex="0"]';

function keepFocusInside(dialog: HTMLElement, event: KeyboardEvent) {
  const stops = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (stop) => stop.getClientRects().length,
  );
  const [edge, opposite] = event.shiftKey ? [stops[0], stops.at(-1)] : [stops.at(-1), stops[0]];
  const focused = document.activeElement;
  const staysInside = dialog.contains(focused) && focused !== edge && !(focused === dialog && event.shiftKey);
  if (staysInside && stops.length) return;
  event.preventDefault();
  opposite?.focus();
}
