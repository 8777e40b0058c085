// Whether a call to an app could let somebody into a house.

import type { McpTool } from '#platform/mcp-client';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { type Field, fieldsIn, knowsField, wordsOfName } from './call-fields.ts';

/** Apps for a house say so in what they tell of their tools. */
const IN_HOUSE =
  /\b(?:accessory|alarm|appliance|button|camera|cover|device|door|entity|garage|gate|home|light|lock|scene|switch)\b/;
/** What can let somebody in or guards a house, however it is changed: "toggle" does for a door what it does for its lamp. */
const ENTRANCE =
  /\b(?:alarm|cam|camera|siren|security|buzzer|door|doorbell|entrance|garage|gate|intercom|lock|opener|window|(?:haus|garagen)?tur|(?:hof|garagen)?tor|schloss|fenster|porte|portail|serrure|puerta|porton|cerradura|porta|portao|fechadura|cancello|serratura|deur|poort|slot)s?\b/;
const NO_ENTRANCE =
  /\b(?:light|lamp|bulb|licht|lampe|luz|luce|lumiere|brightness|climate|heating|speaker|temperature|volume)s?\b/;
const CLOSES = /^(?:arm|close|lock|shut)\b|\b(?:arm|close|shut)$/;
/** These open what is closed, whatever else the call says. */
const SWITCHES = /\b(?:toggle|turn (?:off|on))\b/;
const CLOSES_BY_STATE = /^(?:action|command|service|state) (?:arm|close|lock|shut)/;
/** "Unlock", "open garage", or in a field "state open". A task has a status, and lets nobody in. */
const LETS_IN =
  /\b(?:unlock|disarm|buzz|let in|(?:disable|release) (?:alarm|camera|lock)|locked false|(?<!status )open(?:$| (?:cover|door|garage|gate|lock|trunk)\b))/;

/** "Turns off a device, or unlocks a lock": a call that names neither a thing nor a kind does that to all there. */
const OPENS_SOME = /\b(?:device|entity)\b.*\bunlocks?\b|\bopens?\b.*\b(?:device|entity)\b/is;
const NAMES_SOME =
  /,(?:name|(?:entity|device) id) (?!(?:all|null)(?:,|$))|^(?!.*,domain (?!climate|fan|light|media|vacuum)).*,domain /;

/** Nobody comes in through "cover.blinds", or a cover that is called "Left blind". Any other may be a gate. */
const BLINDS =
  /^(?:(?:entity|device) id cover|name)(?: \w+)* (?:blind|curtain|jalousie|rollladen|volet|persiana|tapparella|rolluik)(?:e?[ns])?$/;
const IS_COVER = /^(?:entity|device) id cover\b|^(?:type|class|kind|domain) cover$/;
const OPENS_COVER = /^(?:(?:service|action) (?:cover )?)?open(?: cover)?$/;

export const isInHouse = (tool: McpTool, app: string): boolean =>
  IN_HOUSE.test(plain(`${app} ${JSON.stringify(tool)}`));

/** The app may have `told` what kind of a thing "Porch" is. */
export function letsIn(tool: McpTool, app: string, input: JsonObject, told: string[]): boolean {
  const does = plain(tool.name);
  const fields = fieldsIn(input);
  const isOfHouse = isInHouse(tool, app);
  const deedsIn = ({ name, text }: Field) => {
    // A letter may speak of doors. Elsewhere only "lock.unlock" in it counts.
    const isLetter = !isOfHouse && /\s/.test(text) && text.length > 40;
    const deeds = isLetter ? text.match(/\b[a-z_]+\.[a-z_]+\b/g) : text.split(',');
    return (deeds ?? []).map((deed) => plain(isLetter ? deed : `${name} ${deed}`));
  };
  const said = [does, ...fields.flatMap(deedsIn)];
  // An app passes over what it doesn't know, so that makes nothing harmless.
  const heard = [does, ...fields.filter(({ name }) => knowsField(tool, name)).flatMap(deedsIn)];
  const areBlinds = (names: RegExp): boolean => {
    const things = heard.filter((deed) => names.test(deed));
    return things.length > 0 && things.every((thing) => BLINDS.test(thing) || isHarmless(thing));
  };
  const opensBlinds = areBlinds(/^(?:entity|device) id /);
  if (said.some((deed) => LETS_IN.test(deed) && !(opensBlinds && OPENS_COVER.test(deed)))) return true;
  if (!NAMES_SOME.test(`${heard}`) && OPENS_SOME.test(tool.description ?? '')) return true;

  const isSwitched = said.some((deed) => SWITCHES.test(deed));
  const closes = CLOSES.test(does) || (!isSwitched && heard.some((deed) => CLOSES_BY_STATE.test(deed)));
  if (closes || !isOfHouse) return false;

  // {"name": "Porch", "type": "lock"}, or "- names: Porch" and below that "domain: lock"
  const records = told.flatMap((answer) => answer.split(/[{}]|(?:\n|\\n)- /));
  const isCalled = (name: string) => (part: string) => plain(part.replace(/^.*: /, '')) === plain(name);
  const kinds = fields
    .filter(({ name }) => /id$|name$/i.test(name))
    .flatMap(({ text }) => text.split(','))
    .flatMap((name) => records.filter((record) => record.split(/["\n]|\\n/).some(isCalled(name))))
    .flatMap((record) => record.match(/(?:type|class|kind|domain)\W+\w+/gi) ?? []);
  const known = [...said, ...kinds.map(plain)];
  if (known.some((deed) => IS_COVER.test(deed)) && !areBlinds(/^(?:(?:entity|device) id|name) /)) return true;
  return known.some((deed) => ENTRANCE.test(deed) && !NO_ENTRANCE.test(deed));
}

const isHarmless = (thing: string): boolean => NO_ENTRANCE.test(thing) && !IS_COVER.test(thing);

const plain = (text: string): string => wordsOfName(text).join(' ');
