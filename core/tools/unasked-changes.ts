// Whether something of the owner's may change without a question: they have ordered it, and nobody else can have had the idea. Anybody can
// share a list or a calendar with them, and call it as they like.

import type { Store } from '../foundation/storage/store.ts';
import { holdsLetter, partsPasted, withoutLetters } from '../foundation/text/pasted.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import type { Change, CheckedCall } from './check-call.ts';
import { allowedIn } from './chosen-sites.ts';
import { madeForOrder } from './done-before.ts';
import { hearsOnlyOwner, knowsPrivate, placeBehind } from './knows-private.ts';
import { addedText, losesText } from './lost-text.ts';
import { datesIn } from './moments-said.ts';
import { isAmong, marksIn, payeesIn } from './payees.ts';
import { type OwnersTurn, passedOn, writtenFor } from './policy/owner-order.ts';
import { ordersIn } from './policy/owners-say.ts';
import { QUESTION, sentencesOf } from './policy/requests.ts';
import { isInOrder, tellingWords } from './policy/telling-words.ts';
import { textsIn } from './private-words.ts';
import { shows, whyListedMatters } from './seen-on-cards.ts';
import {
  hasOrdered,
  hearsNobody,
  isAboutLast,
  isSaid,
  isStillAbout,
  isTimeNamed,
  means,
  namesOneOf,
  saysDone,
  speaksOf,
  textsOf,
  thingsIn,
  thingsOrdered,
} from './spoken-of.ts';
import type { AppPlace, ToolDescription } from './tool.ts';

const LED = 'I may have this from something that I read, and not from you.';
/** Their own words alone go there unasked. */
export const SAYS_MORE = `${LED} So check what it says.`;
export const NOT_SPOKEN_OF = "I'm not sure that you asked for this.";
const OTHERS_SEE = 'Others may see what I change there.';
/** After a yes to such a card, their own words go there without one. */
export const NEW_PLACE = `${OTHERS_SEE} If you allow it, I use that place again when you ask for such a thing.`;
const GOES_ON = ' If you allow it, I make more such changes there for this project.';
export const LED_THERE = LED + GOES_ON;
export const NOT_SPOKEN_OF_THERE = NOT_SPOKEN_OF + GOES_ON;

export const LOSES_TEXT = 'This replaces a text in your app, and what it leaves out is gone.';

/** Why the owner is asked first. A rule of theirs that always allows such a call saves questions about what they order, and orders nothing. */
export function whyChangeMatters(store: Store, turn: OwnersTurn, change: CheckedCall): string | null {
  const { tool, description } = change;
  const { effect, owners, replaces } = description;
  if (replaces && losesText(store, turn, replaces)) return LOSES_TEXT;
  if (effect !== 'modify' || !owners) return null;
  if (owners.places) {
    const reason = whyPlaceMatters(store, turn, change);
    const aboutList = reason === null ? null : whyListedMatters(store, turn, change);
    return aboutList === undefined ? reason : aboutList;
  }
  // In folders lies what anybody wrote.
  const isHome = owners.staysHome ?? hearsOnlyOwner(store, turn, placeBehind(tool.name));
  const isLed = !isHome && !hearsNobody(store, turn);
  if (isLed && !isAllowedThere(store, turn, description)) return LED_THERE;
  const isNamed =
    owners.about === undefined ||
    hearsNobody(store, turn) ||
    speaksOf(thingsOrdered(store, turn), owners.about);
  const isOrdered = hasOrdered(store, turn);
  // Once they ordered something, a yes to who had another idea is good for nothing else.
  const isAllowed = ({ reason }: Approval) => !isOrdered || !reason.includes(LED);
  return (isOrdered && isNamed) || isAllowedThere(store, turn, description, isAllowed)
    ? null
    : NOT_SPOKEN_OF_THERE;
}

/**
 * Why the owner is asked before something changes in an app: anybody can share a list with them, call it as they like, and write there
 * what a vorl should do. So the owner has to have ordered it, nobody elsewhere can have had the idea, what goes there is no more than their
 * own words, and they name each place in a way that means nothing else.
 */
function whyPlaceMatters(store: Store, turn: OwnersTurn, change: CheckedCall): string | null {
  const { app, owners: { places = [], says = '', isNew } = {} } = change.description;
  const ticksOff = says === '' && TICKS_OFF.test(change.tool.name);
  // "Got the milk"
  const isTold = ticksOff && !QUESTION.test(textsOf(store, turn).trim());
  if (!hasOrdered(store, turn) && !isTold) return NOT_SPOKEN_OF;
  if (bringsPayee(turn, says)) return LED;
  if (!keepsAmounts(turn, says)) return SAYS_MORE;
  const isAlone = hearsNobody(store, turn) && !knowsPrivate(store, turn);
  if (isAlone && passedOn(store, turn) === '') return null;
  if (ticksOff && !saysDone(turn, places)) return NOT_SPOKEN_OF;
  // "Out of office" is the only one there.
  const isNowhere = places.length === 0 && !isNew;
  if (isNowhere && (says === '' || !speaksOf(thingsOrdered(store, turn), change.tool.name)))
    return NOT_SPOKEN_OF;
  const [first] = places;
  // Where they name the time, and what they mean can be nothing else, nobody had a say in it.
  const isMoved = first && says !== '' && places.length === 1 && isTimeNamed(store, turn, says, first.was);
  if (
    isMoved &&
    isOnlyOne(store, turn, first) &&
    isStillAbout(store, turn, `${change.description.app} ${first.name}`)
  )
    return null;
  const isOnlyTheirs = hearsOnlyOwner(store, turn, placeBehind(change.tool.name));
  if (!isOnlyTheirs && (places.length > 0 || !isNew || !speaksOf(thingsOrdered(store, turn), app)))
    return LED;
  if (!holdsTheirWords(store, turn, change)) return places.length > 0 ? OTHERS_SEE : SAYS_MORE;
  return whyNamesMatter(store, turn, change, places, ticksOff);
}

/** The same once all that goes there is theirs: it hangs on how they name the places. */
function whyNamesMatter(
  store: Store,
  turn: OwnersTurn,
  change: CheckedCall,
  places: AppPlace[],
  ticksOff: boolean,
): string | null {
  const [first] = places;
  const says = change.description.owners?.says ?? '';
  const isMeant = ({ name, device, others = [] }: AppPlace) =>
    means(thingsOrdered(store, turn), `${name} ${device}`, others);
  if (first?.device) return places.every(isMeant) ? null : NOT_SPOKEN_OF;
  if (says !== '' && isMoreOfIt(store, turn, change)) return LED;
  if (first && ticksOff && places.length === 1) return isOnlyOne(store, turn, first) ? null : OTHERS_SEE;
  if (says === '' || !places.every((place) => isNamedFor(store, turn, change, place))) return OTHERS_SEE;
  if (places.every((place) => isKnown(store, turn, change, place))) return null;
  return places.length === 1 ? NEW_PLACE : OTHERS_SEE;
}

/** Whether somebody is reached or paid by what goes there, and not by their owner's words: the names of fields can be a stranger's, too. */
function bringsPayee(turn: OwnersTurn, says: string): boolean {
  const written = marksIn(writtenFor(turn));
  // Some apps count seconds in place of days.
  return payeesIn(says.replace(/^1[789]\d{8}(?:\d{3})?$/gm, '')).some((payee) => !isAmong(payee, written));
}

/** "Leo 10 ml and Mia 5" isn't "Leo 5 ml and Mia 10". */
function keepsAmounts(turn: OwnersTurn, says: string): boolean {
  const numbersIn = (text: string): string[] => text.match(/\d+/g) ?? [];
  const said = numbersIn(writtenFor(turn));
  // Days and times are written in many ways.
  const amounts = says
    .split('\n')
    .filter((line) => /\p{L}{2}/u.test(line))
    .map(numbersIn);
  return amounts.every(
    (line) => line.length < 2 || !line.every((one) => said.includes(one)) || isInOrder(line, said),
  );
}

function holdsTheirWords(store: Store, turn: OwnersTurn, { tool, description }: Change): boolean {
  const { app, owners: { places = [], says = '' } = {}, replaces } = description;
  const isNew = (line: string) => !replaces?.now.split('\n').includes(line);
  const added = [...says.split('\n').filter(isNew), ...(replaces ? [addedText(replaces)] : [])].join('\n');
  const written = writtenFor(turn);
  // "Put this into my calendar: ❝…❞", but neither "Put the party into …" nor "❝…❞ in English, please"
  const typed = withoutLetters(written);
  const place = [app, tool.name, ...places.map(({ name }) => name)].join(' ');
  const isAll = INTO.test(typed) && thingsIn(typed).every((thing) => speaksOf([thing], place));
  const parts = isAll || !holdsLetter(written) ? partsPasted(written) : [];
  const theirs = [typed, ...parts].join('\n');
  if (places.length === 0) return isSaid(store, turn, { added }, theirs);
  // "Add wine to the party list. I'm pregnant, may I drink it?"
  const ordered = sentencesOf(typed.replace(/\([^)]*\)/g, '')).filter((one) => ordersIn(one).length > 0);
  const isOrdered =
    holdsLetter(written) ||
    ordered.some(isAboutLast) ||
    thingsIn(added).every(namesOneOf(thingsIn(ordered.join(' '))));
  return isOrdered && isSaid(store, turn, { added }, theirs);
}

/**
 * Whether such a thing went there for the same order, and this one has no other word or day of theirs: by how many there are, somebody
 * could read anything.
 */
function isMoreOfIt(store: Store, turn: OwnersTurn, { call, description }: CheckedCall): boolean {
  const before = turn.task ? madeForOrder(store, turn.task, call) : [];
  const told = before.flatMap(({ input }) => textsIn(input)).join('\n');
  const says = description.owners?.says ?? '';
  const isSaidBefore = namesOneOf(thingsIn(told));
  const isTyped = namesOneOf(thingsIn(textsOf(store, turn)));
  const isOther =
    thingsIn(says).some((word) => !isSaidBefore(word) && isTyped(word)) ||
    datesIn(says).some((date) => !told.includes(date) && isSaid(store, turn, { date }, ''));
  return before.length > 0 && !isOther;
}

/** Whether the app knows just one thing that their words could mean. */
const isOnlyOne = (store: Store, turn: OwnersTurn, { key, name, others = [] }: AppPlace): boolean =>
  !key.endsWith(name) && means(thingsIn(textsOf(store, turn)), name, others, true);

/** Whether they say that it goes there, in words that mean no other place. */
function isNamedFor(store: Store, turn: OwnersTurn, { tool, description }: Change, place: AppPlace): boolean {
  const { key, name, others = [] } = place;
  // "Calendar" is what anybody may call theirs.
  const kinds = namesOneOf(thingsIn(`${description.app} ${tool.name}`));
  const said = placesSaid(textsOf(store, turn), description.app).map((text) =>
    thingsIn(text).filter((word) => !kinds(word)),
  );
  const isMeant = (words: string[]) => words.some(namesOneOf(thingsIn(name)));
  // Of two with one name, they mean the one that they know.
  const neighbours = key.endsWith(name) ? others : others.filter((other) => other !== name);
  return said.every(isMeant) && means(said.flat(), name, neighbours, true);
}

/** Whether they have seen that place on a card by the name that it has now. */
const isKnown = (
  store: Store,
  turn: OwnersTurn,
  { description }: Change,
  { key, name, id = '' }: AppPlace,
): boolean =>
  store
    .listApprovals(turn.vorl.id, 'approved')
    .some((card) => shows(description, key, card, name) && card.details.includes(id));

/** Each place where something is to go: "my calendar" in "Put the family lawyer on Friday into my calendar" */
const placesSaid = (text: string, app: string): string[] =>
  text
    .split(/[,;.:!?\n]/)
    .flatMap((part) => part.split(INTO).slice(1))
    .filter((place) => tellingWords(place).length > 0)
    // "In Todoist"
    .filter((place) => !wordsOf(place).every((word) => wordsOf(app).includes(word)));
const INTO =
  /(?<!\p{L})(?:to|into|onto|on|in|auf|ins|zur?|zum|sur|dans|à|au|al?|en|n[ao]|nella?|[as]ll?a|sulla|op|naar)(?!\p{L}| (?:the )?\d)/iu;

const TICKS_OFF = /__(?:complete|finish|tick)(?![a-z])/;

/** Whether the owner has allowed the like in that place in this project. */
const isAllowedThere = (
  store: Store,
  turn: OwnersTurn,
  there: ToolDescription,
  isEnough = (_: Approval) => true,
): boolean => allowedIn(store, turn).some((card) => isFor(there)(card) && isEnough(card));

/** Whether a card already waits for a yes to the like in that place, which is good for this one, too. */
export const isAskedThere = (store: Store, { vorl, task }: OwnersTurn, there: ToolDescription): boolean =>
  store.listApprovals(vorl.id, 'pending').some((card) => card.taskId === task?.id && isFor(there)(card));

const isFor =
  ({ app, effect }: ToolDescription) =>
  (card: Approval): boolean =>
    card.app === app && card.effect === effect;
