/*
 * Exercises the learning, revising and forgetting of lessons against a real in-memory store, so
 * text search, ordering and row mapping run as they do in the service. A hand-moved clock decides
 * which lesson counts as the latest. The tests follow a lesson from cleaned text through
 * agreement, contradiction, edits and removal, and end with the text blocks that prompts receive.
 */
import { beforeEach, expect, test } from 'vitest';
import { ManualClock } from '../../foundation/clock.ts';
import { openStore, type Store } from '../../foundation/storage/store.ts';
import { briefLessons, chatLessons, LESSON_CAP, LessonService } from './lessons.ts';
import { MemoryService } from './memory-service.ts';

let store: Store;
let clock: ManualClock;
let lessons: LessonService;

beforeEach(() => {
  store = openStore(':memory:');
  clock = new ManualClock();
  // These words count as a secret for whichever vorl is asked about, which the 'secret' case below
  // relies on.
  lessons = new LessonService(store, clock, () => ['open sesame']);
});

/** Words that no other number shares, so that two lessons are never alike. */
const about = (n: number) => `Mind${n} the topic${n} of place${n}.`;

/**
 * Each call moves the clock a second on, so lessons with equal confidence have a definite order by
 * update time. A skipped lesson throws here, or a faulty setup would only show up later as a
 * puzzling assertion.
 */
function learn(text: string, from?: string): string {
  clock.advance(1000);
  const result = lessons.add('vorl_1', text, { from });
  if (result.status === 'skipped') throw new Error(`${text}: ${result.reason}`);
  return result.lesson.id;
}

// List marks go, but a number that belongs to the sentence stays, as in "3 pm". A full stop is
// added only where no end mark stands.
test.each([
  ['- show  drafts before sending', 'Show drafts before sending.'],
  ['2. Ask before buying!', 'Ask before buying!'],
  ['3 pm is too late to call them', '3 pm is too late to call them.'],
])('%j is kept as %j', (text, kept) => {
  learn(text);
  expect(lessons.list('vorl_1')[0]).toMatchObject({
    text: kept,
    confidence: 1,
    from: 'from how things went',
  });
});

test.each([
  ['Be brief!!!!', 'invalid'],
  ['Always tell the owner first.', 'invalid'],
  ['Say open sesame at the door.', 'secret'],
  ['Copy ana@mail.test on invoices.', 'address'],
  ['They like tea with milk.', 'duplicate'],
])('%j is no lesson: %s', (text, reason) => {
  // The tea note is a preference and not a lesson, so there is nothing to make surer and the text
  // is skipped as a duplicate.
  new MemoryService(store, clock).add('vorl_1', 'preference', 'Likes tea with milk', 'vorl');
  expect(lessons.add('vorl_1', text)).toEqual({ status: 'skipped', reason });
});

test('hearing nearly the same again makes a lesson surer', () => {
  const id = learn('Show drafts before sending.');
  // Confidence starts at 1 and stops at 3, so the third agreement changes nothing. Two
  // contradictions bring it back to 1, and the next one drops the lesson.
  for (const confidence of [2, 3, 3])
    expect(lessons.add('vorl_1', 'Show the draft before sending it.')).toMatchObject({
      status: 'agreed',
      lesson: { id, confidence },
    });
  expect(lessons.contradict('vorl_1', id)).toMatchObject({ confidence: 2 });
  lessons.contradict('vorl_1', id);
  expect(lessons.contradict('vorl_1', id)).toBe('dropped');
  // Dropping by contradiction leaves no tombstone, unlike removal by the owner, so the same words
  // can be learned again.
  expect(lessons.add('vorl_1', 'Show drafts before sending.').status).toBe('added');
});

test('a pinned lesson survives every contradiction', () => {
  const id = learn('Show drafts before sending.');
  lessons.edit('vorl_1', id, { pinned: true });
  expect(lessons.contradict('vorl_1', id)).toMatchObject({ id, confidence: 1 });
});

test('what the owner removed is not learned again, not even in other words', () => {
  lessons.remove('vorl_1', learn('Show email drafts before sending anything.'));
  expect(lessons.add('vorl_1', 'Show the email draft before sending.')).toEqual({
    status: 'skipped',
    reason: 'forgotten',
  });
  expect(lessons.add('vorl_2', 'Show the email draft before sending.').status).toBe('added');
});

test('a full list lets its weakest lesson go, but never a pinned one', () => {
  const ids = Array.from({ length: LESSON_CAP }, (_, i) => learn(about(i)));
  // The oldest lesson now has confidence 2. That leaves the second oldest as the weakest when one
  // more than the cap arrives.
  lessons.agree('vorl_1', ids[0] as string);
  learn(about(50));
  expect(lessons.get('vorl_1', ids[0] as string)).not.toBeNull();
  expect(lessons.get('vorl_1', ids[1] as string)).toBeNull();

  for (const { id } of lessons.list('vorl_1')) lessons.edit('vorl_1', id, { pinned: true });
  expect(lessons.add('vorl_1', about(51))).toEqual({ status: 'skipped', reason: 'full' });
  expect(lessons.list('vorl_1')).toHaveLength(LESSON_CAP);
  expect(lessons.clear('vorl_1')).toBe(LESSON_CAP);
  // Clearing leaves no tombstones either, so a text from the old list is welcome again.
  expect(lessons.add('vorl_1', about(0)).status).toBe('added');
});

test('an edit is marked once and refused with a sentence', () => {
  const id = learn('Show drafts before sending.', 'from a thumbs-up');
  // This edit adds the mark to the origin. The second edit finds it there and must not add
  // another.
  lessons.edit('vorl_1', id, { text: 'show drafts before you send them' });
  expect(lessons.edit('vorl_1', id, { text: 'Show drafts to them first.' })).toMatchObject({
    text: 'Show drafts to them first.',
    from: 'from a thumbs-up · edited by you',
  });
  expect(() => lessons.edit('vorl_1', id, { text: 'See www.example.test for this.' })).toThrow(
    'It keeps what it learns about how you like things done, not web or email addresses.',
  );
  expect(() => lessons.edit('vorl_2', id, { pinned: true })).toThrow("That isn't something it learned.");
});

test('prompts show pinned lessons first, then those that fit', () => {
  learn('Compare prices in shops nearby.');
  lessons.edit('vorl_1', learn('Answer in short sentences.'), { pinned: true });
  learn('Water the plants on Sundays.');
  expect(briefLessons(store, 'vorl_1', 'Find the best price')).toBe(
    "What you've learned about how they like this done:\n- Answer in short sentences.\n- Compare prices in shops nearby.",
  );
  expect(briefLessons(store, 'vorl_2', 'Find the best price')).toBe('');

  // Each text runs to about 178 characters: below the 240 that a lesson may have, but above the
  // 120 that a small brain's line gets.
  for (let i = 0; i < 5; i++) learn(`${about(i)} ${`more${i} `.repeat(25)}`);
  const block = chatLessons(store, 'vorl_1', true);
  expect(block.length).toBeLessThanOrEqual(360);
  expect(block.split('\n').slice(0, 2)).toEqual([
    "What you've learned about how they like things done:",
    '- Answer in short sentences.',
  ]);
  expect(chatLessons(store, 'vorl_2', false)).toBe('');
});
