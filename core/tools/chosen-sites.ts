// Which sites an owner has chosen. Where a vorl is signed in, it changes nothing on any other unasked, and to one where it
// isn't it tells nothing but what they said.

import { parse } from 'tldts';
import type { Store } from '../foundation/storage/store.ts';
import { writtenJson } from '../foundation/text/json.ts';
import { namesHost } from '../foundation/text/sites.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import { readPageStep } from '../foundation/vocabulary/cards/page-words.ts';
import type { Approval, Task } from '../foundation/vocabulary/records.ts';
import { WEBMAIL_PROVIDERS } from '../foundation/vocabulary/webmail-providers.ts';
import { isGreatHost } from './great-sites.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { meantFor, orderedNow } from './policy/owners-say.ts';
import { ownWordsOf, withoutQuotes } from './policy/requests.ts';
import type { ToolName } from './tool-names.ts';
import { linksIn, withScheme } from './web-links.ts';
import { isWebmail, sitesSignedInTo, withParents } from './what-was-read.ts';

/** Where what belongs to somebody who is signed in has a host of its own. */
const OWN_PLACE = /^(?:m|app|my|mein|accounts?|login|secure|shop|checkout|pay)\./;

type Work = Pick<OwnersTurn, 'vorl' | 'task'>;

/**
 * Whether the owner orders something of a site, or has allowed a change there in this project. "Renew my library books" is an
 * order to the site that they then let the vorl sign in to.
 */
export const hasChosen = (store: Store, turn: OwnersTurn, host: string): boolean =>
  (orderedNow(meantFor(store, turn)).length > 0 && isWanted(store, turn, host)) ||
  isAllowedAt(store, turn, host, isChange);

/** Whether the owner wants to get to a site, if only to know something: "Is there oat milk at Rewe?", "Yes, take two" */
export const isWanted = (store: Store, turn: OwnersTurn, host: string): boolean =>
  isSpokenOf(store, turn, host) || isAllowedAt(store, turn, host);

/** As `isWanted`, but anybody can call their site "whatsnew": strangers' have to be written as addresses. */
export const isMeant = (store: Store, turn: OwnersTurn, host: string): boolean =>
  isAllowedAt(store, turn, host) || isNamed(store, turn, host);

/** The same by their own words alone, whatever they have allowed since */
export const isNamed = (store: Store, turn: OwnersTurn, host: string): boolean =>
  isSpokenOf(store, turn, host) &&
  (knowsOwner(store, turn, host) ||
    isGreatHost(host) ||
    meantFor(store, turn).now.some(({ text }) => namesHost(text, host)));

function isSpokenOf(store: Store, turn: OwnersTurn, host: string): boolean {
  const { now, before } = meantFor(store, turn);
  const texts = [...now.flatMap(({ text, offer }) => [text, offer]), ...before];
  // Who signed in at moodle.uni.example calls it "Moodle".
  const [name = ''] = host.replace(OWN_PLACE, '').split('.', 1);
  return speakOf(texts, host) || (knowsOwner(store, turn, host) && speakOf(texts, name));
}

/** Whether the owner has allowed more on a site in this project than to read it as a stranger does. */
export const isAllowedAt = (
  store: Store,
  turn: OwnersTurn,
  host: string,
  counts = isStep,
  inEachRun = false,
): boolean =>
  sitesAllowed(store, turn, counts, inEachRun).some(
    (site) => withParents(host).includes(site) || withParents(site).includes(host),
  );

export const isStep = ({ effect, details }: Approval): boolean =>
  effect !== 'read' || details.includes('"signed_in":true');

/** Who signs in, or lets a vorl do so, may only want to know something. */
const isChange = (card: Approval): boolean =>
  isStep(card) && card.status === 'approved' && card.tool !== ('browser_login' satisfies ToolName);

/** Whether a site knows the owner anyway: a vorl has a login there. */
export const knowsOwner = (store: Store, { vorl }: Partial<Work>, host: string): boolean =>
  isWebmail(host) ||
  (vorl ? [vorl] : store.listVorls())
    .flatMap(({ id }) => sitesSignedInTo(store, id, true))
    .some((known) => known === host || known === host.replace(OWN_PLACE, ''));

/** Whether the owner has allowed in this project that a site is told just this. */
export const mayTell = (store: Store, turn: Work, host: string, text: string): boolean =>
  sitesAllowed(store, turn, (card) => tellsSomething(card) && holds(card, text)).includes(host);

/** "Name: Sam", or that field alone */
function holds({ details }: Approval, text: string): boolean {
  const lines = `\n${readPageStep(details).filledIn}\n`;
  return lines.includes(`: ${text}\n`) || lines.includes(`\n${text}\n`);
}

const tellsSomething = ({ tool, effect }: Approval): boolean =>
  tool === ('browser_type' satisfies ToolName) || effect === 'communicate' || effect === 'purchase';

/** Where the owner has allowed something in a project, or only such things. */
export const sitesAllowed = (
  store: Store,
  turn: Work,
  counts = (_: Approval) => true,
  inEachRun = false,
): string[] => allowedIn(store, turn, inEachRun).filter(counts).flatMap(sitesOn);

/** What the owner has allowed, or done themselves, in a project, and if asked for in each earlier run of its routine. */
export function allowedIn(store: Store, { vorl, task }: Work, inEachRun = false): Approval[] {
  if (!task) return [];
  const workOf = (task: Task | null) => {
    const first = store.mainProjectOf(task);
    // What sets off a trigger is somebody else's wish each time.
    return inEachRun && first?.origin === 'routine' ? first.originRef : first?.id;
  };
  return [
    ...store.listApprovals(vorl.id, 'approved'),
    ...store.listApprovals(vorl.id, 'done_by_owner'),
  ].filter(({ taskId }) => workOf(store.getTask(taskId)) === workOf(task));
}

/** The changes that the owner has allowed in a project, each by its tool and where it was taken. To buy once is none. */
export const stepsAllowed = (store: Store, turn: Work): string[] => [
  ...new Set(
    allowedIn(store, turn)
      .filter((card) => isChange(card) && card.effect === 'modify')
      .map((card) => [card.tool, 'in', card.app, ...sitesOn(card)].join(' ')),
  ),
];

/** The sites on a card: it shows the address that is opened, and the summary of a step ends with where it is taken. */
function sitesOn({ app, effect, summary, details }: Approval): string[] {
  // What is looked for, or quoted within an address, is no site that they allowed.
  if (effect === 'read') return [domainOf(String(Object(writtenJson(details)).url))].filter(Boolean);
  return app === 'browser' ? summary.replace(/.*”|[()]/gs, '').split(' ') : [];
}

/** What is surely the owner's own of a text: what is pasted below a question may be anybody's. */
export const saidIn = (text: string): string => `${withoutQuotes(text).split('\n', 1)}\n${ownWordsOf(text)}`;

/** Whether an owner's texts name a site, as one speaks: "Deutsche Bank" is deutsche-bank.de, and "H&M" hm.com. */
export function speakOf(texts: string[], host: string): boolean {
  const names = namesOf(host).map((name) => wordsOf(name).join(''));
  const own = texts
    .map(saidIn)
    .map(withNames)
    .flatMap((text) => [text.replaceAll('&', ''), text.replaceAll('&', ' and ')]);
  return own.map(wordsOf).some((words) => {
    // "Trainline" is thetrainline.com.
    const isMost = (name: string) => (word: string) =>
      word.length > 4 && word.length >= name.length * 0.75 && name.includes(word);
    const isNamed = (name: string) =>
      words.includes(name) || words.some(isMost(name)) || (name.length > 4 && runTogether(words, name));
    return names.some(isNamed) || (isWebmail(host) && words.some((word) => word.includes('mail')));
  });
}

/** Anybody can have "rewe-offers.example" and "rewe.offers.example": an address speaks of the site whose it is. */
const withNames = (text: string): string =>
  linksIn(text).reduce((told, link) => {
    const names = namesOf(domainOf(withScheme(link))).map((name) => wordsOf(name).join(''));
    return told.replace(link, names.join(' '));
  }, text);

/** "Deutsche Bank" is deutschebank. */
const runTogether = (words: string[], name: string): boolean =>
  words.some((_, at) => {
    let run = '';
    for (let next = at; next < words.length && run.length < name.length; next++) run += words[next];
    return run === name;
  });

/** Of "mail.google.com" and "calendar.google.com", "Google" names neither: one googles everything. */
export function namesOf(host: string): string[] {
  const { domain, domainWithoutSuffix, subdomain } = parse(host, { allowPrivateDomains: true });
  const services = (subdomain ?? '').split('.').filter((name) => name && name !== 'www');
  const hasMany = WEBMAIL_PROVIDERS.some(({ site }) => site === domain);
  return hasMany && services.length > 0 ? services : [domainWithoutSuffix || host];
}
