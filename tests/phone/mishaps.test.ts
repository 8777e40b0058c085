/*
 * Harms what the phone has saved, in one way after another, and checks which messages are still
 * there when the app opens again. The app can get its state from a database in the browser's
 * storage or from copies on the phone, and the tests spoil one or both to see which it falls back
 * on. In each test openChat supplies say, which leaves an answer in the newest copy, and
 * meanwhile, which does the harm after the engine has let go of its lock. The answers on the page
 * then tell which state was loaded.
 */
import type { Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import { ENGINE_LOCK } from '../../phone/messages.ts';
import { chromiumPath } from '../page/chromium.ts';
import { barriers } from '../page/kelvo-page.ts';
import { askEngine, brainRests, glanceAway, goTo, phoneApp, press, shows, write } from './phone-app.ts';

const FROM_A_COPY = 'your vorls came back from a saved copy';

describe.skipIf(!chromiumPath)('what a phone has saved outlasts', () => {
  const app = phoneApp();

  async function openChat() {
    const { phone, page } = await app.withPip();

    /** Writes, and waits until the answer is in a copy. */
    async function say(text: string): Promise<void> {
      // The capitals set the answer apart from the owner's own words: "Saved before" is answered
      // with "You said SAVED BEFORE".
      const answer = `You said ${text.toUpperCase()}`;
      phone.answers.push(answer);
      await write(page, text);
      await shows(page, answer);
      await brainRests(page);
      await glanceAway(page);
      await expect.poll(() => phone.inNewestCopy([answer])).toEqual([answer]);
    }
    /** Closes the app, does something to the phone, and opens it again. */
    async function meanwhile(mishap: () => unknown): Promise<void> {
      const place = page.url();
      // Leaves the app for a page of the same origin, from which its locks and its storage can
      // still be reached.
      await goTo(page, '.sources');
      // On a busy machine, an engine can take longer to end than the next one waits for it.
      await page.evaluate((lock) => navigator.locks.request(lock, () => undefined), ENGINE_LOCK);
      await mishap();
      await page.goto(place);
    }
    return { phone, page, say, meanwhile };
  }

  test('an engine that is ended in the middle of a write, and a second window', async () => {
    const { phone, page, say, meanwhile } = await openChat();
    await say('Saved before');
    // Makes the engine hang halfway through saving: the first half of the bytes is written, and
    // then the worker loops without end. The change is made in this worker alone, so the engine of
    // the next start writes normally.
    await page.workers()[0]?.evaluate(`{
      const { write } = FileSystemSyncAccessHandle.prototype;
      FileSystemSyncAccessHandle.prototype.write = function (bytes, where) {
        if (!new TextDecoder().decode(bytes.slice()).includes('Cut off')) return write.call(this, bytes, where);
        write.call(this, bytes.slice(0, bytes.length / 2), where);
        console.log('half written');
        for (;;);
      };
    }`);
    // Set up before the message is written, because the line may be logged before write returns.
    const stuck = page.waitForEvent('console', (line) => line.text() === 'half written');
    await write(page, 'Cut off');
    await stuck;
    // Leaving the page is what ends the looping worker and frees its lock; it can't end by itself.
    await meanwhile(() => {
      // So that only the file can have it.
      for (const name of phone.namesIn('copies')) phone.files.delete(`copies/${name}`);
    });
    await shows(page, 'You said SAVED BEFORE');
    expect(await page.locator('.phone-notice').count()).toBe(0);

    // Both windows share one phone and one storage, so the second has to wait until the first is
    // closed.
    const second = await app.openAt(page.url(), phone);
    await say('In the first window');
    await shows(second, 'Vorls is already open in another window.');
    expect(await barriers(second)).toEqual([]);
    await page.close();
    await press(second, 'Try again');
    // Written after the second window had opened, so it must have been read when trying again and
    // not before.
    await shows(second, 'You said IN THE FIRST WINDOW');
    expect(await second.locator('.phone-notice').count()).toBe(0);
  });

  test('a damaged database, and then a damaged newest copy as well', async () => {
    const { phone, page, say, meanwhile } = await openChat();
    // A start moves the log into the file, so this puts what has been saved so far where the
    // damage will strike.
    await page.reload();
    await say('Before the damage');
    // Finds the database by the name in the first ten bytes of its file, and then overwrites six
    // blocks of 4,096 bytes after the first four, which is bytes 16,384 to 40,959.
    await meanwhile(() => damageDatabase(page));
    await shows(page, FROM_A_COPY);
    await shows(page, 'You said BEFORE THE DAMAGE');
    expect(await barriers(page)).toEqual([]);
    await press(page, 'OK');

    // It runs in memory now; the next start puts all that into a new file.
    await say('While in memory');
    await page.reload();
    await shows(page, 'You said WHILE IN MEMORY');
    expect(await page.locator('.phone-notice').count()).toBe(0);
    // The mark says that copies hold more than the file. It has to be gone once the file has
    // caught up, or a later start would still put the copies first.
    expect(await page.evaluate(() => localStorage.getItem('kelvo.copiesAhead'))).toBeNull();

    await say('The last words');
    // With the file damaged and the newest copy cut to 40,000 characters, the copy before it is
    // the best that is left. "The last words" are lost, and "While in memory" is the latest answer
    // to come back.
    await meanwhile(async () => {
      await damageDatabase(page);
      const newest = phone.newestCopy;
      phone.put(newest, { text: phone.files.get(newest)?.text?.slice(0, 40_000) });
    });
    await shows(page, FROM_A_COPY);
    await shows(page, 'You said WHILE IN MEMORY');
  });

  test('copies that are ahead of the file and cannot be read, and the owner is told', async () => {
    const { phone, page, say, meanwhile } = await openChat();
    await say('In the file');
    await say('In one copy only');
    // Takes a function, so the paths are looked up when the mishap happens and the engine can add
    // no more copies. Setting the mark makes the next start turn to the copies, and a file put
    // without text can't be read.
    const spoil = (paths: () => string[]) => async () => {
      await page.evaluate(() => localStorage.setItem('kelvo.copiesAhead', '1'));
      for (const path of paths()) phone.put(path, {});
    };
    // One unreadable copy costs only a step back to an older one. When all of them are spoiled,
    // the file is what remains, and the notice changes accordingly.
    await meanwhile(spoil(() => [phone.newestCopy]));
    await shows(page, FROM_A_COPY);
    await meanwhile(spoil(() => phone.namesIn('copies').map((name) => `copies/${name}`)));
    await shows(page, 'it goes on from an earlier state');
    await shows(page, 'You said IN THE FILE');
  });

  test('a phone without room, which takes nothing that it can’t keep', async () => {
    const { phone, page, say, meanwhile } = await openChat();
    await say('While there was room');
    const browser = await page.context().newCDPSession(page);
    const { origin } = new URL(page.url());
    const { usage } = await browser.send('Storage.getUsageAndQuota', { origin });
    // The limit is set to what is already in use, which leaves no room to grow.
    await browser.send('Storage.overrideQuotaForOrigin', { origin, quotaSize: usage });
    const refusal = page.getByRole('status').filter({ hasText: 'the disk is full' });
    // Each message has about 9,000 characters, 900 times ten. The poll sends one after another
    // until a refusal shows, as the first may still fit.
    const writeMuch = async () => {
      await write(page, `A long story. ${'And then? '.repeat(900)}`);
      await brainRests(page);
      return refusal.count();
    };
    // A failed request is turned into a string and tried again; only undefined, the result of a
    // change that was accepted, ends the wait.
    const savesAgain = () =>
      expect
        .poll(() => askEngine(page, 'PATCH', '/api/settings/vorls', { talk: true }).catch(String), {
          timeout: 20_000,
        })
        .toBeUndefined();
    await expect.poll(writeMuch, { timeout: 30_000 }).toBeGreaterThan(0);
    // Without a size, this lifts the limit again.
    await browser.send('Storage.overrideQuotaForOrigin', { origin });
    await savesAgain();
    await say('With room again');

    // Each start moves the log into the file.
    await page.reload();
    await shows(page, 'You said WITH ROOM AGAIN');
    // Now the other place runs out of room: with the database damaged the app runs in memory and
    // depends on its copies, and a full phone takes none.
    await meanwhile(async () => {
      await damageDatabase(page);
      phone.isFull = true;
    });
    await shows(page, FROM_A_COPY);
    await write(page, 'Into thin air');
    await refusal.waitFor();
    phone.isFull = false;
    await savesAgain();
    await say('Kept after all');
    await page.reload();
    await shows(page, 'You said KEPT AFTER ALL');
  }, 120_000);

  test('storage that was cleared while the copies could not be read', async () => {
    const { phone, page, say, meanwhile } = await openChat();
    await say('Long ago');
    // Gives the phone's own file objects and not duplicates, so setting text on them changes what
    // the app will read.
    const copies = () => phone.namesIn('copies').flatMap((name) => phone.files.get(`copies/${name}`) ?? []);
    let texts: (string | undefined)[] = [];
    await meanwhile(async () => {
      // With the database folder removed, the copies are all there is, and they are still listed
      // but have no text.
      await inStorage(page, `await root.removeEntry('.kelvo-vorls', { recursive: true })`);
      texts = copies().map(({ text }) => text);
      for (const copy of copies()) copy.text = undefined;
    });
    await shows(page, "Vorls couldn't read the saved copies of your vorls.");

    await meanwhile(() => {
      // Texts go back by position, so this relies on the app having added no copy while it
      // couldn't read the old ones.
      for (const copy of copies()) copy.text = texts.shift();
    });
    await shows(page, 'You said LONG AGO');
  });
});

/** Tries until the engine that was ended has let go of the files. */
const inStorage = (page: Page, work: string) =>
  expect
    .poll(() =>
      page.evaluate(`navigator.storage.getDirectory().then(async (root) => { ${work} })`).catch(String),
    )
    .toBeUndefined();

/** Leaves the first pages as they are, so that the database still opens. */
const damageDatabase = (page: Page) =>
  inStorage(
    page,
    `const pool = await (await root.getDirectoryHandle('.kelvo-vorls')).getDirectoryHandle('.opaque');
    for await (const handle of pool.values()) {
      const file = await handle.getFile();
      if (await file.slice(0, 10).text() !== '/vorls.db\\0') continue;
      const writer = await handle.createWritable({ keepExistingData: true });
      await writer.write({ type: 'write', position: 4096 * 4, data: new Uint8Array(4096 * 6).fill(7) });
      await writer.close();
    }`,
  );
