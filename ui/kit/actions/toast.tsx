import { useEffect, useState } from 'react';
import './toast.css';

const TOAST_MS = 2400;

let show: ((text: string) => void) | null = null;

/** Says one short thing in passing. Without a `ToastHost` on the page it goes unsaid. */
export const toast = (text: string): void => show?.(text);

export function ToastHost() {
  const [shown, setShown] = useState<{ text: string } | null>(null);

  useEffect(() => {
    show = (text) => setShown({ text });
    return () => {
      show = null;
    };
  }, []);

  useEffect(() => {
    if (!shown) return;
    const timer = setTimeout(() => setShown(null), TOAST_MS);
    return () => clearTimeout(timer);
  }, [shown]);

  // The empty region stays: a screen reader speaks only what changes in a region it already knows.
  return (
    <div className="toast-host" role="status">
      {shown && <p className="toast">{shown.text}</p>}
    </div>
  );
}
