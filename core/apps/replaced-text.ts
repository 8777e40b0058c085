// Which text a call to an app puts in the place of another. Most apps take a note, a page or an event whole, and keep no copy.

import type { McpTool } from '#platform/mcp-client';
import { isRecord, writtenJson } from '../foundation/text/json.ts';
import { wordSet } from '../foundation/text/text.ts';
import type { JsonObject, ModelToolCall, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import type { ReplacedText } from '../tools/tool.ts';
import { appBehind } from '../tools/what-was-read.ts';
import { IDS, IS_FILE, isCalled, TEXTS } from './app-places.ts';
import { type Field, fieldsIn, thingWith, wordsOfName } from './call-fields.ts';

const REPLACES = wordSet(
  'change edit modify overwrite patch put rename replace rewrite set update upsert write',
);
const WRITES = new Set([...REPLACES, 'create']);
const ADDS = wordSet('add append create insert new prepend');
/** Who names a part leaves the rest: "old_text", "operation: append". */
const NAMES_PART = /^(?:after|append|before|find|heading|insert|line|match|old|position|prepend|search)/i;
const ADDS_TO = /^(?:add|append|insert|prepend)$/i;
/** In these, a thing has its name, or the call says which one it means. */
const NAMES = wordSet('name subject summary title');
const MANY_CELLS = /^(?:cells|data|rows|values)$/i;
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
  const known = JSON.stringify(tool.inputSchema ?? {});
  const fields = fieldsIn(input).filter((field) => known.includes(`${JSON.stringify(field.name)}:`));
  const { ids, texts } = partsOf(fields);
  const does = [...wordsOfName(tool.name), ...fields.flatMap(({ text }) => (REPLACES.has(text) ? text : []))];
  const isPart = fields.some(
    (field) =>
      NAMES_PART.test(field.name) || (!texts.includes(field) && ADDS_TO.test(field.text)) || isOneRow(field),
  );
  if (isPart || ids.length === 0 || texts.length === 0 || !does.some((word) => REPLACES.has(word))) return;

  const thing = { now: writtenIn(texts), ids: ids.map((id) => `${id.name}: ${id.text}`) };
  const answers = answersOf(transcript(), name);
  if (answers.some((answer) => hasMade(answer, ids))) return;
  for (const answer of answers.toReversed()) {
    const was = textIn(answer, ids, texts);
    if (was !== undefined) return { was, ...thing };
  }
  // An app that is told to create what isn't there yet
  return does.includes('create') ? undefined : { was: null, ...thing };
}

function partsOf(fields: Field[]): { ids: Field[]; texts: Field[] } {
  const isId = ({ name }: Field) => isCalled(name, IDS) || /^(?:number|range)$/i.test(name);
  const isFile = ({ name }: Field) => IS_FILE.test(name) && !isCalled(name, TEXTS);
  const ids = fields.filter((field) => isId(field) || isFile(field));
  const others = fields.filter((field) => !ids.includes(field));
  const names = others.filter(({ name }) => NAMES.has(name.toLowerCase()));
  const texts = others.filter(
    (field) => !names.includes(field) && (isCalled(field.name, TEXTS) || MANY_CELLS.test(field.name)),
  );
  return ids.length > 0 ? { ids, texts: [...texts, ...names] } : { ids: names, texts };
}

const isOneRow = ({ name, text }: Field): boolean => /^range$/i.test(name) && ONE_ROW.test(text);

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

/** What a project has made itself, it may write anew: the app has told its id. */
function hasMade({ call, content, isError }: Answered, ids: Field[]): boolean {
  const given = fieldsIn(call.input).map(({ text }) => text);
  const told = new Set(content.match(/[\w/-]+(?:\.[\w/-]+)*/g));
  return (
    !isError &&
    does(call, ADDS) &&
    ids.every(({ text }) => told.has(text)) &&
    !ids.some(({ text }) => given.includes(text))
  );
}

const does = ({ name }: ModelToolCall, words: Set<string>): boolean =>
  wordsOfName(name.replace(/^.*?__/, '')).some((word) => words.has(word));

/** Undefined where an answer tells nothing of it. */
function textIn({ call, content, isError }: Answered, ids: Field[], texts: Field[]): string | undefined {
  const given = fieldsIn(call.input);
  const isAbout = ids.every((id) => given.some(({ text }) => text === id.text));
  if (does(call, WRITES)) return isAbout && !isError ? writtenIn(partsOf(given).texts) : undefined;
  if (does(call, ADDS)) return undefined;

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
