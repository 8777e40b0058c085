/*
 * Runs sign-in windows in a real Chromium against small web sites that the tests serve themselves.
 * The streamed tests open a window through the runtime, subscribe to its view and send input into
 * it. They then judge by two traces: the addresses on the frames that arrive, and the paths that
 * the site was asked for. The tests on the screen click in the page itself, or end the browser's
 * process as an owner would close it. Nearly every step waits for such a trace first, since input
 * sent too early would reach another page. The table at the end needs no browser.
 */
import { mkdtempDisposable, readFile, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium, type Page } from 'playwright-core';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { browsingKelvo } from '../../../../tests/fixtures/browsing-kelvo.ts';
import { aNote } from '../../../../tests/fixtures/records.ts';
import { chromiumPath } from '../../../../tests/page/chromium.ts';
import { membersSite } from '../../../../tests/stand-ins/members-site.ts';
import { html, webSite } from '../../../../tests/stand-ins/web-site.ts';
import { silentLogger } from '../../../foundation/logger.ts';
import { knowsOwner } from '../../../tools/chosen-sites.ts';
import { checkAddress } from './sign-in-address.ts';
import { SignInWindow } from './sign-in-window.ts';

/**
 * Vitest's own waits give up after about a second, too soon for a browser that has yet to start.
 */
const PATIENT = { timeout: 60_000 };

describe.skipIf(!chromiumPath)('a sign-in window', { timeout: 180_000 }, () => {
  test('shows a pop-up and takes its input, and the first page again when that closes', async () => {
    await using site = await webSite({
      '/': html(`<body style="height: 100vh" onclick="window.open('/popup')">Sign in with another site`),
      '/popup': html(`<body onkeydown="if (event.key === 'Enter') window.close()">Agree?`),
    });
    const { runtime, vorl } = await browsingKelvo();
    const { id } = await runtime.websiteAccounts.open(vorl.id, site.url, true);
    const view = runtime.websiteAccounts.live(vorl.id, id);
    let shown = '';
    // A listener hears the latest news at once, so a frame from before this line isn't lost.
    view.subscribe((news) => {
      if (news.type === 'frame') shown = news.frame.url;
    });

    await expect.poll(() => shown, PATIENT).toBe(`${site.url}/`);
    // Chromium asks for the icon once it has the page, so the click handler is there by now.
    await vi.waitUntil(() => site.asked.includes('/favicon.ico'), PATIENT);
    // The events name no `document`, so they count for whichever page is shown when their turn
    // comes.
    await view.input((['down', 'up'] as const).map((action) => ({ type: 'mouse', action, x: 50, y: 50 })));
    await expect.poll(() => shown, PATIENT).toBe(`${site.url}/popup`);
    // The pop-up may not listen yet at the first Enter, so it is pressed again until the first
    // page is back. An Enter too many does nothing there, as that page handles no keys.
    await vi.waitFor(async () => {
      await view.input([{ type: 'key', key: 'Enter' }]);
      expect(shown).toBe(`${site.url}/`);
    }, PATIENT);
  });

  test('shows no page that another one wrote, and lets nobody type into it', async () => {
    // The first click opens an empty window and reports "/opened" half a second later, time enough
    // for the view to switch if it were going to. Only a second click on this same page finds
    // `window.form` set and reports "/clicked".
    await using site = await webSite({
      '/': html(`<body style="height: 100vh" onclick="
        if (window.form) fetch('/clicked');
        else setTimeout(() => fetch('/opened'), 500);
        window.form ??= window.open('');
        form.document.body.innerHTML = 'Your bank: type in your password'">`),
    });
    const { runtime, vorl } = await browsingKelvo();
    const { id } = await runtime.websiteAccounts.open(vorl.id, site.url, true);
    const view = runtime.websiteAccounts.live(vorl.id, id);
    // Keeps each address that was ever shown, so even one frame of the other window would fail the
    // last check.
    const shown = new Set<string>();
    view.subscribe((news) => news.type === 'frame' && shown.add(news.frame.url));
    const click = () =>
      view.input((['down', 'up'] as const).map((action) => ({ type: 'mouse', action, x: 50, y: 50 })));

    await vi.waitUntil(() => shown.size > 0 && site.asked.includes('/favicon.ico'), PATIENT);
    await click();
    await vi.waitUntil(() => site.asked.includes('/opened'), PATIENT);
    await click();
    await vi.waitUntil(() => site.asked.includes('/clicked'), PATIENT);
    expect([...shown]).toEqual([`${site.url}/`]);
  });

  test("leads by itself to none of the vorl's other accounts, but where its owner clicks", async () => {
    const share = `location = location.href.replace('127.0.0.1', 'localhost') + 'share'`;
    await using site = await webSite({
      '/': html(`<body style="height: 100vh" onclick="${share}">Soups
        <script>${share}; setTimeout(() => fetch('/still-there'), 1000)</script>`),
      '/share': html('An album'),
    });
    const { runtime, vorl } = await browsingKelvo();
    const login = { name: 'Album', kind: 'login', username: 'sam', value: 'Up-and-away' } as const;
    // A login saved for localhost is what makes that site one of the vorl's other accounts.
    runtime.vault.put({ ...login, vorlId: vorl.id, origin: site.url.replace('127.0.0.1', 'localhost') });
    const { id } = await runtime.websiteAccounts.open(vorl.id, site.url, true);
    const view = runtime.websiteAccounts.live(vorl.id, id);
    const shown = new Set<string>();
    view.subscribe((news) => news.type === 'frame' && shown.add(news.frame.url));
    // The timer dies with its document, so this request proves that the page outlived its own
    // attempt to leave by a second.
    await vi.waitUntil(() => shown.size > 0 && site.asked.includes('/still-there'), PATIENT);
    expect(site.asked).not.toContain('/share');
    await vi.waitFor(async () => {
      await view.input((['down', 'up'] as const).map((action) => ({ type: 'mouse', action, x: 50, y: 50 })));
      expect(site.asked).toContain('/share');
    }, PATIENT);
  });

  test('on the screen lets nobody press with a double click what has just come up', async () => {
    await using site = await webSite({
      '/': html(`<body style="height: 100vh" onpointerdown="location = '/share'">Soups`),
      '/share': html(
        `<body style="height: 100vh" onclick="window.presses = (window.presses ?? 0) + 1">Allow`,
      ),
    });
    // Chromium refuses to start as root with its sandbox on. Where there is no `getuid`, the
    // sandbox stays on.
    await using browser = await chromium.launch({
      executablePath: chromiumPath,
      chromiumSandbox: process.getuid?.() !== 0,
    });
    const context = await browser.newContext();
    // So that a slow computer is no slow owner.
    await context.addInitScript('performance.now = () => (window.isLater ? 1e6 : 0)');
    const wish = { url: new URL(site.url), site: '', live: false, startedAt: '', mayLeadTo: () => true };
    const window = new SignInWindow(wish, async () => {});
    onTestFinished(() => window.end('done'));
    await window.show(context, silentLogger);
    const [page] = context.pages() as [Page];
    const isShown = () => page.waitForFunction("performance.getEntriesByType('paint').length > 0");
    // `isLater` belongs to one document. After the way to "/share" the clock stands at 0 again,
    // until this is called there too.
    const clickLater = async () => {
      await page.evaluate('isLater = true');
      await page.mouse.click(50, 50);
    };
    await page.waitForURL(site.url);
    await isShown();
    await clickLater();
    await page.waitForURL('**/share');
    await isShown();
    // The second half of a double click: the new page is drawn, but no time has passed on its
    // clock.
    await page.mouse.click(50, 50);
    expect(await page.evaluate('window.presses')).toBeUndefined();
    await clickLater();
    // Exactly one: the early click was dropped rather than delivered late, and the page does take
    // a later one.
    expect(await page.evaluate('window.presses')).toBe(1);
  });

  test.runIf(process.platform === 'linux')(
    "on the screen ends with the project's card or by the owner's hand, and its sign-in lasts",
    async () => {
      await using site = await membersSite({
        '/': (response) => response.writeHead(303, { location: '/orders', 'set-cookie': 'member=sam' }).end(),
      });
      // A browser with real windows that draws them nowhere, and tells who it is.
      await using folder = await mkdtempDisposable(join(tmpdir(), 'kelvo-screen-'));
      const executablePath = join(folder.path, 'browser');
      // `exec` keeps the shell's process number, so the number written to "browser.pid" is the
      // browser's own.
      const script = `#!/bin/sh\necho $$ > "$0.pid"\nexec ${chromiumPath} --ozone-platform=headless "$@"`;
      await writeFile(executablePath, script, { mode: 0o755 });
      vi.stubEnv('DISPLAY', ':99');
      onTestFinished(() => void vi.unstubAllEnvs());
      const { runtime, pool, vorl, store, brain, call } = await browsingKelvo({ executablePath });
      // Zero cookies count as not yet, and so does a window that isn't there.
      const signedIn = () => vi.waitUntil(() => pool.windowOf(vorl.id)?.cookies.length, PATIENT);
      const closeByHand = async () => {
        process.kill(Number(await readFile(`${executablePath}.pid`, 'utf8')), 'SIGINT');
        await vi.waitUntil(() => !pool.isSigningIn(vorl.id), PATIENT);
      };
      const isTrusted = () => knowsOwner(store, { vorl }, '127.0.0.1');
      const askForWindow = async () => {
        // The brain's answer has to be queued before the project begins, which then stops at the
        // card for this window.
        brain.push({ toolCalls: [{ name: 'browser_handoff', input: { url: `${site.url}/eves-form` } }] });
        const task = runtime.projects.begin({
          vorlId: vorl.id,
          title: 'Order',
          goal: 'Look',
          origin: 'owner',
        });
        await runtime.lifecycle.idle();
        const approvalId = String(store.cardsOfTask(task.id, 'approval')[0]?.data.approvalId);
        await runtime.websiteAccounts.openForApproval(approvalId);
        await signedIn();
        return approvalId;
      };

      // A vorl that notes something may have it from a mail, and so may a path where anybody could have a form.
      store.insertNote(aNote({ vorlId: vorl.id, source: 'vorl' }));
      runtime.approvals.decide(await askForWindow(), 'skip');
      // The next window can open only when this one has let go of the vorl's browser.
      await vi.waitUntil(() => !pool.isSigningIn(vorl.id), PATIENT);
      const closedFirst = await askForWindow();
      await closeByHand();
      // Neither a skipped card nor a window closed while its card is still open makes the site a
      // trusted one. The owner's "done" does.
      expect(isTrusted()).toBe(false);
      runtime.approvals.decide(closedFirst, 'done');
      await vi.waitUntil(isTrusted);

      // Clears what the first round left, so that the one cookie below comes from this window.
      await runtime.websiteAccounts.signOutAll(vorl.id);
      const approvalId = await askForWindow();
      runtime.approvals.decide(approvalId, 'done');
      expect(await runtime.websiteAccounts.view(vorl.id)).toMatchObject({
        handoff: null,
        sites: [{ cookies: 1 }],
      });
      await expect(runtime.websiteAccounts.openForApproval(approvalId)).rejects.toThrow('already answered');

      await runtime.websiteAccounts.signOutAll(vorl.id);
      // Opened by the owner and not for a card, so closing it by hand is enough.
      await runtime.websiteAccounts.open(vorl.id, site.url);
      await signedIn();
      await closeByHand();
      expect(isTrusted()).toBe(true);
      // The window's browser has exited by now, so the sign-in must have outlasted it.
      expect(await call('browser_open', { url: `${site.url}/` })).toContain('a red kite');
    },
  );
});

test.each([
  ['shop.example/login', 'https://shop.example/login'],
  ['shop.example:8443', 'https://shop.example:8443/'],
  ['two words', "doesn't look like"],
  ['ftp://shop.example', 'only opens web pages'],
  ['javascript:alert(1)', 'only opens web pages'],
  ['https://sam:pw@shop.example', 'Leave the user name'],
  ['http://0x7f.1', 'your own network'],
])('the address %s', async (typed, expected) => {
  // Turns an address and a refusal alike into text, so one check serves both kinds of row.
  expect(await checkAddress(typed, false).then(String, String)).toContain(expected);
});
