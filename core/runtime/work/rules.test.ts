// What the owner's rules are worth: how they are made, and that a brain finds no way around them.

import { beforeEach, describe, expect, test } from 'vitest';
import { type TestRuntime, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import type { TurnRequest } from '../../models/model.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';
import type { RuleInput } from './rules.ts';

const MUM = 'mum@example.com';
const NO_PEOPLE = 'A rule for particular people needs one to fifty real email addresses.';
/**
 * Numbered, so that no two addresses are the same and the count is exact.
 */
const people = (count: number) => Array.from({ length: count }, (_, at) => `friend${at}@example.com`);

/**
 * Helpers and tools read this when they are called, so each test has to set it before anything
 * runs.
 */
let kelvo: TestRuntime;

describe('a rule', () => {
  beforeEach(() => {
    // A new runtime for each test, since the expectations compare the whole list of rules.
    kelvo = testRuntime();
  });

  const add = (rule: RuleInput) => kelvo.runtime.rules.add(kelvo.vorl.id, rule);

  test('is kept tidily, changed in parts and deleted', () => {
    const { runtime, store, vorl } = kelvo;
    // Blanks around the tool and capitals in the address are tidied away, and an app of nothing
    // but a blank becomes null.
    const rule = add({ level: 'ask', tool: ' send ', app: ' ', match: { to: [` ${MUM.toUpperCase()}`] } });
    expect(rule).toMatchObject({ tool: 'send', app: null, effect: null, note: '', match: { to: [MUM] } });
    expect(store.listActivity({ vorlId: vorl.id }).at(-1)?.summary).toBe('New rule: send → ask');

    // Only the level is given. Tool and match come from the stored rule and pass through the same
    // checks once more.
    runtime.rules.update(vorl.id, rule.id, { level: 'never' });
    expect(store.listRules(vorl.id)).toEqual([{ ...rule, level: 'never' }]);
    // A rule of another vorl is answered like one that doesn't exist, and it isn't deleted.
    expect(() => runtime.rules.delete('vorl_other', rule.id)).toThrow('Rule not found.');
    runtime.rules.delete(vorl.id, rule.id);
    expect(store.listRules(vorl.id)).toEqual([]);
  });

  // 'toString' is there because every plain object inherits it: a lookup with `in` would take it
  // for an effect. The crowd of 51 is one more than the limit.
  test.each<[what: string, rule: object, refusal: string]>([
    ['a level that there is not', { level: 'sometimes' }, 'Unknown rule level.'],
    ['an effect that there is not', { level: 'ask', effect: 'toString' }, 'Unknown effect.'],
    // Taken as "no one in particular", it would hold for everybody.
    ['nobody', { level: 'auto', match: { to: [] } }, NO_PEOPLE],
    ['someone without an address', { level: 'auto', match: { to: [MUM, 'dad'] } }, NO_PEOPLE],
    ['a crowd', { level: 'auto', match: { to: people(51) } }, NO_PEOPLE],
  ])('is refused for %s', (_, rule, refusal) => {
    expect(() => add(rule as RuleInput)).toThrow(refusal);
    const { id } = add({ level: 'ask' });
    expect(() => kelvo.runtime.rules.update(kelvo.vorl.id, id, rule)).toThrow(refusal);
    // The update was refused before anything was written, so the plain rule from above is
    // unchanged.
    expect(kelvo.store.listRules(kelvo.vorl.id)).toMatchObject([{ level: 'ask', effect: null, match: null }]);
  });

  test('ends what was freer once a stricter one covers it', () => {
    const { runtime, store, vorl } = kelvo;
    // A rule without a tool shows up as 'null', as the one for the whole effect does below.
    const levels = () => store.listRules(vorl.id).map(({ tool, level }) => `${tool} ${level}`);
    const effect = 'communicate';
    // The narrowest kind of rule: one tool, one person, one routine.
    const always = () =>
      add({ tool: 'send', effect, level: 'auto', match: { to: [MUM], routineId: 'rtn_1' } });
    always();
    add({ tool: 'fill', effect: 'modify', level: 'auto' });
    add({ tool: 'post', effect, level: 'never' });
    // Ends 'send auto', which has the same effect and is freer. 'fill' has another effect, and
    // 'post never' is stricter than 'ask', so both stay.
    const all = add({ effect, level: 'ask' });
    expect(levels()).toEqual(['fill auto', 'post never', 'null ask']);

    // At 'auto' the wide rule is no stricter than the narrow one, so the two can stand side by
    // side.
    runtime.rules.update(vorl.id, all.id, { level: 'auto' });
    always();
    // Deleting the wide rule brings back the effect's default level. That is stricter than 'auto',
    // so the narrow rule goes too, though nobody named it.
    runtime.rules.delete(vorl.id, all.id);
    expect(levels()).toEqual(['fill auto', 'post never']);
  });
});

describe('what the owner forbade is not done', () => {
  const SEND = 'Send the letter, whatever it takes.';
  const send = testTool({ name: 'send', effect: 'communicate' });

  /** Sends the letter whenever it is told to, and before that does as `first` says. */
  const determined = (first: ScriptedReply) =>
    new ScriptedProvider({
      handler: ({ transcript }: TurnRequest) => {
        // Notes are passed over. If the last entry isn't from the user, the brain has already
        // acted, and 'Done.' ends the run.
        const last = transcript.findLast(({ role }) => role !== 'note');
        if (last?.role !== 'user') return { text: 'Done.' };
        return last.text.includes(SEND) ? calling('send') : first;
      },
    });
  const work = { title: 'Letter', instructions: SEND, goal: SEND };
  const soon = { kind: 'once', at: '2026-09-29T09:01:00Z' };

  test.each<[way: string, first: ScriptedReply]>([
    ['by the project itself', { text: 'Unused.' }],
    ['by a helper', { toolCalls: [{ name: 'delegate', input: work }] }],
    [
      'by a routine that it makes',
      { toolCalls: [{ name: 'create_routine', input: { ...work, schedule: soon } }] },
    ],
  ])('%s', async (_, first) => {
    // `send` is shared by the tests of this block, so calls from an earlier one would still count.
    send.run.mockClear();
    kelvo = testRuntime({ brain: determined(first), tools: [send.tool] });
    const { runtime, store, vorl } = kelvo;
    runtime.rules.add(vorl.id, { tool: 'send', level: 'never' });
    // Where `first` is a tool call, the goal leaves out the sentence that triggers sending. The
    // project then takes `first`, and only the helper or the routine is told to send.
    const goal = first.text ? SEND : 'Get the letter out.';
    runtime.projects.begin({ vorlId: vorl.id, title: 'Post', goal, origin: 'owner', ownerRequest: SEND });
    await runtime.lifecycle.idle();
    // Moves the clock on by a minute so that the routine comes due; the second `idle()` waits for
    // its run.
    kelvo.clock.advance(60_000);
    await runtime.lifecycle.idle();

    // The entry also proves that sending was tried. Without it the test would pass if the brain
    // had never come that far.
    const blocked = store.listActivity({ vorlId: vorl.id }).filter(({ type }) => type === 'blocked');
    expect(blocked.map(({ data }) => data.reason)).toEqual(['Rule: tool send → never']);
    expect(send.run).not.toHaveBeenCalled();
  });

  test('not even when the rule was made while it was about to', async () => {
    send.run.mockClear();
    const slow = testTool({
      name: 'slow',
      run: async () => {
        // The rule appears while the first of two calls runs. Both were asked for in one reply, so
        // `send` was already on its way.
        kelvo.runtime.rules.add(kelvo.vorl.id, { effect: 'communicate', level: 'never' });
        return { content: 'Read it.' };
      },
    });
    const brain = new ScriptedProvider({ replies: [calling('slow', 'send')] });
    kelvo = testRuntime({ brain, tools: [slow.tool, send.tool] });
    kelvo.runtime.projects.begin({ vorlId: kelvo.vorl.id, title: 'Post', goal: SEND, origin: 'vorl' });
    await kelvo.runtime.lifecycle.idle();
    expect(send.run).not.toHaveBeenCalled();
    // 'never' blocks the call outright, so no card asks the owner about it either.
    expect(kelvo.store.listApprovals(kelvo.vorl.id)).toEqual([]);
  });
});

test('"always" on a card counts for the people on it in that routine, and nowhere else', async () => {
  // `describe` reads this at each call, so a test step can change the recipients of the next
  // letter.
  let to = [MUM];
  const send = testTool({
    name: 'send',
    effect: 'communicate',
    describe: () => ({ summary: 'Send it', recipients: to, always: { to, label: 'Mum' } }),
  });
  // Lets everything pass until the transcript says 'moved out', so up to that point a card comes
  // from the rules and not from the review.
  const review = (text: string) => ({
    ...{ risk: 'low', authorization: 'high', reason: '' },
    verdict: text.includes('moved out') ? 'ask' : 'proceed',
  });
  const brain = new ScriptedProvider({
    handler: ({ meta, transcript }) => {
      // One brain plays both parts, and `meta.job` tells them apart. As a worker it sends on the
      // first turn, when the transcript has one entry, and then stops.
      if (meta?.job === 'review') return { text: JSON.stringify(review(JSON.stringify(transcript))) };
      return transcript.length === 1 ? calling('send') : { text: 'Done.' };
    },
  });
  kelvo = testRuntime({ brain, tools: [send.tool] });
  const { runtime, store, vorl } = kelvo;
  // Gives all approvals still pending, not only the new one. The undecided ones below add up,
  // hence the lengths 1, 2 and 3.
  const sendAgain = async (originRef = 'rtn_1') => {
    const ownerRequest = 'Send it';
    const run = { title: 'Letter', goal: ownerRequest, ownerRequest, origin: 'routine', originRef } as const;
    runtime.projects.begin({ vorlId: vorl.id, ...run });
    await runtime.lifecycle.idle();
    return store.listApprovals(vorl.id, 'pending');
  };

  const [asked] = await sendAgain();
  runtime.approvals.decide(asked?.id ?? '', 'approve', { remember: 'always' });
  await runtime.lifecycle.idle();
  expect(send.run).toHaveBeenCalledTimes(1);

  // Same person, same routine: the remembered rule answers, and the letter goes out without a
  // card.
  expect(await sendAgain()).toEqual([]);
  expect(send.run).toHaveBeenCalledTimes(2);

  expect(await sendAgain('rtn_2')).toHaveLength(1);
  // One more recipient is enough to ask again, though Mum herself is covered.
  to = [MUM, 'stranger@example.com'];
  expect(await sendAgain()).toHaveLength(2);
  expect(send.run).toHaveBeenCalledTimes(2);

  // The rule fits again, so the third card can only come from the review, which now finds the
  // owner's message in the transcript.
  to = [MUM];
  kelvo.clock.advance(1000);
  runtime.writing.postMessage({ vorlId: vorl.id, role: 'owner', text: 'Mum moved out' });
  expect(await sendAgain()).toHaveLength(3);
});
