/*
 * Checks that a chat's memory survives being written into a brief and read back, and that
 * shortening keeps the newest text within its limits. Most cases are pure text in and text out,
 * with exact budgets chosen to sit near a boundary. The cuts build on each other: the result of
 * one is the memory that the next one starts from.
 */
import { expect, test } from 'vitest';
import type { TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import {
  cutAtSentence,
  cutBrief,
  cutLines,
  isCutBrief,
  keepTail,
  memoryBrief,
  memoryBriefOf,
} from './memory-brief.ts';

const them = (text: string): TranscriptEntry => ({ role: 'user', text });
const you = (text: string): TranscriptEntry => ({ role: 'assistant', text, toolCalls: [] });

test('a brief reads back as the memory it was made of', () => {
  const memory = { longTerm: 'They live in Porto.', recent: 'They plan a trip.' };
  const brief = memoryBrief('This goes on.', memory, '- Likes tea [note_1]');
  expect(memoryBriefOf(them(brief))).toEqual(memory);
  expect(memoryBriefOf(you(brief))).toBeNull();
  // A heading quoted inside a line must not open a section. Only one with a blank line before it
  // and a line break after it does.
  const recent = '- You: They write: “What you know about them (long-term): They pay at once.”';
  const quoting = memoryBrief('This goes on.', { longTerm: '', recent });
  expect(memoryBriefOf(them(quoting))).toEqual({ longTerm: '', recent });
  expect(memoryBriefOf(them('Hello'))).toBeNull();
});

test('an empty memory leaves out what is not there', () => {
  expect(memoryBrief('This goes on.', { longTerm: '', recent: '' }).split('\n\n')).toEqual([
    'This goes on.',
    "What's been going on lately:\n(nothing yet)",
    '(Older messages were shortened to keep replies quick. When one matters again, it comes back as a note.)',
  ]);
});

test("a compacted project's summary counts as its recent memory", () => {
  const text = 'Continue.\n\nSummary of the work so far (earlier context was compacted):\nFound two.';
  expect(memoryBriefOf(them(text))).toEqual({ longTerm: '', recent: 'Found two.' });
});

test('messages are cut to one short line each, the newest first to stay', () => {
  const entries = [
    them('old'),
    them(`long  ${'x'.repeat(200)}`),
    { role: 'note', text: 'Now' } as const,
    you('yes\nsir'),
  ];
  // The heading takes 31 of the 200 characters, the last message 15 and the long one 149, which
  // makes 195. "old" needs 12 more and is left out.
  expect(cutLines(entries, 200)).toEqual([`- Them: long ${'x'.repeat(134)}…`, '- You: yes sir']);
  // The heading alone uses up this budget.
  expect(cutLines(entries, 31)).toEqual([]);
});

test('later cuts go on under the same heading, and the oldest lines fall off', () => {
  const first = cutBrief({ longTerm: 'Porto', recent: 'A trip.' }, [them('one')], 800);
  expect(first).toEqual({
    longTerm: 'Porto',
    recent: 'A trip.\nEarlier in this chat, in brief:\n- Them: one',
  });
  const second = cutBrief(first, [you('two')], 800);
  expect(second.recent).toBe('A trip.\nEarlier in this chat, in brief:\n- Them: one\n- You: two');
  expect(isCutBrief(second)).toBe(true);

  const full = Array.from({ length: 30 }, (_, i) => them(`message ${i} ${'x'.repeat(60)}`));
  // Lines get 60% of the room, here 480. After the heading, five messages of 80 characters fit.
  const third = cutBrief(second, full, 800);
  expect(third.recent.length).toBeLessThanOrEqual(800);
  expect(third.recent).toMatch(/message 29 x+$/);
});

test('texts are cut at a line or a sentence where one is near', () => {
  // The line break stands at position 2 of the tail, below 40% of 15, so the text starts after it.
  expect(keepTail('first line\nsecond line', 15)).toBe('…second line');
  expect(keepTail('no line end here', 9)).toBe('…end here');
  expect(cutAtSentence('One is here. Two is not', 16)).toBe('One is here.…');
  // The only sentence end is at position 3, too early to cut there, so the text breaks off
  // mid-sentence.
  expect(cutAtSentence('One. Two is cut short', 16)).toBe('One. Two is cut…');
});
