import { defineTool, type ToolMaker, type ToolServices } from '../tools/tool.ts';
import type { FetchedPage, GuardedFetchOptions } from './fetching/guarded-fetch.ts';
import type { SearchResult } from './search/search-results.ts';

/** A place of offers that only a signed-in browser sees. */
export interface Marketplace {
  name: string;
  domain: string;
}

/** What the web tools need of the runtime. */
export interface WebServices extends ToolServices {
  readonly signIns: { marketplaces(): Marketplace[] };
  readonly web: {
    fetchHtml(
      url: string,
      signal?: AbortSignal,
      options?: Pick<GuardedFetchOptions, 'headers' | 'mayLead'>,
    ): Promise<FetchedPage>;
    searchEnabled(): boolean;
    searchWeb(
      query: string,
      count: number,
      signal?: AbortSignal,
      options?: { country?: string },
    ): Promise<{ results: SearchResult[]; engine: string }>;
  };
}

export const defineWebTool: ToolMaker<WebServices> = defineTool;
