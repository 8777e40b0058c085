// Kelvo has one thread, so a text made to be slow would freeze all of it.

import { expect, test } from 'vitest';
import { unconfirmedPrices } from '../core/brains/replies/price-check.ts';
import { htmlToReadable } from '../core/channels/mail/reading/html-to-readable.ts';
import { parseMailId } from '../core/channels/mail/transport.ts';
import { walkXml } from '../core/files/workbooks/xml-events.ts';
import { parseMarkdown } from '../core/foundation/text/markdown/block-parser.ts';
import { PlainWords } from '../core/models/markup/plain-words.ts';
import { isAnswer } from '../core/tools/policy/follow-ups.ts';
import { forbidsSending } from '../core/tools/policy/held-back.ts';
import { speakable } from '../ui/chat/voice/speaking/speakable.ts';
import { speechPieces } from '../ui/chat/voice/speaking/speech-pieces.ts';

/**
 * Far above what one pass over these texts needs, and far below quadratic work: 200,000 characters
 * squared are 40 billion steps.
 */
const LONGEST_HOLD_MS = 1500;

/** What the thread worked since, in milliseconds: what else runs on the machine doesn't count. */
function worked(since?: NodeJS.CpuUsage): number {
  // Both figures are in microseconds, and with since they count from that earlier reading:
  // 1,200,000 user and 100,000 system make 1,300 ms.
  const { user, system } = process.threadCpuUsage(since);
  return (user + system) / 1000;
}

function showAsItComes(reply: string): void {
  const words = new PlainWords({ offered: new Set(['remember']), hasRead: () => false });
  // Feeds the reply in pieces of five characters, as if streamed. 200,000 blanks make 40,000
  // pushes, so a push that read everything so far again would show.
  for (let at = 0; at < reply.length; at += 5) words.push(reply.slice(at, at + 5));
  words.end();
}

test.each<[what: string, read: (text: string) => unknown, text: string]>([
  ['a document of tildes that ends in a backtick', parseMarkdown, `${'~'.repeat(200_000)}\``],
  ['a document of half links', parseMarkdown, '[a]('.repeat(50_000)],
  ['a reply of digits', (reply) => unconfirmedPrices(reply, ['a page']), '7'.repeat(200_000)],
  ['a reply of groups of digits', (reply) => unconfirmedPrices(reply, ['a page']), '7 777'.repeat(40_000)],
  ['a reply of blanks', showAsItComes, ' '.repeat(200_000)],
  ['an order that is nothing but dots', forbidsSending, '.'.repeat(200_000)],
  ['an answer that is nothing but dots', isAnswer, '.'.repeat(200_000)],
  ['a mail of empty paragraphs', htmlToReadable, '<p>'.repeat(200_000)],
  ['a spoken reply of half links', speakable, '[a]('.repeat(50_000)],
  ['a spoken reply of blank lines', speechPieces, '\n \n '.repeat(50_000)],
  ['an id of brackets', parseMailId, `${')'.repeat(200_000)}x`],
])('%s takes no longer than it is long', (_, read, text) => {
  const start = process.threadCpuUsage();
  // The result doesn't matter, only the time; an exception would still fail the test.
  read(text);
  expect(worked(start)).toBeLessThan(LONGEST_HOLD_MS);
});

test('a sheet of large tags lets everything else have its turn', async () => {
  // 3,954 characters a tag, so 10,000 of them make a sheet of about 40 million.
  const tag = `<c ${'a="" '.repeat(790)}>`;
  let [since, longest] = [process.threadCpuUsage(), 0];
  // Each turn notes the processor time the thread has used since the turn before, so the longest
  // gap is the longest hold.
  const turns = setInterval(() => {
    longest = Math.max(longest, worked(since));
    since = process.threadCpuUsage();
  });
  await walkXml(tag.repeat(10_000), {
    // Asks for attributes that the tags don't have, so no lookup can end early on a match.
    open: (_, attribute) => [attribute('r'), attribute('t'), attribute('s')],
  });
  clearInterval(turns);
  // Had the walk never let go of the thread, no turn would have run before clearInterval and this
  // would still be 0.
  expect(longest).toBeGreaterThan(0);
  expect(longest).toBeLessThan(LONGEST_HOLD_MS);
});
