// Services that Kelvo doesn't have yet, in their simplest honest form: no guardian, no game, no shop.

import type { RuntimeContext, RuntimeServices } from './context.ts';
import type { Account, Family, Learned, Play, Relationship, Shop } from './neighbours.ts';

export const noFamily: Family = {
  allows: () => true,
  rules: () => [],
  managed: () => false,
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
  tick: async () => undefined,
  reminderDone: () => undefined,
};

export const noPlay: Play = {
  onOwnerMessage: () => undefined,
  onVorlCreated: () => undefined,
  onTaskCompleted: () => undefined,
};

export const everythingUnlocked: Shop = { canWear: () => ({ ok: true }) };

export const noCheckIns: Relationship = {
  due: () => null,
  brief: () => '',
  couldntCheckIn: () => undefined,
  lastActiveAt: () => null,
};

export const noLearning: Learned = {
  ownerSaid: () => undefined,
  taskFinished: () => undefined,
  approvalDecided: () => undefined,
  feedbackGiven: () => undefined,
  accept: () => ({ status: 'accepted' }),
  dismiss: () => undefined,
};

export const noAccount: Account = { signedIn: () => false };

/** No mail account, messenger or app, and no browser to sign in with. */
export const nothingConnected = {
  catalog: () => ({ apps: [], skills: [] }),
  canSignIn: () => false,
  mailAddresses: () => [],
  mailReadable: () => false,
  mailWaits: () => null,
  whatsappFor: () => null,
  warmWhatsApp: () => undefined,
  webmail: () => [],
} satisfies Partial<RuntimeContext>;

export const noSignIns = {
  marketplaces: () => [],
  signInTarget: async () => ({ ok: false, reason: "Signing in to websites isn't available yet." }),
  useLogin: () => null,
} satisfies Partial<RuntimeServices>;
