import { copyFileSync, existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { handOver, root } from './child.js';
import { renew } from './renew.js';

const isWindows = process.platform === 'win32';
const packages = join(root, 'node_modules');

/** The Node that Kelvo runs on comes as a package, like everything else it needs. */
export const ownNode = nodeIn(packages);

export async function installPackages() {
  await renew({ folder: packages, isGood: isInstalled, make: install, scratch: join(root, 'build') });
}

/** @param {string} workshop */
async function install(workshop) {
  console.log('Installing what Kelvo needs, which takes a minute…');
  for (const file of ['package.json', 'package-lock.json'])
    copyFileSync(join(root, file), join(workshop, file));

  const args = ['ci', '--no-audit', '--no-fund', '--loglevel=error'];
  const exitCode = await handOver('npm', args, { cwd: workshop, shell: isWindows });
  if (exitCode !== 0) throw new Error("What Kelvo needs couldn't be installed.");

  const installed = join(workshop, 'node_modules');
  if (!existsSync(nodeIn(installed))) {
    throw new Error(
      'Kelvo brings its own Node, and npm did not run the script that installs it. ' +
        'If "ignore-scripts" is on in your npm settings, run "npm ci --ignore-scripts=false" here once.',
    );
  }
  return installed;
}

function isInstalled() {
  const wanted = packagesOf(join(root, 'package-lock.json'));
  const present = packagesOf(join(packages, '.package-lock.json'));
  const isThere = (/** @type {string} */ path) => {
    const isForOtherSystems = wanted[path]?.optional && !present[path];
    return isForOtherSystems || present[path]?.version === wanted[path]?.version;
  };
  return existsSync(ownNode) && Object.keys(wanted).every((path) => path === '' || isThere(path));
}

/**
 * Reads a lock file. npm also leaves one inside node_modules, when all is installed.
 *
 * @param {string} file
 * @returns {Record<string, { version?: string, optional?: boolean }>}
 */
function packagesOf(file) {
  return existsSync(file) ? JSON.parse(readFileSync(file, 'utf8')).packages : {};
}

/** @param {string} folder */
function nodeIn(folder) {
  return join(folder, 'node', 'bin', isWindows ? 'node.exe' : 'node');
}
