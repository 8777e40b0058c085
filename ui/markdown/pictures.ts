import { path, withToken } from '../client/request.ts';
import { transport } from '../client/transport.ts';

/** Where the page loads a picture of the web from: through the core, when that fetches pictures for it. */
export function pictureSrc(address: string): string {
  const isProxied = transport().pictures && /^https:\/\//i.test(address);
  return isProxied ? withToken(path`/api/img?u=${address}`) : address;
}
