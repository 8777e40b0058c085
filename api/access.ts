// Who may ask: only the owner's own pages and programs, under the names that are Kelvo's.

import type { Context, MiddlewareHandler } from 'hono';
import { equalBytes, sha256 } from '../core/foundation/crypto.ts';
import { hasPass, LINK_KEY_HEADER } from '../core/foundation/text/address-pass.ts';
import { HttpError } from './http.ts';

/**
 * No other site may frame Kelvo, and none is looked up before somebody clicks on its link: a brain can write anything into
 * its name. And the page may use threads, which hearing and speaking need.
 */
export const securityHeaders: MiddlewareHandler = async (c, next) => {
  await next();
  const { headers } = c.res;
  headers.set('x-frame-options', 'DENY');
  headers.set('x-dns-prefetch-control', 'off');
  headers.set('cross-origin-opener-policy', 'same-origin');
  headers.set('cross-origin-embedder-policy', 'require-corp');
  if (!headers.has('content-security-policy'))
    headers.set('content-security-policy', "frame-ancestors 'none'");
};

/** Keeps out a web site that has its own name lead to this machine. */
export function answerOnlyTo(
  hosts: string[],
  isOwnAddress: (address: string) => boolean = () => false,
): MiddlewareHandler {
  const names = new Set(hosts.map((host) => host.toLowerCase()));
  return async (c, next) => {
    const host = (c.req.header('host') ?? '').toLowerCase().replace(/:\d+$/, '');
    // Asked each time: a computer's addresses change with its network.
    if (!names.has(host) && !isOwnAddress(host.replace(/^\[|\]$/g, ''))) {
      throw new HttpError(`This server doesn't answer to "${host}". Add it to KELVO_ALLOWED_HOSTS.`, 403);
    }
    await next();
  };
}

/** Other sites can send requests to Kelvo, though they can't read its answers: they must change nothing. */
export const changeOnlyFromOwnPages: MiddlewareHandler = async (c, next) => {
  if (c.req.method !== 'GET' && c.req.method !== 'HEAD') sameOriginOnly(c);
  await next();
};

/** Programs and scripts pass too: they send none of what a browser tells about a page. */
export function sameOriginOnly(c: Context): void {
  const site = c.req.header('sec-fetch-site');
  const origin = c.req.header('origin');
  const isOwn =
    site === undefined
      ? origin === undefined || originHost(origin) === c.req.header('host')
      : site === 'same-origin' || site === 'none';
  if (!isOwn) throw new HttpError("Only Kelvo's own pages can do that.", 403);
}

/** The host with its port; "" for a text that is no address. */
function originHost(text: string): string {
  return URL.parse(text)?.host ?? '';
}

/** Who has the token also gets the key that makes links to show (`withPass`): a token can be guessed, by which a link was made. */
export function askForToken(token: string, linkKey: string): MiddlewareHandler {
  return async (c, next) => {
    const [, bearer] = /^Bearer (.*)$/.exec(c.req.header('authorization') ?? '') ?? [];
    const { pathname, search } = new URL(c.req.url);
    const isOpen =
      pathname === '/api/health' || (c.req.method === 'GET' && hasPass(pathname + search, linkKey));
    if (!isOpen && !tokenMatches(bearer ?? c.req.query('token'), token)) {
      throw new HttpError('Missing or wrong API token.', 401);
    }
    await next();
    if (!isOpen) c.res.headers.set(LINK_KEY_HEADER, linkKey);
  };
}

/** Takes equally long for every wrong token. */
function tokenMatches(given: unknown, expected: string): boolean {
  return typeof given === 'string' && equalBytes(sha256(given), sha256(expected));
}
