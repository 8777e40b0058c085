import { unlessAborted } from '../../core/foundation/time-limits.ts';
import type { DeviceFetch } from '../../core/web/fetching/open-address.ts';
import type { AskPhone } from './asks.ts';

/** Some sites refuse with a number of their own, such as 999. */
const HIGHEST_STATUS = 599;

/**
 * A vorl's requests, as the phone makes them. It connects to wherever a name leads, which may be the owner's router, and
 * doesn't tell. But only the site itself has the certificate for its name, so they all use HTTPS.
 */
export function fetchThroughPhone(askPhone: AskPhone): DeviceFetch {
  return async (address, { headers, signal }) => {
    const url = address.replace(/^http:/, 'https:');
    const asked = askPhone('net.fetch', { url, headers });
    const { status, contentType, location, text } = await unlessAborted(signal, asked, () => signal.reason);
    const [type] = contentType.split(';');
    return new Response(text || null, {
      status: Math.min(status, HIGHEST_STATUS),
      headers: {
        // The phone has read the text, whatever the page says of its letters.
        'content-type': type ? `${type}; charset=utf-8` : '',
        // It may come with letters that no header takes.
        ...(location && { location: new URL(location, address).href }),
      },
    });
  };
}
