// What a step on a page does, before it is taken: to others, and to the accounts where the vorl is signed in.

import type { Page } from 'playwright-core';
import type { Store } from '../../foundation/storage/store.ts';
import { bankAccountsIn, findCarried } from '../../foundation/text/sensitive-data.ts';
import { siteOf } from '../../foundation/text/sites.ts';
import { collapseSpaces, domainOf, wordsOf } from '../../foundation/text/text.ts';
import { type Effect, strictestEffect } from '../../foundation/vocabulary/effects.ts';
import { addressesIn } from '../../tools/policy/owner-words.ts';
import type { TypedInto } from '../../tools/tool.ts';
import { sitesSignedInTo } from '../../tools/what-was-read.ts';
import {
  agrees,
  effectOfClick,
  effectOfYes,
  fillsBasket,
  isSetUp,
  isSum,
  leavesLetter,
  paysBeside,
  replies,
} from './click-effects.ts';
import type { PageElement } from './looks.ts';
import {
  addressesOfForm,
  clickable,
  fieldNamed,
  filledIn,
  type Place,
  placesAround,
  saidAround,
  sitesUnder,
} from './page-reading.ts';
import { PRICE } from './prices.ts';
import { isWebPage } from './sign-in/sign-in-address.ts';
import { endsSomething } from './usual-presses.ts';

const LONGEST_QUESTION = 400;
/** A longer one is a whole page, and what it tells of accounts may be a mail. */
const LONGEST_FORM = 3000;
/** What an order comes to stands in one box with its button, or near it. */
const LONGEST_SUM = 1500;
const MOST_SHOWN = 50;

const LONGEST_CHOICE = 60;
/** In words, with the name of its field: a name, a street, a title */
const LONGEST_ENTRY = 8;
const CHOICES = new Set(['row', 'option', 'gridcell', 'treeitem', 'radio', 'checkbox', 'menuitemradio']);
/** What a usual "OK" may agree to in an account: "Eve wants access to your pictures" */
const OTHERS_WANT = new RegExp(
  `(?<!\\p{L})(?:${[
    'wants?|would like|asks?|asked|requests?|requested|invites?|invited|access|public|every(?:one|body)|any(?:one|body)|owner|ownership|accounts?|device|computer|from now on',
    'möchten?|bittet|fragt|zugriff|öffentlich|jeder|alle können|konto|gerät|ab sofort|veut|demande|accès|publi[cq]\\p{L}*|tout le monde|compte|appareil|désormais',
    'quiere|solicita|pide|acceso|públic[oa]|todos pueden|cuenta|dispositivo|vuole|chiede|accesso|pubblic[oa]|chiunque|quer|pede|acesso|qualquer pessoa|conta',
    'wil|vraagt|toegang|openbaar|iedereen|apparaat',
  ].join('|')})(?!\\p{L})`,
  'iu',
);
/** Such a choice may count at once. */
const WHO_SEES =
  /(?<!\p{L})(?:people|public|every(?:one|body)|any(?:one|body)|owners?|members?|friends|visible|can see|with the link|personen|öffentlich|jeder|sichtbar|mitglieder|freunde|publi[cq]\p{L}*|tout le monde|amis|membres|visible|personnes|públic[oa]|personas|miembros|amigos|pubblic[oa]|persone|membri|amici|pessoas|membros|openbaar|iedereen|vrienden|leden)(?!\p{L})/iu;
/** "Search trains", also where that is sent like a form */
const SEARCHES =
  /^(?:search|find|suche|finde|rechercher|chercher|trouver|buscar|cerca|trova|pesquisar|procurar|zoek)/i;
/** Where else one can go from a notice of cookies. No text that somebody put on a page is a button. */
const COOKIE_CHOICES =
  /cookie|necess|essential|manage|customi|preferen|einstellung|notwendig|param[eè]t|personnal|nécess|config|necesari|personali|voorkeur|instelling/i;

export interface Step {
  /** What is pressed, in full. */
  name: string;
  leadsOn?: boolean;
  /** What the page asked when it was pressed before: that did nothing yet. */
  agreeTo?: string;
  /** Its page would learn from a closer look which of many things it is. */
  isSign?: boolean;
  effect: Effect;
  details: string | null;
  /** What the owner would look at before they press it themselves. */
  pageSays?: string[];
  pageAlsoSays?: string[];
  /** Where it may change something. */
  places: Place[];
  /** As `sitesUnder` tells them. */
  sites: string;
  /** The addresses of other sites that get what is typed: a frame's, or where its form goes. */
  alsoTold?: string[];
  typedInto?: TypedInto;
}

/** Whether a page may learn which of so many things on it is meant. */
type MayChoose = (page: string, choices: number) => boolean;

/** What the owner lets their vorl do by itself. */
export interface Leave {
  mayChoose: MayChoose;
  /** Whether the vorl is signed in there. */
  hasAccount(places: Place[]): boolean;
  /** Whether the project has said there how much is to be paid. */
  gaveSum(page: string): boolean;
  /** What the project has filled in there by itself. */
  writtenThere(page: string): string[];
  /** Whether the owner said what a field or a ticked box tells: "Street: Rua Augusta" */
  isOwners(line: string): boolean;
  /** Whether they ordered anything, and didn't only ask. */
  isOrdered: boolean;
  /** Whether a button of that name does only what they expect there, in that row and not in another. */
  isUsual(name: string, row: string, otherRows: string[], isSignedIn: boolean): boolean;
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
  const { element, kind, names, href, role, choices, ...control } = await clickable(page, written);
  // To choose "Pay by card" pays nothing yet, and a row in a list of mails has all of a mail for its name.
  const isChoice = (kind === 'choice' && role !== 'switch') || CHOICES.has(role);
  const isButton = !isChoice && (kind === 'button' || role === 'switch');
  const weigh = (name: string) => (isChoice ? 'modify' : effectOfClick(name, isButton));
  const nameFor = (effect: Effect) =>
    (names.find((each) => weigh(each) === effect) ?? control.name) + control.apart;
  const leadsOn = (kind === 'link' && role !== 'button') || role === 'tab';
  if (!leave.mayChoose(page.url(), choices)) {
    const effect = strictestEffect('modify', ...names.map(weigh), effectOfYes(agreeTo));
    return { name: nameFor(effect), leadsOn, effect, details: null, places: [], sites: '', isSign: true };
  }

  const places = leadsOn ? [] : await placesAround(page, element);
  const isToLook = (await element.evaluate(searches)) || (await element.evaluate(opens));
  const isInAccount = isButton && !isToLook && leave.hasAccount(places);
  const around = await element.evaluate(wordsAround, LONGEST_SUM);
  // What will be typed isn't told to the page before it may be.
  const { text, source } = await element.evaluate(formAround);
  const form = `${text}\n${typed}`;
  const question = isButton && names.some(agrees) ? await questionAround(element) : '';

  const isPayment = () => {
    const beside = [around.words, around.others, ...around.fields].join('\n');
    if ((isButton || kind === 'link') && names.some((name) => paysBeside(name, beside, isButton)))
      return true;
    const hasSum = around.fields.some(isSum) || leave.gaveSum(page.url());
    return (
      (isButton && form.length < LONGEST_FORM && holdsAccount(form)) ||
      (isInAccount && hasSum && !names.some(fillsBasket))
    );
  };
  const isDoor = () => {
    const isElsewhere = !['', domainOf(page.url())].includes(domainOf(href));
    const link = `${names.join(' ')} ${href}`;
    return (
      places.some(isSetUp) || (isElsewhere && leavesLetter(page.url(), link, leave.wants(domainOf(href))))
    );
  };
  const isExpected = async () => {
    const notice = leadsOn ? '' : await element.evaluate(noticeAround);
    // The name of a row can be a whole mail.
    if (isChoice && control.name.length < LONGEST_CHOICE)
      return !leave.hasAccount(places) || !WHO_SEES.test(`${names.join(' ')} ${notice}`);
    if (!isButton || leadsOn || isToLook) return true;
    if (isInAccount && !names.some(endsSomething) && OTHERS_WANT.test(notice)) return false;
    if (isInAccount && around.isWindow && PRICE.test(notice) && !names.some(fillsBasket)) return false;
    if (names.some(replies) && (typed !== '' || (await element.evaluate(isAnythingWritten)))) return false;
    if (isInAccount && !(await savesOnlyWhatWasSaid(page, leave, typed))) return false;
    // "Tomorrow at 9" may send it as well as "Send".
    const hasWritten = [typed, ...leave.writtenThere(page.url())].some(isMessage);
    if (isInAccount && hasWritten && !names.some(endsSomething)) {
      if (isMessage(typed) || (await element.evaluate(isAnythingWritten))) return false;
    }
    if (/cookie/i.test(around.words) && COOKIE_CHOICES.test(around.others)) return true;
    // Who only asked something has nothing sent.
    const isAsking = !leave.isOrdered && !names.some((name) => SEARCHES.test(name));
    if (isAsking && (await element.evaluate(posts))) return false;
    return names.some(
      (name) =>
        leave.isUsual(name, control.apart, control.otherRows, isInAccount) &&
        (!isInAccount || around.isWindow || !endsSomething(name)),
    );
  };

  const effect = strictestEffect(
    isPayment() ? 'purchase' : 'modify',
    ...names.map(weigh),
    effectOfYes(agreeTo),
    effectOfYes(question),
    isDoor() || !(await isExpected()) ? 'communicate' : 'modify',
  );
  const sites = sitesUnder(page, element);
  const where = { name: nameFor(effect), leadsOn, sites, places: isToLook ? [] : places };
  if (effect === 'modify') return { effect, details: null, ...where };
  const people = addressesIn(`${typed}\n${source}`).slice(0, MOST_SHOWN).join(', ');
  const details = [await filledIn(page), people && `Addresses: ${people}`].filter(Boolean).join('\n');
  const { says, alsoSays } = await saidAround(page, element, effect === 'purchase');
  const isTold = says.join(' ').includes(question);
  const pageSays = isTold ? says : [question, ...says];
  return { effect, details, pageSays, pageAlsoSays: alsoSays, ...where };
}

/** A name, a street or a phone number that is saved in an account could be a stranger's, and a box could let them in. */
async function savesOnlyWhatWasSaid(page: Page, leave: Leave, typed: string): Promise<boolean> {
  const held = (await filledIn(page)).split('\n');
  const isLeft = (line: string) => held.some((each) => each.endsWith(line.slice(line.indexOf(': '))));
  return leave
    .writtenThere(page.url())
    .filter(isLeft)
    .concat(`: ${typed}`)
    .every((line) => leave.isOwners(line));
}

/**
 * Where an account is set up, what is written waits for a button, whose card shows it all. So once the owner has allowed one
 * field there, the others are free. A list may save itself.
 */
export async function weighTyping(
  page: Page,
  written: string,
  text: string,
  mayChoose: MayChoose,
  mayFillIn: (host: string) => boolean,
): Promise<Step> {
  const { element, choices } = await fieldNamed(page, written);
  if (!mayChoose(page.url(), choices)) {
    const effect = effectOfClick(text) === 'delete' ? 'delete' : 'modify';
    return { name: written, effect, details: text, places: [], sites: '', isSign: true };
  }
  const isList = await element.evaluate((field: Element) => field.matches('select'));
  const around = await placesAround(page, element);
  const isDoor = around.some(isSetUp) && (isList || !mayFillIn(domainOf(page.url())));
  const effect = strictestEffect(
    // Some pages ask for that word before they do it, and in some lists it is a choice.
    effectOfClick(text) === 'delete' ? 'delete' : 'modify',
    isDoor ? 'communicate' : 'modify',
  );
  const isSearch = await element.evaluate(searches);
  // A site shows others' pages, too.
  const isItsOwn = element.ownerFrame() === page.mainFrame();
  const isForText = !isSearch && (await element.evaluate(standsWith, MESSAGE));
  const isForm = isItsOwn && (isSearch || !(await element.evaluate(standsWith, '[type=email], [type=tel]')));
  const typedInto = isForText ? 'text' : isForm ? (isSearch ? 'search' : 'form') : undefined;
  const sites = sitesUnder(page, element);
  const told = [element.ownerFrame().url(), ...(await element.evaluate(addressesOfForm))];
  const alsoTold = told.filter((address) => isWebPage(address) && siteOf(address) !== siteOf(page.url()));
  const places = isSearch ? [] : around;
  return { name: written, effect, details: text, places, sites, alsoTold, typedInto };
}

/** Those of the places where the vorl is signed in. */
export function accountsAt(places: Place[], store: Store, vorlId: string): string[] {
  const known = sitesSignedInTo(store, vorlId).map((host) => siteOf(`https://${host}`));
  const accounts = places.filter(
    ({ hasLogins, signsOut, url }) => signsOut || (hasLogins && known.includes(siteOf(url))),
  );
  return [...new Set(accounts.map(({ url }) => domainOf(url)))].filter(Boolean);
}

/** Runs in the page. A search asks for a page, and sends none a form. */
function searches(element: Element): boolean {
  const search = 'input[type=search], [role=searchbox], input[name=q], input[name=query], input[name=search]';
  const { form } = element as HTMLInputElement;
  if (form?.method === 'post') return false;
  // Some sites have a whole page in one form.
  const parts = [...(form?.elements ?? [])].filter((each) => !each.matches('[type=hidden]'));
  return (
    element.matches(`${search}, summary`) ||
    element.closest('search, [role=search]') !== null ||
    (parts.length < 5 && parts.some((each) => each.matches(search)))
  );
}

/** Who writes to somebody does it in a large field, or says there how to be reached. */
const MESSAGE = 'textarea, [contenteditable]';

/** Runs in the page. */
function standsWith(element: Element, wanted: string): boolean {
  const formOf = (each: Element) => each.closest('form, dialog, [role=dialog]');
  const root = element.getRootNode() as Document | ShadowRoot;
  const fields = root.querySelectorAll(wanted);
  return [...fields].some((each) => formOf(each) === formOf(element));
}

const isMessage = (text: string): boolean => wordsOf(text).length > LONGEST_ENTRY;

/** Runs in the page. What stands in the window, the row or the list that an element belongs to. */
function noticeAround(element: Element): string {
  const around = element.closest(
    '[role=dialog], [role=alertdialog], dialog, li, tr, aside, fieldset, [role=alert], [role=listitem], [role=listbox], [role=radiogroup]',
  );
  const label = around?.getAttribute('aria-label') ?? '';
  return `${label} ${around?.textContent ?? ''}`.slice(0, 1000);
}

/** Runs in the page. */
const posts = (element: Element): boolean => (element as HTMLButtonElement).form?.method === 'post';

/** Runs in the page. A site says so itself of what only opens and closes, and of the rows of a list. */
const opens = (element: Element): boolean =>
  element.matches('[role=row], [aria-expanded]:not([role=combobox])');

/** Whether money can go from there to a bank account, or from a card: then any button may send it, whatever its name. */
const holdsAccount = (text: string): boolean =>
  bankAccountsIn(text).length > 0 || findCarried(text).some(({ kind }) => kind === 'card_number');

/** Runs in the page. What a form says and holds. Once chosen, whom a mail goes to often stands behind a name there. */
function formAround(element: Element): { text: string; source: string } {
  const around = element.closest('[role=dialog], dialog, form');
  const inputs = [...(around?.querySelectorAll('input') ?? [])];
  const typed = inputs.map(({ value }) => value).join('\n');
  return {
    text: `${around?.textContent ?? ''}\n${typed}`,
    source: `${typed}\n${around?.innerHTML ?? ''}`.slice(0, 1_000_000),
  };
}

/** Runs in the page. */
function isAnythingWritten({ ownerDocument }: Element): boolean {
  const texts =
    ownerDocument?.querySelectorAll<HTMLTextAreaElement>('textarea, [contenteditable=true]') ?? [];
  return [...texts].some(({ value, textContent }) => (value ?? textContent).trim() !== '');
}

/** What a button answers: all that a small window says before it asks, elsewhere the last question alone. */
async function questionAround(element: PageElement): Promise<string> {
  const { words, isWindow } = await element.evaluate(wordsAround, LONGEST_QUESTION);
  const question = isWindow ? words : (words.match(/[^.!?\n]+\?/g)?.at(-1) ?? '');
  return collapseSpaces(question.replace(/[^?]*$/, ''));
}

interface Around {
  words: string;
  isWindow: boolean;
  /** Those that a button sends, or that stand around it where there is no form. */
  fields: string[];
  /** What its other buttons, links and pictures are called. */
  others: string;
}

/** Runs in the page. */
function wordsAround(element: Node, longest: number): Around {
  let words = '';
  let box: Element | undefined;
  let isWindow = false;
  for (let around = element.parentElement; around && !isWindow; around = around.parentElement) {
    // biome-ignore lint/performance/useDomNodeTextContent: what is hidden asks nothing.
    const { innerText } = around;
    if (innerText.length > longest) break;
    words = innerText;
    box = around;
    isWindow = around.matches('[role=dialog], [role=alertdialog], dialog');
  }
  const { form = null } = element as HTMLButtonElement;
  const inputs = [...(form?.elements ?? box?.querySelectorAll('input, select') ?? [])] as HTMLInputElement[];
  const fields = inputs
    .filter((each) => each.matches('select, input:not([type=radio], [type=checkbox])') && each.form === form)
    .filter((each) => each.checkVisibility())
    .map((each) => {
      const { labels, ariaLabel, placeholder, title, name, value } = each;
      // "Amount" and "€" often merely stand beside a field. What has a digit there is a price.
      const beside = [each.previousElementSibling, each.nextElementSibling]
        .filter((one) => ((one as HTMLLabelElement | null)?.control ?? each) === each)
        .map((one) => one?.textContent.trim() ?? '')
        .filter((text) => text.length < 40 && !/\d/.test(text));
      const names = [...(labels ?? [])].map(({ textContent }) => textContent);
      return `${[...names, ariaLabel, placeholder, title, name, ...beside].join(' ')}: ${value}`.slice(
        0,
        300,
      );
    });
  const others = [...(box?.querySelectorAll('button, a, [role=button], img, svg, use') ?? [])]
    .filter((each) => each !== element)
    .map((each) =>
      [each.textContent, ...['aria-label', 'alt', 'src', 'href'].map((name) => each.getAttribute(name))].join(
        ' ',
      ),
    );
  return { words, isWindow, fields, others: others.join('\n').slice(0, 5000) };
}
