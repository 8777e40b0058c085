/*
 * Pins how `EventBus` and a store's transactions work together: `emit` hands delivery to
 * `afterCommit`, so listeners hear nothing until the outermost transaction commits.
 */
import { expect, test } from 'vitest';
import { EventBus } from './events.ts';
import { openStore } from './storage/store.ts';

test('an event goes out after the commit of its write, and never when that is taken back', () => {
  const store = openStore(':memory:');
  const bus = new EventBus();
  bus.waitForCommitsOf(store);
  const heard: string[] = [];
  bus.subscribe((event) => event.type === 'vorl.deleted' && heard.push(event.vorlId));
  const tell = (vorlId: string) => bus.emit({ type: 'vorl.deleted', vorlId });

  store.transaction(() => {
    tell('first');
    store.transaction(() => tell('second'));
    // Checked after the inner transaction has ended: its end alone releases nothing.
    expect(heard).toEqual([]);
  });
  expect(() =>
    store.transaction(() => {
      tell('lost');
      throw new Error('The disk is full.');
    }),
  ).toThrow();
  // With no transaction open, delivery is immediate.
  tell('alone');

  expect(heard).toEqual(['first', 'second', 'alone']);
});
