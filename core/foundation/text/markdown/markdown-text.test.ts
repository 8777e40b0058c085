import { expect, test } from 'vitest';
import { unwrapped } from './markdown-text.ts';

test.each([
  ['```markdown\n# Flats\n\n```js\na()\n```\n\nMore.\n```', '# Flats\n\n```js\na()\n```\n\nMore.'],
  ['```\n# Flats\n\n- One\n```\n', '# Flats\n\n- One'],
  ['```\nconst a = 1;\n```', '```\nconst a = 1;\n```'],
  ['```\na\n```\n# Between\n```\nb\n```', '```\na\n```\n# Between\n```\nb\n```'],
  ['```js\n# a\n```', '```js\n# a\n```'],
])('the document %j is %j', (written, document) => {
  expect(unwrapped(written)).toBe(document);
});
