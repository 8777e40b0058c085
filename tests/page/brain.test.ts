import type { Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import { SECRETS, startStandInCloud } from '../stand-ins/cloud.ts';
import { standInOllama } from '../stand-ins/ollama.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, DESKTOP, startKelvoPage } from './kelvo-page.ts';

const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).last().click();
const sees = (page: Page, text: string | RegExp) =>
  page.getByText(text).filter({ visible: true }).first().waitFor();

async function answerTo(page: Page, answer: RegExp): Promise<void> {
  await page.getByRole('textbox').fill('Who thinks?');
  await page.keyboard.press('Enter');
  await sees(page, answer);
}

describe.skipIf(!chromiumPath)('getting a brain', () => {
  test('leads from no Ollama, through a download that breaks off, to a first answer', async () => {
    await using ollama = await standInOllama();
    await using kelvo = await startKelvoPage(ollama.env);
    const page = await kelvo.open();
    await press(page, 'Get started');
    await page.getByLabel('Your name').fill('Sam');
    for (const next of ['Design your vorl', 'help with?', 'talk to you?', 'Give your vorl a brain']) {
      await press(page, 'Continue');
      await page.getByRole('heading', { name: next }).waitFor();
    }
    await sees(page, 'Looking for Ollama…');
    expect(await barriers(page)).toEqual([]);

    await ollama.start();
    await sees(page, '0.0 of 4.0 GB');
    ollama.deliver(25);
    await sees(page, /1\.0 of 4\.0 GB · .* left/);
    expect(await barriers(page)).toEqual([]);
    await press(page, 'Continue');
    await sees(page, 'Your vorl is almost ready');
    await press(page, 'Say hi to');
    await sees(page, "It'll say hi as soon as it has a brain.");

    await page.getByRole('textbox').fill('Are you there?');
    await page.keyboard.press('Enter');
    await sees(page, 'Delivered');

    await ollama.stop();
    await sees(page, 'needs Ollama to think');
    await ollama.start();
    await sees(page, 'The download stopped before it finished.');
    expect(await barriers(page)).toEqual([]);
    await press(page, 'Try again');
    await sees(page, "'s brain · 25%");

    await kelvo.server.kill();
    await kelvo.server.start();
    await sees(page, "The download didn't finish");
    await press(page, 'Options');
    expect(await barriers(page)).toEqual([]);
    await page.getByRole('radio', { name: /^Tiny/ }).check({ force: true });
    await press(page, 'Download Tiny · 1 GB');
    await sees(page, '0.0 of 4.0 GB');
    ollama.deliver(100);
    await sees(page, 'Tiny is in use');
    await press(page, 'Close');

    await sees(page, /This is kelvo\/qwen3.5:0.8b thinking/);
    await answerTo(page, /This is kelvo\/qwen3.5:0.8b thinking/);
    expect(ollama.pulls).toHaveLength(3);
  });

  test('leads by a key to a first answer, and downloads nothing then', async () => {
    await using ollama = await standInOllama();
    await using cloud = await startStandInCloud();
    await using kelvo = await startKelvoPage({ ...ollama.env, ...cloud.env });
    await kelvo.server.json('POST', '/api/onboard', { ownerName: 'Sam', vorlName: 'Pip' });
    const page = await kelvo.open('', DESKTOP);
    await page.getByRole('link', { name: "Ollama isn't running" }).click();

    await page.getByRole('switch', { name: 'Boost' }).click();
    await page.locator('#claude-key').fill(SECRETS.claude);
    await press(page, 'Save key');
    await page.locator('#boost-budget:focus').waitFor();

    await page.getByRole('switch', { name: 'Vedid Iruze' }).click();
    await page.locator('#cloud-code').fill(SECRETS.openai.replace('right', 'wrong'));
    await press(page, 'Turn on');
    await sees(page, "OpenAI says that key isn't valid.");
    expect(await barriers(page)).toEqual([]);
    await page.locator('#cloud-code').fill(SECRETS.openai);
    await press(page, 'Turn on');
    await page.getByRole('option', { name: 'gpt-5.6-terra' }).waitFor({ state: 'attached' });
    await page.getByRole('combobox', { name: 'Model' }).selectOption('gpt-5.6-terra');
    await sees(page, 'About US$16.40 per 1,000 messages');
    expect(await page.locator('#boost-budget').inputValue()).toBe('5');
    expect(await barriers(page)).toEqual([]);

    const turn = (name: string, on: boolean) => page.getByRole('switch', { name, checked: !on }).click();
    await turn("OpenAI's voice on calls", true);
    await turn('Cloud brain', false);
    await sees(page, 'Think with OpenAI instead');
    await turn("OpenAI's voice on calls", false);
    await turn('Cloud brain', true);
    await sees(page, 'Thinking with OpenAI.');

    await ollama.start();
    await page.goto(kelvo.server.url);
    await sees(page, 'Cloud brain · OpenAI');
    await answerTo(page, /This is gpt-5.6-terra in the cloud/);
    expect(ollama.pulls).toEqual([]);
  });
});
