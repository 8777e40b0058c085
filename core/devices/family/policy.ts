// What a guardian sets for one child.

import { z } from 'zod';
import { RuntimeError } from '../../foundation/errors.ts';
import { CLOCK_TIME } from '../../foundation/text/local-time.ts';
import { collapseSpaces, firstChars } from '../../foundation/text/text.ts';
import { clamp } from '../../foundation/vocabulary/clamp.ts';
import { EFFECTS, type Effect, RULE_LEVELS } from '../../foundation/vocabulary/effects.ts';
import type { PolicyRule } from '../../foundation/vocabulary/family.ts';
import { FAMILY_NAME_LENGTH, MOST_CHILD_VORLS } from '../../foundation/vocabulary/family.ts';
import type { QuietHours } from '../../foundation/vocabulary/records.ts';

/** 502 stands for trouble with the relay. */
export class FamilyError extends RuntimeError {
  override readonly name = 'FamilyError';
}

/**
 * The type, the schema and the check in `invite` all draw on this list; a new band also needs a
 * row in `AT_FIRST`.
 */
export const AGE_BANDS = ['6-9', '10-12', '13-17'] as const;
export type AgeBand = (typeof AGE_BANDS)[number];

export const nameSchema = z.string().max(FAMILY_NAME_LENGTH);
/**
 * Only the length is checked, so a reader that needs a real date must parse it.
 */
export const instantSchema = z.string().max(40);
/** What is taken for a time of day from the other device. */
export const timeSchema = z.string().regex(/^\d\d:\d\d$/);

const ruleSchema = z.object({
  effect: z.enum(Object.keys(EFFECTS) as Effect[]),
  level: z.enum(RULE_LEVELS),
});

/**
 * One bad rule fails the whole policy. Stored ones aren't parsed with this: `linkFromRow` asks
 * only for a numeric `v`, so rows written before a change here come back as they are.
 */
export const policySchema = z.object({
  /** Rises with every change of the policy or the reminders. */
  v: z.int().min(0),
  guardianName: nameSchema,
  childName: nameSchema,
  ageBand: z.enum(AGE_BANDS),
  maxVorls: z.int().min(0).max(MOST_CHILD_VORLS).nullable(),
  allowWeb: z.boolean(),
  allowPlay: z.boolean(),
  allowShop: z.boolean(),
  allowCheckIns: z.boolean(),
  rules: z.array(ruleSchema).max(20),
  quietHours: z.object({ start: timeSchema, end: timeSchema }).nullable(),
  updatedAt: instantSchema,
});

export type FamilyPolicy = z.infer<typeof policySchema>;
export type PolicyChange = Partial<Omit<FamilyPolicy, 'v' | 'updatedAt'>>;

const never = (...effects: Effect[]): PolicyRule[] => effects.map((effect) => ({ effect, level: 'never' }));

/**
 * `satisfies` checks that each band has a row but keeps the fields' own types, so `defaultPolicy`
 * gets no optional ones. The quiet hours run past midnight, with the start later than the end.
 */
const AT_FIRST = {
  '6-9': {
    maxVorls: 1,
    allowWeb: false,
    allowCheckIns: false,
    rules: [...never('purchase', 'install', 'communicate'), { effect: 'modify', level: 'ask' }],
    quietHours: { start: '19:30', end: '07:00' },
  },
  '10-12': {
    maxVorls: 2,
    allowWeb: true,
    allowCheckIns: true,
    rules: never('purchase', 'install', 'communicate'),
    quietHours: { start: '20:30', end: '07:00' },
  },
  '13-17': {
    maxVorls: 3,
    allowWeb: true,
    allowCheckIns: true,
    rules: never('purchase', 'install'),
    quietHours: { start: '22:00', end: '07:00' },
  },
} satisfies Record<AgeBand, PolicyChange>;

export function defaultPolicy(
  who: Pick<FamilyPolicy, 'ageBand' | 'childName' | 'guardianName'>,
  now: Date,
): FamilyPolicy {
  const limits = { allowPlay: true, allowShop: true, ...AT_FIRST[who.ageBand] };
  return { v: 1, ...who, ...limits, updatedAt: now.toISOString() };
}

/** The next version. A new age changes how the vorls talk, and none of the limits. */
export function changePolicy(policy: FamilyPolicy, change: PolicyChange, now: Date): FamilyPolicy {
  // Defaults apply only to undefined, so a null for `maxVorls` or `quietHours` counts as a change
  // and is kept.
  const { maxVorls = policy.maxVorls, rules = policy.rules, quietHours = policy.quietHours } = change;
  // The version rises even when nothing differs. A count of 2.6 becomes 3 and -1 becomes 0; an
  // unknown age keeps the old one, and quiet hours with a bad time become null.
  return {
    v: policy.v + 1,
    guardianName: cleanFamilyName(change.guardianName, policy.guardianName),
    childName: cleanFamilyName(change.childName, policy.childName),
    ageBand: AGE_BANDS.find((band) => band === change.ageBand) ?? policy.ageBand,
    maxVorls: maxVorls === null ? null : clamp(Math.round(maxVorls), 0, MOST_CHILD_VORLS),
    allowWeb: change.allowWeb ?? policy.allowWeb,
    allowPlay: change.allowPlay ?? policy.allowPlay,
    allowShop: change.allowShop ?? policy.allowShop,
    allowCheckIns: change.allowCheckIns ?? policy.allowCheckIns,
    rules: oneForEachEffect(rules),
    quietHours: quietHours && areClockTimes(quietHours) ? quietHours : null,
    updatedAt: now.toISOString(),
  };
}

/**
 * The fallback is returned uncleaned. It also stands in for an empty name, so in `changePolicy` an
 * emptied name leaves the old one.
 */
export function cleanFamilyName(name: string | undefined, fallback = ''): string {
  return firstChars(collapseSpaces(name ?? ''), FAMILY_NAME_LENGTH) || fallback;
}

/** A later rule for an effect takes the place of the first. */
function oneForEachEffect(rules: PolicyRule[]): PolicyRule[] {
  // A failed parse has no `data`, and the empty list drops that rule alone. The map keeps an
  // effect's first place with its last level: purchase ask, install never, purchase never gives
  // purchase never, install never.
  const known = rules.flatMap((rule) => ruleSchema.safeParse(rule).data ?? []);
  return [...new Map(known.map((rule) => [rule.effect, rule])).values()];
}

const areClockTimes = ({ start, end }: QuietHours) => CLOCK_TIME.test(start) && CLOCK_TIME.test(end);
