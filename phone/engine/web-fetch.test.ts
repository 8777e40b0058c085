/*
 * Checks where reading the web through `fetchThroughPhone` may lead, and what comes back. The
 * first test sends real requests through a `PhoneHost` while every name leads to this machine, and
 * looks at what the servers were asked. The second scripts the phone's answers instead, for a
 * status and an address that are awkward to pass on.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { createServer } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { fetchThrough } from '../../core/foundation/platform/computer/fetch-through.ts';
import { installed } from '../../tests/fixtures/installed.ts';
import { closeNow, listenOnFreePort } from '../../tests/fixtures/local-server.ts';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { html, webSite } from '../../tests/stand-ins/web-site.ts';
import { BrainJournal } from '../brain/journal.ts';
import { previewBridge } from '../bridge/preview.ts';
import { marksInMemory } from '../host/marks.fixture.ts';
import { PhoneHost } from '../host/phone-host.ts';
import type { PhoneAsk, PhoneAsks, WebAnswer } from '../messages.ts';
import type { AskPhone } from './asks.ts';
import { fetchThroughPhone } from './web-fetch.ts';

const openssl = installed(['openssl'], 'where a phone may be led');

test.skipIf(!openssl)('no name and no page leads a phone’s vorl to a device at home', async () => {
  // Stands for the device at home: the test holds only if no request reaches it.
  await using router = await webSite({ '/': html('<p>The router’s settings') });
  const toRouter = `http://stranger.example.com:${router.port}/`;
  const certificate = certificateFor('shop.example.com');
  const asked: string[] = [];
  const shop = createServer(certificate, ({ url = '', headers }, response) => {
    asked.push(`${headers.host}${url}`);
    // Node sends this string as UTF-8 although the header names another charset, and the page must
    // still read "Café".
    if (url === '/away') response.writeHead(302, { location: toRouter }).end();
    else response.writeHead(200, { 'content-type': 'text/html; charset=iso-8859-1' }).end('<p>Café');
  });
  const port = await listenOnFreePort(shop);
  onTestFinished(() => closeNow(shop));
  const { web } = aPhoneWhereNamesLeadHere(certificate.cert);

  // The shop speaks only TLS, so getting its page from an http address shows that the request went
  // out over https.
  const { html: page } = await web.fetchHtml(`http://shop.example.com:${port}/`);
  expect(page).toBe('<p>Café');
  // Three ways to go astray: the router under a strange name, a redirect to it from a good site,
  // and a name that the shop's certificate doesn't cover.
  for (const address of [
    toRouter,
    `https://shop.example.com:${port}/away`,
    `https://stranger.example.com:${port}/`,
  ])
    await expect(web.fetchUrl(address), address).rejects.toThrow();
  // The shop did answer `/away`, so it was the step after the redirect that failed. The strange
  // name never got as far as a request.
  expect(asked).toEqual([`shop.example.com:${port}/`, `shop.example.com:${port}/away`]);
  // An error alone would not prove enough, as it could also come after the router had been
  // reached.
  expect(router.asked).toEqual([]);
});

test('a phone reads also what a site refuses with a number of its own, and goes on to an address in any letters', async () => {
  // Handed out in this order. A standard `Response` can't be built with a status above 599, so 999
  // needs care on its way through.
  const answers: Partial<WebAnswer>[] = [
    { status: 302, location: '/東京' },
    { status: 999, text: 'Go away' },
  ];
  const asked: string[] = [];
  const askPhone = (async (_, { url }: PhoneAsks['net.fetch']['args']) => {
    asked.push(url);
    return { status: 200, contentType: 'text/plain', location: '', text: '', ...answers.shift() };
  }) as AskPhone;
  const { web } = testRuntime({ deviceFetch: fetchThroughPhone(askPhone) }).runtime;
  expect(await web.fetchUrl('https://shop.example/')).toMatchObject({ text: 'Go away' });
  // The relative address is resolved against the first one, and its letters become percent-encoded
  // UTF-8: 東 turns into %E6%9D%B1.
  expect(asked).toEqual(['https://shop.example/', 'https://shop.example/%E6%9D%B1%E4%BA%AC']);
});

/** Its requests are real ones, and it trusts who signed this certificate. */
function aPhoneWhereNamesLeadHere(ca: Buffer) {
  // Answers any name with this machine, as a list of addresses.
  const lookup = (_name: string, _options: object, done: (error: null, found: object[]) => void) =>
    done(null, [{ address: '127.0.0.1', family: 4 }]);
  vi.stubGlobal('fetch', fetchThrough({ connect: { ca, lookup: lookup as never } }));
  onTestFinished(() => void vi.unstubAllGlobals());
  const marks = marksInMemory();
  const journal = new BrainJournal(marks, '1', true);
  const host = new PhoneHost({ bridge: previewBridge(), memoryGB: 4, marks, journal });
  // Calls the host directly, with no worker between; time limits and delta callbacks are dropped.
  const askPhone = ((what, args) => host.handle({ what, args } as PhoneAsk, () => {})) as AskPhone;
  return testRuntime({ deviceFetch: fetchThroughPhone(askPhone) }).runtime;
}

function certificateFor(name: string): { key: Buffer; cert: Buffer } {
  const folder = mkdtempSync(join(tmpdir(), 'certificate-'));
  const [key, cert] = [join(folder, 'key.pem'), join(folder, 'cert.pem')];
  // Self-signed, so the certificate can serve as its own authority in `ca`. `-nodes` leaves the
  // key without a passphrase, so the server can read it.
  const request = `req -x509 -newkey rsa:2048 -nodes -subj /CN=${name} -addext subjectAltName=DNS:${name}`;
  // The paths are added after the split, since a temporary folder's path may contain spaces.
  execFileSync('openssl', [...request.split(' '), '-keyout', key, '-out', cert], { stdio: 'pipe' });
  // Read into memory before the folder goes.
  const pair = { key: readFileSync(key), cert: readFileSync(cert) };
  rmSync(folder, { recursive: true });
  return pair;
}
