// Whether an owner's own order speaks of what a call would change in an app, a mailbox or a folder of theirs. What a brain
// writes into the call proves nothing: only what the app, the mail or the file is called does, and words of the owner's alone.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { withoutAccents, wordSet, wordsOf } from '../foundation/text/text.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import { allowedIn } from './chosen-sites.ts';
import { heardBy, hearsOnlyOwner, placeBehind } from './knows-private.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { orderedNow, ordersIn, saidFor } from './policy/owners-say.ts';
import type { Said } from './policy/requests.ts';
import { SMALL_WORDS } from './policy/routine-words.ts';
import type { AppPlace, ReplacedText, Tool, ToolDescription } from './tool.ts';

/** What is done to anything, or stands for it. */
const ANYTHING = wordSet(
  `add put save write create update change edit keep take start stop open close clean sort log enter use user thing things everything item items
  existing existiert given specified off and too here there down some list lists`,
);

/** Of each line, one word stands for the others. */
const KINDS = [
  `inbox mailbox mail mails email emails newsletter newsletters ads adverts spam junk postfach posteingang werbung boite courriel pubs
  publicite correo buzon bandeja publicidad posta pubblicita caixa arquiva publicidade postvak reclame`,
  `folder folders file files document documents documentos documenti dokumente pdf letter ordner datei dossier fichier carpeta archivo
  cartella pasta ficheiro map bestand`,
].map(wordSet);

/** "Open the garage", "Shall I let Ana in?", but not "Remind me to open the door" */
const OPENS =
  /^(?:\S+ ){0,2}(?:unlock|(?:re)?open|disarm|let .* in(?!\p{L})|öffne|ouvr|déverr|abr[aei]|desbloq|apri|sblocc|destranc|ontgrendel|(?:mach|sperr|schließ).* auf(?!\p{L}))/iu;

/** Whatever opens may be called so. */
const DOORS = wordSet('cover door doors lock unlock tur turen haustur porte puerta porta deur');

/** Whether an order is to open just this: neither the front blinds, nor the picture of the front door. */
function opens(order: string, thing: string): boolean {
  const said = order.replace(/^\S+| (?:for|für|pour|para|per|voor) .*| auf\W*$/giu, '');
  const namesIn = (text: string) => thingsIn(text).filter((word) => !DOORS.has(word));
  const [named, names] = [namesIn(said), namesIn(thing)];
  return OPENS.test(order) && named.every(namesOneOf(names)) && names.every(namesOneOf(named));
}

interface Change {
  tool: Tool;
  description: ToolDescription;
}

/**
 * Whether a call may change what is the owner's own unasked: they have ordered something, and where others write, that speaks of
 * it. To have allowed a change in the same place in this project is enough, too, but for a door.
 */
export function mayChange(
  store: Store,
  turn: OwnersTurn,
  { tool, description }: Change,
  isLate = false,
): boolean {
  const { owners, effect } = description;
  if (!owners || effect !== 'modify') return true;
  const said = saidFor(store, turn);
  if (owners.letsIn) {
    // No question of the vorl's opens a door: somebody may have rung, and had it ask.
    const orders = said.now.flatMap(({ text }) => ordersIn(text));
    const isOrdered = owners.letsIn.every((thing) => orders.some((order) => opens(order, thing)));
    return isOrdered && !isLate && hearsOnlyOwner(store, turn, placeBehind(tool.name));
  }
  const isSpokenOf =
    owners.about === undefined ||
    hearsNobody(store, turn) ||
    speaksOf(thingsOrdered(store, turn), owners.about);
  return (isSpokenOf && ordersFor(said).length > 0) || isAllowedThere(store, turn, description);
}

const hearsNobody = (store: Store, turn: OwnersTurn): boolean => hearsOnlyOwner(store, turn, undefined);

/**
 * Whether a call would change or fill something in an app that the owner didn't name: anybody can share a list with them, and write
 * there what a vorl should do. Once others had a say, only a place counts that was on a card of this project.
 */
export function isNewPlace(store: Store, turn: OwnersTurn, { tool, description }: Change): boolean {
  const { places = [], says = '' } = description.owners ?? {};
  if (description.effect !== 'modify' || hearsNobody(store, turn)) return false;
  const known = placesAllowed(store, turn.vorl.id);
  const isKnown = (place: AppPlace, work = '') => known.includes(keyOf(description.app, place, work));
  if (!hearsOnlyOwner(store, turn, placeBehind(tool.name)))
    return !places.every((place) => isKnown(place, workOf(store, turn, tool)));

  const isSaid = namesOneOf(thingsIn(textsOf(store, turn)));
  const told = thingsIn(says);
  // What they said themselves may stand anywhere, and one yes is enough to tick everything off.
  if (told.length > 0 ? told.every(isSaid) : isAllowedThere(store, turn, description)) return false;
  // "Calendar" is what anybody may call theirs.
  const kinds = namesOneOf(thingsIn(`${description.app} ${tool.name}`));
  return places.some((place) => {
    const { name } = place;
    const own = thingsIn(name).filter((word) => !kinds(word));
    const isNamed = told.length > 0 ? own.length > 0 && own.every(saysWhere(store, turn)) : own.some(isSaid);
    return name !== '' && !isNamed && !isKnown(place);
  });
}

/** All that the owner said of it */
function textsOf(store: Store, turn: OwnersTurn): string {
  const { now, before } = saidFor(store, turn);
  return [...now.flatMap(({ text, offer }) => [text, offer]), ...before].join('\n');
}

/** Which words the owner used to say where: a stranger could call their calendar "Concert", and their folder "Letters". */
export function saysWhere(store: Store, turn: OwnersTurn): (word: string) => boolean {
  const places = [...textsOf(store, turn).matchAll(BEHIND_IN)].map(([, place]) => place);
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

/** Whether the owner has allowed the like in that place in this project. */
export const isAllowedThere = (store: Store, turn: OwnersTurn, there: ToolDescription): boolean =>
  allowedIn(store, turn).some(isFor(there));

/** Whether a card already waits for a yes to the like in that place, which is good for this one, too. */
export const isAskedThere = (store: Store, { vorl, task }: OwnersTurn, there: ToolDescription): boolean =>
  store.listApprovals(vorl.id, 'pending').some((card) => card.taskId === task?.id && isFor(there)(card));

const isFor =
  ({ app, effect, owners }: ToolDescription) =>
  (card: Approval): boolean =>
    card.app === app &&
    card.effect === effect &&
    card.summary.replace(/^\w+ /, '').startsWith(owners?.place ?? '');

/**
 * Whether most of a text would be gone that the owner didn't speak of: many an app takes a note whole, and a brain that was told
 * to add to it sends only the new line. For that, one number is as good as another.
 */
export function losesText(store: Store, turn: OwnersTurn, { was, now }: ReplacedText): boolean {
  if (was === null || IS_CUT.test(was)) return true;
  const said = wordsOf(
    saidFor(store, turn)
      .now.map(({ text, offer }) => `${text}\n${offer}`)
      .join('\n'),
  );
  const left = wordsOf(now).map(plain);
  const rest = wordsOf(was)
    .map(plain)
    .filter((word) => !said.includes(word));
  const counts = new Map<string, number>();
  for (const word of left) counts.set(word, (counts.get(word) ?? 0) + 1);
  const lost = rest.filter((word) => {
    const count = counts.get(word) ?? 0;
    counts.set(word, count - 1);
    return count <= 0;
  });
  return lost.length > 0 && (lost.length === rest.length || lost.length > Math.max(1, rest.length / 4));
}

const plain = (word: string): string => word.replace(/^\d+$/, '0');
const IS_CUT = /… \[\d+ characters omitted\] …/;

/** Whether the owner asks for a change of just what is called so, and not of all that is of its kind. */
export const isNamed = (store: Store, turn: OwnersTurn, name: string): boolean =>
  thingsOrdered(store, turn).some(namesOneOf(thingsIn(name)));

/** What the owner orders and says yes to is about, and what they ordered before: "And the flight" */
function thingsOrdered(store: Store, turn: OwnersTurn): string[] {
  const said = saidFor(store, turn);
  const now = ordersFor(said);
  return now.length > 0 ? thingsIn([...now, ...ordersBefore(said)].join(' ')) : [];
}

function ordersFor(said: Said): string[] {
  const more = ordersBefore(said).length > 0 ? said.now.filter(({ text }) => MORE.test(text)) : [];
  return [...orderedNow(said), ...more.map(({ text }) => text)];
}

const ordersBefore = ({ before }: Said): string[] => ordersIn(before.at(-1) ?? '');

/** "And the bedroom" goes on from the order before it. */
const MORE = /^(?:and|also|und|auch|et|aussi|y|también|e|também) (?:\S+ )?[^\s?]+$/iu;

export const thingsIn = (text: string): string[] =>
  wordsOf(withoutAccents(text.replaceAll('_', ' '))).filter(
    (word) => (word.length > 2 || word === 'tv') && !SMALL_WORDS.has(word) && !ANYTHING.has(word),
  );

/** Whether one of these words names it, or its kind. */
export function speaksOf(said: string[], about: string): boolean {
  const names = thingsIn(about);
  const kinds = KINDS.filter((kind) => names.some((name) => kind.has(name)));
  return said.some((word) => namesOneOf(names)(word) || kinds.some((kind) => kind.has(word)));
}

/** "Lights" for "light", but not "homework" for "home" */
export const namesOneOf = (names: string[]) => (word: string) =>
  names.some(
    (name) =>
      word === name ||
      (word.length > 3 && name.startsWith(word)) ||
      (name.length > 3 && word.startsWith(name) && word.length < name.length + 4),
  );
