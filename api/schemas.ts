// What several routes take. Texts may be blank unless a schema says otherwise: the runtime knows what it needs.

import { z } from 'zod';
import { EFFECTS, type Effect, RULE_LEVELS } from '../core/foundation/vocabulary/effects.ts';
import { VORL_TONES } from '../core/foundation/vocabulary/voices.ts';

export const toneSchema = z.enum(VORL_TONES);
/**
 * The cast is needed because Object.keys answers plain strings. An effect added to EFFECTS is
 * accepted here without a change.
 */
export const effectSchema = z.enum(Object.keys(EFFECTS) as Effect[]);
export const levelSchema = z.enum(RULE_LEVELS);

/** The runtime keeps of it what a vorl can wear. */
export const lookSchema = z
  .object({
    shape: z.string(),
    color: z.string(),
    eyes: z.string(),
    glasses: z.string(),
    accessory: z.string(),
    items: z.record(z.string(), z.string()),
  })
  .partial();

/**
 * Hours and minutes take two digits each: 09:00 fits, 9:00 doesn't.
 */
const clockTime = z.string().regex(/^\d\d:\d\d$/, 'Write a time like 21:00.');

/**
 * Partial reaches the outer fields alone: quietHours may be missing or null, but when given it
 * needs both start and end. The interval runs from half an hour to a week, which is 7 × 24 × 60 =
 * 10,080 minutes.
 */
export const proactiveSchema = z
  .object({
    enabled: z.boolean(),
    intervalMinutes: z.int().min(30).max(10_080),
    quietHours: z.object({ start: clockTime, end: clockTime }).nullable(),
    checkIns: z.boolean(),
  })
  .partial();

export const instructionsSchema = z.string().max(8000);
/**
 * At most twelve entries of up to 300 characters; an empty list passes.
 */
export const responsibilitiesSchema = z.array(z.string().max(300)).max(12);

/**
 * These three check length alone, and are shared by regionSchema, where null is allowed, and
 * onboardingSchema, where a field is left out instead.
 */
const country = z.string().max(60);
const currency = z.string().max(8);
const locale = z.string().max(35);

/** Null clears a field. */
export const regionSchema = z
  .object({
    country: country.nullable(),
    currency: currency.nullable(),
    locale: locale.nullable(),
    timezone: z.string().max(64),
  })
  .partial();

/**
 * The owner's name is the one field that has to be there.
 */
export const onboardingSchema = z.object({
  ownerName: z.string().min(1).max(80),
  ownerHandle: z.string().max(40).optional(),
  timezone: z.string().max(64).optional(),
  country: country.optional(),
  currency: currency.optional(),
  locale: locale.optional(),
  vorlName: z.string().max(40).optional(),
  look: lookSchema.optional(),
  tone: toneSchema.optional(),
  instructions: instructionsSchema.optional(),
  responsibilities: responsibilitiesSchema.optional(),
  proactive: proactiveSchema.optional(),
});

/**
 * With the owner's name gone, the fields that remain are all optional, so an empty object is a
 * valid new vorl. Changes to onboardingSchema carry over to this one.
 */
export const newVorlSchema = onboardingSchema.omit({ ownerName: true, ownerHandle: true, timezone: true });

/** The runtime reads the texts. */
export const scheduleSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('once'), at: z.string() }),
  z.object({ kind: z.literal('cron'), expr: z.string() }),
]);
