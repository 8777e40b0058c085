/*
 * Covers the way from a brain's free-form reply to a new memory: splitting it into two parts,
 * merging these with the old memory, and the full call with a scripted brain. The cases centre on
 * replies that stray from the asked format or say nothing.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { askMemoryKeeper, mergeKeeperReply, parseKeeperReply } from './memory-keeper.ts';

const limits = { longTerm: 100, recent: 100 };
const before = { longTerm: 'They live in Porto.', recent: 'A trip.' };

// A repeated heading is ordinary text, text after a heading's dash belongs to its part, and a
// sentence that merely starts with "Recent" is no heading.
test.each([
  [
    'LONG-TERM\nPorto.\n\nRECENT\nA trip.\nRECENT\nstill the same',
    'Porto.',
    'A trip.\nRECENT\nstill the same',
  ],
  [
    'Here you go!\n## Recent – a trip.\nBy train.\n**Long-term notes:**\nPorto.',
    'Porto.',
    'a trip.\nBy train.',
  ],
  ['Recent events were quiet.', null, 'Recent events were quiet.'],
  [' ', null, null],
])('%j is read as two parts', (reply, longTerm, recent) => {
  expect(parseKeeperReply(reply)).toEqual({ longTerm, recent });
});

test('an empty answer never replaces a memory', () => {
  expect(mergeKeeperReply(before, { longTerm: 'None.', recent: 'New.' }, limits)).toEqual({
    longTerm: 'They live in Porto.',
    recent: 'New.',
  });
  // Without a usable recent part the whole reply is refused, even though its long-term part says
  // something.
  expect(mergeKeeperReply(before, { longTerm: 'Porto', recent: '(nothing yet).' }, limits)).toBeNull();
});

test('the keeper gets the old memory and the new messages, and is not asked about nothing', async () => {
  const { brain, context } = testRuntime();
  brain.push({ text: 'RECENT\nThe trip is booked.' });
  const ask = (lines: string) =>
    askMemoryKeeper(
      context.router,
      { system: 'Keep.', memory: before, lines, limits },
      { vorlId: 'vorl_1', taskId: null },
    );

  // There are no new messages and no cut lines in the memory, so no request is made. The list of
  // requests below therefore holds just one.
  expect(await ask('')).toBeNull();
  expect(await ask('THEM: booked!')).toEqual({
    longTerm: 'They live in Porto.',
    recent: 'The trip is booked.',
  });
  expect(brain.requests.map(({ transcript }) => transcript)).toEqual([
    [
      {
        role: 'user',
        text:
          'LONG-TERM NOTES SO FAR:\nThey live in Porto.\n\nRECENT NOTES SO FAR:\nA trip.\n\n' +
          'MESSAGES SINCE (oldest first):\nTHEM: booked!',
      },
    ],
  ]);
});
