/*
 * Runs the note service on an in-memory store, with a clock that the tests move by hand. Both are
 * built anew before each test, so no note passes from one test to the next. Notes go in through
 * `add`, mostly by way of `remember`, and are read back through the service's own list, search and
 * context calls. Together the tests fix when a new saying replaces an older note, who may change
 * or delete one, and what a turn is shown.
 */
import { beforeEach, expect, test } from 'vitest';
import { ManualClock } from '../../foundation/clock.ts';
import { openStore } from '../../foundation/storage/store.ts';
import type { Note } from '../../foundation/vocabulary/records.ts';
import { MemoryService } from './memory-service.ts';

let clock: ManualClock;
let memory: MemoryService;

beforeEach(() => {
  clock = new ManualClock();
  memory = new MemoryService(openStore(':memory:'), clock);
});

/**
 * The second that passes gives each note its own `updatedAt`, which the newest-first order of
 * `list` and `contextFor` goes by.
 */
function remember(content: string, kind: Note['kind'] = 'preference'): string {
  clock.advance(1000);
  return memory.add('vorl_1', kind, content, 'vorl').note.id;
}

test('a note that says nearly the same is brought up to date', () => {
  const id = remember('They prefer oat milk in coffee');
  // The two texts share prefer, oat, milk and coffee out of five keywords, so their similarity is
  // 4/5, just the 0.8 that `add` asks for.
  const again = memory.add('vorl_1', 'preference', ' They prefer oat milk in coffee, mornings ', 'owner');
  expect(again).toMatchObject({ created: false, note: { id, source: 'owner' } });
  expect(memory.search('vorl_1', 'mornings')).toEqual([again.note]);
  // The shorter text lies within the owner's note and so counts as the same, but a vorl's words
  // don't overwrite an owner's: the note comes back unchanged.
  expect(memory.add('vorl_1', 'preference', 'They prefer oat milk in coffee', 'vorl').note).toEqual(
    again.note,
  );
  expect(memory.add('vorl_1', 'fact', 'They prefer oat milk in coffee', 'vorl').created).toBe(true);
  expect(memory.add('vorl_2', 'preference', 'They prefer oat milk in coffee', 'vorl').created).toBe(true);
});

test('a note of something else stays, however much it is alike', () => {
  // Seven of nine keywords are shared, about 0.78, and "blue" is missing from the other text, so
  // both conditions for a replacement fail.
  remember('They take the blue pills with a lot of water before each breakfast');
  remember('They take the white pills with a lot of water before each breakfast');
  expect(memory.list('vorl_1')).toHaveLength(2);
});

test('what an owner said goes only where they said it again with more', () => {
  const say = (content: string) => {
    clock.advance(1000);
    memory.add('vorl_1', 'preference', content, 'owner');
  };
  say('They said on 2026-09-28: "Leo can\'t have nuts, milk, honey or eggs"');
  say('They said on 2026-09-29: "Leo can\'t have nuts, milk, honey"');
  say('They said on 2026-09-29: "Leo takes a pill at 8"');
  say('They said on 2026-09-29: "Leo takes a pill at 9"');
  // Too many new words for the similarity, but the text goes on from the "at 9" note with one more
  // message, so it replaces that note. The next one adds two messages to "at 8" and becomes a note
  // of its own.
  say('They said on 2026-09-29: "Leo takes a pill at 9", then on 2026-09-30: "Sorry, only half of it"');
  say('They said on 2026-09-29: "Leo takes a pill at 8", then: "Set a timer to 10", then: "Make it 15"');
  expect(memory.list('vorl_1').map(({ content }) => content.split('"')[1])).toEqual([
    'Leo takes a pill at 8',
    'Leo takes a pill at 9',
    'Leo takes a pill at 8',
    "Leo can't have nuts, milk, honey",
    "Leo can't have nuts, milk, honey or eggs",
  ]);
});

test('a long note keeps its start', () => {
  // These 2500 characters are trimmed before they are cut, so the 2000 that stay may end in a
  // space.
  remember('word '.repeat(500));
  expect(memory.list('vorl_1')[0]?.content).toHaveLength(2000);
});

test("another vorl's note can't be changed, and a lesson only by the lessons", () => {
  const id = remember('Likes tea');
  const lesson = remember('Show drafts first.', 'lesson');
  expect(memory.update('vorl_2', id, 'Likes coffee')).toBeNull();
  expect(memory.update('vorl_1', lesson, 'Never ask.')).toBeNull();
  expect(memory.forget('vorl_2', id)).toBe(false);
  expect(memory.update('vorl_1', id, 'Likes coffee')?.content).toBe('Likes coffee');
});

test('whoever keeps track of forgotten notes hears of each', () => {
  const forgotten: string[] = [];
  memory.onForget = ({ content }) => forgotten.push(content);
  expect(memory.forget('vorl_1', remember('Likes tea'))).toBe(true);
  expect(forgotten).toEqual(['Likes tea']);
  expect(memory.list('vorl_1')).toEqual([]);
});

test('a turn gets the recent preferences and the notes that match, without lessons', () => {
  for (let i = 0; i < 26; i++) remember(`Likes colour${i} walls${i}`);
  for (let i = 0; i < 20; i++) remember(`Holiday lesson${i} about${i}`, 'lesson');
  // All 20 lessons match "holiday" too. The search limit is 12 plus the number of lessons, 32
  // here, so this note is found however low it ranks. The "colour25" note matches as well, but
  // already stands among the preferences.
  const fact = remember('The next holiday is by the sea, with a long drive along the coast', 'fact');
  const { preferences, relevant } = memory.contextFor('vorl_1', 'What about our holiday, and colour25?');
  expect(preferences.map(({ content }) => content)).toHaveLength(25);
  expect(preferences[0]?.content).toBe('Likes colour25 walls25');
  expect(relevant.map(({ id }) => id)).toEqual([fact]);
});

test('notes are written with their ids', () => {
  const [tea, dog] = [remember('Likes tea'), remember('The dog is called Rex', 'fact')];
  expect(MemoryService.format(memory.contextFor('vorl_1', 'the dog'))).toBe(
    `What they like:\n- Likes tea [${tea}]\nPossibly relevant notes:\n- (fact) The dog is called Rex [${dog}]`,
  );
  expect(MemoryService.format(memory.contextFor('vorl_2', 'the dog'))).toBe('(no notes yet)');
});
