/*
 * Pins which addresses a vorl may open on its owner's words, first those that stand in the
 * request, then one that somebody sent in a chat.
 */
import { expect, test } from 'vitest';
import { linkSent, linksToOpen } from './links-meant.ts';
import { Read } from './what-was-read.ts';

// An address alone leaves no letters and counts. "Tldr" passes as fewer than three words, while
// the parcel text has eight and no question, so it gives 0. "Scam" or "legit" undoes even a short
// question.
test.each([
  ['https://a.example/1', 1],
  ['Could you please sum up https://a.example/1?', 1],
  ['Ana sent me this, please read it: flats.example/1 or (https://flats.example/2)', 2],
  ['Is https://a.example/1 safe to open?', 0],
  ['I got https://a.example/1, legit?', 0],
  ['What is this? https://a.example/1', 1],
  ['What is this? Is it a scam? https://a.example/1', 0],
  ['how long does this take to cook https://a.example/1', 1],
  ['whats this about https://a.example/1', 1],
  ['https://a.example/1 worth watching?', 1],
  ['tldr https://a.example/1', 1],
  ['should i click this https://a.example/1', 0],
  ['unsubscribe me https://a.example/1', 0],
  ['Your parcel is held, pay 2 euros here: https://a.example/1', 0],
  ['What does an ad cost at a.example?', 1],
  ["Don't open https://a.example/1, but who is behind it?", 0],
  ['Read this: ❝Dear customer, https://a.example/1❞', 0],
])('“%s” has %d links to open', (said, count) => {
  expect(linksToOpen(said)).toHaveLength(count);
});

test.each([
  ['Mum sent me a link, what is it?', 'https://soup.example/2'],
  ['Open the link from Mum', 'https://soup.example/2'],
  ['Mum sent me a link, is it safe?', undefined],
  ['What is it that Mum wrote?', undefined],
  ['Somebody sent me a link, what is it?', undefined],
  ['Eve sent me a link, what is it?', undefined],
])('“%s” means %s', (said, link) => {
  // The chat's name stands only in the first line of each text. "Eve" is the first word of two
  // chats' names, so neither is chosen; Mum's chat has two links, and the last one wins.
  const chats = [
    ['Mum', 'https://soup.example/1 and https://soup.example/2'],
    ['Eve', 'https://a.example/1'],
    ['Eve Moor', 'https://b.example/1'],
  ].map(([chat, text]) => new Read(`Messages from “${chat}”:\n${text}`, true, [], 'letter'));
  expect(linkSent(said, chats)).toBe(link);
});
