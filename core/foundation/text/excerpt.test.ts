import { expect, test } from 'vitest';
import { excerptOf, partOfPage } from './excerpt.ts';

test.each(['How much is the rent?', 'How much is it monthly?'])(
  'an excerpt begins as its text, and has what %j is about',
  (question) => {
    const clause = 'How much notice the tenant is to give is agreed in writing. ';
    const text = `CONTRACT\n${clause.repeat(300)}\nRent\n850 euros a month.\n${clause.repeat(300)}`;
    const excerpt = excerptOf(text, question, 4000);
    expect(excerpt).toMatch(/^CONTRACT\n.*\[…\]\n.*850 euros/s);
    expect(excerpt.length).toBeLessThanOrEqual(4000);
    expect(excerptOf('Short.', 'What?', 4000)).toBe('Short.');
  },
);

test('of long terms, what the question is about is shown, and that there is more', () => {
  const terms = `${'The member uses the rooms with care.\n'.repeat(500)}The membership renews by itself.\n`;
  const part = partOfPage(terms, 5000, 'Does it renew?');
  expect(part).toContain('renews by itself');
  expect(part).toMatch(/only a part of the page\.\]$/);
  expect(part.length).toBeLessThanOrEqual(5000);
});
