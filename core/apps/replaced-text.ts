// Which text a call to an app puts in the place of another. Most apps take a note, a page or an event whole, and keep no copy.

import type { McpTool } from '#platform/mcp-client';
import { isRecord, writtenJson } from '../foundation/text/json.ts';
import type { JsonObject, ModelToolCall, TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { toolCallsIn, toolResultsIn } from '../foundation/vocabulary/transcript.ts';
import type { ReplacedText } from '../tools/tool.ts';
import { appBehind } from '../tools/what-was-read.ts';
import { CELLS, IS_FILE, NAMES, TEXTS } from './app-places.ts';
import {
  type Field,
  fieldsIn,
  givesText,
  isCalled,
  knowsField,
  thingsTold,
  wordsOfName,
} from './call-fields.ts';
import { isLook } from './calls-before.ts';

/** Whatever else is done to a thing with an id may put the new text in the place of the old. */
const ADDS =
  /\b(?:add|append|capture|close|comment|complete|copy|create|draft|duplicate|finish|generate|import|insert|log|make|move|new|plan|play|prepend|queue|record|rename|reply|say|schedule|show|speak|start|stop|track|set (?:alarm|reminder|timer))\b/;
/** What has only a name is mostly new, but for these. */
const REPLACES =
  /\b(?:change|edit|modify|overwrite|patch|put|replace|rewrite|save|set(?! (?:alarm|reminder|timer))|store|sync|update|upsert|write)\b/;
/** These take all that there is, and need no name for it. */
const WHOLE = /^(?:overwrite|replace|sync)\b| list$/;
const IS_ID = new Set(['id', 'uid', 'uuid', 'gid', 'key', 'slug', 'number', 'range']);
const IS_KEY = /id$|^(?:key|number|path)$/i;
/** Who names a part leaves the rest: "old_text", "operation: append". A branch keeps what was there. */
const NAMES_PART =
  /^(?:after|append|before|branch$|children|column$|find|heading|insert|line|match|old|position|prepend|row$|search)/i;
const ADDS_TO = /^(?:add|append|insert|prepend)$/i;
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
  entries: TranscriptEntry[],
): ReplacedText | undefined {
  const fields = fieldsIn(input);
  const { ids, texts } = partsOf(tool.name, fields);
  const adds = onlyAdds(tool.name);
  const isFree = (adds && !ids.some(isFile)) || namesPart(tool, fields, texts);
  const isWhole = ids.length > 0 || WHOLE.test(wordsIn(tool.name));
  if (isFree || !isWhole || texts.length === 0) return;

  const names = fields.filter((field) => !texts.includes(field) && knowsField(tool, field.name));
  const told = answersOf(entries, name).flatMap((answer) => textIn(answer, { ids, names, texts }) ?? []);
  if (told.length === 0 && adds) return;
  return { was: told.at(-1) ?? null, now: writtenIn(texts), ids: ids.map((id) => `${id.name}: ${id.text}`) };
}

const wordsIn = (tool: string): string => wordsOfName(tool.replace(/^.*?__/, '')).join(' ');
const onlyAdds = (tool: string): boolean => ADDS.test(wordsIn(tool)) && !REPLACES.test(wordsIn(tool));

/** A field that the app doesn't know may say anything. */
const namesPart = (tool: McpTool, fields: Field[], texts: Field[]): boolean =>
  fields.some(
    (field) =>
      knowsField(tool, field.name) &&
      !/^(?:null)?$/.test(field.text) &&
      (field.path.some((name) => NAMES_PART.test(name)) ||
        (!texts.includes(field) && ADDS_TO.test(field.text)) ||
        (/^(?:cells?|range)$/i.test(field.name) && ONE_ROW.test(field.text))),
  );

/** Which thing a call means, and what it writes there */
function partsOf(tool: string, fields: Field[]): { ids: Field[]; texts: Field[] } {
  const ids = fields.filter(
    (field) => !field.path.includes('parent') && (isCalled(field.name, IS_ID) || isFile(field)),
  );
  const others = fields.filter((field) => !ids.includes(field));
  const names = others.filter(({ name }) => NAMES.has(name.toLowerCase()));
  const texts = others.filter(
    (field) => !names.includes(field) && (isCalled(field.name, TEXTS) || CELLS.test(field.name)),
  );
  if (ids.length > 0) return { ids, texts: [...texts, ...names] };
  return { ids: REPLACES.test(wordsIn(tool)) ? names : [], texts };
}

const isFile = ({ name }: Field): boolean => IS_FILE.test(name) && !isCalled(name, TEXTS);

const writtenIn = (fields: Field[]): string => fields.map(({ text }) => text).join('\n');

/** Whether a call names this thing and wants nothing else. To look for its name finds others, too. */
function namesOnly({ ids, names }: Changed, given: Field[]): boolean {
  const its = given.filter(
    (field) =>
      (isCalled(field.name, IS_ID) || isFile(field) || NAMES.has(field.name.toLowerCase())) &&
      ids.some(({ text }) => text === field.text),
  );
  const isSame = ({ name, text }: Field) => names.some((same) => same.name === name && same.text === text);
  return (
    ids.every((id) => its.some(({ text }) => text === id.text)) &&
    given.every((field) => its.includes(field) || isSame(field) || /^(?:null)?$/.test(field.text))
  );
}

/** What this app has answered, each with its call. */
function answersOf(transcript: TranscriptEntry[], name: string): Answered[] {
  const [app] = appBehind(name) ?? [];
  const calls = toolCallsIn(transcript);
  return toolResultsIn(transcript).flatMap(({ callId, content, isError }) => {
    const call = calls.findLast(({ id }) => id === callId);
    return call && appBehind(call.name)?.[0] === app ? { call, content, isError } : [];
  });
}

/** What a change means, what else it tells the app, and what it writes there */
type Changed = Record<'ids' | 'names' | 'texts', Field[]>;

/** Undefined where an answer tells nothing of it. */
function textIn({ call, content, isError }: Answered, changed: Changed): string | undefined {
  const { ids } = changed;
  const given = fieldsIn(call.input);
  const { ids: meant, texts } = partsOf(call.name, given);
  const written = isLook(call.name) ? [] : texts;
  const isAbout = namesOnly(changed, written.length > 0 ? meant : given);
  if (onlyAdds(call.name) && !given.some(isFile)) return undefined;
  if (!isAbout && givesText(call.name)) return undefined;
  if (written.length > 0) return isAbout && !isError ? writtenIn(written) : undefined;

  for (const { text } of ids) {
    const thing = thingsTold([content], text).find((each) =>
      Object.entries(each).some(([name, value]) => IS_KEY.test(name) && String(value) === text),
    );
    const same = changed.texts.flatMap((field) => thing?.[field.name] ?? []).map(String);
    if (same.length > 0) return same.join('\n');
  }
  if (!isAbout) return undefined;
  if ((isError || content.length < 40) && NOTHING_THERE.test(content)) return '';
  if (isError) return undefined;
  const json = writtenJson(content);
  return isRecord(json) || Array.isArray(json)
    ? writtenIn(partsOf(call.name, fieldsIn(json)).texts)
    : content;
}
