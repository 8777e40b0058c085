// Kelvo as its owner meets it: the built page in a real browser, a server of its own, and a brain that is told what to say.

import axe from 'axe-core';
import type { BrowserContextOptions, Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, onTestFinished } from 'vitest';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { bundle } from '../../scripts/bundle.ts';
import { startServer, type TestServer } from '../server.ts';
import { type StandInBrain, startStandInBrain } from '../stand-ins/brain.ts';
import { launchChromium } from './chromium.ts';

export const PHONE = { viewport: { width: 390, height: 844 } };
export const DESKTOP = { viewport: { width: 1440, height: 900 } };

export interface KelvoPage extends AsyncDisposable {
  brain: StandInBrain;
  server: TestServer;
  /** Opens a window of its own at a place like "#/chats", until the test is over. */
  open(place?: string, window?: BrowserContextOptions): Promise<Page>;
  /** The same for all tests of a suite: a fresh window costs more than most tests do. */
  openLasting(place?: string, window?: BrowserContextOptions): Promise<Page>;
  /** What went wrong in any window, as the browser's console tells it. */
  errors: string[];
}

export async function startKelvoPage(
  env: Record<string, string> = {},
  browserArgs: string[] = [],
): Promise<KelvoPage> {
  await bundle('page', { quiet: true });
  const [browser, brain] = await Promise.all([launchChromium(browserArgs), startStandInBrain()]);
  const server = await startServer({ ...brain.env, ...env });
  const errors: string[] = [];

  async function openLasting(place = '', window: BrowserContextOptions = PHONE): Promise<Page> {
    const context = await browser.newContext({ reducedMotion: 'reduce', ...window });
    // Or each window would begin to fetch the speech models.
    await context.addInitScript(
      'navigator.connection && Object.defineProperty(navigator.connection, "saveData", { value: true, configurable: true })',
    );
    const page = await context.newPage();
    page.on('pageerror', ({ message }) => errors.push(message));
    page.on('console', (message) => {
      if (message.type() === 'error') errors.push(message.text());
    });
    // A mouse comes in over the edge. Where it is suddenly there, no click counts at once.
    page.on('load', () => page.mouse.move(0, 0).catch(() => {}));
    await page.goto(`${server.url}/${place}`);
    return page;
  }

  return {
    brain,
    server,
    errors,
    openLasting,
    async open(place, window) {
      const page = await openLasting(place, window);
      onTestFinished(() => page.context().close());
      return page;
    },
    async [Symbol.asyncDispose]() {
      await browser.close();
      await server[Symbol.asyncDispose]();
      await brain.close();
    },
  };
}

type KelvoWithPip = KelvoPage & { pip: Vorl };

/** Asked for once the suite's earlier `beforeAll`s have started what it names. */
type Variables = () => Record<string, string>;

/** One Kelvo for all tests of a suite, whose owner Sam has met their first vorl. Each test begins without errors. */
export function kelvoWithPip(env?: Variables): KelvoWithPip {
  return kelvoOfSuite({ ownerName: 'Sam', vorlName: 'Pip' }, env);
}

/** The same, but each test gets a Pip of its own, whose chat is empty. */
export function kelvoWithFreshPip(env?: Variables): KelvoWithPip {
  const kelvo = kelvoOfSuite({ ownerName: 'Sam' }, env);
  beforeEach(async () => {
    kelvo.pip = await kelvo.server.json('POST', '/api/vorls', { vorlName: 'Pip' });
  });
  return kelvo;
}

function kelvoOfSuite(answers: object, env?: Variables): KelvoWithPip {
  const kelvo = {} as KelvoWithPip;
  beforeAll(async () => {
    Object.assign(kelvo, await startKelvoPage(env?.()));
    kelvo.pip = (await kelvo.server.json<{ vorl: Vorl }>('POST', '/api/onboard', answers)).vorl;
  });
  beforeEach(() => void kelvo.errors.splice(0));
  afterAll(() => kelvo[Symbol.asyncDispose]());
  return kelvo;
}

export const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/** The words in the open chat's bubbles. */
export const bubbles = (page: Page) => page.getByRole('log').locator('.bubble').allTextContents();

/** Only the colours differ in the dark. */
const CHECKS = {
  light: { rules: { 'label-content-name-mismatch': { enabled: true } } },
  dark: { runOnly: ['color-contrast', 'link-in-text-block'] },
};

/** What would be hard to see, to reach or to understand on the page as it stands, in either colour scheme. */
export async function barriers(page: Page): Promise<string[]> {
  const found: string[] = [];
  if (!(await page.evaluate(() => 'axe' in globalThis))) await page.evaluate(axe.source);
  for (const colorScheme of ['light', 'dark'] as const) {
    await page.emulateMedia({ colorScheme });
    const violations = await page.evaluate(
      // Describing all that passed, and carrying it out of the browser, would take longer than the check.
      async (checks) => {
        const options = { ...checks, resultTypes: ['violations' as const] };
        return (await (globalThis as unknown as { axe: typeof axe }).axe.run(options)).violations;
      },
      CHECKS[colorScheme],
    );
    for (const { id, nodes } of violations)
      found.push(
        ...nodes.map(({ html, failureSummary }) => `${colorScheme} ${id}: ${html}\n${failureSummary}`),
      );
  }
  return found;
}
