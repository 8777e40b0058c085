// What vorls read lately that others wrote, and who knows it anyway.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import { codesLeftOut, maybeCodesIn } from '../foundation/text/left-out-codes.ts';
import { addressesOf } from '../foundation/text/markdown/plain-links.ts';
import { isPrivateHostname } from '../foundation/text/private-hosts.ts';
import { siteOf, siteOfHost } from '../foundation/text/sites.ts';
import { domainOf, wordsOf } from '../foundation/text/text.ts';
import type { Task, ToolCallResult } from '../foundation/vocabulary/records.ts';
import { WEBMAIL_PROVIDERS } from '../foundation/vocabulary/webmail-providers.ts';
import { isGreatHost } from './great-sites.ts';
import type { ToolName } from './tool-names.ts';
import { Links } from './web-links.ts';

/** Stands before a page that opened with the vorl's logins, so whatever it says may be for its owner alone. */
export const WITH_LOGIN = 'This page was opened with your logins.';

/** Stands, with what the owner noted, before the answer of a call that waited for their yes. */
export const APPROVED = 'The owner approved this action.';

/** Stands before a page that anybody can read, though the vorl has a login for its site. */
export const WITHOUT_LOGIN =
  "You aren't signed in on this page. If this needs the account there, go on from the site's front page; if you aren't signed " +
  'in there either, use browser_login on its sign-in page, or open the front page with signed_in.';

/** Stands before a file that a vorl may have written: it finds nothing in there. */
export const BY_A_VORL = 'A vorl may have written this. ';

/** Stands before what a search found by words that may be private: which page that is could tell its site. */
export const BY_OTHER_WORDS =
  "You searched for more than their own words, so links to these pages lead to their sites' front pages. ";

/** Before a message in a chat that came from nobody else */
export const SENT_BY_OWNER = "sent from your owner's account";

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

const SEARCHES: ReadonlySet<string> = new Set<ToolName>([
  'find_businesses',
  'find_images',
  'find_products',
  'search_web',
]);

const LETTERS: ReadonlySet<string> = new Set<ToolName>(['whatsapp_read_chat', 'whatsapp_unread']);

const FILES: ReadonlySet<string> = new Set<ToolName>(['files_read', 'read_attachment', 'read_document']);

/** What these show may be loaded from anywhere, or just what the vorl wants to be shown. */
const WORKSPACE: ReadonlySet<string> = new Set<ToolName>(['read_file', 'run_command']);

/** Their answers say which page it is. */
const IS_PAGE: ReadonlySet<string> = new Set<ToolName>(['fetch_url', 'read_page']);

/**
 * Who wrote a text: pages, or people and machines to the owner. What an app tells or a file holds may be anybody's, also a vorl's. An
 * error or an answer of Kelvo's, which has no such mark, often repeats what it was asked.
 */
export type Author = 'page' | 'search' | 'letter' | 'app' | 'file' | 'workspace';

/** A text that a brain has before it. What is looked for in it is kept: it is looked through again at each call. */
export class Read {
  readonly text: string;
  readonly isPrivate: boolean;
  /** They know what is in it: a mail is from them or from there, or it was read there, or an app told it, by that tool. */
  readonly hosts: string[];
  readonly author?: Author;
  #codes?: string[];
  #loginCodes?: string[];
  #maybeCodes?: string[];
  #words?: string;
  #links?: Links;

  /** What of it can make an address found */
  readonly #offered: string;

  constructor(text: string, isPrivate = true, hosts: string[] = [], author?: Author, offered = text) {
    this.text = text;
    this.#offered = offered;
    this.isPrivate = isPrivate;
    this.hosts = hosts;
    this.author = author;
  }

  get codes(): string[] {
    this.#codes ??= codesIn(this.text.replace(OPENS_NOTHING, '|'));
    return this.#codes;
  }

  /** Those that a brain gets only if its owner asks for one. */
  get loginCodes(): string[] {
    this.#loginCodes ??= codesLeftOut(this.text);
    return this.#loginCodes;
  }

  /** All that could be one, whatever it is called */
  get maybeCodes(): string[] {
    this.#maybeCodes ??= maybeCodesIn(this.text);
    return this.#maybeCodes;
  }

  get words(): string {
    this.#words ??= wordsOf(this.text).join(' ');
    return this.#words;
  }

  get links(): Links {
    this.#links ??= new Links(this.#offered);
    return this.#links;
  }

  hasMailbox = (address: string): boolean => this.#offered.toLowerCase().includes(address.toLowerCase());
}

/** Whether strangers wrote it: a page, or a letter. */
export const isByOthers = ({ author }: Read): boolean => /^(?:page|search|letter)$/.test(author ?? '');

/** What was looked through last, by the tool's name and its answer. */
let keptReads = new Map<string, Read[]>();

const MAIL: ReadonlySet<string> = new Set<ToolName>(['mail_read', 'mail_search']);
/** Where each mail of a list begins. */
const MAIL_START = /^(?=\d+\. id: )/m;
/** Stands first. A name before it can hold another address: "eve@evil.example via Pay <service@pay.example>" */
const SENDER =
  /^(?:Email from |.* id: .*\n {3})(?:.*<)?([^\s@<>]{1,64})@([^\s<>,;]+)>?( \((?:in spam|maybe forged)\))?/;
/** Stands behind a sender whom the mailbox itself doubts. */
export const IN_SPAM = ' (in spam)';
/** Or who may be somebody else */
export const MAYBE_FORGED = ' (maybe forged)';

export const isWebmail = (site: string): boolean =>
  WEBMAIL_PROVIDERS.some(({ url }) => domainOf(url) === site);

/** What "mail.shop.example" sends, "shop.example" knows; but others may have "forms.shop.example". */
export const withParents = (host: string): string[] =>
  host.split('.').flatMap((_, at, names) => (at < names.length - 1 ? names.slice(at).join('.') : []));

/** The newest first. */
export function readLately(store: Store, task?: Task | null): Read[] {
  const projects = task ? [task.id, task.parentId ?? ''] : [];
  const vorls = store.listVorls();
  const entries = vorls.flatMap(({ id }) => store.readLately(id, projects, MOST));
  const signedIn = vorls.flatMap(({ id }) => sitesSignedInTo(store, id));
  const kept = new Map<string, Read[]>();
  const reads = entries.flatMap((entry) => {
    if (entry.role !== 'tool_results') return fencedIn(entry.text).map((text) => new Read(text));
    return entry.results
      .filter(({ name }) => !NOTHING_READ.has(name))
      .toReversed()
      .flatMap((result) => {
        const key = `${result.name} ${result.isError} ${signedIn} ${result.content}`;
        const found = keptReads.get(key) ?? readsIn(result, signedIn);
        kept.set(key, found);
        return found;
      });
  });
  keptReads = kept;
  const sent = projects.map((id) => store.getKv(ROW_KEYS.triggerPayload + id) ?? '').filter(Boolean);
  return [...sent.map((text) => new Read(text, true, [], 'letter')), ...reads];
}

/** With the hosts where that was, and where it has a login for. Unless it has to be `certain`, also all that sign-in windows have shown. */
export const sitesSignedInTo = (store: Store, vorlId: string, certain = false): string[] => [
  ...store
    .getKvList<{ site: string; signedInAt?: string[] }>(ROW_KEYS.signedIn + vorlId)
    .filter(({ signedInAt }) => !certain || signedInAt?.length !== 0)
    .flatMap(({ site, signedInAt = [] }) => [site, ...signedInAt.map(domainOf)]),
  ...store.listSecrets(vorlId).map(({ origin }) => domainOf(origin ?? '')),
];

const IN_CHAT = /^Messages from [“"](.{1,80}?)[”"]/;
/** What a chat is called that was opened */
export const chatOf = ({ author, text }: Read): string | undefined =>
  author === 'letter' ? IN_CHAT.exec(text)?.[1] : undefined;

/** What a tool said, without what stands before that after a yes */
export const answerIn = (content: string): string =>
  content.startsWith(APPROVED) ? content.replace(/^.*?\n\n/s, '') : content;

export function readsIn({ name, content, isError }: ToolCallResult, signedIn: string[]): Read[] {
  const text = answerIn(content);
  if (MAIL.has(name)) {
    if (isError) return [new Read(text)];
    // Who writes a mail could begin a line of it like a list. Below the list stands what became of the search.
    const mails =
      name === ('mail_read' satisfies ToolName)
        ? [text]
        : text.replace(/<\/emails>.*/s, '').split(MAIL_START);
    return mails.map((mail) => {
      const [, name, at, mark] = SENDER.exec(mail) ?? [];
      if (mark === IN_SPAM) return new Read(mail, true, ['your spam folder'], 'letter');
      if (mark)
        return new Read(mail, true, [`a mail in the name of ${name}@${at} that may be forged`], 'letter');
      // "post.exampleé.com" isn't "post.example", and "pоst.example" with a Russian letter looks like it: both are "xn--…".
      const host = domainOf(`https://${at}`);
      return new Read(mail, true, at && host ? [`${name}@${host}`, ...withParents(host)] : [], 'letter');
    });
  }
  const app = appBehind(name);
  if (app) return [new Read(text, true, [...app, name], isError ? undefined : 'app')];
  const isBrowser = name.startsWith('browser_');
  // What other sites show in its frames
  const [own = '', ...frames] = isBrowser ? text.split(/(?<=<\/page>\n)(?=<page>\n)/) : [];
  const mark = own.startsWith(WITH_LOGIN) ? `${WITH_LOGIN}\n` : '';
  if (frames.length > 0)
    return [own, ...frames.map((frame) => mark + frame)].flatMap((content) =>
      readsIn({ callId: '', name, content, isError }, signedIn),
    );
  const address = isBrowser || IS_PAGE.has(name) ? addressOf(text) : '';
  const page = domainOf(address);
  // Many sites have a host of their own for signing in.
  const isKnown = page !== '' && signedIn.some((host) => siteOfHost(host) === siteOf(address));
  const isOwners =
    (page !== '' && isPrivateHostname(page)) ||
    (isBrowser && (isWebmail(page) || text.startsWith(WITH_LOGIN)));
  // A page that was in the way is told as an error.
  const author = isError && !(isBrowser && page) ? undefined : authorOf(name, page);
  // There a vorl may look up and write what it likes, and the page repeat it. Its list of links is the site's own.
  const isTold = author === 'page' && (isKnown || isGreatHost(page));
  let offered = isTold ? (text.split('\nLinks:\n').slice(1).at(-1) ?? '') : text;
  if (WORKSPACE.has(name) || [BY_A_VORL, BY_OTHER_WORDS].some((mark) => text.includes(mark))) offered = '';
  if (name === ('read_document' satisfies ToolName)) offered = linksOfVorl(text);
  return [new Read(text, !PUBLIC.has(name) || isOwners, page ? [page] : [], author, offered)];
}

/** In what a vorl has said or handed in, only whole addresses were looked at. */
export const linksOfVorl = (text: string): string => addressesOf(text).join('\n');

/** Of a page that was opened */
export const addressOf = (text: string): string => /^https?:\/\/\S+$/m.exec(text)?.[0] ?? '';

/** Whether all that a tool answers is a site's: neither a skill, nor what came of a login. */
export const isOfWeb = (tool: string): boolean =>
  PUBLIC.has(tool) && !/^(?:browser_login|use_skill)$/.test(tool);

/** Whether a tool answers with what others wrote, and not with what a vorl has written or worked out. */
export const readsOthers = (tool: string): boolean =>
  [PUBLIC, LETTERS, FILES, MAIL].some((tools) => tools.has(tool)) || appBehind(tool) !== undefined;

function authorOf(tool: string, page: string): Author | undefined {
  if (LETTERS.has(tool) || isWebmail(page)) return 'letter';
  if (FILES.has(tool)) return 'file';
  if (WORKSPACE.has(tool)) return 'workspace';
  if (SEARCHES.has(tool)) return 'search';
  return PUBLIC.has(tool) ? 'page' : undefined;
}

/** The app that a tool belongs to, by the start of its name; none for Kelvo's own. */
export const appBehind = (tool: string): string[] | undefined =>
  tool.includes('__') ? tool.split('__', 1) : undefined;

/** What stands between tags in a note or a project's brief may come from outside, or be a brain's own. */
const fencedIn = (text: string): string[] =>
  [...text.matchAll(/<([a-z_]+)>\n(.*?)\n<\/\1>/gs)].map(([, , inside = '']) => inside);
