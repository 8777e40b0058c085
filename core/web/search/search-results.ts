// What search engines answer, as results.

import {
  attributesOf,
  classesOf,
  type HtmlToken,
  type OpenTag,
  tokenizeHtml,
} from '../../foundation/text/html/html-tokens.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { collapseSpaces, decodeEntities, truncate } from '../../foundation/text/text.ts';

export interface SearchResult {
  title: string;
  url: string;
  snippet: string;
}

export function readBravesAnswer(answer: string): SearchResult[] {
  // Broken JSON throws, which WebSearch takes for no answer.
  const { web } = JSON.parse(answer);
  const found: unknown[] = Array.isArray(web?.results) ? web.results : [];
  // A missing address becomes the text “undefined”, which cleaned drops because it isn't a web
  // address.
  return cleaned(
    found.flatMap((result) =>
      isRecord(result)
        ? { url: String(result.url), title: plain(result.title), snippet: plain(result.description) }
        : [],
    ),
  );
}

/** Brave marks the words that were looked for. */
function plain(html: unknown): string {
  return textOf(tokenizeHtml(String(html ?? '')));
}

/** Reads the pages of DuckDuckGo and Bing, in which each result has its link in a heading and its text behind it. */
export function readResultPage(html: string): SearchResult[] {
  const page = tokenizeHtml(html);
  return cleaned(
    page.flatMap((token, at) => {
      if (token.type !== 'open' || !beginsResult(token)) return [];
      // What follows it may be an advertisement.
      const result = elementAt(page, at);
      // Both link and title come from the heading, so a link in front of it is passed over.
      const heading = elementIn(result, ({ name }) => name === 'h2');
      const link = heading.find((token) => token.type === 'open' && token.name === 'a');
      // An empty href resolves to DuckDuckGo itself, names no target and so drops the result.
      const url = link?.type === 'open' && behindTheEngine(attributesOf(link).get('href') ?? '');
      return url ? { url, title: textOf(heading), snippet: textOf(elementIn(result, beginsSnippet)) } : [];
    }),
  );
}

function beginsResult(tag: OpenTag): boolean {
  const classes = classesOf(attributesOf(tag));
  // “b_algo” marks Bing's results, “result” on a div DuckDuckGo's.
  return classes.includes('b_algo') || (classes.includes('result') && tag.name === 'div');
}

function beginsSnippet(tag: OpenTag): boolean {
  return tag.name === 'p' || classesOf(attributesOf(tag)).includes('result__snippet');
}

function elementIn(tokens: HtmlToken[], begins: (tag: OpenTag) => boolean): HtmlToken[] {
  const from = tokens.findIndex((token) => token.type === 'open' && begins(token));
  // An empty list reads as empty text: a missing snippet is allowed, a missing heading isn't.
  return from < 0 ? [] : elementAt(tokens, from);
}

/**
 * Returns the tokens from an opening tag up to its closing one, which is left out. Only tags of
 * the same name count: for div, div, /div, /div the depth runs 1, 2, 1, 0. An element that never
 * closes reaches to the end.
 */
function elementAt(tokens: HtmlToken[], from: number): HtmlToken[] {
  const first = tokens[from];
  let depth = 0;
  const length = tokens.slice(from).findIndex((token) => {
    if (token.type === 'text' || first?.type === 'text' || token.name !== first?.name) return false;
    depth += token.type === 'open' ? 1 : -1;
    return depth === 0;
  });
  return tokens.slice(from, length < 0 ? undefined : from + length);
}

function textOf(tokens: HtmlToken[]): string {
  // Joined before decoding and without spaces, so marked parts of a word stay together.
  return collapseSpaces(
    decodeEntities(tokens.map((token) => (token.type === 'text' ? token.text : '')).join('')),
  );
}

/** The engines count who follows a link by leading through themselves; what leads nowhere else is an advertisement. */
function behindTheEngine(href: string): string | null {
  const url = URL.parse(href, 'https://duckduckgo.com');
  // Links to other hosts are returned as they stand.
  if (!url || !/(?:^|\.)(?:duckduckgo|bing)\.com$/.test(url.hostname)) return url?.href ?? null;
  // Bing's target is base64url behind “a1”; atob needs “+” and “/” back in place of “-” and “_”.
  const [, coded] = /^a1([\w-]+)$/.exec(url.searchParams.get('u') ?? '') ?? [];
  return url.searchParams.get('uddg') ?? (coded ? atob(coded.replace(/-/g, '+').replace(/_/g, '/')) : null);
}

function cleaned(results: SearchResult[]): SearchResult[] {
  // Of results with one address the last stays, at the first one's place.
  const pages = new Map(results.map((result) => [result.url, result]));
  return [...pages.values()]
    .filter(({ url, title }) => title && /^https?:\/\//.test(url))
    .map(({ url, title, snippet }) => ({
      url,
      title: truncate(title, 200),
      snippet: truncate(snippet, 400),
    }));
}
