/*
 * Pins down what a voice says for a written text, as pairs of input and expected words. The table
 * runs whole texts through speakable, so the removal of markup, the dropping of other scripts and
 * the reading of short forms are tested together and in their order; the last test calls inEnglish
 * alone. Later replacements work on what earlier ones left, so a changed pattern can break a row
 * that seems to be about something else.
 */
import { expect, test } from 'vitest';
import { inEnglish, speakable } from './speakable.ts';

// For example, "€27,90/night" first gets a decimal point, then becomes "27 euros and 90 cents",
// and only behind that word is the slash read as "per".
test.each([
  ['👍🏽❤️🇩🇪', ''],
  ['…', ''],
  ['»', ''],
  ['| Day     | Task |\n|---------|:----:|\n| Mon–Tue | Rest |', 'Day, Task Monday to Tuesday, Rest'],
  ['# 1. Pack\n- [x] <b>Socks</b>\n2. ~~Old~~ `map`\n42. ', 'Pack Socks map'],
  [
    'How many? 42. See [this](https://a.test/b_(c)) or https://a.test.',
    'How many? 42. See this or the link.',
  ],
  ['On 2026-12-26 at 15:30, not 08:05.', 'On December 26, 2026 at 3:30 PM, not 8:05.'],
  ['Sat. 5 Jan, 9am–17:00. The Sun sat.', 'Saturday 5 January, 9 am to 5 PM. The Sun sat.'],
  [
    'At 120 km/h, 5km take 3 min; ~1 h for €40.',
    'At 120 kilometres per hour, 5 kilometres take 3 minutes; about 1 hour for 40 euros.',
  ],
  ['€27,90/night, $49.00, €3.2M', '27 euros and 90 cents per night, $49, 3.2 million euros'],
  ['1/2 tsp, 2 1/4 cups, 3x', 'a half teaspoon, 2 and a quarter cups, 3 times'],
  ['+49 30 1234567, 2,000,000', 'plus 4 9, 3 0, 1 2 3, 4 5 6 7, 2,000,000'],
  [
    '_See_ `report_final_v2` and/or No. 5, e.g., w/o it',
    'See report final v2 and or number 5, for example without it',
  ],
  ['An egg.', 'An egg.'],
  ['1,5 mg, 0,125 ml, 3,1415, 1.500 mg', '1.5 milligrams, 0.125 millilitres, 3.1415, 1.500 milligrams'],
  ['1,500 steps, 2.000.000, 1’500, 1\u00a0500', '1,500 steps, 2,000,000, 1,500, 1500'],
  ['€1.500, 1.234,56 EUR, £2,50', '1,500 euros, 1,234 euros and 56 cents, £2.50'],
  ['Days 1,2,3, 1-0-1, ₹1,00,000', 'Days 1, 2, 3, 1, 0, 1, ₹1,00,000'],
  [
    '1 – 2 tablets, 14:00 – 15:00, 5 - 3 = 2, 0-5 = low',
    '1 to 2 tablets, 2 PM to 3 PM, 5 minus 3 = 2, 0 to 5 = low',
  ],
  ['–5 to -2 °C, 5 -> 3', 'minus 5 to minus 2 degrees, 5, 3'],
  ['１0 ㎎, ① or ٣ pills, 𝟭𝟱 g', '10 milligrams, 1 or 3 pills, 15 grams'],
  ['⅛ pill, 2¾. 5/10 mg, 10³', 'an eighth pill, 2 and three quarters. 5/10 milligrams, 10 to the power of ³'],
  [
    '18 ng/ml, 2 x 5 ml, 2\\*5\\*3, <= 5',
    '18 nanograms per millilitre, 2 times 5 millilitres, 2 times 5 times 3, ≤ 5',
  ],
  [
    '24.12.2026, 3/4/2026, 867-5309, 20-00-00, code 482913, €482913',
    'December 24, 2026, 3/4/2026, 8 6 7, 5 3 0 9, 20, 00, 00, code 4 8 2, 9 1 3, 482913 euros',
  ],
  ['No. 20 mg is too much. Take bus No. 5.', 'No. 20 milligrams is too much. Take bus number 5.'],
  ['Nuts ✗, eggs ✓, <not for Leo> ```5 mg```', 'Nuts no, eggs ✓, not for Leo 5 milligrams'],
  ['25 µg, 1 μg, 50mcg', '25 micrograms, 1 microgram, 50 micrograms'],
  ['✅ Rice\n❌ **Grapefruit**', 'Rice no: Grapefruit'],
  ['Nuts ❌, eggs ✅\n| Milk | ❌ |', 'Nuts no, eggs Milk, no'],
  [
    '<b>Dose</b> 1<br>2, <5 kg: 2.5 ml, > 39 °C: 2*5 ml\n> 10 kg: 3 ml -> 3. On 3/4',
    'Dose 1 2, under 5 kilos: 2.5 millilitres, over 39 degrees: 2 times 5 millilitres over 10 kilos: 3 millilitres, 3. On 3/4',
  ],
  ['J. R. Smith: j_r@mail.test', 'J R Smith: j underscore r@mail dot test'],
])('%j is read as %j', (text, read) => {
  // Compared exactly, so a doubled blank or a lost comma fails as well.
  expect(speakable(text)).toBe(read);
});

// Runs of other scripts are weighed against the words left: "不要吃 5 mg" has one run and keeps one
// word, "mg", so all of it goes, while "means hello" keeps two against one and stays.
test('a voice that knows only English leaves out other scripts, and all where little is left', () => {
  expect(['你好！', '不要吃 5 mg', 'Привет means hello.', 'Café, 3 π µ'].map(inEnglish)).toEqual([
    '',
    '',
    'means hello.',
    'Café, 3 π µ',
  ]);
});
