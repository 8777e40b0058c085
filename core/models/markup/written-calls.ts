// Tool calls that a model wrote into its reply, because its server doesn't know how it calls tools.

import { isRecord, writtenJson } from '../../foundation/text/json.ts';
import { firstChars } from '../../foundation/text/text.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';

/**
 * The input stays an empty object whenever parseError is set, so look at parseError before using
 * it. The name isn't always an offered tool: a block that is JSON as a whole keeps the name it
 * gives.
 */
export interface WrittenCall {
  name: string;
  input: JsonObject;
  /** The arguments when they can't be read. */
  parseError?: string;
}

/** Reads what stands between the marks of a call, in whichever way the model's family writes it. */
export function callsIn(block: string, offered: ReadonlySet<string>): WrittenCall[] {
  // Readable JSON settles the matter alone: if it isn't a call, the result is empty and no tool
  // name is searched for in it.
  const value = writtenJson(block);
  if (value !== undefined) return callsOf(value);

  // Dots and colons part words here, so "functions.search_web:0" still yields search_web.
  const name = block.match(/[\w-]+/g)?.find((word) => offered.has(word));
  if (!name) return [];
  const rest = block.slice(block.indexOf(name) + name.length);
  // Tags are tried first. With no brace in the rest, this is slice(-1, 0), which is empty.
  const input = taggedFields(rest) ?? writtenJson(rest.slice(rest.indexOf('{'), rest.lastIndexOf('}') + 1));
  if (isRecord(input)) return [{ name, input }];
  // The whole block is read again here, because one list may hold several such calls.
  if (/^\s*\(/.test(rest)) return pythonCalls(block, offered);
  return rest.includes('{') ? [unreadable(name, rest.slice(rest.indexOf('{')))] : [{ name, input: {} }];
}

/** The calls that a JSON value stands for; none unless all of it is calls. */
function callsOf(value: unknown): WrittenCall[] {
  // One element that is no call discards the others too, so ordinary data isn't half taken for
  // calls.
  const calls = (Array.isArray(value) ? value : [value]).map(callOf);
  return calls.every((call) => call !== null) ? calls : [];
}

function callOf(value: unknown): WrittenCall | null {
  if (!isRecord(value)) return null;
  if (isRecord(value.function)) return callOf(value.function);
  const name = value.name ?? value.function ?? value.tool;
  const written = value.arguments ?? value.parameters ?? value.args ?? value.input;
  if (typeof name !== 'string' || !name || written === undefined) return null;
  // Arguments may be JSON inside a string, which is read a second time; an empty string counts as
  // no arguments.
  const input = typeof written === 'string' ? writtenJson(written || '{}') : (written ?? {});
  return isRecord(input) ? { name, input } : unreadable(name, String(written));
}

const unreadable = (name: string, written: string): WrittenCall => ({
  name,
  input: {},
  parseError: firstChars(written, 500),
});

const FIELD_TAGS = [
  /<parameter(?:=| name=)"?([\w-]+)"?[^>]*>(.*?)<\/parameter>/gs,
  /<arg_key>(.*?)<\/arg_key>\s*<arg_value>(.*?)<\/arg_value>/gs,
];

/**
 * Returns undefined rather than an empty object when there are no tags, so that the caller goes on
 * to try JSON. Values stay strings, and a repeated name keeps its last value.
 */
function taggedFields(text: string): JsonObject | undefined {
  const fields = FIELD_TAGS.flatMap((tags) => [...text.matchAll(tags)]);
  if (fields.length === 0) return undefined;
  return Object.fromEntries(fields.map(([, name = '', value = '']) => [name.trim(), value.trim()]));
}

const PYTHON_STRING = `"(?:[^"\\\\]|\\\\.)*"|'(?:[^'\\\\]|\\\\.)*'`;
/**
 * Quoted strings may hold parentheses, but bare ones may not. So in
 * print(default_api.search_web(query="tea")) the outer call doesn't match and the inner one does.
 */
const PYTHON_CALL = new RegExp(`(?<![\\w-])([\\w-]+)\\(((?:[^()"']|${PYTHON_STRING})*)\\)`, 'gs');
const PYTHON_FIELD = new RegExp(`(?<!\\w)(\\w+)\\s*=\\s*(?:(${PYTHON_STRING})|([^,]+))`, 'gs');

/** `search(query="tea", count=3)` */
function pythonCalls(block: string, offered: ReadonlySet<string>): WrittenCall[] {
  return [...block.matchAll(PYTHON_CALL)]
    .filter(([, name = '']) => offered.has(name))
    .map(([, name = '', fields = '']) => ({
      name,
      input: Object.fromEntries(
        [...fields.matchAll(PYTHON_FIELD)].map(([, field = '', string, other = '']) => [
          field,
          string?.slice(1, -1).replace(/\\(["'])/g, '$1') ?? writtenJson(other) ?? other.trim(),
        ]),
      ),
    }));
}
