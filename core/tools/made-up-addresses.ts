// What a site learns from being opened. An address that stands in what was read or said tells it nothing new. One
// that a brain made up could hold any secret, in whatever words: a stranger's site is asked for its front page, and no more.

import { getDomain, getPublicSuffix, parse } from 'tldts';
import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { withoutPasted } from '../foundation/text/pasted.ts';
import { isPrivateHostname } from '../foundation/text/private-hosts.ts';
import { siteOf, siteOfHost } from '../foundation/text/sites.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import type { Approval, Task } from '../foundation/vocabulary/records.ts';
import { WEBMAIL_PROVIDERS } from '../foundation/vocabulary/webmail-providers.ts';
import { allowedIn, hasChosen, isStep, isWanted, knowsOwner } from './chosen-sites.ts';
import { isGreat, siteShown } from './great-sites.ts';
import { knowsPrivate } from './knows-private.ts';
import { LONGEST_UNSAID, lately, unsaidIn } from './owners-texts.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import type { ToolName } from './tool-names.ts';
import { bared, withScheme } from './web-links.ts';
import { isByOthers, linksOfVorl, Read, readLately, sitesSignedInTo } from './what-was-read.ts';

/** These say so only together: "Yes, that was me" */
const PHRASES = 'turn off|was me|war ich|était moi|fui (?:yo|eu)';
export const SAYS_SO = new RegExp(PHRASES, 'i');

/** In an address, or in the words of a link: it resets, confirms or ends something. */
export const CONFIRMS = new RegExp(
  [
    'reset|recover|confirm|verif|activat|validat|approv|authori[sz]|unlock|one.?time|magic|passwor[dt]|sign.?in.?link',
    'cancel|disabl|delet|unsubscri|allow|trust|release|accept|declin|rsvp|respond',
    PHRASES,
    'erlaub(?!t)|kündig|autoris|permitir|bestätig|freischalt|zurücksetz|réinitialis|restablec|contraseñ|conferm|reimpost|redefin|bevestig|herstel',
  ].join('|'),
  'i',
);

/** In each chat, where a vorl may find a link again. */
const MOST_SAID = 300;

/** Whether a link in what was read in private resets, confirms or ends something. */
export const confirms = (link: string, reads: Read[]): boolean =>
  !isFrontPage(link) &&
  reads.some((read) => read.isPrivate && read.links.wordsAt(link).some((words) => CONFIRMS.test(words)));

/** Whether such an address would tell its site what the owner didn't say, or do what they didn't ask for. */
export function tellsSite(
  store: Store,
  link: string,
  turn: Partial<OwnersTurn>,
  reads: Read[],
  said: Read,
): boolean {
  if (said.links.has(link) || isFrontPage(link)) return false;
  if (confirms(link, reads)) return true;
  return !isFound(link, reads) && (!isTrusted(store, link, turn) || fillsIn(store, link, turn));
}

/** Whether it says more than the owner did, where they have an account: it could fill in, or send, what others read there. */
function fillsIn(store: Store, link: string, turn: Partial<OwnersTurn>): boolean {
  const { pathname = '', search = '', hash = '' } = URL.parse(link) ?? {};
  const values = `${search}${hash}`.replace(FIELD_NAMES, ' ');
  const parts = [...pathname.split('/'), values];
  return (
    (CONFIRMS.test(link) && codesIn(link).length > 0) ||
    (!isGreat(link) &&
      parts.some((part) => unsaidIn(store, turn, openedText(part)).join('').length > LONGEST_UNSAID))
  );
}

const FIELD_NAMES = /[?&;#][\w.-]*=/g;
/** All but the site and what its fields are called */
const wordsAt = (link: string): string[] =>
  wordsOf(openedText(link.replace(/^\w+:\/\/[^/?#]*/, '').replace(FIELD_NAMES, ' ')));

/**
 * What an address of a site that everybody uses tells besides the words of its link, unless a vorl has found it: whoever gets a text
 * gets that, too.
 */
export function toldBeside(store: Store, task?: Task | null): (link: string, words?: string) => string[] {
  let reads: Read[] | undefined;
  return (link, words = '') => {
    if (!isEverybodys(link)) return [];
    reads ??= readLately(store, task);
    if (isFound(link, reads)) return [];
    const said = wordsOf(words);
    return wordsAt(link).filter((word) => !said.includes(word) && !TELLS_NOTHING.test(word));
  };
}
const TELLS_NOTHING = /^(?:search|results|maps|dir|s|q|html?|png|jpe?g)$/;

/**
 * Whether a vorl's browser opens an address with its login for that site. Many sites log out, share, pay or sign somebody else in
 * when an address is merely opened. So it is the front page of a site that the owner spoke of, from which links lead on, or an
 * address that they wrote or allowed.
 */
export function usesLogin(store: Store, link: string, turn: OwnersTurn): boolean {
  const site = domainOf(link);
  if (!hasLogin(store, turn.vorl.id, link)) return false;
  const saved = store.listSecrets(turn.vorl.id).map(({ origin }) => origin ?? '');
  // Whoever is in the same network would hear it, but devices there mostly know no encryption.
  const isOpenly = (address: string) => /^http:/i.test(address) && !isPrivateHostname(domainOf(address));
  if (isOpenly(link) && !saved.some((origin) => isOpenly(origin) && siteOf(origin) === siteOf(link)))
    return false;
  const isEntrance = link === URL.parse('/', link)?.href || WEBMAIL_PROVIDERS.some(({ url }) => url === link);
  if (isEntrance) return isWanted(store, turn, site);
  const allowed = allowedIn(store, turn).filter((card) => isStep(card) && OPENS_PAGES.has(card.tool));
  // What they pasted or only ask about may be somebody else's link, to share or to pay by.
  const typed = hasChosen(store, turn, site) ? lately(store, turn).map(withoutPasted) : [];
  const said = new Read([...typed, ...allowed.map(addressOn), ...saved].join('\n'));
  return said.links.has(link);
}

/** A card for these shows the page's address, and then what that page says. */
const OPENS_PAGES: ReadonlySet<string> = new Set<ToolName>(['browser_open', 'browser_login']);
const addressOn = ({ details }: Approval): string => details.split('\n\n', 1).join();

export const hasLogin = (store: Store, vorlId: string, link: string): boolean =>
  sitesSignedInTo(store, vorlId).some((host) => siteOfHost(host) === siteOf(link));

/** Whether an address has nothing but the name that somebody registered. */
export function isFrontPage(link: string): boolean {
  const { protocol, host = '', href } = URL.parse(link) ?? {};
  const isSite = host.replace(/^www\./, '') === getDomain(host) && !isBelowAny(host);
  return (isSite || isAtHome(link)) && href === `${protocol}//${host}/`;
}

/** Whether each name is an ending there, as below ".mm": who has registered one could use any word before it. */
function isBelowAny(host: string): boolean {
  const ending = getPublicSuffix(host)?.replace(/^[^.]+(?=\.)/, 'any') ?? '';
  return ending.startsWith('any.') && getPublicSuffix(ending) === ending;
}

/** Whether a link stands in something that others wrote, and no vorl can have put it there. */
export const isFound = (link: string, reads: Read[]): boolean =>
  reads.some((read) => isByOthers(read) && read.links.has(link));

/** So many addresses of one site may be offered to who knows private things: of a thousand, the one they pass on is a message. */
const MOST_OFFERED = 20;

/**
 * What becomes of the addresses in a text that a vorl writes. Its owner may click on each, and tell a stranger's site which one it
 * chose. So it leads to the front page there, unless it was found without knowing anything private, or somebody sent it or a
 * search for their own words named it among a few.
 */
export function foundAddresses(store: Store, task?: Task | null): (link: string) => string {
  const isOpen = !knowsPrivate(store, { task });
  let offers: Read[] | undefined;
  const isOffered = (link: string) => {
    offers ??= [
      ...readLately(store, task).filter(
        ({ author, isPrivate }) => author && (isOpen || isPrivate || author !== 'page'),
      ),
      new Read(saidIn(store, task).join('\n')),
    ];
    const [, mailbox] = /^mailto:(.*)/i.exec(link) ?? [];
    if (mailbox) return offers.some((read) => read.hasMailbox(mailbox));
    // Below "github.io", anybody has as many sites as they like.
    return (
      (isOpen || isOneOfFew(getDomain(link) ?? siteOf(link))) &&
      offers.some(({ author, links }) => links.has(link) && (author !== 'app' || !isToldBack(store, link)))
    );
  };
  const isOneOfFew = remembered((site) => {
    const written = offers?.flatMap(({ links }) => links.written.filter((link) => link.includes(site)));
    return new Set(written).size <= MOST_OFFERED;
  });
  return remembered((link) =>
    isFrontPage(link) || isAtHome(link) || isEverybodys(link) || isOffered(link) ? link : frontPageOf(link),
  );
}

/** An app keeps what a vorl puts there, and puts addresses together from what it is asked. */
function isToldBack(store: Store, link: string): boolean {
  const written = store.writtenBefore(link.replace(/^https?:\/\/(?:www\.)?|\/$/gi, ''));
  const told = openedText(written ?? link).toLowerCase();
  return `${told} ${bared(told)}`.includes(domainOf(link));
}

/** Works out each answer once. */
function remembered<Answer>(answer: (text: string) => Answer): (text: string) => Answer {
  const known = new Map<string, Answer>();
  return (text) => {
    if (!known.has(text)) known.set(text, answer(text));
    return known.get(text) as Answer;
  };
}

/** What was said in the chats, and what a project's helpers handed over. Cards that ask for something may name any address. */
const saidIn = (store: Store, task?: Task | null): string[] => [
  ...[...store.listVorls(), ...store.listGroups()]
    .flatMap(({ id }) => store.listMessages(id, { limit: MOST_SAID }))
    .filter(({ kind }) => kind !== 'approval')
    .map(({ role, text }) => (role === 'owner' ? text : linksOfVorl(text))),
  ...(task ? store.listTasks(task.vorlId) : [])
    .filter(({ parentId }) => parentId === task?.id)
    .map(({ result }) => linksOfVorl(result ?? '')),
];

/** "" for what has no name. */
function frontPageOf(link: string): string {
  const { protocol, hostname = '' } = URL.parse(link) ?? {};
  const page = `${protocol}//${/^www\./.exec(hostname) ?? ''}${getDomain(hostname)}/`;
  return isFrontPage(page) ? page : '';
}

/** Whether it leads to the owner's own computer. What follows a "?" could have it do something. */
const isAtHome = (link: string): boolean =>
  /^(?:localhost|127\.[\d.]+)$/.test(domainOf(link)) && !link.includes('?');

/** Whether the sites that an address leads to, also past the first, know the owner anyway, or everybody uses them. */
export const isTrusted = (store: Store, link: string, turn: Partial<OwnersTurn>): boolean =>
  leadsOnlyTo(link, (address) => isGreat(address) || knowsOwner(store, turn, domainOf(address)));

/** Where the owner has an account, one click on an address could share, pay or sign them in as somebody else. */
export const isEverybodys = (link: string): boolean =>
  link.startsWith('https:') && leadsOnlyTo(link, isGreat);

function leadsOnlyTo(link: string, isOk: (address: string) => boolean): boolean {
  const [first = '', ...others] = sitesOf(link);
  return first !== '' && isOk(link) && others.every((site) => isOk(`https://${site}/`));
}

/** "/query.exe/", "invoice.pdf", "next.js" */
const IS_FILE = /^[^.]*\.(?:exe|php|html?|aspx?|jsp|cgi|dll|pdf|jpe?g|png|gif|svg|txt|json|xml|css|js)$/i;

/** Whose site a link leads to, for people to read, and those that it names: it may send on to them, or a stranger wrote them there. */
export const sitesShown = (link: string): string =>
  [...new Set([link, ...sitesNamedIn(link).map(withScheme)].map(siteShown))].join(', naming ');

/** The sites that stand behind that of a link. The page of "ana.silva" and the reader's own mail address are none. */
export const sitesNamedIn = (link: string): string[] =>
  sitesOf(openedText(link).replace(IN_LETTERS, fromLetters).replace(MAILBOX, ' '))
    .slice(1)
    .filter(hasPublicEnding);

/** "evil.com", but not "notes.txt" */
export function hasPublicEnding(name: string): boolean {
  const { isIcann, isPrivate, publicSuffix } = parse(name);
  return isIcann || isPrivate || FOR_EXAMPLES.test(publicSuffix ?? '');
}

/** "http…", as search engines and letters write what they lead on to */
const IN_LETTERS = /aHR0c[\w-]+/g;
const fromLetters = (code: string): string => {
  const letters = code.replace(/-/g, '+').replace(/_/g, '/');
  return atob(letters.length % 4 === 1 ? letters.slice(0, -1) : letters);
};
/** But in "https://x@evil.example", the site follows. */
const MAILBOX = /(?<!:[/\\]{0,3}|[/\\]{2}|[\w.+-])[\w.+-]+@[\w.-]+/g;
/** Nobody can register these. */
const FOR_EXAMPLES = /^(?:example|test)$/;

/** The site of a link, and all that it names: it may send on to them, look them up, or repeat them. */
export function sitesOf(link: string): string[] {
  const { username, password } = URL.parse(link) ?? {};
  if (username || password) return [];
  const path = bared(openedText(link.replace(/^\w+:[\\/]*[^\\/?#]*/, '')));
  const names = path
    .split(/[^\p{L}\p{N}_.。-]+/u)
    .map((name) => name.replace(/^[.。-]+|(?<![.。-])[.。-]+$/gu, ''))
    .filter((name) => /[.。](?:\p{L}{2,}|xn--[\p{L}\d-]+)$/iu.test(name) && !IS_FILE.test(name));
  return [domainOf(link), ...names.map((name) => name.toLowerCase().replace(/^www\./, ''))];
}
