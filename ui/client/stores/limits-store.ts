// What a guardian allows on this device, for the whole page.

import type { FamilyLimits } from '../../../core/foundation/vocabulary/family.ts';
import { familyApi } from '../requests/family.ts';
import { createSharedStore, whenOwnerReturns } from './shared-store.ts';

const REFRESH_EVERY_MS = 60_000;

/** Until the core has answered nothing is hidden: the core itself keeps to the limits. */
const DEFAULT_LIMITS: FamilyLimits = {
  managed: false,
  guardianName: null,
  vorlsLeft: null,
  maxVorls: null,
  allows: { web: true, play: true, shop: true, checkIns: true },
  rules: [],
  quietHours: null,
};

const limits = createSharedStore<FamilyLimits>(() => {
  void refreshLimits();
  const repeat = setInterval(refreshLimits, REFRESH_EVERY_MS);
  const stopWatching = whenOwnerReturns(refreshLimits);
  return () => {
    clearInterval(repeat);
    stopWatching();
  };
});

/** Without an answer the last one stays. */
export const refreshLimits = (): Promise<void> => familyApi.limits().then(limits.set, () => undefined);

export const useLimits = (): FamilyLimits => limits.use() ?? DEFAULT_LIMITS;

/** Who set the limits, to begin a sentence with. */
export const guardianOf = ({ guardianName }: FamilyLimits): string => guardianName ?? 'A parent';
