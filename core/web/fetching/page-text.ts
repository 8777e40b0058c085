// A web page as plain text, for a reader who can't see it.

import {
  attributesOf,
  type HtmlToken,
  type OpenTag,
  tokenizeHtml,
} from '../../foundation/text/html/html-tokens.ts';
import { PRICE } from '../../foundation/text/prices.ts';
import { collapseSpaces, decodeEntities, wordSet } from '../../foundation/text/text.ts';

export interface PageText {
  title: string;
  text: string;
  links: PageLink[];
}

export interface PageLink {
  text: string;
  url: string;
}

/** Or struck out. */
const NEVER_SHOWN = wordSet(
  's del strike script style template noscript svg iframe object canvas select textarea title',
);
/** Around the page's own content, and the same on every page of a site. */
const SURROUNDINGS = wordSet('nav footer aside dialog button');
/** Offers beside the text have prices, too. */
const MOST_SMALL_PRINT = 10;
/** With less than this left, the content must stand in what was taken for its surroundings. */
const SHORTEST_CONTENT = 200;

/** Far more than a page that people read has. */
const MOST_TOKENS = 100_000;
const MOST_LINKS = 100;

const LINES = wordSet(
  'address article blockquote br caption dd details div dl dt fieldset figcaption figure footer form h1 h2 h3 h4 h5 h6 ' +
    'header hr li main nav ol option p pre section summary table tbody tfoot thead tr ul',
);
const STARTS = new Map([
  ['h1', '# '],
  ['h2', '## '],
  ['h3', '### '],
  ['li', '- '],
  ['td', ' | '],
  ['th', ' | '],
  // "12⁹⁹ €" isn't 1299.
  ['sup', ' '],
]);

/** `address` is where the page was found, for links that are written from there. */
export function readPage(html: string, address?: string): PageText {
  const tokens = tokenizeHtml(html, MOST_TOKENS);
  const shown = without(tokens, NEVER_SHOWN);
  const content = without(withNotes(shown), SURROUNDINGS);
  const text = textOf(content);
  const hasContent = text.length >= SHORTEST_CONTENT;
  return {
    title: titleOf(tokens),
    text: hasContent ? [text, ...smallPrint(textOf(shown), text)].join('\n') : textOf(shown),
    links: linksIn(hasContent ? content : shown, address),
  };
}

/** What it costs may stand in a footer or on a button: "* After 3 days 49.90 € a week" */
function smallPrint(whole: string, content: string): string[] {
  const told = new Set(content.split('\n'));
  const left = whole.split('\n').filter((line) => PRICE.test(line) && !told.has(line));
  return left.slice(0, MOST_SMALL_PRINT);
}

/** "Never take it with alcohol" may stand beside the text that it belongs to. */
function withNotes(tokens: HtmlToken[]): HtmlToken[] {
  let depth = 0;
  return tokens.map((token) => {
    if (token.type !== 'open' && token.type !== 'close') return token;
    if (token.name === 'main' || token.name === 'article') depth += token.type === 'open' ? 1 : -1;
    return depth > 0 && token.name === 'aside' ? { ...token, name: 'section' } : token;
  });
}

/** Leaves out elements of these names with all that is in them. */
function without(tokens: HtmlToken[], names: Set<string>): HtmlToken[] {
  let left = '';
  let depth = 0;
  return tokens.filter((token) => {
    if (token.type === 'text') return depth === 0;
    const opens = token.type === 'open' && !token.selfClosing;
    if (depth === 0 && opens && names.has(token.name)) left = token.name;
    if (token.name !== left) return depth === 0;
    if (opens) depth++;
    if (token.type === 'close') depth--;
    if (depth === 0) left = '';
    return false;
  });
}

function titleOf(tokens: HtmlToken[]): string {
  const title = tokens.find((token) => token.type === 'raw' && token.name === 'title');
  return title?.type === 'raw' ? collapseSpaces(decodeEntities(title.text)) : '';
}

function textOf(tokens: HtmlToken[]): string {
  return tokens
    .map((token) => {
      // Replacing the single blanks as well would take most of the time.
      if (token.type === 'text') return decodeEntities(token.text).replace(/\s{2,}|[^\S ]/g, ' ');
      const line = LINES.has(token.name) ? '\n' : '';
      return token.type === 'open' ? line + (STARTS.get(token.name) ?? '') : line;
    })
    .join('')
    .replace(/ {2,}/g, ' ')
    .replace(/ ?\n ?(?:\| )?/g, '\n')
    .replace(/^(?:#+|-) ?$/gm, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

/** Each address once, with the words that lead there first. */
function linksIn(tokens: HtmlToken[], address?: string): PageLink[] {
  const links = new Map<string, string>();
  let opened: OpenTag | null = null;
  let words = '';
  for (const token of tokens) {
    if (links.size >= MOST_LINKS) break;
    if (token.type === 'text') words += token.text;
    else if (token.name !== 'a') continue;
    else if (token.type === 'open') {
      opened = token;
      words = '';
    } else if (opened) {
      const url = URL.parse(attributesOf(opened).get('href') ?? '', address);
      const text = collapseSpaces(decodeEntities(words));
      if (text && url && /^https?:$/.test(url.protocol) && !links.has(url.href)) links.set(url.href, text);
      opened = null;
    }
  }
  return [...links].map(([url, text]) => ({ url, text }));
}
