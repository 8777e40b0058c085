// What a step on a page does, before it is taken: to others, and to the accounts where the vorl is signed in.

import type { Frame, Page } from 'playwright-core';
import type { Store } from '../../foundation/storage/store.ts';
import { PRICE } from '../../foundation/text/prices.ts';
import { bankAccountsIn, findCarried } from '../../foundation/text/sensitive-data.ts';
import { siteOf, siteOfHost } from '../../foundation/text/sites.ts';
import { domainOf } from '../../foundation/text/text.ts';
import { type Effect, strictestEffect } from '../../foundation/vocabulary/effects.ts';
import { CONFIRMS } from '../../tools/made-up-addresses.ts';
import { addressesIn } from '../../tools/policy/owner-words.ts';
import type { TypedInto } from '../../tools/tool.ts';
import { sitesSignedInTo } from '../../tools/what-was-read.ts';
import { type Entry, entryFor } from './acting.ts';
import { effectOfClick, effectOfYes, fillsBasket, isSum, leavesLetter, settles } from './click-effects.ts';
import { withText } from './filled-in-before.ts';
import type { PageElement } from './looks.ts';
import {
  addressesOfForm,
  clickable,
  fieldNamed,
  filledIn,
  type Place,
  placesAround,
  SIGNS_OUT,
  sitesUnder,
} from './page-reading.ts';
import { LONGEST_SUM, MESSAGE, type Shown, shownAround } from './shown-around.ts';
import { isWebPage } from './sign-in/sign-in-address.ts';
import { formAround, opens, searches, showsPanel, standsWith, wordsAround } from './surroundings.ts';
import { hasLogins } from './tab.ts';
import { actsAtOnce, bringsPass, onlyShows, seeks } from './usual-presses.ts';

/** A longer one is a whole page, and what it tells of accounts may be a mail. */
const LONGEST_FORM = 3000;
const MOST_SHOWN = 50;

/** These open what they stand for. */
const ROWS = new Set(['row', 'treeitem']);
const CHOICES = new Set(['option', 'radio', 'checkbox', 'menuitemradio', 'gridcell']);

export interface Step extends Partial<Shown> {
  /** What is pressed or filled in, or the first of that. */
  element: PageElement;
  /** What is pressed, in full. */
  name: string;
  leadsOn?: boolean;
  /** It is a link with a code, as `bringsPass` tells. */
  hasPass?: boolean;
  /** It is chosen from several, which a page may show by a colour alone. */
  isChoice?: boolean;
  effect: Effect;
  /** It may change something in an account. */
  asksEachTime?: boolean;
  details: string | null;
  /** Where it may change something before a button there is pressed. */
  places: Place[];
  /** As `sitesUnder` tells them. */
  sites: string;
  /** The addresses of other sites that hear of it: a frame's, or where its form or link goes. */
  alsoTold?: string[];
  typedInto?: TypedInto;
  /** It fills in more than a search, or sends that. */
  tellsOthers?: boolean;
  /** What is filled in one after the other, and the button that is pressed right after it. */
  fields?: Step[];
  next?: Step | undefined;
}

interface Typing extends Step {
  /** How a form will be sent then. */
  fillIn(form: string): string;
}

/** What the owner lets their vorl do by itself. */
export interface Leave {
  /** Whether the vorl is signed in there, or the site can know in another way for whom it presses or settles something. */
  isKnown(page: string, places: Place[], typed: string, settles?: boolean): boolean;
  /** Whether the vorl is signed in there. */
  hasAccount(places: Place[]): boolean;
  /** Whether the project has told that site there who the owner is, or does so with this. */
  namesOwner(page: string, typed: string): boolean;
  /** What the project has typed there, but for searches. */
  filledIn(page: string): string[];
  /** Whether the project has said there how much is to be paid. */
  gaveSum(page: string): boolean;
  /** Whether they ordered anything there, and didn't only ask. */
  isOrder: boolean;
  /** Whether they spoke of that site. */
  wants(site: string): boolean;
}

/**
 * What a click on that name presses, what it does to others with a Yes to what the page then asks, and what stands in the
 * fields that it would send. `typed` is what will stand there, too.
 */
export async function weighClick(
  page: Page,
  written: string,
  leave: Leave,
  agreeTo = '',
  typed = '',
): Promise<Step> {
  const control = await clickable(page, written);
  const { element, kind, names, href, role } = control;
  const isRow = ROWS.has(role);
  // To choose "Pay by card" pays nothing yet, and a row in a list of mails has all of a mail for its name.
  const isChoice = (kind === 'choice' && role !== 'switch') || CHOICES.has(role) || isRow;
  const isButton = !isChoice && (kind === 'button' || role === 'switch');
  const weigh = (name: string) => (isChoice ? 'modify' : effectOfClick(name, isButton));
  const nameFor = (effect: Effect) =>
    (names.find((each) => weigh(each) === effect) ?? control.name) + control.apart;
  // On some sites a mere link accepts an offer.
  const hasPass = hasLogins(page) && bringsPass(href, page.url());
  const isDeed =
    hasPass ||
    (hasLogins(page) && CONFIRMS.test(href.replace(/^\w+:\/\/[^/]*/, ''))) ||
    names.some((name) => SIGNS_OUT.test(name) || actsAtOnce(name));
  const mayLeadOn = ((kind === 'link' && role !== 'button') || role === 'tab') && !isDeed;
  // "Private | Public" may look like two tabs.
  const leadsOn = mayLeadOn && (role !== 'tab' || (await element.evaluate(showsPanel)));
  const places = leadsOn ? [] : await placesAround(page, element);
  const around = await element.evaluate(wordsAround, LONGEST_SUM);
  const isMenu = await element.evaluate(opens);
  const onlyOpens = names.every(onlyShows) || isMenu;
  const isShowing = isRow || (onlyOpens && !names.some((name) => PRICE.test(name)));
  // "Add" beside a field that looks for people lets one in.
  const isFinding = isButton && names.every(seeks) && (await element.evaluate(searches));
  const isForBasket = names.every(fillsBasket);
  // Whatever it is called, it may pay what stands beside it.
  const isAtPrice =
    !isChoice && !isForBasket && PRICE.test([...names, around.words, ...around.fields].join('\n'));
  // "Track parcel" may order with the name and the address that it sends.
  const mayOrder = isAtPrice && ((typed !== '' && !isFinding) || leave.namesOwner(page.url(), typed));
  const isSent = (text: string) => around.fields.some((field) => field.endsWith(`: ${text}`));
  const isForSomebody =
    isButton &&
    !isMenu &&
    !names.every(seeks) &&
    leave.filledIn(page.url()).some((text) => NAMES.test(text) && isSent(text));
  const isToLook = agreeTo === '' && !mayOrder && !isForSomebody && ((!isDeed && isShowing) || isFinding);
  const isSettling = isButton && (isDeed || names.some(settles));
  const isKnown = !isToLook && (isForSomebody || leave.isKnown(page.url(), places, typed, isSettling));
  // What will be typed isn't told to the page before it may be.
  const { text, source } = await element.evaluate(formAround);
  const said = `${text}\n${typed}`;

  const isPayment = () => {
    const hasSum = around.fields.some(isSum) || leave.gaveSum(page.url());
    return (
      isButton && ((said.length < LONGEST_FORM && holdsAccount(said)) || (isKnown && hasSum && !isForBasket))
    );
  };
  const isDoor = () => {
    const isElsewhere = !['', domainOf(page.url())].includes(domainOf(href));
    const link = `${names.join(' ')} ${href}`;
    return isElsewhere && leavesLetter(page.url(), link, leave.wants(domainOf(href)));
  };
  // Where nobody is known, nobody agrees to anything, but for what comes with the phone's or the hotel's bill.
  const isExpected =
    leadsOn || isToLook || !(isKnown || isAtPrice) || (isForBasket && typed === '' && leave.isOrder);

  const named = strictestEffect(
    isPayment() ? 'purchase' : 'modify',
    ...names.map(weigh),
    effectOfYes(agreeTo),
    isDoor() ? 'communicate' : 'modify',
  );
  const sites = sitesUnder(page, element);
  const asksEachTime = named === 'modify' && !isExpected;
  const effect = asksEachTime && isAtPrice ? 'purchase' : named;
  const isFree = effect === 'modify' && !asksEachTime;
  const typedInto: TypedInto | undefined = isChoice && !isRow && !hasLogins(page) ? 'choice' : undefined;
  // A link in a frame opens there.
  const frame = element.ownerFrame();
  const isFramed = frame !== page.mainFrame();
  // An advertiser's script may have made a frame without an address, and hear what is pressed there.
  const isNameless = isFramed && !isWebPage(frame.url());
  const alsoTold = [
    ...othersTold(page, element, isFramed ? [href] : []),
    ...(isNameless ? [frame.url()] : []),
  ];
  const where = {
    element,
    name: nameFor(effect),
    leadsOn,
    hasPass,
    isChoice,
    sites,
    asksEachTime,
    alsoTold,
    typedInto,
    places: isToLook || (isFree && !isForBasket) ? [] : places,
  };
  if (isFree) return { effect, details: null, ...where };
  const people = addressesIn(`${typed}\n${source}`);
  const filled = await filledIn(page, element);
  // Those in a field are shown there.
  const unseen = people.filter((one) => !`${typed}\n${filled}`.includes(one)).slice(0, MOST_SHOWN);
  const details = [filled, unseen.length > 0 && `Addresses: ${unseen.join(', ')}`].filter(Boolean).join('\n');
  return {
    effect,
    details,
    ...(await shownAround(page, element, effect === 'purchase')),
    tellsOthers: filled !== '' || people.length > 0,
    ...where,
  };
}

/** All that is filled in at once, and sent with a button, as one step: its card shows the whole form. */
export async function weighForm(
  page: Page,
  entries: Entry[],
  leave: Leave,
  button: string | undefined,
): Promise<Step> {
  const fields: Typing[] = [];
  for (const entry of entries) fields.push(await weighTyping(page, entry, leave));
  const typed = entries.map(({ text }) => text).join('\n');
  const next = button ? await weighClick(page, button, leave, '', typed) : undefined;
  const steps = next ? [...fields, next] : fields;
  const places = steps.flatMap((step) => step.places);
  // "Track" only tells where a parcel is.
  const isLook =
    next !== undefined &&
    onlyShows(next.name) &&
    !next.asksEachTime &&
    !leave.hasAccount(places) &&
    !leave.namesOwner(page.url(), typed);
  const isForSomebody = ({ typedInto }: Typing, at: number) =>
    typedInto !== 'search' && typedInto !== 'choice' && NAMES.test(entries[at]?.text ?? '');
  const mayOrder = next !== undefined && !seeks(next.name) && fields.some(isForSomebody);
  const asksEachTime = mayOrder || (!isLook && steps.some((step) => step.asksEachTime));
  const first = fields[0] as Typing;
  const { pageSays, pageAlsoSays, otherPrices, beside, prices } =
    next?.pageSays || !asksEachTime ? (next ?? first) : await shownAround(page, first.element);
  return {
    ...first,
    ...{ element: next?.element ?? first.element, effect: next?.effect ?? first.effect },
    ...{ pageSays, pageAlsoSays, otherPrices, beside, prices, asksEachTime },
    tellsOthers: steps.some((step) => step.tellsOthers),
    details: fields.reduce(
      (form, { fillIn }) => fillIn(form),
      steps.findLast(({ details }) => details)?.details ?? '',
    ),
    places,
    alsoTold: steps.flatMap((step) => step.alsoTold ?? []),
    typedInto: STRICTEST.find((into) => fields.some(({ typedInto }) => typedInto === into)),
    fields,
    next,
  };
}
/** Whatever a button is called, it may order something for "Blue Dot Bakery", "Rose Cottage" or room 214. */
const NAMES = /\p{L}{2,} \p{L}{2,}|(?<!\d)\d{3}(?!\d)/u;
/** Of several fields, the one that others see most of counts for all. */
const STRICTEST: (TypedInto | undefined)[] = ['text', undefined, 'form', 'choice', 'search'];

async function weighTyping(page: Page, { target, text }: Entry, leave: Leave): Promise<Typing> {
  const { element, name: called, apart, held } = await fieldNamed(page, target, text);
  const name = called + apart;
  const { isList } = await entryFor(element, name, text);
  const around = await placesAround(page, element);
  const isSearch = await element.evaluate(searches);
  // Many sites save or show at once what is typed or chosen, maybe in what somebody else shares.
  const asksEachTime = !isSearch && leave.isKnown(page.url(), around, text);
  // A site shows others' pages, too.
  const isItsOwn = element.ownerFrame() === page.mainFrame();
  const isForText = !isSearch && (await element.evaluate(standsWith, MESSAGE));
  const isForm = isItsOwn && (isSearch || !(await element.evaluate(standsWith, '[type=email], [type=tel]')));
  const inForm = isList ? 'choice' : isSearch ? 'search' : 'form';
  const typedInto = isForText && !isList ? 'text' : isForm ? inForm : undefined;
  const sites = sitesUnder(page, element);
  const alsoTold = othersTold(page, element, await element.evaluate(addressesOfForm));
  return {
    element,
    name,
    fillIn: (form) => withText(form, called, held, text),
    effect: 'modify',
    asksEachTime,
    details: asksEachTime ? await filledIn(page, element) : '',
    places: asksEachTime ? around : [],
    sites,
    alsoTold,
    typedInto,
    tellsOthers: !isSearch && !isList,
  };
}

/** The addresses of other sites among these, and among the frames in which an element stands. */
function othersTold(page: Page, element: PageElement, addresses: string[]): string[] {
  const told = [...addresses];
  for (let frame: Frame | null = element.ownerFrame(); frame; frame = frame.parentFrame())
    told.push(frame.url());
  return told.filter((address) => isWebPage(address) && siteOf(address) !== siteOf(page.url()));
}

/** Those of the places where the vorl is signed in. */
export function accountsAt(places: Place[], store: Store, vorlId: string): string[] {
  const known = sitesSignedInTo(store, vorlId).map(siteOfHost);
  const accounts = places.filter(
    ({ hasLogins, signsOut, url }) => signsOut || (hasLogins && known.includes(siteOf(url))),
  );
  return [...new Set(accounts.map(({ url }) => domainOf(url)))].filter(Boolean);
}

/** Whether money can go from there to a bank account, or from a card: then any button may send it, whatever its name. */
const holdsAccount = (text: string): boolean =>
  bankAccountsIn(text).length > 0 || findCarried(text).some(({ kind }) => kind === 'card_number');
