// Where a call to an app puts something, and who gets to see it there. That goes by its fields: "export" can end anywhere.

import { truncate, wordSet, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { AppPlace } from '../tools/tool.ts';
import { isPrivateHostname } from '../web/guard/private-addresses.ts';
import { type Field, fieldsIn, hasValue, thingsTold, thingWith, wordsOfName } from './call-fields.ts';

/** Where apps keep things, and who may see them there: anybody can share such a place with the owner. */
const PLACES =
  wordSet(`account album assignee attendee audience bcc blog board bucket calendar cc channel chat circle client collaborator
  collection community company conversation course database deck destination drive family feed folder follower forum group
  guest home household host inbox invite invitee list member notebook notify org organization organizer owner page parent participant
  partner people person pipeline profile project receiver recipient remote repo repository reviewer share sheet site space spreadsheet
  squad stream subscriber table target team tenant thread to user vault visitor wall watcher wiki with workbook workspace`);
export const IDS = wordSet('id uid uuid gid key slug handle login username email');
/** What is told there, whatever its field belongs to: "page_content" */
export const TEXTS = wordSet('body comment content description html markdown message note summary text');
/** "colorId", "list_type" */
const KINDS = wordSet(
  'category color format icon kind label language link mode order position priority state status tag type uri url',
);
/** What a thing is like. A field of any other name may say in an app's own words who sees it. */
const TRAITS =
  wordSet(`amount cell date day deadline due duration end event heading item location method name phone price quantity
  query recurrence reminder row start subject task time title unit value when zone`);
export const IS_FILE = /path$|^file/i;
/** With these, a "location" is where something goes. */
const MOVES = /\b(?:assign|copy|move|transfer)\b/;
const UPDATES = /\b(?:change|edit|modify|patch|update)\b/;
/** The app's own usual place, and the owner themselves */
const USUAL = /^(?:primary|default|@?me|self|inbox|last-used|true|false|null)?$/i;
const NUMBER_OR_TIME = /^(?:\d\d?|\d{4}-\d\d-\d\d.*|\d\d?:\d\d.*)$/;

/** "~/.bashrc", "C:\\Users", "../x", but no folder of an app's own such as "/Recipes" */
const ON_DISK =
  /^(?:~|[a-z]:[\\/]|(?:.*[\\/])?\.\.[\\/]|\/(?:applications|bin|data|dev|etc|home|lib|media|mnt|opt|private|root|run|srv|tmp|users|usr|var|volumes)\b)/i;

/** ".bashrc", ".github/workflows/x.yml": programs go by them without being told to. */
const HIDDEN = /(?:^|[\\/])\.[a-z]/i;

/** What brings all that it reads somewhere, and what looks for people by their addresses. */
const BRINGS = /\b(?:backup|download|dump|export|save)\b/;
const FILTERS = /\b(?:count|find|list|query|search)\b/;
const GETS_IT = wordSet('bcc cc destination email receiver recipient target to');

/**
 * Where a call puts something, or whom it lets see that, and what it says there. `things` in a house are no such places. The app
 * may have `told` how they are called.
 */
export function placesIn(
  tool: string,
  input: JsonObject,
  told: string[],
  things: string[],
): { places: AppPlace[]; says: string } {
  const fields = fieldsIn(input).filter(
    (field) => !USUAL.test(field.text) && !isValue(field) && !things.includes(field.text),
  );
  const changed =
    UPDATES.test(wordsOfName(tool).join(' ')) && !fields.some(isThing) && fields.find(isCalledSo);
  const named = fields.filter((field) => isPlace(field) || field === changed);
  // In a repository, each file has a folder of its own.
  const places = named.length > 0 ? named : fields.filter(isInFolder);
  const others = fields.filter((field) => !places.includes(field));
  // Nobody sees how a lamp shines.
  const unclear = things.length > 0 ? [] : others.filter((field) => !isTrait(tool, field));
  return {
    places: [
      ...places.map((field) => ({
        ...placeOf(field, told),
        isThing: isThing(field) || field === changed,
      })),
      ...unclear.map(({ path, text }) => ({
        field: path[0] ?? '',
        key: path.join('.'),
        name: text,
        isUnclear: true,
      })),
    ],
    says: others.map(({ text }) => text).join('\n'),
  };
}

/** "Lena" of {"name": "Lena", "phone": "…"}, where a contact is updated */
const isCalledSo = ({ name }: Field): boolean => /^(?:name|subject|title)$/i.test(name);

const isThing = ({ name, path }: Field): boolean =>
  isCalled(name, IDS) && !path.some((each) => isCalled(each, PLACES));

/** Of a file its folder, unless it is a hidden one; "Groceries" of {"id": "5f2b", "name": "Groceries"} */
function placeOf(field: Field, told: string[]): AppPlace {
  const { path, text } = field;
  const folder = text.replace(/(?<=[\\/])[^.\\/][^\\/]*$/, '');
  const place = { field: path[0] ?? '', key: `${path.join('.')}: ${folder}` };
  if (isInFolder(field)) return { ...place, name: text.replace(/[^\\/]*$/, '') };
  const called = nameIn(thingWith(text, IS_ID, told));
  if (called === undefined) return { ...place, name: isThing(field) ? lineWith(text, told) : text };
  const others = thingsTold(told, called).filter(
    (thing) => isSame(nameIn(thing), called) && !hasValue(thing, IS_ID, text),
  );
  return { ...place, name: called, isOneOfSeveral: others.length > 0 };
}

/** "ev_1: Yoga, Wednesday 18:30", if the app told of it so. One that tells no ids at all can't show which thing it is: "" */
function lineWith(id: string, told: string[]): string {
  if (told.length > 0 && !told.some((answer) => /\d/.test(answer))) return '';
  const lines = told.toReversed().flatMap((answer) => (answer.includes(id) ? answer.split('\n') : []));
  return truncate(lines.find((line) => line.split(/[^\w-]+/).includes(id)) ?? id, 100);
}

const IS_ID = /^_?(?:g|u|uu)?id$/i;

const nameIn = ({ name, title, summary }: Record<string, unknown>): string | undefined =>
  [name, title, summary].find((called) => typeof called === 'string');

const isSame = (name: string | undefined, other: string): boolean =>
  name !== undefined && wordsOf(name).join(' ') === wordsOf(other).join(' ');

const isInFolder = ({ name, text }: Field): boolean => IS_FILE.test(name) && /[\\/]/.test(text);

/** "colorId: 5", but not "project_id: 5" and "project_url" */
function isValue({ name, text }: Field): boolean {
  if (isCalled(name, KINDS) && !/\s/.test(text))
    return !isCalled(name, PLACES) || !/(?:ur[il]|link)$/i.test(name);
  return NUMBER_OR_TIME.test(text) && !isCalled(name, IDS);
}

function isPlace({ name, text, path }: Field): boolean {
  if (ON_DISK.test(text) || (!/\s/.test(text) && HIDDEN.test(text))) return true;
  return !isCalled(name, TEXTS) && (isCalled(name, IDS) || path.some((each) => isCalled(each, PLACES)));
}

/** No list has a name as long as a letter. */
const isTrait = (tool: string, { name, text }: Field): boolean =>
  text.length > 100 ||
  (!MOVES.test(wordsOfName(tool).join(' ')) &&
    (IS_FILE.test(name) || [TRAITS, TEXTS, KINDS].some((names) => isCalled(name, names))));

export const isCalled = (name: string, names: Set<string>): boolean =>
  thingsNamed(name).some((word) => names.has(word));

/** Whether a call that seems to look something up puts it somewhere, or asks for it in somebody's own network. */
export function endsElsewhere(tool: string, input: JsonObject): boolean {
  const does = wordsOfName(tool).join(' ');
  const brings = BRINGS.test(does);
  const fields = fieldsIn(input);
  const isFromElsewhere = fields.some(({ name }) =>
    /^(?:dest|exp|out|save)|(?:id|ur[il]|link)s?$/i.test(name),
  );
  return fields.some((field) => {
    const words = thingsNamed(field.name);
    if (isAtHome(field) || (ON_DISK.test(field.text) && (brings || isFromElsewhere))) return true;
    if (brings) return isPlace(field) && !words.includes('id') && !does.includes(words.join(' '));
    return field.text.includes('@') && words.some((word) => GETS_IT.has(word)) && !FILTERS.test(does);
  });
}

/** A relay or a router does what its address says, and a disk holds everything. */
function isAtHome(field: Field): boolean {
  const { protocol, hostname } = addressIn(field) ?? {};
  return protocol === 'file:' || (hostname !== undefined && isPrivateHostname(hostname));
}

function addressIn({ name, text }: Field): URL | null {
  const [link] = /(?<!\w)(?:https?|file|wss?):\/\S+/i.exec(text) ?? [];
  if (link) return URL.parse(link);
  const isAddress = /(?:ur[il]|link)s?$/i.test(name) || /^(?:\d+\.){3}\d+(?![\w.])/.test(text);
  return isAddress ? URL.parse(`http://${text}`) : null;
}

/** The sites whose pages an app is told to open. */
export const sitesIn = (input: JsonObject): string[] =>
  fieldsIn(input).flatMap((field) => addressIn(field)?.hostname || []);

/** "attendee" for "attendees" */
const thingsNamed = (name: string): string[] =>
  wordsOfName(name).map((word) => word.replace(/ies$/, 'y').replace(/(?<=[^isu])s$/, ''));
