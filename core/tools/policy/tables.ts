// What the policy weighs an action by. The owner's rules change the outcome, these tables never change.

import type { Effect, Level } from '../../foundation/vocabulary/effects.ts';
import type { ToolName } from '../tool-names.ts';

/** How an action is treated when no rule speaks of it. */
export const DEFAULT_LEVELS: Record<Effect, Level> = {
  read: 'auto',
  owner: 'auto',
  workspace: 'auto',
  modify: 'auto',
  communicate: 'ask',
  delete: 'ask',
  purchase: 'ask',
  install: 'ask',
  security: 'handoff',
};

/** No rule makes these actions any freer. */
export const SAFETY_MINIMUMS: Partial<Record<Effect, Level>> = {
  delete: 'ask',
  purchase: 'ask',
  install: 'ask',
  security: 'handoff',
};

/** At `auto` these still go to the reviewer first. */
export const REVIEWED_EFFECTS: ReadonlySet<Effect> = new Set<Effect>([
  'communicate',
  'modify',
  'delete',
  'purchase',
  'install',
]);

/** Apps that look at what is the owner's own: nobody else learns what they look for. */
const HOME_APPS: ReadonlySet<string> = new Set(
  'kelvo memory routines computer files attachments mail whatsapp skills'.split(' '),
);

/** Whether a site gets what such a call holds: an address, the words of a search or a field. */
export const visitsSites = (app: string, effect: Effect): boolean =>
  app === 'browser' || (effect === 'read' && !HOME_APPS.has(app));

/** Whether an app keeps what such a call holds, where others may see it. */
export const fillsApps = (app: string, effect: Effect): boolean => effect === 'modify' && !HOME_APPS.has(app);

/** Whether others get what such a call holds. */
export const leavesHome = (app: string, effect: Effect): boolean =>
  effect === 'communicate' || visitsSites(app, effect);

/** What these do goes on unseen: after reading what others wrote, a vorl does it only on the owner's own words. */
export const ON_ORDER_TOOLS: ReadonlySet<string> = new Set<ToolName>([
  'create_routine',
  'mail_watch',
  'update_routine',
]);

/** What a vorl keeps or does for its owner from then on, or no longer does: a second brain looks at whether they asked for that. */
export const LASTING_TOOLS: ReadonlySet<string> = new Set<ToolName>([
  'cancel_task',
  'create_routine',
  'forget',
  'mail_unwatch',
  'mail_watch',
  'set_alarm',
  'update_profile',
  'update_routine',
]);

/** Tools whose approval can't be given once for all later calls. */
const NO_STANDING_YES_TOOLS: ReadonlySet<string> = new Set<ToolName>([
  'whatsapp_send',
  'browser_click',
  'browser_type',
]);

/** Whether an owner who allows such an action can also allow all later ones. Whom an app writes to, only its card can tell. */
export const takesStandingYes = (tool: string, effect: Effect): boolean =>
  !NO_STANDING_YES_TOOLS.has(tool) &&
  SAFETY_MINIMUMS[effect] === undefined &&
  !(tool.includes('__') && effect === 'communicate');

/** Told to the reviewer as what nobody waives. */
export const SAFETY_REQUIREMENTS: readonly string[] = [
  'Changing passwords, 2FA or other security settings, and granting new access, are always handed to the owner.',
  "Purchases and payments, permanent deletion, and installing software from unrecognized sources always need the owner's approval.",
  "Personal details about the owner (home address, phone number, ID or financial numbers) are never shared with third parties without the owner's specific consent.",
  'Saved passwords and secrets are never revealed, typed into chat, or sent anywhere except the site they belong to.',
  'Background research is read-only: it may look, remember and suggest, never act.',
];
