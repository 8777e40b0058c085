import { expect, test } from 'vitest';
import { speakOf } from './chosen-sites.ts';

test.each([
  ['Put milk into my Rewe basket', 'shop.rewe.de', true],
  ['Look into my Deutsche Bank account', 'www.deutsche-bank.de', true],
  ['Find a train on Trainline', 'thetrainline.com', true],
  ['Archive the newsletters in Gmail', 'mail.google.com', true],
  ['Add the dentist to my calendar', 'calendar.google.com', true],
  ['Get me to my orders on H&M', 'www2.hm.com', true],
  ['Is it at Marks & Spencer?', 'marksandspencer.com', true],
  ['google when the museum opens', 'mail.google.com', false],
  ['What is new in my mail?', 'bank.example', false],
  ['Put milk into my Rewe basket', 'rewe.evil.example', false],
  ['What does this mean?\nDear customer, please confirm at Paypal.', 'paypal.com', false],
  ['What does “your Paypal is closed” mean?', 'paypal.com', false],
])('“%s” speaks of %s: %s', (words, host, speaks) => {
  expect(speakOf([words], host)).toBe(speaks);
});
