import { findCarried } from '../../core/foundation/text/sensitive-data.ts';
import { linkTo } from '../client/request.ts';
import { transport } from '../client/transport.ts';

/** Loads as no picture. */
const NO_PICTURE = 'data:,';

/**
 * Where the page loads a picture of the web from: through the core, when that fetches pictures for it. Never with plain
 * http, in which a page could name a device at home, nor from an address in which a brain wrote something private. One
 * that was `found` stands on a page, and no brain wrote it.
 */
export function pictureSrc(address: string, { found = false } = {}): string {
  const secured = address.replace(/^http:/i, 'https:');
  if (findCarried(secured).length > 0) return NO_PICTURE;
  return transport().pictures
    ? linkTo('GET /api/img', { u: secured, found: found ? 1 : undefined })
    : secured;
}
