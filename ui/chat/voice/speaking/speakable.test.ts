import { expect, test } from 'vitest';
import { speakable, splitSpeech } from './speakable.ts';

test.each([
  ['- **Milk** 🥛\n- [2 eggs](https://x.test/e), see https://x.test/a?b', ['Milk', '2 eggs, see the link']],
  ['Run this:\n```\nrm a. b\nls, c\n```\nDone.', ['Run this:', 'Done.']],
  ['👍🏽❤️', []],
  ['Well, it costs 3.50 today. "Really?" Yes', ['Well, it costs 3.50 today.', '"Really?"', 'Yes']],
  ['If you like, I can. If you like, I will.', ['If you like,', 'I can.', 'If you like, I will.']],
])('%j is said as %j', (text, pieces) => {
  expect(splitSpeech(text).map(speakable).filter(Boolean)).toEqual(pieces);
});
