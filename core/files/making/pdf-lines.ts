// Breaks styled text into lines, each in the order in which it is drawn from left to right.

import type { Inline } from '../../foundation/text/markdown/inline-parser.ts';

export interface Style {
  size: number;
  bold?: boolean;
  italic?: boolean;
  mono?: boolean;
  struck?: boolean;
  link?: string | null;
}

/** A word, a part of one, or the room between two. */
export interface Piece {
  text: string;
  style: Style;
  width: number;
}

export interface Line {
  pieces: Piece[];
  width: number;
  rightToLeft: boolean;
}

export type Measure = (text: string, style: Style) => number;

const RIGHT_TO_LEFT = /[\u0590-\u065f\u066a-\u06ef\u06fa-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/;
const LETTER = /[\p{L}\p{N}]/u;
/** A font turns a right-to-left word around by itself, so numbers and marks beside one are pieces of their own. */
const PIECES = new RegExp(
  `\\n|[^\\S\\n]{1,60}|${RIGHT_TO_LEFT.source}{1,60}|(?:(?!${RIGHT_TO_LEFT.source})\\S){1,60}`,
  'gu',
);
const MIRRORED: Record<string, string> = { '(': ')', ')': '(', '[': ']', ']': '[' };
const MARKED = { strong: 'bold', em: 'italic', del: 'struck' };

export function linesOf(nodes: Inline[], style: Style, room: number, measure: Measure): Line[] {
  const pieces = runsOf(nodes, style).flatMap((run) => piecesOf(run, room, measure));
  const first = pieces.find(({ text }) => /\p{L}/u.test(text));
  const rightToLeft = RIGHT_TO_LEFT.test(first?.text ?? '');
  return broken(pieces, room).map((line) => ({
    pieces: asDrawn(line, rightToLeft),
    width: widthOf(line),
    rightToLeft,
  }));
}

function runsOf(nodes: Inline[], style: Style): Omit<Piece, 'width'>[] {
  return nodes.flatMap((node) => {
    switch (node.kind) {
      case 'text':
        return [{ text: node.text, style }];
      case 'code':
        return [{ text: node.text, style: { ...style, mono: true } }];
      case 'br':
        return [{ text: '\n', style }];
      case 'image':
        return [{ text: node.alt, style: { ...style, link: node.href } }];
      case 'link':
        return runsOf(node.children, { ...style, link: node.href });
      default:
        return runsOf(node.children, { ...style, [MARKED[node.kind]]: true });
    }
  });
}

function piecesOf(run: Omit<Piece, 'width'>, room: number, measure: Measure): Piece[] {
  const words =
    run.text
      .replaceAll('\t', '    ')
      .replace(/\ufe0e|\ufe0f|\u200d/g, '')
      .match(PIECES) ?? [];
  return words.flatMap((word) => {
    // The slanted and the monospaced font lack Arabic or Hebrew.
    const style = RIGHT_TO_LEFT.test(word) ? { ...run.style, italic: false, mono: false } : run.style;
    const piece = (text: string) => ({ text, style, width: text === '\n' ? 0 : measure(text, style) });
    const whole = piece(word);
    return whole.width <= room ? [whole] : [...word].map(piece);
  });
}

/** Lines end between words, and inside one only when it is longer than a line. */
function broken(pieces: Piece[], room: number): Piece[][] {
  const lines: Piece[][] = [];
  let line: Piece[] = [];
  let used = 0;
  const endAt = (end: number, next = end) => {
    lines.push(line.slice(0, end));
    line = line.slice(next);
    used = widthOf(line);
  };
  for (const piece of pieces) {
    if (piece.text === '\n') {
      endAt(line.length);
      continue;
    }
    while (!isSpace(piece) && line.length > 0 && used + piece.width > room) {
      const space = line.findLastIndex(isSpace);
      if (space > 0) endAt(space, space + 1);
      else endAt(line.length);
    }
    line.push(piece);
    used += piece.width;
  }
  return [...lines, line];
}

/** Words of a right-to-left script run against the others; marks and blanks go with what is on both their sides. */
function asDrawn(line: Piece[], rightToLeft: boolean): Piece[] {
  const own = line.map(({ text }) => (RIGHT_TO_LEFT.test(text) ? true : LETTER.test(text) ? false : null));
  if (!rightToLeft && !own.includes(true)) return line;

  const runs: { backwards: boolean; pieces: Piece[] }[] = [];
  for (const [at, piece] of line.entries()) {
    const before = own.slice(0, at).findLast((way) => way !== null) ?? rightToLeft;
    const after = own.slice(at).find((way) => way !== null) ?? rightToLeft;
    const backwards = own[at] ?? (before === after ? before : rightToLeft);
    if (runs.at(-1)?.backwards !== backwards) runs.push({ backwards, pieces: [] });
    runs.at(-1)?.pieces.push(backwards && own[at] === null ? mirrored(piece) : piece);
  }
  if (rightToLeft) runs.reverse();
  return runs.flatMap(({ backwards, pieces }) => (backwards ? pieces.reverse() : pieces));
}

function mirrored(piece: Piece): Piece {
  return {
    ...piece,
    text: Array.from(piece.text, (mark) => MIRRORED[mark] ?? mark)
      .reverse()
      .join(''),
  };
}

function isSpace({ text }: Piece): boolean {
  return !text.trim();
}

function widthOf(pieces: Piece[]): number {
  return pieces.reduce((sum, { width }) => sum + width, 0);
}
