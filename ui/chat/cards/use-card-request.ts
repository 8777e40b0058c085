import { useState } from 'react';
import { errorText } from '../../client/request.ts';
import { toast } from '../../kit/toast.tsx';

/**
 * Sends what the owner chose on a card. When that worked, the card stays busy until the core has changed it, so that
 * nothing is chosen twice.
 */
export function useCardRequest() {
  const [isBusy, setIsBusy] = useState(false);

  /** Answers whether it worked. */
  async function send(request: Promise<unknown>): Promise<boolean> {
    setIsBusy(true);
    try {
      await request;
      return true;
    } catch (error) {
      toast(errorText(error));
      setIsBusy(false);
      return false;
    }
  }

  return { isBusy, send };
}
