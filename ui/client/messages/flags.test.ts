/*
 * Checks how the loosely typed data of a message becomes flags, a summary and the sentences shown
 * for them. Much of the input is incomplete or of the wrong type on purpose: entries that tell
 * nothing are dropped, unknown words get a fallback, and text is cleaned and shortened.
 */
import { expect, test } from 'vitest';
import { cleanSnippet, flagChoiceText, inboxCheckText, readFlagEntry, readFlags } from './flags.ts';

const flags = (data: Record<string, unknown>, text = '') => readFlags({ text, data });

test('a flag tells itself in one line, whoever sent it', () => {
  const line = (entry: object) => readFlagEntry(entry)?.line;
  expect(line({ from: 'Ada', subject: 'Rent' })).toBe('Ada wrote to you about “Rent”');
  expect(line({ sourceKind: 'whatsapp', snippet: 'On my way' })).toBe('Someone messaged you: “On my way”');
  expect(line({ from: 'Ada', line: 'Ada needs the keys' })).toBe('Ada needs the keys');
  // An importance alone gives nothing to tell, so there is no entry.
  expect(readFlagEntry({ importance: 3 })).toBeNull();
  expect(readFlagEntry(['Ada'])).toBeNull();
});

test('unknown words fall back, known ones stay', () => {
  // The importance is a string here and does not count as urgent; the number 3 further down does.
  expect(readFlagEntry({ from: 'Ada', action: 'pay', decision: 'maybe', importance: '3' })).toMatchObject({
    kind: 'other',
    action: 'read',
    choice: null,
    urgent: false,
    taskId: null,
  });
  expect(
    readFlagEntry({ from: 'Ada', sourceKind: 'email', importance: 3, decision: 'replied' }),
  ).toMatchObject({ kind: 'email', urgent: true, choice: 'replied' });
});

test('a flag stored flat counts only without a list', () => {
  expect(flags({ from: 'Ada' }).entries).toHaveLength(1);
  // The list is there, so the flat sender is ignored, and its one empty entry is dropped.
  expect(flags({ from: 'Ada', items: [{}] }).entries).toHaveLength(0);
  expect(flags({ items: [] }).entries).toHaveLength(0);
  // Twenty good entries are cut to twelve.
  expect(flags({ items: Array(20).fill({ from: 'Ada' }) }).entries).toHaveLength(12);
});

test('the skipped messages come only with a whole summary', () => {
  // Only the first of the three survives, with its id trimmed: a blank id and a bare string are no
  // entries.
  const skipped = [{ itemId: ' i1 ', subject: 'Sale', decision: 'important' }, { itemId: '' }, 'i2'];
  const digest = { looked: 3.7, flagged: 1, skipped: 2 };
  expect(flags({ digest, skipped })).toMatchObject({
    digest: { looked: 3, flagged: 1, skipped: 2 },
    skipped: [{ itemId: 'i1', from: 'Someone', subject: 'Sale', flagged: true }],
  });
  // One count is missing, so the whole summary is dropped and the skipped messages go with it.
  expect(flags({ digest: { looked: 3, flagged: 1 }, skipped })).toMatchObject({ digest: null, skipped: [] });
});

test('words from outside lose what hides or turns them', () => {
  // The direction override, the null character and the zero-width space vanish, while the run of
  // spaces and line break becomes one space.
  expect(cleanSnippet('pay\u202Efdp.exe\u0000 \n now\u200B', 40)).toBe('payfdp.exe now');
  // The ellipsis counts towards the limit: seven characters and "…" make eight.
  expect(cleanSnippet('one two three', 8)).toBe('one two…');
  expect(cleanSnippet(7, 8)).toBe('');
});

// A name is shortened to its first word, but an address stays whole.
test.each([
  ['', "Won't flag them any more."],
  ['Ada Lovelace', "Won't flag Ada any more."],
  ['ada@post.test', "Won't flag ada@post.test any more."],
])('muting "%s" names the sender shortly', (from, words) => {
  expect(flagChoiceText({ choice: 'mute_sender', from })).toContain(words);
});

test('an inbox tells how its last look went', () => {
  const source = { enabled: true, lastCheckedAt: 'then', error: null };
  const told = (change: object) => inboxCheckText({ ...source, ...change }, () => 'Yesterday');
  expect(told({})).toEqual({ text: 'Last looked yesterday.', problem: false });
  // The error's own dots are replaced by a single full stop.
  expect(told({ error: 'No answer...' })).toEqual({
    text: "Couldn't check just now: No answer.",
    problem: true,
  });
  expect(told({ enabled: false }).text).toBe('Not looking at this one.');
  expect(told({ lastCheckedAt: null }).text).toBe("Hasn't looked yet.");
});
