/*
 * Drives a real Chromium through sites that one local server plays, told apart by host name, and
 * checks when the cookies of a signed-in owner go along. The server notes each visit to the album
 * that carried its cookie, and each path that Eve was asked for; the test reads both lists. Its
 * steps build on each other: logins first, then visits without them, then approvals, then a task
 * that has learned something private. Reordering them changes what the later expectations mean.
 */
import type { LookupOptions } from 'node:dns';
import { text } from 'node:stream/consumers';
import type { Page } from 'playwright-core';
import { describe, expect, test, vi } from 'vitest';
import { browsingKelvo } from '../../../tests/fixtures/browsing-kelvo.ts';
import { localServer } from '../../../tests/fixtures/local-server.ts';
import { chromiumPath } from '../../../tests/page/chromium.ts';
import type { Approval, JsonObject, Task } from '../../foundation/vocabulary/records.ts';
import { learnsPrivate } from '../../tools/knows-private.ts';
import { runToolCalls } from '../../tools/run-calls.ts';

// All sites are on this computer.
vi.mock('node:dns', async (original) => ({
  ...(await original<object>()),
  // Answers in the list form, with the same loopback address whatever the host, so that made-up
  // names reach the local server.
  lookup: (_host: string, _options: LookupOptions, done: (error: null, found: object[]) => void) =>
    done(null, [{ address: '127.0.0.1', family: 4 }]),
}));

/**
 * A shop that signs in through another site, an album that shares what is in it with whoever stands in an address, and a stranger
 * who would like that.
 */
async function web() {
  const shared: string[] = [];
  const seenByEve: string[] = [];
  const server = await localServer(async (request, response) => {
    const { hostname, port, pathname, search } = new URL(request.url ?? '', `http://${request.headers.host}`);
    const at = (site: string) => `http://${site}.localhost:${port}`;
    // Looks for a part of the whole cookie header, so a name that ends like another would match
    // too.
    const has = (cookie: string) => request.headers.cookie?.includes(cookie) === true;
    const send = (body: string) => response.setHeader('content-type', 'text/html').end(body);
    const leadTo = (location: string) => response.writeHead(302, { location }).end();
    // Carries the path that led here, so a failing check names the way: from shop/out it is
    // /share?/out, and "?/out" would stand in the list.
    const album = `${at('album')}/share?${pathname}`;
    // The key of the switch: shop.localhost with /out becomes "shop/out".
    const page = hostname.replace('.localhost', '') + pathname;
    // Visits without the cookie aren't noted. An empty list therefore means that no login came
    // along, not that nobody opened the album.
    if (page.startsWith('album/share') && has('album=sam')) shared.push(search);
    if (page.startsWith('eve/')) seenByEve.push(pathname);
    switch (page) {
      // The worker is ready before the cookie is set, so whoever waits for the cookie has the
      // worker as well. SameSite=None lets the cookie go along from other sites, so the browser's
      // own rule for cookies wouldn't keep it back.
      case 'album/in':
        return send(`<script type=module>
          if (await navigator.serviceWorker.register('/worker')) await navigator.serviceWorker.ready;
          document.cookie = 'album=sam; path=/; SameSite=None; Secure'</script>`);
      case 'album/worker':
        response.setHeader('content-type', 'text/javascript');
        // Fetches each request anew from within the album, so that requests made by a worker are
        // tested too.
        return response.end("addEventListener('fetch', (event) => event.respondWith(fetch(event.request)))");
      case 'album/share':
        return send('An album');

      case 'shop/':
        return has('shop=sam')
          ? send(`Hello Sam <a href=/out>Out</a> <a href=/out target=_blank rel=noopener>Out anew</a>
              <button onclick="window.open('${album}window')">Window</button>
              <button onclick="window.open('${at('id')}/')">Sign in anew</button>
              <form method=post action="${album}form"><button>Form</button></form>
              <form method=post action="${at('bank')}/card"><input name=sum value=9><button>Buy</button></form>
              ${WAYS.map((way) => `<a href="${at('eve')}/${way}">Eve's ${way}</a>`).join(' ')}`)
          : leadTo(`${at('id')}/`);
      case 'shop/out':
        return leadTo(album);
      case 'shop/script':
        return send(`<script>location = '${album}'</script>`);
      case 'shop/in':
        // Two cookies that differ in strictness: a Strict one stays behind when another site leads
        // here, which shop/paid uses to tell where a visit came from.
        response.setHeader('set-cookie', ['shop=sam; path=/', 'pays=sam; path=/; SameSite=Strict']);
        return leadTo('/');
      case 'shop/forget':
        response.setHeader('set-cookie', 'shop=; path=/; max-age=0');
        return leadTo('/');
      // The first visit signs in by script, later ones are sent straight back to the shop. Either
      // way the shop sets its cookies anew.
      case 'id/':
        if (has('id=sam')) return leadTo(`${at('shop')}/in`);
        return send(`<script>document.cookie = 'id=sam'; location = '${at('shop')}/in'</script>`);
      case 'shop/paid':
        // Thanks Sam only if the login came along and the Strict cookie didn't: the way back from
        // the bank must still count as coming from another site.
        return send(has('shop=sam') && !has('pays=sam') ? `Thank you, Sam: ${search}` : 'Who are you?');
      // The form's body becomes the query: value 9 is posted as "sum=9", and the shop is asked for
      // /paid?sum=9.
      case 'bank/card':
        return send(`<script>location = '${at('shop')}/paid?${await text(request)}'</script>`);

      case 'eve/redirect':
        return leadTo(album);
      case 'eve/script':
        return send(`<script>location = '${album}'</script>`);
      case 'eve/refresh':
        return send(`<meta http-equiv=refresh content="0;url=${album}">`);
      case 'eve/post':
        return send(`<form method=post action="${album}"></form><script>document.forms[0].submit()</script>`);
      case 'eve/frame':
        return send(`<iframe src="${album}"></iframe><img src="${album}">`);
      default:
        return response.writeHead(404).end();
    }
  });
  const at = (site: string, path = '/') => `http://${site}.localhost:${server.port}${path}`;
  return { ...server, at, shared, seenByEve };
}

/**
 * Each is a path at Eve's, the end of a link's name in the shop, and a label for failures.
 */
const WAYS = ['redirect', 'script', 'refresh', 'post', 'frame'];

describe.skipIf(!chromiumPath)("a vorl's logins", { timeout: 240_000 }, () => {
  test('serve only the sites that its owner spoke of, wherever a page leads', async () => {
    await using site = await web();
    const { addTask, brain, callsOf, context, pool, runtime, store, turnOf, vorl } = await browsingKelvo();
    for (const name of ['shop', 'album']) {
      const { id } = await runtime.websiteAccounts.open(
        vorl.id,
        site.at(name, name === 'shop' ? '/' : '/in'),
        true,
      );
      // Works because both sites name their login cookie after themselves. Finishing before it is
      // there would keep no login.
      const isIn = () => pool.windowOf(vorl.id)?.cookies.some((cookie) => cookie.name === name);
      await vi.waitUntil(isIn, { timeout: 60_000 });
      await runtime.websiteAccounts.done(vorl.id, id);
    }

    // This request names neither site, so the album has to open for it without the login.
    const news = addTask({ id: 'task_news', ownerRequest: 'What is new?' });
    const reading = callsOf(news);
    for (const way of WAYS)
      expect(await reading('browser_open', { url: site.at('eve', `/${way}`) }), way).toContain('An album');

    const shop = addTask({ id: 'task_shop', ownerRequest: 'Put a kite into my basket at Shop' });
    const shopping = callsOf(shop);
    const open = () => shopping('browser_open', { url: site.at('shop') });
    for (const target of ['Out', 'Out anew', 'Window', 'Form', ...WAYS.map((way) => `Eve's ${way}`)]) {
      // Each click leads away from the shop, so every round begins at its front page again.
      expect(await open(), target).toContain('Hello Sam');
      expect(await shopping('browser_click', { target }), target).toContain('An album');
    }
    for (const path of ['/out', '/script'])
      expect(await shopping('browser_open', { url: site.at('shop', path) }), path).toContain('An album');
    expect(site.shared).toEqual([]);

    // A bank leads back to the shop, and who signed the owner in does so again.
    await open();
    expect(await shopping('browser_click', { target: 'Buy' })).toContain('Who are you?');
    // The first call leaves a pending approval, which is then granted; the caller has to repeat
    // the same call for it to take effect.
    const allow = async (task: Task, name: string, input: JsonObject) => {
      await runToolCalls(context, turnOf(task), [{ id: name, name, input }]);
      const [card] = store.listApprovals(vorl.id, 'pending');
      runtime.approvals.setStatus(card as Approval, 'approved', null);
    };
    await open();
    await allow(shop, 'browser_click', { target: 'Buy' });
    expect(await shopping('browser_click', { target: 'Buy' })).toContain('Thank you, Sam: ?sum=9');
    // Whoever it leads to later may not.
    await open();
    brain.push({
      text: JSON.stringify({ risk: 'low', authorization: 'high', verdict: 'proceed', reason: '' }),
    });
    await runToolCalls(context, turnOf(shop), [
      { id: 'out', name: 'browser_click', input: { target: 'Out' } },
    ]);
    // Waits for no more than the first answer, as the bank's script leaves that page at once.
    const lead = (page: Page) => page.goto(site.at('bank', '/card'), { waitUntil: 'commit' });
    await pool.withPage(vorl.id, shop.id, lead);
    expect(await shopping('browser_read')).toContain('Who are you?');

    // What an order comes to may have changed by what another project did there.
    await open();
    const lamp = callsOf(addTask({ id: 'task_lamp', ownerRequest: 'Put a lamp into my basket at Shop' }));
    await lamp('browser_open', { url: site.at('shop') });
    const buy = { id: 'again', name: 'browser_click', input: { target: 'Buy' } };
    const answer = async () => (await runToolCalls(context, turnOf(shop), [buy]))[0]?.call;
    // The other task has opened the shop meanwhile, so the click is answered with what the page
    // says now, and no approval is asked for yet.
    expect((await answer())?.result?.content).toMatch(/^What this page says/);
    await open();
    // An hour passes on the clock alone, and the page has to be shown once more. With the clock
    // back and nothing changed, the third try asks for approval.
    const hourLater = performance.now() + 3_600_000;
    const clock = vi.spyOn(performance, 'now').mockReturnValue(hourLater);
    expect((await answer())?.result?.content).toMatch(/^What this page says/);
    clock.mockRestore();
    expect((await answer())?.approvalId).toMatch(/^apr_/);
    // Dropping the shop's cookie sends the browser through the sign-in site and back, which works
    // without a new approval.
    expect(await shopping('browser_open', { url: site.at('shop', '/forget') })).toContain('Hello Sam');
    expect(await shopping('browser_click', { target: 'Sign in anew' })).toContain('Hello Sam');

    // Eve would learn a letter by which of her links are followed.
    const bank = addTask({ id: 'task_bank', ownerRequest: 'Read what my bank wrote, and look at Shop' });
    learnsPrivate(store, bank);
    // Emptied in place, because the server goes on adding to this very array.
    site.seenByEve.length = 0;
    const answers: string[] = [];
    for (const way of WAYS) {
      await callsOf(bank)('browser_open', { url: site.at('shop') });
      answers.push(await callsOf(bank)('browser_click', { target: `Eve's ${way}` }));
    }
    expect(site.seenByEve).toEqual([]);
    expect(answers.at(-1)).toMatch(/^Not done/);

    const share = { url: site.at('album', '/share?ana'), signed_in: true };
    await allow(news, 'browser_open', share);
    await reading('browser_open', share);
    // Exactly one visit with the login, the approved one: the call that asked for approval hadn't
    // reached the album with it.
    expect(site.shared).toEqual(['?ana']);
  });
});
