// The phone's app as its owner meets it: the built files in a browser of a phone's size, with no server behind them.

import type { Page } from 'playwright-core';
import { preview } from 'vite';
import { onTestFinished } from 'vitest';
import { bundle } from '../../project/bundle.ts';
import { launchChromium } from '../page/chromium.ts';
import { PHONE } from '../page/kelvo-page.ts';
import type { StandInPhone } from './stand-in-phone.ts';

export interface PhoneApp extends AsyncDisposable {
  url: string;
  /** With storage of its own, until the test is over. Without a phone it is the preview. */
  open(phone?: StandInPhone): Promise<Page>;
}

export async function servePhoneApp(): Promise<PhoneApp> {
  await bundle('phone', { quiet: true });
  const browser = await launchChromium();
  const files = await preview({
    configFile: false,
    appType: 'mpa',
    build: { outDir: 'build/phone' },
    preview: { port: 0 },
  });
  const url = `${files.resolvedUrls?.local[0]}`;
  return {
    url,
    async open(phone) {
      const context = await browser.newContext({ ...PHONE, hasTouch: true, reducedMotion: 'reduce' });
      onTestFinished(() => context.close());
      await phone?.standUnder(context);
      const page = await context.newPage();
      await page.goto(url);
      return page;
    },
    async [Symbol.asyncDispose]() {
      await browser.close();
      await files.close();
    },
  };
}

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
