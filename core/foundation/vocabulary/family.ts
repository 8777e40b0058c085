// What a guardian decides for a child's device.

import type { Effect, Level } from './effects.ts';
import type { QuietHours } from './records.ts';

/** What the forms let a guardian enter, and what a child's device takes. */
export const FAMILY_NAME_LENGTH = 40;
export const REMINDER_LENGTH = 200;
export const MOST_CHILD_VORLS = 50;

export type FamilySwitch = 'web' | 'play' | 'shop' | 'checkIns';

export interface PolicyRule {
  effect: Effect;
  level: Level;
}

export interface GuardianRule extends PolicyRule {
  by: string;
}

/** What is about to be done, as a guardian's rules see it. */
export interface Deed {
  effect: Effect;
  app?: string;
  /** Others may read what it holds, whatever its button is called. */
  tellsOthers?: boolean;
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
