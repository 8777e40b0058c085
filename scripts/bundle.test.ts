/*
 * Builds with the real Vite settings and judges the result. The first group shares one build of
 * the page, made once before its tests: its scripts are joined into two strings, `first` and
 * `later`, which the tests then search or measure. The tests after that build small throwaway
 * projects and expect them to fail.
 */
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { build } from 'vite';
import { beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import { bundle } from './bundle.ts';
import { root } from './child.js';

describe('what the page loads before it shows anything', () => {
  const assets = join(root, 'build/page/assets');
  const scripts = { first: '', later: '' };

  beforeAll(async () => {
    await bundle('page', { quiet: true });
    const html = await readFile(join(assets, '../index.html'), 'utf8');
    // A script counts as first when index.html names it; a chunk that is reached only through
    // another script lands in `later`.
    for (const name of await readdir(assets))
      if (name.endsWith('.js'))
        scripts[html.includes(name) ? 'first' : 'later'] += await readFile(join(assets, name), 'utf8');
  }, 300_000);

  test('is at most 130 kB on the wire', () => {
    // Without this, finding no script at all would pass, as nothing gzips to a few bytes.
    expect(scripts.first).not.toBe('');
    expect(gzipSync(scripts.first).length).toBeLessThanOrEqual(130_000);
  });

  test.each([
    ['the first run', 'Meet your vorl'],
    ['the settings', 'How it sounds on calls'],
    ["a vorl's pages", 'No routines yet'],
    ['the family', 'The code your parent showed you'],
    ["a phone's pairing", 'Bring your vorls over'],
  ])('leaves %s for later', (_screen, words) => {
    // Checking both sides catches reworded text too: it would be in neither string, and `later`
    // would be false.
    expect({ first: scripts.first.includes(words), later: scripts.later.includes(words) }).toEqual({
      first: false,
      later: true,
    });
  });
});

test.each([
  ['page', 'ui', `import 'node:fs';`],
  ["phone's worker", 'phone', `new Worker(new URL('./worker.js', import.meta.url), { type: 'module' });`],
])("the %s isn't built with what only Node has", async (_what, entrance, script) => {
  const folder = await mkdtemp(join(tmpdir(), 'kelvo-bundle-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  await writeFile(join(folder, 'index.html'), '<script type="module" src="./main.js"></script>');
  await writeFile(join(folder, 'main.js'), script);
  // Written in both cases, but only the second one's main.js starts it.
  await writeFile(join(folder, 'worker.js'), `import 'node:fs';`);

  const configFile = join(root, entrance, 'vite.config.ts');
  await expect(build({ root: folder, configFile, logLevel: 'silent' })).rejects.toThrow(
    `imports "node:fs", which a phone doesn't have`,
  );
});
