// Where else an app's tool may reach than into the app: a disk, a private network, a site.

import { isPrivateName } from '../files/folders/private-places.ts';
import { isPlain } from '../files/plain-files.ts';
import { isPrivateHostname } from '../foundation/text/private-hosts.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { GETS_IT, IS_FILE } from './app-places.ts';
import { type Field, fieldsIn, isCalled, wordsOfName } from './call-fields.ts';

/** "~/.bashrc", "C:\\Users", "../x", but no folder of an app's own such as "/Recipes" */
const ON_DISK =
  /^(?:~|[a-z]:[\\/]|(?:.*[\\/])?\.\.[\\/]|\/(?:applications|bin|data|dev|etc|home|lib|media|mnt|opt|private|root|run|srv|tmp|users|usr|var|volumes)\b)/i;
/** What brings all that it reads somewhere, and what looks for people by their addresses */
const BRINGS = /\b(?:backup|download|dump|export|save)\b/;
const SAVES_IN = /^(?:dest|out|save)\w*(?:dir|directory|file|file_?name|folder|path|to)$/i;
const FILTERS = /\b(?:count|find|list|query|search)\b/;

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
