// The fields of a call to an app, and what the app has told of what they name.

import { isRecord, writtenJson } from '../foundation/text/json.ts';
import { withoutAccents } from '../foundation/text/text.ts';

export interface Field {
  name: string;
  text: string;
  /** Its name behind those of what it is in, such as "attendees", "id". */
  path: string[];
}

/** Also those inside others: one call can hold many. */
export function fieldsIn(value: unknown, path: string[] = []): Field[] {
  if (Array.isArray(value)) return value.flatMap((each) => fieldsIn(each, path));
  if (isRecord(value))
    return Object.entries(value).flatMap(([name, inside]) => fieldsIn(inside, [...path, name]));
  // Some apps take all they need as one text.
  const inside = typeof value === 'string' && /^\s*[[{]/.test(value) && writtenJson(value);
  if (inside) return fieldsIn(inside, path);
  return value === undefined ? [] : [{ name: path.at(-1) ?? '', text: String(value), path }];
}

export const wordsOfName = (name: string): string[] =>
  withoutAccents(name.replace(/([a-z0-9])([A-Z])/g, '$1 $2'))
    .toLowerCase()
    .match(/[a-z0-9]+/g) ?? [];

/** What the app's last answer that knows it tells of a thing. */
export function itemWith(id: string, told: string[]): string {
  if (id.length < 4) return '';
  const answer = told.findLast((text) => text.includes(id)) ?? '';
  const at = answer.indexOf(id);
  const before = answer.slice(Math.max(0, at - 200), at);
  const after = answer.slice(at, at + id.length + 200);
  const isRecord = before.includes('{');
  return (
    before.slice(before.lastIndexOf(isRecord ? '{' : '\n') + 1) +
    (after.split(isRecord ? '}' : '\n', 1)[0] ?? '')
  );
}
