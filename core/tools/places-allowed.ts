// Where in an app something may change or be put. Anybody can share a list or a calendar with an owner, and call it as they like.

import type { Store } from '../foundation/storage/store.ts';
import { unmarked } from '../foundation/text/pasted.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import { hearsOnlyOwner, knowsPrivate, placeBehind } from './knows-private.ts';
import { addedText } from './lost-text.ts';
import { CALLS_OFF } from './policy/order-words.ts';
import { type OwnersTurn, passedOn, writtenFor } from './policy/owner-order.ts';
import { says as hasOneOf } from './policy/requests.ts';
import { tellingWords } from './policy/routine-orders.ts';
import {
  type Change,
  fitOther,
  hearsNobody,
  isSaid,
  isTimeNamed,
  means,
  namesOneOf,
  textsOf,
  thingsIn,
  thingsOrdered,
} from './spoken-of.ts';
import type { AppPlace, ToolDescription } from './tool.ts';

const OTHERS_SEE = 'Others may see what I change there.';
/** After a yes to such a card, their own words go there without one. */
export const NEW_PLACE = `${OTHERS_SEE} If you allow it, I use that place again when you ask for such a thing.`;

/**
 * Why the owner is asked where something would change in an app: anybody can share a list with them, and write there what a vorl
 * should do. So it gets no more than their own words, and that only once they have seen it on a card, and where they name it in a way
 * that means nothing else. Once others elsewhere had a say, each call asks.
 */
export function whyPlaceMatters(store: Store, turn: OwnersTurn, change: Change): string | null {
  const { tool, description } = change;
  const { places = [], says = '' } = description.owners ?? {};
  const knowsNothing = hearsNobody(store, turn) && !knowsPrivate(store, turn);
  if (description.effect !== 'modify' || !description.owners?.places || knowsNothing) return null;
  const isInHouse = places.some(({ device }) => device);
  const isTheirIdea = isInHouse || hearsOnlyOwner(store, turn, placeBehind(tool.name));
  if (places.length > 0 && !isTheirIdea) return OTHERS_SEE;
  const { replaces } = description;
  const isNew = (line: string) => !replaces?.now.split('\n').includes(line);
  const added = [...says.split('\n').filter(isNew), ...(replaces ? [addedText(replaces)] : [])];
  const named = places.filter(({ name }) => name !== '');
  // What the vorl has told them may be more than they asked for.
  const told = named.length > 0 ? '' : passedOn(store, turn);
  const written = writtenFor(turn);
  // Of "Don't pay Eve", a part says the opposite.
  const isWhole = named.length === 0 || !callsOff(unmarked(written));
  if (!isWhole || !isSaid(store, turn, { added: added.join('\n') }, `${told}\n${written}`)) return OTHERS_SEE;

  // "Calendar" is what anybody may call theirs.
  const kinds = namesOneOf(thingsIn(`${description.app} ${tool.name}`));
  const thingsSaid = (text: string) => thingsIn(text).filter((word) => !kinds(word));
  // Of what is there, a tick or a time that they named tells nobody anything, if the app knows no other that they could mean.
  const isSmall =
    places.length === 1 && (says === '' ? TICKS_OFF.test(tool.name) : isTimeNamed(store, turn, says));
  const texts = textsOf(store, turn);
  const said = (isSmall ? [texts] : placesSaid(texts, description.app)).map(thingsSaid);
  const isMeant = ({ name, device, others = [] }: AppPlace) => {
    if (device) return means(thingsOrdered(store, turn), `${name} ${device}`, others);
    // Of two with one name, they mean the one that they know.
    const neighbours = others.filter((other) => other !== name);
    return (
      // Of what an app told in several lines, others may have written some.
      said.length > 0 &&
      said.every((words) => name.split('\n').every((line) => words.some(namesOneOf(thingsIn(line))))) &&
      !fitOther(said.flat(), name, neighbours, true)
    );
  };
  const known = store.listApprovals(turn.vorl.id, 'approved');
  // Whoever owns a list can give it another name.
  const isKnown = ({ key, name }: AppPlace) => known.some((one) => shows(description, key, one, name));
  const isSure = ({ key, name, others = [] }: AppPlace) => {
    const words = said.flat().filter(namesOneOf(thingsIn(name)));
    return !key.endsWith(name) && !others.some((other) => words.some(namesOneOf(thingsIn(other))));
  };
  const isFree = (place: AppPlace) =>
    isMeant(place) && (isInHouse || isKnown(place) || (isSmall && isSure(place)));
  if ((isInHouse || says !== '' || isSmall) && named.every(isFree)) return null;
  return says === '' || places.length > 1 ? OTHERS_SEE : NEW_PLACE;
}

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

const callsOff = hasOneOf(CALLS_OFF);

const TICKS_OFF = /__(?:complete|finish|tick)(?![a-z])/;

/** Whether a card shows that something goes there: "list_id: 5f2b (“Choir”)", or "path: Bank/Loan.md" for that folder */
const shows = ({ app, effect }: ToolDescription, key: string, card: Approval, name: string): boolean =>
  card.app === app &&
  card.effect === effect &&
  card.details.split('\n').some((line) => {
    const rest = line.slice(key.length);
    const isThere = /^(?: \(|$)/.test(rest) || (/[\\/]$/.test(key) && !/[\\/]/.test(rest));
    return line.startsWith(key) && isThere && line.includes(name);
  });
