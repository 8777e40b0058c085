// Where a call to an app puts something, and who gets to see it there. That goes by its fields: "export" can end anywhere.

import { wordSet } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import type { ToolDescription } from '../tools/tool.ts';
import { isPrivateHostname } from '../web/guard/private-addresses.ts';
import { type Field, fieldsIn, itemWith, wordsOfName } from './call-fields.ts';

/** Where apps keep things, and who may see them there: anybody can share such a place with the owner. */
const PLACES =
  wordSet(`account album assignee attendee audience bcc blog board bucket calendar cc channel chat circle client collaborator
  collection community company conversation course database deck destination drive family feed folder follower forum group
  guest home household host inbox invite invitee list member notebook notify org organization organizer owner page parent participant
  partner people person pipeline profile project receiver recipient remote repo repository reviewer share sheet site space spreadsheet
  squad stream subscriber table target team tenant thread to user vault visitor wall watcher wiki with workbook workspace`);
const IDS = wordSet('id uid uuid gid key slug handle login username email');
/** What stands in one, wherever its field is: "page_content" */
const TEXTS = wordSet('comment content description html markdown message note summary text');
/** "colorId", "list_type" */
const KINDS = wordSet(
  'category color format icon kind label language link mode order position priority state status tag type uri url',
);
/** The app's own usual place, and the owner themselves; a time or a small number. */
const USUAL =
  /^(?:primary|default|@?me|self|inbox|last-used|true|false|null|\d\d?|\d{4}-\d\d-\d\d.*|\d\d?:\d\d.*)?$/i;

/** "~/.bashrc", "C:\\Users", "../x", but no folder of an app's own such as "/Recipes" */
const ON_DISK =
  /^(?:~|[a-z]:[\\/]|(?:.*[\\/])?\.\.[\\/]|\/(?:applications|bin|data|dev|etc|home|lib|media|mnt|opt|private|root|run|srv|tmp|users|usr|var|volumes)\b)/i;

/** What brings all that it reads somewhere, and what looks for people by their addresses. */
const BRINGS = /\b(?:backup|download|dump|export|save)\b/;
const FILTERS = /\b(?:count|find|list|query|search)\b/;
const GETS_IT = wordSet('bcc cc destination email receiver recipient target to');

/**
 * Where a call puts something, or whom it lets see that, and what it says there. `things` in a house are no such places. The app
 * may have `told` how they are called.
 */
export function placesIn(
  input: JsonObject,
  told: string[],
  things: string[],
): Pick<NonNullable<ToolDescription['owners']>, 'places' | 'says'> {
  const isKind = ({ name, text }: Field) =>
    /^\S*$/.test(text) && thingsNamed(name).some((word) => KINDS.has(word));
  const fields = fieldsIn(input).filter(
    (field) => !USUAL.test(field.text) && !isKind(field) && !things.includes(field.text),
  );
  return {
    places: fields.filter(isPlace).map(({ path: [field = ''], text }) => ({
      field,
      id: text,
      name: /\d/.test(text) ? nameBeside(text, told) : undefined,
    })),
    says: fields.flatMap((field) => (isPlace(field) ? [] : field.text)).join('\n'),
  };
}

/** "Groceries" of {"id": "5f2b", "name": "Groceries"}, or else the line that it stands in */
const nameBeside = (id: string, told: string[]): string | undefined => {
  const item = itemWith(id, told);
  return /(?:name|title|summary)"?\s*[:=]\s*"?([^"\n,}]{1,80})/i.exec(item)?.[1] ?? (item || undefined);
};

function isPlace({ name, text, path }: Field): boolean {
  const last = thingsNamed(name);
  if (ON_DISK.test(text)) return true;
  if (last.some((word) => TEXTS.has(word))) return false;
  return last.some((word) => IDS.has(word)) || path.flatMap(thingsNamed).some((word) => PLACES.has(word));
}

/** Whether a call that seems to look something up puts it somewhere, or asks for it in somebody's own network. */
export function endsElsewhere(tool: string, input: JsonObject): boolean {
  const does = wordsOfName(tool).join(' ');
  const brings = BRINGS.test(does);
  const fields = fieldsIn(input);
  const isFromElsewhere = fields.some(({ name }) => /(?:id|ur[il]|link)s?$/i.test(name));
  return fields.some((field) => {
    const words = thingsNamed(field.name);
    if (isAtHome(field) || (ON_DISK.test(field.text) && (brings || isFromElsewhere))) return true;
    if (brings) return isPlace(field) && !words.includes('id') && !does.includes(words.join(' '));
    return field.text.includes('@') && words.some((word) => GETS_IT.has(word)) && !FILTERS.test(does);
  });
}

/** A relay or a router does what its address says, and a disk holds everything. */
function isAtHome({ name, text }: Field): boolean {
  const url = /^(?:https?|file|wss?):/i.test(text)
    ? text
    : /(?:ur[il]|link)s?$/i.test(name) && `http://${text}`;
  const { protocol, hostname } = (url && URL.parse(url)) || {};
  return protocol === 'file:' || (hostname !== undefined && isPrivateHostname(hostname));
}

/** "attendee" for "attendees" */
const thingsNamed = (name: string): string[] =>
  wordsOfName(name).map((word) => word.replace(/ies$/, 'y').replace(/(?<=[^isu])s$/, ''));
