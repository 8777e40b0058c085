/*
 * Holds the docs against the code: the paths they name, the words they place in a file, the
 * language how-to and the environment variables. The docs, the list of files and the sources are
 * read once, relative to the working directory, and shared by the tests. Each test collects names
 * with a pattern and expects the list of those without a match to be empty, so a failure prints
 * the culprits.
 */
import { existsSync, globSync, readFileSync } from 'node:fs';
import { expect, test } from 'vitest';

const read = (files: string[]) => files.map((file) => readFileSync(file, 'utf8')).join('\n');
/**
 * Needs a pattern with the g flag, which makes match give every whole match. No match gives null,
 * and so an empty list.
 */
const found = (text: string, pattern: RegExp) => [...new Set(text.match(pattern))].sort();

const docs = read(['README.md', ...globSync('docs/*.md')]);
const files = globSync('{api,core,phone,scripts,server,tests,ui}/**/*.{js,ts,tsx}').map((file) =>
  file.replaceAll('\\', '/'),
);
const sources = files.filter((file) => !/^(?:scripts|tests)\/|\.test\./.test(file));
/** The docs shorten the path of a file when they have just named its folder. */
const filesCalled = (name: string) => files.filter((file) => `/${file}`.endsWith(`/${name}`));

test('every file and folder that the docs name is there', () => {
  const folders = found(docs, /(?<=`)(?:api|core|phone|scripts|server|tests|ui)\/[\w./-]*(?=`)/g);
  const names = found(docs, /(?<=`)[\w./-]+\.(?:js|tsx?)(?=`)/g);
  // A pattern that no longer matched anything would let the checks below pass without checking.
  expect(names).not.toEqual([]);
  expect(folders.filter((path) => !existsSync(path))).toEqual([]);
  expect(names.filter((name) => filesCalled(name).length === 0)).toEqual([]);
});

test('what the docs say to stand in a file stands there', () => {
  const places = [...docs.matchAll(/`(\w+)`\s+\(`([\w./-]+\.tsx?)`\)/g)];
  expect(places).not.toEqual([]);
  // Several files can share a name; the word has to stand in at least one of them.
  const isThere = ([, word = '', name = '']: string[]) =>
    new RegExp(`\\b${word}\\b`).test(read(filesCalled(name)));
  expect(places.filter((place) => !isThere(place)).map(([place]) => place)).toEqual([]);
});

test('the how-to for a language names every file that knows words of others', () => {
  // Runs from the heading to the next line that starts with #. If the heading is gone, the list of
  // names is empty and the last check fails.
  const [, howTo = ''] = /^### A language\n(.*?)^#/ms.exec(docs) ?? [];
  const names = found(howTo, /(?<=`)[\w./-]+\.ts(?=`)/g);
  // "essen-und-trinken.de" is only an address.
  const foreign = /(?:(?<!-)\b|\\b)(?:und|nicht|jetzt|wann|bitte|quand|mois|gracias|ich|passwort|abmelden)\b/;
  const knowing = sources.filter((file) => foreign.test(read([file])));
  expect(knowing).not.toEqual([]);
  expect(knowing.filter((file) => !names.some((name) => `/${file}`.endsWith(`/${name}`)))).toEqual([]);
});

test('the settings name the variables that the code knows, and no others', () => {
  const variable = /\b(?:VITE_)?KELVO_[A-Z_]+/g;
  // Both lists are sorted and free of duplicates, so a variable missing on either side fails.
  expect(found(read(['docs/settings.md']), variable)).toEqual(found(read(sources), variable));
});
