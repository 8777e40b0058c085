/*
 * Pins down how a tool call ends in run, review, ask, handoff or block. Two helpers build a plain
 * mail call and an unscoped rule, and the cases override just the fields they are about. Calls
 * without rules come first, then rules together with the source of the decision, then a guardian's
 * rule laid over the owner's, and last the wording that goes into a rule's reason.
 */
import { describe, expect, test } from 'vitest';
import type { Effect, Level } from '../../foundation/vocabulary/effects.ts';
import type { Rule } from '../../foundation/vocabulary/records.ts';
import { decide, decideWithGuardian, type PolicyInput, ruleText } from './decide.ts';

const SAM = 'sam@example.com';

/**
 * Recipients stay absent rather than empty, because decide takes any list, even an empty one, as
 * writing to people.
 */
const input = (fields: Partial<PolicyInput>): PolicyInput => ({
  tool: 'mail_send',
  app: 'mail',
  effect: 'communicate',
  mode: 'active',
  rules: [],
  ...fields,
});

/**
 * Null scopes cover every call and add nothing to specificity, so a bare rule loses to any scoped
 * one.
 */
const rule = (level: Level, fields: Partial<Rule> = {}): Rule => ({
  id: 'rule_1',
  vorlId: 'vorl_1',
  effect: null,
  app: null,
  tool: null,
  level,
  note: '',
  createdAt: '',
  match: null,
  ...fields,
});

describe('without rules', () => {
  test.each<[Effect, string, string, string]>([
    ['read', 'run', 'ask', 'ask'],
    ['owner', 'run', 'ask', 'ask'],
    ['workspace', 'run', 'ask', 'ask'],
    ['modify', 'review', 'ask', 'ask'],
    ['communicate', 'ask', 'ask', 'run'],
    ['delete', 'ask', 'ask', 'ask'],
    ['purchase', 'ask', 'ask', 'ask'],
    ['install', 'ask', 'ask', 'ask'],
    ['security', 'handoff', 'handoff', 'handoff'],
  ])('%s: %s; to people: %s; to people the owner named: %s', (effect, plain, toPeople, toNamed) => {
    expect(decide(input({ effect })).action).toBe(plain);
    expect(decide(input({ effect, recipients: [SAM] })).action).toBe(toPeople);
    // Only communicate gets the flag: decide lets an ordered call run without looking at its
    // effect, so the other rows repeat the column before.
    expect(decide(input({ effect, recipients: [SAM], isOrdered: effect === 'communicate' })).action).toBe(
      toNamed,
    );
  });
});

describe('with rules', () => {
  // The capitals matter: the case below that expects "safety" gets it only if this rule matches
  // the lower-case address; unmatched, the source would be "default".
  const toSam = rule('auto', { tool: 'mail_send', match: { to: ['Sam@Example.com'] } });

  // Columns are name, rules, changed fields, action and source. The source shows which branch
  // decided where actions agree. A tool scope counts 4 and an effect scope 1, so "ask" for the
  // tool beats "auto" for the effect, though stricter levels win only between equals.
  test.each<[string, Rule[], Partial<PolicyInput>, string, string]>([
    [
      'a free rule never frees mail to people',
      [rule('auto', { app: 'mail' })],
      { recipients: [SAM] },
      'ask',
      'safety',
    ],
    ['nor does one for these people, outside of a routine', [toSam], { recipients: [SAM] }, 'ask', 'safety'],
    [
      'but in the routine for which it was made',
      [rule('auto', { match: { to: [SAM], routineId: 'rtn_1' } })],
      { recipients: [SAM], routineId: 'rtn_1' },
      'run',
      'rule',
    ],
    [
      'what is allowed can still be ordered',
      [toSam],
      { recipients: [SAM], isOrdered: true },
      'run',
      'request',
    ],
    ['but not for others with them', [toSam], { recipients: [SAM, 'eve@example.com'] }, 'ask', 'default'],
    ['nor for mail to nobody', [toSam], {}, 'ask', 'default'],
    ['deleting always asks', [rule('auto', { effect: 'delete' })], { effect: 'delete' }, 'ask', 'safety'],
    ['security is always handed over', [rule('auto')], { effect: 'security' }, 'handoff', 'safety'],
    ['"on request" goes to the reviewer', [rule('on_request')], { effect: 'modify' }, 'review', 'rule'],
    [
      'of equal rules the strict one holds',
      [rule('never'), rule('auto')],
      { effect: 'read' },
      'block',
      'rule',
    ],
    [
      'a rule for the tool beats one for the effect',
      [rule('auto', { effect: 'modify' }), rule('ask', { tool: 'mail_send' })],
      { effect: 'modify' },
      'ask',
      'rule',
    ],
    [
      'a rule holds where the owner named the people',
      [rule('never', { app: 'mail' })],
      { recipients: [SAM], isOrdered: true },
      'block',
      'rule',
    ],
    [
      'rules for other apps say nothing',
      [rule('never', { app: 'web' })],
      { effect: 'read' },
      'run',
      'default',
    ],
  ])('%s', (_, rules, fields, action, source) => {
    expect(decide(input({ rules, ...fields }))).toMatchObject({ action, source });
  });

  test('background research only looks, whatever the rules say', () => {
    const rules = [rule('auto')];
    // The mode is checked before any rule is matched, so even an "auto" rule for everything can't
    // open this.
    expect(decide(input({ effect: 'workspace', mode: 'background', rules }))).toMatchObject({
      action: 'block',
      source: 'mode',
    });
    expect(decide(input({ effect: 'owner', mode: 'background', rules })).action).toBe('run');
  });
});

test('a guardian makes an action stricter, never freer', () => {
  const asked = input({ recipients: [SAM], isOrdered: true });
  // "never" outranks the "auto" of an ordered message, so the call is judged again with the
  // guardian's rule alone. That rule isn't "auto", which also shuts the shortcut for orders.
  expect(decideWithGuardian(asked, { effect: 'communicate', level: 'never', by: 'Ana' })).toMatchObject({
    action: 'block',
    reason: 'Rule: communicate actions → never (set by Ana)',
  });
  const unasked = input({ recipients: [SAM] });
  // "auto" ranks below the "ask" already reached, so the first decision comes back whole, reason
  // included.
  expect(decideWithGuardian(unasked, { effect: 'communicate', level: 'auto', by: 'Ana' })).toEqual(
    decide(unasked),
  );
});

test('a rule in words', () => {
  expect(ruleText(rule('auto'))).toBe('all actions → auto');
  // The effect is null and drops out of the list; the note goes in brackets at the end.
  expect(
    ruleText(rule('auto', { tool: 'mail_send', app: 'mail', match: { to: [SAM] }, note: 'my boss' })),
  ).toBe('tool mail_send, app mail, only to sam@example.com → auto (my boss)');
});
