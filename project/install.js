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

  const installed = join(workshop, 'node_modules');
  const node = nodeIn(installed);
  await npm('npm', ['ci', '--omit=optional'], { cwd: workshop, shell: isWindows });
  if (!existsSync(node)) {
    throw new Error(
      'Kelvo brings its own Node, but npm did not run the script that installs it: "ignore-scripts" is on in your ' +
        'npm settings. Run "npm_config_ignore_scripts=false npm start" once.',
    );
  }
  // The optional ones are what differs between systems. npm skips those that are too new for the Node it runs on.
  await npm(node, [join(installed, 'npm/bin/npm-cli.js'), 'install', '--no-save', '--include=optional'], {
    cwd: workshop,
  });
  return installed;
}

/** @param {string} program @param {string[]} args @param {import('node:child_process').SpawnOptions} options */
async function npm(program, args, options) {
  const always = ['--include=dev', '--no-audit', '--no-fund', '--loglevel=error'];
  const exitCode = await handOver(program, [...args, ...always], options);
  if (exitCode !== 0) throw new Error("What Kelvo needs couldn't be installed.");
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
