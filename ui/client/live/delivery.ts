// An owner's message is delivered, then read, then answered: a vorl takes a person's time over it.

import { useEffect, useReducer } from 'react';
import { isCallChannel } from '../../../core/foundation/vocabulary/channels.ts';
import { fnv1a, seededRandom } from '../../kit/seeds.ts';

export type DeliveryPhase = 'none' | 'delivered' | 'read' | 'typing';

/** A message that waits for its answer. Rows of the chat list know no channel. */
export interface SentMessage {
  createdAt: string;
  channel?: string;
}

/** The phase now, and the milliseconds until the next one when time alone brings it. */
export function deliveryPhase(
  message: SentMessage | null,
  now: number,
): { phase: DeliveryPhase; change: number | null } {
  if (!message) return { phase: 'none', change: null };
  const sent = Date.parse(message.createdAt);
  if (isCallChannel(message.channel ?? '') || Number.isNaN(sent)) return { phase: 'typing', change: null };

  const { deliveredMs, readMs } = deliveryDelays(message.createdAt);
  const elapsed = Math.max(0, now - sent);
  if (elapsed < deliveredMs) return { phase: 'delivered', change: deliveredMs - elapsed };
  if (elapsed < deliveredMs + readMs) return { phase: 'read', change: deliveredMs + readMs - elapsed };
  return { phase: 'typing', change: null };
}

/** Drawn from the message's time, so that every device shows the same. */
function deliveryDelays(createdAt: string) {
  const random = seededRandom(fnv1a(createdAt));
  const between = (low: number, high: number) => low + Math.floor(random() * (high - low + 1));
  return { deliveredMs: between(5000, 9000), readMs: between(3000, 5000) };
}

/** Tells of each change, and of coming back to the page, whose timers may have slept. Returns its end. */
function watchDeliveryPhase(message: SentMessage | null, changed: () => void): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const waitForChange = () => {
    clearTimeout(timer);
    const { change } = deliveryPhase(message, Date.now());
    if (change !== null) timer = setTimeout(tell, change + 20);
  };
  const tell = () => {
    changed();
    waitForChange();
  };
  const onVisibility = () => {
    if (document.visibilityState === 'visible') tell();
  };

  waitForChange();
  document.addEventListener('visibilitychange', onVisibility);
  return () => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', onVisibility);
  };
}

export function useDeliveryPhase(message: SentMessage | null): DeliveryPhase {
  const [, drawAgain] = useReducer((draws: number) => draws + 1, 0);
  useEffect(() => watchDeliveryPhase(message, drawAgain), [message]);
  return deliveryPhase(message, Date.now()).phase;
}
