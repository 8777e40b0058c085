// An owner's other devices, as the page shows them.

import jsqr from 'jsqr';
import type { Locator } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { fetchHttp } from '../../core/devices/http-text.ts';
import { encodePairingCode, parsePairingCode } from '../../core/devices/sync/pairing-code.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { aPhone, codeForHere } from '../fixtures/devices.ts';
import { startServer } from '../server.ts';
import { StandInAccounts } from '../stand-ins/accounts.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, DESKTOP, type KelvoPage, startKelvoPage } from './kelvo-page.ts';

const PASSWORD = 'rain on the roof';

// Both tests share one server, its accounts and one vorl, and the second starts from whatever the
// first left there.
describe.skipIf(!chromiumPath)('devices', () => {
  let accounts: Awaited<ReturnType<StandInAccounts['listen']>>;
  let kelvo: KelvoPage;
  let vorlId: string;
  let settings: string;

  beforeAll(async () => {
    accounts = await new StandInAccounts().listen();
    kelvo = await startKelvoPage(accounts.env);
    const welcome = { ownerName: 'Sam', vorlName: 'Juniper' };
    const { vorl } = await kelvo.server.json<{ vorl: Vorl }>('POST', '/api/onboard', welcome);
    vorlId = vorl.id;
    settings = `#/m/${vorlId}/settings`;
  });

  afterAll(async () => {
    // The server goes first, as it was started with the accounts' environment and may still turn
    // to them.
    await kelvo[Symbol.asyncDispose]();
    await accounts[Symbol.asyncDispose]();
  });

  test('an account made on one computer brings the vorls to a new one, by its recovery key too', async () => {
    // The body is the file itself, so its name travels in a header. The message after it ties the
    // file to the chat, where the new computer will look for it.
    const upload = await fetch(`${kelvo.server.url}/api/vorls/${vorlId}/attachments`, {
      method: 'POST',
      headers: { 'x-file-name': 'prices.csv' },
      body: 'Thing;Price',
    });
    const { id } = await upload.json();
    await kelvo.server.json('POST', `/api/vorls/${vorlId}/messages`, { text: 'See here', attachments: [id] });

    const page = await kelvo.open(settings, DESKTOP);
    const section = page.getByRole('region', { name: 'Account', exact: true });
    await section.getByRole('button', { name: 'Create account' }).click();
    await section.getByLabel('Email').fill('sam@example.com');
    await section.getByLabel('Password', { exact: true }).fill(PASSWORD);
    await section.getByLabel('Password again').fill('rain on the rof');
    await page.keyboard.press('Enter');
    await section.getByText("The two passwords aren't the same.").waitFor();
    expect(await barriers(page)).toEqual([]);
    await section.getByLabel('Password again').fill(PASSWORD);
    await page.keyboard.press('Enter');

    const sheet = page.getByRole('alertdialog', { name: 'Your recovery key' });
    // Read now, since the second computer gets in with it further down.
    const recoveryKey = await sheet.getByRole('code').innerText();
    // Escape must leave this sheet open, as the next two steps work in it.
    await page.keyboard.press('Escape');
    await sheet.getByLabel("I've saved my recovery key").check();
    await sheet.getByRole('button', { name: 'Done' }).click();
    await section.getByText('(this one)').waitFor();
    expect(await barriers(page)).toEqual([]);

    // A second server on the same accounts stands for the new computer. `await using` closes it
    // when the test ends, also when it fails.
    await using laptop = await startServer({ ...kelvo.brain.env, ...accounts.env });
    await page.goto(laptop.url);
    await page.getByRole('button', { name: 'I already have an account' }).click();
    await page.getByLabel('Email').fill('sam@example.com');
    await page.getByLabel('Password').fill('a wrong guess');
    await page.keyboard.press('Enter');
    await page.getByText("That didn't match.").waitFor();
    await page.getByRole('button', { name: 'Forgot your password?' }).click();
    await page.getByRole('textbox', { name: 'Recovery key' }).fill(recoveryKey);
    await page.getByLabel('New password').fill('a brand new one');
    await page.keyboard.press('Enter');
    await page
      .getByRole('link', { name: /Juniper/ })
      .first()
      .click();
    await page.getByText('Not on this computer').waitFor();
    // The chat came with the account but the file didn't, so no link may offer it.
    expect(await page.getByRole('link', { name: 'Download prices.csv' }).count()).toBe(0);
    expect(await barriers(page)).toEqual([]);

    // The new password has signed out the first computer, which was used since.
    await kelvo.server.json('POST', '/api/account/sync').catch(() => undefined);
    // This exists on the first computer only, so the sign-in that follows finds work done here and
    // has to ask before it goes on. The pattern below takes one message or several.
    await kelvo.server.json('POST', `/api/vorls/${vorlId}/messages`, { text: 'Written meanwhile' });
    const back = await kelvo.open(`#/m/${vorlId}`, DESKTOP);
    await back.getByRole('link', { name: 'Signed out of your account' }).click();
    await back.getByLabel('Password').fill('a brand new one');
    await back.keyboard.press('Enter');
    await back.getByText(/done on this device: .*messages? added or changed/).waitFor();
    expect(await barriers(back)).toEqual([]);
    // The page loads anew with what came: a browser can't close a window that is just doing so.
    const reloaded = back.waitForEvent('load');
    // The wait for `load` is set up before the click; after it, the load could already be over and
    // never be seen.
    await back.getByRole('button', { name: 'Take it over' }).click();
    await reloaded;
    await back.getByText('(this one)').waitFor();
  });

  test('a phone that reads the code on the screen is connected, and can be removed', async ({ skip }) => {
    // `refusal` holds the error as text if pairing is turned down. Only the one about a missing
    // network skips the test; another lets it go on.
    const refusal = await kelvo.server.json('POST', '/api/sync/pairing').then(() => '', String);
    skip(refusal.includes("isn't on a network"), 'This machine has no network for a phone to be on.');
    const page = await kelvo.open(settings);
    await page.getByRole('button', { name: 'Connect a phone' }).click();
    const shown = await readQr(page.getByRole('img', { name: 'Code to scan with Vorls on your phone' }));
    const { a: addresses, ...rest } = parsePairingCode(shown);
    // This machine's own address may be none of a home.
    const port = addresses[0]?.split(':').at(-1);
    // The port is what follows the last colon, since a host may have colons of its own:
    // `host:4100` gives `4100`. The rest of the code stays as it was read from the screen.
    const code = encodePairingCode({ ...rest, a: [`127.0.0.1:${port}`] });
    expect(await barriers(page)).toEqual([]);

    const phone = aPhone(fetchHttp);
    // Pairing also brings the vorls: the phone's store has Juniper without a sync being asked for.
    await phone.client.pair(codeForHere(code));
    expect(phone.store.listVorls()).toMatchObject([{ name: 'Juniper' }]);
    await page.getByText("Sam's phone is connected").waitFor();
    await page.getByRole('button', { name: "Remove Sam's phone" }).click();
    await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click();
    await page.getByText('Use Vorls on your phone').waitFor();
    // Removal has to hold on the other side too: the phone's next sync is refused, with a kind
    // that tells it why.
    await expect(phone.client.syncNow()).rejects.toMatchObject({ kind: 'removed' });
  });
});

/** As a camera would: from the pixels on the screen. */
async function readQr(drawing: Locator): Promise<string> {
  const shot = (await drawing.screenshot()).toString('base64');
  // The browser unpacks the PNG, so that no decoder is needed here. Picture and pixels cross
  // between test and page as strings.
  const { pixels, width, height } = await drawing.page().evaluate(async (png) => {
    const picture = await createImageBitmap(
      new Blob([Uint8Array.from(atob(png), (byte) => byte.charCodeAt(0))]),
    );
    const pen = new OffscreenCanvas(picture.width, picture.height).getContext(
      '2d',
    ) as OffscreenCanvasRenderingContext2D;
    pen.drawImage(picture, 0, 0);
    const { data, width, height } = pen.getImageData(0, 0, picture.width, picture.height);
    return { pixels: data.join(), width, height };
  }, shot);
  // Four numbers to a pixel, red, green, blue and alpha, as jsQR wants them: 100 by 100 pixels
  // make 40,000. A picture without a code gives an empty text.
  return jsqr.default(Uint8ClampedArray.from(pixels.split(','), Number), width, height)?.data ?? '';
}
