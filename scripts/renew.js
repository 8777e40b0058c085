import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  utimesSync,
} from 'node:fs';
import { basename, join } from 'node:path';

const HEARTBEAT_MS = 500;
const COLD_AFTER_MS = 5000;
const IN_USE_MS = 20_000;

/**
 * Puts a new folder in the place of `folder`, unless that is still good. The new one is made in a workshop and takes its
 * place whole, so a process killed half-way leaves nothing half-done. Of several that ask at once, one works, the others wait.
 *
 * @param {object} job
 * @param {string} job.folder
 * @param {() => boolean} job.isGood
 * @param {(workshop: string) => Promise<string>} job.make answers the folder that it made in the workshop
 * @param {string} job.scratch where the workshop stands: on the same disk as `folder`
 */
export async function renew({ folder, isGood, make, scratch }) {
  if (isGood()) return;
  mkdirSync(scratch, { recursive: true });
  const workshops = join(scratch, `${basename(folder)}.new-`);

  await alone(join(scratch, `${basename(folder)}.lock`), async () => {
    if (isGood()) return;
    removeAll(workshops);
    const workshop = mkdtempSync(workshops);
    try {
      const made = await make(workshop);
      if (existsSync(folder)) await move(folder, join(workshop, 'old'));
      await move(made, folder);
    } finally {
      rmSync(workshop, { recursive: true, force: true });
    }
  });
}

/** Windows moves no folder that something reads, such as a virus scanner after an installation. @param {string} from @param {string} to */
async function move(from, to) {
  for (const started = Date.now(); ; await new Promise((resolve) => setTimeout(resolve, HEARTBEAT_MS))) {
    try {
      return renameSync(from, to);
    } catch (error) {
      if (process.platform !== 'win32') throw error;
      if (Date.now() - started > IN_USE_MS)
        throw new Error(`Windows can't move ${from} while something uses it. If Kelvo runs, close it first.`);
    }
  }
}

/** @param {string} prefix */
function removeAll(prefix) {
  const folder = join(prefix, '..');
  const names = readdirSync(folder).filter((name) => name.startsWith(basename(prefix)));
  for (const name of names) rmSync(join(folder, name), { recursive: true, force: true });
}

/**
 * Works while no other process does. Should two ever work at once, both end well: each has a workshop of its own.
 *
 * @param {string} lock
 * @param {() => Promise<void>} work
 */
async function alone(lock, work) {
  let toldSo = false;
  while (!take(lock)) {
    if (!toldSo) console.log('Waiting for another Kelvo that is preparing this folder…');
    toldSo = true;
    await new Promise((resolve) => setTimeout(resolve, HEARTBEAT_MS));
  }
  const heartbeat = setInterval(() => keepWarm(lock), HEARTBEAT_MS);
  try {
    await work();
  } finally {
    clearInterval(heartbeat);
    rmSync(lock, { recursive: true, force: true });
  }
}

/**
 * A lock is a folder that its holder keeps touching. One that went cold belonged to a process that was killed.
 *
 * @param {string} lock
 */
function take(lock) {
  try {
    mkdirSync(lock);
    return true;
  } catch (error) {
    if (/** @type {NodeJS.ErrnoException} */ (error).code !== 'EEXIST') throw error;
  }
  const touched = statSync(lock, { throwIfNoEntry: false })?.mtimeMs ?? Date.now();
  const isCold = Date.now() - touched > COLD_AFTER_MS;
  if (isCold) keepWarm(lock);
  return isCold;
}

/** @param {string} lock */
function keepWarm(lock) {
  const now = new Date();
  if (existsSync(lock)) utimesSync(lock, now, now);
}
