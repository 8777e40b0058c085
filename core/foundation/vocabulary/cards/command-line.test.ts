/*
 * Checks that a command and its reason survive being written as one text and read again.
 */
import { expect, test } from 'vitest';
import { readCommandLine, writeCommandLine } from './command-line.ts';

// The second command has a "$ " of its own behind a line break; the split must come at the first.
test.each([
  { command: 'ls', why: null },
  { command: 'curl x.test\necho done: $ 5', why: 'Reaches out over the network' },
  { command: 'start; bash', why: 'Opens or drives other apps, and gets your whole computer' },
])('%o is read as it was written', (line) => {
  expect(readCommandLine(writeCommandLine(line))).toEqual(line);
});

test('a stored command is found behind its reason', () => {
  const line = { command: 'curl x.test', why: 'Reaches out over the network' };
  expect(readCommandLine('Reaches out over the network: $ curl x.test')).toEqual(line);
  expect(readCommandLine('Run the tests')).toBeNull();
});
