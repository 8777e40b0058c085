import { memo, type ReactNode } from 'react';
import { ADDRESS, isFence, LINK } from '../../core/foundation/text/markdown/shown-text.ts';
import { inOrder } from './in-order.tsx';
import './light-markdown.css';

/** Draws plain words, and may set some of them off. */
type Mark = (words: string) => ReactNode;

const asTheyAre: Mark = (words) => words;

interface LightMarkdownProps {
  text: string;
  mark?: Mark;
}

/** Renders what vorls write in passing: chat messages, results, goals. Documents have an engine of their own. */
export const LightMarkdown = memo(function LightMarkdown({ text, mark = asTheyAre }: LightMarkdownProps) {
  const lines = text.replaceAll('\r\n', '\n').split('\n');
  return <div className="md">{inOrder(blocksOf(lines, mark), (block) => block)}</div>;
});

const LIST_MARKER = /^\s*(?:[-*•]|(\d+)[.)])\s+/;

const isItem = (line: string) => LIST_MARKER.test(line);
const isWords = (line: string) => line.trim() !== '' && !isFence(line) && !isItem(line);

function blocksOf(lines: string[], mark: Mark): ReactNode[] {
  const blocks: ReactNode[] = [];
  let at = 0;
  const takeWhile = (fits: (line: string) => boolean) => {
    const from = at;
    while (at < lines.length && fits(lines[at] as string)) at += 1;
    return lines.slice(from, at);
  };
  // A blank line ends a list, unless indented items follow it: they belong to the item above.
  const takeList = () => {
    const indent = indentOf(lines[at] as string);
    const items = takeWhile(isItem);
    while (
      lines[at]?.trim() === '' &&
      isItem(lines[at + 1] ?? '') &&
      indentOf(lines[at + 1] ?? '') > indent
    ) {
      at += 1;
      for (const item of takeWhile(isItem)) items.push(item);
    }
    return items;
  };

  while (at < lines.length) {
    const line = lines[at] as string;
    if (isFence(line)) {
      at += 1;
      blocks.push(
        codeBlock(
          besideFence(line),
          takeWhile((next) => !isFence(next)),
        ),
      );
      const after = besideFence(lines[at] ?? '');
      if (after) blocks.push(paragraph([after], mark));
      at += 1;
    } else if (isItem(line)) {
      blocks.push(list(takeList(), mark));
    } else if (isWords(line)) {
      blocks.push(paragraph(takeWhile(isWords), mark));
    } else {
      at += 1;
    }
  }
  return blocks;
}

/** Mostly the name of a language. Nothing that a vorl writes is left out: who copies it would pass it on unseen. */
const besideFence = (line: string) => line.trim().replace(/^`+\s*/, '');

const codeBlock = (label: string, lines: string[]) => (
  <pre className="md-pre" data-lang={label || undefined}>
    <code>{lines.join('\n')}</code>
  </pre>
);

const DEEPEST_LIST = 4;

const indentOf = (line: string) => line.slice(0, line.search(/\S/)).replaceAll('\t', '    ').length;
const numberOf = (line: string) => LIST_MARKER.exec(line)?.[1];

/** An item with the lines that are indented below it. */
type Item = { line: string; indent: number; below: string[] };

function itemsOf(lines: string[], mayNest: boolean): Item[] {
  const items: Item[] = [];
  for (const line of lines) {
    const above = items.at(-1);
    // One blank more is only how numbers are lined up.
    const indent = indentOf(line);
    const isBelow = above && mayNest && indent > above.indent + 1;
    if (isBelow) above.below.push(line);
    else items.push({ line, indent, below: [] });
  }
  return items;
}

function list(lines: string[], mark: Mark, depth = 1): ReactNode {
  const items = itemsOf(lines, depth < DEEPEST_LIST);
  const first = numberOf(lines[0] ?? '');
  const drawn = inOrder(items, ({ line, below }) => {
    const number = numberOf(line);
    // Some write "1." before every item and leave the counting to the reader.
    const isOwnNumber = first && number && number !== first;
    return (
      <li value={isOwnNumber ? Number(number) : undefined}>
        {lightInline(line.replace(LIST_MARKER, ''), mark)}
        {below.length > 0 && list(below, mark, depth + 1)}
      </li>
    );
  });
  if (!first) return <ul className="md-list">{drawn}</ul>;
  // Items with blank lines between them are lists of one, which count on.
  return (
    <ol className="md-list" start={Number(first)}>
      {drawn}
    </ol>
  );
}

function paragraph([first = '', ...rest]: string[], mark: Mark) {
  const words = (line: string) => lightInline(line.replace(/^#{1,6}\s+/, ''), mark);
  return (
    <p className="md-p">
      {words(first)}
      {inOrder(rest, (line) => (
        <>
          <br />
          {words(line)}
        </>
      ))}
    </p>
  );
}

/** In "2*5*3" and "2\*5" they are signs. */
const MARKED =
  /(?<!`)`+([^`]+)`+|(?<!\d\*?)\*\*([^*]+)\*\*|__([^_]+)__|(?<!\d\*?)\*([^*\s][^*]*)\*(?!\d)|\\([*_])/;
const INLINE_FORM = new RegExp(`${MARKED.source}|${LINK}|(${ADDRESS})`, 'gu');

/** The pieces of one line. Whatever it holds, only text and links to web pages come out. */
function lightInline(line: string, mark: Mark = asTheyAre): ReactNode[] {
  const pieces: ReactNode[] = [];
  let end = 0;
  for (const found of line.matchAll(INLINE_FORM)) {
    const [form, code, bold, heavy, italic, sign, label, target, address] = found;
    pieces.push(mark(line.slice(end, found.index)));
    end = found.index + form.length;

    if (label && target) pieces.push(webLink(target, label));
    else if (address) pieces.push(webLink(address, address.replace(/^https?:\/\//, '')));
    else if (code) pieces.push(<code>{code}</code>);
    else if (italic) pieces.push(<em>{italic}</em>);
    else if (sign) pieces.push(mark(sign));
    else pieces.push(<strong>{bold ?? heavy}</strong>);
  }
  pieces.push(mark(line.slice(end)));
  return inOrder(pieces, (piece) => piece);
}

/** Plain words, in which only web addresses stand out. */
export function withLinks(words: string, mark: Mark = asTheyAre): ReactNode[] {
  const pieces = words.split(new RegExp(`(${ADDRESS})`, 'u'));
  const drawn = pieces.map((piece, place) => (place % 2 === 1 ? webLink(piece, piece) : mark(piece)));
  return inOrder(drawn, (piece) => piece);
}

const webLink = (address: string, label: string) => (
  <a href={address} target="_blank" rel="noreferrer noopener">
    {label}
  </a>
);
