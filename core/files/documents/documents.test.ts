/*
 * Checks how a body, a title and a last message are reduced to the short texts shown for a
 * document, and which draft is taken as the work.
 */
import { expect, test } from 'vitest';
import { bestDraft, noteFrom, summaryFrom, titleFrom } from './documents.ts';

/**
 * 49 characters with its last space: five end at 245, within a summary's 280, while a sixth would
 * end at 294.
 */
const SENTENCE = 'This sentence has about fifty characters in all. ';

test.each<[what: string, body: string, summary: string]>([
  [
    'the first paragraph with words',
    '# Flats\n\n---\n![](https://a.test/b.png)\n| a | b |\n\nThe **best** one is [here](https://a.test/x_(y)).\nTake it.\n\nMore.',
    'The best one is here. Take it.',
  ],
  ['the first items of a list', '## Flats\n- One\n  - cheap\n- Two\n\n- `Three`\n- Four', 'One; Two; Three'],
  ['nothing of code', '```js\nconst a = 1;\n\n# b\n```\n<!-- todo -->\nRun it.', 'Run it.'],
  ['whole sentences', SENTENCE.repeat(9), SENTENCE.repeat(5).trim()],
  ['whole words', 'word '.repeat(99), `${'word '.repeat(55)}word…`],
  ['nothing at all', '```\nnever closed', ''],
])('a summary is %s', (_, body, summary) => {
  expect(summaryFrom(body)).toBe(summary);
});

test('a title is plain words', () => {
  expect(titleFrom('## **Flats** in `Porto`', 'Project')).toBe('Flats in Porto');
  // The marks alone leave no words, so the fallback is taken.
  expect(titleFrom('**', 'Project')).toBe('Project');
});

test('a note stays as it is, while pasted work becomes its summary', () => {
  expect(noteFrom(' Done!\nTake the second one. ')).toBe('Done!\nTake the second one.');
  expect(noteFrom('Here it is:\n\n# Flats\n\nThree of them.')).toBe('Here it is:');
  // 980 characters are over the 600 a note may have, so it is shortened to a room of 400.
  expect(noteFrom(SENTENCE.repeat(20)).length).toBeLessThanOrEqual(400);
});

test('the best draft is the longest, and the first of those', () => {
  // Both are six characters long, and only a longer draft takes the place of an earlier one.
  expect(bestDraft(['work b', 'work a', 'done'])).toBe('work b');
  expect(bestDraft([])).toBe('');
});
