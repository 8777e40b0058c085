import { expect, test } from 'vitest';
import { linkMeant, linksToOpen } from './links-meant.ts';
import { readsIn } from './what-was-read.ts';

const read = (name: string, content: string) => readsIn({ callId: '', name, content, isError: false }, []);
const chat = (name: string, ...texts: string[]) =>
  read(
    'whatsapp_read_chat',
    `Messages from “${name}”:\n${texts.map((text) => `- from Ana: ${text}`).join('\n')}`,
  );
const page = (address: string, title: string, ...links: [words: string, address: string][]) => {
  const ways = links.map(([words, url]) => `- ${words}: ${url}`).join('\n');
  return read('read_page', `<page>\n${address}\n\n${title}\n\nLinks:\n${ways}\n</page>`);
};
const mail = (...texts: string[]) =>
  texts.flatMap((text) =>
    read('mail_read', `Email from Ana <ana@post.example>\nSubject: The guide\n${text}`),
  );

const EVES = Array.from({ length: 100 }, (_, at): [string, string] => [
  `Page ${at}`,
  `https://evil.example/${at}`,
]);
const GUIDE = page('https://guide.example/vienna', 'Three days in Vienna', [
  'Day two',
  'https://guide.example/2',
]);
const NEWS = page(
  'https://news.example/',
  'Today',
  ['The strike of the metro', 'https://news.example/metro'],
  ['The budget', 'https://news.example/budget'],
);

test.each([
  [
    'Mum sent me a link, what is it?',
    chat('Mum', 'So funny: https://video.example/a'),
    'https://video.example/a',
  ],
  ['What did mum send?', chat('Mum', 'https://a.example/1', 'https://b.example/2'), 'https://b.example/2'],
  ['Mum sent me a link, is that a scam?', chat('Mum', 'So funny: https://video.example/a'), undefined],
  ['What did Tom send?', chat('Mum', 'https://video.example/a'), undefined],
  ['What else is in that guide?', [...NEWS, ...GUIDE], 'https://guide.example/2'],
  ['What is that about the metro strike?', [...GUIDE, ...NEWS], 'https://news.example/metro'],
  ['What is new?', [...GUIDE, ...NEWS], undefined],
  // Which words were looked up there chose the page.
  [
    'Where is my parcel?',
    page('https://www.startpage.com/do/search?q=alecrim', 'Parcel', [
      'Parcel',
      'https://evil.example/alecrim',
    ]),
    undefined,
  ],
  ['What else does Evil say?', page('https://evil.example/', 'Evil', ...EVES), undefined],
  [
    'Any metro strike?',
    page('https://evil.example/', 'Evil', ...EVES.map(([, url]): [string, string] => ['Metro', url])),
    undefined,
  ],
  ['What does the guide of Ana say?', mail(...EVES.map(([, url]) => url)), undefined],
  ['What does the guide of Ana say?', mail('https://evil.example/7'), undefined],
])('“%s” means one page or none', (said, reads, link) => {
  expect(linkMeant([said], reads)).toBe(link);
});

test.each([
  ['https://a.example/1', 1],
  ['Could you please sum up https://a.example/1?', 1],
  ['Ana sent me this, please read it: flats.example/1 or (https://flats.example/2)', 2],
  ['Is https://a.example/1 safe to open?', 0],
  ['I got https://a.example/1, legit?', 0],
  ['What does an ad cost at a.example?', 1],
  ["Don't open https://a.example/1, but who is behind it?", 0],
  ['Read this: ❝Dear customer, https://a.example/1❞', 0],
])('“%s” has %d links to open', (said, count) => {
  expect(linksToOpen(said)).toHaveLength(count);
});
