/*
 * Checks full-text search within one chat, from the score of each word down to the query plan.
 * Messages go in through the store, and the order of those calls matters: a later message gets a
 * lower row number, which makes it the newer one and breaks ties. Searches read only `vorl_1`, so
 * a message said elsewhere must never turn up.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { aMessage } from '../../../../tests/fixtures/records.ts';
import { openStore, type Store } from '../store.ts';

let store: Store;
beforeEach(() => {
  store = openStore(':memory:');
});

function say(id: string, text: string, chat = 'vorl_1'): void {
  store.insertMessage(aMessage({ id, text, vorlId: chat }));
}

function search(query: string, n = 10): string[] {
  return store.searchMessages('vorl_1', query, n).map(({ id }) => id);
}

test('finds the chat’s own messages, those with more and rarer of the words first', () => {
  say('garden', 'The garden needs water');
  say('tomatoes', 'Tomatoes in the garden want sun');
  say('dentist', 'The dentist called');
  say('again', 'The garden again');
  say('elsewhere', 'Tomatoes, garden and dentist', 'vorl_2');

  // With 200 as the most matches, "garden" has 3 and weighs 1 + ln(200/3), about 5.2, while the
  // other two words have 1 each and weigh about 6.3. So `tomatoes` scores 11.5, `dentist` 6.3, and
  // the last two tie at 5.2, newer first.
  expect(search('"garden" OR "tomatoes" OR "dentist"')).toEqual(['tomatoes', 'dentist', 'again', 'garden']);
  expect(search('"garden" OR "tomatoes" OR "dentist"', 1)).toEqual(['tomatoes']);
});

test.each([
  ['"watering"', ['water']],
  ['wat*', ['water']],
  ['"needs water"', ['water']],
  ['garden AND (sun OR water)', ['water']],
  ['"frost" OR "needs water"', ['water']],
  ['"nothing"', []],
  ['  ', []],
])('understands %s', (query, found) => {
  // Phrases and AND queries can't be split into single words, so they reach the index whole and
  // count as one word.
  say('water', 'The garden needs water');
  say('other', 'See you tomorrow');
  expect(search(query)).toEqual(found);
});

test('follows a message as it changes and goes', () => {
  say('card', 'Monday');
  store.updateMessage(aMessage({ id: 'card', text: 'Tuesday' }));
  expect([search('monday'), search('tuesday')]).toEqual([[], ['card']]);

  // Plain SQL goes past the store's own methods, and the index must still follow.
  store.db.run("DELETE FROM messages WHERE id = 'card'");
  expect(search('tuesday')).toEqual([]);
});

test('finds a rare word however long ago it was said, and a common one in recent messages', () => {
  store.transaction(() => {
    say('rare', 'The dentist is in Garden Street');
    for (let i = 0; i < 300; i += 1) say(`common${i}`, 'In the garden');
  });
  // "garden" is followed back through 200 messages only, to `common100`, and then weighs just 1.
  // The oldest message scores by "dentist" alone, about 6.3, and still wins.
  expect(search('"garden" OR "dentist"', 2)).toEqual(['rare', 'common299']);
});

test('what is new in a chat is read without sorting all of it', () => {
  for (const id of ['old', 'newer', 'newest']) say(id, 'Hello');
  const read = vi.spyOn(store.db, 'all');
  expect(store.messagesSince('vorl_1', null, 2).map(({ id }) => id)).toEqual(['newest', 'newer']);

  // The spy lets the real query run, so its SQL and values can be explained afterwards. A sort
  // would add a second step to the plan.
  const [sql = '', ...values] = read.mock.lastCall ?? [];
  const plan = store.db.all<{ detail: string }>(`EXPLAIN QUERY PLAN ${sql}`, ...values);
  expect(plan.map(({ detail }) => detail)).toEqual([expect.stringContaining('rowid>? AND rowid<?')]);
});
