import { expect, test } from 'vitest';
import { type Inline, inlineText, parseInline, safeHref, safeImageSrc } from './inline-parser.ts';

/** The tree in short: `{em a}`, `{link https://a.test/|label}`. */
const sketch = (nodes: Inline[]): string =>
  nodes
    .map((node) => {
      if (node.kind === 'text') return node.text;
      if (node.kind === 'br') return '{br}';
      if ('text' in node) return `{code ${node.text}}`;
      if (node.kind === 'image') return `{image ${node.src ?? node.href}|${node.alt}}`;
      return `{${node.kind} ${'href' in node ? `${node.href}|` : ''}${sketch(node.children)}}`;
    })
    .join('');

test.each([
  ['*a* __b__ ***c*** ~~d~~', '{em a} {strong b} {strong {em c}} {del d}'],
  ['*a**', '{em a*}'],
  ['**bold*', '**bold*'],
  ['~single~ ~~~three~~~ * a *', '~single~ ~~~three~~~ * a *'],
  ['snake_case_name, 2*3*4, *2*3*, a*b*c', 'snake_case_name, 2*3*4, {em 2*3}, a{em b}c'],
  ['**a *b* c**', '{strong a {em b} c}'],
  ['*a `*` b*', '{em a {code *} b}'],
  ['`` ` `` and ``` open', '{code `} and ``` open'],
  ['`[a](https://a.test) *b*`', '{code [a](https://a.test) *b*}'],
  ['\\*a\\* \\b', '*a* \\b'],
  ['one  \n  two\\\nthree<BR/>four<br >', 'one{br}two{br}three{br}four{br}'],
  ['<script>alert(1)</script>', '<script>alert(1)</script>'],
])('%j is read as words', (text, expected) => {
  expect(sketch(parseInline(text))).toBe(expected);
});

test.each([
  ['[a [b] c](https://a.test/x "Title")', '{link https://a.test/x|a [b] c}'],
  [
    '[a](<https://a.test/(x> ) [b](https://a.test/(x))',
    '{link https://a.test/(x|a} {link https://a.test/(x)|b}',
  ],
  ['[**a** https://b.test](mailto:ada@post.test)', '{link mailto:ada@post.test|{strong a} https://b.test}'],
  ['[a](javascript:alert(1)) [b](data:text/html,x)', '{link null|a} {link null|b}'],
  [
    '[a](/etc) [b] (https://a.test) [c](https://a.test',
    '{link null|a} [b] ({link https://a.test/|a.test}) [c]({link https://a.test/|a.test}',
  ],
  [
    '[![chart](https://a.test/p.png)](https://a.test)',
    '{link https://a.test/|{image https://a.test/p.png|chart}}',
  ],
  ['![*chart*](http://a.test/p.png)', '{image http://a.test/p.png|chart}'],
  ['“https://a.test/b.”', '“{link https://a.test/b|a.test/b}.”'],
  ['see https://a.test/b_(c)), ok', 'see {link https://a.test/b_(c)|a.test/b_(c)}), ok'],
  ['**https://a.test/x**', '{strong {link https://a.test/x|a.test/x}}'],
  ['http://a http://ab xhttp://abc', 'http://a {link http://ab/|ab} xhttp://abc'],
  ['<https://a.test/"x">', '{link https://a.test/%22x%22|https://a.test/"x"}'],
  [`[${'a'.repeat(3100)}](x)`, `[${'a'.repeat(3100)}](x)`],
])('%j leads where it says', (text, expected) => {
  expect(sketch(parseInline(text))).toBe(expected);
});

test.each([
  [' HTTPS://A.test/x y ', null],
  ['HTTPS://A.test/x', 'https://a.test/x'],
  ['java\nscript:alert(1)', null],
  ['http:alert(1)', null],
  ['https://', null],
  ['MAILTO:a@b.co?subject=Hi', 'MAILTO:a@b.co?subject=Hi'],
  ['mailto:a@b', null],
  ['mailto:a@b.co?subject=a\u0000b', null],
])('a link to %j leads to %s', (address, href) => {
  expect(safeHref(address)).toBe(href);
});

test('pictures load over https only', () => {
  expect(safeImageSrc('http://a.test/p.png')).toBeNull();
  expect(safeImageSrc('https://a.test/p.png')).toBe('https://a.test/p.png');
});

test('what lies deeper than nine levels stays text', () => {
  const nested = (levels: number) => `${'!['.repeat(levels)}x${'](https://a.test)'.repeat(levels)}`;
  expect(inlineText(parseInline(nested(9)))).toBe('x');
  expect(inlineText(parseInline(nested(10)))).toBe('![x](https://a.test)');
});

// Far longer than any document; a search that failed and began anew at every character would take minutes.
test.each([
  '[',
  '![',
  '[a](',
  '[`',
  '*a** ',
  '*a _b ~~c ',
  '`a``b```c',
  'http://',
  'http://a)',
  '<http://',
  ' ',
  '\\',
  '*_',
])('a long run of %j is read in time', (piece) => {
  const text = piece.repeat(300_000 / piece.length);
  expect(inlineText(parseInline(`${text}x]`)).length).toBeGreaterThan(0);
});
