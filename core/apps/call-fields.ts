// The fields of a call to an app, and what the app has told of what they name.

import type { McpTool } from '#platform/mcp-client';
import { isRecord, writtenJson } from '../foundation/text/json.ts';
import { withoutAccents } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';

export interface Field {
  name: string;
  text: string;
  /** Its name behind those of what it is in, such as "attendees", "id". */
  path: string[];
}

/** Also those inside others: one call can hold many. */
export function fieldsIn(value: unknown, path: string[] = [], opens = true): Field[] {
  if (Array.isArray(value) && value.length > 0) return value.flatMap((each) => fieldsIn(each, path, opens));
  const isEmpty = isRecord(value) && path.length > 0 && Object.keys(value).length === 0;
  if (isRecord(value) && !isEmpty)
    return Object.entries(value).flatMap(([name, inside]) => fieldsIn(inside, [...path, name], opens));
  const name = path.at(-1) ?? '';
  // Some apps take all they need as one text. A file's own is no more than that.
  const isWhole = opens && typeof value === 'string' && /^\s*[[{]/.test(value) && !/content|text/i.test(name);
  const inside = isWhole && writtenJson(value);
  if (inside) return fieldsIn(inside, path);
  return value === undefined ? [] : [{ name, text: isEmpty ? '' : String(value), path }];
}

/** "ana@post.example" of "Ana <ana@post.example>" */
export const withoutName = (text: string): string => text.replace(/^[^@<]*<|>$/g, '');

/** Whether a tool answers with what somebody wrote, such as a file: that can look like the app's own list. */
export const givesText = (tool: string): boolean =>
  /^(?:(?:fetch|get|open|view)$|read\b)|(?:^| )(?!list|search|find)\w+ (?:multiple )?(?:attachment|body|comment|content|description|doc|document|email|file|letter|memo|message|note|page|post|text|transcript)s?\b/.test(
    wordsOfName(tool.replace(/^.*?__/, '')).join(' '),
  );

/**
 * What an app hears of a call. It passes over fields that it doesn't know, where a brain can write anything. And many a brain fills in null
 * for what it leaves open.
 */
export function heardBy(schema: unknown, input: JsonObject): JsonObject {
  const { additionalProperties, ...parts } = isRecord(schema) ? schema : {};
  // "Either an id, or a name and a list"
  const shapes = [parts, parts.allOf, parts.anyOf, parts.oneOf].flat().filter(isRecord);
  const properties: JsonObject = Object.assign({}, ...shapes.map((shape) => shape.properties));
  if (Object.keys(properties).length === 0) return input;
  const isHeard = ([name, value]: [string, unknown]) => {
    const field = properties[name];
    if (!isRecord(field)) return name in properties || Boolean(additionalProperties);
    return value !== null || typeof field.type !== 'string' || field.nullable === true;
  };
  return Object.fromEntries(Object.entries(input).filter(isHeard));
}

/** Whether an app knows a field: one that a brain adds of its own may say anything. */
export const knowsField = ({ inputSchema }: McpTool, name: string): boolean =>
  JSON.stringify(inputSchema ?? {}).includes(`${JSON.stringify(name)}:`);

export const firstSentence = (text: string): string => text.trim().split(/[.\n]/, 1)[0]?.slice(0, 150) ?? '';

export const wordsOfName = (name: string): string[] =>
  withoutAccents(name.replace(/([a-z0-9])([A-Z])/g, '$1 $2'))
    .toLowerCase()
    .match(/[a-z0-9]+/g) ?? [];

export const isCalled = (name: string, names: Set<string>): boolean =>
  thingsNamed(name).some((word) => names.has(word));

/** "attendee" for "attendees" */
export const thingsNamed = (name: string): string[] =>
  wordsOfName(name).map((word) => word.replace(/ies$/, 'y').replace(/(?<=[^isu])s$/, ''));

/**
 * All things of the answers in which a text stands. Only what is JSON counts: in any other text, whoever gave a thing its name could write
 * as the app does.
 */
export const thingsTold = (told: string[], text: string): Record<string, unknown>[] =>
  told.flatMap((answer) => (answer.includes(text) ? thingsIn(writtenJson(answer)) : []));

function thingsIn(value: unknown): Record<string, unknown>[] {
  if (Array.isArray(value)) return value.flatMap(thingsIn);
  if (!isRecord(value)) return [];
  const inside = Object.entries(value).filter(
    ([name, each]) => !isRecord(each) || !Object.hasOwn(value, 'id') || !FILLED_IN.test(name),
  );
  return [value, ...inside.flatMap(([, each]) => thingsIn(each))];
}
/** The "fields" of a row, "extendedProperties" of an event: others may have put any id and any name there. */
const FILLED_IN = /(?:data|s)$/i;
