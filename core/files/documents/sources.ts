// A document names as its sources only pages that its project really saw.

import type { Store } from '../../foundation/storage/store.ts';
import { collapseSpaces, domainOf, truncate } from '../../foundation/text/text.ts';
import type { DocumentSource, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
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

/** The pages in what the owner wrote, in what tools have read, and in the calls that got those answers. */
export function pagesOpenedBy(store: Store, taskId: string): OpenedPages {
  const session = store.getSessionForTask(taskId);
  const pages = new Map<string, string>();
  for (let epoch = 0; session && epoch <= session.epoch; epoch++) {
    for (const text of textsSeen(store.getTranscript(session.id, epoch))) {
      for (const [address] of text.matchAll(ADDRESS)) {
        const link = withoutPunctuation(address);
        const page = pageOf(link);
        if (page) pages.set(withoutQuery(page), withoutQuery(link)).set(page, link);
      }
    }
  }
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
    if (!page || !found || kept.has(page)) continue;
    const shownTitle = truncate(collapseSpaces(title) || domainOf(url.trim()), DOCUMENT_LIMITS.sourceTitle);
    kept.set(page, { title: shownTitle, url: found });
  }
  return [...kept.values()].slice(0, DOCUMENT_LIMITS.sources);
}

function textsSeen(transcript: TranscriptEntry[]): string[] {
  const results = transcript.flatMap((entry) => (entry.role === 'tool_results' ? entry.results : []));
  const answers = results.filter(({ isError }) => !isError);
  const answered = new Set(answers.map(({ callId }) => callId));
  return [
    ...answers.filter(({ name }) => readsOthers(name)).map(({ content }) => content),
    ...transcript.flatMap((entry) => {
      if (entry.role === 'user') return [entry.text];
      if (entry.role !== 'assistant') return [];
      return entry.toolCalls
        .filter(({ id, name }) => answered.has(id) && OPENS.has(name))
        .map(({ input }) => JSON.stringify(input));
    }),
  ];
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
