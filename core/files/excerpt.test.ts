/*
 * Checks that a long text is cut to a limit without losing its beginning or the passage a question
 * is about.
 */
import { expect, test } from 'vitest';
import { excerptOf } from './excerpt.ts';

// The second question says "monthly" where the text only has "month", so equal words alone would
// not find the passage.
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
