import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import { openStore } from '../../core/foundation/storage/store.ts';
import { EXAMPLE_APP, hostExampleApp } from '../fixtures/example-app.ts';
import { testRuntime } from '../fixtures/test-runtime.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, button, DESKTOP, kelvoWithFreshPip, PHONE } from './kelvo-page.ts';

describe.skipIf(!chromiumPath)('apps, and what a vorl learned', () => {
  const kelvo = kelvoWithFreshPip();

  const submit = (page: Page) => page.getByRole('dialog').getByRole('button', { name: 'Add app' }).click();

  test.each(['stdio', 'streamableHttp', 'sse'] as const)(
    'an app over %s is added, used after approval, switched off and removed',
    async (transport) => {
      await using hosted = transport === 'stdio' ? null : await hostExampleApp(transport);
      const page = await kelvo.open(`#/m/${kelvo.pip.id}/info`, hosted ? PHONE : DESKTOP);
      await page.getByRole('link', { name: 'Apps', exact: true }).click();
      await button(page, 'Add app').click();
      await page.getByLabel('Name', { exact: true }).fill('Demo');
      if (hosted) await page.getByLabel('Server address').fill(hosted.url);
      else {
        await button(page, 'Command').click();
        await page.getByLabel('Command').fill(`"${process.execPath}" "${EXAMPLE_APP}" stdio`);
      }
      await submit(page);
      await page.getByText(/Connected · \d+ tools/).click();

      const echo = page.getByLabel('What Echo Tool counts as');
      expect(await echo.locator(':checked').textContent()).toBe('Reads');
      await echo.selectOption('Spends money');
      await echo.locator('option', { hasText: 'Automatic' }).waitFor({ state: 'attached' });
      if (!hosted) expect(await barriers(page)).toEqual([]);
      await button(page, 'Close').click();

      kelvo.brain.calls('start_task', { title: 'Echo', goal: 'Echo' });
      const heard: string[] = [];
      const calls = [{ name: 'demo__echo', input: { message: 'hello' } }];
      kelvo.brain.answers(({ tools, toolResults }) => {
        if (!tools.includes('demo__echo')) return undefined;
        heard.push(...toolResults);
        return calls.length > 0 ? { toolCalls: calls.splice(0) } : 'It said hello.';
      });
      const chat = await kelvo.open(`#/m/${kelvo.pip.id}`);
      await chat.getByRole('textbox', { name: 'Message Pip' }).fill('Have Demo say hello');
      await chat.keyboard.press('Enter');
      await chat.getByRole('log').getByText('Demo: Echo Tool').waitFor();
      await chat.getByRole('log').getByText('message: hello').waitFor();
      expect(heard).toEqual([]);
      await button(chat, 'Allow').click();
      await expect
        .poll(() => heard, { timeout: 20_000 })
        .toEqual(['The owner approved this action.\n\nEcho: hello']);
      await chat.getByRole('log').getByText('It said hello.').first().waitFor();

      await page.getByRole('switch', { name: 'Demo on' }).click();
      await page.getByText('Off', { exact: true }).waitFor();
      await button(page, 'Demo details').click();
      await button(page, 'Remove Demo').click();
      await page.getByText('No apps yet').waitFor();
      expect(kelvo.errors).toEqual([]);
    },
  );

  test("an app that can't connect says why at once, and connects when its key is there", async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}/apps`);
    await button(page, 'Add app').click();
    await button(page, 'JSON').click();
    await page.getByRole('textbox').fill('{ "mcpServers":');
    await submit(page);
    await page.getByText("That isn't valid JSON.").waitFor();
    expect(await barriers(page)).toEqual([]);
    const demo = { command: process.execPath, args: [EXAMPLE_APP], env: { KEY: `\${KEY}` } };
    await page.getByRole('textbox').fill(JSON.stringify({ mcpServers: { demo } }));
    await submit(page);
    await page.getByText('Add a saved key named “demo KEY” in Settings, then reconnect.').waitFor();
    expect(await barriers(page)).toEqual([]);

    await kelvo.server.json('POST', `/api/vorls/${kelvo.pip.id}/secrets`, {
      name: 'demo KEY',
      kind: 'token',
      value: 'abc',
    });
    await button(page, 'Try again').click();
    await page
      .getByRole('dialog')
      .getByText(/Connected · \d+ tools/)
      .waitFor();
  });

  test('what a vorl learned is shown, reworded, pinned and taken back', async () => {
    const store = openStore(join(kelvo.server.dataDir, 'kelvo.db'));
    const { runtime } = testRuntime({ store });
    for (const text of ['They want prices in euros.', 'Study guides end with practice questions.'])
      runtime.learning.lessons.add(kelvo.pip.id, text);
    runtime.learning.recordSignal(kelvo.pip.id, {
      kind: 'importance',
      subject: 'Ana <ana@x.test>',
      important: true,
    });
    const skills = [
      { name: 'Trips / stays', description: 'For trips', path: '', content: '1. Ask for dates' },
    ];
    const app = {
      name: 'my-playbooks',
      title: 'My playbooks',
      description: '',
      source: 'playbooks',
      root: null,
    };
    runtime.plugins.install(kelvo.pip.id, [{ ...app, servers: {}, effects: {}, skills }]);
    store.close();

    const [page, there] = await Promise.all([
      kelvo.open(`#/m/${kelvo.pip.id}/memory`),
      kelvo.open(`#/m/${kelvo.pip.id}/memory`, DESKTOP),
    ]);
    const press = (row: string, name: string) =>
      page.locator('.row', { hasText: row }).getByRole('button', { name }).click();
    await press('euros', 'Edit');
    await page.getByRole('textbox', { name: 'What it learned' }).fill('They pay with 4242 4242 4242 4242.');
    await button(page, 'Save').click();
    await page.getByRole('alert').getByText('That looks like a password').waitFor();
    await page.getByRole('textbox', { name: 'What it learned' }).fill('They want prices in pounds.');
    await button(page, 'Save').click();
    await press('edited by you', 'Pin');
    await there.locator('.row', { hasText: 'pounds' }).getByRole('img', { name: 'Pinned' }).waitFor();
    await press('For trips', 'Edit');
    await page.getByLabel('The playbook').fill('1. Ask for the budget');
    await button(page, 'Save').click();
    await button(there, 'See the steps').click();
    await there.getByText('1. Ask for the budget').waitFor();
    expect(await barriers(there)).toEqual([]);

    await press('Study guides', 'Delete');
    await press('ana@x.test', 'Remove');
    await there.getByText('Who matters to you').waitFor({ state: 'detached' });
    expect(await there.getByText('Study guides').count()).toBe(0);
    await page.getByRole('switch', { name: 'Learn from how things go' }).click();
    await there.getByText("Off. Pip isn't noticing anything new.").waitFor();
    await button(page, 'Forget what it learned').click();
    await button(page, 'Forget it all').click();
    await there.getByText('Nothing learned yet.').waitFor();
    expect(await there.getByText('For trips').count()).toBe(0);
  });
});
