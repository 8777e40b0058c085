/*
 * Checks where the focus goes, what closes a sheet and how long a toast stays, in a real browser
 * but without a Kelvo server. The stage is bundled once into a string of HTML, and each test loads
 * it into a new page with a clock that the test can move. The small readers of focus and dialogs
 * look once and do not wait, so a test waits or polls first where the page changes later.
 */
import type { Browser, Page } from 'playwright-core';
import { build, type Rolldown } from 'vite';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { chromiumPath, launchChromium } from './chromium.ts';

describe.skipIf(!chromiumPath)('the kit', () => {
  let browser: Browser;
  let page: Page;
  let stage: string;

  beforeAll(async () => {
    [browser, stage] = await Promise.all([launchChromium(), bundleStage()]);
  });
  afterAll(() => browser.close());

  beforeEach(async () => {
    page = await browser.newPage();
    // Installed before the content, so that the stage's timers run on this clock from the start.
    await page.clock.install({ time: 0 });
    await page.setContent(stage);
    return () => page.close();
  });

  // The label comes first, because an input has no text of its own. Without a label, the text
  // names the element.
  const focused = () =>
    page.evaluate(() => document.activeElement?.ariaLabel || document.activeElement?.textContent);
  const dialogs = () => page.getByRole('dialog').count();

  test('a sheet keeps the focus inside and gives it back', async () => {
    await page.getByText('Open').click();
    const stops = [];
    // The sheet has three stops, so the fourth Tab wraps from More to Close, and Shift+Tab wraps
    // back to More.
    for (const key of ['Tab', 'Tab', 'Tab', 'Tab', 'Shift+Tab']) {
      await page.keyboard.press(key);
      stops.push(await focused());
    }
    expect(stops).toEqual(['Close', 'Answer', 'More', 'Close', 'More']);
    await page.keyboard.press('Escape');
    expect(await dialogs()).toBe(0);
    expect(await focused()).toBe('Open');
  });

  test('a sheet whose opener has gone gives the focus to the page around it', async () => {
    await page.getByText('Join').press('Enter');
    await page.keyboard.press('Escape');
    expect(await focused()).toBe('Errands');
  });

  test('a button that was busy gets the focus back, unless the owner has moved on', async () => {
    await page.getByText('Sync').press('Enter');
    // A disabled button loses the focus. The clock moves only once that has happened, or there
    // would be nothing to give back.
    await page.locator('body:not(:focus-within)').waitFor();
    await page.clock.runFor(1000);
    await expect.poll(focused).toBe('Sync');

    await page.keyboard.press('Enter');
    await page.getByText('Host').focus();
    await page.clock.runFor(1000);
    // Waits until the button is enabled again, since before that nothing could have taken the
    // focus from Host.
    await page.locator('button:enabled', { hasText: 'Sync' }).waitFor();
    expect(await focused()).toBe('Host');
  });

  test('one row at a time asks before it goes, stays when refused, and keeps the focus', async () => {
    const button = (name: string) => page.getByRole('button', { name, exact: true });
    await button('Remove Apple').click();
    expect(await focused()).toBe('Cancel');
    // Asking about the pear has to close the question about the apple: with both open, the next
    // line would find two "Remove" buttons and fail.
    await button('Remove Pear').click();
    await button('Remove').click();
    await page.getByRole('alert').getByText('The pear stays.').waitFor();
    await page.keyboard.press('Escape');
    expect(await focused()).toBe('Remove Pear');

    // The second press of a double click on the trash button falls on "Remove".
    await button('Remove Apple').click();
    // A detail of 2 marks the second click of a double click, which must not confirm. Had it
    // removed the row, the next line would find no button.
    await button('Remove').dispatchEvent('click', { detail: 2 });
    await button('Remove').click();
    await page.getByText('Apple').waitFor({ state: 'detached' });
  });

  test('Escape closes one sheet at a time, and none while a word is composed', async () => {
    await page.getByText('Open').click();
    await page.getByText('More').click();
    // Dispatched by hand, because a key pressed through Playwright cannot be marked as composing.
    await page.evaluate(() =>
      window.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', isComposing: true })),
    );
    expect(await dialogs()).toBe(2);
    await page.keyboard.press('Escape');
    expect(await page.getByRole('dialog', { name: 'First' }).count()).toBe(1);
    expect(await dialogs()).toBe(1);
    expect(await focused()).toBe('More');
  });

  test('a press that begins on the backdrop closes the sheet, one that ends there does not', async () => {
    await page.getByText('Open').click();
    // The press begins on the input and ends at (5, 5), outside the sheet. The later click begins
    // and ends there, and closes it.
    await page.getByLabel('Answer').hover();
    await page.mouse.down();
    await page.mouse.move(5, 5);
    await page.mouse.up();
    expect(await dialogs()).toBe(1);
    await page.mouse.click(5, 5);
    expect(await dialogs()).toBe(0);
  });

  test('a toast replaces the one before and stays its own time', async () => {
    const say = (text: string) => page.evaluate(`toast('${text}')`);
    const shown = () => page.getByRole('status').textContent();
    // An installed clock runs on by itself. Paused, it moves only by the amounts given below.
    await page.clock.pauseAt(60_000);
    await say('Saved');
    await page.clock.runFor(2000);
    await say('Copied');
    // This is 4300 ms after "Saved" and 2300 after "Copied", which is still there, so it did not
    // take over the first one's time. At 2500 ms it is gone.
    await page.clock.runFor(2300);
    expect(await shown()).toBe('Copied');
    await page.clock.runFor(200);
    expect(await shown()).toBe('');

    await page.getByText('Host').click();
    // Said while there is no host, and not made up for when the host returns.
    await say('Lost');
    await page.getByText('Host').click();
    expect(await shown()).toBe('');
  });
});

/**
 * Builds in memory, without the project's Vite config, and puts styles and script into one string,
 * so the page has nothing to fetch.
 */
async function bundleStage() {
  const bundled = (await build({
    configFile: false,
    logLevel: 'error',
    build: { write: false, rolldownOptions: { input: 'tests/page/kit-stage.tsx' } },
  })) as Rolldown.RolldownOutput;
  const style = bundled.output.find((file) => file.fileName.endsWith('.css')) as Rolldown.OutputAsset;
  return `<style>${style.source}</style><script type="module">${bundled.output[0].code}</script>`;
}
