/*
 * Checks that hostile-looking repetition doesn't slow the address searches, and that addresses
 * loaded by themselves are told from mere links.
 */
import { expect, test } from 'vitest';
import { addressesLoaded, filesLoaded, linksWritten } from './addresses.ts';

test.each([
  ['a.md', '!['],
  ['a.md', '![]('],
  ['a.md', '<link '],
  ['a.svg', '<link href'],
  ['a.svg', ' '],
  ['a.vcf', 'PHOTO'],
  ['a.vcf', ' PHOTO;'],
  ['a.md', '='],
  ['a.md', '="'],
  ['a.md', '<!--'],
])('to look for addresses in a long %s of nothing but %j takes no time', (name, sign) => {
  const text = `@import ${sign.repeat(200_000 / sign.length)}`;
  const start = process.threadCpuUsage();
  for (const find of [addressesLoaded, filesLoaded, linksWritten]) find(text, name);
  // Processor time comes in microseconds, so the limit is one second for all three searches.
  expect(process.threadCpuUsage(start).user / 1000).toBeLessThan(1000);
});

test.each([
  ['<https://tea.example/a>', 0],
  ['<https://tea.example/a style="background:url(//evil.example/b)">', 2],
  ['<https://tea.example/style=background:url(//evil.example/b)>', 1],
])('showing %s asks for %i addresses', (text, asked) => {
  // A set, because the same address can be found in more than one way.
  expect(new Set(addressesLoaded(text, 'a.md')).size).toBe(asked);
});
