// Where a vorl's browser may be sent, and what stands in the way of a sign-in.

import { addressesOf } from '#platform/network';
import { RuntimeError } from '../../../foundation/errors.ts';
import { isPrivateHostname } from '../../../foundation/text/private-hosts.ts';

export type SignInTarget =
  { ok: true; url: string; host: string; site: string; signedIn: boolean } | { ok: false; reason: string };

const STATUSES = {
  'bad-url': 400,
  private: 400,
  'web-off': 403,
  'not-found': 404,
  'no-browser': 409,
  'no-screen': 409,
  /** A sign-in window holds the vorl's browser. */
  'in-use': 409,
  /** A project holds it. */
  busy: 409,
  failed: 409,
};

export type SignInProblem = keyof typeof STATUSES;

export class SignInError extends RuntimeError {
  override readonly name = 'SignInError';
  readonly kind: SignInProblem;

  constructor(kind: SignInProblem, message: string) {
    super(message, STATUSES[kind]);
    this.kind = kind;
  }
}

/** The address of a web page that is about to open. Refuses early and in words what the proxy would later. */
export async function checkAddress(address: string, allowPrivate: boolean): Promise<URL> {
  const url = readAddress(address, allowPrivate);
  if (!allowPrivate && (await addressesOf(url.hostname)).some(isPrivateHostname)) throw isPrivate();
  return url;
}

/**
 * The address of a web page, as https where it has no scheme. Its name isn't looked up, since whoever has that name would hear of it
 * before anybody has allowed that.
 */
export function readAddress(address: string, allowPrivate: boolean): URL {
  const text = address.trim();
  // In "shop.example:8080" the colon brings a port.
  const hasScheme = /^[a-z][a-z\d+.-]*:(?!\d+(?:[/?#]|$))/i.test(text);
  const url = URL.parse(hasScheme ? text : `https://${text}`);
  if (!url) throw new SignInError('bad-url', "That doesn't look like a web address.");
  if (!isWebPage(url.href)) {
    throw new SignInError(
      'bad-url',
      'A sign-in window only opens web pages: the address needs to start with http:// or https://.',
    );
  }
  if (url.username || url.password) {
    throw new SignInError(
      'bad-url',
      "Leave the user name and password out of the address. You'll type them in the window.",
    );
  }
  if (!allowPrivate && isPrivateHostname(url.hostname)) throw isPrivate();
  return url;
}

const isPrivate = () =>
  new SignInError('private', "That address is on your own network, which a vorl's browser doesn't open.");

export function isWebPage(address: string): boolean {
  return /^https?:\/\//.test(address);
}

/** Without the query, which is another at each visit and can hold secrets. */
export const pathOf = (address: string): string => address.replace(/[?#].*/s, '');
