import { findCarried } from '../../core/foundation/text/sensitive-data.ts';
import { linkToShow } from '../client/request.ts';
import { transport } from '../client/transport.ts';

/** Loads as no picture. */
const NO_PICTURE = 'data:,';

/**
 * Where the page loads a picture of the web from: through the core, which knows what is private and fetches no address
 * that tells of it. Where the core fetches none, only one that was `found` is loaded: it stands on a page, and no brain
 * wrote its address. Never with plain http, in which a page could name a device at home.
 */
export function pictureSrc(address: string, { found = false } = {}): string {
  const secured = address.replace(/^http:/i, 'https:');
  if (findCarried(secured).length > 0) return NO_PICTURE;
  if (transport().pictures) return linkToShow('GET /api/img', { u: secured, found: found ? 1 : undefined });
  return found ? secured : NO_PICTURE;
}
