/*
 * Signs vorls in to a small members' site through the browser that the server runs, and checks
 * what the window in the chat passes on, whose visits the sign-in serves and where the password
 * must not appear. The model is scripted: `suggestSigningIn` has it offer the sign-in, while
 * `project` has it make browser calls and hands back what the last one reported. One server and
 * one site serve the whole suite, so each test makes its own vorls.
 */
import { execFileSync } from 'node:child_process';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest';
import type { JsonObject, Vorl } from '../../core/foundation/vocabulary/records.ts';
import { MEMBER, membersSite } from '../stand-ins/members-site.ts';
import { html, type WebSite } from '../stand-ins/web-site.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, DESKTOP, type KelvoPage, PHONE, startKelvoPage } from './kelvo-page.ts';

/**
 * Steps that wait for a real browser to start or load get a minute.
 */
const PATIENT = { timeout: 60_000 };

describe.skipIf(!chromiumPath)('signing a vorl in to a website', { timeout: 240_000 }, () => {
  let kelvo: KelvoPage;
  let site: WebSite;

  beforeAll(async () => {
    // These pages tell through their address what reached them: typing "pasted" leads to /pasted
    // and scrolling to /scrolled. The window shows the address as its title, so a test can read it
    // there. On /prize a click anywhere leads to /consent, where the whole page is one button, so
    // a click that comes too late would press it.
    site = await membersSite({
      '/': html(`<body style="height: 3000px" onscroll="history.replaceState(null, '', '/scrolled')">
        <input style="width: 100%; height: 100px" oninput="history.replaceState(null, '', '/' + value)">`),
      '/prize': html(
        `<body style="height: 100vh" onclick="location = '/consent'">Double-click for your prize!`,
      ),
      '/requests': html(
        '<h1>Requests</h1><p>Eve Novak: Tom Reis, your share of the dinner <button>Pay € 40</button>',
      ),
      '/consent': html('<button style="width: 100%; height: 100vh" onclick="fetch(\'/allowed\')">Allow'),
    });
    kelvo = await startKelvoPage({
      KELVO_BROWSER_PATH: chromiumPath ?? '',
      KELVO_BROWSER_LIVE: '1',
      KELVO_ALLOW_PRIVATE_NETWORK: '1',
    });
    await kelvo.server.json('POST', '/api/onboard', { ownerName: 'Sam' });
  });
  afterAll(async () => {
    await kelvo.server.stop();
    await kelvo[Symbol.asyncDispose]();
    await site[Symbol.asyncDispose]();
  });

  const newVorl = (vorlName: string) => kelvo.server.json<Vorl>('POST', '/api/vorls', { vorlName });
  // The words "my order" are what the scripted answers listen for, so they have to stay in the
  // text.
  const wish = ({ id }: Vorl, url: unknown = site.url) =>
    kelvo.server.json('POST', `/api/vorls/${id}/messages`, { text: `Look at my order: ${url}` });
  // The browser is known by the server's data folder in its command line. The double w keeps `ps`
  // from cutting long lines short.
  const browserRuns = () =>
    execFileSync('ps', ['-eww', '-o', 'args'], { encoding: 'utf8' }).includes(kelvo.server.dataDir);
  const open = (url: string): [string, JsonObject] => ['browser_open', { url }];

  /** Has a project make these calls, and answers what the last one told it. */
  async function project(
    vorl: Vorl,
    ...calls: [tool: string, input: JsonObject][]
  ): Promise<string | undefined> {
    // Resolved from inside the scripted answer, as soon as no call is left and the last result has
    // come in.
    const { promise, resolve } = Promise.withResolvers<string | undefined>();
    kelvo.brain.answers(({ kind, tools, toolResults, words }) => {
      if (kind !== 'talk') return undefined;
      // Without `browser_open` it is the turn in the chat. It starts the project once: when a tool
      // result is there, the project has already been started.
      if (!tools.includes('browser_open')) {
        const isWished = words.includes('my order') && toolResults.length === 0;
        return isWished
          ? { toolCalls: [{ name: 'start_task', input: { title: 'Order', goal: 'Look' } }] }
          : 'On it.';
      }
      const [name, input = {}] = calls.shift() ?? [];
      if (name) return { toolCalls: [{ name, input }] };
      resolve(toolResults.at(-1));
      return 'Looked.';
    });
    // Listens before the wish is sent, or a quick project could be completed unnoticed.
    await using events = await kelvo.server.events();
    // The wish names the address of the first call, as an owner would. If that call has none, the
    // site's front page is used.
    await wish(vorl, calls[0]?.[1].url);
    await events.until((event) => event.type === 'task.updated' && event.task.status === 'completed');
    return promise;
  }

  function suggestSigningIn(url: string): void {
    kelvo.brain.answers(({ words, toolResults }) => {
      // Once the tool has answered, the card is there, and a further call would only offer it
      // again.
      if (!words.includes('my order') || toolResults.length > 0) return undefined;
      return { toolCalls: [{ name: 'connect_account', input: { service: 'website', url } }] };
    });
  }

  /** Nobody clicks on a page before they have seen it, but for those who are made to. */
  const look = (page: Page) => page.waitForTimeout(700);

  // `y` is measured on a page 800 wide and scaled to the size at which the window is shown. With a
  // window 400 wide, 250 becomes 125.
  async function clickInWindow(page: Page, y: number): Promise<void> {
    const screen = page.getByRole('region', { name: "Pip's browser" });
    const { width = 0 } = (await screen.boundingBox()) ?? {};
    await screen.click({ position: { x: width / 2, y: (y * width) / 800 } });
  }

  test('typed in the chat, it serves that vorl alone, outlasts a restart, and ends with signing out', async () => {
    const [pip, mo] = [await newVorl('Pip'), await newVorl('Mo')];
    const orders = `${site.url}/orders`;
    const page = await kelvo.open(`#/m/${pip.id}`, DESKTOP);
    page.setDefaultTimeout(PATIENT.timeout);
    // No browser runs before one is needed, which also gives the later checks for a running and an
    // ended one their meaning.
    expect(browserRuns()).toBe(false);

    kelvo.brain.answers(({ words, toolResults }) => {
      if (!words.includes('kite shop') || toolResults.length > 0) return undefined;
      return {
        toolCalls: [{ name: 'connect_account', input: { service: 'website', url: `${site.url}/login` } }],
      };
    });
    await page
      .getByRole('textbox', { name: 'Message Pip' })
      .fill(`Use my account at the kite shop: ${site.url}/login`);
    await page.keyboard.press('Enter');
    await page.getByRole('button', { name: 'Open the window' }).click();
    await page.getByTitle(`${site.url}/login`).waitFor();
    expect(await barriers(page)).toEqual([]);
    // The window outlasts the page that shows it.
    await page.reload();
    await page.getByTitle(`${site.url}/login`).waitFor();
    await look(page);
    await clickInWindow(page, 50);
    // Wrong text first, then select all and replace it, so that single keys, a shortcut and
    // inserted text are all seen to reach the page.
    await page.keyboard.type('oops');
    await page.keyboard.press('Control+a');
    await page.keyboard.insertText(MEMBER.username);
    await page.keyboard.press('Tab');
    for (const letter of MEMBER.password) await page.keyboard.type(letter);
    await clickInWindow(page, 250);
    // The site moves on to the orders only after a login that worked, so this address is the
    // proof.
    await page.getByTitle(orders).waitFor();
    await page.getByRole('button', { name: 'Done' }).click();
    await page.getByText('Connected ✓').waitFor();

    expect(await project(pip, open(orders))).toContain('Your order: a red kite');
    // The other vorl on the same server gets the page for strangers, so the sign-in isn't shared
    // between them.
    expect(await project(mo, open(orders))).toContain('Members only.');
    // Although private addresses are allowed here, the server's own address must stay out of the
    // vorl's reach.
    expect(await project(mo, open(kelvo.server.url))).toContain("That page couldn't be loaded");
    expect(browserRuns()).toBe(true);
    await kelvo.server.stop();
    // Polled, since a process may take a moment to disappear after the server has stopped.
    await expect.poll(browserRuns).toBe(false);
    await kelvo.server.start();
    // The browser is a new one by now, so the sign-in must have been kept on disk.
    expect(await project(pip, open(orders))).toContain('Your order: a red kite');

    await page.goto(`${kelvo.server.url}/#/m/${pip.id}/settings`);
    await page.getByRole('button', { name: 'Sign out of 127.0.0.1' }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Sign out' }).click();
    await page.getByText("Pip's browser forgot 1 cookie").waitFor();
    expect(await project(pip, open(orders))).toContain('Members only.');
    // All requests to the model are searched as one text, so it makes no difference in which field
    // the words would stand.
    expect(JSON.stringify(kelvo.brain.requests)).not.toContain('Tr0ub');
  });

  test('the window takes a paste and the wheel, also after its stream has dropped', async () => {
    const pip = await newVorl('Pip');
    // The test fills the clipboard from a script, which needs this permission.
    const page = await kelvo.open(`#/m/${pip.id}`, { ...DESKTOP, permissions: ['clipboard-write'] });
    page.setDefaultTimeout(PATIENT.timeout);
    // The first stream says it is ready and ends at once, like a dropped connection. The next one
    // goes through to the server, so all that follows runs on a stream that was opened again.
    await page.route('**/live', (route) => route.fulfill({ body: 'event: ready\ndata: {}\n\n' }), {
      times: 1,
    });
    suggestSigningIn(site.url);
    // Set up before the wish, so the response can't slip by.
    const lookedForWindow = page.waitForResponse((response) => response.url().endsWith('/accounts'));
    // The second argument takes the place of the address, so the owner's message names no site,
    // and the card has to warn.
    await wish(pip, 'it is on its way');
    // Its owner didn't name the site.
    await lookedForWindow;
    await page.getByText('sign in only if this is exactly the address you know').waitFor();
    await page.getByRole('button', { name: 'Open the window' }).click();
    // `exact` is needed because this address is also the beginning of /pasted and /scrolled.
    await page.getByTitle(site.url, { exact: true }).waitFor();
    await look(page);
    await clickInWindow(page, 50);
    await page.evaluate(() => navigator.clipboard.writeText('pasted'));
    await page.keyboard.press('ControlOrMeta+v');
    await page.getByTitle(`${site.url}/pasted`, { exact: true }).waitFor();
    // The pointer still rests where the last click was, inside the window, so the wheel turns
    // there. The page is 3000 pixels high and has room to scroll.
    await page.mouse.wheel(0, 300);
    await page.getByTitle(`${site.url}/scrolled`).waitFor();
    // Whoever only looked at a page can close it without saying that they signed in.
    await page.getByRole('button', { name: 'Not now' }).click();
    await page.getByRole('button', { name: 'Open it again' }).waitFor();
  });

  test('the second of two clicks presses nothing on the page that has come in between', async () => {
    const pip = await newVorl('Pip');
    const page = await kelvo.open(`#/m/${pip.id}`, DESKTOP);
    page.setDefaultTimeout(PATIENT.timeout);
    const prize = `${site.url}/prize`;
    suggestSigningIn(prize);
    await wish(pip, prize);
    await page.getByRole('button', { name: 'Open the window' }).click();
    await page.getByTitle(prize).waitFor();
    await look(page);
    // The page itself clicks, and its clock stands still meanwhile: on a busy computer there would be time to look.
    await page.getByRole('region', { name: "Pip's browser" }).evaluate(async (screen) => {
      const { x, y, width } = screen.getBoundingClientRect();
      const at = { clientX: x + width / 2, clientY: y + (250 * width) / 800, bubbles: true };
      // Browsers refuse to capture a pointer that doesn't exist, and these made-up events have
      // none, so the call is replaced by one that does nothing.
      screen.setPointerCapture = () => {};
      // With this clock standing still, the page sees no time pass between the clicks, however
      // slow the computer is.
      const now = performance.now();
      performance.now = () => now;
      // Five clicks with growing pauses, so that some are likely to fall before the new page is
      // shown and some after it.
      for (const waitMs of [0, 50, 100, 150, 0]) {
        for (const type of ['pointerdown', 'pointerup']) screen.dispatchEvent(new PointerEvent(type, at));
        await new Promise((done) => setTimeout(done, waitMs));
      }
    });
    await page.getByTitle(`${site.url}/consent`).waitFor();
    // Removes only the replacement set on the object itself, so the browser's own `now` is back
    // for the click that follows.
    await page.evaluate(() => Reflect.deleteProperty(performance, 'now'));
    await look(page);
    expect(site.asked).not.toContain('/allowed');
    // The same spot, pressed after a look, does work. Without this, a window that passes on no
    // clicks would pass the test as well.
    await clickInWindow(page, 250);
    await vi.waitUntil(() => site.asked.includes('/allowed'), PATIENT);
  });

  test('a login saved in the settings is used unseen, once the owner allows it', async () => {
    const pip = await newVorl('Pip');
    const page = await kelvo.open(`#/m/${pip.id}/settings`, PHONE);
    page.setDefaultTimeout(PATIENT.timeout);
    await page.getByRole('button', { name: 'Add a login or key' }).click();
    const sheet = page.getByRole('dialog', { name: 'Save a login' });
    // The slash isn't allowed in a name. After the refusal only the name is filled in again, so
    // the form must have kept the other fields.
    await sheet.getByLabel('Name', { exact: true }).fill('Kites/shop');
    await sheet.getByLabel('Website', { exact: true }).fill(site.url);
    await sheet.getByLabel('Username or email').fill(MEMBER.username);
    await sheet.getByLabel('Password').fill(MEMBER.password);
    await sheet.getByRole('button', { name: 'Save' }).click();
    await sheet.getByText('Secret names may use letters').waitFor();
    await sheet.getByLabel('Name', { exact: true }).fill('Kites');
    await sheet.getByRole('button', { name: 'Save' }).click();
    await page.getByText('sam · 127.0.0.1').waitFor();
    expect(await barriers(page)).toEqual([]);

    await page.goto(`${kelvo.server.url}/#/m/${pip.id}`);
    // Not awaited here, because the project stands still until the owner allows the login further
    // down.
    const seen = project(pip, open(`${site.url}/login`), ['browser_login', {}]);
    await page.locator('.card').getByText('Sign in with the saved login on 127.0.0.1').waitFor();
    await page.getByRole('button', { name: 'Allow', exact: true }).click();
    expect(await seen).toContain('Your order: a red kite');
    const listed = await kelvo.server.json('GET', `/api/vorls/${pip.id}/secrets`);
    // Neither the list for the settings nor anything sent to the model may hold the password, nor
    // its encrypted form.
    expect(JSON.stringify([listed, kelvo.brain.requests])).not.toMatch(/Tr0ub|ciphertext/);

    await page.goto(`${kelvo.server.url}/#/m/${pip.id}/settings`);
    await page.getByRole('button', { name: 'Delete Kites' }).click();
    await page.getByRole('button', { name: 'Delete', exact: true }).click();
    await page.getByText('Save logins so Pip can sign in').waitFor();
  });

  test('a card for a button shows the page on which it stands', async () => {
    const pip = await newVorl('Pip');
    const page = await kelvo.open(`#/m/${pip.id}`, DESKTOP);
    // The project pauses at the click on the button, and its promise is awaited only after the
    // owner has declined.
    const done = project(pip, open(`${site.url}/requests`), ['browser_click', { target: 'Pay € 40' }]);
    const picture = page.getByRole('img', { name: /^The page/ });
    await picture.waitFor(PATIENT);
    // `decode` rejects for a broken picture, so this proves more than that an image element is
    // there.
    await picture.evaluate((image: HTMLImageElement) => image.decode());
    await page.getByRole('button', { name: "Don't" }).click();
    await done;
    await picture.waitFor({ state: 'detached' });
  });
});
