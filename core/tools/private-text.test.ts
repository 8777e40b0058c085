/*
 * Checks that maskPaths puts labels in place of private folders, using the list privatePaths
 * builds from a data folder.
 */
import { expect, test } from 'vitest';
import { DEFAULT_RUNTIME_CONFIG } from '../foundation/runtime-config.ts';
import { maskPaths, privatePaths } from './private-text.ts';

const pathsIn = (dataDir: string) =>
  privatePaths({ config: { ...DEFAULT_RUNTIME_CONFIG, dataDir } }, 'vorl_1');

// The workspace lies in the data folder but gets its own label, as longer paths are replaced
// first. A path must also end there and not begin inside another, so "kelvo-old" and "/mnt/srv"
// stay.
test.each([
  ["can't read '/srv/kelvo/vorls/vorl_1/workspace/a b'", "can't read 'workspace/a b'"],
  ['/srv/kelvo: full', "(Kelvo's data folder): full"],
  ['/srv/kelvo-old/x', '/srv/kelvo-old/x'],
  ['/mnt/srv/kelvo/x', '/mnt/srv/kelvo/x'],
])('%s reads %s', (text, masked) => {
  expect(maskPaths(text, pathsIn('/srv/kelvo'))).toBe(masked);
});

test('a Windows folder is found with either slash, and a very short one not at all', () => {
  const paths = pathsIn('C:\\kelvo');
  expect(maskPaths('C:\\kelvo\\vorls\\vorl_1\\workspace\\a, C:/kelvo/b', paths)).toBe(
    "workspace\\a, (Kelvo's data folder)/b",
  );
  expect(maskPaths('/d is a folder', pathsIn('/d'))).toBe('/d is a folder');
});
