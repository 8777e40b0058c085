/*
 * Drives the built app in Chromium against a running server, and checks the chats, lost
 * connections, sign-in and stray input. All but the last test share one server, one vorl Pip and
 * one vorl Mo, so messages, drafts and vorls from one test are still there in the next. The order
 * therefore matters: two tests need Pip's chat to be empty and run before the first message to Pip
 * is written. Faults are staged by stopping the server, by answering requests in the browser, or
 * by dispatching events in the page. The last test starts a server of its own, because it needs
 * one with a token.
 */
import { beforeAll, describe, expect, test } from 'vitest';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, DESKTOP, kelvoWithPip, PHONE, startKelvoPage } from './kelvo-page.ts';

describe.skipIf(!chromiumPath)('the messenger', () => {
  const kelvo = kelvoWithPip();
  // Unset while the tests are being collected, so it may be read only inside a test or a later
  // hook.
  let mo: Vorl;
  beforeAll(async () => {
    mo = await kelvo.server.json('POST', '/api/vorls', { vorlName: 'Mo' });
  });

  // Goes straight to the server, past every page, so an open window can learn of the message only
  // from the server.
  const write = (vorl: Vorl, text: string) =>
    kelvo.server.json('POST', `/api/vorls/${vorl.id}/messages`, { text });

  test('a phone begins with the chats, a wide window with the one that was open last', async () => {
    const phone = await kelvo.open('', PHONE);
    await phone.waitForURL('**/#/chats');
    await phone.getByRole('link', { name: 'Pip' }).click();
    await phone.waitForURL(`**/#/m/${kelvo.pip.id}`);
    // These four links lead from the chat through Details and Activity back to the chat. The
    // single goBack below must then land on the chats, so moving about within one vorl may not
    // pile up in the history. "Chat" has to match exactly, or it would also find any link whose
    // name merely contains it.
    await phone.getByRole('link', { name: 'Details', exact: true }).click();
    await phone.getByRole('link', { name: 'Activity' }).click();
    await phone.getByRole('link', { name: 'Pip', exact: true }).click();
    await phone.getByRole('link', { name: 'Chat', exact: true }).click();
    await phone.waitForURL(`**/#/m/${kelvo.pip.id}`);
    await phone.goBack();
    await phone.waitForURL('**/#/chats');

    await phone.setViewportSize(DESKTOP.viewport);
    // Only the part after # changes, so the page isn't loaded anew. No vorl has the id "nobody",
    // and the wide window must fall back to Pip, the chat that was open last.
    await phone.goto(`${kelvo.server.url}/#/m/nobody`);
    await phone.waitForURL(`**/#/m/${kelvo.pip.id}`);
    expect(await phone.title()).toBe('Pip');
    expect(kelvo.errors).toEqual([]);
  });

  test("what is typed on another site's page that leads here orders nothing", async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP);
    const field = page.getByRole('textbox', { name: 'Message' });
    await field.waitFor();
    // Both ways into the app are tried: back through the history, and by a fresh address.
    for (const leads of ['history.back()', `location.href = '${kelvo.server.url}/#/m/${kelvo.pip.id}'`]) {
      // The encoding is needed because a bare # in the address would end the data URL there and
      // cut the script short.
      await page.goto(`data:text/html,<script>onkeydown = () => ${encodeURIComponent(leads)}</script>`);
      // The page leaves on this first key, so the rest of "yes" and its Enter fall into the app as
      // it appears. Taken as input, they would send a message nobody meant for Pip.
      await page.keyboard.press('y');
      await page.waitForURL(`${kelvo.server.url}/**`);
      // They type on, also while the page loads.
      await page.keyboard.type('es\n', { delay: 50 });
      await field.waitFor();
      // Leaves time for a late key to show up or a message to go out before the field is checked.
      await page.waitForTimeout(1000);
      expect(await field.inputValue()).toBe('');
    }
    // An empty field alone proves little, since sending empties it too. The server's list must be
    // empty as well, which holds only while no earlier test has written to Pip.
    expect(await kelvo.server.json('GET', `/api/vorls/${kelvo.pip.id}/messages`)).toEqual([]);
    // It may be a window that they haven't seen.
    await page.keyboard.type('I quit');
    expect(await field.inputValue()).toBe('');
    await field.click();
    await page.keyboard.type('Hello');
    expect(await field.inputValue()).toBe('Hello');

    // In a window this small even a click isn't taken as a sign that the owner has seen it. The
    // script now leaves at once, without waiting for a key.
    await page.setViewportSize({ width: 100, height: 100 });
    const leads = encodeURIComponent(`location.href = '${kelvo.server.url}/#/m/${kelvo.pip.id}'`);
    await page.goto(`data:text/html,<script>${leads}</script>`);
    await page.waitForURL(`${kelvo.server.url}/**`);
    // Waits only until the field exists, because in 100 by 100 pixels it needn't count as visible.
    await field.waitFor({ state: 'attached' });
    await page.mouse.click(60, 60);
    await page.keyboard.type('I quit');
    await page.setViewportSize(DESKTOP.viewport);
    // Doesn't ask for an empty field, since "Hello" from above may still stand there as a draft.
    expect(await field.inputValue()).not.toContain('quit');
    await field.click();
    await page.keyboard.type(' again');
    expect(await field.inputValue()).toContain('again');
    expect(kelvo.errors).toEqual([]);
  });

  test('can be used on a phone that lies on its side', async () => {
    // The counterpart to the 100 by 100 window above: 280 pixels are low, but a tap here has to
    // count.
    const aside = { viewport: { width: 640, height: 280 }, isMobile: true, hasTouch: true };
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, aside);
    // Leaving and coming back makes this an arrival from elsewhere, the case in which input is
    // held off until the owner touches the page.
    await page.goto('about:blank');
    await page.goBack();
    const field = page.getByRole('textbox', { name: 'Message' });
    await field.tap();
    await page.keyboard.type('Hi');
    expect(await field.inputValue()).toBe('Hi');
    await field.fill('');
  });

  test('takes nothing at once of who comes back from a page behind a link', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP);
    const field = page.getByRole('textbox', { name: 'Message' });
    await field.fill('');
    // Acts out following a link and returning, without leaving. The link sits in the body so that
    // its click bubbles up to the document, preventDefault stops the navigation, and the
    // visibilitychange event stands for the return.
    const comesBack = (from: string) =>
      page.evaluate((from) => {
        const link = document.createElement('a');
        Object.assign(link, { href: 'about:blank', target: from });
        link.addEventListener('click', (event) => event.preventDefault());
        document.body.append(link);
        link.click();
        link.remove();
        document.dispatchEvent(new Event('visibilitychange'));
      }, from);
    // Traced through: after a link in the same window "No" is taken, after one to a new window
    // "yes" is dropped, and 1100 ms later "w" is taken again, which makes "Now".
    await comesBack('_self');
    await page.keyboard.type('No');
    await comesBack('_blank');
    await page.keyboard.type('yes');
    await page.waitForTimeout(1100);
    await page.keyboard.type('w');
    expect(await field.inputValue()).toBe('Now');
    await field.fill('');
  });

  test('what arrives shows in every window, until it is read in one', async () => {
    const [here, there] = [
      await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP),
      await kelvo.open('#/chats', PHONE),
    ];
    // The badge is looked up inside Mo's row, so another vorl's count can't satisfy it. It stays
    // at 1 though two messages are written, as the owner's own doesn't count.
    const unread = there.getByRole('link', { name: 'Mo' }).getByRole('img', { name: '1 unread' });
    await there.getByRole('link', { name: 'Mo' }).waitFor();
    // The answer has to be laid down before the message is written, since the message is what
    // calls for it.
    kelvo.brain.says('Found your keys!');
    await write(mo, 'Where are my keys?');
    await unread.waitFor();
    expect(await there.title()).toBe('(1) Vorls');
    expect(await barriers(there)).toEqual([]);
    await here.getByRole('status').getByRole('link', { name: 'Found your keys!' }).click();
    await here.waitForURL(`**/#/m/${mo.id}`);
    await here.getByRole('region', { name: 'Chat with Mo' }).getByText('Found your keys!').first().waitFor();

    // Reading in this window must clear the count here and, with no action there, the badge in the
    // other one.
    await expect.poll(() => here.title()).toBe('Mo');
    await unread.waitFor({ state: 'detached' });
    expect(await barriers(here)).toEqual([]);
    expect(kelvo.errors).toEqual([]);
  });

  test('a lost connection shows, and what was missed is there when it is back', async () => {
    const page = await kelvo.open('#/chats', PHONE);
    const other = await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP);
    // Both windows must have loaded before the server goes, or the test would see a failed start
    // instead of a lost connection.
    await page.getByRole('link', { name: 'Mo' }).waitFor();
    await other.getByRole('link', { name: 'Mo' }).waitFor();
    await other.getByRole('textbox', { name: 'Message Pip' }).waitFor();
    await kelvo.server.kill();
    await page.getByText('Reconnecting…').waitFor();
    // Opened while nothing answers, so this chat fails to load. After the restart it must fill by
    // itself, as nobody presses anything.
    await other.getByRole('link', { name: 'Mo' }).click();
    await other.getByRole('heading', { name: "This chat didn't load" }).waitFor();
    await kelvo.server.start();
    await other.getByRole('log', { name: 'Messages with Mo' }).waitFor();
    // Made only after the restart, so this row can't come from what the page already held.
    await kelvo.server.json('POST', '/api/vorls', { vorlName: 'Zoe' });
    await page.getByRole('link', { name: 'Zoe' }).waitFor();
    await page.getByText('Reconnecting…').waitFor({ state: 'detached' });
  });

  test('the chats stay when a small part beside them never arrives', async () => {
    const page = await kelvo.open('#/chats', DESKTOP);
    await page.route(/(brain-footer|play-chip)-.*js/, (route) => route.abort());
    // Listening starts before the reload, or the failures could pass unseen. Waiting for both
    // proves that the parts really were refused before the chats are tried.
    const missed = ['brain-footer', 'play-chip'].map((part) =>
      page.waitForEvent('requestfailed', (request) => request.url().includes(`${part}-`)),
    );
    await page.reload();
    await Promise.all(missed);
    await page.getByRole('link', { name: 'Mo' }).click();
    await page.getByRole('log', { name: 'Messages with Mo' }).waitFor();
  });

  test('a server that comes back with another token asks for it, and no word is lost', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`);
    const field = page.getByRole('textbox', { name: 'Message Pip' });
    await field.fill('Dear Pip,');
    await kelvo.server.kill();
    // The server keeps its settings; this route plays the changed token by answering 401 to
    // whatever lacks it. The token is also accepted at the end of the address because an
    // EventSource can't send an authorization header.
    await page.route('**/api/**', (route) => {
      const { authorization } = route.request().headers();
      const isKnown = authorization === 'Bearer new' || route.request().url().endsWith('token=new');
      return isKnown ? route.continue() : route.fulfill({ status: 401, json: { error: 'Wrong token.' } });
    });
    await page.getByLabel('Access token').fill('new');
    // Until here the route alone could answer. Sign-in lets requests through, so the server has to
    // be up first.
    await kelvo.server.start();
    await page.getByRole('button', { name: 'Sign in' }).click();
    await expect.poll(() => field.inputValue()).toBe('Dear Pip,');
    await page.getByText('Reconnecting…').waitFor({ state: 'detached' });
  });

  test('a chat catches up after a gap that no error told of', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`);
    // Keeps the page's event stream within the test's reach and notes its first "ready". An init
    // script runs only when a document loads, hence the reload.
    await page.addInitScript(
      'EventSource = class extends EventSource { constructor(url) { super(url); window.stream = this; this.addEventListener("ready", () => (window.isGreeted = true)) } }',
    );
    await page.reload();
    await page.getByRole('heading', { name: 'Say hi to Pip' }).waitFor();
    // The first greeting must be over before the stream is closed, so that the catching up below
    // can come only from the second.
    await expect.poll(() => page.evaluate('window.isGreeted')).toBe(true);
    // close() raises no error event and ends all reconnecting, so the page has no sign that it is
    // missing anything. The "ready" dispatched by hand below is the first hint it gets.
    await page.evaluate('stream.close()');
    await write(kelvo.pip, 'Said in the gap');
    await page.evaluate('stream.dispatchEvent(new MessageEvent("ready", { data: "{}" }))');
    await page.getByRole('log').getByText('Said in the gap').first().waitFor();
  });

  test('takes no click of a mouse that is suddenly there, as where another window lay above', async () => {
    const page = await kelvo.open('#/chats', DESKTOP);
    await page.getByRole('link', { name: 'New vorl' }).waitFor();
    const isPressed = await page.evaluate(async () => {
      const button = document.querySelector('a[href="#/new"]');
      const { x = 0, y = 0 } = button?.getBoundingClientRect() ?? {};
      // pointerenter doesn't bubble, so it is dispatched right on the root element. An x of 5 is a
      // mouse coming in over the edge, while 400 is one that turns up in the middle.
      const enter = (clientX: number) =>
        document.documentElement.dispatchEvent(
          new PointerEvent('pointerenter', { pointerType: 'mouse', clientX, clientY: 300 }),
        );
      // Asks what a click 9 pixels inside the link's corner would hit. If the link is missing this
      // gives undefined, which fails the comparison below.
      const isUnderMouse = () => button?.contains(document.elementFromPoint(x + 9, y + 9));
      enter(5);
      const overEdge = isUnderMouse();
      enter(400);
      const atOnce = isUnderMouse();
      // Whoever clicks on and on still means what was there before.
      for (let clicks = 0; clicks < 8; clicks++) {
        window.dispatchEvent(new PointerEvent('pointerdown'));
        await new Promise((done) => setTimeout(done, 100));
      }
      // At least 800 ms have gone by with a click every 100 ms, and the link must still be out of
      // reach. A further second without clicks frees it.
      const afterClicks = isUnderMouse();
      await new Promise((done) => setTimeout(done, 1000));
      return { overEdge, atOnce, afterClicks, soon: isUnderMouse() };
    });
    expect(isPressed).toEqual({ overEdge: true, atOnce: false, afterClicks: false, soon: true });
  });

  test("who is on a vorl's page while it is deleted elsewhere lands on the chats", async () => {
    const gone = await kelvo.server.json<Vorl>('POST', '/api/vorls', { vorlName: 'Bo' });
    const place = `#/m/${gone.id}/memory`;
    const [phone, wide] = [await kelvo.open(place, PHONE), await kelvo.open(place, DESKTOP)];
    for (const page of [phone, wide]) await page.getByRole('region', { name: "Bo's memory" }).waitFor();
    await kelvo.server.json('DELETE', `/api/vorls/${gone.id}`);
    await phone.waitForURL('**/#/chats');
    // The wide window shows a chat beside the list, so any vorl's chat will do; the phone shows
    // the list alone.
    await wide.getByRole('region', { name: 'Chat with' }).waitFor();
  });

  test('a phone that was opened at a chat can try again when the chats fail to load', async () => {
    const page = await kelvo.open(`#/m/${mo.id}`, PHONE);
    await page.route('**/api/chats', (route) => route.abort());
    await page.reload();
    await page.getByRole('heading', { name: "Your chats didn't load" }).waitFor();
    // The newer route takes precedence over the one above. It lets a request through only while
    // the button has the focus, so an automatic retry still fails and only the press can succeed.
    await page.route('**/api/chats', async (route) => {
      const isAsked = await page.evaluate('document.activeElement.textContent === "Try again"');
      await (isAsked ? route.continue() : route.abort());
    });
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.getByRole('region', { name: 'Chat with Mo' }).waitFor();
  });

  test.each([
    ['a browser', '', "Make sure it's running (npm start), then try again."],
    ['a desktop app', 'data-desktop', 'Quit Kelvo Vorls and open it again.'],
  ])('%s without its server says what to do, and goes on once that is back', async (_where, mark, advice) => {
    const page = await kelvo.open('#/chats');
    // The mark has to be set on the reloaded document and before the request fails, as the advice
    // is chosen by then. Hence it is done inside the route. The server itself runs all along.
    await page.route('**/api/state', async (route) => {
      if (mark) await page.evaluate(`document.documentElement.setAttribute('${mark}', '')`);
      await route.abort();
    });
    await page.reload();
    await page.getByText(advice).waitFor();

    await page.unroute('**/api/state');
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.getByRole('link', { name: 'Pip' }).waitFor();
  });

  test('nothing moves for ever in a window that lies behind others', async () => {
    // Motion is asked for expressly, since the last check needs something that moves.
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, { ...DESKTOP, reducedMotion: 'no-preference' });
    await page.getByRole('region', { name: 'Chat with Pip' }).waitFor();
    const moving = () =>
      page.evaluate(() => document.getAnimations().filter(({ playState }) => playState === 'running').length);
    // Replaces hasFocus before dispatching the event, so that a listener which asks the document
    // gets the matching answer.
    const turnTo = (place: 'focus' | 'blur') =>
      page.evaluate((place) => {
        document.hasFocus = () => place === 'focus';
        window.dispatchEvent(new Event(place));
      }, place);
    await turnTo('blur');
    await expect.poll(moving).toBe(0);
    await turnTo('focus');
    await expect.poll(moving).toBeGreaterThan(0);
  });

  test('a server that refuses the page has its own words shown', async () => {
    const page = await kelvo.open('#/chats');
    // The page must show the text of the reply itself, not a general message about a failed load.
    const error = 'This server doesn\'t answer to "nas". Add it to KELVO_ALLOWED_HOSTS.';
    await page.route('**/api/state', (route) => route.fulfill({ status: 403, json: { error } }));
    await page.reload();
    await page.getByText(error).waitFor();
  });

  test('a page from before an update begins anew when it misses a screen', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`);
    await page.getByRole('textbox', { name: 'Message Pip' }).fill('Half a thought');
    await page.route('**/assets/vorl-page-*.js', (route) => route.fulfill({ status: 404 }), { times: 1 });
    await page.route(`${kelvo.server.url}/`, (route) => route.fulfill({ body: 'A newer page' }), {
      times: 1,
    });
    await page.getByRole('link', { name: 'Details', exact: true }).click();
    await page.getByRole('link', { name: 'Activity' }).waitFor();
    await page.getByRole('link', { name: 'Chat', exact: true }).click();
    await page.getByText('Half a thought').waitFor();
    // Empties the shared list in place, so the refused script isn't held against a later check.
    kelvo.errors.length = 0;
  });

  test('a further vorl can be made, or left for later', async () => {
    const page = await kelvo.open('#/chats', PHONE);
    await page.getByRole('link', { name: 'New vorl' }).click();
    await page.getByRole('button', { name: 'Cancel' }).click();
    await page.waitForURL('**/#/chats');

    await page.getByRole('link', { name: 'New vorl' }).click();
    await page.getByLabel('Vorl name').fill('Kit');
    for (let steps = 0; steps < 3; steps++) await page.getByRole('button', { name: 'Continue' }).click();
    // The vorl is made, but its hello gets lost on the way.
    await page.route('**/introduce', (route) => route.abort(), { times: 1 });
    await page.getByRole('button', { name: 'Say hi to Kit' }).click();
    await page.getByRole('alert').getByText("Couldn't reach Kelvo. Try again in a moment.").waitFor();
    // There is no way back to the earlier steps once the vorl exists.
    expect(await page.getByRole('button', { name: 'Back' }).isDisabled()).toBe(true);

    await page.getByRole('button', { name: 'Say hi to Kit' }).click();
    await page.getByRole('region', { name: 'Chat with Kit' }).waitFor();
    const vorls = await kelvo.server.json<{ vorls: Vorl[] }>('GET', '/api/state');
    // The second press must only repeat the hello. Had it made the vorl again, two would be called
    // Kit.
    expect(vorls.vorls.filter(({ name }) => name === 'Kit')).toHaveLength(1);
  });
});

test.skipIf(!chromiumPath)(
  'a server that asks for a token is entered with it, once',
  { timeout: 120_000 },
  async () => {
    // The plus, slash and equals signs have meanings of their own in an address, so the token gets
    // through only if it is encoded wherever it is put into one. "await using" shuts the server
    // down even when a check fails.
    await using kelvo = await startKelvoPage({ KELVO_API_TOKEN: 'a+secret/word=' });
    const page = await kelvo.open();
    const token = page.getByLabel('Access token');
    await token.fill('guess');
    await token.press('Enter');
    await page.getByRole('alert').getByText("That access token wasn't accepted.").waitFor();
    expect(await barriers(page)).toEqual([]);

    // The blanks around it, as they come with copying, must be ignored.
    await token.fill(' a+secret/word= ');
    await token.press('Enter');
    await page.getByRole('heading', { name: 'Meet your vorl' }).waitFor();
    // "Once" means that a reload goes straight in without asking again.
    await page.reload();
    await page.getByRole('heading', { name: 'Meet your vorl' }).waitFor();
  },
);
