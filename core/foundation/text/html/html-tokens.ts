// Reads HTML from anywhere, however broken, in one pass: no input makes it fail or take long.

import { decodeEntities } from '../text.ts';

export interface OpenTag {
  type: 'open';
  name: string;
  /** The tag as it is written, from "<" to ">". */
  raw: string;
  selfClosing: boolean;
}

export type HtmlToken =
  | { type: 'text'; text: string }
  | OpenTag
  | { type: 'close'; name: string }
  /** The content of an element that holds no HTML. */
  | { type: 'raw'; name: string; text: string };

const TAG_START = /<\/?([a-z][^\s/>]{0,40})/iy;

/** The elements that hold no HTML, with what ends them. */
const RAW_ENDS = new Map(
  ['script', 'style', 'textarea', 'title'].map((name) => [name, new RegExp(`</${name}(?=[\\s/>])`, 'gi')]),
);

/** At most `cap` tokens, in the order of the document. */
export function tokenizeHtml(html: string, cap = 400_000): HtmlToken[] {
  const tokens: HtmlToken[] = [];
  for (const token of readTokens(html)) {
    if (tokens.length >= cap) break;
    tokens.push(token);
  }
  return tokens;
}

/** Stops at a tag or comment that never ends. */
function* readTokens(html: string): Generator<HtmlToken> {
  let at = 0;
  while (at < html.length) {
    const name = tagNameAt(html, at);
    const end = name ? endOfTag(html, at) : endOfText(html, at);
    if (end === null) return;
    const source = html.slice(at, end);
    at = end;

    if (!name) {
      if (!/^<[!?]/.test(source)) yield { type: 'text', text: source };
    } else if (source.startsWith('</')) {
      yield { type: 'close', name };
    } else {
      const selfClosing = source.endsWith('/>');
      yield { type: 'open', name, raw: source, selfClosing };
      const rawEnd = selfClosing ? undefined : RAW_ENDS.get(name);
      if (!rawEnd) continue;
      rawEnd.lastIndex = end;
      at = rawEnd.exec(html)?.index ?? html.length;
      yield { type: 'raw', name, text: html.slice(end, at) };
    }
  }
}

function tagNameAt(html: string, at: number): string | undefined {
  TAG_START.lastIndex = at;
  return TAG_START.exec(html)?.[1]?.toLowerCase();
}

/** A ">" inside a quoted value doesn't end the tag. */
function endOfTag(html: string, start: number): number | null {
  let at = start;
  while (at < html.length) {
    const character = html[at];
    at += 1;
    if (character === '>') return at;
    if (character !== '=') continue;
    while (isBlank(html[at])) at += 1;
    const quote = html[at];
    if (quote !== '"' && quote !== "'") continue;
    const quoted = endOf(quote, html, at + 1);
    if (quoted === null) return null;
    at = quoted;
  }
  return null;
}

/** The end of a comment, a declaration, a lone "<", or text up to the next "<". */
function endOfText(html: string, at: number): number | null {
  if (html.startsWith('<!--', at)) return endOf('-->', html, at + 2);
  if (html.startsWith('<!', at) || html.startsWith('<?', at)) return endOf('>', html, at);
  if (html[at] === '<') return at + 1;
  const next = html.indexOf('<', at);
  return next === -1 ? html.length : next;
}

function endOf(mark: string, html: string, from: number): number | null {
  const found = html.indexOf(mark, from);
  return found === -1 ? null : found + mark.length;
}

function isBlank(character: string | undefined): boolean {
  return character !== undefined && /\s/.test(character);
}

const ATTRIBUTE = /([^\s/>=]+)(?:\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]*)))?/g;
const readAttributes = new WeakMap<OpenTag, ReadonlyMap<string, string>>();

/** A tag's attributes by lower-case name; the first of two with the same name counts. */
export function attributesOf(tag: OpenTag): ReadonlyMap<string, string> {
  const read = readAttributes.get(tag);
  if (read) return read;
  const attributes = new Map<string, string>();
  for (const [name, value] of writtenAttributesOf(tag)) {
    const key = name.toLowerCase();
    if (!attributes.has(key)) attributes.set(key, value);
  }
  readAttributes.set(tag, attributes);
  return attributes;
}

/** In their order, with their names as they are written. */
export const writtenAttributesOf = (tag: OpenTag): [name: string, value: string][] =>
  Array.from(tag.raw.slice(1 + tag.name.length).matchAll(ATTRIBUTE), ([, name = '', ...values]) => [
    name,
    decodeEntities(values.find((value) => value !== undefined) ?? ''),
  ]);

export function classesOf(attributes: ReadonlyMap<string, string>): string[] {
  return (attributes.get('class') ?? '').split(/\s+/).filter(Boolean);
}
