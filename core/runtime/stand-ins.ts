// Services that Kelvo doesn't have yet, in their simplest honest form: no guardian, nothing connected.

import type { FamilyLimits, FamilySwitch, GuardianRule } from '../foundation/vocabulary/family.ts';

export const noFamily = {
  managed: () => false,
  allows: (_what: FamilySwitch) => true,
  rules: (): GuardianRule[] => [],
  safetyNote: () => null,
  quietNow: () => false,
  limits: (): FamilyLimits => ({
    managed: false,
    guardianName: null,
    vorlsLeft: null,
    maxVorls: null,
    allows: { web: true, play: true, shop: true, checkIns: true },
    rules: [],
    quietHours: null,
  }),
  reminderDone: (_reminderId: string) => undefined,
};
