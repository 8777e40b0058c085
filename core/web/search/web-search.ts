/*
 * Puts a question to search engines in turn and returns the results of the first that finds any.
 * For each engine, the search waits for its turn, builds the address from that engine's
 * parameters, has the given fetch function load it and lets the engine's own reader make results
 * of the text. An engine that fails only passes the question on; a stop by the signal ends the
 * whole search.
 */
import type { WebAddresses } from '../../foundation/runtime-config.ts';
import { SitePace } from '../fetching/pace.ts';
import { readBravesAnswer, readResultPage, type SearchResult } from './search-results.ts';

export interface WebSearchOptions {
  fetch(
    address: string,
    signal: AbortSignal | undefined,
    headers: Record<string, string>,
  ): Promise<{ status: number; text: string }>;
  /** Null leaves Brave out. */
  braveKey: string | null;
  /** Least time between two questions to the engines. */
  gapMs: number;
  addresses: WebAddresses;
}

/**
 * The country is in upper case, as in “ZA”; in lower case Brave wouldn't be told of it.
 */
export interface SearchRegion {
  country?: string;
  language?: string;
}

interface Question extends SearchRegion {
  query: string;
  count: number;
}

/**
 * The headers here win over the language header, and a throw in read counts as no answer.
 */
interface Engine {
  name: string;
  address: string;
  headers?: Record<string, string>;
  parameters(question: Question): Record<string, string>;
  read(answer: string): SearchResult[];
}

/** Those that Brave can search in; others make it refuse the question. */
const BRAVE_COUNTRIES = new Set(
  'AR AU AT BE BR CA CL CN DK FI FR DE HK IN ID IT JP KR MY MX NL NZ NO PH PL PT RU SA ZA ES SE CH TW TR GB US'.split(
    ' ',
  ),
);

/** "!shop rain" would send the words on to that shop, and "\rain" to the first result. */
const SENDING_ON = /[!！\\]/g;

/** Asks one search engine after another until one finds something. */
export class WebSearch {
  readonly #options: WebSearchOptions;
  readonly #engines: Engine[];
  /**
   * One pace for all engines, so going on to the next one takes a turn too.
   */
  readonly #pace: SitePace;

  constructor(options: WebSearchOptions) {
    this.#options = options;
    this.#engines = enginesFor(options);
    this.#pace = new SitePace(options.gapMs);
  }

  get engineNames(): string[] {
    return this.#engines.map(({ name }) => name);
  }

  async search(
    words: string,
    count: number,
    signal?: AbortSignal,
    region: SearchRegion = {},
  ): Promise<{ results: SearchResult[]; engine: string }> {
    // A space, not nothing, so that the words on both sides stay apart.
    const query = words.replace(SENDING_ON, ' ');
    let foundNothing: string | null = null;
    for (const engine of this.#engines) {
      const results = await this.#ask(engine, { query, count, ...region }, signal);
      // DuckDuckGo and Bing aren't told the count, so it's applied here.
      if (results && results.length > 0) return { results: results.slice(0, count), engine: engine.name };
      // An empty answer differs from null: one is enough to report nothing found instead of an
      // error.
      if (results) foundNothing ??= engine.name;
    }
    if (foundNothing) return { results: [], engine: foundNothing };
    throw new Error('No search engine answered. Try again in a minute.');
  }

  /** Null when the engine didn't answer. */
  async #ask(engine: Engine, question: Question, signal?: AbortSignal): Promise<SearchResult[] | null> {
    const { country, language } = question;
    await this.#pace.takeTurn(signal);
    const address = `${engine.address}?${new URLSearchParams(engine.parameters(question))}`;
    // “en” and “ZA” give “en-ZA,en;q=0.8”.
    const spoken = language && {
      'accept-language': country ? `${language}-${country},${language};q=0.8` : language,
    };
    try {
      const { status, text } = await this.#options.fetch(address, signal, { ...spoken, ...engine.headers });
      return status === 200 ? engine.read(text) : null;
    } catch {
      // Without this a stop would look like a failed engine and the next one would be tried.
      signal?.throwIfAborted();
      return null;
    }
  }
}

function enginesFor({ braveKey, addresses }: WebSearchOptions): Engine[] {
  const brave: Engine = {
    name: 'Brave',
    address: addresses.brave,
    headers: { accept: 'application/json', 'x-subscription-token': braveKey ?? '' },
    parameters: ({ query, count, country = '' }) => ({
      q: query,
      count: String(count),
      ...(BRAVE_COUNTRIES.has(country) && { country }),
    }),
    read: readBravesAnswer,
  };
  const duckDuckGo: Engine = {
    name: 'DuckDuckGo',
    address: addresses.duckDuckGo,
    parameters: ({ query, country, language = 'en' }) => ({
      q: query,
      ...(country && { kl: `${country.toLowerCase()}-${language}` }),
    }),
    read: readResultPage,
  };
  const bing: Engine = {
    name: 'Bing',
    address: addresses.bing,
    parameters: ({ query, country, language }) => ({
      q: query,
      ...(country && { cc: country }),
      ...(language && { setlang: language }),
    }),
    read: readResultPage,
  };
  // Brave comes first, and only with a key, so its empty token is never sent.
  return [...(braveKey ? [brave] : []), duckDuckGo, bing];
}
