import { closeSync, openSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { handOver, isToldToEnd } from './child.js';
import { missingIn } from './packages.js';

const TRIES = 3;
/** When nothing has come for so long, the download is given up, and the next try goes on from there. */
const STALLED_MS = 20_000;
const OPTIONS = [
  '--include=optional',
  `--fetch-timeout=${STALLED_MS}`,
  '--fetch-retries=1',
  '--fetch-retry-mintimeout=1000',
  '--no-progress',
  '--no-audit',
  '--no-fund',
  '--loglevel=error',
];
const SCREEN_EVERY_MS = 300;
const LOG_EVERY_MS = 10_000;

/**
 * Has npm install packages into a folder.
 *
 * @param {string} folder
 * @param {import('./packages.js').Packages} wanted
 * @param {string[]} npm how it is called
 * @param {() => string} progress tells how far it is
 */
export async function download(folder, wanted, npm, progress) {
  for (let triesLeft = TRIES - 1; ; triesLeft -= 1) {
    const log = join(folder, 'npm.log');
    const exitCode = await run([...npm, ...OPTIONS], folder, log, progress);
    const missing = missingIn(folder, wanted);
    // npm is content without a package that only some systems need, even when this is one of them.
    if (exitCode === 0 && missing.length === 0) return;
    if (isToldToEnd()) throw new Error('Stopped.');
    if (triesLeft === 0)
      throw new Error(whyNot(readFileSync(log, 'utf8') || `Missing: ${missing.join(', ')}`));
    console.log('A download stalled or failed. Trying again…');
  }
}

/** @param {string[]} words @param {string} cwd @param {string} log @param {() => string} progress */
async function run([program = '', ...args], cwd, log, progress) {
  const output = openSync(log, 'w');
  const stopShowing = show(progress);
  /** @type {import('node:child_process').SpawnOptions} */
  const how = { cwd, stdio: ['ignore', output, output] };
  try {
    // On Windows, npm is a script for the shell.
    const throughShell = process.platform === 'win32' && program === 'npm';
    return await (throughShell
      ? handOver([program, ...args].join(' '), [], { ...how, shell: true })
      : handOver(program, args, how));
  } finally {
    stopShowing();
    closeSync(output);
  }
}

/** In one line of a terminal, or now and then in a new line of a log. @param {() => string} progress */
function show(progress) {
  const { stdout } = process;
  let shown = '';
  function update() {
    const line = progress();
    if (line !== shown) stdout.write(stdout.isTTY ? `\r\x1b[K${line}` : `${line}\n`);
    shown = line;
  }
  const timer = setInterval(update, stdout.isTTY ? SCREEN_EVERY_MS : LOG_EVERY_MS);
  return () => {
    clearInterval(timer);
    if (stdout.isTTY) stdout.write('\r\x1b[K');
  };
}

/** @param {string} log */
function whyNot(log) {
  const words = log
    .replace(/^npm (ERR!|error) ?/gm, '')
    .replace(/^A complete log[\s\S]*/m, '')
    .trim();
  return (
    "What Kelvo needs couldn't be downloaded. Check your internet connection and start it again: what has arrived is " +
    `kept. npm says:\n\n${words}`
  );
}
