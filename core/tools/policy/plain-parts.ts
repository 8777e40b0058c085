// What of a call may stand before the reviewer: numbers, words that the owner said, and what Kelvo's own tools offer to choose from. Of
// all else, a few words are enough to talk a brain into something.

import { isRecord } from '../../foundation/text/json.ts';
import { collapseSpaces, wordsOf } from '../../foundation/text/text.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { namesOf } from '../chosen-sites.ts';
import { type Tool, toJsonSchema } from '../tool.ts';

const MOST_FIELDS = 20;
const LONGEST_SHOWN = 200;
const LONGEST_WORD = 15;
/** "2026", "10am", and of a time "08T15" and "30Z" */
const VALUE = /^(?:true|false|null|\d+(?:am|pm|t\d+|z)?)$/;
/** "ⓨⓔⓢ" has no letters, and can be read. */
const HAS_STRANGE_SIGNS = /[^\s!-~]/;
const WORDS = /(?:\p{L}\p{M}*|\d)+/gu;

/** The fields of an input, a line each. Only those that the tool knows are shown, since a name can tell something, too. */
export function plainFields(
  input: JsonObject,
  said: string[],
  tool: Pick<Tool, 'name' | 'input' | 'inputJsonSchema'>,
): string[] {
  const known = JSON.stringify(tool.inputJsonSchema ?? toJsonSchema(tool.input));
  const isChoice = (text: string) => !tool.name.includes('__') && known.includes(JSON.stringify(text));
  const fields = fieldsIn(input);
  const shown = fields
    .filter(([path]) => path.every((name) => known.includes(`${JSON.stringify(name)}:`)))
    .slice(0, MOST_FIELDS)
    .map(([path, text]) => `${path.join('.')}: ${isChoice(text) ? text : plainText(text, said)}`);
  const more = fields.length - shown.length;
  return more > 0 ? [...shown, `(${more} more left out)`] : shown;
}

function fieldsIn(value: unknown, path: string[] = []): [path: string[], text: string][] {
  if (isRecord(value))
    return Object.entries(value).flatMap(([name, inside]) => fieldsIn(inside, [...path, name]));
  if (!Array.isArray(value)) return [[path, textOf(value)]];
  // One word after the other can make a sentence.
  return value.length === 1 ? fieldsIn(value[0], path) : [[path, value.map(textOf).join(' ')]];
}

const textOf = (value: unknown): string =>
  typeof value === 'string' ? value : JSON.stringify(value ?? null);

function plainText(text: string, said: string[]): string {
  const isPlain =
    text.length <= LONGEST_SHOWN &&
    wordsOf(text).every(isKnown(said)) &&
    !HAS_STRANGE_SIGNS.test(text.replace(WORDS, ''));
  return isPlain ? collapseSpaces(text) : hidden(text);
}

/** "Light" for "lights" */
const isKnown = (said: string[]) => (word: string) =>
  VALUE.test(word) || said.some((one) => one === word || (word.length > 2 && one.startsWith(word)));

/** What a button, a folder or a sender is called: its first word, and those that the owner said. */
export function plainName(name: string, said: string[]): string {
  const words = wordsOf(name.slice(0, LONGEST_SHOWN)).map((word, at) =>
    (at === 0 && word.length <= LONGEST_WORD) || isKnown(said)(word) ? word : '…',
  );
  return `“${words.join(' ').replace(/…(?: …)+/g, '…')}”`;
}

/** A site by its name, if the owner said that: "Deutsche Bank" for deutsche-bank.de */
export function plainSite(host: string, said: string[]): string {
  const name = namesOf(host).join(' ');
  return said.join('').includes(wordsOf(name).join('')) ? name : hidden(name);
}

const hidden = (text: string): string => `(a text of ${text.length} letters)`;
