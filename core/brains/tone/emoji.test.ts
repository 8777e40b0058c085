import { expect, test } from 'vitest';
import { capEmoji, emojisIn } from './emoji.ts';

test('flags, families and skin tones each count as one emoji', () => {
  expect(emojisIn('🇿🇦 👨‍👩‍👧 👍🏽 ☝🏽 ❤️ 🏴󠁧󠁢󠁳󠁣󠁴󠁿 © 7')).toEqual(['🇿🇦', '👨‍👩‍👧', '👍🏽', '☝🏽', '❤️', '🏴󠁧󠁢󠁳󠁣󠁴󠁿']);
});

test.each([
  ['Yes! 🎉 Done! 🎉 Bye. 😊', 1, 'Yes! 🎉 Done! Bye.'],
  ['Hooray 🎉🎉🎉 for you', 2, 'Hooray 🎉🎉 for you'],
  [
    'Well done! 👍🏽\n```py\nprint("Hi! 🎉  🎉")\n```\nBye! 👋',
    0,
    'Well done!\n```py\nprint("Hi! 🎉  🎉")\n```\nBye!',
  ],
])('%j keeps at most %i', (text, most, kept) => {
  expect(capEmoji(text, most)).toBe(kept);
});

test.each([
  'Denmark 🇩🇰, Norway 🇳🇴 and Iceland 🇮🇸',
  'Which film? 🚢🧊💔',
  '| good | 😊 |\n| bad  | 😢 |',
  '  spaced   out :  😀 😢',
])('%j shows what it tells', (text) => {
  expect(capEmoji(text, 0)).toBe(text);
});
