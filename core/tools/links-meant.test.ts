import { expect, test } from 'vitest';
import { linksToOpen } from './links-meant.ts';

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
