/*
 * Feeds short texts to LightMarkdown and compares the HTML it gives, first for how lines become
 * blocks, then for what one line becomes, and last for speed on very long input. The helpers strip
 * the outer div and the attributes that web links share, so the expected strings show only what
 * differs.
 */
import { renderToStaticMarkup } from 'react-dom/server';
import { expect, test } from 'vitest';
import { LightMarkdown } from './light-markdown.tsx';

/**
 * The s flag lets the dot cross line breaks, which code blocks keep in their text.
 */
const render = (text: string) =>
  renderToStaticMarkup(<LightMarkdown text={text} />)
    .replace(/^<div class="md">(.*)<\/div>$/s, '$1')
    .replaceAll(' target="_blank" rel="noreferrer noopener"', '');

const p = (content: string) => `<p class="md-p">${content}</p>`;
const link = (address: string, label: string) => `<a href="${address}">${label}</a>`;

/**
 * Tram carries value="2" because its number differs from the first one; Book's number is already
 * the list's start. Spaces, or tabs after a blank line, give the same nesting.
 */
const BOOK_AND_TRAM =
  '<ol class="md-list" start="1"><li>Book<ul class="md-list"><li>a</li><li>b</li></ul></li><li value="2">Tram</li></ol>';

// A number equal to the first gets no value, so "1. 1. 7." counts 1, 2, 7. "1.5 million" is no
// item, because a blank must follow the marker.
test.each([
  [
    'Here:\n```js\na*b*\n```\nDone',
    `${p('Here:')}<pre class="md-pre" data-lang="js"><code>a*b*</code></pre>${p('Done')}`,
  ],
  [
    '```the loan\na\n``` was refused\n```npm start```',
    `<pre class="md-pre" data-lang="the loan"><code>a</code></pre>${p('was refused')}${p('<code>npm start</code>')}`,
  ],
  ['```\nno end\n\n- a', '<pre class="md-pre"><code>no end\n\n- a</code></pre>'],
  [
    '1. one\n- two\n3) three',
    '<ol class="md-list" start="1"><li>one</li><li>two</li><li value="3">three</li></ol>',
  ],
  [
    '1. one\n\n2. two',
    '<ol class="md-list" start="1"><li>one</li></ol><ol class="md-list" start="2"><li>two</li></ol>',
  ],
  ['• a\n * b', '<ul class="md-list"><li>a</li><li>b</li></ul>'],
  ['1. Book\n   - a\n   - b\n2. Tram', BOOK_AND_TRAM],
  ['1. Book\n\n\t- a\n\t- b\n2. Tram', BOOK_AND_TRAM],
  ['1. a\n1. b\n7. c', '<ol class="md-list" start="1"><li>a</li><li>b</li><li value="7">c</li></ol>'],
  ['1.5 million', p('1.5 million')],
  ['## Plan\r\nCall Sam\n\n ## Plan', p('Plan<br/>Call Sam') + p(' ## Plan')],
])('%j becomes blocks', (text, html) => {
  expect(render(text)).toBe(html);
});

// The leftmost form that fits wins, and marks don't nest. In "**bold *and* italic**" the bold form
// can't cross the star before "and", so the search moves on one character and finds "*bold *" as
// italic. A star right after a digit opens nothing, which keeps "2*5*3" whole.
test.each([
  ['**a `b` c**', '<strong>a `b` c</strong>'],
  ['**bold *and* italic**', '*<em>bold </em>and* italic**'],
  ['***Now***', '*<strong>Now</strong>*'],
  ['__a__ *b* `**c**`', '<strong>a</strong> <em>b</em> <code>**c**</code>'],
  ['snake_case, _single_, 2 * 3 * 4', 'snake_case, _single_, 2 * 3 * 4'],
  ['2*5*3 mg, 2\\*5\\*3 mg, 5**2 or 3**2', '2*5*3 mg, 2*5*3 mg, 5**2 or 3**2'],
  ['see [the [map](https://a.test/x) here', `see [the ${link('https://a.test/x', 'map')} here`],
  ['[x](javascript:alert(1)) [y](HTTPS://a.test)', '[x](javascript:alert(1)) [y](HTTPS://a.test)'],
  ['[x](https://a.test/b_(c)) d', `${link('https://a.test/b_(c)', 'x')} d`],
  ['[](https://a.test/b) [z](https://)', `[](${link('https://a.test/b', 'a.test/b')}) [z](https://)`],
  ['(see “https://a.test/b”).', `(see “${link('https://a.test/b', 'a.test/b')}”).`],
  ['<img src=x onerror=alert(1)>', '&lt;img src=x onerror=alert(1)&gt;'],
  ['https://a.test/"onclick="x', `${link('https://a.test/', 'a.test/')}&quot;onclick=&quot;x`],
])('%j becomes words', (text, html) => {
  expect(render(text)).toBe(p(html));
});

// Any of these would take minutes if a search that failed began anew at every character.
test.each(['[', '[]', '[a](http://x<', '](http://', 'http://', '_', '\t', '1'])(
  'a megabyte of %j is read at once',
  (piece) => {
    // repeat drops the fraction where the length doesn't divide evenly: 13 characters go in 76,923
    // times. The closing x shows that the text was read to its end, inside a paragraph or a link.
    expect(render(`${piece.repeat(1_000_000 / piece.length)}x`)).toMatch(/x<\/(p|a)>/);
  },
);
