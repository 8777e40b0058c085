import { join } from 'node:path';
import { root } from './child.js';
import { renew } from './renew.js';
import { hashOfSources, isBuiltFromSources, noteSources } from './sources.js';

/** What is built for browsers: the page that the server shows, and what runs inside the phone. */
const ENTRANCES = { page: 'ui', phone: 'phone' };

/** Builds into `build/page` or `build/phone`, unless the sources are the ones it was last built from. */
export async function bundle(name: keyof typeof ENTRANCES, { quiet = false } = {}) {
  const scratch = join(root, 'build');
  const folder = join(scratch, name);

  async function make(workshop: string) {
    console.log(`Building the ${name}…`);
    const { build } = await import('vite');
    // A test runner sets "test", which would build React's slow version for developers.
    process.env.NODE_ENV = 'production';
    const sources = hashOfSources();
    const outDir = join(workshop, name);
    await build({
      root: join(root, ENTRANCES[name]),
      build: { outDir, emptyOutDir: true },
      logLevel: quiet ? 'silent' : 'info',
    });
    noteSources(outDir, sources);
    return outDir;
  }

  await renew({ folder, isGood: () => isBuiltFromSources(folder), make, scratch });
}
