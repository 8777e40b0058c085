import { spawnSync } from 'node:child_process';
import { copyFileSync, existsSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './child.js';
import { download } from './download.js';
import { isFor, missingIn, only, ownNodeAmong, packagesOf } from './packages.js';
import { renew } from './renew.js';

/** @typedef {import('./packages.js').Packages} Packages */

/**
 * Brings in what is missing, and answers the Node that Kelvo runs on.
 *
 * @param {{ withTools: boolean }} wish whether it takes what only developers need, too
 */
export async function installPackages({ withTools }) {
  const packages = packagesOf(join(root, 'package-lock.json'));
  const node = ownNodeAmong(packages);
  // Whoever has the tools keeps them.
  const isDeveloper = withTools || existsSync(join(root, 'node_modules/vitest'));
  const wanted = only(packages, (path, each) => path && isFor(each) && (isDeveloper || !each.dev));

  await renew({
    folder: join(root, 'node_modules'),
    isGood: () => missingIn(root, wanted).length === 0,
    make: (workshop) => install(workshop, wanted, node),
    scratch: join(root, 'build'),
  });
  return join(root, node.program);
}

/**
 * The machine's npm may be old, and would skip what is too new for its Node: it only brings ours, and a newer npm.
 *
 * @param {string} workshop
 * @param {Packages} wanted
 * @param {{ path: string, program: string }} node
 */
async function install(workshop, wanted, node) {
  console.log('Installing what Kelvo needs. The first time, that takes a minute or two.');
  const program = join(workshop, node.program);
  const first = only(wanted, (path) => path === node.path || /^node_modules\/npm(\/|$)/.test(path));
  writePackageFiles(workshop, first);
  await download(workshop, first, ['npm', 'ci'], () => `Kelvo's own Node: ${megabytesOf(program)} MB`);
  if (spawnSync(program, ['--version']).status !== 0)
    throw new Error("Kelvo's own Node doesn't run here. On Linux it needs glibc, which Alpine doesn't have.");

  for (const file of ['package.json', 'package-lock.json'])
    copyFileSync(join(root, file), join(workshop, file));
  const paths = Object.keys(wanted);
  const arrived = () => paths.filter((path) => existsSync(join(workshop, path, 'package.json')));
  const tools = paths.some((path) => wanted[path]?.dev) ? '--include=dev' : '--omit=dev';
  const npm = [program, 'node_modules/npm/bin/npm-cli.js', 'install', '--no-save', tools];
  await download(workshop, wanted, npm, () => `Packages: ${arrived().length} of ${paths.length}`);
  return join(workshop, 'node_modules');
}

/** For npm, these packages are all that there is. @param {string} folder @param {Packages} packages */
function writePackageFiles(folder, packages) {
  const dependencies = Object.fromEntries(
    Object.entries(packages).flatMap(([path, { version }]) => {
      const [, name, ...inside] = path.split(/(?:^|\/)node_modules\//);
      return inside.length ? [] : [[name, version]];
    }),
  );
  const lock = { lockfileVersion: 3, packages: { '': { dependencies }, ...packages } };
  writeFileSync(join(folder, 'package.json'), JSON.stringify({ dependencies }));
  writeFileSync(join(folder, 'package-lock.json'), JSON.stringify(lock));
}

/** @param {string} file */
function megabytesOf(file) {
  return Math.round((statSync(file, { throwIfNoEntry: false })?.size ?? 0) / 1e6);
}
