// What an MCP server's tools are to Kelvo: their names, what an owner may speak of them by, and their answers as text.

import type { McpTool } from '#platform/mcp-client';
import { sha256Hex } from '../foundation/crypto.ts';
import { isRecord } from '../foundation/text/json.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { AppPlace, ToolDescription } from '../tools/tool.ts';
import { placesIn } from './app-places.ts';
import { fieldsIn, firstSentence, thingWith } from './call-fields.ts';
import { letsIn } from './entrances.ts';
import { ONLY_VERBS, toolNameWords } from './tool-effects.ts';

/** The fields in which an app is told what in the house it changes, such as "light.kitchen". To "turn_off", a "name" is one. */
const THING =
  /^(?:(?:entity|device|accessory|scene|script|automation|shortcut)(?:_?(?:id|name)s?)?|(?:on|off|toggle)_name)$/i;
type OwnersOfCall = NonNullable<ToolDescription['owners']> & { things: string[]; places: AppPlace[] };

/** By what an owner may speak of a call: the tool's own name, what it is done to, or else "Turn on a light" of Smart Home */
export function wordsAbout(app: string, tool: McpTool, input: JsonObject, told: string[] = []): OwnersOfCall {
  const words = toolNameWords(tool.name);
  const fields = fieldsIn(input);
  const known = JSON.stringify(tool.inputSchema ?? {});
  const thingsBy = (isThing: (field: string) => boolean) =>
    fields.flatMap(({ name: field, text: value }) =>
      isThing(field) && known.includes(`${JSON.stringify(field)}:`) ? value.split(',') : [],
    );
  const things = thingsBy((field) => THING.test(field) || THING.test(`${words.at(-1)}_${field}`));
  return {
    about: words.filter((word) => !ONLY_VERBS.has(word)).join(' '),
    things:
      things.length > 0
        ? things.map((thing) => `${thing} ${nameOfThing(thing, told)}`)
        : thingsBy((field) => field === 'domain'),
    // Who speaks of the car needn't want its roof to open.
    within: words.includes('open') ? '' : `${app} ${firstSentence(tool.description ?? titleOfMcpTool(tool))}`,
    letsIn: letsIn(tool, app, input, told),
    ...placesIn(tool.name, input, told, things),
  };
}

/** "Kitchen freezer" of "switch.kitchen_2" */
const nameOfThing = (thing: string, told: string[]): string =>
  fieldsIn(thingWith(thing, /id$/i, told))
    .filter(({ name }) => /name$|title|label/i.test(name))
    .map(({ text }) => text)
    .join(' ');

/** The name under which a brain calls the tool; one that is too long ends in a hash. */
export function toolNameFor(app: string, tool: string): string {
  const name = `${app}__${tool}`.replace(/[^\w-]/g, '_');
  return name.length <= 64 ? name : `${name.slice(0, 55)}_${sha256Hex(name).slice(0, 8)}`;
}

export const titleOfMcpTool = ({ title, annotations, name }: McpTool): string =>
  title || annotations?.title || name;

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
