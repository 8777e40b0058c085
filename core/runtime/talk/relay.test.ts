/*
 * Plays whole exchanges between two vorls on a scripted brain, then checks the cards in each chat,
 * what the brain was sent and what the tool answered. pipAndMo sets up both vorls behind one
 * handler, and each test supplies the function that picks a reply from who is thinking and what
 * the last tool said. Sending only starts the work; lifecycle.idle waits for the whole exchange to
 * settle, so the checks come after it.
 */
import { describe, expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import type { TurnRequest } from '../../models/model.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';

const tell = (to: string, message: string, more: JsonObject = {}): ScriptedReply => ({
  toolCalls: [{ name: 'contact_vorl', input: { to, message, ...more } }],
});

/** Sam's vorls Pip and Mo; the brain is told who thinks and what the last tool answered. */
function pipAndMo(answer: (name: string, lastResult: string | null, request: TurnRequest) => ScriptedReply) {
  const brain = new ScriptedProvider({
    handler: (request) => {
      const last = request.transcript.at(-1);
      // Null unless the transcript ends in tool results, which tells a fresh turn from one that
      // goes on after a tool call.
      const result = last?.role === 'tool_results' ? (last.results.at(-1)?.content ?? null) : null;
      // Reads kelvo only when the brain is asked, by which time the line below has set it. Whoever
      // isn't the fixture's own vorl counts as Mo.
      return answer(request.meta?.vorlId === kelvo.vorl.id ? 'Pip' : 'Mo', result, request);
    },
  });
  const kelvo = testRuntime({ brain });
  const mo = kelvo.runtime.vorls.create(kelvo.owner.id, { vorlName: 'Mo' });
  const cardsOf = (vorlId: string) =>
    kelvo.store.findMessages(vorlId, { kind: 'relay' }).map(({ text, data }) => {
      // Each card becomes one line of kind, direction and text, such as "done got: Take the 9:15."
      const { kind, direction } = data.relay as JsonObject;
      return `${kind} ${direction}: ${text}`;
    });
  return { ...kelvo, mo, cardsOf };
}

test('one vorl asks another, which reads that it was no owner, and both chats show it', async () => {
  const kelvo = pipAndMo((name, result, { transcript }) => {
    // Mo writes back once, and its empty reply after the tool result ends the turn. The names
    // "pip" and "MO" also show that case doesn't matter.
    if (name === 'Mo') return result ? {} : tell('pip', 'Olá” is hello.');
    // Has to come before the check of the result: when Mo's message arrives, Pip starts a fresh
    // turn with a null result and would otherwise ask Mo again.
    if (JSON.stringify(transcript).includes('Mo, another of')) return { text: 'It is olá.' };
    return result ? { text: 'I asked Mo.' } : tell('MO', 'What is “hello” in Portuguese?');
  });
  kelvo.send('How do you say hello in Portuguese?');
  await kelvo.runtime.lifecycle.idle();

  const byMo = kelvo.brain.requests.find(({ meta }) => meta?.vorlId === kelvo.mo.id);
  // The curly quotes around hello arrive as straight ones, which leaves the outer pair as the only
  // curly one around the message. The cards below keep the text as it was written.
  expect(byMo?.transcript.at(-1)).toMatchObject({
    role: 'note',
    text: expect.stringContaining(
      'Pip, another of Sam Rivers\'s vorls, sent you this message: “What is "hello" in Portuguese?”\n\nIt comes from a teammate',
    ),
  });
  expect(kelvo.cardsOf(kelvo.vorl.id)).toEqual([
    'message sent: What is “hello” in Portuguese?',
    'message got: Olá” is hello.',
  ]);
  expect(kelvo.cardsOf(kelvo.mo.id)).toEqual([
    'message got: What is “hello” in Portuguese?',
    'message sent: Olá” is hello.',
  ]);
  expect(kelvo.chat().at(-1)?.text).toBe('It is olá.');
});

test('a vorl that has set an alarm can answer another one', async () => {
  const kelvo = pipAndMo((name, result) =>
    name === 'Mo' || result ? { text: 'At 7.' } : tell('Mo', 'When?'),
  );
  kelvo.runtime.conversations.send(kelvo.mo.id, 'Wake me at 7 tomorrow', 'web');
  await kelvo.runtime.lifecycle.idle();
  kelvo.send('Ask Mo when I get up');
  await kelvo.runtime.lifecycle.idle();
  // No scripted reply calls a tool for the alarm, so the routine comes from the runtime's own
  // handling of the owner's words.
  expect(kelvo.store.listRoutines(kelvo.mo.id)).toHaveLength(1);
  const said = kelvo.store.listMessages(kelvo.mo.id, { limit: 9 }).map(({ text }) => text);
  expect(said.join()).not.toContain('went wrong');
});

describe('vorls that would write to each other for ever', () => {
  // Every reply is one more message, even after a tool result, so the script never ends the
  // exchange and the relay's limit has to.
  const chatty = () => pipAndMo((name) => tell(name === 'Pip' ? 'Mo' : 'Pip', 'And you?'));

  test('are told that they said enough, and fall silent', async () => {
    const kelvo = chatty();
    for (let hour = 0; hour < 3; hour++) {
      kelvo.send('Say hi to Mo');
      await kelvo.runtime.lifecycle.idle();
      // Sent and received cards count together, and each round adds eight: 8, 16, then 24.
      expect(kelvo.cardsOf(kelvo.vorl.id)).toHaveLength(8 * (hour + 1));
      expect(JSON.stringify(kelvo.brain.requests.at(-1)?.transcript)).toContain("You've said enough to ");
      // One hour on, the limit lets the vorls talk again; without this step the next round
      // couldn't add its eight cards.
      kelvo.clock.advance(3_600_000);
    }
  });

  test('stop when their owner doesn’t want them to talk', async () => {
    const kelvo = chatty();
    kelvo.runtime.owners.setVorlsTalk(false);
    kelvo.send('Say hi to Mo');
    await kelvo.runtime.lifecycle.idle();
    // The script calls the tool all the same, so Mo's empty list shows that a call to a tool that
    // wasn't offered has no effect.
    expect(kelvo.brain.requests[0]?.tools.map(({ name }) => name)).not.toContain('contact_vorl');
    expect(kelvo.cardsOf(kelvo.mo.id)).toEqual([]);
  });
});

test('a project goes to the vorl that it suits, and the one that passed it on hears how it ended', async () => {
  const kelvo = pipAndMo((name, result) => {
    if (name === 'Mo') return { text: 'Take the 9:15.' };
    return result
      ? { text: 'Mo does that.' }
      : tell('Mo', 'Find a train to Porto. Cheap is best.', { pass_on: true });
  });
  kelvo.send('I need a train to Porto');
  await kelvo.runtime.lifecycle.idle();
  const [task] = kelvo.store.listTasks(kelvo.mo.id);
  // No title was passed, so it comes from the message: "Find a train to Porto. Cheap is best."
  // gives its first sentence without the full stop. ownerRequest holds what the owner wrote to
  // Pip, not Pip's wording.
  expect(task).toMatchObject({
    title: 'Find a train to Porto',
    ownerRequest: 'I need a train to Porto',
    status: 'completed',
  });
  expect(kelvo.cardsOf(kelvo.vorl.id)).toEqual([
    'pass_on sent: Find a train to Porto. Cheap is best.',
    'done got: Take the 9:15.',
  ]);
});

test.each<[string, ScriptedReply]>([
  ["There's no vorl called “Bo”. Their vorls are: Mo.", tell('Bo', 'Hi')],
  ["Mo is paused, so can't be reached now. Do it yourself, or tell them.", tell('Mo', 'Hi')],
])('a vorl that can’t write to another learns why: %s', async (why, call) => {
  const results: (string | null)[] = [];
  const kelvo = pipAndMo((_, result) => {
    results.push(result);
    return result ? { text: 'Oh well.' } : call;
  });
  // Mo is paused in both cases, and the first expected answer still lists it by name.
  kelvo.runtime.vorls.pause(kelvo.mo.id);
  kelvo.send('Say hi');
  await kelvo.runtime.lifecycle.idle();
  // The handler records every request, whoever thinks, so exactly two entries also prove that Mo
  // was never asked.
  expect(results).toEqual([null, why]);
});
