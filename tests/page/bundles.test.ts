/*
 * Builds the page and the phone's code and loads each in Chromium as a browser would get them.
 * Each test goes through `open`, which builds, serves and navigates; the browser is shared, while
 * the server belongs to one test and is closed after it.
 */
import type { Browser, Page } from 'playwright-core';
import { type PreviewServer, preview } from 'vite';
import { afterAll, afterEach, beforeAll, describe, expect, test } from 'vitest';
import { bundle } from '../../project/bundle.ts';
import { chromiumPath, launchChromium } from './chromium.ts';

describe.skipIf(!chromiumPath)('what is built for browsers', { timeout: 120_000 }, () => {
  let browser: Browser;
  let server: PreviewServer | undefined;

  beforeAll(async () => {
    browser = await launchChromium();
  });
  afterEach(() => server?.close());
  afterAll(() => browser.close());

  async function open(name: 'page' | 'phone', file = ''): Promise<Page> {
    await bundle(name, { quiet: true });
    server = await preview({ configFile: false, build: { outDir: `build/${name}` }, preview: { port: 0 } });
    const page = await browser.newPage();
    await page.goto(`${server.resolvedUrls?.local[0]}${file}`);
    return page;
  }

  test('the page starts', async () => {
    const page = await open('page');
    await page.locator('#root > *').first().waitFor();
    expect(await page.title()).toBe('Kelvo');
  });

  test('the core loads in a worker, which has nothing of Node', async () => {
    const page = await open('phone', 'engine.worker.js');
    const outcome = await page.evaluate(() => {
      // Code from a blob can't resolve a relative path, so the script's full address is written
      // in. A failed import is posted as text: the test then shows the error instead of waiting
      // forever.
      const code = `import('${location.href}').then(() => postMessage('loaded'), (error) => postMessage(String(error)))`;
      const worker = new Worker(URL.createObjectURL(new Blob([code], { type: 'text/javascript' })), {
        type: 'module',
      });
      return new Promise((resolve) => {
        worker.onmessage = ({ data }) => resolve(data);
      });
    });
    expect(outcome).toBe('loaded');
  });
});
