// What a guardian's and a child's device say to each other, and the keys and mailboxes for it.

import { z } from 'zod';
import { concatBytes } from '../../../foundation/crypto.ts';
import { MOST_CHILD_VORLS, REMINDER_LENGTH } from '../../../foundation/vocabulary/family.ts';
import { DEFAULT_LOOK, sanitizeLook } from '../../../foundation/vocabulary/look.ts';
import { KEY_LABELS, type KeyLabel } from '../../key-labels.ts';
import { deriveKey, openJson, sealJson, toBase64url } from '../../sealed-box.ts';
import { instantSchema, nameSchema, policySchema, timeSchema } from '../policy.ts';
import type { RelayMailbox } from './client.ts';

/** A reader drops a whole message for one text that is too long, so a writer cuts to these. */
export const LONGEST = { name: 60, timeZone: 60, appVersion: 20 };
export const MOST_REMINDERS = 40;
export const MOST_COUNTED_VORLS = 1000;

/** Several times the fullest honest message. */
const LONGEST_BOX = 256_000;

/** 32 bytes in base64url. */
export const secretSchema = z.string().regex(/^[\w-]{43}$/);
const idSchema = z.string().max(64);
const appVersion = z.string().max(LONGEST.appVersion);

const scheduleSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('once'), at: instantSchema }),
  z.object({ kind: z.literal('daily'), time: timeSchema }),
  z.object({
    kind: z.literal('weekly'),
    /** Monday is 1. */
    days: z.array(z.int().min(1).max(7)).min(1).max(7),
    time: timeSchema,
  }),
]);

const reminderSchema = z.object({
  id: z.string().regex(/^[\w-]{4,64}$/),
  text: z.string().min(1).max(REMINDER_LENGTH),
  /** Who says it; without one, the vorl that the child talked to last. */
  vorlId: idSchema.nullish(),
  schedule: scheduleSchema,
  status: z.enum(['active', 'paused', 'done']),
  nextRunAt: instantSchema.nullable(),
  lastRunAt: instantSchema.nullable(),
  fromName: nameSchema,
  createdAt: instantSchema,
  updatedAt: instantSchema,
});

const reminderEventSchema = z.tuple([idSchema, z.enum(['delivered', 'done']), instantSchema]);

const reportedVorlSchema = z.object({
  id: idSchema,
  name: z.string().max(LONGEST.name),
  look: z.looseObject({}).transform((look) => sanitizeLook(look, DEFAULT_LOOK)),
  paused: z.boolean(),
});

const statusSchema = z.object({
  at: instantSchema,
  childName: nameSchema,
  timezone: z.string().max(LONGEST.timeZone).optional(),
  vorlCount: z.int().min(0).max(MOST_COUNTED_VORLS),
  vorls: z.array(reportedVorlSchema).max(MOST_CHILD_VORLS),
  playMode: z.boolean(),
  lastActiveAt: instantSchema.nullable(),
  appVersion,
  policyV: z.int().min(0),
  reminders: z.array(reminderEventSchema).max(80),
});

const messageSchema = z.discriminatedUnion('t', [
  z.object({
    t: z.literal('hello'),
    name: z.string().max(LONGEST.name),
    part: secretSchema,
    protocol: z.literal(1),
    appVersion,
  }),
  z.object({
    t: z.literal('state'),
    policy: policySchema,
    reminders: z.array(reminderSchema).max(MOST_REMINDERS),
  }),
  z.object({ t: z.literal('status'), status: statusSchema }),
  z.object({ t: z.literal('bye') }),
]);

export type ReminderSchedule = z.infer<typeof scheduleSchema>;
export type FamilyReminder = z.infer<typeof reminderSchema>;
/** The reminder's id, what happened to it, and when. */
export type ReminderEvent = z.infer<typeof reminderEventSchema>;
/** All that a guardian learns of a child's device. */
export type FamilyStatus = z.infer<typeof statusSchema>;
export type FamilyMessage = z.infer<typeof messageSchema>;

/** One direction of one link. What was sealed for it opens on no other. */
export interface Way {
  linkId: string;
  kind: 'hello' | 'toChild' | 'toGuardian';
  key: Uint8Array;
  mailbox: RelayMailbox;
}

/** Where whoever holds the code says hello. */
export function helloWay(linkId: string, inviteSecret: Uint8Array): Way {
  const key = deriveKey(inviteSecret, KEY_LABELS.familyInviteKey);
  return { linkId, kind: 'hello', key, mailbox: mailboxOf(inviteSecret, KEY_LABELS.familyInviteMailbox) };
}

/** The child's device adds a part of its own, so that the code alone opens nothing of the link. */
export function linkSecret(inviteSecret: Uint8Array, childPart: Uint8Array): Uint8Array {
  return deriveKey(concatBytes(inviteSecret, childPart), KEY_LABELS.familyLink);
}

export function linkWays(linkId: string, secret: Uint8Array): { toChild: Way; toGuardian: Way } {
  const key = deriveKey(secret, KEY_LABELS.familySeal);
  const way = (kind: Way['kind'], label: KeyLabel) => ({
    linkId,
    kind,
    key,
    mailbox: mailboxOf(secret, label),
  });
  return {
    toChild: way('toChild', KEY_LABELS.familyToChild),
    toGuardian: way('toGuardian', KEY_LABELS.familyToGuardian),
  };
}

export function sealFamilyMessage(way: Way, message: FamilyMessage): string {
  return sealJson(way.key, message, familyAad(way));
}

/** Null for what is forged, damaged, meant for another way, or no message at all. */
export function openFamilyMessage(way: Way, sealed: string): FamilyMessage | null {
  if (sealed.length > LONGEST_BOX) return null;
  return messageSchema.safeParse(openJson(way.key, sealed, familyAad(way))).data ?? null;
}

const familyAad = ({ kind, linkId }: Way) => `family|${kind}|${linkId}`;

function mailboxOf(secret: Uint8Array, label: KeyLabel): RelayMailbox {
  const bytes = deriveKey(secret, label);
  return { id: toBase64url(bytes.subarray(0, 16)), token: toBase64url(bytes.subarray(16)) };
}
