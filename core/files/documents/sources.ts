// A document names as its sources only pages that its project really saw.

import type { Store } from '../../foundation/storage/store.ts';
import { collapseSpaces, domainOf, truncate } from '../../foundation/text/text.ts';
import type { DocumentSource, Task } from '../../foundation/vocabulary/records.ts';
import { toolCallsIn, toolResultsIn } from '../../foundation/vocabulary/transcript.ts';
import { foundAddresses } from '../../tools/made-up-addresses.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { addressOf } from '../../tools/what-was-read.ts';
import { DOCUMENT_LIMITS } from './documents.ts';

/** What other tools were given, a brain may have made up. */
const OPENS: ReadonlySet<string> = new Set<ToolName>(['read_page', 'fetch_url', 'add_listings']);

const TRACKING = /^(?:utm_\w+|[a-z]*clid|gclsrc|mc_[ce]id|igshid|_ga)$/i;

/** A source as a brain names it. */
export interface NamedSource {
  url: string;
  title?: string;
}

/** The addresses of pages by what names them in any spelling, once with their query and once without. */
export type OpenedPages = ReadonlyMap<string, string>;

/**
 * The pages that a project and its helpers opened, and those of which a search told them something. What others only link to, or
 * name as their own source, nobody has looked at.
 */
export function pagesOpenedBy(store: Store, task: Task): OpenedPages {
  const pages = new Map<string, string>();
  const note = (link: string, leadsTo = (found: string) => found) => {
    const page = pageOf(link);
    if (page) pages.set(withoutQuery(page), leadsTo(withoutQuery(link))).set(page, leadsTo(link));
  };
  const helpers = store.listTasks(task.vorlId).filter(({ parentId }) => parentId === task.id);
  const entries = [task, ...helpers].flatMap(({ id }) => store.getTaskTranscript(id));
  const results = toolResultsIn(entries).filter(({ isError }) => !isError);
  // Of a search's results the sites know nothing yet.
  const found = foundAddresses(store, task);
  const searches = results.filter(({ name }) => name === ('search_web' satisfies ToolName));
  for (const { content } of searches)
    for (const row of content.split(/\n+(?=\d+\. )/)) note(addressOf(row), found);
  for (const { name, content } of results) if (name.startsWith('browser_')) note(addressOf(content));
  const answered = new Set(results.map(({ callId }) => callId));
  for (const { id, name, input } of toolCallsIn(entries))
    if (answered.has(id) && OPENS.has(name)) note(String(input.url));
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
