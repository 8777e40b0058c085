// Small models send null for what they leave out, "5" for a number, one text where a list is wanted, and fields that
// nobody asked for. What they mean is plain from the schema.

import type { ZodSafeParseResult, ZodType, z } from 'zod';
import { isRecord, writtenJson } from '../foundation/text/json.ts';

type Issue = z.core.$ZodIssue;

/** Mending a field may uncover the next fault, inside it. */
const MOST_ROUNDS = 4;

/** As `safeParse`; what doesn't fit the schema is first read as it was meant. */
export function parseMeant<Value>(schema: ZodType<Value>, input: unknown): ZodSafeParseResult<Value> {
  let parsed = schema.safeParse(input);
  if (parsed.success || !isRecord(input)) return parsed;
  const mended = structuredClone(input);
  for (let round = 0; !parsed.success && round < MOST_ROUNDS; round++) {
    const changes = parsed.error.issues.map((issue) => mend(mended, issue));
    if (!changes.includes(true)) break;
    parsed = schema.safeParse(mended);
  }
  return parsed;
}

/** Whether anything could be changed about the issue. */
function mend(input: Record<string, unknown>, issue: Issue): boolean {
  const holder = issue.path.slice(0, -1).reduce<unknown>((value, key) => Object(value)[key], input);
  if (issue.code === 'unrecognized_keys') {
    const place: unknown = issue.path.reduce<unknown>((value, key) => Object(value)[key], input);
    return isRecord(place) && issue.keys.every((key) => delete place[key]);
  }
  const key = issue.path.at(-1);
  if (key === undefined || typeof holder !== 'object' || holder === null || !Object.hasOwn(holder, key))
    return false;
  const fields = holder as Record<PropertyKey, unknown>;
  const value = fields[key];
  if ((value === null || value === '') && !Array.isArray(holder)) return delete fields[key];
  const meant = meantValue(value, issue);
  if (meant === undefined) return false;
  fields[key] = meant;
  return true;
}

function meantValue(value: unknown, issue: Issue): unknown {
  if (issue.code === 'invalid_value' && typeof value === 'string') {
    return issue.values.find((each) => String(each).toLowerCase() === value.trim().toLowerCase());
  }
  if (issue.code !== 'invalid_type') return undefined;
  const text = typeof value === 'string' ? value.trim() : '';
  switch (issue.expected) {
    case 'number':
    case 'int':
      return text && Number.isFinite(Number(text)) ? Number(text) : undefined;
    case 'boolean':
      return { true: true, false: false }[text.toLowerCase()];
    case 'string':
      return ['number', 'boolean'].includes(typeof value) ? String(value) : undefined;
    case 'array':
      return jsonOf(text, Array.isArray) ?? [value];
    case 'object':
    case 'record':
      return jsonOf(text, isRecord);
    default:
      return undefined;
  }
}

function jsonOf(text: string, fits: (value: unknown) => boolean): unknown {
  const value = writtenJson(text);
  return fits(value) ? value : undefined;
}
