import { expect, test } from 'vitest';
import { messageText } from './message-text.ts';

test.each([
  ['letters of other alphabets', 'Соmе аѕ you аrе, I gօ аt ｆive', 'Come as you are, I go at five'],
  ['odd Latin letters and Roman numbers', 'Gᴏᴏd, ɡⅼad tᴏ', 'Good, glad to'],
  ['punctuation of many kinds', '“I’m in․․․” at 5∶30 – or‑so', '"I\'m in..." at 5:30 - or-so'],
  ['blanks and empty lines', 'Yes, \t at  five. \n\n\n\nSam', 'Yes, at five.\n\nSam'],
  ['a price that people see as 109', 'For \u202e901\u202c €', 'For [numbers that run backwards]'],
  ['one beside a Hebrew word', 'For 9\u200f0\u200f1 € (שלום)', 'For 9[numbers that run backwards]'],
  ['flags and emojis', '🏴\u{e0073}\u{e0061}\u{e006d} 🙂\ufe0f\u200d', '🏴 🙂'],
])('a message hides nothing in %s', (_, written, sent) => {
  expect(messageText(written)).toBe(sent);
});

test.each([
  'Хлеб, а не соль',
  'The word for bread is “хлеб”, and а means but'.replace(/[“”]/g, '"'),
  '24 m², 5 μg, hν, ½ l, ¡Hola! «Ça va?» 👩🏽‍💻 ❤️ 🏴󠁧󠁢󠁳󠁣󠁴󠁿 می‌روم',
])('“%s” goes out as it is', (text) => {
  expect(messageText(text)).toBe(text);
});
