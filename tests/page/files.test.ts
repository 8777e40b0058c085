import { mkdirSync, mkdtempDisposableSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { beforeAll, describe, expect, test } from 'vitest';
import { attachmentsOf } from '../../core/foundation/vocabulary/message-data.ts';
import type { JsonObject, Message } from '../../core/foundation/vocabulary/records.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, button, DESKTOP, kelvoWithFreshPip } from './kelvo-page.ts';

describe.skipIf(!chromiumPath)('files', () => {
  let home: ReturnType<typeof mkdtempDisposableSync>;
  // The function it returns is run by Vitest once the tests are over, and takes the folder away.
  beforeAll(() => {
    home = mkdtempDisposableSync(join(tmpdir(), 'kelvo-home-'));
    return () => home.remove();
  });
  // Passed as a function because `home` is still unset while the tests are being collected;
  // reading its path right here would throw.
  const kelvo = kelvoWithFreshPip(() => ({ HOME: home.path }));

  const file = (name: string, content: string | Buffer, mimeType = '') => ({
    name,
    mimeType,
    buffer: Buffer.from(content),
  });
  const attach = (page: Page, ...files: ReturnType<typeof file>[]) =>
    page.locator('input[type=file]').setInputFiles(files);
  const field = (page: Page) => page.getByLabel('Message Pip');
  // Asks the server, not the page, and keeps the order of the messages, so it shows what was
  // really sent.
  const sentFiles = async () =>
    (await kelvo.server.json<Message[]>('GET', `/api/vorls/${kelvo.pip.id}/messages`)).flatMap(({ data }) =>
      attachmentsOf(data),
    );

  // Draws a real PNG in the page, since the page has to decode it. Its 3200 by 2400 pixels are
  // large enough to show later that pictures are made smaller.
  async function photo(page: Page, name: string) {
    const base64 = await page.evaluate(() => {
      const canvas = Object.assign(document.createElement('canvas'), { width: 3200, height: 2400 });
      const pen = canvas.getContext('2d') as CanvasRenderingContext2D;
      pen.fillStyle = 'teal';
      // An angle of 7 is a little more than a full turn of about 6.28, so the circle closes.
      pen.arc(1600, 1200, 900, 0, 7);
      pen.fill();
      return canvas.toDataURL().split(',')[1] ?? '';
    });
    return file(name, Buffer.from(base64, 'base64'), 'image/png');
  }

  test('the owner sends photos and a table, looks at them, and gets a PDF back', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`);
    const table = file('prices.csv', 'Thing;Price\nTea;2\nCoffee;3');
    await attach(
      page,
      await photo(page, 'one.png'),
      await photo(page, 'two.png'),
      table,
      file('nothing.txt', ''),
    );
    await page.getByText('nothing.txt is empty.').waitFor();
    // The photos went in as PNG and are ready as JPEG, so their names change too; the table keeps
    // its own.
    for (const name of ['one.jpg', 'two.jpg', 'prices.csv'])
      await page.getByLabel(`${name}, ready`).waitFor();
    // One refused file holds back the whole message, although the other three are ready, until it
    // is removed.
    expect(await button(page, 'Send').isDisabled()).toBe(true);
    expect(await barriers(page)).toEqual([]);
    await button(page, 'Remove nothing.txt').click();

    kelvo.brain.calls('send_file', { name: 'Prices.pdf', content: '# Prices', note: 'Here you go.' });
    await button(page, 'Send').click();
    await page.getByRole('link', { name: 'Download Prices.pdf' }).waitFor();
    expect(await page.getByLabel('Files to send').count()).toBe(0);
    expect(await barriers(page)).toEqual([]);

    // The wait begins before the click, as the window could otherwise open unnoticed.
    const opened = page.waitForEvent('popup');
    await button(page, 'Open prices.csv').click();
    const copy = await opened;
    await copy.getByText('Coffee;3').waitFor();
    // What a browser opens may send its own address on, which could hold the access token.
    expect(copy.url()).toMatch(/^blob:/);
    await copy.close();

    await button(page, 'Open picture one.jpg').click();
    await page.getByRole('dialog', { name: 'one.jpg' }).waitFor();
    await button(page, 'Next picture').click();
    const shown = page.getByRole('dialog', { name: 'two.jpg' }).getByRole('img', { name: 'two.jpg' });
    // The width is 0 until the picture has loaded, hence the polling. Then 3200 pixels have become
    // 1600.
    await expect.poll(() => shown.evaluate((picture: HTMLImageElement) => picture.naturalWidth)).toBe(1600);
    await page.keyboard.press('Escape');

    await button(page, 'Preview prices.csv').click();
    await page.getByLabel('Search this sheet').fill('coff');
    // Only one row is left, found in spite of the small "c". The first 3 fits its line in the
    // file, after the heading and Tea, and the last 3 is the price.
    expect(await page.locator('tbody').innerText()).toMatch(/^3\s+Coffee\s+3$/);
    expect(await barriers(page)).toEqual([]);
  });

  test('files can be dropped and pasted, a failed upload is tried again, and the largest goes through', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP);
    // Makes the event inside the page, so the 25,000,000 bytes of the largest file needn't travel
    // there; any other file has one byte. Both kinds of event get the same settings, and each
    // reads only the data field it knows.
    const bring = (type: string, name: string, text = '') =>
      field(page).evaluate(
        (target, [type = '', name = '', text = '']) => {
          const data = new DataTransfer();
          data.items.add(new File([new Uint8Array(name === 'largest.bin' ? 25_000_000 : 1)], name));
          if (text) data.setData('text/plain', text);
          const how = { bubbles: true, cancelable: true, dataTransfer: data, clipboardData: data };
          target.dispatchEvent(type === 'paste' ? new ClipboardEvent(type, how) : new DragEvent(type, how));
        },
        [type, name, text],
      );
    await bring('dragenter', 'largest.bin');
    await page.getByText('Drop files to send them to Pip').waitFor();
    await bring('drop', 'largest.bin');
    await page.getByLabel('largest.bin, ready').waitFor();
    // Copied words can come with a picture of them. Here the words count and the picture is not
    // attached, as the list at the end shows.
    await bring('paste', 'image.png', 'Only copied words');
    // Only the first upload fails, so "Try again" gets through.
    await page.route('**/attachments', (route) => route.abort(), { times: 1 });
    // Here the text is just the file's name, so the file itself is what was meant.
    await bring('paste', 'copied.bin', 'copied.bin');
    await button(page, 'Try again').click();
    await page.getByLabel('copied.bin, ready').waitFor();
    await field(page).press('Enter');
    await page.getByRole('link', { name: 'Download copied.bin' }).waitFor();
    expect((await sentFiles()).map(({ name }) => name)).toEqual(['largest.bin', 'copied.bin']);
  });

  test('an uploaded page or drawing is saved, and never runs', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`);
    // If this ever ran on Kelvo's own address, it would leave a mark that the last line of the
    // test can read.
    const script = '<script>localStorage.setItem("ran", "yes")</script>';
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg">${script}</svg>`;
    // Both files claim to be something harmless: the text is a page, and the picture is a drawing
    // with a script in it.
    await attach(page, file('page.txt', script, 'text/plain'), file('cat.png', drawing, 'image/png'));
    await button(page, 'Send').click();
    await page.getByRole('link', { name: 'Download cat.png' }).waitFor();
    for (const { id, name } of await sentFiles()) {
      const saved = page.waitForEvent('download');
      // Goes straight to the file's address, as a link would. Since that becomes a download, the
      // page stays where it was and can be used for the next file.
      await page.evaluate((address) => location.assign(address), `/api/attachments/${id}`);
      expect((await saved).suggestedFilename()).toBe(name);
    }
    expect(await page.evaluate(() => localStorage.getItem('ran'))).toBeNull();
  });

  test('the owner shares a folder, allows a replacement there, and downloads the result', async () => {
    const notes = join(home.path, 'Documents', 'notes.txt');
    for (const name of ['Documents', 'Desktop']) mkdirSync(join(home.path, name));
    writeFileSync(notes, 'milk');
    const page = await kelvo.open(`#/m/${kelvo.pip.id}/settings`);
    const section = page.getByRole('region', { name: 'Folders' });
    await section.getByLabel('Add a folder').fill('~');
    await section.getByLabel('Add a folder').press('Enter');
    await section.getByText("That's your whole home folder.").waitFor();
    await section.getByRole('button', { name: 'Documents', exact: true }).click();
    await button(page, 'Read and write').click();
    await page.getByText('Pip can now read and write in Documents').waitFor();
    expect(await barriers(page)).toEqual([]);

    const path = 'Documents/notes.txt';
    const calls: [string, JsonObject][] = [
      ['files_write', { path, content: 'Milk.' }],
      ['share_file', { path, note: 'Tidied.' }],
    ];
    kelvo.brain.calls('start_task', { title: 'Tidy', goal: 'Tidy the notes' });
    kelvo.brain.answers(({ tools }) => {
      const [name, input = {}] = (tools.includes('files_write') && calls.shift()) || [];
      return name ? { toolCalls: [{ name, input }] } : undefined;
    });
    await page.goto(`${kelvo.server.url}/#/m/${kelvo.pip.id}`);
    await field(page).fill('Tidy my notes');
    await field(page).press('Enter');
    await page.getByLabel('Messages with Pip').getByText('Replace Documents/notes.txt').first().waitFor();
    // Read and write access alone isn't enough to replace a file: until the owner allows it, the
    // old words stay on the disk.
    expect(readFileSync(notes, 'utf8')).toBe('milk');
    await page
      .getByRole('button', { name: /^Allow/ })
      .first()
      .click();
    const saved = page.waitForEvent('download');
    await page.getByRole('link', { name: 'Download notes.txt' }).click();
    expect(readFileSync(await (await saved).path(), 'utf8')).toBe('Milk.');

    await page.goto(`${kelvo.server.url}/#/m/${kelvo.pip.id}/settings`);
    await button(page, 'Remove Documents').click();
    await section.getByRole('button', { name: 'Remove', exact: true }).click();
    await section.getByText('No folders yet').waitFor();
    await section.getByRole('button', { name: 'Documents', exact: true }).waitFor();
    // With the folder no longer shared, the server doesn't give out the file by its path any more.
    expect((await fetch(`${kelvo.server.url}/api/vorls/${kelvo.pip.id}/files?path=${path}`)).status).toBe(
      404,
    );
    // Removing the folder ends the sharing only; the file and its change remain.
    expect(readFileSync(notes, 'utf8')).toBe('Milk.');
  });
});
