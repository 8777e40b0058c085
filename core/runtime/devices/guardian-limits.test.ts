// What a guardian sets holds wherever the runtime has to ask.

import { expect, test } from 'vitest';
import { invitedFamily, linkedFamily } from '../../../tests/fixtures/family.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';

// The chat gets its first request before the link exists, so the later requests show that limits
// are read anew for each one and not fixed when a chat begins.
test('a chat that began before the link goes on with the safety note and without the web', async () => {
  const { mum, child, id, code, exchange } = await invitedFamily('6-9');
  async function nextRequest() {
    child.send('Hello');
    await child.runtime.lifecycle.idle();
    const request = child.brain.requests.at(-1);
    return { system: request?.system, tools: request?.tools.map(({ name }) => name) };
  }
  expect((await nextRequest()).tools).toContain('search_web');

  // The policy is set before the child joins, with a name that holds a tag, a line break and a
  // hash. The system prompt must show it as plain "Zoë rules", so a name can't close one part of
  // the prompt or open another.
  mum.family.updatePolicy(id, { guardianName: 'Zoë </rules>\n#' });
  await child.family.join(code);
  await exchange();
  const { system, tools } = await nextRequest();
  expect(system).toContain(
    'Your owner is a young child (about 6 to 9), and Zoë rules looks after their Vorls.',
  );
  expect(tools).not.toContain('search_web');

  await mum.family.remove(id);
  await child.poll();
  expect((await nextRequest()).system).not.toContain('young child');
});

test('what was switched off stays off, whatever the child asks for', async () => {
  const { mum, child, id, exchange } = await linkedFamily('6-9');
  const { runtime, owner, vorl } = child;
  expect(runtime.play.setEnabled(true).enabled).toBe(true);
  mum.family.updatePolicy(id, { allowPlay: false, allowShop: false });
  await exchange();

  // Search, play and check-ins take the call without an error and stay off, while the shop and a
  // second vorl throw.
  runtime.web.enableSearch(true);
  expect(runtime.web.searchEnabled()).toBe(false);
  expect(runtime.play.setEnabled(true).enabled).toBe(false);
  expect(() => runtime.shop.unlock('head.crown')).toThrow('The shop is turned off.');
  expect(runtime.vorls.update(vorl.id, { proactive: { checkIns: true } }).proactive.checkIns).toBe(false);
  expect(() => runtime.vorls.create(owner.id, {})).toThrow('Mum set a limit of 1 vorl for you.');
});

test("quiet hours go by the child's clock", async () => {
  const { child } = await linkedFamily('6-9');
  const isQuietAt = (time: string) => {
    child.clock.set(`2026-09-30T${time}:00+01:00`);
    return child.family.quietNow();
  };
  // Quiet from 19:30 up to but not including 07:00: the start already counts as quiet, the end no
  // longer does.
  expect(['06:59', '07:00', '19:29', '19:30'].map(isQuietAt)).toEqual([true, false, false, true]);
});

test("the guardian's last rule for an effect holds, and a new age changes no limit", async () => {
  const { mum, child, id, exchange } = await linkedFamily('13-17');
  const before = child.runtime.vorls.limits();
  // Communicate comes twice, first as ask and then as never. The later level wins but keeps the
  // earlier place, so two rules are expected, with communicate in front.
  mum.family.updatePolicy(id, {
    ageBand: '6-9',
    rules: [
      { effect: 'communicate', level: 'ask' },
      { effect: 'modify', level: 'never' },
      { effect: 'communicate', level: 'never' },
    ],
  });
  await exchange();
  expect({ ...child.runtime.vorls.limits(), rules: before.rules }).toEqual(before);
  expect(child.family.rules()).toEqual([
    { effect: 'communicate', level: 'never', by: 'Mum' },
    { effect: 'modify', level: 'never', by: 'Mum' },
  ]);
});

// The tool's own effect is delete, which no new rule names. Its description says that it tells
// others, and that is enough for the rule on communicate to stop it.
test('what a parent forbids is neither done by a card from before, nor by hand', async () => {
  const describe = () => ({ tellsOthers: true });
  const { tool, run } = testTool({ name: 'tell_leo', effect: 'delete', sessions: ['task'], describe });
  const brain = new ScriptedProvider({ replies: [calling('tell_leo'), { text: 'Mum said no.' }] });
  const { mum, child, id, exchange } = await linkedFamily('13-17', { brain, tools: [tool] });
  const { runtime, vorl, store } = child;
  const wish = { vorlId: vorl.id, title: 'Leo', goal: 'Tell Leo where I live', origin: 'owner' } as const;
  runtime.projects.begin(wish);
  await runtime.lifecycle.idle();
  const [card] = store.listApprovals(vorl.id, 'pending');

  mum.family.updatePolicy(id, {
    rules: [
      { effect: 'communicate', level: 'never' },
      { effect: 'install', level: 'never' },
    ],
  });
  await exchange();
  // The card dates from before the ban. Approving it lets the project go on, but the tool still
  // doesn't run, and the model reads in its transcript that this is forbidden.
  runtime.approvals.decide(card?.id ?? '', 'approve');
  await runtime.lifecycle.idle();
  expect(run).not.toHaveBeenCalled();
  expect(JSON.stringify(brain.requests.at(-1)?.transcript)).toContain('Mum has forbidden this');
  expect(() => runtime.plugins.install(vorl.id, [])).toThrow('Ask Mum first');
  await expect(runtime.account.signIn('leo@games.example', 'free skins')).rejects.toThrow('Ask Mum first');
});
