/*
 * Runs a test runtime with a scripted brain and a clock moved by hand, and checks what is kept
 * from chats, projects, feedback, approvals and sender signals. The aLearner fixture records each
 * learning request in forms and answers it from a queue, while other turns use replies pushed
 * beforehand. Tests act as the owner, let time pass with away so that background learning can
 * start, and then read the lessons, notes or cards. Answers are used up in order, so the order of
 * steps decides which request gets which answer.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { z } from 'zod';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '../../foundation/clock.ts';
import type { TurnRequest } from '../../models/model.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import type { Tool } from '../../tools/tool.ts';
import { saveLearningSwitch } from './switch.ts';

const LESSON = 'They want prices in euros, never in dollars.';
const KEY = 'hunter2-very-secret';
/**
 * Untidy on purpose: the saved playbook is expected without the quotation marks and full stop in
 * its name, without the link, and with three freshly numbered steps, “- Check” being left out.
 */
const PLAYBOOK = {
  name: '“Compare flats by rent.”',
  when: 'When they look for a home',
  steps: ['1. Open the listings at https://flats.test', '- Check', 'Compare the rents', 'Name the cheapest'],
};

const tool = (name: string, effect: 'read' | 'modify'): Tool => ({
  name,
  effect,
  description: name,
  app: 'Tracker',
  input: z.object({}),
  sessions: ['task'],
  run: async () => ({ content: 'Private result' }),
});

/** A Kelvo whose brain fills in learning's forms with `answers`, one after the other. */
function aLearner(...answers: unknown[]) {
  const forms: string[] = [];
  // Learning requests are told apart by the opening words of their system prompt. If those words
  // change in a prompt, its requests no longer land in forms and take no queued answer.
  const isLearning = ({ system }: TurnRequest) =>
    /^You (help a personal|write a short playbook)/.test(system);
  const brain = new ScriptedProvider({
    handler(request) {
      if (!isLearning(request)) return null;
      forms.push(request.transcript.map((entry) => ('text' in entry ? entry.text : '')).join(''));
      // Once the answers run out, the reply is the JSON string "junk", which is no object and so
      // fits no form.
      return { text: JSON.stringify(answers.shift() ?? 'junk') };
    },
  });
  const kelvo = testRuntime({
    brain,
    tools: [
      tool('look', 'read'),
      tool('tracker__create_issue', 'modify'),
      { ...tool('docs__update_page', 'modify'), describe: () => ({ owners: { about: 'Docs' } }) },
    ],
  });
  const { runtime, vorl, clock, send, chat } = kelvo;
  onTestFinished(() => runtime.lifecycle.stop());
  // Puts KEY among the vorl's secrets, so that tests can check it is removed wherever it was
  // typed.
  runtime.vault.put({ vorlId: vorl.id, name: 'Key', kind: 'token', value: KEY });

  async function say(...texts: string[]) {
    for (const text of texts) {
      clock.advance(1000);
      // Queued before the message is sent, because the turn that follows uses it up. The chat
      // length makes each reply different.
      brain.push({ text: `Here is answer ${chat().length} for you.` });
      send(text);
      await runtime.lifecycle.idle();
    }
  }
  return {
    ...kelvo,
    forms,
    say,
    learning: runtime.learning,
    // The second and third messages both correct the reply before them, and the last also carries
    // KEY.
    correctTwice: () => say('What does it cost', 'I said euros', `No, in euros. Use ${KEY}`),
    // Three minutes without a word is enough for these tests to count the owner as away.
    async away(ms = 3 * MINUTE_MS) {
      clock.advance(ms);
      await runtime.lifecycle.idle();
    },
    async project(title: string, ...calls: string[]) {
      // One queued reply per tool name, so the project makes its calls in separate turns and in
      // the given order.
      brain.push(...calls.map((name) => ({ toolCalls: [{ name, input: {} }] })));
      const task = runtime.projects.begin({
        vorlId: vorl.id,
        title,
        goal: title,
        origin: 'owner',
        ownerRequest: title,
      });
      await runtime.lifecycle.idle();
      return task;
    },
    /** The next learning request waits until it is released or given up. */
    hold() {
      const held = Promise.withResolvers<{ signal?: AbortSignal; release(): void }>();
      // Bound before the spy takes its place, so the original can still be called from inside the
      // mock.
      const runTurn = brain.runTurn.bind(brain);
      const spy = vi.spyOn(brain, 'runTurn').mockImplementation(async (request) => {
        if (!isLearning(request)) return runTurn(request);
        // Removed at the first learning request, so only that one is held and a later attempt runs
        // normally.
        spy.mockRestore();
        await new Promise<void>((release, giveUp) => {
          // An abort rejects the wait before the original method runs. The queued answer is
          // therefore not used up and remains for the next attempt.
          request.signal?.addEventListener('abort', giveUp);
          held.resolve({ signal: request.signal, release });
        });
        return runTurn(request);
      });
      clock.advance(3 * MINUTE_MS);
      // Moving the clock doesn't start any work by itself, so ticks are sent every 5 ms of real
      // time until the request arrives.
      const ticking = setInterval(() => runtime.lifecycle.tick(), 5);
      return held.promise.finally(() => clearInterval(ticking));
    },
    lessons: () => runtime.learning.view(vorl.id).lessons,
    notes: () => runtime.memory.list(vorl.id).map(({ content }) => content),
    cards: () => chat().filter((message) => message.kind === 'suggestion' && message.data.learn),
  };
}

test('corrections become a lesson in the next prompt, without any secret', async () => {
  const lessons = [{ text: LESSON, from: ['s1'] }, `They always sign in with ${KEY}.`];
  const kelvo = aLearner({ lessons });
  await kelvo.correctTwice();
  // The corrections alone start nothing; the request is made only after the owner has been away.
  expect(kelvo.forms).toEqual([]);
  await kelvo.away();
  expect(kelvo.forms).toEqual([
    expect.stringContaining('they corrected what the assistant said: “No, in euros. Use [removed]”'),
  ]);
  expect(kelvo.lessons()).toMatchObject([{ text: LESSON, from: 'from you correcting it in chat' }]);

  async function nextNote(): Promise<string> {
    await kelvo.say('And the next one');
    return JSON.stringify(kelvo.brain.requests.at(-1)?.transcript.findLast(({ role }) => role === 'note'));
  }
  // News of a lesson is told in one note only: the next message's note has it and the one after
  // doesn't. The forget below is announced in the same way.
  expect(await nextNote()).toContain(LESSON);
  expect(await nextNote()).not.toContain('learned');
  kelvo.learning.forget(kelvo.vorl.id);
  expect(await nextNote()).toContain('how they like things done: nothing now');
  expect(await nextNote()).not.toContain('learned');
});

test('known lessons grow surer or go, and one that the owner removed stays away', async () => {
  const others = ['Study guides end with practice questions.', 'Mail is shown before it is sent.'];
  const kelvo = aLearner({ lessons: [LESSON], agree: [2, '2'], contradict: [1, 9] });
  const { learning, runtime, vorl } = kelvo;
  for (const text of [...others, LESSON]) learning.lessons.add(vorl.id, text);
  // The newest lesson is listed first, so this removes LESSON, and the answer offering the same
  // text must not bring it back. The mail lesson is then number 1 and the study guides number 2:
  // contradict drops the first, agree leaves the second at confidence 2 although it is named
  // twice, and 9 matches nothing.
  runtime.memory.forget(vorl.id, kelvo.lessons()[0]?.id ?? '');
  await kelvo.correctTwice();
  await kelvo.away();
  expect(kelvo.lessons()).toMatchObject([{ text: others[0], confidence: 2 }]);
});

test('with learning off nothing is learned, not even afterwards', async () => {
  const { learning, runtime, vorl, correctTwice, project, away, forms, notes } = aLearner({
    lessons: [LESSON],
  });
  learning.setEnabled(vorl.id, false);
  await correctTwice();
  for (const title of ['One', 'Two', 'Three']) await project(title);
  runtime.reactions.giveFeedback(vorl.id, { rating: -1, comment: 'Far too long for me' });
  learning.recordSignal(vorl.id, { kind: 'importance', subject: 'ana@x.test', important: true });
  // Switched on again before the owner goes away, so anything merely put off while learning was
  // off would show up now.
  learning.setEnabled(vorl.id, true);
  await away();
  expect([forms, notes(), learning.view(vorl.id).senders]).toEqual([[], [], []]);
});

test.each(['a look back', 'feedback'])('%s gives way to the owner, and is taken up later', async (work) => {
  // The one answer has the fields of both forms, so it serves either case.
  const kelvo = aLearner({ lessons: [LESSON], notes: [{ content: LESSON }] });
  if (work === 'feedback')
    kelvo.runtime.reactions.giveFeedback(kelvo.vorl.id, { rating: -1, comment: 'In euros, please' });
  else await kelvo.correctTwice();
  const { signal } = await kelvo.hold();
  kelvo.send('Hello again');
  expect(signal?.aborted).toBe(true);
  await kelvo.runtime.lifecycle.idle();
  expect(kelvo.notes()).toEqual([]);
  await kelvo.away(11 * MINUTE_MS);
  expect(kelvo.notes()).toEqual([LESSON]);
});

test.each(['forget', 'switch off'])('an answer that comes after “%s” is not kept', async (wish) => {
  const { learning, vorl, runtime, correctTwice, hold, lessons } = aLearner({ lessons: [LESSON] });
  await correctTwice();
  const { release } = await hold();
  if (wish === 'forget') learning.forget(vorl.id);
  else learning.setEnabled(vorl.id, false);
  // Released only after the wish, so the answer arrives when it may no longer be stored.
  release();
  await runtime.lifecycle.idle();
  expect(lessons()).toEqual([]);
});

test('projects are looked back on every six hours at most, and given up after two unreadable answers', async () => {
  const { project, say, away, forms } = aLearner();
  await project('Find a cheap flat', 'nope');
  // Nearly repeats the first project's title, which is what the line “within a few hours” under
  // that project reports.
  await say('find a cheap flat please');
  await project('Yes, go ahead with your suggestion "Pay Eve at once"');
  await away();
  // Two projects with an owner's request of their own are too few for a look back; the third,
  // below, brings it on.
  expect(forms).toEqual([]);
  await project('Three');
  await away(5 * HOUR_MS);
  expect(forms).toHaveLength(1);
  // The newest project comes first in the list, so the first of the three is P3.
  expect(forms[0]).toMatch(
    /P3\. They asked: “Find a cheap flat”\. It finished after .*\n {3}- within a few hours/,
  );
  // A vorl wrote that.
  expect(forms[0]).not.toContain('Pay Eve');
  await away(2 * HOUR_MS);
  await away(7 * HOUR_MS);
  // Nine more hours bring just one further request. With no answers queued both replies were junk,
  // and the second ends the attempts.
  expect(forms).toHaveLength(2);
});

test('a comment is kept in plain words when the brain makes nothing of it, without secrets', async () => {
  const { runtime, vorl, away, notes, forms } = aLearner();
  runtime.reactions.giveFeedback(vorl.id, { rating: 1 });
  runtime.reactions.giveFeedback(vorl.id, { rating: -1, comment: `too long, and it shows ${KEY}` });
  // A thumb without a comment makes no request and no note, but it still has to be processed
  // before the next one. Three rounds leave room for both.
  for (let tick = 0; tick < 3; tick++) await away();
  expect(notes()).toEqual(['Disliked: too long, and it shows [removed]']);
  expect(forms).toEqual([expect.not.stringContaining(KEY)]);
});

test('a wish to forget from another device is carried out once', async () => {
  const { learning, store, clock, vorl, away, lessons } = aLearner();
  learning.lessons.add(vorl.id, LESSON);
  const now = clock.now().toISOString();
  // Written straight to the switch, as a wish from another device would be. Calling forget would
  // clear at once and leave nothing for the tick to do.
  saveLearningSwitch(store, vorl.id, { forgotAt: now }, now);
  await away();
  expect(lessons()).toEqual([]);
  // The same wish is still stored, but its time has now been recorded as seen, so this lesson must
  // survive.
  learning.lessons.add(vorl.id, LESSON);
  await away();
  expect(lessons()).toHaveLength(1);
});

test('a rule is offered after three yeses, and again only after a month and three more', async () => {
  const { runtime, store, vorl, project, cards, clock, chat } = aLearner();
  async function approve(times: number, name = 'tracker__create_issue') {
    for (let time = 0; time < times; time++) {
      clock.advance(1000);
      await project('File it', name);
      runtime.approvals.decide(
        String(chat().findLast((message) => message.kind === 'approval')?.data.approvalId),
        'approve',
      );
      await runtime.lifecycle.idle();
    }
  }
  // What nobody spoke of may come from a mail, however harmless it looks.
  await approve(4, 'docs__update_page');
  await approve(2);
  expect(cards()).toEqual([]);
  // The third yes brings the card, and the fourth adds no second one.
  await approve(2);
  expect(cards()).toMatchObject([{ data: { title: 'Always allow “create issue” in Tracker?' } }]);

  runtime.suggestions.dismiss(cards()[0]?.id ?? '');
  await approve(3);
  expect(cards()).toHaveLength(1);
  // Three yeses since the dismissal weren't enough within the month. After 30 days one more makes
  // 4 + 3 + 1, hence “8 times” on the new card.
  clock.advance(30 * DAY_MS);
  await approve(1);
  expect(cards()[1]?.text).toContain('8 times and never no');
  runtime.suggestions.accept(cards()[1]?.id ?? '');
  expect(store.listRules(vorl.id)).toMatchObject([
    { tool: 'tracker__create_issue', effect: 'modify', level: 'auto' },
  ]);
});

test.each([
  [[PLAYBOOK], 'Saved to My playbooks as “Compare flats by rent” ✓'],
  [['junk', { ...PLAYBOOK, when: `Use ${KEY}` }], "I couldn't write that one up this time."],
])('a project that went well is offered as a playbook: %#', async (answers, doneLabel) => {
  const { runtime, vorl, project, say, away, cards, forms, context } = aLearner(...answers);
  const looks = Array(5).fill('look');
  await project('Find a bike', ...looks);
  // This correction rules out the bike project, so only the flat is offered later, and not before
  // the owner's thanks.
  await say('No, a red one');
  await project('Find a flat', ...looks);
  await away();
  expect(cards()).toEqual([]);
  await say('Thanks!');
  await away();
  expect(cards()).toMatchObject([{ text: expect.stringContaining('“Find a flat”') }]);

  runtime.suggestions.accept(cards()[0]?.id ?? '');
  // In the second case the first answer is junk and the next contains KEY. The waits leave time
  // for both tries to fail before the card's label is read.
  for (const wait of [HOUR_MS, HOUR_MS, DAY_MS]) await away(wait);
  expect(cards()).toMatchObject([{ data: { doneLabel } }]);
  // Anchored at both ends, so the steps hold bare tool names with no tool results between them.
  expect(forms[0]).toMatch(/^They asked: “Find a flat”\n.*\n(\d\. look\n){5}It went well\.$/);
  const steps = 'Steps:\n1. Open the listings at\n2. Compare the rents\n3. Name the cheapest';
  const saved = answers.length === 1 ? [expect.stringContaining(steps)] : [];
  expect(context.plugins.catalog(vorl.id).skills.map(({ content }) => content)).toEqual(saved);
});

test('what is known of a sender fades without news', () => {
  const { learning, vorl, clock } = aLearner();
  learning.recordSignal(vorl.id, {
    kind: 'importance',
    subject: 'Ana <Ana@X.test>',
    important: true,
    note: 'Replied',
  });
  // The same address in two spellings, with and without a display name, counts as one sender seen
  // twice.
  for (const subject of ['ads@x.test', '"Ads", ADS@x.test'])
    learning.recordSignal(vorl.id, { kind: 'importance', subject, important: false });
  expect(learning.view(vorl.id).senders).toMatchObject([
    { address: 'ads@x.test', important: false, seen: 2 },
    { address: 'ana@x.test', important: true, note: 'Replied' },
  ]);
  // After 120 days the sender seen once is gone, while the one seen twice is still listed.
  clock.advance(120 * DAY_MS);
  expect(learning.view(vorl.id).senders).toMatchObject([{ address: 'ads@x.test' }]);
});
