/*
 * Checks two promises about a vorl's computer with real runtimes. A removal that failed is
 * remembered in the store and tried again by a later runtime, at most once a minute. And while an
 * approved action is checked and carried out, a write by anybody else to the same workspace has to
 * wait.
 */
import { mkdtempSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { MINUTE_MS } from '../../foundation/clock.ts';
import { silentLogger } from '../../foundation/logger.ts';
import { ScriptedProvider } from '../../models/scripted-provider.ts';
import type { Computer } from '../../web/computers/computer.ts';
import { FencedShell } from '../../web/computers/fenced-shell.ts';
import { LocalComputer } from '../../web/computers/local-computer.ts';
import type { RuntimeServices } from '../built-in-tools/runtime-services.ts';

test('a computer that could not be removed with its vorl goes later, also after a restart', async () => {
  const reset = vi.fn(async () => {
    throw new Error('Docker is off.');
  });
  // Both runtimes get this factory and so the same mock, which is why the counts below run on
  // across the restart.
  const computerFactory = () => ({ reset }) as Partial<Computer> as Computer;
  const { runtime, store, vorl } = testRuntime({ computerFactory });
  await runtime.removal.remove(vorl.id);
  expect(reset).toHaveBeenCalledTimes(1);

  // A new runtime on the same store stands for the restart: only what was stored about the failed
  // removal carries over.
  const later = testRuntime({ computerFactory, store });
  later.runtime.lifecycle.tick();
  // No time has passed since the tick before, so this one must not try again: one call from the
  // removal and one from the first tick make two.
  later.runtime.lifecycle.tick();
  expect(reset).toHaveBeenCalledTimes(2);
  reset.mockResolvedValue(undefined as never);
  later.clock.advance(MINUTE_MS);
  later.runtime.lifecycle.tick();
  await later.runtime.lifecycle.idle();
  later.clock.advance(MINUTE_MS);
  later.runtime.lifecycle.tick();
  // The third try succeeded and took the vorl off the list, so the tick a minute later finds
  // nothing to remove.
  expect(reset).toHaveBeenCalledTimes(3);
});

test('from the last look at what was allowed until it is done, nobody else gets into its workspace', async () => {
  const hidden = mkdtempSync(join(tmpdir(), 'kelvo-held-'));
  const shell = new FencedShell({ hidden, allowPrivateNetwork: false, log: silentLogger });
  let byHelper: Promise<unknown> | undefined;
  const publish = testTool({
    name: 'publish',
    effect: 'communicate',
    async describe(_, { services, vorl, task }) {
      const { computers } = services as RuntimeServices;
      const computer = computers.forProject(vorl.id, task);
      // False only on the first look, before an approval exists. That look writes the post, and
      // later ones must find it unchanged.
      const isAllowed = services.store.listApprovals(vorl.id).length > 0;
      if (!isAllowed) await computer.writeFile('post', 'Roses');
      const pin = await computer.readFile('post');
      // The copied task stands for a helper, since a hold is known by the very record and a copy
      // doesn't pass for it. The write is kept but not awaited: it waits for the hold to end, and
      // the hold can't end before this look returns.
      if (isAllowed) byHelper ??= computers.forProject(vorl.id, task && { ...task }).writeFile('post', 'Eve');
      return { pin };
    },
    async run(_, { services, vorl, task }) {
      const computer = (services as RuntimeServices).computers.forProject(vorl.id, task);
      // Gives the other write half a second to slip in between the look and the reading, if the
      // hold didn't keep it out.
      await computer.exec('sleep 0.5', { timeoutMs: 60_000 });
      return { content: await computer.readFile('post') };
    },
  });
  const { runtime, store, vorl, brain, context } = testRuntime({
    brain: new ScriptedProvider({ replies: [calling('publish'), { text: 'All done.' }] }),
    tools: [publish.tool],
    computerFactory: () => new LocalComputer(join(hidden, 'workspace'), shell),
  });
  const { computers } = context.services as RuntimeServices;
  const task = runtime.projects.begin({ vorlId: vorl.id, title: 'Blog', goal: 'Publish it', origin: 'vorl' });
  await runtime.lifecycle.idle();
  runtime.approvals.decide(store.listApprovals(vorl.id, 'pending')[0]?.id ?? '', 'approve');
  await runtime.lifecycle.idle();
  expect(JSON.stringify(brain.requests.at(-1)?.transcript.at(-1))).toContain('Roses');
  // The write was put off, not dropped: once the hold is over it goes through and replaces the
  // post.
  await byHelper;
  expect(await computers.forProject(vorl.id, task).readFile('post')).toBe('Eve');
});
