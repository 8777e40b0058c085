// A brain learns of a link only where it leads, and whether its words pretend otherwise.

import {
  collapseSpaces,
  decodeEntities,
  domainOf,
  firstChars,
  truncate,
} from '../../../foundation/text/text.ts';
import { seenText } from '../../../foundation/text/unseen.ts';
import { publisherOf } from '../../../tools/great-sites.ts';
import { sitesNamedIn } from '../../../tools/made-up-addresses.ts';

export interface LinkFact {
  /** The link's words; "" when they are a web address themselves. */
  text: string;
  /** With what other sites its address names: known ones send on to anybody. */
  domain: string;
  /** The words name another site than the link leads to. */
  mismatch: boolean;
}

const LONGEST_HOST = 253;

/** Undefined for a target that is no web address. */
export function linkFactOf(written: string, href: string): LinkFact | undefined {
  const domain = hostOf(href.trim());
  if (!domain) return undefined;
  const sites = [domain, ...sitesNamedIn(href).filter((site) => !isOf(site, domain))];
  const words = firstChars(collapseSpaces(seenText(decodeEntities(written))), 300);
  const isAddress = /^(?:https?:\/\/|www\.)/i.test(words);
  const named = isAddress ? hostOf(words) : domainInText(words);
  return {
    text: isAddress ? '' : truncate(words, 80),
    domain: truncate(sites.join('→'), LONGEST_HOST),
    mismatch: named !== '' && sites.some((site) => !isOf(named, site)),
  };
}

const isOf = (host: string, other: string): boolean => publisherOf(host) === publisherOf(other);

/** Puts "[link to example.com]" in place of each web address, and adds it to `links`. */
export function markLinks(text: string, links: LinkFact[]): string {
  return text.replace(/\b(?:https?:\/\/|www\.)[^\s<>"'`)\]}]*[^\s<>"'`)\]}.,;:!?]/gi, (address) => {
    const link = linkFactOf(address, address);
    if (!link) return address;
    links.push(link);
    return `[link to ${link.domain}]`;
  });
}

function hostOf(address: string): string {
  const whole = address.replace(/^(?:\/\/|(?=www\.))/i, 'https://');
  return /^https?:\/\//i.test(whole) ? domainOf(whole).slice(-LONGEST_HOST) : '';
}

function domainInText(text: string): string {
  const found = /\b(?:[a-z0-9-]{1,63}\.)+[a-z]{2,}\b/i.exec(text)?.[0] ?? '';
  return found.toLowerCase().replace(/^www\./, '');
}
