/*
 * Writes the address that asks a picture library for pictures and turns its JSON answer into items
 * for cards. Neither function fetches: what a caller loads from the address goes as text into
 * readPictures.
 */
import { isRecord } from '../../foundation/text/json.ts';
import { domainOf, truncate } from '../../foundation/text/text.ts';
import type { PictureItem } from '../../foundation/vocabulary/cards/found-cards.ts';

/** Asks a library for pictures that everybody may use, also in a shop's flyer. */
export function pictureSearch(address: string, query: string, count: number): string {
  const wanted = { q: query, page_size: String(count), license_type: 'commercial,modification' };
  return `${address}?${new URLSearchParams(wanted)}`;
}

/**
 * Text that isn't JSON throws here; a missing list of results gives no pictures.
 */
export function readPictures(answer: string): PictureItem[] {
  const { results } = JSON.parse(answer);
  const found: unknown[] = Array.isArray(results) ? results : [];
  return found.filter(isRecord).flatMap((picture) => {
    const text = (name: string) => (typeof picture[name] === 'string' ? picture[name].trim() : '');
    const [thumbnail, url] = [text('thumbnail') || text('url'), text('foreign_landing_url')];
    // A picture lacking an https thumbnail or a web page is dropped, and the others stay.
    if (!thumbnail.startsWith('https:') || !/^https?:/.test(url)) return [];
    return {
      thumbnail,
      url,
      title: truncate(text('title') || 'Untitled', 140),
      creator: text('creator') || null,
      license: licenseName(text('license'), text('license_version')),
      licenseUrl: text('license_url') || null,
      source: text('source') || domainOf(url),
    };
  });
}

/** "by-sa" and "4.0" are CC BY-SA 4.0. */
function licenseName(license: string, version: string): string {
  if (license === 'pdm') return 'Public domain';
  const name = license === 'cc0' ? 'CC0' : `CC ${license.toUpperCase()}`;
  // Without a version, trimming leaves “CC BY” with no space behind it.
  return `${name} ${version}`.trim();
}
