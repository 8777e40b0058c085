// Where a call to an app puts something, or what it changes there: that is whatever tells neither what the thing says nor what it is like.

import type { McpTool } from '#platform/mcp-client';
import { wordSet } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { AppPlace } from '../tools/tool.ts';
import { type Field, fieldsIn, isCalled, knowsField, thingsNamed } from './call-fields.ts';
import { sureRecordsIn, toldOf } from './things-told.ts';

/** What is told there, whatever its field belongs to: "page_content" */
export const TEXTS = wordSet(
  'body cell comment content data description detail html item markdown message note property row summary text value',
);
/** In these, a thing has its name, or the call says which one it means. */
export const NAMES = wordSet('name subject summary title');
export const CELLS = /^(?:cells|data|rows?|values?)$/i;
/** What a thing is like. A field of any other name may say in an app's own words who sees it. */
const TRAITS = wordSet(
  `amount color count date day deadline due duration email end format icon kind language location method mode phone price
  priority quantity recurrence reminder start state status string time timezone type unit when zone`,
);
/** What is new is so anyway. By any other "false", such as "draft: false", others may see it. */
const OFF_ANYWAY = /all_?day|invite|notif|pinned|recur|remind|repeat|send|star/i;
const BEGINS =
  /^(?:active|backlog|confirmed|draft|needs.?action|new|not.?started|open|pending|planned|to.?do)$/i;
const TICKS_OFF = /^(?:is_?)?(?:archived?|checked|completed?|done|finished|read|starred)$/i;
/** Into something that is there already */
const ADDS = /append|prepend|text$|\bto \w+$|^(?:log|save|store|write)$/;
/** Something new */
const MAKES = /^(?:add|append|create|draft|log|make|new|plan|prepend|quick|record|save|schedule|write)\b/;
/** The app's own usual place, in its own words: a stranger can call a list "Default", but give it no such id. */
const USUAL = /id: (?:primary|default|@?me)$/i;
export const IS_FILE = /path$|^file(?!_?ids?$)/i;

/** Where a call puts something, or what it changes, and what it says there. The app may have `told` how that is called. */
export function placesIn(
  tool: McpTool,
  input: JsonObject,
  told: string[],
): { places: AppPlace[]; says: string; isNew: boolean } {
  const does = thingsNamed(tool.name).join(' ');
  const made = does.split(' ').at(-1) ?? '';
  const isMade = (name: string) => name.toLowerCase() === made;
  // "event_title" of an event, but no "list_title"
  const isToldThere = (name: string) =>
    !does.endsWith(` to ${name.toLowerCase()}`) &&
    thingsNamed(name).every(
      (word) => word === made || [TEXTS, NAMES, TRAITS].some((names) => names.has(word)),
    );
  const inSchema = fieldsIn(tool.inputSchema);
  // For what is new, the app's own default is no choice.
  const isDefault = ({ name, text }: Field) =>
    MAKES.test(does) &&
    inSchema.some(({ path, text: usual }) => `${path.slice(-2)}` === `${name},default` && usual === text);
  const all = fieldsIn(input).filter((field) => !isDefault(field));
  const isTold = (text: string) => told.some((answer) => answer.includes(text));
  const fields = all.filter(({ text }) => !IS_SWITCH.test(text));
  const where = fields.filter(({ path }) => !path.every(isToldThere));
  const withName = fields.filter(({ name }) => NAMES.has(name.toLowerCase()));
  const adds = ADDS.test(does) || fields.some(({ name }) => isMade(name) || CELLS.test(name));
  const tellsWhere = (adds && where.length === 0) || withName.length > 1;
  // To "complete_task", a "task" or a "name" is one that the app has told of.
  const isThere = ({ name, text }: Field) =>
    isTold(text) &&
    !MAKES.test(does) &&
    (isMade(name) || (NAMES.has(name.toLowerCase()) && where.length === 0));
  const names = fields.filter(
    (field) => !where.includes(field) && ((tellsWhere && withName.includes(field)) || isThere(field)),
  );
  const choices = inSchema.filter(({ path }) => path.at(-1) === 'enum');
  // "Priority: high" and an event of the type "event", but others may see or hear by "type: family" or "reminder: team".
  const isHarmless = ({ name, text }: Field) => {
    const offered = choices.filter(({ path }) => path.includes(name)).map((choice) => choice.text);
    // What is new has such a status anyway.
    const isUsual = /^(?:state|status)$/i.test(name) && MAKES.test(does) && BEGINS.test(text);
    const isLook = /^(?:priority|urgency|colou?r|icon)$/i.test(name) || text.toLowerCase() === made;
    return (isUsual || isLook) && offered.includes(text);
  };
  const texts = fields.filter((field) => isToldThere(field.name) && !isHarmless(field));
  const things = sureRecordsIn(told);
  // A text is put into a folder by a file that isn't there yet, and all else is taken from there.
  const placeIn = (field: Field) =>
    (texts.length > 0 && IS_FILE.test(field.name) && !isTold(field.text)) || goesTo(field)
      ? folderOf(field.text)
      : field.text;
  const places = [...where, ...names].flatMap((field) => placeOf(field, placeIn(field), things));
  const isMeant = ({ id }: { id?: string }) => fields.some(({ text }) => text === id);
  const wasTold = (name: string) =>
    things.some((thing) => isMeant(thing) && thing.own.some((own) => own.name === name));
  const isSwitch = (field: Field) => switches(field, MAKES.test(does), wasTold(field.name));
  const changes = (field: Field) => isSwitch(field) && (texts.length > 0 || !TICKS_OFF.test(field.name));
  const ownNames = all.filter((field) => !isFieldOf(tool, field.name, told) || changes(field));
  const said = texts.filter((field) => !names.includes(field)).map(({ text }) => text);
  // A new file can say something by its name.
  const files = where.map((field) => field.text.slice(placeIn(field).length));
  const isNew = (file: string) => !/\.\w+$/.test(file) || !isTold(file);
  const called = files.filter(isNew).map((file) => file.replace(/\.\w+$/, ''));
  const more = [...called, ...ownNames.map(({ name }) => name)].filter(
    (name) => !said.join().toLowerCase().includes(name.toLowerCase()),
  );
  return { places, says: [...said, ...more].join('\n'), isNew: MAKES.test(does) };
}

const IS_SWITCH = /^(?:true|false|null)?$/;

/** Whether a field without a text changes something: "link_sharing: true", or "location: ''" of what was there */
function switches({ name, text }: Field, isNew: boolean, wasTold: boolean): boolean {
  // A brain also fills in null for what it leaves open, but that takes away what the app has told.
  const empties = text === '' || (text === 'null' && wasTold);
  const isOffAnyway = OFF_ANYWAY.test(name) || TICKS_OFF.test(name);
  const isLeftOut = isNew
    ? text !== 'true' && (text !== 'false' || isOffAnyway)
    : text === 'null' && !empties;
  return IS_SWITCH.test(text) && !isLeftOut && (empties || !isCalled(name, TRAITS));
}

function placeOf({ path }: Field, text: string, things: ReturnType<typeof sureRecordsIn>): AppPlace[] {
  const key = `${path.join('.')}: ${text}`;
  if (text === '' || USUAL.test(key)) return [];
  const { id, names, others, was } = toldOf(text, things);
  // Of two names, a vorl may have written one there itself. And in a text that is no list, others may have written any.
  const name = names.length === 1 ? (names[0] ?? '') : text;
  return [{ field: path[0] ?? '', key, name, id, others, was }];
}

/** A brain can make up a field, and say something by its name. */
const isFieldOf = (tool: McpTool, name: string, told: string[]): boolean =>
  !tool.inputSchema || knowsField(tool, name) || told.some((answer) => answer.includes(`"${name}":`));

/** Programs go by a hidden file without being told to, so it counts by itself. */
const folderOf = (path: string): string => path.replace(/(?<=^|[\\/])[^.\\/][^\\/]*$/, '');

export const GETS_IT = wordSet('bcc cc destination email notify receiver recipient target to with');
const goesTo = ({ name, text }: Pick<Field, 'name' | 'text'>): boolean =>
  isCalled(name, GETS_IT) && /[\\/]/.test(text);
