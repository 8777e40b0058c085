// What an MCP server's tools are to Kelvo: their names, what their calls change, and their answers as text.

import type { McpTool } from '#platform/mcp-client';
import { sha256Hex } from '../foundation/crypto.ts';
import { isRecord } from '../foundation/text/json.ts';
import { asPhrase } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { ToolDescription } from '../tools/tool.ts';
import { placesIn, TEXTS } from './app-places.ts';
import {
  type Field,
  fieldsIn,
  firstSentence,
  isCalled,
  knowsField,
  thingsTold,
  wordsOfName,
} from './call-fields.ts';
import { toolNameWords } from './tool-effects.ts';

/** The fields in which an app is told what in the house it changes, such as "light.kitchen". To "turn_off", a "name" is one. */
const THING =
  /^(?:(?:area|entity|device|accessory|floor|room|scene|script|automation|shortcut)(?:_?(?:id|name)s?)?|(?:on|off|toggle)_name)$/i;
/** All that is there, or only what is of a "domain" */
const AREA = /^(?:area|floor|room)/i;
/** Beside a device, this tells where it is. An id there means all the others, too. */
const AREA_NAME = /^(?:area|floor|room)(?!_?ids?$)/i;
/** What gets files and pictures is no lamp: somebody in the same network may have called theirs "TV". */
const GETS_THINGS = /\b(?:cast|copy|display|mirror|project|send|share|show|stream|sync|transfer|upload)\b/;
const PLAYS = /^(?:play|pause|queue|resume|skip)\b/;

/** What a call changes of the owner's own. Nobody else can write into a lamp or a song, so a song is no place. */
export function ownersPart(
  tool: McpTool,
  input: JsonObject,
  told: string[] = [],
): NonNullable<ToolDescription['owners']> {
  const words = toolNameWords(tool.name);
  const fields = fieldsIn(input);
  // A board has a "room", too.
  const isWritten = fields.some(({ name, text }) => isCalled(name, TEXTS) && /\p{L} /u.test(text));
  const isThing = (name: string) =>
    !isWritten &&
    !GETS_THINGS.test(words.join(' ')) &&
    (THING.test(name) || THING.test(`${words.at(-1)}_${name}`));
  const neighbours = told.flatMap((answer) => {
    const names = thingsTold([answer], '').flatMap((thing) => callsIt(thing) || []);
    return names.length > 0 ? names : answer.split(/\n|\\n/).map((line) => line.replace(/^\W*names?: /, ''));
  });
  const isKind = ({ name }: Field) => name === 'domain' && knowsField(tool, name);
  const kinds = fields.flatMap((field) => (isKind(field) ? field.text : [])).join(' ');
  const given = fields.filter(({ name }) => isThing(name));
  const devices = given.filter(({ name }) => !AREA_NAME.test(name));
  const things = (devices.length > 0 ? devices : given).flatMap(({ name: kind, text, path: [field = ''] }) =>
    text.split(/, */).flatMap((device) =>
      (AREA.test(kind) ? [`${device} ${kinds}`] : namesOf(device, kind, told)).map((name) => ({
        field,
        key: `${kind}: ${device}`,
        name,
        device,
        others: neighbours.filter((other) => AREA.test(kind) || !other.includes(device)),
      })),
    ),
  );
  const others = Object.fromEntries(Object.entries(input).filter(([name]) => !isThing(name)));
  const there = placesIn(tool, input, told);
  if (things.length === 0 && PLAYS.test(words.join(' ')) && there.says === '') {
    // "Pause the music" speaks of no other thing that can be paused.
    const verb = fields.length === 0 && words.length > 1 ? new RegExp(`\\b${words[0]}\\b`, 'gi') : '';
    const about = `${wordsOfName(tool.name).join(' ')} ${firstSentence(tool.description ?? '')}`;
    return { about: about.replaceAll(verb, '') };
  }
  if (things.length === 0) return there;
  const values = fieldsIn(others).flatMap((field) => (isKind(field) ? [] : field.text));
  return { ...there, says: values.join('\n'), places: things };
}

/** Whoever invites their owner to something chooses a name and a "uid" for it: so that is none, and of several names each counts. */
function namesOf(device: string, field: string, told: string[]): string[] {
  const things = thingsTold(told, device).filter((thing) => String(thing[field] ?? thing.id) === device);
  const names = things.map(callsIt).filter(Boolean);
  return names.length > 0 ? [...new Set(names)] : [device];
}

/** "switch.kitchen_2 Kitchen freezer" */
const callsIt = (thing: Record<string, unknown>): string =>
  fieldsIn(thing)
    .filter(({ name }) => /(?:id|name)$|title|label/i.test(name))
    .map(({ text }) => text)
    .join(' ');

/** The name under which a brain calls the tool; one that is too long ends in a hash. */
export function toolNameFor(app: string, tool: string): string {
  const name = `${app}__${tool}`.replace(/[^\w-]/g, '_');
  return name.length <= 64 ? name : `${name.slice(0, 55)}_${sha256Hex(name).slice(0, 8)}`;
}

export const titleOfMcpTool = ({ title, annotations, name }: McpTool): string =>
  asPhrase(title || annotations?.title || name, 60);

export function mcpInputSchema(schema: unknown): JsonObject {
  const { $schema, properties = {}, ...rest } = isRecord(schema) ? schema : {};
  return { ...rest, type: 'object', properties };
}

export function renderToolResult({ content, structuredContent, toolResult }: JsonObject): string {
  const pieces = (Array.isArray(content) ? content : []).filter(isRecord).map(renderPiece).filter(Boolean);
  if (pieces.length > 0) return pieces.join('\n\n');
  if (structuredContent !== undefined) return JSON.stringify(structuredContent, null, 2);
  return toolResult === undefined ? '(no output)' : JSON.stringify(toolResult);
}

function renderPiece({ type, text, mimeType, resource, name, uri }: JsonObject): string {
  if (type === 'text') return String(text ?? '');
  if (type === 'image' || type === 'audio') return `[${type}: ${mimeType}]`;
  if (type === 'resource_link') return `[link ${name}: ${uri}]`;
  if (type !== 'resource' || !isRecord(resource)) return '';
  return typeof resource.text === 'string' ? resource.text : `[resource ${resource.uri}]`;
}
