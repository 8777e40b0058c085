// Pictures of the web for the page: each is fetched once and here, so that no site sees who looks at it.

import type { Context } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { isPrivateHostname } from '../../core/foundation/text/private-hosts.ts';
import { findCarried } from '../../core/foundation/text/sensitive-data.ts';
import {
  type FetchedPicture,
  fetchPictureForVorl,
  PictureRefusal,
  PRIVATE_PICTURE,
} from '../../core/web/fetching/picture-fetch.ts';
import { sameOriginOnly } from '../access.ts';
import { HttpError, queryOf } from '../http.ts';
import { PictureCache } from '../picture-cache.ts';
import type { RouteContext } from '../route-context.ts';
import type { ErrorView } from '../views.ts';

const LONGEST_ADDRESS = 2000;
const PRIVATE_DETAILS = "That address holds something private, so I won't fetch it.";
const MOST_FAILURES = 200;
const FAILURE_KEPT_MS = 60_000;

export interface PictureRouteOptions {
  now?: () => number;
  cache?: PictureCache;
  fetchPicture?: (address: string) => Promise<FetchedPicture>;
  /** Those of all vorls: a brain writes pictures into its replies, and so their addresses. */
  savedSecrets?: () => string[];
  /** Whether an address holds what a vorl has read in private. */
  carriesPrivate?: (address: string) => boolean;
}

export function pictureRoutes(
  { app }: Pick<RouteContext, 'app'>,
  {
    now = Date.now,
    cache = new PictureCache({ now }),
    fetchPicture = fetchForPage,
    savedSecrets = () => [],
    carriesPrivate = () => false,
  }: PictureRouteOptions = {},
): void {
  const running = new Map<string, Promise<FetchedPicture>>();
  const failures = new Map<string, { refusal: PictureRefusal; at: number }>();

  async function picture(address: string): Promise<FetchedPicture> {
    const kept = cache.get(address);
    if (kept) return kept;
    const failed = failures.get(address);
    if (failed && now() - failed.at < FAILURE_KEPT_MS) throw failed.refusal;
    const fetching = running.get(address) ?? fetchOnce(address);
    running.set(address, fetching);
    return fetching;
  }

  async function fetchOnce(address: string): Promise<FetchedPicture> {
    try {
      const found = await fetchPicture(address);
      cache.set(address, found);
      return found;
    } catch (error) {
      const refusal =
        error instanceof PictureRefusal ? error : new PictureRefusal(502, "I couldn't get that picture.");
      failures.delete(address);
      failures.set(address, { refusal, at: now() });
      for (const oldest of failures.keys()) if (failures.size > MOST_FAILURES) failures.delete(oldest);
      throw refusal;
    } finally {
      running.delete(address);
    }
  }

  app.get('/api/img', async (c) => {
    try {
      sameOriginOnly(c);
      // A brain could have its owner click on a link to this, and so tell a site anything.
      if (!/^(?:image)?$/.test(c.req.header('sec-fetch-dest') ?? '')) {
        throw new PictureRefusal(403, "That's only for the pictures of a page.");
      }
      const { href } = checkPictureAddress(queryOf(c, 'u'));
      // A brain can write anything into an address, but not into those that stand on the pages it found.
      const isWritten = queryOf(c, 'found') === undefined;
      if (isWritten && (findCarried(href, savedSecrets()).length > 0 || carriesPrivate(href)))
        throw new PictureRefusal(403, PRIVATE_DETAILS);
      return answer(c, await picture(href));
    } catch (error) {
      if (!(error instanceof PictureRefusal || error instanceof HttpError)) throw error;
      const { message, status } = error;
      const failure: ErrorView = { error: message };
      return c.json(failure, status as ContentfulStatusCode, { 'cache-control': 'no-store' });
    }
  });
}

function fetchForPage(address: string): Promise<FetchedPicture> {
  return fetchPictureForVorl(address, { allowPrivateNetwork: false, httpsOnly: true, maxBytes: 6_000_000 });
}

/** The address of a public picture, without a fragment. */
function checkPictureAddress(text = ''): URL {
  if (!text.trim()) throw new PictureRefusal(400, "Give the picture's address, like /api/img?u=https://… .");
  if (text.length > LONGEST_ADDRESS) throw new PictureRefusal(400, 'That address is too long.');
  const url = URL.parse(text);
  if (!url) throw new PictureRefusal(400, "That isn't a web address.");
  if (url.protocol !== 'https:') throw new PictureRefusal(400, 'Only https pictures are shown.');
  if (url.username || url.password)
    throw new PictureRefusal(400, "An address with a name or password in it isn't allowed.");
  if (url.port) throw new PictureRefusal(400, 'Only the usual https port is allowed.');
  if (isPrivateHostname(url.hostname)) throw new PictureRefusal(403, PRIVATE_PICTURE);
  url.hash = '';
  return url;
}

/** Nothing in a picture may run, even if it is opened by itself. */
function answer(c: Context, { type, bytes }: FetchedPicture): Response {
  return c.body(bytes as Uint8Array<ArrayBuffer>, 200, {
    'content-type': type,
    'content-length': String(bytes.length),
    'x-content-type-options': 'nosniff',
    'cache-control': 'private, max-age=86400',
    'content-security-policy': "default-src 'none'; sandbox",
    'cross-origin-resource-policy': 'same-origin',
    'referrer-policy': 'no-referrer',
  });
}
