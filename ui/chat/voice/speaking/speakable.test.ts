import { expect, test } from 'vitest';
import { inEnglish, speakable } from './speakable.ts';

test.each([
  ['👍🏽❤️', ''],
  ['…', ''],
  ['»', ''],
  ['On 2026-12-26 at 15:30, not 08:05.', 'On December 26, 2026 at 3:30 PM, not 8:05.'],
  [
    'At 120 km/h, 5km take 3 min; ~2 h for €40.',
    'At 120 kilometres an hour, 5 kilometres take 3 minutes; about 2 hours for 40 euros.',
  ],
  ['_See_ `report_final_v2` and/or No. 5', 'See report final v2 and or number 5'],
  ['| Day     | Task |\n|---------|:----:|\n| Mon–Tue | Rest |', 'Day, Task Mon to Tue, Rest'],
  ['~~Old~~ 5 > 4', 'Old 5 4'],
])('%j is read as %j', (text, read) => {
  expect(speakable(text)).toBe(read);
});

test('a voice that knows only English leaves out other scripts', () => {
  expect(['你好！', 'Привет means hello.', 'Café, 3 π'].map(inEnglish)).toEqual([
    '',
    'means hello.',
    'Café, 3 π',
  ]);
});
