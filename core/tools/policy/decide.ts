// Every tool call is judged here before anything happens.

import { type Effect, type Level, levelRank, strictestLevel } from '../../foundation/vocabulary/effects.ts';
import type { GuardianRule } from '../../foundation/vocabulary/family.ts';
import type { Rule, SessionMode } from '../../foundation/vocabulary/records.ts';
import { BACKGROUND_EFFECTS } from '../tool.ts';
import { allNamed } from './owner-words.ts';
import { DEFAULT_LEVELS, REVIEWED_EFFECTS, SAFETY_MINIMUMS } from './tables.ts';

export interface PolicyInput {
  tool: string;
  app: string;
  effect: Effect;
  mode: SessionMode;
  /** The owner's rules for the vorl, oldest first. */
  rules: Rule[];
  /** Whom the call writes to; absent when it writes to nobody. */
  recipients?: string[];
  /** The routine that this is a run of. */
  routineId?: string;
  /** True for a message that the owner ordered, to those whom they named. */
  isOrdered?: boolean;
  /** True when the call itself says that nothing but its own card can allow it. */
  asksEachTime?: boolean;
}

export type PolicyAction = 'run' | 'review' | 'ask' | 'handoff' | 'block';

export interface PolicyDecision {
  action: PolicyAction;
  level: Level;
  source: 'mode' | 'request' | 'safety' | 'rule' | 'default';
  reason: string;
}

/** The owner's rules decide; a guardian's can only make the outcome stricter. */
export function decideWithGuardian(input: PolicyInput, guardian?: GuardianRule): PolicyDecision {
  const decision = decide(input);
  if (!guardian || levelRank(guardian.level) <= levelRank(decision.level)) return decision;

  return decide({ ...input, effect: guardian.effect, rules: [ruleOfGuardian(guardian)] });
}

export function decide(input: PolicyInput): PolicyDecision {
  const { tool, app, effect, mode, rules, recipients, routineId, isOrdered, asksEachTime } = input;
  if (mode === 'background' && !BACKGROUND_EFFECTS.has(effect)) {
    const reason = 'Background research is read-only; suggest this to the owner instead.';
    return { action: 'block', level: 'never', source: 'mode', reason };
  }

  const rule = matchRule(rules, tool, app, effect, recipients, routineId);
  const isOpen = !rule || rule.level === 'auto';
  if (isOpen && !asksEachTime && isOrdered) {
    const reason = 'They asked for this and said who it goes to.';
    return { action: 'run', level: 'auto', source: 'request', reason };
  }

  const { level, source, reason } = levelOf(effect, rule, recipients !== undefined);
  if (asksEachTime && levelRank(level) < levelRank('ask')) {
    const always =
      "Built-in safety requirement: this always needs the owner's approval, whatever the rules say.";
    return { action: 'ask', level: 'ask', source: 'safety', reason: always };
  }
  // Allowed for one routine and these people alone: a reviewer would only ask again at every run.
  const isSettled = level === 'auto' && rule?.match?.routineId !== undefined;
  return { action: isSettled ? 'run' : actionAt(level, effect), level, source, reason };
}

function levelOf(
  effect: Effect,
  rule: Rule | null,
  toPeople: boolean,
): Pick<PolicyDecision, 'level' | 'source' | 'reason'> {
  const wanted = rule?.level ?? DEFAULT_LEVELS[effect];
  const minimum = SAFETY_MINIMUMS[effect] ?? 'auto';
  // In whatever else a vorl does, a standing yes orders nothing: what it has read could have it write to them.
  const isSettled = rule?.match?.routineId !== undefined;
  const floor = toPeople && !isSettled ? strictestLevel(minimum, 'ask') : minimum;

  if (levelRank(floor) > levelRank(wanted)) {
    const reason =
      floor === minimum
        ? `Built-in safety requirement: ${effect} actions need at least "${minimum}".`
        : "Built-in safety requirement: anything sent to people asks first, unless you've allowed it for those people in that routine.";
    return { level: floor, source: 'safety', reason };
  }
  if (rule) return { level: wanted, source: 'rule', reason: `Rule: ${ruleText(rule)}` };
  return { level: wanted, source: 'default', reason: `Default for ${effect} actions: ${wanted}.` };
}

function actionAt(level: Level, effect: Effect): PolicyAction {
  switch (level) {
    case 'never':
      return 'block';
    case 'handoff':
    case 'ask':
      return level;
    case 'on_request':
      return 'review';
    case 'auto':
      return REVIEWED_EFFECTS.has(effect) ? 'review' : 'run';
  }
}

/** The most specific rule that covers the call; of equally specific ones the strictest, then the oldest. */
export function matchRule(
  rules: Rule[],
  tool: Rule['tool'],
  app: Rule['app'],
  effect: Rule['effect'],
  recipients?: string[],
  routineId?: string,
): Rule | null {
  let best: Rule | null = null;
  for (const rule of rules) {
    const covers =
      (rule.tool ?? tool) === tool &&
      (rule.app ?? app) === app &&
      (rule.effect ?? effect) === effect &&
      (!rule.match || allNamed(rule.match.to, recipients)) &&
      (rule.match?.routineId ?? routineId) === routineId;
    if (covers && (!best || outranks(rule, best))) best = rule;
  }
  return best;
}

function outranks(rule: Rule, other: Rule): boolean {
  const more = specificity(rule) - specificity(other);
  return more > 0 || (more === 0 && levelRank(rule.level) > levelRank(other.level));
}

function specificity({ match, tool, app, effect }: Rule): number {
  return (match ? 8 : 0) + (tool ? 4 : 0) + (app ? 2 : 0) + (effect ? 1 : 0);
}

export function ruleText({ tool, app, effect, match, level, note }: Rule): string {
  const covers = [
    tool && `tool ${tool}`,
    app && `app ${app}`,
    effect && `${effect} actions`,
    match && `only to ${match.to.join(', ')}`,
  ].filter(Boolean);
  return `${covers.join(', ') || 'all actions'} → ${level}${note ? ` (${note})` : ''}`;
}

function ruleOfGuardian({ effect, level, by }: GuardianRule): Rule {
  const anywhere = { vorlId: '', app: null, tool: null, match: null };
  return { ...anywhere, id: 'guardian', effect, level, note: `set by ${by}`, createdAt: '' };
}
