// Whether an owner's own order speaks of what a call would change in an app, a mailbox or a folder of theirs. What a brain
// writes into the call proves nothing: only what the app, the mail or the file is called does, and words of the owner's alone.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { isRecord } from '../foundation/text/json.ts';
import { withoutAccents, wordSet, wordsOf } from '../foundation/text/text.ts';
import { inEnglish } from '../foundation/text/time-words.ts';
import type { Approval, JsonObject, Vorl } from '../foundation/vocabulary/records.ts';
import { allowedIn } from './chosen-sites.ts';
import { isVorlsIdea, type OwnersTurn } from './policy/owner-order.ts';
import { orderedNow, ordersIn, saidFor } from './policy/owners-say.ts';
import type { Said } from './policy/requests.ts';
import { SMALL_WORDS, TIMES } from './policy/routine-words.ts';
import type { AppPlace, ReplacedText, Tool, ToolDescription } from './tool.ts';
import { appBehind } from './what-was-read.ts';

/** What is done to anything, or stands for it. */
const ANYTHING = wordSet(
  `add put save write create update change edit keep take start stop open close clean sort log enter use user thing things everything item items
  existing existiert given specified off and too here there down some list lists`,
);

/** Of each line, one word stands for the others. */
const KINDS = [
  `calendar calendars schedule event events appointment appointments meeting meetings kalender termin termine agenda calendrier calendario
  evento cita appuntamento compromisso afspraak trag monday tuesday wednesday thursday friday saturday sunday`,
  `inbox mailbox mail mails email emails newsletter newsletters ads adverts spam junk postfach posteingang werbung boite courriel pubs
  publicite correo buzon bandeja publicidad posta pubblicita caixa arquiva publicidade postvak reclame`,
  `folder folders file files document documents documentos documenti dokumente pdf letter ordner datei dossier fichier carpeta archivo
  cartella pasta ficheiro map bestand`,
  'light lights lamp lamps licht lichter lampe luz luces luzes luce luci lumiere',
  `shopping groceries grocery einkaufsliste einkaufszettel courses compra compras spesa boodschappen boodschappenlijst`,
  `thermostat temperature climate heating heizung chauffage calefaccion riscaldamento aquecimento verwarming warmer colder cooler hot cold
  freezing warm kalt froid chaud frio calor freddo caldo koud`,
  'task tasks todo todos reminder reminders aufgabe aufgaben tache taches tarea tareas tarefa tarefas taak taken',
  'note notes notebook page pages notiz notizen notas nota appunti notitie notities',
  `blind blinds shutter shutters curtain curtains rollladen rollo jalousie vorhang volet volets rideau persiana persianas
  cortina tapparella tenda gordijn`,
  'vacuum hoover staubsauger aspirateur aspirador aspirapolvere stofzuiger',
  'music media player speaker speakers song songs playlist play playback track volume musik lied lieder musique chanson musica cancion canzone muziek',
  'contact contacts number phone address kontakt kontakte nummer numero contacto contatto contato',
  'spreadsheet sheet tabelle tableau tabla tabella tabela expenses spending ausgaben',
  'issue issues bug bugs ticket tickets',
  'tv television fernseher tele televisore televisor televisao televisie',
  'door doors tur turen haustur porte puerta porta deur',
].map(wordSet);

/** Where a thing is tells nothing of what it is: a freezer stands in the kitchen, too. Blinds may be called just "cover". */
const ROOMS = wordSet(
  `cover home house room floor upstairs downstairs kitchen bedroom bathroom bath living dining hall hallway corridor office study garage garden
  attic basement cellar balcony terrace porch nursery guest kids laundry kuche schlafzimmer wohnzimmer esszimmer kinderzimmer badezimmer bad
  flur buro garten keller balkon cuisine chambre salon salle bain couloir bureau jardin cave cocina dormitorio habitacion sala bano pasillo
  oficina cucina salotto soggiorno bagno corridoio ufficio giardino cozinha quarto banheiro escritorio jardim keuken slaapkamer woonkamer
  badkamer gang kantoor tuin`,
);

/** "Open the garage", "Shall I let Ana in?", but not "Remind me to open the door" */
const OPENS =
  /^(?:\S+ ){0,2}(?:unlock|(?:re)?open|disarm|let .* in(?!\p{L})|öffne|ouvr|déverr|abr[aei]|desbloq|apri|sblocc|destranc|ontgrendel|(?:mach|sperr|schließ).* auf(?!\p{L}))/iu;

const ENTRANCES = wordSet(
  `door doors gate gates lock garage entrance tur turen haustur tor gartentor garagentor porte portail puerta verja porta cancello portao deur poort`,
);

/** Whether an order is to open this entrance and nothing else: neither the front blinds, nor the picture of the front door. */
function opens(order: string, thing: string): boolean {
  const said = order.replace(/^\S+| (?:for|für|pour|para|per|voor) .*| auf\W*$/giu, '');
  const named = thingsIn(said);
  const names = thingsIn(thing).filter((word) => word !== 'cover');
  const isWhole = names.length > 0 && names.every((name) => named.some(namesOneOf([name])));
  return (
    OPENS.test(order) &&
    (isWhole || named.some((word) => ENTRANCES.has(word))) &&
    named.every((word) => namesOneOf(names)(word) || (ENTRANCES.has(word) && word !== 'garage'))
  );
}

/** "Remind me to call the bank" asks for nothing at the bank. */
const REMINDS = /^(?:\S+ ){0,2}(?:remind|erinner|rappelle|recu[eé]rd|lembra|ricorda|herinner).*/iu;

type Owners = NonNullable<ToolDescription['owners']>;

interface Change {
  call: { input: JsonObject };
  tool: Tool;
  description: ToolDescription;
}

/**
 * Whether a call may change what is the owner's own unasked: they speak of it, or have allowed a change in the same place in
 * this project. What isn't theirs needs no word.
 */
export function mayChange(
  store: Store,
  turn: OwnersTurn,
  { call, tool, description }: Change,
  isLate = false,
): boolean {
  const { owners, effect } = description;
  if (!owners || effect !== 'modify') return true;
  const words = wordsFor(store, turn);
  const said = thingsFor(words);
  const isSpokenOf = (about = '') => speaksOf(said, about);
  const things = owners.things?.filter(hasName) ?? [];
  const isAllowed = isAllowedThere(store, turn, description);
  const isTimed = words.now.some(({ text, offer }) => namesTime(`${text} ${offer}`));
  if (isLate && (owners.letsIn || !isTimed)) return isAllowed && !owners.letsIn;
  const isNamed = !appBehind(tool.name) || holdsName(words, call.input, owners);
  const isMeant =
    (isNamed && isSpokenOf(owners.about)) ||
    (things.length > 0 && things.every((thing) => speaksOfThing(said, thing))) ||
    // "Move the dentist to 11"
    owners.places?.some(({ isThing, name }) => isThing && isSpokenOf(name)) === true;
  if (owners.letsIn) {
    // No question of the vorl's opens a door: somebody may have rung, and had it ask.
    const orders = words.now.flatMap(({ text }) => ordersIn(text));
    return isMeant && orders.some((order) => [owners.about, ...things].some((thing) => opens(order, thing)));
  }

  const fields = appBehind(tool.name) && isRecord(tool.inputJsonSchema) && tool.inputJsonSchema.properties;
  const known = Object.entries(call.input).filter(([name]) => Object.hasOwn(Object(fields), name));
  const isOwnWords = holdsOnly(said, owners.about, known);
  // What is new needn't be named: "Put all dates of the school into my calendar". The chat shows it.
  const isNew = !owners.places?.some(({ isThing }) => isThing);
  // "All" says nothing of what it is, and could be the freezer.
  const isWithin = (isNew || isNamed) && !owners.things?.length && isSpokenOf(owners.within);
  return isMeant || isWithin || isAllowed || isOwnWords;
}

const namesTime = (text: string): boolean =>
  wordsOf(inEnglish(text)).some((word) => /\d/.test(word) || TIMES.test(word));

/**
 * Whether a call is about whom or what an order names beside the kind of thing: "Save Lena's new number" changes no other contact.
 * Where it has an id, only what the app called that tells.
 */
function holdsName(said: Said, input: JsonObject, { things = [], places = [] }: Owners): boolean {
  const known = [...things, ...places.flatMap(({ isThing, name }) => (isThing ? name : []))];
  const values = Object.values(input).filter((value) => value !== null && value !== undefined);
  // "Pause the music"
  if (values.length === 0 || (known.length > 0 && known.every((name) => !name))) return true;
  const told = thingsIn(known.length > 0 ? known.join(' ') : JSON.stringify(values));
  const isTelling = (word: string) => !/\d/.test(word) && ![ROOMS, ...KINDS].some((words) => words.has(word));
  // An order begins with what is to be done.
  const named = orderedNow(said).flatMap((order) => thingsIn(order.replace(/^\S+/, '')).filter(isTelling));
  return named.length === 0 || told.some(namesOneOf(named));
}

/**
 * Whether a call would put something where the owner never had it put, or let somebody see it whom they didn't name: anybody can
 * share a list or a calendar with them, and call it "Calendar". So what has no name of its own gets nothing but their own words.
 */
export function isNewPlace(store: Store, turn: OwnersTurn, { description }: Change): boolean {
  const { places = [], says = '' } = description.owners ?? {};
  if (places.length === 0 || description.effect !== 'modify') return false;
  const { now, before } = wordsFor(store, turn);
  const said = [...now.flatMap(({ text, offer }) => [text, offer]), ...before].join('\n');
  const saysNew = !areAllIn(thingsIn(said), properWordsIn(says));
  const known = placesAllowed(store, turn.vorl.id);
  return places.some((place) => {
    const { name, isUnclear, isThing, isOneOfSeveral } = place;
    if (keysOf(description.app, [place]).every((key) => known.includes(key))) return false;
    if (isOneOfSeveral) return true;
    const own = properWordsIn(name);
    if (isThing && !saysNew)
      return own.length > 0
        ? !thingsIn(said).some(namesOneOf(own))
        : !said.toLowerCase().includes(name.toLowerCase());
    return own.length > 0 ? !areAllIn(isUnclear ? thingsIn(said) : placesNamedIn(said), own) : saysNew;
  });
}

/** "Choir" in "Put the concert into my choir calendar": a stranger could call theirs "Concert". */
const placesNamedIn = (said: string): string[] =>
  thingsIn([...said.matchAll(BEHIND_IN)].map(([, words]) => words).join(' '));

const BEHIND_IN =
  /(?<!\p{L})(?:in|into|on|onto|(?:to|a)(?= (?:my|our|the|mi|la|minha) )|ins|im|auf|zur?|dans|sur|à|en|em|na|nella|op)(?= ((?:\S+ ?){1,3}))/giu;

const areAllIn = (said: string[], words: string[]): boolean =>
  words.every((word) => said.some(namesOneOf([word])));

const properWordsIn = (text: string): string[] =>
  thingsIn(text).filter((word) => !/\d/.test(word) && !KINDS.some((kind) => kind.has(word)));

const MOST_PLACES = 1000;

const placesAllowed = (store: Store, vorlId: string): string[] =>
  store.getKvList<string>(ROW_KEYS.placesAllowed + vorlId);

const keysOf = (app: string, places: AppPlace[]): string[] => places.map(({ key }) => `${app} ${key}`);

/** Keeps where the owner has allowed that something is put. */
export function rememberPlaces(store: Store, { id }: Vorl, app: string, places: AppPlace[]): void {
  const known = placesAllowed(store, id);
  const added = keysOf(app, places).filter((key) => !known.includes(key));
  if (added.length > 0)
    store.setKvJson(ROW_KEYS.placesAllowed + id, [...known, ...added].slice(-MOST_PLACES));
}

/** "light.kitchen", but not "8a1f-cafe" */
const hasName = (thing: string): boolean => thingsIn(thing).some((word) => !/\d|^[a-f]+$/.test(word));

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
    wordsFor(store, turn)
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
  thingsFor(wordsFor(store, turn)).some(namesOneOf(thingsIn(name)));

/** What the owner said. An idea that they took up is in a brain's words, and doesn't show what it would change. */
function wordsFor(store: Store, turn: OwnersTurn): Said {
  const said = saidFor(store, turn);
  return isVorlsIdea(turn.task) ? { ...said, now: said.now.slice(1) } : said;
}

/** What the owner orders and says yes to is about. */
function thingsFor(said: Said): string[] {
  const more = said.now.flatMap(({ text }) => MORE.exec(text)?.[1] ?? []);
  const orders = orderedNow(said).map((order) => order.replace(REMINDS, 'reminder calendar'));
  const now = thingsIn([...orders, ...more].join(' '));
  // "Put the dentist into my calendar", "And the flight"
  const before = thingsIn(ordersIn(said.before.at(-1) ?? '').join(' '));
  return now.length > 0 && (more.length === 0 || before.length > 0) ? [...now, ...before] : [];
}

/** "And the bedroom" goes on from the order before it. */
const MORE = /^(?:and|also|und|auch|et|aussi|y|también|e|também) ((?:\S+ )?[^\s?]+)$/iu;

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

/** Whether they say what it is, and not only where. A room's lamps are meant with it. */
function speaksOfThing(said: string[], thing: string): boolean {
  const names = thingsIn(thing).filter((word) => !ROOMS.has(word));
  const isLamp = names.length === 0 || speaksOf(['light'], names.join(' '));
  return speaksOf(said, isLamp ? thing : names.join(' '));
}

/** "Lights" for "light", but not "homework" for "home" */
export const namesOneOf = (names: string[]) => (word: string) =>
  names.some(
    (name) =>
      word === name ||
      (word.length > 3 && name.startsWith(word)) ||
      (name.length > 3 && word.startsWith(name) && word.length < name.length + 4),
  );

/**
 * Whether the app would learn nothing but the owner's own words: "We're out of eggs" lets "eggs" go on a list, and "Put on some
 * jazz" has a player play its playlist "Jazz".
 */
function holdsOnly(said: string[], about: string, fields: [string, unknown][]): boolean {
  const words = thingsIn(JSON.stringify(fields.map(([, value]) => value))).filter((word) => !/\d/.test(word));
  const own = words.filter((word) => said.includes(word));
  return own.length > 0 && words.every((word) => own.includes(word) || speaksOf([word], about));
}
