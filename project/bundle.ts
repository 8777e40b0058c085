import { createHash } from 'node:crypto';
import { existsSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { root } from './child.js';
import { renew } from './renew.js';

/** What is built for browsers: the page that the server shows, and what runs inside the phone. */
const ENTRANCES = { page: 'ui', phone: 'phone' };
const SOURCES = ['core', 'api', 'ui', 'phone', 'project', 'package-lock.json'];

/** Builds into `build/page` or `build/phone`, unless the sources are the ones it was last built from. */
export async function bundle(name: keyof typeof ENTRANCES, { quiet = false } = {}) {
  const scratch = join(root, 'build');
  const folder = join(scratch, name);
  const builtFrom = join(folder, '.sources');
  const sources = hashOf(SOURCES);
  const isGood = () => existsSync(builtFrom) && readFileSync(builtFrom, 'utf8') === sources;

  async function make(workshop: string) {
    console.log(`Building the ${name}…`);
    const { build } = await import('vite');
    const outDir = join(workshop, name);
    const entrance = join(root, ENTRANCES[name]);
    await build({
      root: entrance,
      build: { outDir, emptyOutDir: true },
      logLevel: quiet ? 'silent' : 'info',
    });
    writeFileSync(join(outDir, '.sources'), sources);
    return outDir;
  }

  await renew({ folder, isGood, make, scratch });
}

function hashOf(paths: string[]): string {
  const hash = createHash('sha256');
  for (const file of paths.flatMap(filesIn)) hash.update(file).update(readFileSync(join(root, file)));
  return hash.digest('hex');
}

function filesIn(path: string): string[] {
  if (!statSync(join(root, path)).isDirectory()) return [path];
  return readdirSync(join(root, path)).flatMap((name) => filesIn(`${path}/${name}`));
}
