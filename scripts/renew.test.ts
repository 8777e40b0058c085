/*
 * Runs `renew` on real folders in a temporary directory, with a `make` that counts its calls.
 * `scratch` holds the target folder as well as the lock and the workshops, so listing it after a
 * run shows whatever was left behind. Each test gets a new one, and the count starts again at 0.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { renew } from './renew.js';

let scratch: string;
let folder: string;
let made: number;

beforeEach(() => {
  scratch = mkdtempSync(join(tmpdir(), 'kelvo-renew-'));
  folder = join(scratch, 'page');
  made = 0;
});

const content = () => readFileSync(join(folder, 'content'), 'utf8');
const isGood = () => existsSync(folder) && content() === 'new';

async function make(workshop: string) {
  made += 1;
  const fresh = join(workshop, 'page');
  mkdirSync(fresh);
  writeFileSync(join(fresh, 'content'), 'new');
  return fresh;
}

function leaveOldFolder() {
  mkdirSync(folder);
  writeFileSync(join(folder, 'content'), 'old');
}

test('of several that ask at once, one works and all find the new folder', async () => {
  leaveOldFolder();
  // Each call runs up to its first wait before the next begins, so the first has the lock already.
  // The others look again after 500 ms and then find the folder good, so `made` stays 1.
  await Promise.all([1, 2, 3].map(() => renew({ folder, isGood, make, scratch })));
  expect(content()).toBe('new');
  expect(made).toBe(1);
  expect(readdirSync(scratch)).toEqual(['page']);
});

test('a failure leaves the old folder, and the next one free to try', async () => {
  leaveOldFolder();
  const fail = async () => Promise.reject(new Error('no network'));
  await expect(renew({ folder, isGood, make: fail, scratch })).rejects.toThrow('no network');
  expect(content()).toBe('old');
  await renew({ folder, isGood, make, scratch });
  expect(content()).toBe('new');
});

test('what a killed process left behind is cleared away', async () => {
  const lock = join(scratch, 'page.lock');
  mkdirSync(lock);
  mkdirSync(join(scratch, 'page.new-half'));
  // 60 seconds are well past the 5 after which a lock counts as cold, so `renew` takes it over
  // without waiting.
  const aMinuteAgo = new Date(Date.now() - 60_000);
  utimesSync(lock, aMinuteAgo, aMinuteAgo);
  await renew({ folder, isGood, make, scratch });
  expect(readdirSync(scratch)).toEqual(['page']);
});
