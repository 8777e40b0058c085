import { useEffect } from 'react';
import { api } from '../client/requests/api.ts';
import { whenOwnerReturns } from '../client/stores/shared-store.ts';

const SEEN_PING_EVERY_MS = 600_000;
const SEEN_PING_GAP_MS = 300_000;

/** Tells the core now and then that the owner is looking, so that no vorl thinks them away. */
export function useSeenPings(): void {
  useEffect(() => {
    let pingedAt = 0;
    function ping(): void {
      if (document.hidden || Math.abs(Date.now() - pingedAt) < SEEN_PING_GAP_MS) return;
      pingedAt = Date.now();
      // The next one will do as well.
      api.seen().catch(() => undefined);
    }
    ping();
    const repeat = setInterval(ping, SEEN_PING_EVERY_MS);
    const stopWatching = whenOwnerReturns(ping);
    return () => {
      clearInterval(repeat);
      stopWatching();
    };
  }, []);
}
