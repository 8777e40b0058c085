/*
 * Runs WebSearch on invented answers, handed over by a fetch function in place of the network. The
 * search helper leaves Brave out and sets no gap, unless a test says otherwise. The tests then
 * look at the results, at the addresses and headers that were asked for, and at the order of the
 * engines.
 */
import { expect, test, vi } from 'vitest';
import { WEB_ADDRESSES } from '../../foundation/runtime-config.ts';
import { WebSearch, type WebSearchOptions } from './web-search.ts';

/**
 * The advertisement leads to the engine itself and names no target in “uddg”, so it must vanish;
 * the second link does name one.
 */
const DUCK = `
  <div class="result results_links result--ad"><h2 class="result__title"><a rel="nofollow" class="result__a"
    href="https://duckduckgo.com/y.js?ad_domain=shop.test">Buy now</a></h2></div>
  <div class="result results_links results_links_deep web-result"><h2 class="result__title"><a class="result__a"
    href="//duckduckgo.com/l/?uddg=https%3A%2F%2Fnews.test%2Fa%3Fb%3D1&amp;rut=x">Rain &amp; <b>wind</b></a></h2>
    <a class="result__url" href="#">news.test</a><a class="result__snippet" href="#">It <b>rains</b>.</a></div>`;

/**
 * The link before the heading isn't the result's. “Other” has no text of its own, and the
 * advertisement behind it must not supply one.
 */
const BING = `<ol><li class="b_ad"><h2><a href="https://ads.test">Ad</a></h2></li>
  <li class="b_algo"><a class="tilk" href="https://news.test">news.test</a><h2><a
    href="https://www.bing.com/ck/a?!&amp;p=x&amp;u=a1aHR0cHM6Ly9uZXdzLnRlc3Qvdz94PTE&amp;ntb=1">Weather</a></h2>
    <div class="b_caption"><p>Sun all day.</p></div></li>
  <li class="b_algo"><h2><a href="https://other.test/">Other</a></h2></li>
  <li class="b_ad b_adBottom"><div class="b_caption"><p>Call 0900 555 1234</p></div></li></ol>`;

const BRAVE = JSON.stringify({
  web: { results: [{ title: 'News', url: 'https://news.test/', description: 'It <strong>rains</strong>' }] },
});

const answer = (text: string, status = 200) => ({ status, text });

function search(fetch: WebSearchOptions['fetch'], options: Partial<WebSearchOptions> = {}) {
  return new WebSearch({
    fetch,
    braveKey: null,
    gapMs: 0,
    addresses: WEB_ADDRESSES,
    ...options,
  });
}

test('results lead to the pages themselves, without advertisements', async () => {
  const ask = vi.fn(async (_address: string) => answer(DUCK));
  expect(await search(ask).search('rain & wind', 5, undefined, { country: 'ZA', language: 'en' })).toEqual({
    engine: 'DuckDuckGo',
    results: [{ url: 'https://news.test/a?b=1', title: 'Rain & wind', snippet: 'It rains.' }],
  });
  // Country and language become DuckDuckGo's region, the country first in lower case.
  expect(ask.mock.calls[0]?.[0]).toMatch(/\?q=rain\+%26\+wind&kl=za-en$/);
});

test.each(['!eves my code', 'my code eves!', '! my code', '\\my code', '！eves my code'])(
  'no engine sends the words of %j on to a site',
  async (query) => {
    const ask = vi.fn(async (_address: string) => answer(''));
    await search(ask).search(query, 5);
    // An empty page holds no results, so both engines that need no key are asked.
    expect(ask).toHaveBeenCalledTimes(2);
    for (const [address] of ask.mock.calls)
      expect(new URL(address).searchParams.get('q')).toMatch(/^[a-z ]*my code[a-z ]*$/);
  },
);

test('the next engine is asked when one fails, refuses or finds nothing', async () => {
  // Brave's JSON is broken and DuckDuckGo's 202 isn't a 200, so Bing's page counts. Later calls
  // find the list empty and get 500.
  const answers = [answer('{"error":', 200), answer('<p>Are you human?', 202), answer(BING)];
  const engines = search(async () => answers.shift() ?? answer('', 500), { braveKey: 'key' });
  expect(engines.engineNames).toEqual(['Brave', 'DuckDuckGo', 'Bing']);
  expect(await engines.search('weather', 1)).toEqual({
    engine: 'Bing',
    results: [{ url: 'https://news.test/w?x=1', title: 'Weather', snippet: 'Sun all day.' }],
  });
  await expect(engines.search('weather', 1)).rejects.toThrow('No search engine answered.');

  // Both answer without results: that's no error, and the first to answer is named.
  const empty = search(async () => answer('<p>No results.'));
  expect(await empty.search('zzz', 1)).toEqual({ engine: 'DuckDuckGo', results: [] });
});

test('only Brave gets its key', async () => {
  const ask = vi.fn(async (address: string) => answer(address.includes('brave') ? BRAVE : ''));
  const { results } = await search(ask, { braveKey: 'key' }).search('rain', 3, undefined, { country: 'PT' });
  expect(results).toEqual([{ url: 'https://news.test/', title: 'News', snippet: 'It rains' }]);
  // One call in all: Brave found something, so no other engine was asked.
  expect(ask.mock.calls).toEqual([
    [
      expect.stringMatching(/q=rain&count=3&country=PT$/),
      undefined,
      expect.objectContaining({ 'x-subscription-token': 'key' }),
    ],
  ]);
});

test('a stop ends the wait between two searches', async () => {
  const engines = search(async () => answer(DUCK), { gapMs: 600_000 });
  // The first search takes its turn at once; the second would wait ten minutes.
  await engines.search('first', 1);
  const abort = new AbortController();
  const waiting = engines.search('second', 1, abort.signal);
  abort.abort(new Error('Stopped.'));
  await expect(waiting).rejects.toThrow('Stopped.');
});
