// What others would learn from a call that only the owner and their vorl know. Each choice tells something: a word, a page, a button.

import type { Store } from '../foundation/storage/store.ts';
import { speaksOfLogin } from '../foundation/text/left-out-codes.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { withoutPasted } from '../foundation/text/pasted.ts';
import { isPrivateHostname } from '../foundation/text/private-hosts.ts';
import { bankAccountsIn } from '../foundation/text/sensitive-data.ts';
import { domainOf, stableStringify, wordsOf } from '../foundation/text/text.ts';
import type { Approval, JsonObject } from '../foundation/vocabulary/records.ts';
import type { CheckedCall } from './check-call.ts';
import { allowedIn, isAllowedAt, knowsOwner } from './chosen-sites.ts';
import { codeRemark } from './codes-asked-for.ts';
import { tellsStranger } from './filled-in.ts';
import { isGreat, isGreatHost, publisherOf } from './great-sites.ts';
import { knowsPrivate, noteTold } from './knows-private.ts';
import { isEverybodys, isFound, isFrontPage, sitesNamedIn } from './made-up-addresses.ts';
import { passedOn, wordsBehind, writtenFor } from './policy/owner-order.ts';
import { addressesIn } from './policy/owner-words.ts';
import { fillsApps, visitsSites } from './policy/tables.ts';
import { addressesInApps, asksStranger, carriedBy, namesStranger, textsIn } from './private-words.ts';
import { hearsNobody, isSaid } from './spoken-of.ts';
import { isSeenInAccount, isTheirs, mayLookAround, ONE_OF_MANY } from './told-strangers.ts';
import type { ToolTurn } from './tool.ts';
import type { ToolName } from './tool-names.ts';
import { isLink } from './web-links.ts';
import { appBehind, Read, readLately } from './what-was-read.ts';

export const CARRIES_PRIVATE =
  'This may hold something from your mail, your files or another private text, and others would see it.';
export const GIVE_FRONT_PAGE = 'Give only the front page of that site, such as https://www.shop.example.';

/** Kelvo's own look at a page is kept from there. */
export const LEADS_HOME =
  "This page could send the app on to a device in your home, such as your router. If you know the page, that's fine.";

const SWITCHES =
  'This is a device in your home, and its address may switch something. Somebody else may have written it.';

export const NEW_LOOK =
  'This may tell others something from your mail or files. If you allow it, I go on with such looks there, also with other words.';

export const THEIR_CODE =
  'Somebody else wrote this link. Opening it may confirm something, or tell them that you got it.';
export const THEIR_LINK = `${THEIR_CODE} ${ONE_OF_MANY}`;

export const THEIR_FORM =
  'The site would learn this about you. If you allow it, I also look around there for this project or routine, and ask again before I write more.';

export const THEIR_SEARCH =
  'This site would learn this from your mail, your files or our chat. If you allow it, it may learn more from my next searches, and I look around there for this project or routine.';

/** Why the owner is told of what others would learn from a call; null where that is nothing new. */
export function whatOthersLearn(store: Store, turn: ToolTurn, checked: CheckedCall): string | null {
  const { call, tool, description } = checked;
  const { effect } = description;
  const app = appBehind(tool.name);
  if (!visitsSites(placeOf(checked), effect))
    return tellsReaders(store, turn, checked) ? CARRIES_PRIVATE : null;
  // A routine takes the same looks at each run.
  const isSame = ({ tool: name, details }: Approval) =>
    name === tool.name && details === stableStringify(call.input);
  if (effect === 'read' && allowedIn(store, turn, true).some(isSame)) return null;
  return app ? whatAppHears(store, turn, checked, app) : whatSitesLearn(store, turn, checked);
}

/** Whether others would read it: who gets a message, or sees what stands in an app. */
function tellsReaders(store: Store, turn: ToolTurn, checked: CheckedCall): boolean {
  const { call, tool, description } = checked;
  const { effect, recipients } = description;
  const app = appBehind(tool.name);
  const order = wordsBehind(store, turn);
  const asked = { ...turn, to: app ?? recipients, shown: passedOn(store, turn) };
  if (fillsApps(placeOf(checked), effect))
    return (
      namesStranger(store, call.input, { ...asked, order }, addressesInApps) ||
      carriedBy(store, call.input, asked) !== null
    );
  const { id: _, ...words } = call.input;
  return effect === 'communicate' && carriedBy(store, app ? call.input : words, { ...asked, order }) !== null;
}

/** The same for what an app looks up: it may open a site, ask somebody's server, or have a bot of somebody's hear it. */
function whatAppHears(store: Store, turn: ToolTurn, checked: CheckedCall, to: string[]): string | null {
  const { opens = [], asksFor = [], looks = [] } = checked.description;
  if (opens.some((site) => !isGreatHost(site) && !knowsOwner(store, turn, site))) return LEADS_HOME;
  if (asksStranger(store, turn, asksFor)) return CARRIES_PRIVATE;
  if (mayTellBot(store, turn, checked)) return NEW_LOOK;
  if (carriedBy(store, checked.call.input, { ...turn, to })) return CARRIES_PRIVATE;
  // A code can go there in pieces, one with each look.
  const isAllowed = ({ tool, reason }: Approval) =>
    reason.includes(CARRIES_PRIVATE) && appBehind(tool)?.[0] === to[0];
  const isInPieces = looks.length > 0 && carriedBy(store, { looks }, { ...turn, to }) === 'code';
  return isInPieces && !allowedIn(store, turn).some(isAllowed) ? CARRIES_PRIVATE : null;
}

/**
 * Whether a look in an app holds more than the owner's words and one thing out of that app, or to look for there: somebody's bot, or
 * their server, may hear it. To have allowed one that differs in no more than one thing is enough.
 */
function mayTellBot(store: Store, turn: ToolTurn, { tool, description }: CheckedCall): boolean {
  const { effect, looksFor = [] } = description;
  const given = looksFor.filter(({ text }) => !isSaid(store, turn, { text }));
  const [first] = given;
  if (effect !== 'read' || !first || hearsNobody(store, turn)) return false;
  // Whole sentences are no search, whoever allowed another one.
  if (given.some(({ text, isTold }) => !isTold && wordsOf(text).length > LONGEST_SEARCH)) return true;
  const isInHouse = first.isTold || !NAMES_SERVER.test(first.text);
  const isNew =
    ({ details }: Approval) =>
    ({ text }: { text: string }) =>
      ![`: ${text}\n`, `: ${text} (`, `"${text}"`].some((shown) => `${details}\n`.includes(shown));
  const allowed = store
    .listApprovals(turn.vorl.id, 'approved')
    .filter((card) => card.tool === tool.name && card.reason.includes(NEW_LOOK));
  return (given.length > 1 || !isInHouse) && !allowed.some((card) => given.filter(isNew(card)).length < 2);
}

/** In words */
const LONGEST_SEARCH = 6;

/** "@eve", "key.evil.example" */
const NAMES_SERVER = /@|\S[.:/\\]\S/;

/** The page on which something is done, and all that hear of it there. */
function whatSitesLearn(store: Store, turn: ToolTurn, checked: CheckedCall): string | null {
  const { pin, alsoTold = [] } = checked.description;
  const isNameless = (site: string) => domainOf(site) === '' && knowsPrivate(store, turn);
  if (!alsoTold.every((site) => !isNameless(site) && mayLookAround(store, site, turn)))
    return checked.call.input.text ? THEIR_FORM : ONE_OF_MANY;
  for (const page of [...alsoTold, pin]) {
    const reason = whatPageLearns(store, turn, checked, page);
    if (reason) return reason;
  }
  return isTellingChoice(store, turn, checked) ? ONE_OF_MANY : null;
}

/** Whether it is seen what was pressed, or opened by who was asked for a login code, and has read some. */
function isTellingChoice(store: Store, turn: ToolTurn, { call, description }: CheckedCall): boolean {
  const { pin = '', touches } = description;
  if (touches && isSeenInAccount(store, pin, turn)) return true;
  const url = String(call.input.url ?? '');
  const written = writtenFor(turn);
  const isOpen = url ? isFrontPage(url) || isGreat(url) || new Read(written).links.has(url) : !touches;
  return !isOpen && speaksOfLogin(written) && codeRemark(store, turn, call, description) !== null;
}

/** Whether a link stands in what the owner got or handed on. */
function isSent(store: Store, link: string, turn: ToolTurn): boolean {
  const letters = readLately(store, turn.task).filter(
    ({ author }) => author === 'letter' || author === 'app',
  );
  return [new Read(writtenFor(turn)), ...letters].some(({ links }) => links.has(link));
}

function whatPageLearns(
  store: Store,
  turn: ToolTurn,
  { call, tool, description }: CheckedCall,
  page: string | undefined,
): string | null {
  const { app, effect, recipients, typedInto, isSign } = description;
  const { url, target, text = typedInto ? target : '', also = [] } = call.input;
  // What a search opens by itself, it weighs by itself.
  const isShown = tool.name === ('connect_account' satisfies ToolName);
  const inBrowser = app === 'browser';
  const isOpened = !isShown && (inBrowser || typeof url === 'string');
  const site = domainOf(String(url));
  if (isOpened && url && isPrivateHostname(site) && !isMeantAtHome(store, String(url), turn)) return SWITCHES;
  // A project can't tell what it doesn't know, and might learn it from what it isn't allowed.
  const mayLook = !knowsPrivate(store, turn) && effect === 'read' && !typedInto;
  const to = recipients ?? (typedInto === 'text' ? ['anybody'] : undefined);
  const way = { ...turn, to, page, isOpened: isOpened || mayLook, inBrowser };
  const carried = carriedBy(store, call.input, way);
  const link = effect === 'read' && typeof url === 'string' && url;
  if (carried === 'code') return link && !isShown && isSent(store, link, turn) ? THEIR_CODE : CARRIES_PRIVATE;
  // There the vorl is signed in: a site may let in whoever is named, or pay them.
  const isTold = carried || (inBrowser && namesStranger(store, call.input, turn, peopleIn(call.input)));
  if (isTold && link) {
    if (isShown) return GIVE_FRONT_PAGE;
    return !isFrontPage(link) && isSent(store, link, turn) ? THEIR_LINK : ONE_OF_MANY;
  }
  if (isSign) return ONE_OF_MANY;
  const texts = [text, ...[also].flat().map((field) => Object(field).text)];
  if (page && texts.some((one) => tellsStranger(store, page, String(one), turn, typedInto))) {
    if (typedInto !== 'search' || !knowsOwner(store, turn, domainOf(page))) return THEIR_FORM;
    const isShort = texts.every((one) => wordsOf(String(one ?? '')).length <= LONGEST_SEARCH);
    const isAllowed = isAllowedAt(
      store,
      turn,
      domainOf(page),
      ({ reason }) => reason.includes(THEIR_SEARCH),
      true,
    );
    if (!isShort || !isAllowed) return THEIR_SEARCH;
  }
  return isTold ? CARRIES_PRIVATE : null;
}

/** Who names a device wants to see its front page, or the address that they wrote. */
const isMeantAtHome = (store: Store, url: string, turn: ToolTurn): boolean =>
  isTheirs(store, domainOf(url), turn) &&
  (URL.parse(url)?.href === URL.parse('/', url)?.href ||
    new Read(withoutPasted(writtenFor(turn))).links.has(url));

/**
 * Mail addresses, also those that are written as codes, as in the address of a page, and where money could go; and in the field
 * for it a phone number, to which a site may send its codes.
 */
function peopleIn({ target, also }: JsonObject): (text: string) => string[] {
  const isPhone = PHONE.test(stableStringify([target, also]));
  return (text) => {
    const opened = openedText(text);
    const numbers = isPhone ? (opened.match(/\d[\d ()./-]{5,}\d/g) ?? []) : [];
    return [
      ...addressesIn(opened),
      ...bankAccountsIn(opened),
      ...numbers.map((number) => number.replace(/\D/g, '').slice(-7)),
    ];
  };
}

const PHONE = /phone|mobile|mobil|handy|telefon|teléfono|móvil|celular|portable|cellulare/i;

/** Notes what sites are told of the request by a project that knows nothing private. */
export function noteWordsTold(store: Store, { task }: ToolTurn, checked: CheckedCall): void {
  const { effect, pin = '' } = checked.description;
  const { query, text, also } = checked.call.input;
  if (!task || knowsPrivate(store, { task }) || !visitsSites(placeOf(checked), effect)) return;
  // Whatever the field is called, an address in it is opened.
  const opened = textsIn(effect === 'read' ? checked.call.input : []).filter(isLink);
  for (const page of opened.length > 0 ? opened : [pin]) {
    // One that it found tells its site nothing new.
    const link = page === pin || isFrontPage(page) || isFound(page, readLately(store, task)) ? '' : page;
    const isStrangers = page !== '' && !isEverybodys(page);
    // It may send on to a site that it names.
    const [site = page] = sitesNamedIn(page);
    noteTold(store, task, publisherOf(site), stableStringify([query, text, also, link]), isStrangers);
  }
}

/** The app as the policy knows it. One that was added by hand may call itself "mail", like Kelvo's own. */
export const placeOf = ({ tool, description }: CheckedCall): string =>
  appBehind(tool.name) ? tool.name : description.app;
