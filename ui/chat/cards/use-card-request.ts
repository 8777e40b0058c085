import { useState } from 'react';
import { flushSync } from 'react-dom';
import { errorText } from '../../kit/actions/refusal.ts';
import { toast } from '../../kit/actions/toast.tsx';

/**
 * Sends what the owner chose on a card. When that worked, the card stays busy until the core has changed it, so that
 * nothing is chosen twice. A card that has more to choose then calls `release`.
 */
export function useCardRequest() {
  const [busy, setBusy] = useState(false);

  /** Answers whether it worked. */
  async function send(request: Promise<unknown>): Promise<boolean> {
    // The control is about to be disabled and then to go; the card or sheet around it stays, and keeps the focus.
    const control = document.activeElement as HTMLElement | null;
    const around = control?.closest<HTMLElement>('[tabindex="-1"]');
    around?.focus({ preventScroll: true });
    setBusy(true);
    try {
      await request;
      return true;
    } catch (error) {
      toast(errorText(error));
      flushSync(() => setBusy(false));
      if (document.activeElement === around) control?.focus();
      return false;
    }
  }

  return { busy, send, release: () => setBusy(false) };
}
