// Reads businesses out of a map search, a directory page and a business's own site. Nothing is ever guessed.

import { attributesOf, type HtmlToken, tokenizeHtml } from '../../foundation/text/html/html-tokens.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { decodeEntities, domainOf } from '../../foundation/text/text.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';
import { statedThings } from '../../web/search/structured-data.ts';
import { type Lead, leadOf, MOST_LEADS } from './leads.ts';

const MOST_TOKENS = 100_000;

const EMAIL = /(?<![\w.+-])[\w.+-]{1,64}@(?:[a-z\d-]{1,63}\.){1,5}(?!png|jpe?g|webp|gif|svg)[a-z]{2,24}\b/i;
/** In plain text a number is a phone's behind a word that says so, or else with its country. */
const PHONES = [
  /(?<=\b(?:tel|telefone?|(?:tele)?phone|call)\b\W{1,4})[+(]?\d[\d ().-]{5,18}\d/i,
  /\+\d[\d ().-]{6,18}\d/,
];
/** What a visitor says of a business may name any number. */
const QUOTES = /[“„«][^”“»]{1,2000}[”“»]/g;
const CONTACT_PAGE = /\/[^/]{0,40}(?:[ck]onta[ck]?t|impressum)[^/]{0,40}\/?$/i;

/** What one search of OpenStreetMap answered. */
export function placesIn(answer: unknown[], kind: string): Lead[] {
  return answer.filter(isRecord).map((place) => {
    const tags = isRecord(place.extratags) ? place.extratags : {};
    const at = isRecord(place.address) ? place.address : {};
    const tag = (name: string) => tags[name] ?? tags[`contact:${name}`];
    const town = at.city ?? at.town ?? at.village ?? at.suburb;
    return leadOf({
      name: place.name,
      kind,
      address: joined([joined([at.road, at.house_number], ' '), joined([at.postcode, town], ' ')], ', '),
      phone: tag('phone') ?? tag('mobile'),
      email: tag('email'),
      website: tag('website'),
      source: `https://www.openstreetmap.org/${place.osm_type}/${place.osm_id}`,
    });
  });
}

/** What a directory tells machines; else each heading or table row that has a way to reach someone. */
export function listingsIn(html: string, url: string): Lead[] {
  const tokens = tokenizeHtml(html, MOST_TOKENS);
  const stated = statedThings(tokens, isBusiness).map((business) => statedLead(business, url));
  if (stated.length > 1) return stated.slice(0, MOST_LEADS);
  const shown = sectionsOf(tokens)
    .map((section) => {
      const website = linksIn(section, url).find((link) => leadsElsewhere(link, url));
      return leadOf({ ...contactIn(section, url), name: firstWords(section), website, source: url });
    })
    .filter(({ phone, email }) => phone || email);
  return shown.length > 0 ? shown.slice(0, MOST_LEADS) : stated;
}

/** How a site says it can be reached, and its own page that may say more. */
export function contactOfSite(
  html: string,
  url: string,
): { phone: string; email: string; contactPage?: string } {
  const tokens = tokenizeHtml(html, MOST_TOKENS);
  const stated = statedLead(statedThings(tokens, isBusiness)[0] ?? {}, url);
  // Elsewhere on it, anybody may have written a review.
  const said = CONTACT_PAGE.test(url) ? tokens : partsOf(tokens, /^(?:header|footer|address)$/, true);
  const shown = leadOf(contactIn(said, url));
  const contactPage = linksIn(tokens, url).find(
    (link) => domainOf(link) === domainOf(url) && CONTACT_PAGE.test(link),
  );
  return { phone: stated.phone || shown.phone, email: stated.email || shown.email, contactPage };
}

const isBusiness = ({ name, telephone, email, address }: JsonObject) =>
  Boolean(name && (telephone || email || address));

function statedLead({ name, address: at, telephone, email, url }: JsonObject, source: string): Lead {
  const address = isRecord(at)
    ? joined([at.streetAddress, joined([at.postalCode, at.addressLocality], ' ')], ', ')
    : at;
  const website = leadsElsewhere(String(url), source) ? url : '';
  return leadOf({ name, address, phone: telephone, email: EMAIL.exec(String(email))?.[0], website, source });
}

/** An entry's page in the directory is not the business's own site: its footer would give the directory's number. */
function leadsElsewhere(link: string, from: string): boolean {
  return /^https?:/.test(link) && domainOf(link) !== domainOf(from);
}

/** Each goes from a heading or a row's start to the next, or to the end of what holds the list. */
function sectionsOf(tokens: HtmlToken[]): HtmlToken[][] {
  const sections: HtmlToken[][] = [];
  let section: HtmlToken[] | null = null;
  for (const token of tokens) {
    if (token.type === 'open' && /^(?:h[2-4]|tr)$/.test(token.name)) {
      section = [];
      sections.push(section);
    }
    if (token.type !== 'text' && /^(?:footer|main|article|table)$/.test(token.name)) section = null;
    section?.push(token);
  }
  return sections;
}

function firstWords(section: HtmlToken[]): string {
  const end = section.findIndex((token) => token.type === 'close' && /^(?:h[2-4]|td|th)$/.test(token.name));
  return textIn(section.slice(0, Math.max(0, end)));
}

function contactIn(tokens: HtmlToken[], url: string): { phone?: string; email?: string } {
  const links = linksIn(tokens, url);
  const linked = (scheme: string) =>
    links.find((link) => link.startsWith(scheme))?.slice(scheme.length) ?? '';
  const dialled = linked('tel:').replaceAll('%20', ' ').replace(/^%2B/i, '+');
  const text = textIn(partsOf(tokens, /^(?:blockquote|q)$/, false)).replace(QUOTES, '');
  const phone = PHONES.map((form) => form.exec(text)).find(Boolean);
  return {
    phone: (/^\+?[\d ().-]{6,24}/.exec(dialled) ?? phone)?.[0],
    email: (EMAIL.exec(linked('mailto:')) ?? EMAIL.exec(text))?.[0],
  };
}

/** What stands in such parts of a page, or what doesn't, as in quotations, where visitors have their say */
function partsOf(tokens: HtmlToken[], names: RegExp, isWanted: boolean): HtmlToken[] {
  let isInside = false;
  return tokens.filter((token) => {
    if (token.type !== 'text' && names.test(token.name)) isInside = token.type === 'open';
    return isInside === isWanted;
  });
}

function linksIn(tokens: HtmlToken[], url: string): string[] {
  return tokens.flatMap((token) => {
    const href = token.type === 'open' && token.name === 'a' && attributesOf(token).get('href');
    return (href && URL.parse(href, url)?.href) || [];
  });
}

function textIn(tokens: HtmlToken[]): string {
  return decodeEntities(tokens.flatMap((token) => (token.type === 'text' ? token.text : [])).join('\n'));
}

function joined(parts: unknown[], between: string): string {
  return parts.filter((part) => part && typeof part === 'string').join(between);
}
