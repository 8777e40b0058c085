// What a guardian decides for a child's device.

import type { Effect, Level } from './effects.ts';
import type { QuietHours } from './records.ts';

export type FamilySwitch = 'web' | 'play' | 'shop' | 'checkIns';

export interface PolicyRule {
  effect: Effect;
  level: Level;
}

export interface GuardianRule extends PolicyRule {
  by: string;
}

export interface FamilyLimits {
  managed: boolean;
  guardianName: string | null;
  /** Null when there is no limit. */
  vorlsLeft: number | null;
  maxVorls: number | null;
  allows: Record<FamilySwitch, boolean>;
  rules: PolicyRule[];
  quietHours: QuietHours | null;
}
