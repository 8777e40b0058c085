/*
 * Stores what the owner allows, forbids or wants to be asked about, and keeps older, freer rules
 * from undermining a stricter one. Input for `add` and `update` passes through `termsOf`, which
 * tidies it or throws before anything is written. After the write `#endFreer` deletes each freer
 * rule that the new terms cover. `delete` does the same with the default level that then applies
 * again.
 */
import { parseAddressList } from '../../channels/mail/addresses.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { truncate } from '../../foundation/text/text.ts';
import { EFFECTS, levelRank, RULE_LEVELS } from '../../foundation/vocabulary/effects.ts';
import type { Rule, RuleMatch } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { matchRule } from '../../tools/policy/decide.ts';
import { DEFAULT_LEVELS } from '../../tools/policy/tables.ts';
import type { ToolName } from '../../tools/tool-names.ts';

/**
 * `level` is a plain string because it comes in unchecked; `termsOf` narrows it to a known one.
 */
export type RuleInput = Partial<Pick<Rule, 'effect' | 'app' | 'tool' | 'note'>> & {
  level: string;
  match?: RuleMatch | null;
};

const MOST_PEOPLE = 50;

export interface RulesOptions {
  store: Store;
  writing: Writing;
}

/** The owner's rules: how a vorl's actions are treated from now on. */
export class Rules {
  readonly #needs: RulesOptions;

  constructor(options: RulesOptions) {
    this.#needs = options;
  }

  add(vorlId: string, input: RuleInput): Rule {
    const { store, writing } = this.#needs;
    writing.requireVorl(vorlId);
    const rule: Rule = { id: newId('rule'), vorlId, ...termsOf(input), createdAt: writing.now() };
    store.insertRule(rule);
    // The new rule is in the list by now but survives, since its level isn't lower than itself.
    this.#endFreer(rule);
    // Names the narrowest part that is set: the tool before the app, the app before the effect.
    const covered = rule.tool ?? rule.app ?? rule.effect ?? 'everything';
    writing.recordActivity(vorlId, null, 'rule_added', `New rule: ${covered} → ${rule.level}`);
    return rule;
  }

  update(vorlId: string, ruleId: string, change: Partial<RuleInput>): Rule {
    const { store, writing } = this.#needs;
    const rule = this.#ruleOf(vorlId, ruleId);
    // What the change leaves out keeps its value, and null clears it. `{ level: 'never' }` alters
    // the level alone, yet all terms are checked again.
    const changed: Rule = { ...rule, ...termsOf({ ...rule, ...change }) };
    store.updateRule(changed);
    this.#endFreer(changed);
    writing.listsChanged(vorlId);
    return changed;
  }

  delete(vorlId: string, ruleId: string): void {
    const { store, writing } = this.#needs;
    const rule = this.#ruleOf(vorlId, ruleId);
    // After a rule for a whole effect goes, a copy with the default level is used to sweep. The
    // copy isn't stored; it only measures which rules are freer than the default.
    store.deleteRule(rule.id);
    // Back to "Ask me first"
    if (rule.effect && !rule.tool && !rule.app)
      this.#endFreer({ ...rule, level: DEFAULT_LEVELS[rule.effect] });
    writing.listsChanged(vorlId);
  }

  /** "Never" ends an "always" for one routine: what they decide later and stricter counts for all that it covers. */
  #endFreer(rule: Rule): void {
    const { store } = this.#needs;
    for (const { id, tool, app, effect, match, level } of store.listRules(rule.vorlId)) {
      // Asks whether this rule alone would apply to what the older one describes, with its people
      // and its routine.
      const isCovered = matchRule([rule], tool, app, effect, match?.to, match?.routineId) !== null;
      if (isCovered && levelRank(level) < levelRank(rule.level)) store.deleteRule(id);
    }
  }

  #ruleOf(vorlId: string, ruleId: string): Rule {
    const rule = this.#needs.store.getRule(ruleId);
    // A missing rule and one of another vorl give the same error, so the answer doesn't reveal
    // which it was.
    if (rule?.vorlId !== vorlId) throw new RuntimeError('Rule not found.', 404);
    return rule;
  }
}

/** What the rule covers and demands, as far as it makes sense. */
function termsOf({
  effect = null,
  app,
  tool,
  level,
  note,
  match,
}: RuleInput): Omit<Rule, 'id' | 'vorlId' | 'createdAt'> {
  const knownLevel = RULE_LEVELS.find((known) => known === level);
  if (!knownLevel) throw new RuntimeError('Unknown rule level.');
  // Only own keys count, so inherited names such as 'toString' are refused.
  if (effect !== null && !Object.hasOwn(EFFECTS, effect)) throw new RuntimeError('Unknown effect.');
  return {
    effect,
    app: app?.trim() || null,
    tool: tool?.trim() || null,
    level: knownLevel,
    note: truncate(note?.trim() ?? '', 300),
    match: ruleMatchFrom(match, tool),
  };
}

/** The people whom a rule is for, or the sites that a command may reach; null when it holds for all. */
function ruleMatchFrom(match: RuleInput['match'], tool?: string | null): RuleMatch | null {
  // An empty list doesn't stop here but is refused below; as null it would hold for everybody.
  if (!match?.to) return null;
  // An entry counts as a site only if it is exactly its own host: 'example.com' does,
  // 'example.com/a' doesn't.
  const areSites =
    match.to.length > 0 && match.to.every((site) => URL.parse(`https://${site}`)?.host === site);
  if (tool === ('run_command' satisfies ToolName) && areSites) return match;
  const { addresses, invalid } = parseAddressList(match.to);
  if (invalid.length > 0 || addresses.length === 0 || addresses.length > MOST_PEOPLE) {
    throw new RuntimeError('A rule for particular people needs one to fifty real email addresses.');
  }
  // Keeps the routine and replaces the people with their bare addresses, without display names.
  return { ...match, to: addresses.map(({ address }) => address) };
}
