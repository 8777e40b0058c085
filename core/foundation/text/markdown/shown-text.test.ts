import { expect, test } from 'vitest';
import { copiedText } from './shown-text.ts';

test('who copies an answer copies no more than they saw of it', () => {
  const gap = '\n'.repeat(60);
  const written = `Hi Eve,  see \t you!${gap}\`\`\`js\na  = 1  \n\`\`\`\n`;
  expect(copiedText(written)).toBe('Hi Eve, see you!\n\n\n```js\na  = 1\n```\n');
});
