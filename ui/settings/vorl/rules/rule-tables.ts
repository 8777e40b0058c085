/*
 * Holds the fixed tables and sentences that the rules page draws. The order of the levels carries
 * meaning: the page looks up a row's minimum among them and offers that level and those after it,
 * so a level in the wrong place would be offered, or withheld, wrongly.
 */
import type { Effect, Level } from '../../../../core/foundation/vocabulary/effects.ts';
import type { IconName } from '../../../kit/icon.tsx';
import type { Tint } from '../../../kit/rows/rows.tsx';

/** From the freest to the strictest. */
export const RULE_LEVEL_CHOICES: { value: Level; label: string }[] = [
  { value: 'auto', label: 'Just do it' },
  { value: 'on_request', label: 'Only when I ask' },
  { value: 'ask', label: 'Ask me first' },
  { value: 'handoff', label: 'Hand it to me' },
  { value: 'never', label: 'Never' },
];

export interface EffectRow {
  /**
   * Links the row to its stored rule and serves as its key in the page, so no two rows may share
   * an effect.
   */
  effect: Effect;
  title: string;
  detail: string;
  icon: IconName;
  tint: Tint;
  /** What holds while the owner has no rule for it. */
  usual: Level;
  /** The freest that it can be set to. */
  minimum?: Level;
}

/**
 * Rows appear in this order. No row's usual level may be freer than its minimum, or the select
 * would show a value that isn't among its options; where a minimum is set here, the two are equal.
 */
export const RULE_EFFECT_ROWS: EffectRow[] = [
  {
    effect: 'communicate',
    title: 'Sending & sharing',
    detail: 'Emails, messages, posts, sharing files',
    icon: 'send',
    tint: 'blue',
    usual: 'ask',
  },
  {
    effect: 'modify',
    title: 'Changing things in your apps',
    detail: 'Calendar events, documents, tickets',
    icon: 'doc',
    tint: 'indigo',
    usual: 'auto',
  },
  {
    effect: 'delete',
    title: 'Deleting',
    detail: 'Removing data for good',
    icon: 'trash',
    tint: 'red',
    usual: 'ask',
    minimum: 'ask',
  },
  {
    effect: 'purchase',
    title: 'Spending money',
    detail: 'Purchases, payments, subscriptions',
    icon: 'card',
    tint: 'green',
    usual: 'ask',
    minimum: 'ask',
  },
  {
    effect: 'security',
    title: 'Passwords & security',
    detail: 'Changing passwords, 2FA, granting access',
    icon: 'lock',
    tint: 'gray',
    usual: 'handoff',
    minimum: 'handoff',
  },
  {
    effect: 'install',
    title: 'Installing software',
    detail: 'New apps and plugins',
    icon: 'plus',
    tint: 'orange',
    usual: 'ask',
    minimum: 'ask',
  },
  {
    effect: 'workspace',
    title: 'Working on its own computer',
    detail: 'Files and commands in its private workspace',
    icon: 'bolt',
    tint: 'purple',
    usual: 'auto',
  },
  {
    effect: 'read',
    title: 'Reading & research',
    detail: 'Looking things up, reading your connected apps',
    icon: 'search',
    tint: 'teal',
    usual: 'auto',
  },
];

/**
 * Text for display: changing a sentence changes what the page says, not what a vorl may do. Keep
 * the sentences in step with the minimums above, and distinct, since each is its own key.
 */
export const ALWAYS_ON_RULES = [
  'Password and security changes are always handed to you.',
  'Purchases, permanent deletions and new software always need your OK.',
  'Emails go out only when you ask for them or say OK.',
  'Your personal details are never shared with anyone without your consent.',
  'Saved passwords are never shown to the model or sent anywhere else.',
  'On its own ideas, it only looks, remembers and suggests. It acts on what you asked for.',
];
