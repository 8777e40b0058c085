import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { firstChars } from '../../foundation/text/text.ts';
import type { FamilySwitch } from '../../foundation/vocabulary/family.ts';
import { isCountry, parseLocale } from '../../foundation/vocabulary/region.ts';
import type { FetchedPage, FetchedText, GuardedFetchOptions } from '../../web/fetching/guarded-fetch.ts';
import { fetchForVorl, fetchHtmlForVorl, LONGEST_HTML } from '../../web/fetching/guarded-fetch.ts';
import { BROWSER_HEADERS } from '../../web/fetching/request-headers.ts';
import { refusePrivateHost } from '../../web/guard/private-addresses.ts';
import type { SearchResult } from '../../web/search/search-results.ts';
import { WebSearch } from '../../web/search/web-search.ts';

/** How a phone fetches, which has no connections of its own to guard. */
export type DeviceFetch = (
  url: string,
  signal?: AbortSignal,
  headers?: Record<string, string>,
) => Promise<FetchedText>;

const SEARCH_SWITCH = 'settings.webSearch';

export interface WebAccessOptions {
  store: Store;
  config: RuntimeConfig;
  family: { allows(what: FamilySwitch): boolean };
}

/** How vorls reach the web: its pages, and the search engines. */
export class WebAccess {
  readonly #needs: WebAccessOptions;
  readonly #fetchImpl: DeviceFetch | undefined;
  readonly #search: WebSearch;

  constructor(options: WebAccessOptions, fetchImpl?: DeviceFetch) {
    this.#needs = options;
    this.#fetchImpl = fetchImpl;
    const { config } = options;
    this.#search = new WebSearch({
      fetch: async (address, signal, headers) => {
        const { status, html } = await this.fetchHtml(address, signal, { headers });
        return { status, text: html };
      },
      braveKey: config.braveApiKey,
      gapMs: config.searchGapMs,
      addresses: config.webAddresses,
    });
  }

  async fetchHtml(
    url: string,
    signal?: AbortSignal,
    { headers, mayLead }: Pick<GuardedFetchOptions, 'headers' | 'mayLead'> = {},
  ): Promise<FetchedPage> {
    const fetchImpl = this.#fetchImpl;
    const { allowPrivateNetwork } = this.#needs.config;
    if (!fetchImpl) {
      return fetchHtmlForVorl(url, { allowPrivateNetwork, signal, headers, mayLead });
    }
    const { text, ...page } = await this.#fetchFromDevice(fetchImpl, url, signal, {
      ...BROWSER_HEADERS,
      ...headers,
    });
    return { ...page, html: firstChars(text, LONGEST_HTML) };
  }

  async fetchUrl(
    url: string,
    signal?: AbortSignal,
    { mayLead }: Pick<GuardedFetchOptions, 'mayLead'> = {},
  ): Promise<FetchedText> {
    const fetchImpl = this.#fetchImpl;
    const { allowPrivateNetwork } = this.#needs.config;
    return fetchImpl
      ? this.#fetchFromDevice(fetchImpl, url, signal)
      : fetchForVorl(url, { allowPrivateNetwork, signal, mayLead });
  }

  /** The phone follows redirects by itself, so where it ended is looked at as well. */
  async #fetchFromDevice(
    fetchImpl: DeviceFetch,
    url: string,
    signal?: AbortSignal,
    headers?: Record<string, string>,
  ): Promise<FetchedText> {
    this.#refusePrivate(url);
    const page = await fetchImpl(url, signal, headers);
    this.#refusePrivate(page.url);
    return page;
  }

  #refusePrivate(address: string): void {
    const url = URL.parse(address);
    if (url && !this.#needs.config.allowPrivateNetwork) refusePrivateHost(url.hostname);
  }

  get searchEngines(): string[] {
    return this.#search.engineNames;
  }

  searchEnabled(): boolean {
    const { store, family } = this.#needs;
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
    const place = isCountry(wanted) ? wanted : owner?.country;
    const language = parseLocale(owner?.locale)?.language ?? 'en';
    return this.#search.search(query, count, signal, place ? { country: place, language } : {});
  }
}
