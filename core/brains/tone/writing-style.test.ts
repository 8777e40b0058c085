/*
 * Checks the traits read from sample messages, the prompt line built from them and the emoji cap.
 * Several samples sit right beside a threshold, such as 4 messages for any result and 8 for
 * telling that somebody uses no emoji, so a shifted limit shows up here.
 */
import { expect, test } from 'vitest';
import { emojiCap, styleLine, writingStyle } from './writing-style.ts';

const casual = [
  'lol ok see you at the place',
  'hahaha no way that is so good 😂😂',
  'pls bring the big one with you',
  'lol cant make it on friday sorry 🙃',
  'on my way',
  'https://example.test/A-Long.Address',
];

test('reads how a casual writer writes', () => {
  // The link is stripped and leaves nothing, hence 5 of 6. The word counts in order are 3, 7, 7,
  // 7, 7, so the middle one is 7, which is `medium`. `pls` and `haha` come up once each, short of
  // the two that slang needs.
  expect(writingStyle(casual)).toEqual({
    seen: 5,
    length: 'medium',
    lowercase: true,
    bare: true,
    emoji: 'lots',
    favourite: ['😂', '🙃'],
    slang: ['lol'],
    exclaims: false,
    careful: false,
  });
});

test('a careful writer has no slang, not even once', () => {
  const letters = Array.from({ length: 8 }, () => 'Could you please look at the draft today?');
  expect(writingStyle(letters)).toMatchObject({ careful: true, lowercase: false, emoji: 'none' });
  // A single `thx` is enough to end `careful`, but too little to be listed as slang.
  expect(writingStyle([...letters, 'That is fine, thx.'])).toMatchObject({ careful: false, slang: [] });
});

test('too few messages tell nothing', () => {
  const texts = Array.from({ length: 7 }, () => 'Hello there');
  expect(writingStyle(texts.slice(0, 3))).toBeNull();
  expect(writingStyle(texts)?.emoji).toBe('unknown');
});

test('the style line tells the traits and what to make of them', () => {
  const style = writingStyle(casual);
  expect(styleLine(style, 'warm', 'Ana')).toBe(
    'How Ana writes in this chat: a sentence or two at a time; mostly lowercase; hardly any full stops; ' +
      'lots of emoji (😂 🙃); says "lol". Write back the way they do, in your own voice: about as long, as casual, ' +
      'with emoji about as often as they use them (never more than your tone suits).',
  );
  expect(styleLine(style, 'formal', null)).toMatch(
    /^How this person writes .* Stay polished whatever they do/,
  );
  expect(styleLine(null, 'warm', 'Ana')).toBe('');
});

test('a formal vorl drops emoji for someone who uses none', () => {
  const plain = writingStyle(Array.from({ length: 8 }, () => 'Hello there'));
  expect(emojiCap('formal', plain)).toBe(0);
  expect(emojiCap('playful', plain)).toBe(3);
});
