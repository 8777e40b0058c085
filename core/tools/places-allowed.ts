// Where in an app something may change or be put. Anybody can share a list or a calendar with an owner, and call it as they like.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { wordsOf } from '../foundation/text/text.ts';
import { heardBy, hearsOnlyOwner, knowsPrivate, placeBehind } from './knows-private.ts';
import { comparedLines } from './lost-text.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import {
  type Change,
  fitOther,
  hearsNobody,
  isWanted,
  mayGoOn,
  means,
  namesOneOf,
  textsOf,
  thingsIn,
  thingsOrdered,
} from './spoken-of.ts';
import type { AppPlace, Tool } from './tool.ts';

/**
 * Whether a call would change or fill something in an app that the owner didn't mean: anybody can share a list with them, and write
 * there what a vorl should do. So what was there before gets no more than their own words, and has to be named, in a way that means
 * nothing else. Once others elsewhere had a say, only a place counts that was on a card of this project.
 */
export function isNewPlace(store: Store, turn: OwnersTurn, { tool, description }: Change): boolean {
  const { places = [], says = '', isNew, bringsThing } = description.owners ?? {};
  const knowsNothing = hearsNobody(store, turn) && !knowsPrivate(store, turn);
  if (description.effect !== 'modify' || knowsNothing) return false;
  const known = placesAllowed(store, turn.vorl.id);
  const isKnown = (place: AppPlace, work = '') => known.includes(keyOf(description.app, place, work));
  const isInHouse = places.some(({ device }) => device);
  if (!isInHouse && !hearsOnlyOwner(store, turn, placeBehind(tool.name)))
    return !places.every((place) => isKnown(place, workOf(store, turn, tool)));

  const shown = places.filter(({ name }) => name !== '');
  if (
    says !== '' &&
    !isWanted(store, turn, description.replaces ? comparedLines(description.replaces).added.join('\n') : says)
  )
    return places.length > 0 ? !shown.every((place) => isKnown(place)) : !isNew;
  const fills = says !== '' || bringsThing || places.length > 1;
  // One yes is enough to tick everything off.
  const isGoingOn =
    mayGoOn(store, turn, { tool, description }) && (!fills || places.some((place) => isKnown(place)));
  if (isGoingOn) return false;
  // "Calendar" is what anybody may call theirs.
  const kinds = namesOneOf(thingsIn(`${description.app} ${tool.name}`));
  const said = thingsIn(textsOf(store, turn)).filter((word) => !kinds(word));
  const isMeant = ({ name, device, people = [], others = [] }: AppPlace) => {
    if (device) return means(thingsOrdered(store, turn), `${name} ${device}`, others);
    // Those that come again each week have one name.
    const neighbours = fills ? others : others.filter((other) => other !== name);
    return (
      // Of what an app told in several lines, others may have written some.
      name.split('\n').every((line) => said.some(namesOneOf(thingsIn(line)))) &&
      !fitOther(said, name, neighbours, true) &&
      !(fills && isElses(store, turn, people))
    );
  };
  return !shown.every((place) => isMeant(place) || isKnown(place));
}

/** Whether an app says that something is somebody else's. */
function isElses(store: Store, { vorl }: OwnersTurn, people: string[]): boolean {
  const names = [
    store.ownerOfVorl(vorl.id)?.displayName,
    ...store.listSecrets(vorl.id).map(({ username }) => username),
  ];
  const own = wordsOf(`me self ${names.join(' ')}`);
  const owners = people.flatMap((person) => /^(?:owner|shared).*?: (.*)/is.exec(person)?.[1] ?? []);
  return owners.some((owner) => wordsOf(owner).some((word) => !own.includes(word)));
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
