// Who has to do with a thing in an app, and what else there could be meant by its name, as the app told it.

import { writtenJson } from '../foundation/text/json.ts';
import { lastChars, wordSet } from '../foundation/text/text.ts';
import { type Field, fieldsIn, hasValue, isCalled, thingsTold } from './call-fields.ts';

/** Fields that tell who writes, reads or owns something: "from", "owner_email", "sharedBy" */
const PEOPLE = wordSet(
  `attendee author contact creator email from handle member organizer owner participant phone recipient sender shared to user
  username`,
);
const IS_ID = /^_?(?:g|u|uu)?id$/i;
/** "thread_id" of a letter, "chat_id" of a message */
const BELONGS_TO = /id$/i;
const NAME = /^(?:name|subject|summary|title)$/i;
const MOST_PEOPLE = 10;
/** A stranger's own name may be long, and their address stands behind it. */
const LONGEST_PERSON = 80;

export function peopleThere(text: string, told: string[]): string[] {
  const things = thingsTold(told, text).filter(
    (thing) => hasValue(thing, BELONGS_TO, text) || hasValue(thing, NAME, text),
  );
  const people = [...things.flatMap((thing) => fieldsIn(thing)), ...linesAbout(text, told)]
    .filter((field) => !BELONGS_TO.test(field.name) && !/^(?:true|false|null|)$/.test(field.text))
    .filter(({ path }) => path.some((name) => isCalled(name, PEOPLE)))
    .map((field) => `${field.path.join(' ')}: ${endOf(field.text)}`);
  return [...new Set(people)].slice(0, MOST_PEOPLE);
}

/** Many apps answer in lines: "ID: t2", and below it "From: Eve <eve@post.test>" */
const linesAbout = (id: string, told: string[]): Field[] =>
  told
    .flatMap((answer) => (answer.includes(id) && !writtenJson(answer) ? answer.split(/\n\s*\n/) : []))
    .filter((part) => part.split(/[^\w-]+/).includes(id))
    .flatMap((part) => [...part.matchAll(/^\W*(\w[\w ]{0,30}?)\W*: *(.+)$/gm)])
    .map(([, name = '', text = '']) => ({ name, text, path: [name] }));

const endOf = (text: string): string =>
  text.length <= LONGEST_PERSON ? text : `…${lastChars(text, LONGEST_PERSON)}`;

/** By their ids, what the things in an app are called. */
export function namesTold(told: string[]): Map<string, string> {
  const valueIn = (thing: Record<string, unknown>, field: RegExp) =>
    Object.entries(thing).find(([name]) => field.test(name))?.[1];
  return new Map(
    thingsTold(told, '').flatMap((thing) => {
      const [id, name] = [valueIn(thing, IS_ID), valueIn(thing, NAME)];
      return id === undefined || name === undefined ? [] : [[String(id), String(name)]];
    }),
  );
}

/** What all but this one are called. */
export function othersThan(text: string, names: Map<string, string>): string[] {
  const itself = names.has(text) ? text : [...names].find(([, name]) => name === text)?.[0];
  return [...names].flatMap(([id, name]) => (id === itself ? [] : name));
}
