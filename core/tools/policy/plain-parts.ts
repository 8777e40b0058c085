// What of a call may stand before the reviewer. Anything that could hold a stranger's sentence shows by its length alone.

import { isRecord } from '../../foundation/text/json.ts';
import { collapseSpaces, truncate, wordsOf } from '../../foundation/text/text.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';

const MOST_FIELDS = 20;
/** "light.living_room_ceiling" */
const MOST_IN_ID = 4;
const LONGEST_ID = 60;
const FIRST_WORDS = /^(?:[^\p{L}\p{N}]*[\p{L}\p{M}\p{N}]+){1,3}/u;
/** "2026", "10am", and of a time "08T15" */
const NUMBER = /^\p{N}+\p{L}{0,2}\p{N}*$/u;

/**
 * The fields of an input, a line each: numbers, ids, single words, and what consists of words that the owner `said`. Only fields
 * that the `schema` knows are shown, since a name can tell something, too.
 */
export function plainFields(input: JsonObject, said: ReadonlySet<string>, schema?: JsonObject): string[] {
  const known = schema && JSON.stringify(schema);
  const fields = fieldsIn(input);
  const shown = fields
    .filter(([path]) => path.every((name) => !known || known.includes(`${JSON.stringify(name)}:`)))
    .slice(0, MOST_FIELDS)
    .map(([path, text]) => `${path.join('.')}: ${plainText(text, said)}`);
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

export function plainText(text: string, said: ReadonlySet<string> = new Set()): string {
  const strange = wordsOf(text).filter((word) => !said.has(word) && !NUMBER.test(word));
  const isId = !/\s/.test(text) && text.length <= LONGEST_ID && strange.length <= MOST_IN_ID;
  return strange.length === 0 || isId ? collapseSpaces(text) : `(a text of ${text.length} letters)`;
}

/** The first words of what a button, a folder or a sender is called: too few to talk anybody into something. */
export function plainName(name: string): string {
  const [first = ''] = FIRST_WORDS.exec(name) ?? [];
  return `“${collapseSpaces(truncate(first, LONGEST_ID))}”${first.length < name.trimEnd().length ? ' …' : ''}`;
}
