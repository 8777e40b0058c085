// Whether an owner's own order speaks of what a call would change in an app, a mailbox or a folder of theirs. What a brain
// writes into the call proves nothing: only what the app, the mail or the file is called does, and words of the owner's alone.

import type { Store } from '../foundation/storage/store.ts';
import { unmarked, withoutPasted } from '../foundation/text/pasted.ts';
import { withoutAccents, wordSet, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject } from '../foundation/vocabulary/records.ts';
import { hearsOnlyOwner } from './knows-private.ts';
import { type TimesFor, withoutMoments } from './moments-said.ts';
import { AND, BESIDE, CALLS_OFF, HOLDS, MY, TO } from './policy/order-words.ts';
import { type OwnersTurn, passedOn, writtenFor } from './policy/owner-order.ts';
import { meantFor, orderedNow, saidFor } from './policy/owners-say.ts';
import { pointsBack, type Said, sentencesOf } from './policy/requests.ts';
import { SMALL_WORDS } from './policy/routine-words.ts';
import { heardBefore, isAllAbout } from './policy/said-before.ts';
import { tellingWords } from './policy/telling-words.ts';
import type { AppPlace } from './tool.ts';

/** What is done to anything, or stands for it. */
const ANYTHING = wordSet(
  `add put save write create update change edit keep take start stop open close clean sort log enter use user thing things item items
  existing existiert given specified off and too here there down some list lists into onto`,
);

/** Of each list, one word stands for the others. */
const MAILS = wordSet(
  `inbox mailbox mail mails email emails newsletter newsletters ads adverts spam junk postfach posteingang werbung boite courriel pubs
  publicite correo buzon bandeja publicidad posta pubblicita caixa arquiva publicidade postvak reclame`,
);
const FILES = wordSet(
  `folder folders file files document documents documentos documenti dokumente pdf ordner datei dossier fichier carpeta archivo
  cartella pasta ficheiro map bestand`,
);

const CALENDARS = wordSet('calendar kalender calendrier calendario agenda');

/** The same for what an app for the house calls such a thing */
const DEVICES = [
  // "Good night, everything off!"
  'everything alles tout todo tudo tutto light lights lamp lamps licht lichter lampe lampen lumiere lumieres luz luces luzes luce luci lampada lampadas verlichting',
  'climate heating heater thermostat heizung chauffage calefaccion riscaldamento aquecimento verwarming',
  'music song track playback media player musik lied musique chanson musica cancion canzone muziek',
  'cover blind blinds shutters curtains jalousien rollladen volets persianas tapparelle persiana rolluiken',
].map(wordSet);

/** Whether a project has only read what its owner said. */
export const hearsNobody = (store: Store, turn: OwnersTurn): boolean =>
  hearsOnlyOwner(store, turn, undefined);

/**
 * Whether a call holds nothing but the owner's own words, dates and times, and what may stand there besides: what they have just read
 * and want there, or also what they pasted.
 */
export function isSaid(
  store: Store,
  turn: OwnersTurn,
  input: JsonObject,
  besides?: string,
  use: TimesFor = besides === undefined ? 'look' : 'add',
): boolean {
  const asked = { ...askedAt(store, turn), use };
  const { texts: own, offers } = saidOf(store, turn);
  const told = withoutApostrophes(`${offers}\n${passedOn(store, turn)}`);
  // What the vorl has offered or told may be a stranger's: but for a day or a time, it goes there on a card.
  const typed = withoutApostrophes(`${own}\n${besides ?? ''}`);
  const said = use === 'add' ? typed : `${typed}\n${besides === undefined ? told : offers}`;
  const tellingIn = (line: string) =>
    ` ${wordsOf(line)
      .map(stemOf)
      .filter((word) => !SMALLER.test(word))
      .join(' ')} `;
  const texts: string[] = [];
  JSON.stringify(Object.values(input), (_, value) => {
    if (typeof value !== 'object') texts.push(withoutApostrophes(String(value)));
    return value;
  });
  const text = withoutMoments(texts.join('\n'), `${typed}\n${told}`, asked);
  // In another order, they can say the opposite, and so can a part.
  const isTheirs = (part: string) =>
    !tellingIn(part).trim() ||
    sentencesOf(said).some(
      (whole) => tellingIn(whole).includes(tellingIn(part)) && (use !== 'add' || keepsSense(part, whole)),
    );
  return (
    texts.every((one) => !/^\s|\s\s|\s$/.test(one)) &&
    isWithin(partsOf(text), partsOf(said)) &&
    sentencesOf(text).every(isTheirs)
  );
}

/** Whether that is all of a sentence, or of an order, as they typed it: a part of "Did I pay Eve?" is an order, too. */
export function isTypedWhole(store: Store, turn: OwnersTurn, text: string): boolean {
  const whole = [...sentencesOf(withoutPasted(writtenFor(turn))), ...orderedNow(meantFor(store, turn))];
  const isAsked = (one: string) => one.includes('?') && !text.includes('?');
  return whole.some((one) => wordsOf(one).join(' ') === wordsOf(text).join(' ') && !isAsked(one));
}

/** "Pay Eve" isn't what "Never pay Eve" says, and "peanuts" not what "without peanuts" does. */
export const keepsSense = (part: string, whole: string): boolean => denials(part) === denials(whole);
const DENIALS = new RegExp(`(?<!\\p{L})(?:${CALLS_OFF}|${HOLDS}|without)(?!\\p{L})`, 'giu');
const denials = (text: string): number => text.replaceAll('’', "'").match(DENIALS)?.length ?? 0;

/** "She can come for the bike at 8.", "Make it 9": after that, nothing that they spoke of before is meant. */
export function isStillAbout(store: Store, turn: OwnersTurn, about: string): boolean {
  const origin = turn.ownerMessage ?? store.getMessage(turn.task?.originRef ?? '');
  return (
    speaksOf(thingsIn(writtenFor(turn)), about) || !origin || isAllAbout(heardBefore(store, origin), about)
  );
}

/** Whether a text is nothing but days and times that they named or that stood there, and one more at which it may begin or end. */
export const isTimeNamed = (store: Store, turn: OwnersTurn, text: string, was?: string): boolean =>
  // "Put dinner in on Friday at 8", "make it 9"
  [textsOf(store, turn), writtenFor(turn)].some(
    (said) => withoutMoments(text, said, { ...askedAt(store, turn), use: 'move', was }).trim() === '',
  );

const askedAt = (store: Store, turn: OwnersTurn) => ({
  now: String((turn.ownerMessage ?? turn.task)?.createdAt),
  timeZone: store.ownerOfVorl(turn.vorl.id)?.timezone,
});

/** "Parents' evening" for "parents evening" */
const withoutApostrophes = (text: string): string =>
  text.replace(/(?<=\p{L}s)['’](?!\p{L})|(?<=\p{L})['’](?=s(?!\p{L}))/gu, '');

/** "Egg" for "eggs" */
const stemOf = (word: string): string => word.replace(/(?<=..)(?:e?[sn]|e)$/, '');
const SMALLER = new RegExp(`^(?:${MY}|${TO}|${BESIDE})$`, 'u');

/** Words and signs, but for a full stop: small words, dots, dashes and capitals can spell something, too, and a "#" may name a list. */
const partsOf = (text: string): string[] => [
  ...wordsOf(text).map(stemOf),
  ...(text.replace(/[‘’]/g, "'").match(/[^\p{L}\p{N}\s.]|(?<![\p{L}\p{N}])\.|\.(?=\S)|(?<=\p{Ll})\p{Lu}/gu) ??
    []),
];

/** Whether each of these is among those, as often as it comes. */
function isWithin(parts: string[], all: string[]): boolean {
  const left = Map.groupBy(all, (part) => part);
  return parts.every((part) => left.get(part)?.pop() !== undefined);
}

/** What the owner said of it: what they told their vorl before, no list that others share is to learn. */
export const textsOf = (store: Store, turn: OwnersTurn): string =>
  Object.values(saidOf(store, turn)).join('\n');

/** The same apart from what the vorl has offered. */
function saidOf(store: Store, turn: OwnersTurn): { texts: string; offers: string } {
  const said = wishesOf(store, turn);
  const { now, before } = said;
  const isMore =
    now.some(({ offer }) => pointsBack(offer)) ||
    orderedNow(said).some(isAboutLast) ||
    // "Saturday, sorry"
    now.every(({ text }) => tellingWords(text).length === 0);
  return {
    texts: [...now.map(({ text }) => text), isMore ? before.at(-1) : ''].join('\n'),
    offers: now.map(({ offer }) => offer).join('\n'),
  };
}
/** "Put it on my list", but not "Put milk on my list, we need that" */
export function isAboutLast(order: string): boolean {
  const [verb = '', object = '', next = ''] = order.split(' ');
  return pointsBack(`${verb} ${object}`) && thingsIn(next).length === 0;
}

/** What the owner orders, or says yes to, is about. "Shall I turn it off?" goes on from what they wrote before. */
export function thingsOrdered(store: Store, turn: OwnersTurn): string[] {
  const said = wishesOf(store, turn);
  const isMore = said.now.some(({ offer }) => pointsBack(offer));
  return thingsIn([...orderedNow(said), isMore ? said.before.at(-1) : ''].join(' '));
}

/** Whether the owner has ordered anything, or said yes to it, and not only asked. */
export const hasOrdered = (store: Store, turn: OwnersTurn): boolean =>
  orderedNow(wishesOf(store, turn)).length > 0;

/** "And the living room" goes on from what they wrote before it. */
function wishesOf(store: Store, turn: OwnersTurn): Said {
  // "Put sugar on my list, there's nothing left": as long as nobody else was heard, that keeps nothing out.
  const { now, before } = (hearsNobody(store, turn) ? saidFor : meantFor)(store, turn);
  const last = before.at(-1)?.replace(/[.!]+$/, '') ?? '';
  return {
    now: now.map(({ text, offer }) => ({ text: GOES_ON.test(text) ? `${last} ${text}` : text, offer })),
    before,
  };
}
const GOES_ON = new RegExp(`^(?:${AND})(?: [^\\s?]+){1,3}$`, 'iu');

export const thingsIn = (text: string): string[] =>
  wordsOf(withoutAccents(text.replaceAll('_', ' '))).filter(
    (word) => (word.length > 2 || word === 'tv') && !SMALL_WORDS.has(word) && !ANYTHING.has(word),
  );

/** Whether one of these words names it, or its kind. */
export const speaksOf = (said: string[], about: string): boolean => said.some(fits(about));

function fits(about: string): (word: string) => boolean {
  const names = thingsIn(about);
  const kinds = [MAILS, FILES, CALENDARS, ...DEVICES].filter((kind) => names.some((name) => kind.has(name)));
  return (word) => namesOneOf(names)(word) || kinds.some((kind) => kind.has(word));
}

/**
 * The same of one among others: "the hall light" names no other light, and "the lights" all. `just` one is meant if these words fit no
 * other as well.
 */
export function means(said: string[], name: string, others: string[], just = false): boolean {
  const isWhole = (text: string) => thingsIn(text).every((word) => said.some(fits(word)));
  const words = said.filter(fits(name));
  const isOther = (other: string) => {
    const theirs = said.filter(fits(other));
    const isWithin = words.every((word) => theirs.includes(word));
    return isWithin && (just || theirs.length > words.length) && !(isWhole(name) && !isWhole(other));
  };
  return words.length > 0 && !others.some(isOther);
}

/** "Tick off the milk" and "Got the milk", but neither "Pay the rent" nor "Finish the letter about the rent" */
export function saysDone(turn: OwnersTurn, things: Pick<AppPlace, 'name' | 'others'>[]): boolean {
  const names = things.flatMap(({ name, others = [] }) => [name, ...others]).join(' ');
  const said = unmarked(writtenFor(turn)).replace(/\bcheck (?=(?:.* )?off (?:my|the) )/i, 'tick ');
  const words = wordsOf(withoutAccents(said));
  // "I've got rent to pay", "Got milk?"
  const isAboutThem =
    !/\?|\bgot (?:.* )?to\b/i.test(said) &&
    thingsIn(said).every((word) => DONE.has(word) || speaksOf([word], names));
  return words.some((word) => TICKS.has(word) || (isAboutThem && DONE.has(word)));
}
const TICKS = wordSet('tick cross hake streiche coche tacha spunta risca vink');
const DONE = wordSet('done finished complete got bought erledigt fertig fait hecho feito fatto klaar');

/** "Lights" for "light", but not "homework" for "home" */
export const namesOneOf = (names: string[]) => (word: string) =>
  names.some(
    (name) =>
      word === name ||
      (word.length > 3 && name.startsWith(word)) ||
      (name.length > 3 && word.startsWith(name) && word.length < name.length + 4),
  );
