// Which text a call to an app puts in the place of another. Most apps take a note, a page or an event whole, and keep no copy.

import type { McpTool } from '#platform/mcp-client';
import { isRecord, writtenJson } from '../foundation/text/json.ts';
import { wordSet } from '../foundation/text/text.ts';
import type { JsonObject, ModelToolCall, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import type { ReplacedText } from '../tools/tool.ts';
import { appBehind } from '../tools/what-was-read.ts';
import { CELLS, IS_FILE, isCalled, NAMES, TEXTS } from './app-places.ts';
import { type Field, fieldsIn, knowsField, thingWith, wordsOfName } from './call-fields.ts';

/** Whatever else is done to a thing with an id or a path may put the new text in the place of the old. */
const KEEPS = wordSet(
  'add append close comment complete copy duplicate finish insert move prepend rename reply stop',
);
const CREATES = wordSet('capture create draft generate import log make new plan record schedule start track');
/** What has only a name is mostly new. */
const REPLACES = wordSet(
  'change edit modify overwrite patch put replace rewrite set store sync update upsert write',
);
/** Who names a part leaves the rest: "old_text", "operation: append". A branch keeps what was there. */
const NAMES_PART =
  /^(?:after|append|before|branch$|children|column$|find|heading|insert|line|match|old|position|prepend|row$|search)/i;
const ADDS_TO = /^(?:add|append|insert|prepend)$/i;
const IDS = wordSet('id uid uuid gid key slug handle login username email');
/** Said beside a change, such as that of a task or a file */
const REMARKS = /comment|message/i;
const CELL = /^(?:cells?|range)$/i;
/** "B4", "Sheet1!A5:C5" */
const ONE_ROW = /^(?:.*!)?\$?[a-z]+\$?(\d+)(?::\$?[a-z]+\$?\1)?$/i;
const NOTHING_THERE =
  /\b(?:not (?:be )?(?:found|exist)|no such|no \w+ (?:at|found|named|with)|doesn['’]t exist|enoent|404)\b/i;

interface Answered {
  call: ModelToolCall;
  content: string;
  isError: boolean;
}

/** None for a call that only adds something. What stands there is what the app has told in this project, and null if it hasn't. */
export function replacedText(
  tool: McpTool,
  name: string,
  input: JsonObject,
  transcript: () => TranscriptEntry[],
): ReplacedText | undefined {
  const fields = fieldsIn(input);
  const { ids, texts } = partsOf(fields);
  const does = wordsOfName(tool.name.replace(/set(?=_?(?:alarm|reminder|timer))/i, 'create'));
  const isDone = (words: Set<string>) => does.some((word) => words.has(word));
  const creates = isDone(CREATES) && !isDone(REPLACES) && !/overwrit|replac/i.test(tool.description ?? '');
  // Of two events with one name, none is lost.
  const isNew = !ids.some(isFile) && (creates || (!ids.some(isId) && !isDone(REPLACES)));
  const isFree = isDone(KEEPS) || isNew || namesPart(tool, fields, texts);
  if (isFree || ids.length === 0 || texts.length === 0) return;

  const thing = { now: writtenIn(texts), ids: ids.map((id) => `${id.name}: ${id.text}`) };
  const answers = answersOf(transcript(), name);
  for (const answer of answers.toReversed()) {
    const was = textIn(answer, ids, texts);
    if (was !== undefined) return { was, ...thing };
  }
  return creates ? undefined : { was: null, ...thing };
}

function namesPart(tool: McpTool, fields: Field[], texts: Field[]): boolean {
  if (texts.length > 0 && texts.every(({ path }) => path.some((name) => NAMES_PART.test(name)))) return true;
  return fields
    .filter(({ name }) => knowsField(tool, name))
    .some(
      (field) =>
        NAMES_PART.test(field.name) ||
        (!texts.includes(field) && ADDS_TO.test(field.text)) ||
        (CELL.test(field.name) && ONE_ROW.test(field.text)),
    );
}

/** Which thing a call means, and what it writes there: in "note: Shopping, text: milk" the first says which. */
function partsOf(fields: Field[]): { ids: Field[]; texts: Field[] } {
  const ids = fields.filter((field) => !field.path.includes('parent') && (isId(field) || isFile(field)));
  const others = fields.filter((field) => !ids.includes(field));
  const names = others.filter(({ name }) => NAMES.has(name.toLowerCase()));
  const texts = others.filter(
    ({ name }) =>
      !NAMES.has(name.toLowerCase()) && !REMARKS.test(name) && (isCalled(name, TEXTS) || CELLS.test(name)),
  );
  if (ids.length > 0) return { ids, texts: [...texts, ...names] };
  return names.length > 0 ? { ids: names, texts } : { ids: texts.slice(0, 1), texts: texts.slice(1) };
}

const isId = ({ name }: Field): boolean => isCalled(name, IDS) || /^(?:number|range)$/i.test(name);
const isFile = ({ name }: Field): boolean => IS_FILE.test(name) && !isCalled(name, TEXTS);

const writtenIn = (fields: Field[]): string => fields.map(({ text }) => text).join('\n');

/** What this app has answered, each with its call. */
function answersOf(transcript: TranscriptEntry[], name: string): Answered[] {
  const [app] = appBehind(name) ?? [];
  const calls = transcript.flatMap((entry) => (entry.role === 'assistant' ? entry.toolCalls : []));
  return transcript.flatMap((entry) =>
    (entry.role === 'tool_results' ? entry.results : []).flatMap(({ callId, content, isError }) => {
      const call = calls.findLast(({ id }) => id === callId);
      return call && appBehind(call.name)?.[0] === app ? { call, content, isError } : [];
    }),
  );
}

const does = ({ name }: ModelToolCall, words: Set<string>): boolean =>
  wordsOfName(name.replace(/^.*?__/, '')).some((word) => words.has(word));

/** Undefined where an answer tells nothing of it. */
function textIn({ call, content, isError }: Answered, ids: Field[], texts: Field[]): string | undefined {
  const given = fieldsIn(call.input);
  const isAbout = ids.every((id) => given.some(({ text }) => text === id.text));
  if (does(call, KEEPS)) return undefined;
  if (does(call, REPLACES) || does(call, CREATES))
    return isAbout && !isError ? writtenIn(partsOf(given).texts) : undefined;

  for (const { text } of ids) {
    const thing = thingWith(text, /id$|^(?:key|number|path)$/i, [content]);
    const same = texts.flatMap((field) => thing[field.name] ?? []).map(String);
    if (same.length > 0) return same.join('\n');
  }
  if (!isAbout) return undefined;
  if ((isError || content.length < 200) && NOTHING_THERE.test(content)) return '';
  if (isError) return undefined;
  const json = writtenJson(content);
  return isRecord(json) || Array.isArray(json) ? writtenIn(partsOf(fieldsIn(json)).texts) : content;
}
