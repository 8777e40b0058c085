import { isRecent } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { RuntimeState } from './state.ts';

/** The owner has to be silent for this long before the vorls tidy up. */
const AWAY_AFTER_MS = 120_000;

type Needs = { state: RuntimeState; store: Store };

/** Nobody talks, and the owner has been silent for a while. */
export function ownerIsAway(needs: Needs, now: Date): boolean {
  return !needs.state.busy && !ownerWroteWithin(AWAY_AFTER_MS, needs, now);
}

/** In any chat, on any device. */
export function ownerWroteWithin(spanMs: number, { state, store }: Needs, now: Date): boolean {
  // After the clock was set back, messages are stamped ahead of it: only the state knows when the last one came.
  return isRecent(spanMs, state.ownerWroteAt, now) || isRecent(spanMs, store.lastOwnerMessageAt(), now);
}
