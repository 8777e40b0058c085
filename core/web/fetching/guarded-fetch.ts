// Pages and other texts of the web, as a vorl reads them.

import { readStart } from '../../foundation/read-start.ts';
import { partOfPage } from '../../foundation/text/excerpt.ts';
import { firstChars } from '../../foundation/text/text.ts';
import { type OpenOptions, openAddress } from './open-address.ts';
import { readPage } from './page-text.ts';
import { BROWSER_HEADERS, VORL_HEADERS } from './request-headers.ts';

export interface FetchedText {
  /**
   * Where the text came from after all redirects, not the address that was asked for.
   */
  url: string;
  status: number;
  contentType: string;
  text: string;
}

export interface FetchedPage extends Omit<FetchedText, 'text'> {
  html: string;
}

/** Its headers are sent to the asked site alone. */
export type GuardedFetchOptions = Partial<Omit<OpenOptions, 'httpsOnly' | 'ownHeaders'>>;

/**
 * Counted in characters after decoding, whereas MOST_BYTES bounds what is read of the body before
 * it.
 */
export const LONGEST_HTML = 2_000_000;
const LONGEST_TEXT = 40_000;
const MOST_BYTES = 4_000_000;
const TIMEOUT_MS = 20_000;

/**
 * The last alternative matches an empty type, so an answer without the header is let through.
 * 'application/problem+json' fits by the optional part before the plus sign; 'image/png' doesn't
 * fit.
 */
const TEXT_TYPES = /^(?:text\/|application\/(?:[\w.-]+\+)?(?:json|xml|javascript|x-ndjson)|$)/i;

/** A page as a browser would get it. */
export async function fetchHtmlForVorl(
  address: string,
  options: GuardedFetchOptions = {},
): Promise<FetchedPage> {
  const { text, ...page } = await fetchText(address, BROWSER_HEADERS, options);
  return { ...page, html: firstChars(text, LONGEST_HTML) };
}

/** A page's words, or an API's answer as it is. */
export async function fetchForVorl(address: string, options: GuardedFetchOptions = {}): Promise<FetchedText> {
  const page = await fetchText(address, VORL_HEADERS, options);
  // A page sent under another type, such as text/plain, is still known by how it begins.
  const isHtml = /html/i.test(page.contentType) || /^\s*<(?:!doctype html|html)/i.test(page.text);
  // Markup is taken out before the cut, so the limit is spent on words and not on tags.
  return { ...page, text: partOfPage(isHtml ? readPage(page.text).text : page.text, LONGEST_TEXT) };
}

async function fetchText(
  address: string,
  headers: Record<string, string>,
  { headers: ownHeaders, timeoutMs = TIMEOUT_MS, signal, ...options }: GuardedFetchOptions,
): Promise<FetchedText> {
  try {
    return await openAddress(address, { ...options, signal, headers, ownHeaders, timeoutMs }, readText);
  } catch (error) {
    // The caller's signal can carry a timeout of its own with the same error name; once it has
    // fired, the error is passed on as it is.
    if (error instanceof DOMException && error.name === 'TimeoutError' && !signal?.aborted)
      throw new Error('The site took too long to answer.');
    throw error;
  }
}

async function readText(response: Response, url: URL): Promise<FetchedText> {
  const contentType = response.headers.get('content-type') ?? '';
  if (!TEXT_TYPES.test(contentType)) throw new Error(`That address holds no text (${contentType}).`);
  const { bytes } = await readStart(response, MOST_BYTES);
  const text = decode(bytes, contentType);
  // Looked for after decoding: UTF-16 is full of zero bytes, but its decoded text isn't.
  if (text.includes('\0')) throw new Error('That address holds no text, whatever the site says.');
  return { url: url.href, status: response.status, contentType, text };
}

/** A page may name its encoding itself. */
function decode(bytes: Uint8Array, contentType: string): string {
  // Latin-1 turns each byte into one character and can't fail, so ASCII markup is readable before
  // the encoding is known.
  const start = new TextDecoder('latin1').decode(bytes.subarray(0, 1024));
  // The header wins over a meta tag in the first 1024 bytes, and without either it is UTF-8.
  // 'text/html; charset=iso-8859-1' gives 'iso-8859-1'.
  const [, name = 'utf-8'] =
    /charset\s*=\s*["']?([\w-]+)/i.exec(contentType) ??
    /<meta[^>]*charset\s*=\s*["']?([\w-]+)/i.exec(start) ??
    [];
  try {
    return new TextDecoder(name).decode(bytes);
  } catch {
    // An encoding name that TextDecoder doesn't know makes it throw; the text is then read as
    // UTF-8, with replacement characters for broken bytes.
    return new TextDecoder().decode(bytes);
  }
}
