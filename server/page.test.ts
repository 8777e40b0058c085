/*
 * Asks an app that has nothing but `servePage` for addresses, without opening a port. The built
 * page is a small folder made here once and shared by the tests, which change nothing in it.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Hono } from 'hono';
import { expect, test } from 'vitest';
import { servePage } from './page.ts';

const parent = mkdtempSync(join(tmpdir(), 'kelvo-page-'));
// Kelvo may lie in a folder of any name.
const folder = join(parent, 'assets', 'page');
// The parent is called `assets` too, so a rule that looked for that name anywhere in the path
// would let `index.html` be cached for a year.
mkdirSync(join(folder, 'assets'), { recursive: true });
writeFileSync(join(folder, 'index.html'), 'the page');
writeFileSync(join(folder, 'assets', 'a1b2.js'), 'let x;'.repeat(1000));
// Lies one level above the served folder, just where `/..%2fsecret.txt` points.
writeFileSync(join(folder, '..', 'secret.txt'), 'secret');

const app = new Hono();
servePage(app, folder);

const PAGE = ['text/html; charset=utf-8', 'no-cache'];
const ASSET = ['text/javascript; charset=utf-8', 'public, max-age=31536000, immutable'];

// `/chats` has no file ending and gets the page, while `/assets/old.js` has one and must be
// missing.
test.each([
  ['/', PAGE],
  ['/chats', PAGE],
  ['/assets/a1b2.js', ASSET],
  ['/assets/old.js', 404],
  ['/api/unknown', 404],
  ['/hooks', 404],
  ['/..%2fsecret.txt', 404],
  ['/assets/..%5c..%5c..%5csecret.txt', 404],
])('%s answers %j', async (path, expected) => {
  const { ok, status, headers } = await app.request(path);
  expect(ok ? [headers.get('content-type'), headers.get('cache-control')] : status).toEqual(expected);
});

test.each([
  ['none', null],
  ['same-origin', null],
  ['cross-site', 'elsewhere'],
])('a page that is opened from %s is told so: %s', async (site, expected) => {
  const { headers } = await app.request('/', { headers: { 'sec-fetch-site': site } });
  expect(headers.get('server-timing')).toBe(expected);
});

test('scripts travel compressed', async () => {
  const answer = await app.request('/assets/a1b2.js', { headers: { 'accept-encoding': 'gzip' } });
  // Uncompressed, the script has 6 × 1000 = 6000 bytes.
  expect((await answer.bytes()).length).toBeLessThan(1000);
});
