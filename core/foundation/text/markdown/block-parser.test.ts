/*
 * Parses short Markdown texts and compares the block trees, folded into one-line strings, with
 * what is expected. `sketch` and `one` call each other, so nested quotes and lists show up as
 * nested brackets. The last tests check the contents list and that huge repetitive input is parsed
 * in time.
 */
import { expect, test } from 'vitest';
import { contentsHeadings, dropTitleHeading, parseMarkdown } from './block-parser.ts';
import type { Block } from './blocks.ts';
import { inlineText } from './inline-parser.ts';

/** The blocks in short: `h1#plan Plan`, `ul(a | b)`, `quote(p …)`. */
const sketch = (blocks: Block[]): string => blocks.map(one).join(' / ');

function one(block: Block): string {
  switch (block.kind) {
    case 'p':
      return inlineText(block.children);
    case 'heading':
      return `h${block.level}#${block.id} ${block.text}`;
    case 'code':
      return `code:${block.lang}(${block.text})`;
    case 'hr':
      return 'hr';
    case 'figure':
      return `figure(${block.src} ${block.alt})`;
    case 'quote':
      return `${block.callout ? `${block.callout.kind}:${block.callout.label}` : 'quote'}(${sketch(block.blocks)})`;
    case 'list': {
      const boxes = { true: '☑', false: '☐', null: '' };
      const items = block.items.map(({ task, blocks }) => boxes[`${task}`] + sketch(blocks)).join(' | ');
      return `${block.ordered ? `ol${block.start}` : 'ul'}${block.loose ? ' loose' : ''}(${items})`;
    }
    case 'table': {
      const row = (cells: Parameters<typeof inlineText>[0][]) => cells.map(inlineText).join(',');
      return `table[${block.align}](${[block.head, ...block.rows].map(row).join(' | ')})`;
    }
  }
}

// A shorter fence doesn't close a longer one, and a heading id that is taken gets a number: with
// `plan-2` given to the second "Plan", "Plan 2" becomes `plan-2-2`.
test.each([
  ['```js\ncode\n\n# no', 'code:js(code\n\n# no)'],
  ['  ````\n  a\n    b\n```\n   ````\nend', 'code:(a\n  b\n```) / end'],
  ['# Title #\n####### x\n#tag\n#\n##### C#', 'h1#title Title / ####### x #tag / h4#c C#'],
  [
    '# Plan\n# Plan\n# Plan 2\n# Café au lait!\n# ?!',
    'h1#plan Plan / h1#plan-2 Plan / h1#plan-2-2 Plan 2 / h1#cafe-au-lait Café au lait! / h1#section ?!',
  ],
  ['a\n---\nb\n* * *\n- - x', 'a / hr / b / hr / ul(ul(x))'],
  ['![Chart](https://a.test/p.png)', 'figure(https://a.test/p.png Chart)'],
  ['![Chart](http://a.test/p.png)', 'Chart'],
])('%j is read as blocks', (text, expected) => {
  expect(sketch(parseMarkdown(text))).toBe(expected);
});

// Only a number 1 may break into a paragraph, so "2. Two" stays in the intro. A blank line between
// items or inside one makes the list loose; one after the last item doesn't.
test.each([
  ['Intro\n2. Two\n- Three', 'Intro 2. Two / ul(Three)'],
  ['3) a\n4) b\n- c', 'ol3(a | b) / ul(c)'],
  ['- [x] done\n- [ ] open\n- [x]', 'ul(☑done | ☐open | [x])'],
  ['- a\n  - b\n    1. c\n- d', 'ul(a / ul(b / ol1(c)) | d)'],
  ['- a\n\n- b\n\ntext', 'ul loose(a | b) / text'],
  ['1. a\nlazy\n\n   more\n\n2. b', 'ol1 loose(a lazy / more | b)'],
  ['- ```\n  x\n  ```\n- y', 'ul(code:(x) | y)'],
])('%j is read as a list', (text, expected) => {
  expect(sketch(parseMarkdown(text))).toBe(expected);
});

// Nine marks make eight quotes: at that depth the lines left are joined as plain text, with the
// ninth mark and the "#" still in it.
test.each([
  ['> a\nlazy\n> > b\n# c', 'quote(a lazy / quote(b)) / h1#c c'],
  ['> [!WARNING]\n> Mind the gap', 'warning:Warning(Mind the gap)'],
  ['> [!CAUTION] x', 'danger:Caution(x)'],
  ['> Pro tip: use *keys*', 'tip:Pro tip(use keys)'],
  ['> **Bottom line:** it works\n>\n> b', 'important:Bottom line(it works / b)'],
  ['> **Summary**\n> - a', 'important:Summary(ul(a))'],
  ['> Random: text', 'quote(Random: text)'],
  [`${'>'.repeat(9)} # a\n${'>'.repeat(9)} b`, `${'quote('.repeat(8)}> # a > b${')'.repeat(8)}`],
])('%j is read as a quote', (text, expected) => {
  expect(sketch(parseMarkdown(text))).toBe(expected);
});

// Short rows are filled up and long ones cut to the width of the head. A column without a given
// side goes right only if its cells all read as amounts, so one "n/a" keeps it unaligned.
test.each([
  ['|a|b \\| c|\n|:-|:-:|\n|1|\n|2|3|4|\n\nx', 'table[left,center](a,b | c | 1, | 2,3) / x'],
  ['a|b\n-|-|-\nc|d', 'a|b -|-|- c|d'],
  ['a|b\n-|-\nx|$1,200\ny|30 kg\nz|n/a', 'table[,](a,b | x,$1,200 | y,30 kg | z,n/a)'],
  ['a|b\n-|-\nx|$1,200\ny|30 kg\nz|7', 'table[,right](a,b | x,$1,200 | y,30 kg | z,7)'],
  ['a|b\n-|-\nA1|10 km/h\nB2|9 km/h', 'table[,](a,b | A1,10 km/h | B2,9 km/h)'],
])('%j is read as a table', (text, expected) => {
  expect(sketch(parseMarkdown(text))).toBe(expected);
});

// Of six headings, `c` is too deep and `e` is in a quote, which leaves the four a list needs.
// Without the title three are left, so the list is empty.
test('contents list the headings of a document that has several', () => {
  const blocks = parseMarkdown('# My  Plan!\n## a\n### b\n#### c\n## d\n> # e');
  expect(contentsHeadings(blocks).map(({ text }) => text)).toEqual(['My  Plan!', 'a', 'b', 'd']);
  expect(contentsHeadings(dropTitleHeading(blocks, 'my plan'))).toEqual([]);
  expect(dropTitleHeading(blocks, 'Other')).toBe(blocks);
});

// Far longer than any document; a search that failed and began anew at every line or character would take minutes.
test.each([
  '> ',
  '- ',
  '  - a\n',
  '\n',
  '- a\n\n',
  '|',
  'a|b\n',
  '# ',
  '#',
  '-',
  '- \n\n\n',
  '```',
  '`',
  '[!',
  '1. x\n ',
])('a document full of %j is read in time', (piece) => {
  // Each text has 300,000 characters whatever the length of its piece. The closing `end` gives
  // even a text of blank lines one block.
  const text = piece.repeat(300_000 / piece.length);
  expect(parseMarkdown(`${text}\nend`).length).toBeGreaterThan(0);
});
