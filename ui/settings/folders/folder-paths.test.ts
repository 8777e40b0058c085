/*
 * Checks how shortenPath shows home folders, the root and long paths with either separator.
 */
import { expect, test } from 'vitest';
import { shortenPath } from './folder-paths.ts';

// The last case exceeds the limit of 40, because the final folder is kept whole.
test.each([
  ['/home/you/Documents/', '~/Documents'],
  ['/', '/'],
  ['/home/you/Documents/Projects/2024/Reports/Quarterly', '~/…/Projects/2024/Reports/Quarterly'],
  [
    'C:\\Users\\you\\Documents\\Projects\\2024\\Reports\\Quarterly\\Final',
    '~\\…\\2024\\Reports\\Quarterly\\Final',
  ],
  [`/mnt/a/${'x'.repeat(50)}`, `/…/${'x'.repeat(50)}`],
])('%s is shown as %s', (path, shown) => {
  expect(shortenPath(path)).toBe(shown);
});
