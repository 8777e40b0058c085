// What vorls read lately that others wrote, and who knows it anyway.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import type {
  AssistantEntry,
  SessionRecord,
  Task,
  ToolCallResult,
  TranscriptEntry,
} from '../foundation/vocabulary/records.ts';
import { WEBMAIL_PROVIDERS } from '../foundation/vocabulary/webmail-providers.ts';
import type { ToolName } from './tool-names.ts';

/** Stands before a page that anybody can read, though the vorl has a login for its site. */
export const WITHOUT_LOGIN =
  "You aren't signed in on this page. If this needs the account there, go on from the site's front page; if you aren't signed " +
  'in there either, use browser_login on its sign-in page, or open the front page with signed_in.';

/** How far back it is looked, in each chat and project. */
const MOST = { projects: 12, entries: 200 };
/** Phone numbers, and the numbers of books: they open nothing. */
const OPENS_NOTHING = new RegExp(
  [
    '\\+\\d[\\d ()/-]{7,}\\d',
    '(?<!\\d[ /-]?)0[1-9]\\d{1,3}[ /-]\\d[\\d /-]{4,9}\\d(?![ /-]?\\d)',
    '(?<!\\d[ /-]?)\\d{3} \\d{3} \\d{3}(?![ /-]?\\d)',
    '(?<!\\d[ -]?)97[89](?:[ -]?\\d){10}(?![ -]?\\d)',
  ].join('|'),
  'g',
);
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

const FILES: ReadonlySet<string> = new Set<ToolName>(['files_read', 'read_attachment', 'read_document']);

/** Their answers say which page it is. */
const IS_PAGE: ReadonlySet<string> = new Set<ToolName>(['fetch_url', 'read_page']);

const AROUND_LINK = /[\s<>"'`)\]}]+|\/\//;
const LEADS_IN = /\.[\p{L}\d-]+(?::\d+)?[/?]./u;
const SITE = /(?<![\p{L}\d-])(?:[\p{L}\d-]+\.)+[\p{L}\d-]+/gu;

/**
 * Who wrote a text: a page, or people and machines to the owner. Files may be the owner's, or a vorl's that were looked
 * through. What it could have written just so has no such mark.
 */
type Author = 'page' | 'letter' | 'file';

/** A text that a brain has before it. What is looked for in it is kept: it is looked through again at each call. */
export class Read {
  readonly text: string;
  readonly isPrivate: boolean;
  /** They know what is in it: a mail is from them or from there, or it was read there, or an app told it. */
  readonly hosts: string[];
  readonly author?: Author;
  #codes?: string[];
  #words?: string;
  #sites?: Set<string>;
  #links?: string[];
  #letters?: string;
  /** What brains wrote before anybody else did. */
  wrote: string[] = [];

  constructor(text: string, isPrivate = true, hosts: string[] = [], author?: Author) {
    this.text = text;
    this.isPrivate = isPrivate;
    this.hosts = hosts;
    this.author = author;
  }

  /** Whether a brain may have brought an address in: "Nothing found for evil.example/?q=445566" */
  isEcho(address: string): boolean {
    const letters = lettersOf(address);
    return this.wrote.some((written) => written.includes(letters));
  }

  get letters(): string {
    this.#letters ??= lettersOf(this.text);
    return this.#letters;
  }

  get codes(): string[] {
    this.#codes ??= codesIn(this.text.replace(OPENS_NOTHING, '|'));
    return this.#codes;
  }

  get words(): string {
    this.#words ??= wordsOf(this.text).join(' ');
    return this.#words;
  }

  /** The sites that it names. */
  get sites(): Set<string> {
    this.#sites ??= new Set(this.text.match(SITE)?.map((site) => site.toLowerCase().replace(/^www\./, '')));
    return this.#sites;
  }

  /** All that could be an address past a front page, from the name of its site on. */
  get links(): string[] {
    this.#links ??= this.text.split(AROUND_LINK).filter((part) => LEADS_IN.test(part));
    return this.#links;
  }
}

/** What was looked through last, by the tool's name and its answer. */
let keptReads = new Map<string, Read[]>();

const MAIL: ReadonlySet<string> = new Set<ToolName>(['mail_read', 'mail_search']);
/** Where each mail of a list begins. */
const MAIL_START = /^(?=\d+\. id: )/m;
/** Stands first. A name before it can hold another address: "eve@evil.example via Pay <service@pay.example>" */
const SENDER = /^(?:Email from |.* id: .*\n {3})(?:.*<)?([\w.%+-]{1,64}@([\w.-]+))/;

export const isWebmail = (site: string): boolean =>
  WEBMAIL_PROVIDERS.some(({ url }) => domainOf(url) === site);

/** What "mail.shop.example" sends, "shop.example" knows; but others may have "forms.shop.example". */
export const withParents = (host: string): string[] =>
  host.split('.').flatMap((_, at, names) => (at < names.length - 1 ? names.slice(at).join('.') : []));

export function readLately(store: Store, task?: Task | null): Read[] {
  const projects = task ? [task.id, task.parentId ?? ''] : [];
  const vorls = store.listVorls();
  const entries = vorls.flatMap(({ id }) => store.readLately(id, projects, MOST));
  const signedIn = vorls.flatMap(({ id }) => sitesSignedInTo(store, id));
  const kept = new Map<string, Read[]>();
  const wrote = vorls.flatMap(({ id }) => store.getKvList<string>(ROW_KEYS.madeUp + id));
  const reads = entries.flatMap((entry) => {
    if (entry.role !== 'tool_results') return fencedIn(entry.text).map((text) => new Read(text));
    return entry.results
      .filter(({ name }) => !NOTHING_READ.has(name))
      .flatMap((result) => {
        const key = `${result.name} ${signedIn} ${result.content}`;
        const found = keptReads.get(key) ?? readsIn(result, signedIn);
        kept.set(key, found);
        if (!SEARCHES.has(result.name)) for (const read of found) read.wrote = wrote;
        return found;
      });
  });
  keptReads = kept;
  return reads;
}

const MOST_WRITTEN = 3000;
/** These find what is there, and repeat nothing. */
const SEARCHES: ReadonlySet<string> = new Set<ToolName>(['search_web', 'find_images', 'find_products']);

const lettersOf = (text: string): string => text.toLowerCase().replace(/[^\p{L}\p{N}]+/gu, '');

/** Keeps each address that a brain writes and has read nowhere: a site, an app or Kelvo itself may repeat it. */
export function noteWritten(
  store: Store,
  { vorlId, taskId }: SessionRecord,
  entries: TranscriptEntry[],
): void {
  const written = new Set(entries.flatMap((entry) => (entry.role === 'assistant' ? addressesIn(entry) : [])));
  if (written.size === 0) return;
  const key = ROW_KEYS.madeUp + vorlId;
  const known = store.getKvList<string>(key);
  for (const letters of known) written.delete(letters);
  if (written.size === 0) return;
  const reads = readLately(store, store.getTask(taskId ?? ''));
  const madeUp = [...written].filter((letters) => !reads.some((read) => read.letters.includes(letters)));
  if (madeUp.length > 0) store.setKvJson(key, [...known, ...madeUp].slice(-MOST_WRITTEN));
}

/** Of a page that it wants to open without the site: it may guess one, and find it then. */
function addressesIn({ text, toolCalls }: AssistantEntry): string[] {
  const textsIn = (value: unknown, isOwn: boolean): string[] => {
    if (typeof value === 'string') return [value];
    if (typeof value !== 'object' || value === null) return [];
    return Object.entries(value).flatMap(([key, part]) =>
      isOwn && key === 'url'
        ? [String(part).replace(/^\s*https?:\/\/[^/?#]*/i, '')]
        : [key, ...textsIn(part, isOwn)],
    );
  };
  const called = toolCalls.flatMap(({ name, input }) => [name, ...textsIn(input, !appBehind(name))]);
  return (
    [text, ...called]
      .flatMap((each) => each.normalize('NFKC').split(/\s+/))
      .filter((part) => /[.。%].*[/?#%]|[/?#%].*[.。%]/.test(part))
      // A site may leave out tags, or show what they stand for.
      .flatMap((part) => [part, openedText(part)])
      .flatMap((part) => [part, part.replace(/<[^>]*>/g, '')])
      .map(lettersOf)
  );
}

/** Also those that it has a login for, and unless it has to be `certain`, all that sign-in windows have shown. */
export const sitesSignedInTo = (store: Store, vorlId: string, certain = false): string[] => [
  ...store
    .getKvList<{ site: string; signedInAt?: string[] }>(ROW_KEYS.signedIn + vorlId)
    .filter(({ signedInAt }) => !certain || signedInAt?.length !== 0)
    .map(({ site }) => site),
  ...store.listSecrets(vorlId).map(({ origin }) => domainOf(origin ?? '')),
];

/** Whether a brain has anything before it that others wrote. Until then, what it writes is its owner's or its own. */
export const hasRead = (store: Store, task?: Task | null): boolean => readLately(store, task).length > 0;

function readsIn({ name, content: text, isError }: ToolCallResult, signedIn: string[]): Read[] {
  if (MAIL.has(name)) {
    if (isError) return [new Read(text)];
    // Who writes a mail could begin a line of it like a list.
    const mails = name === ('mail_read' satisfies ToolName) ? [text] : text.split(MAIL_START);
    return mails.map((mail) => {
      const [, address = '', host = ''] = SENDER.exec(mail) ?? [];
      return new Read(mail, true, [address, ...withParents(host)].filter(Boolean), 'letter');
    });
  }
  const isBrowser = name.startsWith('browser_');
  const isPage = isBrowser || IS_PAGE.has(name);
  const page = isPage ? domainOf(/^https?:\/\/\S+$/m.exec(text)?.[0] ?? '') : '';
  const isKnown =
    !text.startsWith(WITHOUT_LOGIN) && withParents(page).some((site) => signedIn.includes(site));
  const isSignedIn = isKnown || SIGNS_OUT.test(text);
  const isOwners = isBrowser && (isWebmail(page) || (page !== '' && isSignedIn));
  const isLetter = name.startsWith('whatsapp_') || appBehind(name) !== undefined || isWebmail(page);
  const isOwnError = isError && appBehind(name) === undefined;
  const author = isOwnError
    ? undefined
    : isLetter
      ? 'letter'
      : PUBLIC.has(name)
        ? 'page'
        : FILES.has(name)
          ? 'file'
          : undefined;
  const isPrivate = !PUBLIC.has(name) || isOwners;
  return [new Read(text, isPrivate, appBehind(name) ?? (page ? [page] : []), author)];
}

/** Stands on many pages of somebody who is signed in, in whichever way. */
export const SIGNS_OUT =
  /(?<!\p{L})(?:(?:sign|log) ?out|abmelden|ausloggen|(?:se )?déconn(?:exion|ecter)|cerrar sesión|terminar sessão|uitloggen|disconnetti)(?!\p{L})/iu;

/** The app that a tool belongs to, by the start of its name; none for Kelvo's own. */
export const appBehind = (tool: string): string[] | undefined =>
  tool.includes('__') ? tool.split('__', 1) : undefined;

/** What stands between tags in a note or a project's brief comes from outside. */
const fencedIn = (text: string): string[] =>
  [...text.matchAll(/<([a-z_]+)>\n(.*?)\n<\/\1>/gs)].map(([, , inside = '']) => inside);
