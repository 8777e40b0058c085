/*
 * Fetches a picture and either returns its bytes with the type they show or throws a
 * `PictureRefusal` with a status and a sentence. `openAddress` handles redirects, time and private
 * networks, and gives the answer to `readPicture`, which checks status, stated type, size and
 * content in that order. Errors from below are translated in one place, so callers get a
 * `PictureRefusal` whatever failed on the way.
 */
import { isTooLarge } from '../../foundation/picture-size.ts';
import { readStart } from '../../foundation/read-start.ts';
import { PrivateAddressError } from '../guard/private-addresses.ts';
import { openAddress } from './open-address.ts';
import { VORL_HEADERS } from './request-headers.ts';

export interface FetchedPicture {
  url: string;
  /** What its bytes show, whatever the site says. */
  type: string;
  bytes: Uint8Array;
}

export interface PictureFetchOptions {
  allowPrivateNetwork: boolean;
  httpsOnly: boolean;
  /**
   * Also named in the refusal, in millions: 1,000,000 reads as "over 1 MB".
   */
  maxBytes: number;
  signal?: AbortSignal;
  timeoutMs?: number;
}

/** Why there is no picture, in a sentence for the owner. */
export class PictureRefusal extends Error {
  override readonly name = 'PictureRefusal';
  readonly status: number;

  constructor(status: number, message: string) {
    super(message);
    this.status = status;
  }
}

export const PRIVATE_PICTURE = "That address is on a private network, so I won't fetch it.";
const SHOWN_KINDS = 'PNG, JPEG, WebP, GIF or AVIF';
/**
 * `accept` has to come after the spread, or the general one from VORL_HEADERS would win.
 */
const HEADERS = { ...VORL_HEADERS, accept: 'image/avif,image/webp,image/png,image/jpeg,image/gif' };

export async function fetchPictureForVorl(
  address: string,
  { maxBytes, timeoutMs = 10_000, ...options }: PictureFetchOptions,
): Promise<FetchedPicture> {
  try {
    return await openAddress(address, { ...options, headers: HEADERS, timeoutMs }, (response, url) =>
      readPicture(response, url, maxBytes),
    );
  } catch (error) {
    // `readPicture` runs inside this try, so its own refusals must pass first, or they would all
    // end as the 502 below.
    if (error instanceof PictureRefusal) throw error;
    if (error instanceof PrivateAddressError) throw new PictureRefusal(403, PRIVATE_PICTURE);
    if (error instanceof DOMException && error.name === 'TimeoutError') {
      const limit = `over ${timeoutMs / 1000} seconds`;
      throw new PictureRefusal(504, `The site took too long to send the picture (${limit}).`);
    }
    // Whatever is left ends here: failed connections, too many redirects, a refused protocol, and
    // also a stop by the caller's signal.
    throw new PictureRefusal(502, "I couldn't reach the site that has the picture.");
  }
}

async function readPicture(response: Response, url: URL, maxBytes: number): Promise<FetchedPicture> {
  const { status } = response;
  if (status === 404 || status === 410) throw new PictureRefusal(404, "There's no picture at that address.");
  if (!response.ok)
    throw new PictureRefusal(502, `The site didn't give the picture (it answered ${status}).`);
  const contentType = response.headers.get('content-type') ?? '';
  // A missing or general type may pass, since the bytes are checked later. SVG is refused here,
  // before its body is read.
  if (!/^(?:image\/(?:png|jpe?g|webp|gif|avif)|application\/octet-stream|$)/i.test(contentType))
    throw new PictureRefusal(415, `That isn't a kind of picture I show (${SHOWN_KINDS}).`);

  const { bytes, isWhole } = await readStart(response, maxBytes);
  if (!isWhole) throw new PictureRefusal(413, `That picture is too big (over ${maxBytes / 1_000_000} MB).`);
  // Checked before the kind, as no pattern fits zero bytes and the reason given would be the wrong
  // one.
  if (bytes.length === 0) throw new PictureRefusal(502, 'The site sent an empty picture.');
  const type = pictureType(bytes);
  if (!type) throw new PictureRefusal(415, `That isn't really a picture of a kind I show (${SHOWN_KINDS}).`);
  if (isTooLarge(bytes)) throw new PictureRefusal(413, 'That picture has too many dots to show.');
  return { url: url.href, type, bytes };
}

/** How files of each kind begin; a dot stands for any byte. */
const BEGINNINGS: [type: string, pattern: RegExp][] = [
  ['image/png', /^.PNG/s],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8[79]a/],
  ['image/webp', /^RIFF....WEBP/s],
  ['image/avif', /^....ftypavi[fs]/s],
];

function pictureType(bytes: Uint8Array): string | null {
  // One character for each byte, so places in the patterns are byte offsets. The longest pattern
  // needs 12, as in 'RIFF', four bytes of any value and 'WEBP'.
  const beginning = String.fromCharCode(...bytes.subarray(0, 16));
  return BEGINNINGS.find(([, pattern]) => pattern.test(beginning))?.[0] ?? null;
}
