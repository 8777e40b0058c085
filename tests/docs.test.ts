import { existsSync, globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const read = (files: string[]) => files.map((file) => readFileSync(file, 'utf8')).join('\n');
const found = (text: string, pattern: RegExp) => [...new Set(text.match(pattern))].sort();

test('every file and folder that the docs name is there', () => {
  const docs = read(['README.md', ...globSync('docs/*.md')]);
  const paths = found(docs, /(?<=`)(?:api|core|phone|scripts|server|tests|ui)\/[\w./-]*(?=`)/g);
  expect(paths).not.toEqual([]);
  expect(paths.filter((path) => !existsSync(path))).toEqual([]);
});

test('the settings name the variables that the code knows, and no others', () => {
  const variable = /\b(?:VITE_)?KELVO_[A-Z_]+/g;
  const sources = globSync('{api,core,server,ui}/**/*.{ts,tsx}').filter((file) => !file.includes('.test.'));
  expect(found(read(['docs/settings.md']), variable)).toEqual(found(read(sources), variable));
});
