import { useEffect, useRef, useState } from 'react';

/** For buttons that are disabled while their work is under way. That costs them the focus, which they get back here. */
export function useBusy(): [busy: boolean, setBusy: (busy: boolean) => void] {
  const [busy, setBusy] = useState(false);
  const pressed = useRef<Element | null>(null);

  useEffect(() => {
    const isLost = !busy && document.activeElement === document.body;
    if (isLost && pressed.current instanceof HTMLButtonElement)
      pressed.current.focus({ preventScroll: true });
  }, [busy]);

  return [
    busy,
    (begins) => {
      if (begins && !busy) pressed.current = document.activeElement;
      setBusy(begins);
    },
  ];
}
