// Services that Kelvo doesn't have yet, in their simplest honest form: no guardian, no game, no shop, nothing connected.

import type { RuntimeServices, ServiceContext } from './context.ts';
import type { Account, Family, Learned, Play, Relationship, Shop } from './neighbours.ts';

const family: Family = {
  allows: () => true,
  rules: () => [],
  safetyNote: () => null,
  quietNow: () => false,
  limits: () => ({
    managed: false,
    guardianName: null,
    vorlsLeft: null,
    maxVorls: null,
    allows: { web: true, play: true, shop: true, checkIns: true },
    rules: [],
    quietHours: null,
  }),
  reminderDone: () => undefined,
};

const play: Play = {
  onOwnerMessage: () => undefined,
  onVorlCreated: () => undefined,
  onTaskCompleted: () => undefined,
};

const shop: Shop = { canWear: () => ({ ok: true }) };

const relationship: Relationship = {
  due: () => null,
  brief: () => '',
  couldntCheckIn: () => undefined,
};

const learned: Learned = {
  ownerSaid: () => undefined,
  taskFinished: () => undefined,
  approvalDecided: () => undefined,
  feedbackGiven: () => undefined,
  accept: () => ({ status: 'accepted' }),
  dismiss: () => undefined,
};

const account: Account = { signedIn: () => false };

export const standIns = {
  family,
  play,
  shop,
  relationship,
  learned,
  account,
  catalog: () => ({ apps: [], skills: [] }),
  canSignIn: () => false,
  mailAddresses: () => [],
  mailReadable: () => false,
  mailWaits: () => null,
  whatsappFor: () => null,
  warmWhatsApp: () => undefined,
  webmail: () => [],
} satisfies Partial<ServiceContext>;

export const noSignIn: RuntimeServices['signInTarget'] = async () => ({
  ok: false,
  reason: "Signing in to websites isn't available yet.",
});
