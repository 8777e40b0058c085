/*
 * Gives page fetching and web search one entry point, both bound to the runtime's configuration.
 * The constructor fixes the network settings once and builds the search around this class's own
 * fetchHtml, so requests to search engines go out under the same settings as page fetches. Whether
 * search is on is worked out afresh from the store and the family's switches. searchWeb runs
 * without consulting that answer, so searchEnabled is a separate question for its callers.
 */
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { FamilySwitch } from '../../foundation/vocabulary/family.ts';
import { isCountry, parseLocale } from '../../foundation/vocabulary/region.ts';
import type { FetchedPage, FetchedText, GuardedFetchOptions } from '../../web/fetching/guarded-fetch.ts';
import { fetchForVorl, fetchHtmlForVorl } from '../../web/fetching/guarded-fetch.ts';
import type { DeviceFetch } from '../../web/fetching/open-address.ts';
import type { SearchResult } from '../../web/search/search-results.ts';
import { WebSearch } from '../../web/search/web-search.ts';

const SEARCH_SWITCH = 'settings.webSearch';

export interface WebAccessOptions {
  store: Store;
  config: RuntimeConfig;
  family: { allows(what: FamilySwitch): boolean };
}

/** How vorls reach the web: its pages, and the search engines. */
export class WebAccess {
  readonly #needs: WebAccessOptions;
  readonly #way: Pick<GuardedFetchOptions, 'allowPrivateNetwork' | 'deviceFetch'>;
  readonly #search: WebSearch;

  constructor(options: WebAccessOptions, deviceFetch?: DeviceFetch) {
    this.#needs = options;
    const { config } = options;
    this.#way = { allowPrivateNetwork: config.allowPrivateNetwork, deviceFetch };
    this.#search = new WebSearch({
      // An arrow function, so that `this` is still this instance when the search calls it later.
      fetch: async (address, signal, headers) => {
        const { status, html } = await this.fetchHtml(address, signal, { headers });
        return { status, text: html };
      },
      braveKey: config.braveApiKey,
      gapMs: config.searchGapMs,
      addresses: config.webAddresses,
    });
  }

  fetchHtml(
    url: string,
    signal?: AbortSignal,
    options: Pick<GuardedFetchOptions, 'headers' | 'mayLead'> = {},
  ): Promise<FetchedPage> {
    // The order of the spreads matters: #way comes after the caller's options, so nothing passed
    // in can replace the network settings.
    return fetchHtmlForVorl(url, { ...options, ...this.#way, signal });
  }

  fetchUrl(
    url: string,
    signal?: AbortSignal,
    options: Pick<GuardedFetchOptions, 'mayLead'> = {},
  ): Promise<FetchedText> {
    return fetchForVorl(url, { ...options, ...this.#way, signal });
  }

  get searchEngines(): string[] {
    return this.#search.engineNames;
  }

  searchEnabled(): boolean {
    const { store, family } = this.#needs;
    // A missing entry counts as on, since only a stored '0' switches search off. The family has to
    // allow it as well, so enableSearch(true) alone may not be enough.
    return store.getKv(SEARCH_SWITCH) !== '0' && family.allows('web');
  }

  enableSearch(on: boolean): void {
    this.#needs.store.setKv(SEARCH_SWITCH, on ? '1' : '0');
  }

  /** Searches as the owner would where they live, or in a country of one's choice. */
  searchWeb(
    query: string,
    count: number,
    signal?: AbortSignal,
    { country }: { country?: string } = {},
  ): Promise<{ results: SearchResult[]; engine: string }> {
    const [owner] = this.#needs.store.listOwners();
    const wanted = country?.trim().toUpperCase();
    // " de " is trimmed to "DE" and wins if it is a known country. Anything unknown or left out
    // falls back to the first listed owner's country.
    const place = isCountry(wanted) ? wanted : owner?.country;
    const language = parseLocale(owner?.locale)?.language ?? 'en';
    // The language stays the owner's even when another country is asked for. Without a place it is
    // dropped too, and the search gets no region at all.
    return this.#search.search(query, count, signal, place ? { country: place, language } : {});
  }
}
