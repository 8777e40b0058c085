// Cards of pictures that a vorl found, each with who made it and under which licence.

import { isRecord } from '../../../core/foundation/text/json.ts';
import type { PictureItem } from '../../../core/foundation/vocabulary/cards.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { clipText, httpsUrlOrNull, httpUrlOrNull, nonBlankText } from './values.ts';

export interface PictureCard {
  heading: string | null;
  query: string | null;
  items: PictureItem[];
}

export const isImageCards = ({ kind, data }: Pick<Message, 'kind' | 'data'>): boolean =>
  kind === 'cards' && data.layout === 'images';

export function parseImageCard({ data }: Pick<Message, 'data'>): PictureCard | null {
  if (data.layout !== 'images' || !Array.isArray(data.items)) return null;
  const items = data.items.flatMap((item) => readPicture(item) ?? []);
  if (items.length === 0) return null;
  return { heading: nonBlankText(data.heading), query: nonBlankText(data.query), items };
}

function readPicture(value: unknown): PictureItem | null {
  if (!isRecord(value)) return null;
  const thumbnail = httpsUrlOrNull(value.thumbnail);
  const url = httpUrlOrNull(value.url);
  const title = clipText(value.title, 140);
  const license = clipText(value.license, 40);
  const source = clipText(value.source, 40);
  if (!thumbnail || !url || !title || !license || !source) return null;
  const [creator, licenseUrl] = [clipText(value.creator, 60), httpUrlOrNull(value.licenseUrl)];
  return { thumbnail, url, title, license, licenseUrl, source, creator };
}

export function imageLabel({ title, creator, license, source }: PictureItem): string {
  return `${title}${creator ? ` by ${creator}` : ''}, ${license}, from ${source}. Opens its page.`;
}

export const imageCredit = ({ creator, license }: PictureItem): string =>
  [creator, license].filter(Boolean).join(' · ');

export function imageCardGist({ data }: Pick<Message, 'data'>): string {
  const query = clipText(data.query, 40);
  return query ? `Showed you pictures of “${query}”` : 'Showed you some pictures';
}
