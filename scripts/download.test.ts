/*
 * Runs `download` against a small script in place of npm, in a fresh folder for each test. The
 * script adds one letter to the file `tries` whenever it runs, so the file's length tells how
 * often `download` called it. What it does after that decides whether the package counts as
 * installed.
 */
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test } from 'vitest';
import { download } from './download.js';

const WANTED = { 'node_modules/lightning': { version: '1.0.0' } };
let folder: string;

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kelvo-download-'));
  onTestFinished(() => rm(folder, { recursive: true }));
});

/** Has a stand-in for npm bring the package, which notes each of its tries. */
async function downloadWith(npm: string) {
  await writeFile(
    join(folder, 'npm.cjs'),
    `const fs = require('fs'); fs.appendFileSync('tries', 'x'); ${npm}`,
  );
  // `download` runs the command inside the folder, which is why the script and its files go by
  // relative paths.
  await download(folder, WANTED, [process.execPath, 'npm.cjs'], () => '');
}
const tries = async () => (await readFile(join(folder, 'tries'), 'utf8')).length;

test('a package that npm went on without is asked for again', async () => {
  // The first run exits with 0 but brings nothing, which must not count as success. The second
  // writes both the folder and npm's own list, as `missingIn` asks for both.
  await downloadWith(`if (fs.readFileSync('tries').length === 2) {
    fs.mkdirSync('node_modules/lightning', { recursive: true });
    fs.writeFileSync('node_modules/.package-lock.json', '${JSON.stringify({ packages: WANTED })}');
  }`);
  expect(await tries()).toBe(2);
});

test.each([
  [
    'in npm’s own words',
    'console.error("npm error Idle timeout reached"); process.exit(1)',
    'Idle timeout reached',
  ],
  ['by naming what is missing', '', 'Missing: node_modules/lightning'],
])('after three tries the owner is told why, %s', async (_how, npm, words) => {
  // The second case logs nothing, so the message falls back to the missing paths.
  await expect(downloadWith(npm)).rejects.toThrow(
    new RegExp(`Check your internet connection .*\\n\\n${words}$`, 's'),
  );
  expect(await tries()).toBe(3);
});
