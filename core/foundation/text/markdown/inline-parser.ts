import { isBlank, isWordCharacter, TextScanner } from './text-scanner.ts';

/** What a line of a document is made of. An address is null where no link may lead. */
export type Inline =
  | { kind: 'text' | 'code'; text: string }
  | { kind: 'br' }
  | { kind: 'strong' | 'em' | 'del'; children: Inline[] }
  | { kind: 'link'; href: string | null; children: Inline[]; auto: boolean }
  | { kind: 'image'; src: string | null; href: string | null; alt: string };

/** How deep things may lie in one another; what lies deeper stays text. */
export const MD_MAX_DEPTH = 8;

const AUTOLINK_MAX = 2000;

/** Where the parser stands, and what it knows of the text. */
interface Place {
  text: string;
  at: number;
  depth: number;
  inLink: boolean;
  scanner: TextScanner;
  lastBracket: number;
}

/** What a reader found: without a node, plain text up to `end`. */
interface Piece {
  node?: Inline;
  end: number;
}

const READERS: Record<string, (place: Place) => Piece | null> = {
  '\\': escaped,
  '\n': lineBreak,
  '`': code,
  '!': picture,
  '[': link,
  '<': angled,
  h: bareAddress,
  '*': emphasis,
  _: emphasis,
  '~': emphasis,
};

/** Parses the text of a paragraph, a heading or a table cell. Inside a link it makes no other links. */
export function parseInline(text: string, depth = 0, inLink = false): Inline[] {
  if (depth > MD_MAX_DEPTH) return [{ kind: 'text', text }];
  const scanner = new TextScanner(text);
  const lastBracket = text.lastIndexOf(']');
  const special = /[\\\n`![<h*_~]/g;
  const nodes: Inline[] = [];
  let done = 0;

  for (let found = special.exec(text); found; found = special.exec(text)) {
    const piece = READERS[found[0]]?.({ text, at: found.index, depth, inLink, scanner, lastBracket });
    if (!piece) continue;
    special.lastIndex = piece.end;
    if (!piece.node) continue;
    const before = text.slice(done, found.index);
    addText(nodes, found[0] === '\n' ? before.trimEnd() : before);
    if (piece.node.kind === 'text') addText(nodes, piece.node.text);
    else nodes.push(piece.node);
    done = piece.end;
  }
  addText(nodes, text.slice(done));
  return nodes;
}

function addText(nodes: Inline[], text: string) {
  const last = nodes.at(-1);
  if (last?.kind === 'text') last.text += text;
  else if (text) nodes.push({ kind: 'text', text });
}

function escaped({ text, at }: Place): Piece | null {
  const character = text[at + 1] ?? '';
  if (character === '\n') return { node: { kind: 'br' }, end: at + 2 };
  return /[!-/:-@[-`{-~]/.test(character) ? { node: { kind: 'text', text: character }, end: at + 2 } : null;
}

function lineBreak({ text, at }: Place): Piece {
  let end = at + 1;
  while (text[end] === ' ' || text[end] === '\t') end += 1;
  return { node: { kind: 'br' }, end };
}

function code({ text, at, scanner }: Place): Piece {
  const start = scanner.runEnd(at);
  const close = scanner.codeClose(at, start);
  if (close === null) return { end: start };
  const content = text.slice(start, close).replaceAll('\n', ' ');
  // The blanks that keep backticks apart from the markers are no part of the code.
  const isPadded =
    content.length > 2 && content.startsWith(' ') && content.endsWith(' ') && !isBlank(content);
  return {
    node: { kind: 'code', text: isPadded ? content.slice(1, -1) : content },
    end: close + start - at,
  };
}

function picture(place: Place): Piece | null {
  const found = place.text[place.at + 1] === '[' ? labelAndTarget(place, place.at + 1) : null;
  if (!found) return null;
  const alt = inlineText(parseInline(found.label, place.depth + 1, true));
  return {
    node: { kind: 'image', src: safeImageSrc(found.address), href: safeHref(found.address), alt },
    end: found.end,
  };
}

function link(place: Place): Piece | null {
  const found = place.inLink ? null : labelAndTarget(place, place.at);
  if (!found) return null;
  const children = parseInline(found.label, place.depth + 1, true);
  return { node: { kind: 'link', href: safeHref(found.address), children, auto: false }, end: found.end };
}

function labelAndTarget({ text, scanner, lastBracket }: Place, bracket: number) {
  const close = bracket < lastBracket ? scanner.labelClose(bracket) : null;
  const target = close === null ? null : scanner.linkTarget(close + 1);
  return target && { label: text.slice(bracket + 1, close ?? undefined), ...target };
}

/** A line break tag, or an address in angle brackets. */
function angled({ text, at, inLink }: Place): Piece | null {
  const tag = /^<br *\/?>/i.exec(text.slice(at, at + 8))?.[0];
  if (tag) return { node: { kind: 'br' }, end: at + tag.length };
  const address = /^<(https?:\/\/[^\s<>]+)>/i.exec(text.slice(at, at + AUTOLINK_MAX + 2))?.[1];
  if (inLink || !address) return null;
  return { node: autolink(address, address), end: at + address.length + 2 };
}

function bareAddress({ text, at, inLink }: Place): Piece | null {
  if (inLink || isWordCharacter(text[at - 1])) return null;
  const written = /^https?:\/\/[^\s<>"'`]+/i.exec(text.slice(at, at + AUTOLINK_MAX + 1))?.[0] ?? '';
  if (written.length > AUTOLINK_MAX) return null;
  const address = withoutSentenceEnd(written);
  if (address.length <= 8) return null;
  return { node: autolink(address, address.replace(/^https?:\/\//i, '')), end: at + address.length };
}

const autolink = (address: string, text: string): Inline => ({
  kind: 'link',
  href: safeHref(address),
  children: [{ kind: 'text', text }],
  auto: true,
});

/** Punctuation after an address belongs to the sentence, like a parenthesis that the address didn't open. */
function withoutSentenceEnd(address: string): string {
  let end = address.length;
  let unopened = address.split(')').length - address.split('(').length;
  while (end > 0) {
    const last = address[end - 1] as string;
    if (last === ')' && unopened > 0) unopened -= 1;
    else if (!'.,;:!?*_~\'"’”'.includes(last)) break;
    end -= 1;
  }
  return address.slice(0, end);
}

function emphasis({ text, at, depth, inLink, scanner }: Place): Piece {
  const marker = text[at] as string;
  const start = scanner.runEnd(at);
  const size = start - at;
  const isMarker = marker === '~' ? size === 2 : size <= 3;
  const isInsideWord = marker === '_' && isWordCharacter(text[at - 1]);
  const opens = isMarker && !isInsideWord && !scanner.isTimes(at, start) && !isBlank(text[start]);
  const close = opens ? scanner.emphasisClose(marker, size, start) : null;
  if (close === null) return { end: start };
  const children = parseInline(text.slice(start, close), depth + 1, inLink);
  return { node: emphasised(marker, size, children), end: close + size };
}

function emphasised(marker: string, size: number, children: Inline[]): Inline {
  if (marker === '~') return { kind: 'del', children };
  if (size === 1) return { kind: 'em', children };
  return { kind: 'strong', children: size === 3 ? [{ kind: 'em', children }] : children };
}

export function inlineText(nodes: Inline[]): string {
  return nodes
    .map((node) => {
      if (node.kind === 'br') return ' ';
      if (node.kind === 'image') return node.alt;
      return 'text' in node ? node.text : inlineText(node.children);
    })
    .join('');
}

/** The address that a link may lead to: a web page or a mailbox, nothing else. */
export function safeHref(address: string): string | null {
  const trimmed = address.trim();
  if (/[\s\p{Cc}]/u.test(trimmed)) return null;
  const mailDomain = /^mailto:[^\s@?]+@([^\s@?]+)(?:\?.*)?$/i.exec(trimmed)?.[1];
  if (mailDomain) return /.\../.test(mailDomain) ? trimmed : null;
  if (!/^https?:\/\//i.test(trimmed) || !URL.canParse(trimmed)) return null;
  return new URL(trimmed).href;
}

/** The address that a picture may be loaded from. */
export function safeImageSrc(address: string): string | null {
  const href = safeHref(address);
  return href?.startsWith('https://') ? href : null;
}
