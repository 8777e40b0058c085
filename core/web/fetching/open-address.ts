// Asks web servers, which may answer anything: only for so long, and in the owner's own network only if that is allowed.

import { checkedFetch } from '#platform/network';
import { siteOf } from '../../foundation/text/sites.ts';
import { isEverybodys } from '../../tools/made-up-addresses.ts';
import { refusalOf } from '../guard/address-guard.ts';
import { refusePrivateHost } from '../guard/private-addresses.ts';

/** Asks one address and follows no redirect, where there are no connections to guard. */
export type DeviceFetch = (
  url: string,
  request: { headers: Record<string, string>; signal: AbortSignal },
) => Promise<Response>;

export interface OpenOptions {
  /** It sees to it by itself that no name leads it into the owner's network. */
  deviceFetch?: DeviceFetch;
  allowPrivateNetwork?: boolean;
  httpsOnly?: boolean;
  signal?: AbortSignal;
  headers: Record<string, string>;
  /** Whether it may lead on to another site. */
  mayLead?: (next: string) => boolean;
  /** Sent to the asked site alone, not to where it leads. */
  ownHeaders?: Record<string, string>;
  /** For the whole answer, with all its redirects. */
  timeoutMs: number;
}

const MOST_REDIRECTS = 10;

const guardedFetch = (allowPrivateNetwork: boolean) =>
  checkedFetch((address, port) => {
    const refusal = refusalOf(address, port, allowPrivateNetwork);
    if (refusal) throw refusal;
  });
const publicFetch = guardedFetch(false);
const anyFetch = guardedFetch(true);

/** Hands the answer to `read`, with the address that it came from in the end. */
export async function openAddress<Result>(
  address: string,
  { signal, timeoutMs, ...options }: OpenOptions,
  read: (response: Response, url: URL) => Promise<Result>,
): Promise<Result> {
  const finished = new AbortController();
  const ends = [finished.signal, AbortSignal.timeout(timeoutMs), ...(signal ? [signal] : [])];
  try {
    const { response, url } = await follow(new URL(address), { ...options, signal: AbortSignal.any(ends) });
    return await read(response, url);
  } catch (error) {
    // What went wrong stands behind an error that only says that something did.
    throw error instanceof TypeError && error.cause instanceof Error ? error.cause : error;
  } finally {
    // Also ends an answer that nobody reads to its end.
    finished.abort();
  }
}

async function follow(
  start: URL,
  {
    signal,
    headers,
    ownHeaders,
    deviceFetch,
    allowPrivateNetwork,
    httpsOnly,
    mayLead = () => true,
  }: Omit<OpenOptions, 'timeoutMs'> & { signal: AbortSignal },
): Promise<{ response: Response; url: URL }> {
  const fetch = deviceFetch ?? (allowPrivateNetwork ? anyFetch : publicFetch);
  let url = start;
  for (let hops = 0; hops <= MOST_REDIRECTS; hops++) {
    if (url.protocol !== 'https:' && (httpsOnly || url.protocol !== 'http:'))
      throw new Error(`Only ${httpsOnly ? 'https' : 'http and https'} addresses can be fetched.`);
    if (!allowPrivateNetwork) refusePrivateHost(url.hostname);
    const response = await fetch(url.href, {
      headers: url.origin === start.origin ? { ...headers, ...ownHeaders } : headers,
      redirect: 'manual',
      signal,
    });
    const next = response.headers.get('location');
    if (!next || response.status < 300 || response.status > 399) return { response, url };
    await response.body?.cancel();
    url = new URL(next, url);
    // A brain may write there what it likes, and so could tell any site that it is sent on to.
    const isSame = siteOf(url.href) === siteOf(start.href);
    if (!isSame && ((isEverybodys(start.href) && !isEverybodys(url.href)) || !mayLead(url.href)))
      throw new Error(`It leads on to ${url.origin}/, which has to be opened by itself.`);
  }
  throw new Error('The address only leads on to others.');
}
