/**
 * What keeps each key to its one purpose. Every device of an owner or a family must have the same, and whatever was
 * sealed under one is lost with it: never change them, only add.
 */
export const KEY_LABELS = {
  pairingTag: 'kelvo-vorls pairing tag v1',
  pairingKey: 'kelvo-vorls pairing key v1',
  syncKey: 'kelvo-vorls sync key v1',

  accountSalt: 'kelvo-vorls account salt v1',
  accountAuth: 'kelvo-vorls account authentication v1',
  accountEnc: 'kelvo-vorls account encryption v1',
  dataKey: 'kelvo-vorls account data key v1',
  recoveryAuth: 'kelvo-vorls recovery authentication v1',
  recoveryEnc: 'kelvo-vorls recovery encryption v1',
  rows: 'kelvo-vorls account rows v1',
  accountVault: 'kelvo-vorls account vault v1',

  familyInviteKey: 'kelvo-vorls family invite key v1',
  familyInviteMailbox: 'kelvo-vorls family invite mailbox v1',
  familyLink: 'kelvo-vorls family link v1',
  familySeal: 'kelvo-vorls family seal v1',
  familyToChild: 'kelvo-vorls family to child v1',
  familyToGuardian: 'kelvo-vorls family to guardian v1',
} as const;

export type KeyLabel = (typeof KEY_LABELS)[keyof typeof KEY_LABELS];
