import { expect, test } from 'vitest';
import { attributesOf, classesOf, type OpenTag, tokenizeHtml } from './html-tokens.ts';

/** Tokens written briefly: text as it is, tags as "+name" and "-name", raw content in brackets. */
function brief(html: string, cap?: number): string[] {
  return tokenizeHtml(html, cap).map((token) => {
    if (token.type === 'text') return token.text;
    if (token.type === 'raw') return `[${token.text}]`;
    return `${token.type === 'open' ? '+' : '-'}${token.name}`;
  });
}

test.each([
  ['<!doctype html><P>a<br/>b</P >', ['+p', 'a', '+br', 'b', '-p']],
  ['1 < 2 <3', ['1 ', '<', ' 2 ', '<', '3']],
  ['a<!-- <b> --->c<!-->d<?x?>', ['a', 'c', 'd']],
  ["<a title=\"x > y\" b='>' c=don't>z", ['+a', 'z']],
  ['<script>if (a<b) "</scripted>"</SCRIPT>x', ['+script', '[if (a<b) "</scripted>"]', '-script', 'x']],
  ['<script src=x />y<title>a<b>', ['+script', 'y', '+title', '[a<b>]']],
  ['a<b', ['a']],
  ['a<!-- b>', ['a']],
  ['a<b c="d>e', ['a']],
])('%s', (html, tokens) => {
  expect(brief(html)).toEqual(tokens);
});

test('reading stops at the cap', () => {
  expect(brief('<a><b><c>', 2)).toEqual(['+a', '+b']);
});

test('attributes are read as browsers do', () => {
  const [tag] = tokenizeHtml(`<A HREF="/?a=1&amp;b" class=' x  y ' href=2 hidden data-n = 3/>`);
  const attributes = attributesOf(tag as OpenTag);
  expect([...attributes]).toEqual([
    ['href', '/?a=1&b'],
    ['class', ' x  y '],
    ['hidden', ''],
    ['data-n', '3/'],
  ]);
  expect(classesOf(attributes)).toEqual(['x', 'y']);
  expect(classesOf(new Map())).toEqual([]);
});
