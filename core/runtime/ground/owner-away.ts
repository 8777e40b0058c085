import type { Store } from '../../foundation/storage/store.ts';
import type { RuntimeState } from './state.ts';

/** The owner has to be silent for this long before the vorls tidy up. */
const QUIET_AFTER_MS = 120_000;

/** Nobody talks, and the owner has been silent for a while. */
export function isQuiet({ state, store }: { state: RuntimeState; store: Store }, now: Date): boolean {
  if (state.busy) return false;
  const last = store.lastOwnerMessageAt();
  return last === null || now.getTime() - Date.parse(last) >= QUIET_AFTER_MS;
}
