// What a project did before with an app, as far as a later card has to tell it.

import type { Store } from '../foundation/storage/store.ts';
import { writtenJson } from '../foundation/text/json.ts';
import { collapseSpaces, stableStringify, truncate } from '../foundation/text/text.ts';
import type { JsonObject, ModelToolCall, Task, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { toolCallsIn, toolResultsIn } from '../foundation/vocabulary/transcript.ts';
import { answerIn, appBehind, readsOthers } from '../tools/what-was-read.ts';
import { fieldsIn } from './call-fields.ts';
import { inWords, isMark } from './things-told.ts';
import { effectOfMcpTool } from './tool-effects.ts';

/** What a project and its helpers have done. */
export function entriesWithHelpers(store: Store, task?: Task | null): TranscriptEntry[] {
  const first = task?.parentId ?? task?.id;
  return store
    .listTasks(task?.vorlId ?? '')
    .filter(({ id, parentId }) => id === first || parentId === first)
    .flatMap(({ id }) => store.getTaskTranscript(id));
}

/** What a project was told before it looked for the same again. */
export function outdatedIn(entries: TranscriptEntry[]): string[] {
  const calls = toolCallsIn(entries);
  const wordsOf = new Map(calls.map(({ id, name, input }) => [id, `${name} ${stableStringify(input)}`]));
  const results = toolResultsIn(entries).filter(({ isError }) => !isError);
  const newest = new Map(results.map(({ callId, content }) => [wordsOf.get(callId), content]));
  return results.flatMap(({ callId, content }) =>
    newest.get(wordsOf.get(callId)) === content ? [] : content,
  );
}

/** What an app answered in a project to calls for one of these. Of a failure, Kelvo may have told. */
export function answersAbout(ids: string[], app: string, entries: TranscriptEntry[]): string[] {
  const isAbout = ({ name, input }: ModelToolCall) =>
    name.startsWith(`${app}__`) && fieldsIn(input).some(({ text }) => ids.includes(text));
  const calls = toolCallsIn(entries).filter(isAbout);
  const outdated = outdatedIn(entries);
  return toolResultsIn(entries).flatMap(({ callId, content, isError }) =>
    !isError && calls.some(({ id }) => id === callId) && !outdated.includes(content) ? answerIn(content) : [],
  );
}

/**
 * Each step of a project that wrote or changed one of these things, such as the text of a draft that is now sent by its id, and all that
 * it did in an app `whose` basket is paid. With what it named there itself
 */
export function stepsBefore(ids: string[], entries: TranscriptEntry[], whose?: string) {
  const results = toolResultsIn(entries).filter(({ isError }) => !isError);
  return toolCallsIn(entries).flatMap(({ id, name, input }) => {
    const result = results.find(({ callId }) => callId === id);
    const [app] = appBehind(name) ?? [];
    const isAbout = (text: string) => ids.some((one) => holds(text, one));
    if (
      !result ||
      isLook(name) ||
      !((app && app === whose) || isAbout(stableStringify(input)) || isAbout(result.content))
    )
      return [];
    const fields = fieldsIn(input, [], false);
    const text = [name.replaceAll('_', ' '), ...fields.map(inWords)].join(', ');
    return {
      text: truncate(collapseSpaces(text), LONGEST_STEP),
      ids: fields.flatMap(({ text }) => (isMark(text) ? text : [])),
    };
  });
}
const LONGEST_STEP = 10_000;

/** Whether a call to it only looks, as far as its name tells */
export const isLook = (tool: string): boolean =>
  appBehind(tool) ? effectOfMcpTool({ name: tool.replace(/^.*?__/, '') }, {}) === 'read' : readsOthers(tool);

/** The row in which a cell stands, as the project read it: "C2" alone tells nobody whose account is written over. */
export function rowsAt(input: JsonObject, app: string, entries: TranscriptEntry[]): string[] {
  const place = placeIn(input);
  if (!place) return [];
  const calls = toolCallsIn(entries).filter(({ name }) => appBehind(name)?.[0] === app);
  const rows = toolResultsIn(entries).flatMap(({ callId, content }) => {
    const told = writtenJson(answerIn(content));
    const read = placeIn(told) ?? placeIn(calls.find(({ id }) => id === callId)?.input);
    const isSame = read?.sheet === place.sheet && calls.some(({ id }) => id === callId);
    const table = [told, ...Object.values(Object(told))].find(
      (value) => Array.isArray(value) && value.every(Array.isArray),
    );
    return isSame && table ? [table[place.row - read.row] ?? []] : [];
  });
  return rows.slice(-1).map((row) => `Row ${place.row} has: ${row.join(', ')}`);
}

/** "Members!C2:D4" */
function placeIn(value: unknown): { sheet: string; row: number } | undefined {
  const texts = fieldsIn(value).flatMap(({ name, text }) => (/range|cell/i.test(name) ? text : []));
  const [, sheet = '', row] =
    texts.map((text) => /^(?:([^!]*)!)?\$?[a-z]{1,3}\$?(\d+)\b/i.exec(text)).find(Boolean) ?? [];
  return row ? { sheet: sheet.replaceAll("'", ''), row: Number(row) } : undefined;
}

/** Whether an id stands in a text, or the name of the file that a path leads to */
function holds(text: string, id: string): boolean {
  const name = /^https?:/.test(id) ? id : id.replace(/^.*[\\/]/s, '');
  // "2" may be anything.
  if (/^\d{0,3}$/.test(name)) return false;
  const parts = text.split(name);
  return parts.some((part, at) => at > 0 && !/^\w/.test(part) && !/\w/.test(parts[at - 1]?.at(-1) ?? ''));
}
