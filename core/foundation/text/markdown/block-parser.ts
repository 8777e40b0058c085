/*
 * Turns Markdown text into a tree of blocks, and picks the headings for a list of contents out of
 * it. `parseBlocks` walks the lines by index and offers each one that isn't blank to the readers
 * in turn; a reader returns its block and the line to go on at, and what none takes becomes a
 * paragraph. Quotes and list items strip their own marks and send the lines left through
 * `parseBlocks` again, one level deeper. The same id maker goes down with them, so ids are given
 * out in document order.
 */
import type { Block, ListItem } from './blocks.ts';
import { quoteOrCallout } from './callouts.ts';
import { headingIds } from './heading-ids.ts';
import { inlineText, MD_MAX_DEPTH, parseInline } from './inline-parser.ts';
import { type ItemLine, itemOf } from './list-lines.ts';
import { isTableStart, tableOf } from './tables.ts';
import { isBlank } from './text-scanner.ts';

/**
 * Table rows read at most; lines past that are parsed as new blocks.
 */
const MD_MAX_ROWS = 600;

/** The blocks of a whole document. */
export function parseMarkdown(text: string): Block[] {
  // Tabs become four spaces because `indentOf` counts only spaces, and line ends become one kind
  // so that a split at "\n" is enough.
  const lines = text.replace(/\r\n?/g, '\n').replaceAll('\0', '').replaceAll('\t', '    ').split('\n');
  return parseBlocks(lines, { depth: 0, idFor: headingIds() });
}

interface Context {
  /** How many quotes and lists lie around these lines. */
  depth: number;
  /**
   * Shared by all levels of one document, so that a heading in a quote is counted along with those
   * outside it.
   */
  idFor(heading: string): string;
}

/** The block that begins at a line, and the line after it. A heading without words makes none. */
interface Read {
  block: Block | null;
  next: number;
}

/**
 * Null leaves the line to the next reader. A result has to move `next` past `at`, or `parseBlocks`
 * would never end.
 */
type Reader = (lines: string[], at: number, context: Context) => Read | null;

/** In this order: the first that knows what begins at a line reads it. */
const READERS: Reader[] = [readCode, readHeading, readRule, readTooDeep, readQuote, readTable, readList];

function parseBlocks(lines: string[], context: Context): Block[] {
  const blocks: Block[] = [];
  let at = 0;
  while (at < lines.length) {
    const read = isBlank(lines[at]) ? { block: null, next: at + 1 } : readBlock(lines, at, context);
    if (read.block) blocks.push(read.block);
    at = read.next;
  }
  return blocks;
}

function readBlock(lines: string[], at: number, context: Context): Read {
  for (const reader of READERS) {
    const read = reader(lines, at, context);
    if (read) return read;
  }
  return readParagraph(lines, at);
}

const indentOf = (line = '') => /^ */.exec(line)?.[0].length ?? 0;

/** Lines from a place on, while they fit. */
function takeWhile(lines: string[], at: number, fits: (at: number) => boolean): string[] {
  let end = at;
  while (end < lines.length && fits(end)) end += 1;
  return lines.slice(at, end);
}

/** Whether a line begins something new rather than going on with the paragraph above it. */
function interruptsParagraph(lines: string[], at: number): boolean {
  // Among numbers only 1 begins a list here, so a sentence that wraps before "28. " stays whole.
  const line = lines[at] ?? '';
  return (
    fenceOf(line) !== null ||
    isRule(line) ||
    isQuote(line) ||
    headingOf(line) !== null ||
    /^ *(?:[-*+•]|1[.)]) /.test(line) ||
    isTableStart(lines, at)
  );
}

const continuesParagraph = (lines: string[]) => (at: number) =>
  !isBlank(lines[at]) && !interruptsParagraph(lines, at);

/**
 * A backtick after the mark means code within a line, such as "```x```", and no fence.
 */
function fenceOf(line = '') {
  const [, indent = '', mark = '', info = ''] = /^( {0,3})(`{3,}|~{3,})(.*)$/s.exec(line) ?? [];
  return mark && !info.includes('`')
    ? { indent: indent.length, mark, lang: /^\S*/.exec(info.trim())?.[0] ?? '' }
    : null;
}

/**
 * The `+ 2` counts both fences. Without a closing one the code runs to the last line and `next`
 * lands past the end, which `parseBlocks` takes as done.
 */
function readCode(lines: string[], at: number): Read | null {
  const fence = fenceOf(lines[at]);
  if (!fence) return null;
  const code = takeWhile(lines, at + 1, (next) => !closesFence(lines[next] ?? '', fence.mark));
  // Takes away no more indentation than the opening fence has, so deeper code keeps its shape:
  // after a fence with 2 spaces, 4 become 2.
  const text = code.map((line) => line.slice(Math.min(fence.indent, indentOf(line)))).join('\n');
  return { block: { kind: 'code', lang: fence.lang, text }, next: at + code.length + 2 };
}

/**
 * The closing mark may be longer than the opening one but not shorter, and nothing else may stand
 * on its line.
 */
function closesFence(line: string, mark: string): boolean {
  const written = line.trim();
  return indentOf(line) <= 3 && written.startsWith(mark) && !written.replaceAll(mark[0] ?? '', '');
}

function headingOf(line = '') {
  const [, marks = '', rest = ''] = /^ {0,3}(#{1,6})(?: (.*))?$/s.exec(line) ?? [];
  return marks ? { marks, words: withoutClosingMarks(rest.trim()) } : null;
}

/** "Title ##" is "Title", but "C#" stays. */
function withoutClosingMarks(words: string): string {
  let end = words.length;
  while (words[end - 1] === '#') end -= 1;
  return end === 0 || words[end - 1] === ' ' ? words.slice(0, end).trim() : words;
}

function readHeading(lines: string[], at: number, { idFor }: Context): Read | null {
  const heading = headingOf(lines[at]);
  if (!heading) return null;
  const children = parseInline(heading.words);
  const text = inlineText(children).trim();
  // Blocks know four levels, so "#####" counts as the fourth.
  const level = Math.min(heading.marks.length, 4) as 1 | 2 | 3 | 4;
  return { block: text ? { kind: 'heading', level, children, id: idFor(text), text } : null, next: at + 1 };
}

const isRule = (line = '') =>
  indentOf(line) <= 3 && /^(?:-{3,}|\*{3,}|_{3,})$/.test(line.replaceAll(' ', ''));

function readRule(lines: string[], at: number): Read | null {
  return isRule(lines[at]) ? { block: { kind: 'hr' }, next: at + 1 } : null;
}

/**
 * Ends the nesting: all lines left at this depth become one paragraph of unparsed text. It has to
 * stand before the readers that recurse, quotes and lists, or they would go on deeper.
 */
function readTooDeep(lines: string[], at: number, { depth }: Context): Read | null {
  if (depth < MD_MAX_DEPTH) return null;
  const text = lines.slice(at).join(' ').trim();
  return { block: { kind: 'p', children: [{ kind: 'text', text }] }, next: lines.length };
}

const isQuote = (line = '') => /^ {0,3}>/.test(line);

function readQuote(lines: string[], at: number, context: Context): Read | null {
  if (!isQuote(lines[at])) return null;
  const goesOn = continuesParagraph(lines);
  const quoted = takeWhile(lines, at, (next) => isQuote(lines[next]) || goesOn(next));
  const inner = quoted.map((line) => line.replace(/^ {0,3}> ?/, ''));
  return { block: quoteOrCallout(parseBlocks(inner, deeper(context))), next: at + quoted.length };
}

const deeper = (context: Context): Context => ({ ...context, depth: context.depth + 1 });

function readTable(lines: string[], at: number): Read | null {
  if (!isTableStart(lines, at)) return null;
  const start = at + 2;
  const goesOn = continuesParagraph(lines);
  const body = takeWhile(lines, start, (next) => next < start + MD_MAX_ROWS && goesOn(next));
  return { block: tableOf(lines[at] ?? '', lines[at + 1] ?? '', body), next: start + body.length };
}

function readParagraph(lines: string[], at: number): Read {
  const goesOn = continuesParagraph(lines);
  // The first line is taken unasked, so that a paragraph always moves on by at least one line.
  const words = takeWhile(lines, at, (next) => next === at || goesOn(next));
  const children = parseInline(words.map((line) => line.trim()).join('\n'));
  const [only, ...more] = children;
  const next = at + words.length;
  if (only?.kind === 'image' && only.src && more.length === 0)
    return { block: { kind: 'figure', src: only.src, alt: only.alt }, next };
  return { block: { kind: 'p', children }, next };
}

function readList(lines: string[], start: number, context: Context): Read | null {
  const first = itemOf(lines[start]);
  if (!first) return null;
  const items: ListItem[] = [];
  let loose = false;
  let next = start;

  // `next` is the line after the last item, and `at` skips blank lines from there. If no further
  // item follows, those blanks stay outside the list and don't make it loose.
  for (let at = start; at < lines.length; ) {
    const item = itemOf(lines[at]);
    if (!item || item.ordered !== first.ordered || item.indent < first.indent) break;
    if (at > next) loose = true;
    const read = readItem(lines, at, item);
    if (read.spread) loose = true;
    const written = first.ordered ? Number.parseInt(item.marker, 10) : 1;
    // Numbers rise by at least one: "28." and "30." stay, while "5." and "2." become 5 and 6. The
    // first item has none before it and keeps its own.
    const number = Math.max(written, (items.at(-1)?.number ?? written - 1) + 1);
    items.push({ task: item.task, number, blocks: parseBlocks(read.own, deeper(context)) });
    next = read.next;
    at = next + takeWhile(lines, next, (line) => isBlank(lines[line])).length;
  }
  const [{ number = 1 } = {}] = items;
  return { block: { kind: 'list', ordered: first.ordered, start: number, loose, items }, next };
}

/** The lines that belong to an item, without their indentation. Blank lines between them spread it. */
function readItem(lines: string[], start: number, item: ItemLine) {
  const own = [item.content];
  const inside = item.indent + 2;
  // Two spaces are enough to belong to an item, but up to the width of its marker is cut off: a
  // marker of three characters at the margin makes this 4.
  const contentStart = Math.max(inside, item.indent + item.marker.length + 1);
  let spread = false;
  let at = start + 1;

  while (at < lines.length) {
    const line = lines[at] ?? '';
    const indent = indentOf(line);
    if (isBlank(line)) {
      const blanks = takeWhile(lines, at, (next) => isBlank(lines[next]));
      const after = lines[at + blanks.length];
      if (after === undefined || indentOf(after) < inside) break;
      for (const _ of blanks) own.push('');
      spread = true;
      at += blanks.length;
      continue;
    }
    // The last own line can be blank here only if the item has no text yet, so such an item takes
    // no line that isn't indented.
    if (indent >= inside) own.push(line.slice(Math.min(contentStart, indent)));
    else if (itemOf(line) || interruptsParagraph(lines, at) || isBlank(own.at(-1))) break;
    else own.push(line.trim());
    at += 1;
  }
  return { own, spread, next: at };
}

export interface HeadingEntry {
  id: string;
  level: number;
  text: string;
}

/** The headings that stand in the document itself, not in its quotes and lists. */
const headingList = (blocks: Block[]): HeadingEntry[] =>
  blocks.flatMap((block) =>
    block.kind === 'heading' ? [{ id: block.id, level: block.level, text: block.text }] : [],
  );

/** What a list of contents shows; a document with fewer than four headings needs none. */
export function contentsHeadings(blocks: Block[]): HeadingEntry[] {
  const entries = headingList(blocks).filter(({ level }) => level <= 3);
  return entries.length >= 4 ? entries : [];
}

/** The document without a first heading that only repeats its title. */
export function dropTitleHeading(blocks: Block[], title: string): Block[] {
  const [first, ...rest] = blocks;
  const repeats = first?.kind === 'heading' && first.level <= 2 && foldTitle(first.text) === foldTitle(title);
  return repeats ? rest : blocks;
}

/** A title's letters and numbers alone, to tell whether two are the same. */
export const foldTitle = (title: string): string =>
  title
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim();
