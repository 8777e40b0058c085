// Sets Markdown on A4 pages. Sizes are in points.

import { newPdf } from '#platform/file-formats';
import { sleep } from '../../foundation/clock.ts';
import { parseMarkdown } from '../../foundation/text/markdown/block-parser.ts';
import type { Align, Block } from '../../foundation/text/markdown/blocks.ts';
import { type Inline, inlineText } from '../../foundation/text/markdown/inline-parser.ts';
import { type Line, linesOf, type Style } from './pdf-lines.ts';

/**
 * A4 is 595 by 842 points, so each margin is 60 and a line at the left edge has 475 points of
 * room. Heights count downwards from the top of the page.
 */
const PAGE = { top: 60, bottom: 782, left: 60, right: 535 };
const BODY: Style = { size: 10.5 };
const CELL: Style = { size: 9.5 };
const HEADING_SIZES = { 1: 21, 2: 15, 3: 12.5, 4: 11 };
/**
 * Times the font size, this is the height of a row: 10.5 * 1.45 = 15.225 points for body text.
 */
const LEADING = 1.45;
const GAP = 8;
const INDENT = 20;
const CELL_PADDING = 5;
const COLORS = { ink: '#1d1d22', link: '#2456c4', rule: '#cfcfd6' };

/** Then everything else gets its turn. */
const LONGEST_AT_ONCE_MS = 15;

type BlockOf<Kind> = Extract<Block, { kind: Kind }>;

/** What tells something, in signs that the font has */
const PLAIN_SIGNS = new Map(
  Object.entries({ '✓': '✅👍', '✗': '❌❎👎', '⊘': '🚫⛔' }).flatMap(([sign, emojis]) =>
    [...emojis].map((emoji): [string, string] => [emoji, sign]),
  ),
);
/**
 * Only the first character of a match is kept, so an emoji without a counterpart stays but loses
 * its variation selector.
 */
const inPlainSigns = (text: string): string =>
  text.replace(/\p{ExtPict}\ufe0f?/gu, (emoji) => {
    const [sign = ''] = emoji;
    return PLAIN_SIGNS.get(sign) ?? sign;
  });

/** `lacking` are the characters that the font has no shape for. */
export async function writePdf(
  title: string,
  markdown: string,
): Promise<{ bytes: Uint8Array; lacking: string[]; text: string }> {
  const { pdf, fontFile } = await newPdf(title);
  const pages = new Pages(pdf, fontFile);
  await pages.blocks(parseMarkdown(inPlainSigns(markdown)), PAGE.left);
  // The document is a stream, and the loop below finishes only once it has ended.
  pdf.end();
  const chunks: Uint8Array<ArrayBuffer>[] = [];
  for await (const chunk of pdf) chunks.push(chunk as Uint8Array<ArrayBuffer>);
  return { bytes: await new Blob(chunks).bytes(), lacking: [...pages.lacking], text: pages.texts.join('\n') };
}

/**
 * Holds the one position that all drawing shares. Whatever draws starts at `#y` and moves it down
 * afterwards, so each call has to be awaited before the next: rows pause in between, and two at
 * once would mix on the page.
 */
class Pages {
  readonly lacking = new Set<string>();
  readonly texts: string[] = [];
  readonly #pdf: PDFKit.PDFDocument;
  #y = PAGE.top;
  #restedAt = performance.now();

  constructor(pdf: PDFKit.PDFDocument, fontFile: (name: string) => string) {
    this.#pdf = pdf;
    // These names have to match the ones that `#use` puts together.
    for (const family of ['DejaVuSans', 'DejaVuSansMono']) {
      for (const cut of ['', '-Bold', '-Oblique', '-BoldOblique'])
        pdf.registerFont(family + cut, fontFile(family + cut));
    }
  }

  async blocks(blocks: Block[], left: number, gap = GAP): Promise<void> {
    for (const block of blocks) {
      // However deep quotes and lists are nested, a block starts at 267.5 at the latest, so its
      // lines keep some width.
      await this.#block(block, Math.min(left, PAGE.right / 2));
      this.#y += gap;
    }
  }

  async #block(block: Block, left: number): Promise<void> {
    switch (block.kind) {
      case 'p':
        return this.#paragraph(block.children, BODY, left);
      case 'heading':
        // At the top of a page there is nothing to keep a distance from.
        if (this.#y > PAGE.top) this.#y += GAP;
        // Never the last thing on its page.
        this.#makeRoom(HEADING_SIZES[block.level] * LEADING + 3 * BODY.size * LEADING);
        return this.#paragraph(block.children, { size: HEADING_SIZES[block.level], bold: true }, left);
      case 'code':
        return this.#paragraph(words(block.text), { size: 9, mono: true }, left + GAP);
      case 'figure':
        return this.#paragraph(words(block.alt), { ...BODY, italic: true, link: block.src }, left);
      case 'hr':
        return this.#rule(left);
      case 'quote':
        if (block.callout)
          await this.#paragraph(words(block.callout.label), { ...BODY, bold: true }, left + INDENT);
        return this.blocks(block.blocks, left + INDENT, GAP / 2);
      case 'list':
        return this.#list(block, left);
      case 'table':
        return this.#table(block, left);
    }
  }

  async #paragraph(nodes: Inline[], style: Style, left: number): Promise<void> {
    // The lines are all broken before the first is drawn, and each makes its own room, so a long
    // paragraph can go on over a page's end.
    for (const line of this.#lines(nodes, style, PAGE.right - left)) {
      await this.#row([{ line, left, room: PAGE.right - left, align: null }], style);
    }
  }

  async #list({ items, ordered, loose }: BlockOf<'list'>, left: number): Promise<void> {
    // The last number is taken for the widest: up to 9 the indent is 20, up to 99 it is 26, up to
    // 999 it is 32.
    const indent = ordered ? INDENT + 6 * (String(items.at(-1)?.number).length - 1) : INDENT;
    for (const { task, number, blocks } of items) {
      const mark = task === null ? (ordered ? `${number}.` : '•') : task ? '☑' : '☐';
      // Drawing the mark doesn't move `#y`, so a first paragraph lands beside it. Without room
      // made here, that row could move to the next page and leave its mark behind.
      this.#makeRoom(BODY.size * LEADING);
      this.#use(BODY)
        .fillColor(COLORS.ink)
        .text(mark, left + 2, this.#y, { lineBreak: false });
      // Nothing else would move down for an empty item, and the next mark would cover this one.
      if (blocks.length === 0) this.#y += BODY.size * LEADING;
      await this.blocks(blocks, left + indent, loose ? GAP : 2);
    }
  }

  /** A column's share of the width goes with its longest text, within bounds. */
  async #table({ head, rows, align }: BlockOf<'table'>, left: number): Promise<void> {
    const all = [head, ...rows];
    // With longest texts of 2 and 60 characters the shares are 8 and 40, which makes 79 and 396 of
    // 475 points. The head sets the number of columns: cells beyond it are dropped, and ones that
    // a row lacks are empty.
    const shares = head.map((_, at) =>
      all.reduce((most, row) => Math.max(most, Math.min(40, inlineText(row[at] ?? []).length + 3)), 8),
    );
    const total = shares.reduce((sum, share) => sum + share, 0);
    for (const row of all) {
      const style = { ...CELL, bold: row === head };
      let x = left;
      const cells = shares.map((share, at) => {
        const width = ((PAGE.right - left) * share) / total;
        const cell = { left: x + CELL_PADDING, room: width - 2 * CELL_PADDING, align: align[at] ?? null };
        x += width;
        return { ...cell, lines: this.#lines(row[at] ?? [], style, cell.room) };
      });
      const height = Math.max(...cells.map(({ lines }) => lines.length));
      // A row of up to ten lines stays on one page. A taller one only starts with room for ten and
      // is split between lines.
      this.#makeRoom(Math.min(height, 10) * CELL.size * LEADING + 2 * CELL_PADDING);
      this.#y += CELL_PADDING;
      for (let at = 0; at < height; at++) {
        await this.#row(
          cells.map(({ lines, ...cell }) => ({ ...cell, line: lines[at] })),
          style,
        );
      }
      this.#y += CELL_PADDING / 2;
      this.#rule(left);
    }
  }

  /** Draws lines that stand side by side, and moves down. */
  async #row(
    cells: { line?: Line; left: number; room: number; align: Align }[],
    { size }: Style,
  ): Promise<void> {
    // `size` is that of the whole row, and the page may change only here, before any cell is
    // drawn, so all of them share one height.
    this.#makeRoom(size * LEADING);
    for (const { line, left, room, align } of cells) {
      if (!line) continue;
      // Without an alignment of its own, a line goes to the side where its script begins.
      const share = { left: 0, center: 0.5, right: 1 }[align ?? (line.rightToLeft ? 'right' : 'left')];
      this.#draw(line, left + (room - line.width) * share);
    }
    this.#y += size * LEADING;
    if (performance.now() - this.#restedAt < LONGEST_AT_ONCE_MS) return;
    await sleep(0);
    this.#restedAt = performance.now();
  }

  #draw({ pieces }: Line, left: number): void {
    let x = left;
    for (const { text, style, width } of pieces) {
      // The font has to be set first: measuring may have left another one, and `#noteLacking`
      // looks at the current one.
      const pdf = this.#use(style).fillColor(style.link ? COLORS.link : COLORS.ink);
      this.#noteLacking(text);
      pdf.text(text, x, this.#y, { lineBreak: false });
      if (style.link) pdf.link(x, this.#y, width, style.size * 1.2, style.link);
      if (style.struck) pdf.rect(x, this.#y + style.size * 0.62, width, 0.6).fill();
      x += width;
    }
  }

  #noteLacking(text: string): void {
    // The library tells of its current font in no other way.
    const { font } = (
      this.#pdf as unknown as { _font: { font: { hasGlyphForCodePoint(code: number): boolean } } }
    )._font;
    for (const character of text.trim()) {
      if (!font.hasGlyphForCodePoint(character.codePointAt(0) ?? 0)) this.lacking.add(character);
    }
  }

  /**
   * Notes each text once, unbroken and in reading order, for what `writePdf` gives back. List
   * marks aren't among them. Measuring changes the document's current font.
   */
  #lines(nodes: Inline[], style: Style, room: number): Line[] {
    this.texts.push(inlineText(nodes));
    return linesOf(nodes, style, room, (text, itsStyle) => this.#use(itsStyle).widthOfString(text));
  }

  #use({ size, bold, italic, mono }: Style): PDFKit.PDFDocument {
    const cut = (bold ? 'Bold' : '') + (italic ? 'Oblique' : '');
    return this.#pdf.font(`DejaVuSans${mono ? 'Mono' : ''}${cut && `-${cut}`}`).fontSize(size);
  }

  #rule(left: number): void {
    this.#pdf.rect(left, this.#y, PAGE.right - left, 0.6).fill(COLORS.rule);
  }

  /**
   * What ends exactly at the bottom still fits. It has to come before drawing, as it may move `#y`
   * to a new page.
   */
  #makeRoom(height: number): void {
    if (this.#y + height <= PAGE.bottom) return;
    this.#pdf.addPage();
    this.#y = PAGE.top;
  }
}

function words(text: string): Inline[] {
  return [{ kind: 'text', text }];
}
