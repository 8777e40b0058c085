// Where in an app something may change or be put. Anybody can share a list or a calendar with an owner, and call it as they like.

import type { Store } from '../foundation/storage/store.ts';
import { DATES } from '../foundation/text/codes.ts';
import { wordsOf } from '../foundation/text/text.ts';
import type { Approval, ModelToolCall } from '../foundation/vocabulary/records.ts';
import { toolCallsIn, toolResultsIn } from '../foundation/vocabulary/transcript.ts';
import { hearsOnlyOwner, knowsPrivate, placeBehind } from './knows-private.ts';
import { addedText } from './lost-text.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { tellingWords } from './policy/routine-orders.ts';
import { textsIn } from './private-words.ts';
import {
  type Change,
  fitOther,
  hearsNobody,
  isAllowedThere,
  isTimeNamed,
  isWanted,
  mayGoOn,
  means,
  namesOneOf,
  textsOf,
  thingsIn,
  thingsOrdered,
} from './spoken-of.ts';
import type { AppPlace, ToolDescription } from './tool.ts';
import { readsIn } from './what-was-read.ts';

const NEW_PLACE =
  'Others may see what I change there. If you allow it, I use that place again when you ask for such a thing.';
const MORE_THERE =
  'Others may see what I put there. If you allow it, I put more there for this project, out of the same text.';

/** After a yes to such a card, a project may do more of the same. */
export const PLACE_REASONS = [NEW_PLACE, MORE_THERE];

/**
 * Why the owner is asked where something would change in an app: anybody can share a list with them, and write there what a vorl
 * should do. So it gets no more than their own words, and that only once they have seen it on a card, and where they name it in a way
 * that means nothing else. Once others elsewhere had a say, only a card of this project counts.
 */
export function whyPlaceMatters(store: Store, turn: OwnersTurn, change: Change): string | null {
  const { tool, description } = change;
  const { places = [], says = '' } = description.owners ?? {};
  const knowsNothing = hearsNobody(store, turn) && !knowsPrivate(store, turn);
  if (description.effect !== 'modify' || !description.owners?.places || knowsNothing) return null;
  // A yes to their own words there is good for no others.
  const isMore = ({ source, reason }: Approval) => source === 'read' && reason !== NEW_PLACE;
  const isShown = (place: AppPlace) =>
    isAllowedThere(
      store,
      turn,
      description,
      (card) => isMore(card) && shows(description, place.key, card) && isFromSame(store, card, says),
    );
  const wasShown = places.every(isShown);
  const isInHouse = places.some(({ device }) => device);
  if (!isInHouse && !hearsOnlyOwner(store, turn, placeBehind(tool.name))) return wasShown ? null : MORE_THERE;
  const goesOn = mayGoOn(store, turn, change);
  const { replaces } = description;
  const isNew = (line: string) => !replaces?.now.split('\n').includes(line);
  const added = [...says.split('\n').filter(isNew), ...(replaces ? [addedText(replaces)] : [])];
  if (!isWanted(store, turn, added.join('\n'))) return wasShown && goesOn ? null : MORE_THERE;

  // One yes is enough to tick everything off. But who may put one file into a folder may put no other there.
  const isTick = says === '' && places.length === 1 && TICKS_OFF.test(tool.name);
  if (goesOn && (wasShown || isTick)) return null;
  // "Calendar" is what anybody may call theirs.
  const kinds = namesOneOf(thingsIn(`${description.app} ${tool.name}`));
  const said = thingsIn(textsOf(store, turn)).filter((word) => !kinds(word));
  const isMeant = ({ name, device, others = [] }: AppPlace) => {
    if (device) return means(thingsOrdered(store, turn), `${name} ${device}`, others);
    // Of two with one name, they mean the one that they know.
    const neighbours = others.filter((other) => other !== name);
    return (
      // Of what an app told in several lines, others may have written some.
      name.split('\n').every((line) => said.some(namesOneOf(thingsIn(line)))) &&
      !fitOther(said, name, neighbours, true)
    );
  };
  const known = store.listApprovals(turn.vorl.id, 'approved');
  // Whoever owns a list can give it another name.
  const isKnown = (place: AppPlace) =>
    known.some((card) => shows(description, place.key, card) && card.details.includes(place.name));
  // Of what is there, a tick or a time that they named tells nobody anything, if the app knows no other that they could mean.
  const isSmall = isTick || (says !== '' && places.length === 1 && isTimeNamed(store, turn, says));
  const isSure = ({ key, name, others = [] }: AppPlace) => {
    const words = said.filter(namesOneOf(thingsIn(name)));
    return !key.endsWith(name) && !others.some((other) => words.some(namesOneOf(thingsIn(other))));
  };
  const isFree = (place: AppPlace) =>
    isMeant(place) && (isInHouse || isKnown(place) || (isSmall && isSure(place)));
  const named = places.filter(({ name }) => name !== '');
  if ((isInHouse || says !== '' || isSmall) && named.every(isFree)) return null;
  return places.length > 1 ? MORE_THERE : NEW_PLACE;
}

/** Whether nothing in a text is told only by another letter, page or list than the one from which the card had what it showed. */
export function isFromSame(store: Store, { taskId, callId }: Approval, says: string): boolean {
  const entries = store.getTaskTranscript(taskId);
  const isAsked = ({ id }: ModelToolCall) => id === callId;
  const at = entries.findIndex((entry) => entry.role === 'assistant' && entry.toolCalls.some(isAsked));
  const shown = tellingWordsIn(Object.values(toolCallsIn(entries).find(isAsked)?.input ?? {}));
  const reads = toolResultsIn(entries.slice(0, Math.max(at, 0)))
    .flatMap((result) => readsIn(result, []))
    .map(({ text }) => new Set(wordsOf(text)));
  const shared = reads.map((read) => shown.filter((word) => read.has(word)).length);
  const most = Math.max(1, ...shared);
  const isIn = (word: string, isSame: boolean) =>
    reads.some((read, at) => read.has(word) && (shared[at] === most) === isSame);
  return tellingWordsIn([says]).every((word) => isIn(word, true) || !isIn(word, false));
}
const tellingWordsIn = (values: unknown[]): string[] =>
  tellingWords(textsIn(values).join('\n').replace(DATES, ' '));

const TICKS_OFF = /__(?:complete|finish|tick)(?![a-z])/;

/** Whether a card shows that something goes there: "list_id: 5f2b (“Choir”)", or "path: Bank/Loan.md" for that folder */
export const shows = ({ app, effect }: ToolDescription, key: string, card: Approval): boolean =>
  card.app === app &&
  card.effect === effect &&
  card.details.split('\n').some((line) => {
    const rest = line.slice(key.length);
    const isThere = /^(?: \(|$)/.test(rest) || (/[\\/]$/.test(key) && !/[\\/]/.test(rest));
    return line.startsWith(key) && isThere;
  });
