/*
 * Feeds HTML to `readPage` and compares the title, text and links that come out. Both of its ways
 * are covered: content without its surroundings, and the whole page when too little is left.
 */
import { expect, test } from 'vitest';
import { readPage } from './page-text.ts';

/**
 * 219 characters, just over the 200 below which `readPage` falls back to the whole page.
 */
const LONG = 'Words and more words. '.repeat(10).trim();

test('a page reads as its content, without what surrounds it', () => {
  const page = readPage(
    `<title>News &amp; more</title><style>p{}</style><nav>Home<nav>Sub</nav>Shop</nav>
    <h1>Rain
      tomorrow</h1><p>${LONG}</p><ul><li>Coat<li><a href="/umbrellas?a=1&amp;b=2">Umbrella</a></ul>
    <table><tr><th>Day<th>Sun<tr><td>Mon<td>0 h</table><script>alert("</p>")</script><footer>Imprint</footer>`,
    'https://news.test/today/',
  );
  expect(page).toEqual({
    title: 'News & more',
    text: `# Rain tomorrow\n\n${LONG}\n\n- Coat\n- Umbrella\n\nDay | Sun\nMon | 0 h`,
    links: [{ text: 'Umbrella', url: 'https://news.test/umbrellas?a=1&b=2' }],
  });
});

// The first row has nothing outside its aside, and the unclosed nav of the last swallows all after
// 'First', so both fall back to the whole page. On the button only the line with a price is kept.
test.each([
  ['<aside><p>All is in here.</p></aside>', 'All is in here.'],
  [`<main><p>${LONG}<aside>Never with wine</aside></main><aside>Offers</aside>`, `${LONG}\nNever with wine`],
  ['12<sup>99</sup> €', '12 99 €'],
  [
    `<p>${LONG}<nav>Home</nav><button>Start free, then 9.90 € a week</button><footer>Imprint</footer>`,
    `${LONG}\nStart free, then 9.90 € a week`,
  ],
  ['<p>Your appointment: <s>Monday</s> Tuesday</p>', 'Your appointment: Tuesday'],
  [`<p>First<nav>never closed<p>${LONG}`, `First\nnever closed\n${LONG}`],
])('a page built differently isn’t lost (%#)', (html, text) => {
  expect(readPage(html).text).toBe(text);
});
