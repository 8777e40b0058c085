// A document names as its sources only pages that its project really saw.

import type { Store } from '../../foundation/storage/store.ts';
import { collapseSpaces, domainOf, truncate } from '../../foundation/text/text.ts';
import type { DocumentSource, Task, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import { foundAddresses } from '../../tools/made-up-addresses.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { readsOthers } from '../../tools/what-was-read.ts';
import { DOCUMENT_LIMITS } from './documents.ts';

/** What other tools were given, a brain may have made up. */
const OPENS: ReadonlySet<string> = new Set<ToolName>([
  'read_page',
  'fetch_url',
  'browser_open',
  'add_listings',
]);

const ADDRESS = /https?:\/\/[^\s<>"'`\\]{1,2000}/gi;
const TRACKING = /^(?:utm_\w+|[a-z]*clid|gclsrc|mc_[ce]id|igshid|_ga)$/i;

/** A source as a brain names it. */
export interface NamedSource {
  url: string;
  title?: string;
}

/** The addresses of pages by what names them in any spelling, once with their query and once without. */
export type OpenedPages = ReadonlyMap<string, string>;

/**
 * The pages that a project opened, and those in what it was told or has read. Of the latter the site knows nothing yet, so an
 * address that a brain made up leads to the front page.
 */
export function pagesOpenedBy(store: Store, task: Task): OpenedPages {
  const session = store.getSessionForTask(task.id);
  const pages = new Map<string, string>();
  const leadsTo = foundAddresses(store, task);
  const note = (text: string, addressOf = (link: string) => link) => {
    for (const [address] of text.matchAll(ADDRESS)) {
      const link = withoutPunctuation(address);
      const page = pageOf(link);
      if (page) pages.set(withoutQuery(page), addressOf(withoutQuery(link))).set(page, addressOf(link));
    }
  };
  const transcripts = Array.from({ length: session ? session.epoch + 1 : 0 }, (_, epoch) =>
    store.getTranscript(session?.id ?? '', epoch),
  );
  for (const transcript of transcripts) for (const text of textsSeen(transcript)) note(text, leadsTo);
  for (const transcript of transcripts) for (const text of callsThatOpened(transcript)) note(text);
  return pages;
}

export function keepOpenedSources(
  sources: (NamedSource | string)[] | undefined,
  opened: OpenedPages,
): DocumentSource[] {
  const kept = new Map<string, DocumentSource>();
  for (const source of sources ?? []) {
    const { url, title = '' }: NamedSource = typeof source === 'string' ? { url: source } : source;
    const page = pageOf(url.trim());
    // What a brain puts behind it could tell the site anything.
    const found = opened.get(page ?? '');
    if (!page || !found || kept.has(found)) continue;
    // Nobody looks at an address in a title.
    const words = collapseSpaces(title.replaceAll('://', ' '));
    const shownTitle = truncate(words || domainOf(url.trim()), DOCUMENT_LIMITS.sourceTitle);
    kept.set(found, { title: shownTitle, url: found });
  }
  return [...kept.values()].slice(0, DOCUMENT_LIMITS.sources);
}

function textsSeen(transcript: TranscriptEntry[]): string[] {
  return transcript.flatMap((entry) => {
    if (entry.role === 'user') return [entry.text];
    if (entry.role !== 'tool_results') return [];
    return entry.results
      .filter(({ name, isError }) => !isError && readsOthers(name))
      .map(({ content }) => content);
  });
}

function callsThatOpened(transcript: TranscriptEntry[]): string[] {
  const results = transcript.flatMap((entry) => (entry.role === 'tool_results' ? entry.results : []));
  const answered = new Set(results.flatMap(({ callId, isError }) => (isError ? [] : callId)));
  const calls = transcript.flatMap((entry) => (entry.role === 'assistant' ? entry.toolCalls : []));
  return calls
    .filter(({ id, name }) => answered.has(id) && OPENS.has(name))
    .map(({ input }) => String(input.url));
}

/** A page's host, path and query without what differs from link to link; null for what is no web address. */
function pageOf(address: string): string | null {
  const url = /^https?:/i.test(address) ? URL.parse(address) : null;
  if (!url) return null;
  const query = new URLSearchParams([...url.searchParams].filter(([name]) => !TRACKING.test(name)));
  query.sort();
  const path = url.pathname.replace(/(?<!\/)\/+$/, '');
  return `${url.host.replace(/^www\./, '')}${path}${query.size > 0 ? `?${query}` : ''}`;
}

function withoutQuery(page: string): string {
  return page.replace(/[?#].*/s, '');
}

/** An address in a sentence or a Markdown link, without the marks behind it; brackets of its own stay. */
function withoutPunctuation(address: string): string {
  let strayBrackets = address.split(')').length - address.split('(').length;
  let end = address.length;
  for (; end > 0; end--) {
    const mark = address.charAt(end - 1);
    if (mark === ')' && strayBrackets > 0) strayBrackets--;
    else if (!'.,;:!?*_~]}|'.includes(mark)) break;
  }
  return address.slice(0, end);
}
