/*
 * Follows one connect card from the open question to the finished sign-in, through the runtime and
 * the browser pool's watcher. The steps build on each other: refused choices must leave the card
 * open, the accepted one gives it a site, and only a sign-in to that site closes it.
 */
import { expect, test } from 'vitest';
import { browsingKelvo } from '../../../tests/fixtures/browsing-kelvo.ts';
import { siteOf } from '../../foundation/text/sites.ts';

test('a card that asks which email takes the choice, and is connected by a sign-in to that site alone', async () => {
  // No browser starts here, so any program passes for one.
  const { runtime, pool, vorl, store } = await browsingKelvo({ executablePath: process.execPath });
  const { id } = runtime.writing.postMessage({
    vorlId: vorl.id,
    kind: 'connect',
    text: 'Which?',
    data: { service: 'email', via: 'window', choose: true, status: 'open' },
  });
  const choose = (choice: object, vorlId = vorl.id) => runtime.signIns.chooseWebmail(vorlId, id, choice);
  // Reports a visit as the browser would, so no real sign-in is needed.
  const signInAt = (origin: string) =>
    pool.watcher?.ownerVisited(vorl.id, {
      origins: [origin],
      storing: [origin],
      passed: [],
      cookies: [],
      signedInTo: siteOf(origin),
    });

  await expect(choose({})).rejects.toThrow('Say which email you use.');
  await expect(choose({ url: 'ftp://mail.example' })).rejects.toMatchObject({ status: 409 });
  await expect(choose({ provider: 'gmail' }, 'vorl_other')).rejects.toMatchObject({ status: 404 });
  expect((await choose({ provider: 'gmail' })).data).toMatchObject({ site: 'google.com', choose: false });

  // Another site's sign-in leaves the card open; accounts.google.com belongs to google.com, the
  // site chosen above.
  await signInAt('https://shop.example');
  expect(store.getMessage(id)?.data).toMatchObject({ status: 'open' });
  await signInAt('https://accounts.google.com');
  expect(store.getMessage(id)?.data).toMatchObject({ status: 'connected' });
  expect(runtime.signIns.webmail(vorl.id)).toMatchObject([{ id: 'gmail' }]);
  // Refused because the card is already connected, not because of the provider.
  await expect(choose({ provider: 'yahoo' })).rejects.toMatchObject({ status: 404 });
});
