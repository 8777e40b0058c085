import { path, withToken } from '../client/request.ts';
import { transport } from '../client/transport.ts';

/**
 * Where the page loads a picture of the web from: through the core, when that fetches pictures for it. Never with plain
 * http, in which a page could name a device at home.
 */
export function pictureSrc(address: string): string {
  const secured = address.replace(/^http:/i, 'https:');
  return transport().pictures ? withToken(path`/api/img?u=${secured}`) : secured;
}
