/*
 * Runs whole group chats against a scripted brain and checks who speaks, in which order, what each
 * member's brain got to read, and what is stored in the end. A test hands `groupOf` the answers,
 * writes as the owner, waits until the runtime is idle, and compares what was said since. Answers
 * may themselves act on the group, which is how something happens in the middle of a turn. Most
 * tests build a group of their own, while the table of refusals at the end shares one.
 */
import { describe, expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { turnsOf } from '../../foundation/vocabulary/group-names.ts';
import type { Message, Vorl } from '../../foundation/vocabulary/records.ts';
import { ModelError, type TurnRequest } from '../../models/model.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';

/**
 * Gets the name of the vorl that the request is for. A bare string stands for a reply that has
 * only text.
 */
type Answerer = (name: string, request: TurnRequest) => string | ScriptedReply;

/** Sam's group of Pip and others, whose brain is told who speaks. */
function groupOf(others: string[], answer: Answerer = (name) => `I'm ${name}.`) {
  // The handler uses `kelvo`, which is declared below it. That works because it runs only when the
  // brain is asked, and by then `kelvo` is set.
  const brain = new ScriptedProvider({
    handler: (request) => {
      const name = kelvo.store.getVorl(request.meta?.vorlId ?? '')?.name ?? '';
      const reply = answer(name, request);
      return typeof reply === 'string' ? { text: reply } : reply;
    },
  });
  const kelvo = testRuntime({ brain });
  const { runtime, store, clock } = kelvo;
  // A map keeps the order of insertion, so Pip is the first member and the others follow as they
  // were listed.
  const vorls = new Map<string, Vorl>([['Pip', kelvo.vorl]]);
  // Creates a vorl without putting it into the group: the members' ids are collected once, below.
  // Tests use it for somebody who joins later.
  const make = (vorlName: string) => vorls.set(vorlName, runtime.vorls.create(kelvo.owner.id, { vorlName }));
  others.forEach(make);
  const vorl = (name: string) => vorls.get(name) as Vorl;
  const ids = [...vorls.values()].map(({ id }) => id);
  const { id } = runtime.groups.create(kelvo.owner.id, ids, 'Trip');

  return {
    ...kelvo,
    id,
    vorl,
    make,
    /** Writes without waiting for the answers. */
    write: (text: string, replyTo?: Message) => {
      // Gives the message a later time than what came before. A round compares `createdAt` with
      // the moment a member joined, so equal times would blur who was there.
      clock.advance(1000);
      return runtime.groups.send(id, text, replyTo?.id);
    },
    /** Writes, and gives all that was said since. */
    async ask(text: string, replyTo?: Message) {
      // Counted before writing, so that the slice can leave out the older messages and, with the
      // `+ 1`, the owner's own. What the owner writes from inside an answer still shows up.
      const { length } = store.listMessages(id);
      this.write(text, replyTo);
      await runtime.lifecycle.idle();
      return this.said().slice(length + 1);
    },
    said: () =>
      store.listMessages(id).map(({ role, kind, authorId, text }) => {
        // A message without an author is a notice or goes by its role, which gives lines such as
        // `notice: …` and `owner: …`.
        const writer = authorId && store.getVorl(authorId)?.name;
        return `${writer ?? (kind === 'notice' ? 'notice' : role)}: ${text}`;
      }),
    /** All that the brain ever read for this vorl. */
    readBy: (name: string) =>
      JSON.stringify(brain.requests.filter(({ meta }) => meta?.vorlId === vorl(name).id)),
  };
}

const namesIn = (lines: string[]) => lines.map((line) => line.split(':')[0]).join(' ');

describe('a message is answered', () => {
  test('by everyone in turn, each knowing what was said before it', async () => {
    const group = groupOf(['Mo', 'Vi']);
    expect(namesIn(await group.ask('Where shall we go?'))).toBe('Pip Mo Vi');
    // The second message starts with Mo: the first place moves on, and Pip, who began last time,
    // comes last.
    expect(namesIn(await group.ask('And when?'))).toBe('Mo Vi Pip');

    // The last request is Pip's, so Pip's own words stand there bare, while those of Mo and Vi
    // carry their names.
    const transcript = group.brain.requests.at(-1)?.transcript ?? [];
    const read = transcript.flatMap((entry) =>
      'text' in entry && entry.role !== 'note' ? [entry.text] : [],
    );
    expect(read).toEqual([
      'Where shall we go?',
      "I'm Pip.",
      "Mo: I'm Mo.",
      "Vi: I'm Vi.",
      'And when?',
      "Mo: I'm Mo.",
      "Vi: I'm Vi.",
    ]);
  });

  test('with what nobody can do there, said by the first', async () => {
    const group = groupOf(['Mo'], () => 'Sure!');
    expect(await group.ask('Wake me at 7')).toEqual([
      expect.stringMatching(/^Pip: Sure!\n\nNo alarm is set\./),
      'Mo: Sure!',
    ]);
    // A name without an @ picks nobody out: both answer, in the usual order. Nothing is added to
    // the replies this time.
    expect(await group.ask('Tell Mo a joke')).toEqual(['Mo: Sure!', 'Pip: Sure!']);
  });

  test('first by the next in turn, whoever was asked by name in between', async () => {
    const group = groupOf(['Mo', 'Vi']);
    await group.ask('@Vi, where to?');
    // Going by the last speaker, Pip would follow Vi. That Mo begins shows that the first place
    // moves on with the owner's message, even one that only Vi answered.
    expect(namesIn(await group.ask('And when?'))).toBe('Mo Vi Pip');
  });

  test('by those to whom it was said', async () => {
    const group = groupOf(['Mo', 'Vi']);
    // The order is that of the mentions, not of the members, and the case of a name doesn't
    // matter.
    expect(namesIn(await group.ask('@vi and @Pip, where to?'))).toBe('Vi Pip');
    const byVi = group.store.listMessages(group.id).find(({ authorId }) => authorId === group.vorl('Vi').id);
    expect(namesIn(await group.ask('Why?', byVi))).toBe('Vi');
    // `readBy` gives JSON, so quotes and line breaks in what was read appear here with their
    // backslashes.
    expect(group.readBy('Vi')).toContain(`(Replying to your message: \\"I'm Vi.\\")\\nWhy?`);
  });

  test('next, when it comes while others speak: who speaks finishes, and nobody asked by name is passed over', async () => {
    const group = groupOf(['Mo', 'Vi'], (name, { transcript }) => {
      // Two entries are what Pip reads as the first to speak. Later turns read more, so the two
      // messages are written just once.
      if (transcript.length === 2) for (const text of ['@Mo, you too?', '@Vi?']) group.write(text);
      return `I'm ${name}.`;
    });
    // Both new messages stand before Pip's reply because they were written while Pip's brain was
    // still answering. Pip's turn then ends the first round, and one new round takes up both
    // messages.
    expect(await group.ask('Who is there?')).toEqual([
      'owner: @Mo, you too?',
      'owner: @Vi?',
      "Pip: I'm Pip.",
      "Mo: I'm Mo.",
      "Vi: I'm Vi.",
    ]);
    const written = group.store.listMessages(group.id).filter(({ role }) => role === 'owner');
    expect(written.map(({ data }) => [data.pending, ...Object.values(turnsOf(data))])).toEqual([
      [false, 'done', 'passed', 'passed'],
      [false, 'done'],
      [false, 'done', 'done'],
    ]);
  });
});

test.each<[string, ScriptedReply]>([
  ['passes', { toolCalls: [{ name: 'pass', input: {} }] }],
  ['only reacts', { toolCalls: [{ name: 'react', input: { emoji: '❤️' } }] }],
  ['refuses', { text: 'No.', stopReason: 'refusal' }],
])('a member that %s says nothing, and the others go on', async (_, reply) => {
  const group = groupOf(['Mo'], (name) => (name === 'Pip' ? reply : 'Hello!'));
  expect(await group.ask('Hi all')).toEqual(['Mo: Hello!']);
  // One request for each member: none of these replies leads to a second step. No notice follows
  // either, since Mo did speak.
  expect(group.brain.requests).toHaveLength(2);
});

// Pip's own name is taken off, and in the second row Mo's line goes too. The last two rows also
// have lines that begin with a member's name, yet stay whole.
test.each([
  ["Pip: I'd go by train.", "I'd go by train."],
  ["I'd go by train.\nMo: Me too!\nPip: See?", "I'd go by train.\nSee?"],
  ['Mo: what do you think?', 'Mo: what do you think?'],
  ["Here's the plan:\nPip: tickets\nMo: sandwiches", "Here's the plan:\nPip: tickets\nMo: sandwiches"],
])('of %j a member says only its own lines', async (reply, said) => {
  const group = groupOf(['Mo'], (name) =>
    name === 'Pip' ? reply : { toolCalls: [{ name: 'pass', input: {} }] },
  );
  expect((await group.ask('@Pip, how do we get there?'))[0]).toBe(`Pip: ${said}`);
});

// Without a question mark, only a turn that ended as `nothing` brings the notice, as in the first
// row. In the second, silence was chosen and is accepted. In the third it was chosen too, but the
// owner had asked something.
test.each([
  ['', 'Hi all', true],
  ['pass', 'Hi all', false],
  ['(No reply needed.)', 'Where shall we go?', true],
])('when all that anyone says is %j, the owner of %j is told: %s', async (reply, text, isTold) => {
  const said = await groupOf(['Mo'], () => reply).ask(text);
  expect(said).toEqual(isTold ? [expect.stringMatching(/^notice: Nobody had an answer/)] : []);
});

test.each<[string, ScriptedReply[]]>([
  ['as it passes', [{ text: 'Lisbon is lovely in May.', toolCalls: [{ name: 'pass', input: {} }] }]],
  [
    'in a step before it passes',
    [
      { text: 'Lisbon is lovely in May.', toolCalls: [{ name: 'no_such_tool', input: {} }] },
      { toolCalls: [{ name: 'pass', input: {} }] },
    ],
  ],
])('what a member writes %s is said', async (_, steps) => {
  // Each request takes the next step off the list, so the second row needs two requests before
  // Pip's turn ends.
  const group = groupOf(['Mo'], () => steps.shift() ?? '');
  expect(await group.ask('@Pip, where to?')).toEqual(['Pip: Lisbon is lovely in May.']);
});

test('a call that a stop cut off is answered before the member goes on at the next start', async () => {
  const group = groupOf(['Mo'], () => ({
    toolCalls: [{ name: 'remember', input: { kind: 'preference', content: 'Tea' } }],
  }));
  // Stops the runtime in the middle of a tool call, as soon as typing is reported with a tool.
  // Resolving with the promise of `stop` makes `stopped` wait until the stop is complete.
  const stopped = new Promise((resolve) => {
    group.runtime.bus.subscribe((event) => {
      if (event.type === 'vorl.typing' && event.tool) resolve(group.runtime.lifecycle.stop());
    });
  });
  group.write('@Pip, I like tea');
  await stopped;

  // A second runtime on the same store plays the next start. All that the first held in memory is
  // gone, so `recover` has to find the unfinished message in the store.
  const restarted = testRuntime({ store: group.store });
  restarted.runtime.groups.recover();
  await restarted.runtime.lifecycle.idle();
  const roles = restarted.brain.requests[0]?.transcript.map(({ role }) => role);
  expect(roles?.slice(-3)).toEqual(['assistant', 'tool_results', 'note']);
});

// Pip says number 1, Mo answers with 2, and that earns Pip a second turn, number 3. It speaks to
// Mo again, but there is no third round. `Go on!` then begins with Mo's number 4, and Pip's number
// 5 is interrupted before it is said.
test('vorls that would answer each other for ever come to an end, and a stop ends them at once', async () => {
  let count = 0;
  const group = groupOf(['Mo'], (name) => {
    count += 1;
    if (count === 5) group.runtime.conversations.interrupt(group.id);
    return `@${name === 'Pip' ? 'Mo' : 'Pip'} number ${count}?`;
  });
  expect(namesIn(await group.ask('Hi!'))).toBe('Pip Mo Pip');
  expect(group.readBy('Pip')).toContain('Mo is talking to you in the group:\\n\\"@Pip number 2?\\"');

  expect(namesIn(await group.ask('Go on!'))).toBe('Mo');
  await group.runtime.lifecycle.idle();
  expect(count).toBe(5);
  // Unlike a stop of the whole runtime, an interruption closes the round, so no message is left to
  // be taken up again.
  expect(group.store.listMessages(group.id).filter(({ data }) => data.pending)).toEqual([]);
});

// Paused members are named in a single notice only if the owner asked for them. Otherwise they are
// skipped without a word, unless nobody is left to answer.
test.each([
  [['Mo'], '@Mo?', ['notice: Mo is paused right now.']],
  [['Mo', 'Vi'], '@Mo, @Vi, @Pip?', ['notice: Mo and Vi are paused right now.', "Pip: I'm Pip."]],
  [['Mo'], 'Who is there?', ["Pip: I'm Pip.", "Vi: I'm Vi."]],
  [['Pip', 'Mo', 'Vi'], 'Hello?', ['notice: Everyone in this group is paused right now.']],
])('with %j paused, %j is answered with %j', async (paused, text, expected) => {
  const group = groupOf(['Mo', 'Vi']);
  for (const name of paused) group.runtime.vorls.pause(group.vorl(name).id);
  expect(await group.ask(text)).toEqual(expected);
});

describe('a vorl that joins later', () => {
  test('never learns what was said before it came', async () => {
    const group = groupOf(['Mo'], (name) => (name === 'Pip' ? '@Mo, a kite for Vi!' : 'Yes.'));
    await group.ask('The surprise for Vi: shall it be a kite or a boat?');
    const about = group.store.listMessages(group.id)[0];
    group.make('Vi');
    // Puts Vi's joining after everything said so far. A message stamped at the very moment of
    // joining would count as seen.
    group.clock.advance(1000);
    group.runtime.groups.addMember(group.id, group.vorl('Vi').id);
    await group.ask('@Vi welcome! Do you like the surprise?', about);
    await group.ask('@Vi what was the surprise again?');

    const read = group.readBy('Vi');
    expect(read).toContain('Vi joined the group.');
    expect(read).toContain("(Replying to a message you didn't see)\\n@Vi welcome!");
    // Both words stand in the message that is replied to, so quoting it to Vi would give the
    // surprise away.
    expect(read).not.toMatch(/kite|boat/);
  });

  test('doesn’t learn it either when it comes while the others speak about it', async () => {
    const group = groupOf(['Mo'], (name) => {
      if (name !== 'Pip') return 'Hello!';
      group.make('Vi');
      group.clock.advance(1000);
      group.runtime.groups.addMember(group.id, group.vorl('Vi').id);
      return '@Vi, hi!';
    });
    expect(namesIn(await group.ask('Is Vi to get a kite?'))).toBe('notice Pip Mo Vi');
    expect(group.readBy('Vi')).toContain('@Vi, hi!');
    expect(group.readBy('Vi')).not.toContain('kite');
  });
});

test.each<[string, (group: ReturnType<typeof groupOf>) => unknown]>([
  ['deleted', ({ runtime, vorl }) => runtime.removal.remove(vorl('Mo').id)],
  ['taken out', ({ id, runtime, vorl }) => runtime.groups.removeMember(id, vorl('Mo').id)],
])('a vorl that is %s while it speaks leaves the others talking, and nothing behind', async (_, remove) => {
  let removal: unknown;
  const group = groupOf(['Mo', 'Vi'], (name) => {
    if (name !== 'Mo') return `I'm ${name}.`;
    // Removes Mo while its own request is being answered. The handler can't wait for that, so the
    // promise is kept and awaited after the round.
    removal = remove(group);
    return { text: 'Wait', toolCalls: [{ name: 'remember', input: {} }] };
  });
  const said = await group.ask('Who is there?');
  await removal;

  // Mo's `Wait` must not appear, although the brain did return it: the turn of a member that
  // leaves ends without words.
  expect(said.filter((line) => !line.startsWith('notice'))).toEqual(["Pip: I'm Pip.", "Vi: I'm Vi."]);
  const news = group.events.findLast(({ type }) => type === 'group.updated');
  expect(news).toMatchObject({ group: { members: [{}, {}] } });
  expect(group.runtime.groups.summary(group.id)?.members.map(({ name }) => name)).toEqual(['Pip', 'Vi']);
  const orphans = 'SELECT * FROM transcripts WHERE session_id NOT IN (SELECT id FROM sessions)';
  expect(group.store.db.all(orphans)).toEqual([]);
});

test('when the brain fails the owner reads why, and the next message is answered', async () => {
  let isDown = true;
  const group = groupOf(['Mo'], () => {
    if (isDown) throw new ModelError('Your brain is asleep.', false);
    return 'Hello!';
  });
  // There is one notice for two members, because the failure in Pip's turn ends the round before
  // Mo is asked.
  expect(await group.ask('Hi')).toEqual(["notice: The group can't think right now: Your brain is asleep."]);
  isDown = false;
  expect(namesIn(await group.ask('@Mo?'))).toBe('Mo');
});

test('who missed a long talk still reads the question, and a small part of the rest', async () => {
  const group = groupOf(['Mo'], (name) => (name === 'Pip' ? `Well… ${'and then '.repeat(2000)}` : 'Fine.'));
  // Posted directly, so no round starts. Together with Pip's answer of some 18,000 characters,
  // this is far more than the 8000 that Mo may read, and the question lies before that long
  // answer.
  for (let n = 0; n < 250; n++) {
    const text = `Message ${n} ${'bla '.repeat(50)}`;
    group.runtime.writing.postMessage({ vorlId: group.id, authorId: group.vorl('Pip').id, text });
  }
  await group.ask('Shall we take the train?');
  const [, request] = group.brain.requests;
  const read = JSON.stringify(request?.transcript);
  expect(read).toContain('"Shall we take the train?"');
  expect(read).toContain('Earlier messages in this group are not shown.');
  expect(read.length).toBeLessThan(8000);
});

test('a long group chat is written up while the owner is away, with who said what', async () => {
  const group = groupOf(['Mo'], (name, { system }) => {
    // The request to write up the chat is told from an ordinary turn by its system text, and has
    // to be checked first.
    if (system.includes('LONG-TERM')) return 'LONG-TERM\nMo keeps bees.\nRECENT\nThey planned a trip.';
    return name === 'Mo' ? `I keep bees. ${Math.random()}` : { toolCalls: [{ name: 'pass', input: {} }] };
  });
  for (let n = 0; n < 14; n++) await group.ask(`${n} ${'x'.repeat(800)}`);
  // Three minutes are more than the two that the owner must be silent before counting as away.
  group.clock.advance(180_000);
  await group.runtime.lifecycle.idle();
  const keeper = group.brain.requests.find(({ meta }) => meta?.job === 'summarize');
  // The double backslashes match line breaks as JSON writes them. The owner appears as `THEM`, and
  // `9 x` begins the tenth message.
  expect(JSON.stringify(keeper?.transcript)).toMatch(/\\nMo: I keep bees.*\\nTHEM: 9 x/);

  await group.ask('@Pip, what does Mo keep?');
  const [memory] = group.brain.requests.at(-1)?.transcript ?? [];
  expect(memory).toMatchObject({ text: expect.stringContaining('Mo keeps bees.') });
});

// All cases share these two groups: a full one of five, and `two` with the fewest members allowed.
// Di belongs to neither, so adding Di can fail only for want of room.
describe('the owner is told why', () => {
  const group = groupOf(['Mo', 'Vi', 'Bo', 'Cy']);
  group.make('Di');
  const { groups } = group.runtime;
  const ids = (names: string) => names.split(' ').map((name) => group.vorl(name).id);
  const two = groups.create(group.owner.id, ids('Pip Mo'));

  test.each<[string, () => unknown]>([
    ['A group needs 2 to 5 vorls.', () => groups.create(group.owner.id, ids('Pip Pip'))],
    ['Vorl not found.', () => groups.create(group.owner.id, [...ids('Pip'), 'vorl_gone'])],
    ['Mo is already in this group.', () => groups.addMember(two.id, group.vorl('Mo').id)],
    ['A group holds up to 5 vorls.', () => groups.addMember(group.id, group.vorl('Di').id)],
    ["That vorl isn't in this group.", () => groups.removeMember(two.id, group.vorl('Vi').id)],
    [
      'A group needs at least 2 vorls. Delete the group instead.',
      () => groups.removeMember(two.id, group.vorl('Mo').id),
    ],
    ["That message isn't here.", () => groups.send(two.id, 'Why?', group.send('Hi').id)],
    ['Message is empty.', () => groups.send(two.id, ' \n', null)],
    ['Group not found.', () => groups.send('grp_gone', 'Hi', null)],
  ])('%s', (message, refused) => {
    expect(refused).toThrow(message);
    // A refusal must leave the group as it was, which also keeps the cases independent of each
    // other.
    expect(group.store.getGroup(two.id)).toEqual(two);
  });
});
