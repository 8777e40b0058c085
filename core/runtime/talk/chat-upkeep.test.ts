/*
 * Runs one scenario three times, with the brain claimed by a chat, a group or a project. A first
 * warm-up hangs until that claim aborts it; a second, asked for while the claim holds, must not
 * reach the brain, and a third, asked for once everything is idle, must.
 */
import { setImmediate as aMoment } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import type { TurnRequest } from '../../models/model.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import { untilAborted } from '../../models/wire/until-aborted.ts';

test.each(['chat', 'group', 'project'] as const)(
  'a brain reads a chat ahead of time only while no %s needs it',
  async (where) => {
    const warm = vi.fn(({ signal }: TurnRequest) => untilAborted(new Promise<void>(() => {}), signal));
    const brain = Object.assign(new ScriptedProvider(), { warm });
    const { promise: hasThought, resolve: answer } = Promise.withResolvers<void>();
    const runTurn = brain.runTurn.bind(brain);
    // Turns hang until answer() is called, which keeps the brain needed through the whole middle
    // part.
    vi.spyOn(brain, 'runTurn').mockImplementation((request) => hasThought.then(() => runTurn(request)));
    const { runtime, owner, vorl } = testRuntime({ brain });
    const [mo, ada] = ['Mo', 'Ada'].map((vorlName) => runtime.vorls.create(owner.id, { vorlName }).id);
    if (!mo || !ada) throw new Error('Somebody is missing.');
    const needBrain = {
      chat: () => runtime.conversations.send(mo, 'Hello?'),
      group: () => runtime.groups.send(runtime.groups.create(owner.id, [mo, ada]).id, 'Hello?'),
      project: () => runtime.projects.begin({ vorlId: mo, title: 'Tea', goal: 'Tea', origin: 'vorl' }),
    };

    runtime.upkeep.warm(vorl.id);
    await expect.poll(() => warm.mock.calls).toHaveLength(1);
    needBrain[where]();
    await expect.poll(() => warm.mock.calls[0]?.[0].signal?.aborted).toBe(true);
    runtime.upkeep.warm(ada);
    // A warm-up reaches the provider only after some promise steps; checked at once, the count
    // would be right even with a call on its way.
    await aMoment();
    expect(warm).toHaveBeenCalledOnce();

    answer();
    await runtime.lifecycle.idle();
    // The refused try recorded no time, so the one-minute gap doesn't hold this one back.
    runtime.upkeep.warm(ada);
    await expect.poll(() => warm.mock.calls).toHaveLength(2);
    await runtime.lifecycle.stop();
  },
);
