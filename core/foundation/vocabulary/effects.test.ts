/*
 * Checks how the strictest of several effects or levels is picked, including ties and a word that
 * is no level.
 */
import { expect, test } from 'vitest';
import { type Level, strictestEffect, strictestLevel } from './effects.ts';

test('the strictest effect and level win', () => {
  // Delete and install both weigh 4, so the one named first stays; modify weighs 2.
  expect(strictestEffect('modify', 'delete', 'install')).toBe('delete');
  // Owner weighs 0 like read, the starting value, and a tie doesn't replace it.
  expect(strictestEffect('owner')).toBe('read');
  expect(strictestLevel('ask', 'handoff', 'auto')).toBe('handoff');
  // An unknown word ranks -1, below auto at 0, so it can't win; the cast gets it past the type
  // check.
  expect(strictestLevel('sometimes' as Level, 'auto')).toBe('auto');
});
