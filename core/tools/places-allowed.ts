// Where in an app something may change or be put. Anybody can share a list or a calendar with an owner, and call it as they like.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { heardBy, hearsOnlyOwner, knowsPrivate, placeBehind } from './knows-private.ts';
import { BESIDE, MY, TO } from './policy/order-words.ts';
import { type OwnersTurn, passedOn } from './policy/owner-order.ts';
import { saidFor } from './policy/owners-say.ts';
import { SMALL_WORDS } from './policy/routine-words.ts';
import { type Change, hearsNobody, isAllowedThere, namesOneOf, thingsIn } from './spoken-of.ts';
import type { AppPlace, Tool } from './tool.ts';

/**
 * Whether a call would change or fill something in an app that the owner didn't name: anybody can share a list with them, and write
 * there what a vorl should do. Once others had a say, only a place counts that was on a card of this project.
 */
export function isNewPlace(store: Store, turn: OwnersTurn, { tool, description }: Change): boolean {
  const { places = [], says = '', bringsThing = false } = description.owners ?? {};
  const knowsNothing = hearsNobody(store, turn) && !knowsPrivate(store, turn);
  if (description.effect !== 'modify' || knowsNothing) return false;
  const known = placesAllowed(store, turn.vorl.id);
  const isKnown = (place: AppPlace, work = '') => known.includes(keyOf(description.app, place, work));
  if (!hearsOnlyOwner(store, turn, placeBehind(tool.name)))
    return !places.every((place) => isKnown(place, workOf(store, turn, tool)));

  const isSaid = namesOneOf(thingsIn(textsOf(store, turn)));
  const told = thingsIn(says);
  // What they said themselves may stand anywhere, and one yes is enough to tick everything off, or to put it all there.
  const isGoingOn = () =>
    isAllowedThere(store, turn, description) && (!bringsThing || places.some((place) => isKnown(place)));
  if (told.length > 0 ? told.every(isSaid) : isGoingOn()) return false;
  // "Calendar" is what anybody may call theirs.
  const kinds = namesOneOf(thingsIn(`${description.app} ${tool.name}`));
  const isWhere = saysWhere(store, turn);
  return places.some((place) => {
    const { name } = place;
    const own = thingsIn(name).filter((word) => !kinds(word));
    // Of what an app told in several lines, others may have written some.
    const isSpokenOf = (line: string) => thingsIn(line).some((word) => !kinds(word) && isSaid(word));
    const isNamed =
      told.length > 0 ? own.length > 0 && own.every(isWhere) : name.split('\n').every(isSpokenOf);
    return name !== '' && !isNamed && !isKnown(place);
  });
}

/** Whether a call holds nothing but the owner's own words, what they have just read and want there, and dates and times. */
export function isSaid(store: Store, turn: OwnersTurn, input: JsonObject): boolean {
  const told = JSON.stringify(Object.values(input))
    .replace(DATE_OR_TIME, ' ')
    .replace(/\\[nrt]/g, ' ');
  const known = namesOneOf(wordsOf(`${textsOf(store, turn)}\n${passedOn(store, turn)}`));
  // Single letters, and pictures, can spell something, too.
  return (
    /^[\p{L}\p{N}\p{P}\s]*$/u.test(told) &&
    wordsOf(told).every((word) => SMALL_WORDS.has(word) || SMALLER.test(word) || known(word))
  );
}
const SMALLER = new RegExp(`^(?:${MY}|${TO}|${BESIDE})$`, 'u');
const DATE_OR_TIME = /\d{4}-\d\d-\d\d(?:T[\d:.]+(?:Z|[+-]\d\d:\d\d)?)?|\d\d?:\d\d/g;

/** All that the owner said of it */
function textsOf(store: Store, turn: OwnersTurn): string {
  const { now, before } = saidFor(store, turn);
  return [...now.flatMap(({ text, offer }) => [text, offer]), ...before].join('\n');
}

/** Which words the owner used to say where: a stranger could call their calendar "Concert", and their folder "Letters". */
export function saysWhere(store: Store, turn: OwnersTurn): (word: string) => boolean {
  // What comes behind "Put this into my calendar:" may be anybody's.
  const said = textsOf(store, turn).replace(/:\s.{60,}/g, '');
  const places = [...said.matchAll(BEHIND_IN)].map(([, place]) => place);
  return namesOneOf(thingsIn(places.join(' ')));
}

/** "Choir" in "Put the concert into my choir calendar", "Holiday" in "Shall I use the folder Holiday?" */
const BEHIND_IN =
  /(?<!\p{L})(?:in|into|on|onto|to|a|ins|im|auf|zur?|dans|sur|à|en|em|na|no|nella|op|folders?|ordner|dossier|carpeta|cartella|pasta|map)(?= ((?:\S+ ?){1,4}))/giu;

const MOST_PLACES = 1000;

const placesAllowed = (store: Store, vorlId: string): string[] =>
  store.getKvList<string>(ROW_KEYS.placesAllowed + vorlId);

const keyOf = (app: string, { key }: AppPlace, work: string): string =>
  [work, app, key].filter(Boolean).join(' ');

/** A project with what it had read at its yes: after another letter, that could go to the same list. All runs of a routine are one. */
function workOf(store: Store, { task }: Pick<OwnersTurn, 'task'>, { name }: Pick<Tool, 'name'>): string {
  if (!task) return '';
  const heard = heardBy(store, task).filter((place) => place !== placeBehind(name) && !place.includes('.'));
  return [task.origin === 'routine' ? task.originRef : task.id, ...heard.toSorted()].join(' ');
}

/** Keeps where the owner has allowed that something is put: in this project, and whenever nobody else has a say. */
export function rememberPlaces(
  store: Store,
  turn: Pick<OwnersTurn, 'vorl' | 'task'>,
  tool: Pick<Tool, 'name' | 'app'>,
  places: AppPlace[],
): void {
  const known = placesAllowed(store, turn.vorl.id);
  const works = ['', workOf(store, turn, tool)];
  const keys = places.flatMap((place) => works.map((work) => keyOf(tool.app, place, work)));
  const added = keys.filter((key) => !known.includes(key));
  if (added.length > 0)
    store.setKvJson(ROW_KEYS.placesAllowed + turn.vorl.id, [...known, ...added].slice(-MOST_PLACES));
}
