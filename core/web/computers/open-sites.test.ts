/*
 * Checks which commands get to the npm registry: whyClosed must return null for plain installs,
 * and a reason once another program, a variable or an unlisted option joins in.
 */
import { expect, test } from 'vitest';
import { whyClosed } from './open-sites.ts';

test.each([
  ['npm install left-pad', true],
  ['cd app && npm i -D vite@7 @types/node; npm ci --no-audit', true],
  ['npm install left-pad && node send.js', false],
  ['npm install --ignore-scripts=false x', false],
  ['yarn # https://registry.npmjs.org', false],
  ['npx tidy', false],
  ['PATH=.:$PATH npm install x', false],
])('where everybody may publish, “%s” gets: %s', (command, isOpen) => {
  expect(whyClosed('registry.npmjs.org', { command, installs: true }) === null).toBe(isOpen);
});
