/*
 * Builds the page once, serves the result with Vite's preview server and checks in Chromium that
 * something is mounted under its root and that its title is right.
 */
import type { Browser } from 'playwright-core';
import { type PreviewServer, preview } from 'vite';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { bundle } from '../../project/bundle.ts';
import { chromiumPath, launchChromium } from './chromium.ts';

describe.skipIf(!chromiumPath)('the built page', () => {
  let browser: Browser;
  let server: PreviewServer;

  beforeAll(async () => {
    await bundle('page', { quiet: true });
    browser = await launchChromium();
    // Port 0 takes a free port, so the test must ask the server for its address.
    server = await preview({ configFile: false, build: { outDir: 'build/page' }, preview: { port: 0 } });
  });
  afterAll(async () => {
    await browser.close();
    await server.close();
  });

  test('starts', async () => {
    const page = await browser.newPage();
    await page.goto(server.resolvedUrls?.local[0] ?? '');
    await page.locator('#root > *').first().waitFor();
    expect(await page.title()).toBe('Kelvo');
  });
});
