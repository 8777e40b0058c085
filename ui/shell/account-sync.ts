/*
 * Asks for an account sync while the page is visible, through a chain of timeouts that begins on
 * mount and ends on unmount. The owner's return runs the same tick, which replaces the pending
 * timeout, so only one is ever waiting.
 */
import { useEffect } from 'react';
import { accountApi } from '../client/requests/account.ts';
import { whenOwnerReturns } from '../client/stores/shared-store.ts';
import { isPhone } from '../kit/device/platform.ts';

const EVERY_MS = 30_000;
const WITHOUT_ACCOUNT_MS = 300_000;
const LEAST_GAP_MS = 10_000;

/** By itself the core asks the account ever more rarely; while somebody looks, it is asked to do so often. */
export function useAccountSync(): void {
  useEffect(() => {
    if (isPhone()) return;
    let isOver = false;
    let timer: number | undefined;
    let syncedAt = Number.NEGATIVE_INFINITY;

    async function tick(): Promise<void> {
      let delay = EVERY_MS;
      if (!document.hidden && Date.now() - syncedAt >= LEAST_GAP_MS) {
        // Noted before the await, so a return during a slow request doesn't send another within 10
        // seconds.
        syncedAt = Date.now();
        const status = await accountApi.sync().catch(() => null);
        // A failed request counts as signed out: the next try comes after 5 minutes, not 30
        // seconds.
        if (!status?.signedIn) delay = WITHOUT_ACCOUNT_MS;
      }
      clearTimeout(timer);
      // The unmount may fall within the await; without this test a new timer would outlive it.
      if (!isOver) timer = window.setTimeout(tick, delay);
    }

    const stopWatching = whenOwnerReturns(tick);
    void tick();
    return () => {
      isOver = true;
      stopWatching();
      clearTimeout(timer);
    };
  }, []);
}
