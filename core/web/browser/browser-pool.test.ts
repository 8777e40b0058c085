import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { mkdtempDisposable, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { describe, expect, onTestFinished, test, vi } from 'vitest';
import { noteOwnPort } from '#platform/network';
import { browsingKelvo } from '../../../tests/fixtures/browsing-kelvo.ts';
import { chromiumPath } from '../../../tests/page/chromium.ts';
import { membersSite } from '../../../tests/stand-ins/members-site.ts';
import { html, webSite } from '../../../tests/stand-ins/web-site.ts';
import { silentLogger } from '../../foundation/logger.ts';
import { knowsOwner } from '../../tools/chosen-sites.ts';

const PATIENT = { timeout: 60_000 };

describe.skipIf(!chromiumPath)("a vorl's browser", { timeout: 120_000 }, () => {
  test('is taken to a private network by no page, redirect or script', async () => {
    await using inside = await webSite({ '/': html('The router') });
    const udp = createSocket('udp4').bind(0, '127.0.0.1');
    onTestFinished(() => void udp.close());
    await once(udp, 'listening');
    udp.on('message', () => inside.asked.push('a datagram'));
    const { pool, vorl, call } = await browsingKelvo({ allowPrivateNetwork: false });

    expect(await call('browser_open', { url: inside.url })).toMatch(/on your own network/);
    await pool.script(vorl.id, async (page) => {
      await page.route('http://shop.example/', (route) =>
        route.fulfill({ contentType: 'text/html', body: 'Shop' }),
      );
      await page.route('http://shop.example/away', (route) =>
        route.fulfill({ status: 302, headers: { location: inside.url } }),
      );
      await page.goto('http://shop.example/');
      await page.evaluate(`(async (inside) => {
        const peer = new RTCPeerConnection({ iceServers: [{ urls: 'stun:127.0.0.1:${udp.address().port}' }] });
        peer.createDataChannel('out');
        await peer.setLocalDescription();
        await Promise.allSettled([
          fetch(inside, { mode: 'no-cors' }),
          fetch(inside.replace('127.0.0.1', 'localhost'), { mode: 'no-cors' }),
          new Promise((end) => { new WebSocket(inside.replace('http', 'ws')).onclose = end; }),
          new Promise((end) => { peer.onicecandidate = ({ candidate }) => candidate || end(); setTimeout(end, 3000); }),
        ]);
      })('${inside.url}')`);
      expect((await page.goto('http://shop.example/away'))?.status()).toBe(403);
      expect((await page.request.get(inside.url).catch(() => null))?.ok()).not.toBe(true);
    });
    expect(inside.asked).toEqual([]);
  });

  test('reads days and times as its owner would', async () => {
    const { pool, vorl } = await browsingKelvo({
      home: () => ({ locale: 'pt-PT', timezoneId: 'Europe/Lisbon' }),
    });
    const when = "new Date('2027-05-04T19:00:00Z').toLocaleString()";
    for (const reach of [undefined, null])
      expect(await pool.withPage(vorl.id, 'any', (page) => page.evaluate(when), reach)).toBe(
        '04/05/2027, 20:00:00',
      );
  });

  test('reaches neither a file nor Kelvo itself, even where private networks are allowed', async () => {
    await using kelvo = await webSite({ '/': html('Kelvo') });
    noteOwnPort(Number(new URL(kelvo.url).port));
    await using site = await webSite({
      '/': html(
        `<a href="file:///etc/passwd">File</a><iframe src="file:///etc/passwd"></iframe><img src="${kelvo.url}">`,
      ),
      '/to-file': (response) => response.writeHead(302, { location: 'file:///etc/passwd' }).end(),
      '/to-kelvo': (response) => response.writeHead(302, { location: kelvo.url }).end(),
    });
    const { call } = await browsingKelvo();
    const answers = [
      await call('browser_open', { url: site.url }),
      await call('browser_click', { target: 'File' }),
      await call('browser_open', { url: `${site.url}/to-file` }),
      await call('browser_open', { url: 'file:///etc/passwd' }),
    ];
    expect(answers.join()).not.toContain('root:');
    expect(await call('browser_open', { url: `${site.url}/to-kelvo` })).toMatch(
      /^That page couldn't be loaded/,
    );
    expect(kelvo.asked).toEqual([]);
  });

  test('starts when needed, rests when idle with its sign-ins kept, and goes with its vorl', async () => {
    await using site = await membersSite({
      '/in': (response) => response.writeHead(200, { 'set-cookie': 'member=sam' }).end('In'),
    });
    const { call, pool, vorl, runtime, isRunning } = await browsingKelvo({ idleMs: 50 });
    await runtime.websiteAccounts.view(vorl.id);
    expect(isRunning()).toBe(false);

    await pool.script(vorl.id, (page) => page.goto(`${site.url}/in`));
    await vi.waitUntil(() => !isRunning(), PATIENT);
    const fetched = await pool.script(vorl.id, async ({ request }) =>
      (await request.get(`${site.url}/orders`)).text(),
    );
    expect(fetched).toContain('a red kite');

    // A project that knows no login there has what the site gave to it alone.
    expect(await call('browser_open', { url: `${site.url}/orders` })).toContain('Members only');
    await call('browser_open', { url: `${site.url}/in` });
    await vi.waitUntil(() => !isRunning(), PATIENT);
    expect(await call('browser_open', { url: `${site.url}/orders` })).toContain('a red kite');

    const { id } = await runtime.websiteAccounts.open(vorl.id, site.url, true);
    const news = vi.fn();
    runtime.websiteAccounts.live(vorl.id, id).subscribe(news);
    await runtime.removal.remove(vorl.id);
    expect(news).toHaveBeenLastCalledWith({ type: 'end', reason: 'stopped' });
    expect(isRunning()).toBe(false);
  });

  test("is the owner's alone while they sign in; signing out takes that site's things and no other's", async () => {
    const greeting = html(`<script>document.write('Seen ' + localStorage.seen + ' ' + document.cookie);
      if (location.search) { localStorage.seen = 'before'; document.cookie = 'a=1; max-age=3600'; fetch('/stored') }</script>`);
    await using site = await webSite({ '/': greeting });
    const other = site.url.replace('127.0.0.1', 'localhost');
    const { pool, vorl, runtime, store, call, clock } = await browsingKelvo();
    const { websiteAccounts } = runtime;
    clock.set(Date.now());
    const visit = async (url: string) => {
      site.asked.length = 0;
      const window = await websiteAccounts.open(vorl.id, `${url}/?in`, true);
      await vi.waitUntil(() => site.asked.includes('/stored'), PATIENT);
      return window;
    };
    const textAt = (url: string) =>
      pool.script(vorl.id, (page) => page.goto(url).then(() => page.innerText('body')));

    await visit(other);
    await expect(textAt(other)).rejects.toMatchObject({ kind: 'in-use' });
    expect(await call('browser_open', { url: other })).toMatch(/^They are signing in/);
    await expect(websiteAccounts.open(vorl.id, other, true)).rejects.toThrow(
      'A sign-in window is already open.',
    );
    await expect(websiteAccounts.signOutAll(vorl.id)).rejects.toThrow('Finish there first');
    // Nobody touched it, so its cookie is no sign-in.
    await pool.windowOf(vorl.id)?.end('closed');
    expect(websiteAccounts.noted(vorl.id)).toEqual([]);
    // Who only looked around may be signed in, but the site isn't trusted for it.
    const { id } = await visit(other);
    await websiteAccounts.input(vorl.id, id, [{ type: 'wheel', x: 50, y: 50, dx: 0, dy: 100 }]);
    await pool.windowOf(vorl.id)?.end('closed');
    expect([websiteAccounts.noted(vorl.id), knowsOwner(store, { vorl }, 'localhost')]).toEqual([
      ['localhost'],
      false,
    ]);

    await websiteAccounts.done(vorl.id, (await visit(other)).id);
    const closing = websiteAccounts.done(vorl.id, (await visit(site.url)).id);
    expect(await textAt(site.url)).toBe('Seen before a=1');
    await closing;
    expect(await websiteAccounts.signOut(vorl.id, '127.0.0.1')).toMatchObject({ cookies: 1 });
    expect([await textAt(site.url), await textAt(other)]).toEqual(['Seen undefined', 'Seen before a=1']);

    expect(await websiteAccounts.signedInTo(vorl.id, 'localhost')).toBe(true);
    expect(knowsOwner(store, { vorl }, 'localhost')).toBe(true);
    clock.advance(2 * 3_600_000);
    expect((await websiteAccounts.view(vorl.id)).sites).toMatchObject([
      { site: 'localhost', signedIn: false },
    ]);
    await websiteAccounts.signOutAll(vorl.id);
    expect([await textAt(other), websiteAccounts.noted(vorl.id)]).toEqual(['Seen undefined', []]);
  });
});

test('where a browser can’t make its sandbox, the vorl and the log hear of it and of the way out', async () => {
  await using folder = await mkdtempDisposable(join(tmpdir(), 'kelvo-sandbox-'));
  const executablePath = join(folder.path, 'chromium');
  await writeFile(executablePath, '#!/bin/sh\necho "No usable sandbox!" >&2; exit 1', { mode: 0o755 });
  const warn = vi.fn();
  const { call } = await browsingKelvo({ executablePath, log: { ...silentLogger, warn } });
  const wayOut = expect.stringContaining('KELVO_BROWSER_SANDBOX=off');
  expect(await call('browser_open', { url: 'http://127.0.0.1:9/' })).toEqual(wayOut);
  expect(warn).toHaveBeenCalledWith(expect.anything(), { error: wayOut });
});
