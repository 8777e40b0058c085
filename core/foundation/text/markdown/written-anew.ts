// Markdown of what a document shows. Its own could hold more: cells beyond a table's head, words behind "```", numbers in a list that don't rise.

import { parseMarkdown } from './block-parser.ts';
import type { Block, ListItem } from './blocks.ts';
import type { Inline } from './inline-parser.ts';

export const writtenAnew = (markdown: string): string => blocksIn(parseMarkdown(markdown));

const blocksIn = (blocks: Block[], between = '\n\n'): string => blocks.map(blockIn).join(between);

function blockIn(block: Block): string {
  switch (block.kind) {
    case 'p':
      return lineIn(block.children);
    case 'heading':
      return `${'#'.repeat(block.level)} ${lineIn(block.children)}`;
    case 'hr':
      return '---';
    case 'code': {
      const fence = marksAround(block.text, 3);
      return `${fence}${block.lang}\n${block.text}\n${fence}`;
    }
    case 'figure':
      return pictureIn(block.src, block.alt);
    case 'quote': {
      const gap = block.blocks[0]?.kind === 'p' ? ' ' : '\n\n';
      const label = block.callout ? `**${block.callout.label}:**${gap}` : '';
      return (label + blocksIn(block.blocks).trimStart()).replace(/^/gm, '> ');
    }
    case 'list':
      return block.items
        .map((item) => itemIn(item, block.ordered ? `${item.number}. ` : '- ', block.loose))
        .join(block.loose ? '\n\n' : '\n');
    case 'table': {
      const row = (cells: string[]) => `| ${cells.join(' | ')} |`;
      const rows = [block.head, ...block.rows].map((cells) => row(cells.map(cellIn)));
      const sides = { left: ':--', right: '--:', center: ':-:' };
      return [rows[0], row(block.align.map((side) => (side ? sides[side] : '---'))), ...rows.slice(1)].join(
        '\n',
      );
    }
  }
}

function itemIn({ task, blocks }: ListItem, marker: string, isLoose: boolean): string {
  const box = task === null ? '' : task ? '[x] ' : '[ ] ';
  const inside = blocksIn(blocks, isLoose ? '\n\n' : '\n');
  return marker + box + inside.replace(/\n(?=.)/g, `\n${' '.repeat(marker.length)}`);
}

const cellIn = (nodes: Inline[]): string => inlineIn(nodes).replaceAll('\n', '<br>').replaceAll('|', '\\|');

/** What would begin a heading, a quote or a list there is only text. */
const lineIn = (nodes: Inline[]): string =>
  inlineIn(nodes)
    .replace(/^[ \t]*(?=>|(?:#{1,6}|[*+-])(?:\s|$))/gm, '$&\\')
    .replace(/^[ \t]*\d+(?=[.)]\s)/gm, '$&\\');

/** What another reader could take for more than text, such as a tag or a list of addresses */
const MARK =
  /\\(?=[!-/:-@[-`{-~])|`|\*(?=\S)|(?<=\S)\*|~~|(?<![\p{L}\p{N}])_(?=\S)|(?<=\S)_(?![\p{L}\p{N}])|<(?=[a-z/!?])|(?<=\])[(:[]/giu;

const inlineIn = (nodes: Inline[]): string => nodes.map(nodeIn).join('');

function nodeIn(node: Inline): string {
  switch (node.kind) {
    case 'text':
      return node.text.replace(MARK, '\\$&');
    case 'br':
      return '\n';
    case 'code': {
      const marks = marksAround(node.text, 1);
      return /^`|`$/.test(node.text) ? `${marks} ${node.text} ${marks}` : marks + node.text + marks;
    }
    case 'strong':
      return `**${inlineIn(node.children)}**`;
    case 'em':
      return `*${inlineIn(node.children)}*`;
    case 'del':
      return `~~${inlineIn(node.children)}~~`;
    case 'link':
      if (node.auto && node.href) return node.href;
      return node.href ? `[${inlineIn(node.children)}](${inTarget(node.href)})` : inlineIn(node.children);
    case 'image':
      // What a picture shows is told only below one that stands alone.
      if (node.src) return pictureIn(node.src, '');
      return node.href ? `[${node.alt || 'Picture'}](${inTarget(node.href)})` : node.alt;
  }
}

const pictureIn = (address: string, alt: string): string => `![${alt}](${inTarget(address)})`;

const inTarget = (address: string): string => address.replaceAll('(', '%28').replaceAll(')', '%29');

/** More backticks than stand together in the text */
const marksAround = (text: string, fewest: number): string =>
  '`'.repeat(Math.max(fewest, ...(text.match(/`+/g) ?? []).map(({ length }) => length + 1)));
