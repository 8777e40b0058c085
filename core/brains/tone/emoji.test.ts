import { expect, test } from 'vitest';
import { capEmoji, emojisIn } from './emoji.ts';

test('flags, families and skin tones each count as one emoji', () => {
  expect(emojisIn('🇿🇦 👨‍👩‍👧 👍🏽 ☝🏽 ❤️ 🏴󠁧󠁢󠁳󠁣󠁴󠁿 © 7')).toEqual(['🇿🇦', '👨‍👩‍👧', '👍🏽', '☝🏽', '❤️', '🏴󠁧󠁢󠁳󠁣󠁴󠁿']);
});

test.each([
  ['Yes 🎉 done 🎉 . Bye 😊', 1, 'Yes 🎉 done. Bye'],
  ['  spaced   out  🎉', 1, '  spaced   out  🎉'],
  ['Plan:\n  - 🎉 cake 🎂\n  - tea', 0, 'Plan:\n  - cake\n  - tea'],
  [
    '🎉 Run:\n```py\nif ok:\n    print("🎉  hi")\n```\nDone 🎉',
    0,
    'Run:\n```py\nif ok:\n    print("🎉  hi")\n```\nDone',
  ],
])('%j keeps at most %i', (text, most, kept) => {
  expect(capEmoji(text, most)).toBe(kept);
});
