// What the effects of actions are called on approval cards and in the owner's rules.

import type { Effect } from '../../../../core/foundation/vocabulary/effects.ts';
import type { Rule } from '../../../../core/foundation/vocabulary/records.ts';

export const EFFECT_LABELS: Record<Effect, string> = {
  read: 'Reads',
  owner: 'Talks to you',
  workspace: 'Uses its computer',
  modify: 'Changes things',
  communicate: 'Sends & shares',
  delete: 'Deletes',
  purchase: 'Spends money',
  security: 'Security',
  install: 'Installs',
};

/** What the tools of an app can be set to. */
export const APP_EFFECTS = ['read', 'modify', 'communicate', 'delete', 'purchase', 'security'] as const;

export function effectTone(effect: Effect): 'muted' | 'accent' | 'blue' | 'red' {
  if (effect === 'read' || effect === 'owner' || effect === 'workspace') return 'muted';
  if (effect === 'modify') return 'accent';
  return effect === 'communicate' ? 'blue' : 'red';
}

/** Whom a rule is for, unless its note already names them. */
export function ruleRecipientsText({ match, note }: Pick<Rule, 'match' | 'note'>): string | null {
  if (!match?.to.length || match.to.every((address) => note.includes(address))) return null;
  return `Only to ${match.to.join(', ')}`;
}
