// Cards of pictures that a vorl found, each with who made it and under which licence.

import { isRecord } from '../../../core/foundation/text/json.ts';
import type { PictureItem } from '../../../core/foundation/vocabulary/cards/found-cards.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import type { Stored } from '../../../core/foundation/vocabulary/stored.ts';
import { clipText, httpsUrlOrNull, httpUrlOrNull, nonBlankText } from './values.ts';

export interface PictureCard {
  heading: string | null;
  query: string | null;
  items: PictureItem[];
}

export const isPictureCards = ({ kind, data }: Pick<Message<'cards'>, 'kind' | 'data'>): boolean =>
  kind === 'cards' && data.layout === 'images';

export function parsePictureCard({ data }: Pick<Message<'cards'>, 'data'>): PictureCard | null {
  if (data.layout !== 'images' || !Array.isArray(data.items)) return null;
  const items = data.items.flatMap((item) => readPicture(item) ?? []);
  if (items.length === 0) return null;
  return { heading: nonBlankText(data.heading), query: nonBlankText(data.query), items };
}

function readPicture(value: unknown): PictureItem | null {
  if (!isRecord(value)) return null;
  const picture: Stored<PictureItem> = value;
  const thumbnail = httpsUrlOrNull(picture.thumbnail);
  const url = httpUrlOrNull(picture.url);
  const title = clipText(picture.title, 140);
  const license = clipText(picture.license, 40);
  const source = clipText(picture.source, 40);
  if (!thumbnail || !url || !title || !license || !source) return null;
  const [creator, licenseUrl] = [clipText(picture.creator, 60), httpUrlOrNull(picture.licenseUrl)];
  return { thumbnail, url, title, license, licenseUrl, source, creator };
}

export function pictureLabel({ title, creator, license, source }: PictureItem): string {
  return `${title}${creator ? ` by ${creator}` : ''}, ${license}, from ${source}. Opens its page.`;
}

export const pictureCredit = ({ creator, license }: PictureItem): string =>
  [creator, license].filter(Boolean).join(' · ');

export function pictureCardGist({ data }: Pick<Message<'cards'>, 'data'>): string {
  const query = clipText(data.query, 40);
  return query ? `Showed you pictures of “${query}”` : 'Showed you some pictures';
}
