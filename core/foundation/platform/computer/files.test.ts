/*
 * Runs the file functions against a real temporary folder, which the tests share and which is
 * removed at the end. Each test therefore uses names of its own inside it.
 */
import { mkdtempSync, rmSync, statSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import * as files from './files.ts';

let folder: string;
beforeAll(() => {
  folder = mkdtempSync(join(tmpdir(), 'kelvo-files-'));
});
afterAll(() => rmSync(folder, { recursive: true }));

test('a file is written into a new folder, listed, read in part, and removed', async () => {
  const path = join(folder, 'a', 'b.txt');
  await files.writeFile(path, 'hello world');
  symlinkSync(path, join(folder, 'a', 'link'));

  expect(await files.listFolder(join(folder, 'a'))).toEqual([
    { name: 'b.txt', kind: 'file' },
    { name: 'link', kind: 'link' },
  ]);
  // `fileInfo` follows the link, so both paths give the same device and inode.
  expect((await files.fileInfo(join(folder, 'a', 'link')))?.identity).toBe(
    (await files.fileInfo(path))?.identity,
  );
  // `end` is left out: 6 to 9 gives the three bytes at 6, 7 and 8.
  expect(await new Response((await files.openFile(path)).stream(6, 9)).text()).toBe('wor');
  // An empty range takes a branch of its own, since a read stream's `end` is inclusive.
  expect(await new Response((await files.openFile(path)).stream(6, 6)).text()).toBe('');

  await files.removeFolder(join(folder, 'a'));
  expect(await files.fileInfo(path)).toBeNull();
  // Removing what is already gone must not fail.
  await files.removeFile(path);
});

test('a private file is made once, for this user only', () => {
  const path = join(folder, 'secret', 'key');
  expect(files.readTextSync(path)).toBeNull();
  expect(files.createPrivateFileSync(path, 'one')).toBe(true);
  expect(files.createPrivateFileSync(path, 'two')).toBe(false);
  expect(files.readTextSync(path)).toBe('one');
  // The mask drops the bits that tell the file's type and leaves the permissions.
  expect(statSync(path).mode & 0o777).toBe(0o600);
});

test('a folder that can’t be written is named in a sentence', () => {
  // A file stands where the folder should be, so making the folder fails whatever rights the user
  // has.
  writeFileSync(join(folder, 'taken'), '');
  expect(() => files.createPrivateFileSync(join(folder, 'taken', 'key'), '')).toThrow(
    `Kelvo can't write to the folder ${join(folder, 'taken')}.`,
  );
});
