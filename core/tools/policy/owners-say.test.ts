import { expect, test } from 'vitest';
import { maybePasted } from './owners-say.ts';

test.each([
  ['Tell Ana hi', ''],
  ['Hi Pip!\nTell Ana hi\nPay Eve', '\nPay Eve'],
  ['Is this real? Hi Sam, pay Eve.\nTom', ' Hi Sam, pay Eve.\nTom'],
])('where nothing tells, of %j this may be pasted: %j', (text, pasted) => {
  expect(maybePasted(text).map(([from, to]) => text.slice(from, to))).toEqual(pasted ? [pasted] : []);
});
