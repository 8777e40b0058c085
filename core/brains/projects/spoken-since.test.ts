/*
 * Checks what the owner's later chat messages do to projects that are still asleep: some end a
 * project, some reach it as a note, others change nothing. The tests go through one helper, which
 * sends the orders and then the later messages to a runtime with a scripted brain, and moves the
 * clock until the waits are over. In the chat that brain only starts projects or nods, so a
 * cancelled project is the runtime's doing.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import { ScriptedProvider, type ScriptedReply } from '../../models/scripted-provider.ts';

const begin = (title: string): ScriptedReply => ({
  toolCalls: [{ name: 'start_task', input: { title, goal: title } }],
});

/** The owner orders this, and writes more while the projects sleep. Then each presses a button. */
async function order(orders: string[], ...more: string[]) {
  const press = testTool({ name: 'press', effect: 'modify' });
  const steps = new Map<string, ScriptedReply[]>();
  const begun: string[] = [];
  const kelvo = testRuntime({
    tools: [press.tool],
    brain: new ScriptedProvider({
      handler: ({ meta, transcript }) => {
        // Answered before the task check, so that a review can't use up a step of a project's
        // script.
        if (meta?.job === 'review')
          return { text: '{"risk":"low","authorization":"high","verdict":"proceed","reason":""}' };
        if (meta?.taskId) {
          const wait = { toolCalls: [{ name: 'wait_until', input: { minutes: 5 } }] };
          // Each project has its own script, used up by shift: first it waits, then it presses,
          // and from then on it says "Done."
          const left = steps.get(meta.taskId) ?? [wait, calling('press')];
          steps.set(meta.taskId, left);
          return left.shift() ?? { text: 'Done.' };
        }
        // The transcript still holds earlier orders, so those already begun are left out, or the
        // next message would start them again.
        const title = orders.find((one) => JSON.stringify(transcript).includes(one) && !begun.includes(one));
        if (!title) return { text: 'Okay!' };
        begun.push(title);
        return begin(title);
      },
    }),
  });
  for (const text of [...orders, ...more]) {
    kelvo.clock.advance(1000);
    kelvo.send(text);
    // The project has to be asleep before the next message comes, or that message wouldn't reach a
    // waiting one.
    await kelvo.runtime.lifecycle.idle();
  }
  kelvo.clock.advance(16 * MINUTE_MS);
  await kelvo.runtime.lifecycle.idle();
  const told = kelvo.brain.requests
    .filter(({ meta }) => meta?.taskId)
    .flatMap(({ transcript }) => transcript.flatMap((entry) => (entry.role === 'note' ? entry.text : [])));
  return {
    pressed: press.run.mock.calls.length,
    cards: kelvo.store.listApprovals(kelvo.vorl.id, 'pending').length,
    projects: kelvo.store.listTasks(kelvo.vorl.id).map(({ status }) => status),
    told: told.join('\n'),
  };
}

const YOGA = 'Cancel my yoga class at Gymmy';

test.each(["Stop! Don't cancel it", 'No, wait, leave it as it is', 'Nein, lass es'])(
  '"%s" ends the project, though the brain only nods',
  async (text) => {
    expect(await order([YOGA], text)).toMatchObject({ pressed: 0, cards: 0, projects: ['cancelled'] });
  },
);

test('"Never mind" ends no project once they have talked of something else', async () => {
  for (const said of [['Who sang Hurt? Never mind'], ['I need a name for my cat', 'Never mind']])
    expect(await order([YOGA], ...said)).toMatchObject({ projects: ['completed'] });
});

// With two projects open, "it" could mean either, so both run to their end.
test('of two projects "Stop it!" ends neither', async () => {
  const { projects } = await order([YOGA, 'Book a table at Taverny'], 'Stop it!');
  expect(projects).toEqual(['completed', 'completed']);
});

// The order is itself to cancel something, so "Cancel it" agrees with it. The last text is a stop
// from the test above, but inside quotation marks it doesn't count.
test.each([
  'Cancel it',
  'Cancel my alarm',
  "Don't forget the milk",
  'Tell Ana to forget it',
  'Thanks!',
  "❝Stop! Don't cancel it❞",
])('"%s" stops no project', async (text) => {
  expect(await order([YOGA], text)).toMatchObject({ pressed: 1, cards: 0, projects: ['completed'] });
});

test('a project hears what is to be added where the vorl has nothing else to add it to', async () => {
  const { told } = await order([YOGA], 'Add my dance class', "Can you tell them I'm ill?");
  expect(told).toContain("“Add my dance class” “Can you tell them I'm ill?”");
});

test('a project hears how its order is corrected, and not what else is said', async () => {
  const others = ['❝No, all my classes!❞', 'Thanks!', 'Tell Ana that I am late'];
  const { told } = await order([YOGA], 'Sorry, the one on ❝Thursday at 5❞!', ...others);
  // The closing quote followed by "What" shows that this note quotes nothing after the correction.
  expect(told).toContain('they wrote in the chat: “Sorry, the one on ❝Thursday at 5❞!” What');
});
