/*
 * Checks that thoughts and replies are told apart, in a complete text and in a stream cut at
 * awkward places.
 */
import { expect, test } from 'vitest';
import { splitThinking, ThinkSplitter } from './thinking.ts';

test.each([
  ['a thought before the reply', '  <think>plan</think>  Hello', 'plan', 'Hello'],
  ['a thought cut off by the limit', '<think>still thinking', 'still thinking', ''],
  ['a swallowed opening tag', 'plan</think>Hello', 'plan', 'Hello'],
  ['a reply that talks about the tags', ' </think> closes <think>', '', ' </think> closes <think>'],
])('%s is told apart', (_, text, thought, said) => {
  expect(splitThinking(text)).toEqual({ thought, said });
});

/**
 * Gives one pair per piece and a last one for end(), which shows when each part comes out and not
 * only what.
 */
function split(...pieces: string[]) {
  const splitter = new ThinkSplitter();
  return [...pieces.map((piece) => splitter.push(piece)), splitter.end()].map(({ thought, said }) => [
    thought,
    said,
  ]);
}

// A half tag is held back until it is complete. Blanks are dropped up to the first word of the
// reply, so " Hi" loses its blank and " there" keeps it.
test('tags and blanks may be cut anywhere in a stream', () => {
  expect(split('<th', 'ink>abc</th', 'ink>', '  ', ' Hi', ' there')).toEqual([
    ['', ''],
    ['abc', ''],
    ['', ''],
    ['', ''],
    ['', 'Hi'],
    ['', ' there'],
    ['', ''],
  ]);
});

test('what only looked like a tag comes out in the end', () => {
  expect(split('<thi')).toEqual([
    ['', ''],
    ['', '<thi'],
  ]);
  expect(split('<think>a </thi')).toEqual([
    ['a ', ''],
    ['</thi', ''],
  ]);
  // Once the reply has begun, a tag in it is plain text.
  expect(split('Hello', ' <think>')).toEqual([
    ['', 'Hello'],
    ['', ' <think>'],
    ['', ''],
  ]);
});
