// The packages that Kelvo is made of, as the lock file lists them.
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * @typedef {object} LockedPackage
 * @property {string} [version]
 * @property {boolean} [dev] Only developers need it.
 * @property {string | string[]} [os] The systems that it is for; any when left out, as with the next two.
 * @property {string | string[]} [cpu]
 * @property {string | string[]} [libc]
 * @property {Record<string, string>} [bin]
 * @property {Record<string, string>} [optionalDependencies]
 *
 * @typedef {Record<string, LockedPackage>} Packages By the folder that each is installed in.
 */

/** @param {string} lockFile @returns {Packages} */
export function packagesOf(lockFile) {
  return existsSync(lockFile) ? JSON.parse(readFileSync(lockFile, 'utf8')).packages : {};
}

/** @param {Packages} packages @param {(path: string, each: LockedPackage) => unknown} fits */
export function only(packages, fits) {
  return Object.fromEntries(Object.entries(packages).filter(([path, each]) => fits(path, each)));
}

/** @param {LockedPackage} locked @param {{ platform: string, arch: string }} [system] */
export function isFor({ os, cpu, libc }, { platform, arch } = process) {
  /** @param {string | string[] | undefined} wanted @param {string} present */
  const fits = (wanted, present) => !wanted || [wanted].flat().includes(present);
  // The Node that Kelvo brings knows no other libc.
  return fits(os, platform) && fits(cpu, arch) && fits(libc, 'glibc');
}

/** The Node that Kelvo runs on: it comes as a package, like everything else. @param {Packages} packages */
export function ownNodeAmong(packages) {
  for (const [path, each] of Object.entries(packages))
    if (each.bin?.node && isFor(each)) return { path, program: join(path, each.bin.node) };
  throw new Error(
    `Kelvo doesn't run on this system (${process.platform}, ${process.arch}), ` +
      'but on Linux and macOS, and on Windows with an x64 processor.',
  );
}

/** What isn't installed below a folder, or in another version. @param {string} folder @param {Packages} wanted */
export function missingIn(folder, wanted) {
  const listed = packagesOf(join(folder, 'node_modules/.package-lock.json'));
  const isThere = (/** @type {string} */ path) =>
    // npm lists packages that it has only locked, too.
    listed[path]?.version === wanted[path]?.version && existsSync(join(folder, path));
  return Object.keys(wanted).filter((path) => !isThere(path));
}
