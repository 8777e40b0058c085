// What an app told of a thing: the record in which its id or its address stands says what it is called and who has to do with it,
// whatever the fields are named.

import { fromBase64 } from '../foundation/crypto.ts';
import type { Store } from '../foundation/storage/store.ts';
import { isRecord, writtenJson } from '../foundation/text/json.ts';
import { lookSame } from '../foundation/text/look-alikes.ts';
import { quoted } from '../foundation/text/quoted.ts';
import { collapseSpaces, lastChars, truncate, wordSet } from '../foundation/text/text.ts';
import type { JsonObject, Task } from '../foundation/vocabulary/records.ts';
import { payeesIn } from '../tools/payees.ts';
import { plainWords } from '../tools/policy/owner-words.ts';
import { linksIn } from '../tools/web-links.ts';
import { readLately } from '../tools/what-was-read.ts';
import { type Field, fieldsIn, givesText, isCalled, thingsTold, withoutName } from './call-fields.ts';

/** Who has to do with a thing, and isn't it: "from", "owner_email", "sharedBy" */
const PEOPLE = wordSet(
  'attendee author creator from member organizer owner participant recipient seller sender shared to',
);
/** By which somebody is reached */
const ADDRESSES = ['email', 'handle', 'phone', 'username'];
const REACHED = wordSet(`contact user ${ADDRESSES.join(' ')}`);
const IS_ID = /^_?(?:g|u|uu)?id$/i;
/** "thread_id" of a letter, "chat_id" of a message, "jid" */
const ENDS_IN_ID = /ids?$/i;
/** The keys of {"4411": "Ana", "9920": "Eve"} */
const IS_KEY = /^\D{0,3}\d/;
const NAMES = ['name', 'title', 'summary', 'subject'];
/** In what has no name: a note, a task */
const TEXTS = ['content', 'text'];
/** Where these are only numbers, a card says that nothing told whose. */
const HOLDERS = wordSet('account chat conversation payee recipient to');
/** "t2", "351910666777@chats.test", but no email address */
const IS_NUMBERED = /^(?![^a-z]*[a-z].*@)(?=\D*\d)\S+$/i;
const LONGEST_NAME = 100;
const MOST_ALIKE = 3;
const MOST_PEOPLE = 10;
/** A stranger's own name may be long, and their address stands behind it. */
const LONGEST_PERSON = 80;

interface Thing {
  record: JsonObject;
  /** Those that hold no others */
  own: Omit<Field, 'path'>[];
  id?: string;
  /** What else may mean it: the first of other ids, such as a "chat_id", or somebody's address. */
  keys: string[];
  names: string[];
}

/** Only what is JSON: in any other text, whoever gave a thing its name could write as the app does. */
const recordsIn = (told: string[]): Thing[] => thingsTold(told, '').flatMap(eachOf);

/** Those that are surely called so: a "list_id" can stand beside what somebody wrote into that list. */
export const sureRecordsIn = (told: string[]): Thing[] =>
  recordsIn(told).map((thing) => ({ ...thing, keys: [] }));

/** What is called so, or has that id or address, and what others there are called. */
export function toldOf(text: string, things: Thing[]) {
  const about = things.filter(({ id, keys, names }) => [id, ...keys, ...names].includes(text));
  const people = things
    .filter(({ own }) => own.some((one) => one.text === text && !isCalled(one.name, PEOPLE)))
    .flatMap(({ record }) => fieldsIn(record, [], false))
    .filter((one) => !ENDS_IN_ID.test(one.name) && !/^(?:true|false|null|)$/.test(one.text))
    .filter((one) => one.text !== text && one.path.some(isPerson))
    .map((one) => {
      // "user: U1"
      const [name] = things.find(({ id }) => id === one.text)?.names ?? [];
      const written = /\s/.test(one.text) ? quoted(endOf(one.text)) : endOf(one.text);
      return `${one.path.join(' ')}: ${written}${name ? ` called ${cited(name)}` : ''}`;
    });
  const keyOf = ({ id, keys }: Thing) => id ?? keys[0];
  const itself = about[0] && keyOf(about[0]);
  const others = things.filter((thing) => ![itself, undefined].includes(keyOf(thing)));
  return {
    id: about[0]?.id,
    was: JSON.stringify(about.map(({ record }) => record)),
    names: [...new Set(about.flatMap((thing) => thing.names))],
    people: [...new Set(people)].slice(0, MOST_PEOPLE),
    others: [...new Set(others.flatMap((thing) => thing.names))],
  };
}

/** What a card says of "chat_id: 9920": whoever looks at that can't tell who gets something there. */
export function tellsOf(told: string[]): (place: string) => string[] {
  const things = recordsIn(told);
  return (place) => {
    const [, field = '', text = ''] = /^(.*?): (.*)$/s.exec(place) ?? [];
    const file = fileIn(text);
    if (file !== null) return [file];
    const { names, people, others } = toldOf(text, things);
    const known = [
      // Whoever writes to somebody there chose that name.
      ...names
        .filter((name) => name !== text)
        .map((name) =>
          isPerson(field) || /chat/i.test(field) ? `called ${cited(name)} there` : cited(name),
        ),
      ...people,
      ...namesakesOf(names, others),
    ];
    const isWhose = isPerson(field) || isCalled(field, HOLDERS);
    const isTold = !isWhose && things.some(({ own }) => own.some((one) => one.text === text));
    const isUnclear =
      (isWhose || ENDS_IN_ID.test(field) || (isMark(text) && payeesIn(text).length === 0)) &&
      IS_NUMBERED.test(text) &&
      !isTold;
    return known.length === 0 && isUnclear ? ["I don't know who or what that is"] : known;
  };
}

/** What a file says that goes along in base64; null for what is none. */
function fileIn(text: string): string | null {
  if (text.length < 20 || !/^[\w+/-]+={0,2}$/.test(text)) return null;
  try {
    const bytes = fromBase64(text.replaceAll('-', '+').replaceAll('_', '/'));
    const written = new TextDecoder('utf-8', { fatal: true }).decode(bytes);
    if (!/[^\P{Cc}\s]/u.test(written)) return `it says ${quoted(written)}`;
  } catch {
    // An id, or a picture
  }
  return text.length > LONGEST_ID ? 'nobody can read here what is in that file' : null;
}
const LONGEST_ID = 300;

/**
 * All that an app told of what has one of these ids, under whichever name: whoever pays or answers there agrees to that. Most messages
 * come without the id of their chat, so what it `answered` when it was asked for one counts whole.
 */
export function allToldOf(ids: string[], told: string[], answered: string[]): string[] {
  const entries = [
    ...answered.flatMap((text) => rowsIn(writtenJson(text) ?? text)),
    ...told.flatMap((answer) => {
      const text = answer.replace(/^Text:\n/, '');
      const value = writtenJson(text);
      if (value) return entriesWith(ids, value);
      return ids.some((id) => text.includes(id)) && !answered.includes(text) ? IN_TEXT + text : [];
    }),
  ];
  const lines = entries.map((entry) => collapseSpaces(fieldsIn(entry, [], false).map(inWords).join(', ')));
  return [...new Set(lines)].map((line) =>
    line.length > LONGEST_ENTRY ? `${truncate(line, LONGEST_ENTRY)} (it goes on)` : line,
  );
}
const LONGEST_ENTRY = 10_000;
/** Whoever writes there could have an id look like that of somebody else. */
const IN_TEXT = 'Somewhere in this text: ';
export const inWords = ({ path, text }: Field): string =>
  path.length > 0 ? `${path.join(' ')}: ${text}` : text;

/** Each row of its lists, and what stands beside them. */
function rowsIn(value: unknown): unknown[] {
  if (Array.isArray(value)) return value.flatMap(rowsIn);
  if (!isRecord(value)) return [value];
  const isList = (each: unknown) => Array.isArray(each) && each.some(isRecord);
  const own = Object.entries(value).filter(([, each]) => !isList(each));
  return [
    ...(own.length > 0 ? [Object.fromEntries(own)] : []),
    ...Object.values(value).filter(isList).flatMap(rowsIn),
  ];
}

/** The rows of lists in which an id stands, or else the record that has it. */
function entriesWith(ids: string[], value: unknown): unknown[] {
  if (Array.isArray(value)) return value.flatMap((each) => entriesWith(ids, each));
  if (!isRecord(value)) return [];
  const inside = Object.values(value);
  const own = fieldsIn(inside.filter((each) => !Array.isArray(each)));
  return own.some(({ text }) => ids.includes(withoutName(text)))
    ? [value]
    : inside.flatMap((each) => entriesWith(ids, each));
}

/** "Ana" may be meant for "Ana Sousa". */
function namesakesOf(names: string[], others: string[]): string[] {
  const said = names.map(plainWords);
  const alike = others.flatMap((other) => {
    const words = plainWords(other);
    if (names.some((name) => lookSame(name, other)) || said.some((name) => name.join() === words.join()))
      return 'another there has the same name';
    return said.some((name) => isWithin(name, words) || isWithin(words, name)) ? `not ${cited(other)}` : [];
  });
  return [...new Set(alike)].sort().slice(0, MOST_ALIKE);
}
const isWithin = (some: string[], all: string[]): boolean =>
  some.length > 0 && some.every((word) => all.includes(word));

const cited = (name: string): string => quoted(truncate(name, LONGEST_NAME));

/** "p1", "4711" and "AF1QipM2", but neither "2" nor a date */
export const isMark = (text: string): boolean =>
  !/\s|^\d+(?:-\d|[.,]\d\d$)/.test(text) && /\d/.test(text) && (text.length > 3 || /[a-z]/i.test(text));

interface Behind {
  services: { store: Store };
  task: Task | null;
}

/** What apps told of the links in a text: of most, nobody sees where they lead. */
export const toldOfLinks = (context: Behind, text: string): string[] =>
  allToldOf(linksIn(text), listsTold(context, text), []).map(
    (line) => `An app told of a link in this: ${truncate(line, LONGEST_TOLD)}`,
  );

/** What apps call the things to which they lead. */
export function namesOfLinks(context: Behind, text: string): string[] {
  const links = linksIn(text);
  const things = recordsIn(listsTold(context, text)).filter(({ own }) =>
    own.some((one) => links.includes(one.text)),
  );
  return [...new Set(things.flatMap(({ names }) => names.map(cited)))];
}

const listsTold = ({ services, task }: Behind, text: string): string[] =>
  (linksIn(text).length > 0 ? readLately(services.store, task) : []).flatMap(
    ({ author, hosts: [, by = ''], text }) =>
      author === 'app' && !givesText(by) && writtenJson(text) ? text : [],
  );
const LONGEST_TOLD = 500;

export const isPerson = (name: string): boolean => isCalled(name, PEOPLE) || isCalled(name, REACHED);

function thingOf(record: JsonObject): Thing {
  const own = Object.entries(record).flatMap(([name, value]) =>
    [value].flat().flatMap((each) => (typeof each === 'object' ? [] : { name, text: String(each) })),
  );
  const ids = own.filter(({ name }) => ENDS_IN_ID.test(name));
  const id = ids.find(({ name }) => IS_ID.test(name))?.text;
  // Also "chat_name" beside "chat_id", and "friendly_name"
  const kind = id === undefined ? (ids[0]?.name.replace(ENDS_IN_ID, '').toLowerCase() ?? '') : '';
  const plain = (name: string) =>
    name
      .toLowerCase()
      .replace(kind, '')
      .replace(/^(?:display|friendly|full)_?/, '');
  const called = (names: string[]) =>
    names.flatMap((name) => own.flatMap((one) => (plain(one.name) === name ? one.text : [])));
  const [name = id === undefined ? undefined : called(TEXTS)[0]] = called(NAMES);
  // Only people have both. A letter has a subject, and whoever wrote it chose that.
  const addresses = called(['name']).length > 0 ? called(ADDRESSES) : [];
  const keys = [...(id === undefined ? ids.slice(0, 1).map(({ text }) => text) : []), ...addresses];
  return { record, own, id, keys, names: name === undefined ? [] : [name] };
}

/** Some records hold many things by their ids. */
function eachOf(record: JsonObject): Thing[] {
  const ids = Object.keys(record).filter((key) => IS_KEY.test(key));
  const keyed = ids.map((id) => ({ ...(isRecord(record[id]) ? record[id] : { name: record[id] }), id }));
  const own = Object.entries(record).filter(([key]) => !ids.includes(key));
  return [Object.fromEntries(own), ...keyed].map(thingOf);
}

const endOf = (text: string): string =>
  text.length <= LONGEST_PERSON ? text : `…${lastChars(text, LONGEST_PERSON)}`;
