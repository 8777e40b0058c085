// The phone's app as its owner meets it: the built files in a browser of a phone's size, with no server behind them.

import type { BrowserContext, Page } from 'playwright-core';
import { preview } from 'vite';
import { afterAll, beforeAll, expect, onTestFinished } from 'vitest';
import { bundle } from '../../scripts/bundle.ts';
import { launchChromiumWithProfile } from '../page/chromium.ts';
import { PHONE } from '../page/kelvo-page.ts';
import { StandInPhone } from './stand-in-phone.ts';

/** For the tests of the `describe` that calls it. What a test opens is closed when it is over. */
export function phoneApp() {
  let browser: BrowserContext;
  beforeAll(async () => {
    await bundle('phone', { quiet: true });
    browser = await launchChromiumWithProfile({ ...PHONE, hasTouch: true, reducedMotion: 'reduce' });
  }, 300_000);
  afterAll(() => browser.close());

  /** Without a phone it is the preview. */
  async function openAt(url: string, phone?: StandInPhone): Promise<Page> {
    const page = await browser.newPage();
    onTestFinished(() => page.close());
    await phone?.standUnder(page);
    await page.goto(url);
    return page;
  }

  /** At an address of its own, and so with empty storage. */
  async function install(phone?: StandInPhone): Promise<Page> {
    const files = await preview({
      configFile: false,
      appType: 'mpa',
      build: { outDir: 'build/phone' },
      preview: { port: 0 },
    });
    onTestFinished(() => files.close());
    return openAt(`${files.resolvedUrls?.local[0]}`, phone);
  }

  /** A phone with a brain, in the chat with its first vorl. */
  async function withPip(): Promise<{ phone: StandInPhone; page: Page }> {
    const phone = new StandInPhone().withBrain();
    const page = await install(phone);
    await meetPip(page);
    return { phone, page };
  }

  return { install, openAt, withPip };
}

/** To a place like "#/family". */
export const goTo = (page: Page, place: string) => page.goto(new URL(place, page.url()).href);

export const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click();

/** The first run, as far as the step after the vorl's tone. */
export async function designPip(page: Page): Promise<void> {
  await press(page, 'Get started');
  await page.getByLabel('Your name').fill('Sam');
  await press(page, 'Continue');
  await page.getByRole('heading', { name: 'Design your vorl' }).waitFor();
  await page.getByRole('textbox').first().fill('Pip');
  for (const next of ['What can Pip help with?', 'How should Pip talk to you?']) {
    await press(page, 'Continue');
    await page.getByRole('heading', { name: next }).waitFor();
  }
  await press(page, 'Continue');
}

export async function meetPip(page: Page): Promise<void> {
  await designPip(page);
  await press(page, 'Say hi to Pip');
  await page.getByLabel('Message Pip').waitFor();
}

export async function write(page: Page, text: string): Promise<void> {
  await page
    .getByLabel(/^Message /)
    .and(page.locator('textarea'))
    .fill(text);
  await page.getByRole('button', { name: 'Send', exact: true }).click();
}

export const shows = (page: Page, text: string) =>
  page.getByText(text).filter({ visible: true }).first().waitFor();

export const brainRests = (page: Page) =>
  page.waitForFunction(() => localStorage.getItem('kelvo.run')?.includes('"ready"'));

/** The app goes to the background, and comes back. */
export async function glanceAway(page: Page): Promise<void> {
  await page.evaluate(() => {
    for (const value of [true, false]) {
      Object.defineProperty(document, 'hidden', { value, configurable: true });
      document.dispatchEvent(new Event('visibilitychange'));
    }
    Reflect.deleteProperty(document, 'hidden');
  });
}

/** Asks the engine for what no screen of the phone offers. */
export async function askEngine(page: Page, method: string, path: string, json: object): Promise<void> {
  const data = { t: 'api', id: -1, method, path, type: 'application/json', body: JSON.stringify(json) };
  const status = await page.workers()[0]?.evaluate(`new Promise((resolve) => {
    const post = postMessage;
    self.postMessage = (message) => (message.id === -1 ? resolve(message.status) : post(message));
    onmessage({ data: ${JSON.stringify(data)} });
  })`);
  expect(status).toBeLessThan(300);
}
