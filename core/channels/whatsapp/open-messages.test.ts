import { expect, test } from 'vitest';
import { ManualClock, MINUTE_MS } from '../../foundation/clock.ts';
import { OpenMessages } from './open-messages.ts';

/** Either how many messages the list shows as unread, or what was read from whom. */
type Seen = number | ('in' | 'out')[];

test.each<[before: Seen[], since: Seen[], isOnly: boolean]>([
  [[1], [1], true],
  [[1, ['out', 'in']], [0], true],
  [[['in', 'out', 'in']], [0], true],
  // The owner has looked themselves.
  [[1], [0], true],
  [[], [1], false],
  [[2], [2], false],
  [[['out', 'in', 'in']], [0], false],
  [[['out', 'in']], [1], false],
  [[1], [2], false],
  [[['in', 'out']], [1], false],
  [[1], [0, 1], false],
])('after %j before the order and %j since, a yes can mean one message only: %s', (before, since, isOnly) => {
  const clock = new ManualClock();
  const open = new OpenMessages(clock);
  const see = (seen: Seen) => {
    clock.advance(MINUTE_MS);
    if (typeof seen === 'number') open.noteList([{ name: 'Ana', unread: seen, preview: 'Hi' }]);
    else
      open.noteChat(
        'Ana',
        seen.map((direction) => ({ direction, from: 'Ana', text: 'Hi' })),
      );
  };
  before.forEach(see);
  const orderedAt = clock.now().toISOString();
  since.forEach(see);
  expect(open.isOnlyOne('Ana', orderedAt)).toBe(isOnly);
});

test('what stands last in a chat is told, also while the owner reads along', () => {
  const open = new OpenMessages(new ManualClock());
  const list = (unread: number, preview: string) => open.noteList([{ name: 'Choir', unread, preview }]);
  list(1, 'Who sings?');
  expect(open.textsIn('Choir')).toEqual(['Who sings?']);
  list(0, 'Who sings?');
  expect(open.textsIn('Choir')).toEqual(['Who sings?']);
  open.noteChat('Choir', [{ direction: 'in', from: 'Ana', text: 'Who sings?' }]);
  expect(open.textsIn('Choir')).toEqual(['Ana: Who sings?']);
  list(2, 'Who lends me 500 euros?');
  expect(open.textsIn('Choir')).toEqual([
    'Ana: Who sings?',
    "(1 more that I haven't read)",
    'Who lends me 500 euros?',
  ]);
});
