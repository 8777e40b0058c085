// Where a call to an app puts something, or what it changes there: that is whatever tells neither what the thing says nor what it is like.

import type { McpTool } from '#platform/mcp-client';
import { isPrivateName } from '../files/folders/private-places.ts';
import { isPlain } from '../files/plain-files.ts';
import { isPrivateHostname } from '../foundation/text/private-hosts.ts';
import { wordSet } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { AppPlace } from '../tools/tool.ts';
import { type Field, fieldsIn, isCalled, knowsField, thingsNamed, wordsOfName } from './call-fields.ts';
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
  const isTick = (field: Field) => /^(?:true|false|null)?$/.test(field.text);
  const fields = all.filter((field) => !isTick(field));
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
  // A brain also fills in null for what it leaves open, but that takes away what the app has told.
  const empties = ({ name, text }: Field) =>
    text === '' ||
    (text === 'null' && things.some((thing) => isMeant(thing) && thing.own.some((own) => own.name === name)));
  const isMeant = ({ id }: { id?: string }) => fields.some(({ text }) => text === id);
  // "link_sharing: true", or "location: ''" of what was there
  const isOffAnyway = ({ name }: Field) => OFF_ANYWAY.test(name) || TICKS_OFF.test(name);
  const isLeftOut = (field: Field) =>
    MAKES.test(does)
      ? field.text !== 'true' && (field.text !== 'false' || isOffAnyway(field))
      : field.text === 'null' && !empties(field);
  const changes = (field: Field) =>
    isTick(field) &&
    !isLeftOut(field) &&
    (empties(field) || !isCalled(field.name, TRAITS)) &&
    (texts.length > 0 || !TICKS_OFF.test(field.name));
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

/** "~/.bashrc", "C:\\Users", "../x", but no folder of an app's own such as "/Recipes" */
const ON_DISK =
  /^(?:~|[a-z]:[\\/]|(?:.*[\\/])?\.\.[\\/]|\/(?:applications|bin|data|dev|etc|home|lib|media|mnt|opt|private|root|run|srv|tmp|users|usr|var|volumes)\b)/i;
/** What brings all that it reads somewhere, and what looks for people by their addresses */
const BRINGS = /\b(?:backup|download|dump|export|save)\b/;
const SAVES_IN = /^(?:dest|out|save)\w*(?:dir|directory|file|file_?name|folder|path|to)$/i;
const FILTERS = /\b(?:count|find|list|query|search)\b/;
const GETS_IT = wordSet('bcc cc destination email notify receiver recipient target to with');
const goesTo = ({ name, text }: Pick<Field, 'name' | 'text'>): boolean =>
  isCalled(name, GETS_IT) && /[\\/]/.test(text);

/** "-delete" and "--output=x" tell many a program to do something, and "-from:ana" a search what to leave out. */
const IS_OPTION = /^\s*-(?!\w+:)-?[a-z]/i;

/** Whether a call that seems to look something up puts it somewhere, or asks for it in somebody's own network. */
export function endsElsewhere(tool: string, input: JsonObject): boolean {
  const does = wordsOfName(tool).join(' ');
  const fields = fieldsIn(input);
  const brings =
    BRINGS.test(does) ||
    fields.some(({ name }) => /^(?:dest|exp|out|save)|(?:id|ur[il]|link)s?$/i.test(name));
  return fields.some(
    (field) =>
      isAtHome(field) ||
      IS_OPTION.test(field.text) ||
      SAVES_IN.test(field.name) ||
      (brings && ON_DISK.test(field.text)) ||
      (isCalled(field.name, GETS_IT) && field.text.includes('@') && !FILTERS.test(does)),
  );
}

/** A relay or a router does what its address says, and a disk holds everything. */
function isAtHome(field: Field): boolean {
  const { protocol, hostname } = addressIn(field) ?? {};
  return protocol === 'file:' || (hostname !== undefined && isPrivateHostname(hostname));
}

/** Whether an app is told to look where Kelvo itself never does: at keys, passwords and hidden files. */
export const looksAtPrivate = (input: JsonObject): boolean =>
  fieldsIn(input).some(
    ({ name, text }) =>
      (IS_FILE.test(name) || /[\\/]/.test(text)) &&
      text.split(/[\\/]/).some((part) => !/^\.*$/.test(part) && isPrivateName(part)),
  );

/** Whether an app may save something that could run, and that a running program may take for a part of itself: others may have named it. */
export function savesProgram(tool: string, input: JsonObject): boolean {
  const brings = BRINGS.test(wordsOfName(tool).join(' '));
  return fieldsIn(input).some(
    ({ name, text }) =>
      (brings || NAMES_FILE.test(name)) &&
      /^(?!\w+:\/\/[^/]*$)[^\s@]*\.\w{1,8}$/.test(text) &&
      !isPlain(text),
  );
}
const NAMES_FILE = /^name$|file_?name$|^(?:as$|dest|out|save)/i;

function addressIn({ name, text }: Field): URL | null {
  const [link] = /(?<!\w)(?:https?|file|wss?):\/\S+/i.exec(text) ?? [];
  if (link) return URL.parse(link);
  const isAddress = /(?:ur[il]|link)s?$/i.test(name) || /^(?:\d+\.){3}\d+(?![\w.])/.test(text);
  return isAddress ? URL.parse(`http://${text}`) : null;
}

/** The sites whose pages an app is told to open. */
export const sitesIn = (input: JsonObject): string[] =>
  fieldsIn(input).flatMap((field) => addressIn(field)?.hostname || []);
