// What vorls read lately that others wrote. It may have talked a brain into something, and what was private in it
// shouldn't leave in an address.

import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy, codesIn } from '../foundation/text/codes.ts';
import { isRecord } from '../foundation/text/json.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import type { JsonObject, Task, ToolCallResult } from '../foundation/vocabulary/records.ts';
import { WEBMAIL_PROVIDERS } from '../foundation/vocabulary/webmail-providers.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { addressesIn } from './policy/owner-words.ts';
import type { ToolName } from './tool-names.ts';

/** How far back it is looked, in each chat and project. */
const MOST = { projects: 12, entries: 200 };
const OWNER_MESSAGES = 30;
/** In words. What somebody looks for, such as a place or a product, is shorter. */
const PASSAGE = 8;
/** Phone numbers, and the numbers of books: they open nothing. */
const OPENS_NOTHING = new RegExp(
  [
    '\\+\\d[\\d ()/-]{7,}\\d',
    '(?<!\\d[ /-]?)0[1-9]\\d{1,3}[ /-]\\d[\\d /-]{4,9}\\d(?![ /-]?\\d)',
    '(?<!\\d[ -]?)97[89](?:[ -]?\\d){10}(?![ -]?\\d)',
  ].join('|'),
  'g',
);
/** In characters. Hardly any page has a longer one, and much fits into it. */
const LONGEST_ADDRESS = 4000;
/** Where the same link is looked for in one text. */
const MOST_PLACES = 100;

/** These answer in Kelvo's own words, or in the owner's. */
const NOTHING_READ: ReadonlySet<string> = new Set<ToolName>([
  'answer_question',
  'ask_owner',
  'cancel_task',
  'connect_account',
  'contact_vorl',
  'create_routine',
  'delegate',
  'end_call',
  'forget',
  'hand_in',
  'list_routines',
  'list_tasks',
  'message_owner',
  'pass',
  'react',
  'recall',
  'remember',
  'send_voice_note',
  'set_alarm',
  'start_task',
  'suggest',
  'update_profile',
  'update_routine',
  'wait_until',
]);

/** What these read, anyone may. */
const PUBLIC: ReadonlySet<string> = new Set<ToolName>([
  'add_listings',
  'browser_click',
  'browser_login',
  'browser_open',
  'browser_read',
  'browser_type',
  'enrich_businesses',
  'fetch_url',
  'find_businesses',
  'find_images',
  'find_products',
  'read_page',
  'search_web',
  'show_products',
  'use_skill',
]);

/** Who knows what these read: the owner's own files. */
export const OWN_FILES = 'files';
const READS_FILES: ReadonlySet<string> = new Set<ToolName>([
  'files_read',
  'read_attachment',
  'read_file',
  'run_command',
]);

/** A text that a brain has before it. What is looked for in it is kept: it is looked through again at each call. */
class Read {
  readonly text: string;
  readonly isPrivate: boolean;
  /** They know what is in it: a mail is from them or from there, or leads there, or it was read there, or an app told it. */
  readonly hosts: string[];
  #codes?: string[];
  #words?: string;

  constructor(text: string, isPrivate = true, hosts: string[] = []) {
    this.text = text;
    this.isPrivate = isPrivate;
    this.hosts = hosts;
  }

  get codes(): string[] {
    this.#codes ??= codesIn(this.text.replace(OPENS_NOTHING, '|'));
    return this.#codes;
  }

  get words(): string {
    this.#words ??= wordsOf(this.text).join(' ');
    return this.#words;
  }
}

/** By the tool's name and its answer. */
const keptReads = new Map<string, Read[]>();
const MOST_KEPT = 500;

const MAIL: ReadonlySet<string> = new Set<ToolName>(['mail_read', 'mail_search']);
/** Where each mail of a list begins. */
const MAIL_START = /^(?=\d+\. id: )/m;
const SENDER = /^(?:Email from | {3}).*?((?<![\w.%+-])[\w.%+-]{1,64}@([\w.-]+))/gm;
const LEADS_TO = /(?:→ |\[link to )([\w.-]+)/g;

/** In an address, or in the words of a link: it resets, confirms or ends something. */
export const CONFIRMS = new RegExp(
  [
    'reset|recover|confirm|verif|activat|validat|approv|authori[sz]|unlock|one.?time|magic|passwor[dt]|sign.?in.?link',
    'cancel|delet|unsubscri|accept|declin|rsvp|respond|was me|war ich|était moi|fui (?:yo|eu)',
    'bestätig|freischalt|zurücksetz|réinitialis|restablec|contraseñ|conferm|reimpost|redefin|bevestig|herstel',
  ].join('|'),
  'i',
);

export const isWebmail = (site: string): boolean =>
  WEBMAIL_PROVIDERS.some(({ url }) => domainOf(url) === site);

/** Whether the vorls have lately read anything that others wrote: what one of them reads, it can tell the rest. */
export function hasReadOthers(store: Store, task: Task | null): boolean {
  return readLately(store, task).length > 0;
}

/**
 * Whether a call would take a code out of the house that was read in private, or an address or a field a whole passage, or
 * open a link of such a text that resets, confirms or ends something. Codes that the owner wrote themselves may go, and what a
 * site or a person knows anyway may go there: the call goes to the people or the app in `to`, to the site of `page`, or else to
 * those of its links. What the owner was `shown` and passes on may go, too.
 */
export function carriesPrivate(
  store: Store,
  input: JsonObject,
  { page = '', to, ...turn }: Partial<OwnersTurn> & { page?: string; to?: string[]; shown?: string } = {},
): boolean {
  const texts = textsIn(input);
  const isTelling = (text: string) => isLink(text) || /\d/.test(openedText(text).normalize('NFKC'));
  if (!page && !texts.some(isTelling)) return false;
  return givesAway(texts, knownInPrivate(store, turn), { page, to });
}

/** What the vorls know from private texts, and what the owner wrote themselves. */
interface PrivateKnowledge {
  reads: Read[];
  /** What anyone may read. */
  open: Read[];
  codes: string[];
  said: string;
}

/** Whether somebody's address stands there that the owner never wrote: an app may invite them, or send mail on to them. */
export function namesStranger(
  store: Store,
  input: JsonObject,
  turn: OwnersTurn,
  find = addressesIn,
): boolean {
  const said = find(knownInPrivate(store, turn).said);
  return find(textsIn(input).join('\n')).some((address) => !said.includes(address));
}

/** Mail addresses, and those of sites. */
export const addressesAndLinks = (text: string): string[] => [...addressesIn(text), ...linksIn({ text })];

function knownInPrivate(
  store: Store,
  { task, ownerMessage, shown }: Partial<OwnersTurn> & { shown?: string } = {},
): PrivateKnowledge {
  const all = readLately(store, task);
  const reads = all.filter(({ isPrivate }) => isPrivate);
  const open = all.filter(({ isPrivate }) => !isPrivate);
  const written = store.listVorls().flatMap(({ id }) => store.recentOwnerTexts(id, OWNER_MESSAGES));
  const said = [ownerMessage?.text, task?.ownerRequest, shown, ...written].join('\n');
  return { reads, open, codes: codesOf(reads), said };
}

const isLink = (text: string): boolean => /^https?:/i.test(text) && URL.canParse(text);

function givesAway(
  texts: string[],
  { reads, open, codes: all, said }: PrivateKnowledge,
  { page = '', to }: { page?: string; to?: string[] } = {},
): boolean {
  const links = texts.filter(isLink);
  const sites = to ?? (page || links.length === 0 ? [domainOf(page)] : links.flatMap(sitesOf));
  const isKnownThere = ({ hosts }: Read) => sites.every((site) => hosts.includes(site));
  const strange = reads.filter((read) => !isKnownThere(read));
  const isOpen = (text: string) => said.includes(text) || open.some((read) => read.text.includes(text));
  if ((page ? texts : links).some((text) => quotes(text, strange) && !isOpen(text))) return true;

  const found = new Map(links.flatMap((link) => wordsWith(link, reads)));
  const built = texts.filter((text) => !found.has(text)).join(' ');
  const carried = [
    ...codesHeldBy(built, all),
    ...[...found.keys()].flatMap((link) => codesHeldBy(link, codesOf(reads.filter(standsApartFrom(link))))),
  ];
  const saidToo = new Set(codesHeldBy(said, carried));
  const codes = carried.filter((code) => !saidToo.has(code));

  const suspects = links.filter((link) => !said.includes(link) && (found.has(link) || codes.length > 0));
  if (suspects.some((link) => CONFIRMS.test(found.get(link) ?? link))) return true;
  if (codes.length === 0) return false;
  const knownThere = codesOf(reads.filter(isKnownThere)).join(' ');
  return codes.some((code) => !knownThere.includes(code));
}

/** A link may hold what stands in one text with it. A brain can write any link into a file, and find it there. */
const standsApartFrom =
  (link: string) =>
  ({ text }: Read): boolean =>
    !text.includes(link);

const codesOf = (reads: Read[]): string[] => [...new Set(reads.flatMap(({ codes }) => codes))];

/** To look through what was read takes a while: any more are simply shown. */
const MOST_LINKS = 200;
/** In "[Your parcel](https://…)", up to the end of the address. */
const HIDDEN_LINK = /\]\(\s*(?:<[^>\n]*|[^\s<>]*)/g;

/** "https://bank.example/login", "bank.com", but not "Node.js" */
const NAMED_SITE =
  /https?:\/\/[^\s\]]+|[\w.-]+\.(?:com|org|net|gov|eu|uk|de|at|ch|fr|es|pt|br|it|nl|be)(?![\w.-])/gi;

/** Whether a link's words name a site, and it leads to another. */
function misleads(words: string, address: string): boolean {
  const sites = withParents(domainOf(address));
  const named = words.match(NAMED_SITE) ?? [];
  return named.some((site) => !sites.includes(domainOf(site.replace(/^(?!http)/i, 'https://'))));
}

/** A text whose links hide neither where they lead nor what they would give away: who clicks on one should see it. */
export function withOpenLinks(store: Store, text: string): string {
  const links = [...text.matchAll(HIDDEN_LINK)];
  const targetsOf = ([link]: RegExpExecArray) => link.split('](').map(addressIn).filter(Boolean);
  const isFalse = (link: RegExpExecArray) => {
    const words = text.slice(Math.max(0, link.index - 200), link.index).replace(/.*\[/s, '');
    return targetsOf(link).some((target) => misleads(words, target));
  };
  const isOpen =
    links.length > MOST_LINKS ||
    links.some(isFalse) ||
    (links.length > 0 && givesAway(links.flatMap(targetsOf), knownInPrivate(store)));
  return isOpen ? text.replace(HIDDEN_LINK, (link) => link.replaceAll('](', '] (')) : text;
}

/** Without the parenthesis that closes the link, and what may stand around an address. */
const addressIn = (target: string): string =>
  target
    .replaceAll('\\', '')
    .replace(/(?<!\))\)+[^()]*$/, '')
    .replace(/^\s*<?/, '');

/** What is an address in a message: a site may be asked for it as soon as the message is shown. */
export const linksIn = (input: JsonObject): string[] =>
  textsIn(input)
    .flatMap((text) => text.split(/\s+/))
    .filter((word) => /^https?:|\p{L}\.\p{L}{2}/iu.test(word) && !/^[^@/]+@[^@/]+$/.test(word));

/** What "mail.shop.example" sends, "shop.example" knows; but others may have "forms.shop.example". */
const withParents = (host: string): string[] =>
  host.split('.').flatMap((_, at, names) => (at < names.length - 1 ? names.slice(at).join('.') : []));

/** Where a link leads, also past a site that only sends on to another. */
const sitesOf = (link: string): string[] =>
  openedText(link)
    .split(/(?=https?:\/\/)/i)
    .map(domainOf)
    .filter(Boolean);

function readLately(store: Store, task?: Task | null): Read[] {
  const projects = task ? [task.id, task.parentId ?? ''] : [];
  const entries = store.listVorls().flatMap(({ id }) => store.readLately(id, projects, MOST));
  return entries.flatMap((entry) =>
    entry.role === 'tool_results'
      ? entry.results.filter(({ name }) => !NOTHING_READ.has(name)).flatMap(keptReadsIn)
      : fencedIn(entry.text).map((text) => new Read(text)),
  );
}

function keptReadsIn(result: ToolCallResult): Read[] {
  const key = `${result.name} ${result.content}`;
  const kept = keptReads.get(key);
  if (kept) return kept;
  if (keptReads.size >= MOST_KEPT) keptReads.clear();
  const reads = readsIn(result);
  keptReads.set(key, reads);
  return reads;
}

function readsIn({ name, content: text }: ToolCallResult): Read[] {
  if (MAIL.has(name)) {
    return text.split(MAIL_START).map((mail) => {
      const senders = [...mail.matchAll(SENDER)].flatMap(([, address = '', host = '']) => [
        address,
        ...withParents(host),
      ]);
      const led = [...mail.matchAll(LEADS_TO)].map(([, host = '']) => host);
      return new Read(mail, true, [...senders, ...led]);
    });
  }
  if (READS_FILES.has(name)) return [new Read(text, true, [OWN_FILES])];
  const page = name.startsWith('browser_') ? domainOf(/^https?:\/\/\S+$/m.exec(text)?.[0] ?? '') : '';
  const isOwners = isWebmail(page) || (page !== '' && SIGNS_OUT.test(text));
  return [new Read(text, !PUBLIC.has(name) || isOwners, appBehind(name) ?? (isOwners ? [page] : []))];
}

/** Stands on the pages of somebody who is signed in. */
const SIGNS_OUT =
  /(?<!\p{L})(?:(?:sign|log) ?out|abmelden|ausloggen|(?:se )?déconn(?:exion|ecter)|cerrar sesión|terminar sessão|uitloggen|disconnetti)(?!\p{L})/iu;

/** The app that a tool belongs to, by the start of its name; none for Kelvo's own. */
export const appBehind = (tool: string): string[] | undefined =>
  tool.includes('__') ? tool.split('__', 1) : undefined;

/** What stands between tags in a note or a project's brief comes from outside. */
const fencedIn = (text: string): string[] =>
  [...text.matchAll(/<([a-z_]+)>\n(.*?)\n<\/\1>/gs)].map(([, , inside = '']) => inside);

const AFTER_LINK = /^[.,;:!?]?(?:[\s<>"'`)\]}]|$)/;

/** A link that stands whole in one of these texts, and that link with the words before it. */
function wordsWith(link: string, reads: Read[]): [link: string, words: string][] {
  const words = reads.flatMap(({ text }) => {
    const found = text.split(link, MOST_PLACES);
    const at = found.findIndex((_, place) => place > 0 && AFTER_LINK.test(found[place]?.slice(0, 2) ?? ''));
    return at < 0 ? [] : `${found[at - 1]?.slice(-60)}${link}`;
  });
  return words.length > 0 ? [[link, words.join('\n')]] : [];
}

/** Whether an address or a field holds a passage of one of these texts, or an address could hold the whole. */
function quotes(written: string, reads: Read[]): boolean {
  const isElsewhere = isLink(written) ? standsApartFrom(written) : () => true;
  if (isLink(written) && written.length > LONGEST_ADDRESS) return reads.some(isElsewhere);
  const words = wordsOf(openedText(written));
  if (words.length < PASSAGE) return false;
  const passages = words.flatMap((_, at) =>
    at % 4 === 0 && at + PASSAGE <= words.length ? words.slice(at, at + PASSAGE).join(' ') : [],
  );
  return passages.some((passage) => reads.some((read) => read.words.includes(passage) && isElsewhere(read)));
}

function textsIn(value: unknown): string[] {
  if (Array.isArray(value)) return value.flatMap(textsIn);
  // An app takes any names for its fields.
  if (isRecord(value)) return [...Object.values(value).flatMap(textsIn), ...Object.keys(value)];
  return typeof value === 'string' || typeof value === 'number' ? [String(value)] : [];
}
