// What the card for a call to an app shows: all that the app gets, and what was told and done before with what that names.

import type { McpTool } from '#platform/mcp-client';
import { writtenJson } from '../foundation/text/json.ts';
import { stableStringify } from '../foundation/text/text.ts';
import type { Effect } from '../foundation/vocabulary/effects.ts';
import type { JsonObject, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import type { AppPlace } from '../tools/tool.ts';
import { linksIn } from '../tools/web-links.ts';
import { fieldsIn } from './call-fields.ts';
import { answersAbout, rowsAt, stepsBefore } from './calls-before.ts';
import { allToldOf, isMark, isPerson, tellsOf } from './things-told.ts';

export interface AppCall {
  /** The name of its app */
  app: string;
  tool: McpTool;
  input: JsonObject;
  effect: Effect;
  places: AppPlace[];
  /** What this app has told, and what others have. */
  told: string[];
  elsewhere: string[];
  /** What its project did before. */
  entries: TranscriptEntry[];
}

/** Whoever pays or answers agrees to what was told. No text that goes out can look like that, since it stands below. */
const GOES_OUT = 'What the app gets, down to the last line:';

/** "index: 1" */
const NOT_TOLD = 'Nothing told me what that is, so look there before you say yes.';

export function linesOf(call: AppCall): string[] {
  const known = knownOf(call);
  const given = fieldsOf(call, tellsOf(call.told));
  const isUnknown = call.effect === 'delete' && known.length === 0 && !given.includes(' (');
  return [
    ...known.map((line) => `> ${line.replace(LINE_END, ' ')}`),
    ...(isUnknown ? [NOT_TOLD] : []),
    ...(isAnswer(call) ? [GOES_OUT] : []),
    given,
  ];
}

const isAnswer = ({ effect }: AppCall): boolean => effect === 'purchase' || effect === 'communicate';

/** What was told and done before with the people, places, ids and links in a call. */
function knownOf(call: AppCall): string[] {
  const { app, input, effect, places, told, elsewhere, entries } = call;
  if (effect === 'read') return [];
  const ids = fieldsIn(input).flatMap(({ name, text, path: [first] }) => {
    const isMeant = isPerson(name) || isMark(text) || places.some(({ field }) => field === first);
    return [...(isMeant && text ? [text] : []), ...linksIn(text)];
  });
  const before = stepsBefore(ids, entries, effect === 'purchase' ? app : undefined);
  const meant = [...ids, ...before.flatMap((step) => step.ids)];
  return [
    ...allToldOf(meant, told, isAnswer(call) ? answersAbout(meant, app, entries) : []),
    ...allToldOf(meant.filter(isRare), elsewhere.filter(writtenJson), []).map(
      (line) => `In another app: ${line}`,
    ),
    ...rowsAt(input, app, entries),
    ...before.map(({ text }) => `I did before: ${text}`),
  ];
}

/** "2" is something else in each app. */
const isRare = (id: string): boolean => /^(?=.*\d).{5}/.test(id);

/** Also those that a page shows as one: what follows would look like a field. Below empty ones, it would be out of sight. */
const LINE_END = /\s*[\n\v\f\r\u0085\u2028\u2029]\s*/g;

/**
 * All that the app is given, for its card. What is cut there is the middle of a long text, never whom it is for, however many
 * fields a brain adds of its own.
 */
function fieldsOf({ tool, input, places }: AppCall, tells: (place: string) => string[]): string {
  const properties = Object(Object(tool.inputSchema).properties);
  const lines = Object.entries(input).map(([name, value]) => {
    const written = typeof value === 'string' ? value : stableStringify(value);
    const isOwn = !Object.hasOwn(properties, name);
    const people = fieldsIn(value, [name]).filter((field) => isPerson(field.name) || isMark(field.text));
    const meant = [
      ...places.flatMap(({ field, key }) => (field === name ? key : [])),
      ...people.map(({ path, text }) => `${path.join('.')}: ${text}`),
    ];
    const known = [...new Set([...new Set(meant)].flatMap(tells))].join(', ');
    const about = isOwn && Object.keys(properties).length > 0 ? 'No field of this app: ' : '';
    return { isOwn, line: `${about}${name}: ${written}${known && ` (${known})`}`.replace(LINE_END, '\n  ') };
  });
  const sorted = lines.toSorted((a, b) => +a.isOwn - +b.isOwn || a.line.length - b.line.length);
  return sorted.map(({ line }) => line).join('\n');
}
