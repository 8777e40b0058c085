/*
 * Drives the village page in a real Chromium against a running Kelvo server, and checks what it
 * shows, how it moves and what it fetches. The tests share one helper, with its server, scripted
 * brain and Pip, and a hook after each test demands an empty error list, so a test that provokes
 * errors has to empty that list itself. Each test sets play mode over the API before it opens its
 * own page, because the village shows just a notice while play mode is off. Movement is read from
 * the main layer's transform and from bounding boxes.
 */
import type { Locator, Page } from 'playwright-core';
import { afterEach, describe, expect, test } from 'vitest';
import type { Playing } from '../../core/foundation/vocabulary/play.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, DESKTOP, kelvoWithPip, PHONE } from './kelvo-page.ts';

const MOVING = { ...PHONE, reducedMotion: 'no-preference' } as const;
/**
 * Vitest gives a poll one second by default, which is too short for an animation on a busy
 * machine.
 */
const SOON = { timeout: 30_000 };

describe.skipIf(!chromiumPath)('the village', () => {
  const kelvo = kelvoWithPip();
  afterEach(() => expect(kelvo.errors).toEqual([]));

  const setPlay = (enabled: boolean) => kelvo.server.json('POST', '/api/play', { enabled });
  // The link's name may say more between the vorl's name and the fixed ending, so the pattern
  // leaves the middle open.
  const house = (page: Page) => page.getByRole('link', { name: /^Pip.*: open the chat$/ });
  const figure = (page: Page) => page.locator(`[data-vorl-id="${kelvo.pip.id}"] .v-grip`);
  // Takes the first number of the layer's transform and turns its sign, so the value grows as the
  // view goes right: a layer shifted by -130 gives 130.
  const camera = async (page: Page) =>
    -Number(/-?[\d.]+/.exec((await page.locator('[data-layer="main"]').getAttribute('transform')) ?? ''));

  test('is loaded only when it is opened, and appears when play mode is turned on', async () => {
    await setPlay(false);
    const page = await kelvo.open('#/chats');
    const isLoaded = () =>
      page.evaluate(() =>
        performance.getEntriesByType('resource').some(({ name }) => name.includes('village-screen')),
      );
    // Once the list stands, the page has finished starting, so a missing village script really
    // means that it was not fetched.
    await page.getByRole('link', { name: 'Pip' }).waitFor();
    expect(await isLoaded()).toBe(false);
    await page.goto(`${kelvo.server.url}/#/village`);
    await page.getByText('Play mode is off').waitFor();
    expect(await isLoaded()).toBe(true);
    // Play mode changes on the server, not in the page, so the open page has to learn of it
    // without a reload.
    await setPlay(true);
    await page.getByRole('group', { name: /^Your village at level 1, with 1 vorl\. It's / }).waitFor();
    expect(await barriers(page)).toEqual([]);
  });

  test('a pressed vorl comes out and chats beside its house', async () => {
    await setPlay(true);
    const page = await kelvo.open('#/village', DESKTOP);
    // Opened by keyboard from the link, so that closing with Escape has a place to give the focus
    // back to.
    await house(page).press('Enter');
    const chat = page.getByRole('dialog', { name: 'Chat with Pip' });
    kelvo.brain.says('Lovely day for it!');
    await chat.getByLabel('Message Pip').fill('Fancy a walk?');
    await page.keyboard.press('Enter');
    await chat.getByText('Lovely day for it!').waitFor();
    await page.keyboard.press('Escape');
    await expect.poll(() => house(page).evaluate((link) => link === document.activeElement), SOON).toBe(true);

    await figure(page).click();
    const [panel, vorl] = [await chat.boundingBox(), await figure(page).boundingBox()];
    if (!panel || !vorl) throw new Error('The chat or its vorl is not on screen.');
    // A precision of -1 allows a difference of less than 5, so the gap between the chat's lower
    // edge and the vorl may be between 5 and 15 pixels.
    expect(vorl.y - panel.y - panel.height).toBeCloseTo(10, -1);
    expect(panel.x + panel.width / 2).toBeCloseTo(vorl.x + vorl.width / 2, -1);
    await page.mouse.click(100, 200);
    await chat.waitFor({ state: 'detached' });
  });

  test('a village or a quick chat that did not load says so, and is tried again', async () => {
    await setPlay(true);
    const page = await kelvo.open('#/chats');
    await page.getByRole('link', { name: 'Pip' }).waitFor();
    // The order of the rows matters: the house that the second one clicks exists only after the
    // first one's "Try again" has loaded the village.
    for (const [path, open, trouble] of [
      ['**/api/state', () => page.getByRole('link', { name: /^Village/ }).click(), "The village didn't load"],
      ['**/messages?*', () => house(page).click(), "The chat didn't load"],
    ] as const) {
      await page.route(path, (route) => route.abort());
      await open();
      await page.getByText(trouble).waitFor();
      // The block has to be gone before the next click, or the new attempt would fail like the
      // first.
      await page.unroute(path);
      await page.getByRole('button', { name: 'Try again' }).click();
    }
    await page.getByRole('log').waitFor();
    // Taking the errors out with splice leaves an empty list for the hook after the test. A set is
    // compared because the number of failed requests doesn't matter.
    expect(new Set(kelvo.errors.splice(0))).toEqual(new Set(['Failed to load resource: net::ERR_FAILED']));
  });

  test('a vorl that is poked too often shouts, sulks, and makes up', async () => {
    await setPlay(true);
    const page = await kelvo.open('#/village', DESKTOP);
    await page.clock.install();
    await house(page).click();
    await figure(page).hover();
    // From here the page's time stands still and moves only through runFor, so the ten pokes fall
    // into one moment, however slow the machine is.
    await page.clock.pauseAt(Date.now() + 120_000);
    const says = (words: RegExp) => page.locator('.v-speech', { hasText: words }).waitFor();

    // Force skips the wait for the figure to be still and uncovered.
    for (let poke = 0; poke < 10; poke++) await figure(page).click({ force: true });
    await says(/HEY!!/);
    await page.clock.runFor(1500);
    await says(/Hmph\./);
    // While the vorl sulks, its house opens no chat either, and it keeps its back turned.
    await house(page).press('Enter');
    expect(await page.locator('.v-vorl [data-facing="away"]').count()).toBe(1);
    expect(await page.getByRole('dialog').count()).toBe(0);
    // Together with the 1500 ms above, 17.5 seconds have passed since the pokes when the apology
    // is looked for.
    await page.clock.runFor(16_000);
    await says(/Sorry… I didn't mean it\./);
    await page.clock.runFor(4000);
    await page.locator('.v-vorl [data-mood="loving"]').waitFor();
    await figure(page).click({ force: true });
    await page.getByRole('dialog', { name: 'Chat with Pip' }).waitFor();
  });

  test('moves and is dragged without being drawn anew, and rests while hidden', async () => {
    await setPlay(true);
    const page = await kelvo.open('', MOVING);
    // React tells this hook of every commit.
    await page.addInitScript(`window.commits = 0;
      window.__REACT_DEVTOOLS_GLOBAL_HOOK__ = { supportsFiber: true, inject: () => 1, onCommitFiberRoot: () => commits++ };
      localStorage['kelvo.village.hint'] = 3;`);
    // The query makes this a different document and not just another hash, so the page loads anew
    // and the init script runs before React looks for its hook.
    await page.goto(`${kelvo.server.url}/?again#/village`);
    await house(page).waitFor();
    const commits = () => page.evaluate<number>('commits');
    const sway = () =>
      page.locator('[data-layer="main"] > use[href*="tree"]').first().getAttribute('transform');

    const start = await camera(page);
    await page.mouse.move(200, 150);
    await page.mouse.down();
    // The drag starts before anything is counted, so a commit caused by its start doesn't spoil
    // the comparison below.
    await page.mouse.move(180, 150);
    await expect
      .poll(async () => {
        // Two sweeps of the mouse must cause no commit while a tree's transform changes. That the
        // count is above zero proves that the hook works at all.
        const [before, swayed] = [await commits(), await sway()];
        await page.mouse.move(240, 150, { steps: 5 });
        await page.mouse.move(100, 150, { steps: 10 });
        return before > 0 && (await commits()) === before && (await sway()) !== swayed;
      }, SOON)
      .toBe(true);
    // However many rounds the poll took, the pointer went from 200 to 100. At 440 units to 390
    // pixels, those 100 pixels are about 112.8 units.
    expect(await camera(page)).toBeCloseTo(start + (100 * 440) / 390, 0);
    await page.mouse.up();

    // The page just claims to be hidden. The browser goes on giving it frames, so a tree that
    // stands still does so because the village rests.
    await page.evaluate(() => {
      Object.defineProperty(document, 'hidden', { value: true });
      document.dispatchEvent(new Event('visibilitychange'));
    });
    const frames = () =>
      page.evaluate(async () => {
        for (let frame = 0; frame < 12; frame++) await new Promise(requestAnimationFrame);
      });
    // The first twelve frames let a movement already under way run out before the position is
    // noted.
    await frames();
    const resting = await sway();
    await frames();
    expect(await sway()).toBe(resting);
  });

  test('a finger lifts a vorl without moving the village, and the chat leaves it in sight', async () => {
    await setPlay(true);
    const page = await kelvo.open('#/village', { ...PHONE, hasTouch: true });
    await house(page).tap();
    const chat = page.getByRole('dialog', { name: 'Chat with Pip' });
    // A part that is not on screen gives NaN, which fails every comparison, so a poll goes on
    // until both boxes exist.
    const top = async (part: Locator) => (await part.boundingBox())?.y ?? Number.NaN;
    await expect.poll(async () => (await top(chat)) - (await top(figure(page))), SOON).toBeGreaterThan(55);

    const { x = 0, y = 0 } = (await figure(page).boundingBox()) ?? {};
    const looksAt = await camera(page);
    // Playwright's touchscreen can tap but not drag, so the finger's moves go through the DevTools
    // protocol.
    const screen = await page.context().newCDPSession(page);
    const touch = (type: 'touchStart' | 'touchMove', by: number) =>
      screen.send('Input.dispatchTouchEvent', { type, touchPoints: [{ x: x + 25 - by, y: y + 25 - by }] });
    await touch('touchStart', 0);
    for (const by of [30, 60, 90]) await touch('touchMove', by);
    // The finger went 90 pixels up and left, and the vorl must follow to within half a pixel. Let
    // go, it returns to where it stood.
    await expect.poll(() => top(figure(page)), SOON).toBeCloseTo(y - 90, 0);
    await screen.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
    await expect.poll(() => top(figure(page)), SOON).toBeCloseTo(y, 0);
    expect(await camera(page)).toBe(looksAt);
  });

  test('is looked around by keyboard, and the focus brings a house back into view', async () => {
    await setPlay(true);
    const page = await kelvo.open('#/village');
    await page.getByRole('group', { name: /^Your village/ }).press('Home');
    expect(await camera(page)).toBe(-380);
    // One step with Shift is 220 units, from -380 to -160. The values are read without polling, so
    // the camera must have arrived when the key press is done.
    await page.keyboard.press('Shift+ArrowRight');
    expect(await camera(page)).toBe(-160);
    await page.keyboard.press('Tab');
    expect(await camera(page)).toBe(130);
  });

  test("left open over midnight, it asks for the new day's streak", async () => {
    await setPlay(true);
    const page = await kelvo.open();
    await page.clock.install();
    await page.goto(`${kelvo.server.url}/?again#/village`);
    await house(page).waitFor();
    const today = await kelvo.server.json<Playing>('GET', '/api/play');
    // Set after the first load, and with just the streak replaced, so the 41 can come only from a
    // request made later.
    await page.route('**/api/play', (route) =>
      route.fulfill({ json: { ...today, streak: { ...today.streak, current: 41 } } }),
    );
    // Twenty-five hours pass a midnight at whatever time of day the test runs.
    await page.clock.fastForward('25:00:00');
    await page.getByRole('img', { name: '41 days in a row' }).waitFor();
  });

  test('a new place rises once, and the details tell of it', async () => {
    await setPlay(true);
    const page = await kelvo.open('#/village', MOVING);
    await page.locator('[data-thing="garden"] .v-ghost').waitFor();
    const level = async () => (await kelvo.server.json<Playing>('GET', '/api/play')).village.level;
    // Adds vorls until the level is reached, so the test doesn't depend on how many that takes.
    // The counter just keeps their names apart.
    for (let more = 0; (await level()) < 2; more++)
      await kelvo.server.json('POST', '/api/vorls', { vorlName: `Mo ${more}` });
    await page.locator('[data-thing="garden"] .v-rise').waitFor({ state: 'attached' });

    await page.emulateMedia({ reducedMotion: 'reduce' });
    await page.reload();
    // The click needs a drawn garden, so the count of zero after it is not that of a page still
    // empty.
    await page.locator('[data-thing="garden"]').click();
    expect(await page.locator('.v-rise').count()).toBe(0);
    await page.getByRole('region', { name: 'Garden' }).getByText('Arrived at level 2').waitFor();
    await page.getByRole('button', { name: 'Village details' }).click();
    await page.getByRole('button', { name: 'Well: arrives at level 3' }).click();
    await page.getByText(/^Arrives at level 3, in \d+ sparkles$/).waitFor();
    expect(await barriers(page)).toEqual([]);
  });
});
