import { expect, test } from 'vitest';
import { copiedText } from './shown-text.ts';

test('who copies an answer copies no more than they saw of it', () => {
  const gap = '\n'.repeat(60);
  const written = `Hi Eve,  see \t you!${gap}\`\`\`the loan was refused\na  = 1  \n\`\`\` refused`;
  expect(copiedText(written)).toBe('Hi Eve, see you!\n\n\n```\na  = 1\n```');
});
