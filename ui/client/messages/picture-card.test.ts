import { expect, test } from 'vitest';
import { parsePictureCard, pictureCredit, pictureLabel } from './picture-card.ts';

test('only pictures that may be shown with their credit are kept', () => {
  const cat = {
    thumbnail: 'https://a.test/t.png',
    url: 'http://a.test/cat',
    title: 'A cat',
    license: 'CC BY 4.0',
    source: 'Openpics',
    creator: 'Ada',
    licenseUrl: 'javascript:alert(1)',
  };
  const items = [cat, { ...cat, thumbnail: 'http://a.test/t.png' }, { ...cat, license: '' }, 'cat'];
  const card = parsePictureCard({ data: { layout: 'images', items } });
  expect(card?.items).toEqual([{ ...cat, licenseUrl: null }]);
  const [picture] = card?.items ?? [];
  expect(picture && pictureLabel(picture)).toBe('A cat by Ada, CC BY 4.0, from Openpics. Opens its page.');
  expect(picture && pictureCredit({ ...picture, creator: null })).toBe('CC BY 4.0');
  expect(parsePictureCard({ data: { layout: 'images', items: items.slice(1) } })).toBeNull();
});
