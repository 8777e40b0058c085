/*
 * Plays through play mode, the shop, the sounds and the small desktop windows in Chromium against
 * one running server. The tests build on each other: sparkles earned in the first pay for an item
 * in the third, and the messages from the first fill the quick window in the fourth. What a page
 * shows is checked against the server's answers, and where time or sparkles must be made up, the
 * database is written directly. A fake desktop, put into the page before it loads, notes each call
 * so that tests can compare what was told and in which order.
 */
import { readFile } from 'node:fs/promises';
import { stripTypeScriptTypes } from 'node:module';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { describe, expect, onTestFinished, test } from 'vitest';
import type { ShopView, VorlView } from '../../api/views.ts';
import { openStore } from '../../core/foundation/storage/store.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, button, DESKTOP, kelvoWithPip } from './kelvo-page.ts';

/**
 * expect.poll gives up after one second by default, which is too short for steps that wait on an
 * answer or a restart.
 */
const PATIENTLY = { timeout: 20_000 };

describe.skipIf(!chromiumPath)('play', () => {
  const kelvo = kelvoWithPip();

  const card = (page: Page, name: string) =>
    page.getByRole('listitem').filter({ has: page.getByRole('heading', { name }) });
  // Asks the server instead of the page, so it tells what is saved and not what is merely tried
  // on. The result maps a place on the body to an item.
  const worn = async () =>
    (await kelvo.server.json<VorlView>('GET', `/api/vorls/${kelvo.pip.id}`)).vorl.look.items;
  const makeVorl = (vorlName: string) => kelvo.server.json<Vorl>('POST', '/api/vorls', { vorlName });

  /** Stands in for the desktop app. Answers what reads all that the page has told it. */
  async function withDesktop(page: Page, place: string): Promise<() => Promise<string[]>> {
    // Each call is noted as its name and argument: hover(true) becomes "hover true", an array is
    // noted by its length, as in "solid 2", and without an argument the name stands alone. onState
    // hands the page's listener to the test as tellPet, and set notes the changes as JSON before
    // merging them.
    await page.addInitScript(`{
      const told = (window.told = []);
      const notes = (...names) => Object.fromEntries(names.map((name) =>
        [name, (what) => void told.push([name, what?.join ? what.length : what].join(' ').trim())]));
      window.kelvoQuick = notes('close', 'openChat');
      window.kelvoPet = {
        ...notes('ready', 'activity', 'gone', 'open', 'chat', 'closeChat', 'menu', 'drag', 'hover', 'solid'),
        state: async () => null,
        onState: (listener) => ((window.tellPet = listener), () => {}),
      };
      let pet = { enabled: false, vorlId: 'deleted', size: 'medium', roam: false };
      window.kelvoDesktop = { pet: {
        get: async () => pet,
        onChange: () => () => {},
        set: async (changes) => (told.push(JSON.stringify(changes)), (pet = { ...pet, ...changes })),
      } };
    }`);
    // Going by way of a blank page forces a real load. If only the part after # changed, no
    // document would load and the init script wouldn't run.
    await page.goto('about:blank');
    await page.goto(`${kelvo.server.url}/${place}`);
    return () => page.evaluate<string[]>('told');
  }

  test('play mode is switched on, and chatting earns a level that is told once', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}/settings`, DESKTOP);
    await page.getByRole('switch', { name: 'Play mode' }).click();
    await page.getByText('Level 1 · 0 days in a row · 0 sparkles').waitFor();
    for (const name of ['Mo', 'Ada']) await makeVorl(name);
    // This message has to be over before the toasts are recorded below, where only level 3 may
    // turn up.
    await page.getByText('Level 2: a garden arrived').waitFor();
    // With the first message of today, one sparkle short of the next level.
    const { db } = openStore(join(kelvo.server.dataDir, 'kelvo.db'));
    // Adds 14 sparkles per owner, dated long ago so that they don't lengthen the run of days. The
    // page began at 0, so the other 46 of the 60 awaited below are earned within this test.
    db.run(
      "INSERT INTO sparkles SELECT 'earlier', id, 'task', 14, NULL, '2020-01-01', created_at FROM owners",
    );
    db.close();

    await page.goto(`${kelvo.server.url}/#/m/${kelvo.pip.id}`);
    // Records every text as it appears, because a toast is gone again after a while and a later
    // look could miss it. A level told twice would leave two entries. The host must already be in
    // the page, or observe would throw.
    await page.evaluate(`{
      const host = document.querySelector('.toast-host');
      window.toasts = [];
      new MutationObserver(() => host.textContent && toasts.push(host.textContent))
        .observe(host, { subtree: true, childList: true, characterData: true });
    }`);
    for (const nth of [1, 2, 3, 4, 5]) {
      kelvo.brain.says(`Answer ${nth}.`);
      await page.getByRole('textbox').fill(`Message ${nth}`);
      await page.keyboard.press('Enter');
      // Each answer has its own number, so a round can't be satisfied by the one before it. The
      // next answer is laid down only after this one has arrived.
      await page.locator('.messenger-pane').getByText(`Answer ${nth}.`).first().waitFor();
    }
    await page.getByRole('link', { name: 'Village: 1 day in a row, 60 sparkles' }).waitFor();
    // Runs after the full count has shown, so the list covers all five rounds.
    await expect.poll(() => page.evaluate('toasts'), PATIENTLY).toEqual(['Level 3: a well arrived']);
    expect(kelvo.errors).toEqual([]);
  });

  test('the designer only previews a locked item, and keeps it on once it is unlocked', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}/settings`, DESKTOP);
    await button(page, 'Edit appearance').click();
    await button(page, 'Items').click();
    // With 60 sparkles the hat, which needs 250, stays out of reach. The whiskers are earned but
    // not yet unlocked, so at first both block saving.
    await page.getByTitle('Wizard hat: Earned: Needs 250 sparkles').click();
    await page.getByTitle('Whiskers: Earned').click();
    await page.getByText('Trying on Wizard hat and Whiskers').waitFor();
    expect(await button(page, 'Save').isDisabled()).toBe(true);

    // Unlocked past the page, as from another window. The open designer has to notice and move the
    // whiskers from tried on to owned.
    await kelvo.server.json('POST', '/api/shop/face.whiskers/unlock');
    // Without the exact match the earlier text "Trying on Wizard hat and Whiskers" would pass too,
    // and the wait would prove nothing.
    await page.getByText('Trying on Wizard hat', { exact: true }).waitFor();
    await button(page, 'Put it back').click();
    await button(page, 'Save').click();
    await expect.poll(worn, PATIENTLY).toEqual({ face: 'face.whiskers' });
  });

  test('an item is tried on, paid once though pressed twice, and worn also after a restart', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP);
    await page.getByRole('link', { name: 'Shop' }).click();
    await button(page, 'Try on Glitter').click();
    await page.getByText('Trying on Glitter').waitFor();
    // Trying on changes nothing on the server: the whiskers saved in the test before are still
    // worn.
    expect(await worn()).toEqual({ face: 'face.whiskers' });
    expect(await barriers(page)).toEqual([]);

    await button(page, 'Unlock · 30 sparkles').dblclick();
    await button(page, 'Take off Glitter').waitFor();
    // The pressed button has gone, so the focus must move to the one in its place instead of being
    // lost.
    expect(await page.locator(':focus').textContent()).toBe('Take off');
    // Faster than any answer: neither may undo the other.
    await page.evaluate(`for (const name of ['Ball cap', 'Bow tie'])
      document.querySelector('[aria-label="Wear ' + name + '"]').click()`);
    await button(page, 'Take off Bow tie').waitFor();
    expect(kelvo.errors).toEqual([]);

    await kelvo.server.stop();
    await kelvo.server.start();
    // Glitter has taken the place of the whiskers, as both belong on the face.
    expect(await worn()).toEqual({ face: 'face.glitter', head: 'head.cap', neck: 'neck.bowtie' });
    // 60 less the price of 30 leaves 30. Had the double click paid twice, nothing would be left.
    expect((await kelvo.server.json<ShopView>('GET', '/api/shop')).sparkles).toBe(30);
    const again = await kelvo.open('#/shop');
    await button(again, 'Pip').click();
    await card(again, 'Glitter').getByText('Take off').waitFor();
  });

  test('the quick window chats, keeps what it could not send, and tells the desktop to close it', async () => {
    const page = await kelvo.open('', { viewport: { width: 340, height: 430 } });
    const told = await withDesktop(page, `#/quick/${kelvo.pip.id}`);
    const field = page.getByRole('textbox', { name: 'Message Pip' });
    await page.route('**/messages', (route) => route.abort(), { times: 1 });
    await field.fill('Still there?');
    await field.press('Enter');
    await page.getByText("Couldn't send that.").waitFor();

    kelvo.brain.says('Always.');
    // Nothing is typed again, so this can send only if the field kept its text after the failure.
    await field.press('Enter');
    await page.getByText('Always.').waitFor();
    await page.getByRole('log').getByText('Still there?').waitFor();
    // The first test left ten messages with Pip and this one adds two, yet the small window shows
    // just eight.
    expect(await page.locator('.bubble').count()).toBe(8);
    expect(await barriers(page)).toEqual([]);

    await button(page, 'Open the chat with Pip').click();
    await page.keyboard.press('Escape');
    expect(await told()).toEqual(['openChat', 'close']);
    // The fake desktop doesn't really close the window, so losing the focus can be tried after
    // Escape and adds a second "close".
    await page.evaluate("document.hasFocus = () => false; dispatchEvent(new Event('blur'))");
    await expect.poll(told, PATIENTLY).toEqual(['openChat', 'close', 'close']);
  });

  test('the pet says what is new, is clicked, dragged and poked, and goes with its vorl', async () => {
    const bo = await makeVorl('Bo');
    await kelvo.server.json('POST', `/api/vorls/${bo.id}/introduce`);
    const page = await kelvo.open('', { viewport: { width: 260, height: 300 } });
    const told = await withDesktop(page, `#/pet/${bo.id}`);
    // Empties the list as it reads, so each call returns only what is new. Hover and solid are
    // left out because they come with mouse movement, in no fixed number. Whoever wants to see
    // them must call told first.
    const toldSince = () =>
      page.evaluate<string[]>('told.splice(0).filter((one) => !/^(hover|solid)/.test(one))');
    await expect.poll(told, PATIENTLY).toEqual(expect.arrayContaining(['ready', 'solid 1']));
    expect(await toldSince()).toEqual(['ready']);

    // Long and marked up on purpose: the bubble must drop the asterisks and cut the text short, as
    // the button's name below shows.
    kelvo.brain.says(
      '**Good** news: the flat by the park is yours from March, and the landlord sends the keys.',
    );
    await kelvo.server.json('POST', `/api/vorls/${bo.id}/messages`, { text: 'Hello!' });
    await page.getByRole('button', { name: /^Good news: .* landlord…$/ }).click();
    // One solid part was noted before; with the bubble open there are two.
    expect(await told()).toEqual(expect.arrayContaining(['solid 2', 'hover true']));
    expect(await toldSince()).toEqual(['activity', 'chat']);

    const body = button(page, 'Bo');
    await body.click({ button: 'right' });
    await body.dragTo(body, { targetPosition: { x: 100, y: 70 } });
    await body.click();
    // The right click gives only "menu". The pull gives a start, one or more moves and an end. The
    // plain click also starts and ends a drag, but with no move between, and only then does it
    // open the chat.
    expect((await toldSince()).join()).toMatch(
      /^menu,drag start,(drag move,)+drag end,drag start,drag end,activity,chat$/,
    );

    // Ten clicks within one script run count as poking: the pet turns away and has its chat
    // closed. While it faces away, a further click must not open the chat.
    await body.evaluate((pet: HTMLElement) => Array.from({ length: 10 }, () => pet.click()));
    await page.locator('[data-facing="away"]').waitFor();
    expect(await toldSince()).toContain('closeChat');
    await body.click();
    expect(await toldSince()).not.toContain('chat');

    // Speaks as the desktop, through the listener that the page handed to onState.
    await page.evaluate('tellPet({ size: 96, quiet: true, napping: false, walking: 0 })');
    await page.locator('.pet[data-mood="paused"]').waitFor();
    await kelvo.server.json('DELETE', `/api/vorls/${bo.id}`);
    await expect.poll(told, PATIENTLY).toContain('gone');
    expect(kelvo.errors).toEqual([]);
  });

  test('a vorl checks in after a day away, and a page that is looked at says that the owner is back', async () => {
    // With no quiet hours the result doesn't depend on the time of day at which the test runs.
    const proactive = { checkIns: true, quietHours: null };
    await kelvo.server.json('PATCH', `/api/vorls/${kelvo.pip.id}`, { proactive });
    // The server is down while its data is aged, so it can't write in between and finds everything
    // a day old when it starts.
    await kelvo.server.stop();
    const store = openStore(join(kelvo.server.dataDir, 'kelvo.db'));
    // Closes the database also when a check below fails.
    onTestFinished(() => store.db.close());
    // 25 hours, so safely more than a day.
    const yesterday = new Date(Date.now() - 25 * 3_600_000).toISOString();
    store.db.run('UPDATE messages SET created_at = ?', yesterday);
    store.setKv('presence.seenAt', yesterday);
    kelvo.brain.says('How did the move go?');
    await kelvo.server.start();
    const checkIns = () => store.db.all("SELECT text FROM messages WHERE kind = 'checkin'");
    await expect.poll(checkIns, PATIENTLY).toEqual([{ text: 'How did the move go?' }]);

    const page = await kelvo.open(`#/m/${kelvo.pip.id}`);
    await page.locator('.messenger-pane').getByText('How did the move go?').first().waitFor();
    await expect.poll(() => store.getKv('presence.seenAt'), PATIENTLY).not.toBe(yesterday);

    // Counts the calls to /api/seen and passes every request on. The comparison adds 1 for a match
    // and 0 otherwise.
    await page.evaluate(`{
      const ask = fetch;
      window.pings = 0;
      window.fetch = (url, init) => ((pings += url === '/api/seen'), ask(url, init));
    }`);
    // Sets the page's clock ahead of the real time, makes the page hidden or visible, and acts out
    // a return. It gives the total so far, read right after the event, so only requests made
    // directly by the listener are in it.
    const pingsOnReturn = async (minutes: number, { hidden = false } = {}) => {
      await page.clock.setFixedTime(Date.now() + minutes * 60_000);
      return page.evaluate(`Object.defineProperty(document, 'hidden', { value: ${hidden}, configurable: true });
        dispatchEvent(new Event('focus'));
        pings`);
    };
    // Traced through: one minute is too soon, six minutes don't count while hidden, six in view
    // send the first ping, and at seven only one minute has passed since that ping, so the total
    // stays 1.
    expect(await pingsOnReturn(1)).toBe(0);
    expect(await pingsOnReturn(6, { hidden: true })).toBe(0);
    expect(await pingsOnReturn(6)).toBe(1);
    expect(await pingsOnReturn(7)).toBe(1);
  });

  test('every sound can be heard, and ends by itself', async () => {
    const page = await kelvo.open();
    // Lets the page import source files as they are: the path is looked up from the project's root
    // and the types are stripped. Whatever the sound module imports comes the same way.
    await page.route('**/*.ts', async (route) => {
      const source = await readFile(
        new URL(`../..${new URL(route.request().url()).pathname}`, import.meta.url),
        'utf8',
      );
      await route.fulfill({ contentType: 'text/javascript', body: stripTypeScriptTypes(source) });
    });
    for (const name of 'boop squeak grumble growl shout hmph sorry dizzy love pop'.split(' ')) {
      // Renders 33,000 samples at 22,000 a second, which is 1.5 seconds, without playing anything
      // aloud. The last 2,000 must be exactly 0, so each sound has to be over after about 1.4
      // seconds.
      const [peak = 0, after] = await page.evaluate<number[]>(`(async () => {
        const context = new OfflineAudioContext(1, 33_000, 22_000);
        (await import('/ui/kit/sound/sounds.ts')).playSoundAt(context, context.destination, 0, '${name}', 1.1);
        const samples = (await context.startRendering()).getChannelData(0);
        return [Math.max(...samples), Math.max(...samples.slice(-2000))];
      })()`);
      // The name stands on both sides so that a failure tells which sound it was.
      expect({ name, isHeard: peak > 0.1, after }).toEqual({ name, isHeard: true, after: 0 });
    }
  });

  test('inside a desktop app the settings send the open vorl to the desktop', async () => {
    const page = await kelvo.open();
    const told = await withDesktop(page, `#/m/${kelvo.pip.id}/settings`);
    await page.getByText('Show Pip on the desktop').waitFor();
    await page.getByRole('switch', { name: 'Show on the desktop' }).click();
    await page.getByText('Pip will be on your desktop when you leave Vorls').waitFor();
    // A single call must carry both changes. The fake starts with the id of a vorl that doesn't
    // exist, so switching on without naming Pip wouldn't be enough.
    expect(await told()).toEqual([JSON.stringify({ enabled: true, vorlId: kelvo.pip.id })]);
  });
});
