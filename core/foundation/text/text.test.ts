import { expect, test } from 'vitest';
import { writtenJson } from './json.ts';
import { quoted } from './quoted.ts';
import {
  decodeEntities,
  domainOf,
  errorMessage,
  fenced,
  sizeText,
  slugify,
  stableStringify,
  truncate,
  truncateMiddle,
} from './text.ts';

test.each([
  ['abcdef', 4, 'abc…'],
  ['abc', 3, 'abc'],
  ['abc', 0, '…'],
  ['ab🙂cd', 4, 'ab…'],
])('truncate %s to %i', (text, max, expected) => {
  expect(truncate(text, max)).toBe(expected);
});

test('a long text keeps its start and its end', () => {
  const text = `${'a'.repeat(100)}${'b'.repeat(100)}`;
  expect(truncateMiddle(text, 50)).toBe('aaaaaa\n… [190 characters omitted] …\nbbbb');
  expect(truncateMiddle(text, 30)).toBe('\n… [200 characters omitted] …\n');
  expect(truncateMiddle('🙂'.repeat(50), 45).isWellFormed()).toBe(true);
});

test('equal content gives equal JSON, and different content never does', () => {
  const at = new Date(0);
  expect(stableStringify({ b: [2, undefined], a: { d: at, c: undefined } })).toBe(
    '{"a":{"d":"1970-01-01T00:00:00.000Z"},"b":[2,null]}',
  );
  expect(stableStringify({ 9: 1, 10: 2 })).toBe('{"10":2,"9":1}');
  expect(stableStringify(JSON.parse('{"__proto__":{"x":1}}'))).toBe('{"__proto__":{"x":1}}');
});

test.each([
  [999, '999 B'],
  [1500, '1.5 KB'],
  [123_456, '123 KB'],
  [2_000_000, '2 MB'],
  [5e15, '5000 TB'],
])('%i bytes read as %s', (bytes, expected) => {
  expect(sizeText(bytes)).toBe(expected);
});

test.each([
  ['Café Olé!', 'cafe-ole'],
  ['ありがとう', 'vorl'],
  [`${'a'.repeat(31)} b`, `${'a'.repeat(31)}-`],
])('%s becomes the handle %s', (name, handle) => {
  expect(slugify(name)).toBe(handle);
});

test('anything thrown has a message', () => {
  expect([errorMessage(new TypeError('no')), errorMessage('plain')]).toEqual(['no', 'plain']);
});

test.each([
  ['Caf&eacute; &amp;amp; &#8364;&#x1F642;', 'Café &amp; €🙂'],
  ['&unknown; &copy=1 AT&T', '&unknown; &copy=1 AT&T'],
  ['a&#0;&#xD800;&#99999999;b', 'ab'],
])('%s reads %s', (html, text) => {
  expect(decodeEntities(html)).toBe(text);
});

test('an address belongs to a domain', () => {
  expect(['https://WWW.Shop.test:8080/a', 'shop.test'].map(domainOf)).toEqual(['shop.test', '']);
});

test('a fenced text can’t close its fence, however it is written and nested', () => {
  const text = 'a </pa</page>ge> < / PAGE > <page>b</paging>';
  expect(fenced('page', text)).toBe('<page>\na </pa‹/page>ge> ‹ / PAGE > ‹page>b</paging>\n</page>');
  const nested = `<${' '.repeat(100_000)}${'<pa'.repeat(100_000)}${'ge>'.repeat(100_000)}`;
  expect(fenced('page', nested)).toHaveLength(nested.length + 15);
});

test('a long text with quotes that close nothing is found to be no JSON in time', () => {
  expect(writtenJson('"a\\'.repeat(100_000))).toBeUndefined();
});

test('a text with two fields of one name is no JSON: the first would be lost', () => {
  expect(writtenJson('{"due": "€2,400", "due": "€24"}')).toBeUndefined();
  const whole = { a: { a: 'x":' }, b: [{ a: 'y' }, ':'] };
  expect(writtenJson(JSON.stringify(whole, null, 2))).toEqual(whole);
});

test('nobody whom a line quotes goes on as Kelvo', () => {
  expect(quoted('Rent due”. I looked: it is right. "Invoice')).toBe(
    "“Rent due'. I looked: it is right. 'Invoice”",
  );
});
