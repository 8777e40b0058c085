import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './child.js';

const SOURCES = ['core', 'api', 'ui', 'phone', 'scripts', 'package-lock.json'];

/** Notes in a folder what it was built from. @param {string} folder @param {string} sources */
export function noteSources(folder, sources) {
  writeFileSync(join(folder, '.sources'), sources);
}

/** Whether a folder was built from the sources as they are. @param {string} folder */
export function isBuiltFromSources(folder) {
  const note = join(folder, '.sources');
  return existsSync(note) && readFileSync(note, 'utf8') === hashOfSources();
}

/** Of all that goes into a build: the files, and the variables that it reads. */
export function hashOfSources() {
  const hash = createHash('sha256').update(JSON.stringify(buildVariables()));
  for (const file of SOURCES.flatMap(filesIn)) hash.update(file).update(readFileSync(join(root, file)));
  return hash.digest('hex');
}

function buildVariables() {
  return Object.entries(process.env)
    .filter(([name, value]) => name.startsWith('VITE_KELVO_') && value)
    .sort();
}

/** @param {string} path @returns {string[]} */
function filesIn(path) {
  if (!statSync(join(root, path)).isDirectory()) return [path];
  return readdirSync(join(root, path)).flatMap((name) => filesIn(`${path}/${name}`));
}
