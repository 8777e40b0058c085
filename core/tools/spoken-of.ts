// Whether an owner's own order speaks of what a call would change in an app, a mailbox or a folder of theirs. What a brain
// writes into the call proves nothing: only what the app, the mail or the file is called does, and words of the owner's alone.

import type { Store } from '../foundation/storage/store.ts';
import { withoutAccents, wordSet, wordsOf } from '../foundation/text/text.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import { allowedIn } from './chosen-sites.ts';
import { hasHeardMore, hearsOnlyOwner, knowsPasted, mayBeSentTo, placeBehind } from './knows-private.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { orderedNow, ordersIn, saidFor } from './policy/owners-say.ts';
import type { Said } from './policy/requests.ts';
import { SMALL_WORDS } from './policy/routine-words.ts';
import type { Tool, ToolDescription } from './tool.ts';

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

/** Whether a word says no more than that it is a mail or a file. */
export const isKind = (word: string): boolean => KINDS.some((kind) => kind.has(word));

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

export interface Change {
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
  const names = [tool.app, tool.name, tool.description, ...(owners.places ?? []).map(({ name }) => name)];
  const about = owners.about ?? (knowsPasted(store, turn.task) ? names.join(' ') : undefined);
  const isSpokenOf =
    about === undefined || hearsNobody(store, turn) || speaksOf(thingsOrdered(store, turn), about);
  return (isSpokenOf && ordersFor(said).length > 0) || isAllowedThere(store, turn, description);
}

/**
 * Whether a project may read in an app, a mailbox or folders of its owner's: it was begun for that, or they speak of it. What it has
 * read elsewhere may have sent it there to fetch something.
 */
export function mayRead(store: Store, turn: OwnersTurn, { tool, description }: Change): boolean {
  const place = placeBehind(tool.name);
  if (!turn.task || !place || description.effect !== 'read') return true;
  if (!mayBeSentTo(store, turn.task, place)) return true;
  const { now, before } = saidFor(store, turn);
  const said = thingsIn([...now.flatMap(({ text, offer }) => [text, offer]), ...before.slice(-1)].join(' '));
  return speaksOf(said, `${place} ${tool.app} ${tool.name}`) || isAllowedThere(store, turn, description);
}

/** Whether a project has only read what its owner said. */
export const hearsNobody = (store: Store, turn: OwnersTurn): boolean =>
  hearsOnlyOwner(store, turn, undefined);

/** Whether the owner has allowed the like in that place in this project. */
export const isAllowedThere = (store: Store, turn: OwnersTurn, there: ToolDescription): boolean =>
  allowedIn(store, turn).some((card) => isFor(there)(card) && !hasHeardMore(store, turn.task, card));

/** Whether a card already waits for a yes to the like in that place, which is good for this one, too. */
export const isAskedThere = (store: Store, { vorl, task }: OwnersTurn, there: ToolDescription): boolean =>
  store.listApprovals(vorl.id, 'pending').some((card) => card.taskId === task?.id && isFor(there)(card));

const isFor =
  ({ app, effect, owners }: ToolDescription) =>
  (card: Approval): boolean =>
    card.app === app &&
    card.effect === effect &&
    card.summary.replace(/^\w+ /, '').startsWith(owners?.place ?? '');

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
