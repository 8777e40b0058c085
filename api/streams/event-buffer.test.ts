/*
 * Checks what polling pages get from the buffer: numbering, loss, freshness, merged typing and
 * waiting. Each test emits events on a new bus and then asks the buffer, which has subscribed to
 * it. The clock is a variable that the tests move by hand, so it has to be set before the buffer
 * is made.
 */
import { beforeEach, expect, test } from 'vitest';
import { EventBus, type TypingEvent } from '../../core/foundation/events.ts';
import type { Message } from '../../core/foundation/vocabulary/records.ts';
import { EventBuffer } from './event-buffer.ts';

let bus: EventBus;
let buffer: EventBuffer;
let now: number;

beforeEach(() => {
  now = 0;
  bus = new EventBus();
  buffer = new EventBuffer(bus, () => now);
});

function happens(times = 1): void {
  for (let i = 0; i < times; i += 1) bus.emit({ type: 'vorl.deleted', vorlId: 'v1' });
}

/**
 * By default this is a piece of the vorl's own chat; what is passed in overrides that.
 */
const types = (more: Partial<TypingEvent>) =>
  bus.emit({ type: 'vorl.typing', vorlId: 'v1', taskId: null, delta: '', ...more });

/** The text of each typing event that a poll would bring. */
const typed = () => buffer.since(0).events.map(({ data }) => JSON.parse(data).delta);

test('polls bring every event once, and tell when some are lost', () => {
  expect(buffer.since(null)).toEqual({ last: 0, events: [], reset: false });
  happens(450);
  // Of 450 events the latest 400 stay, 51 to 450. The first 200 of those end at 250, and reset is
  // true because events 1 to 50 are gone.
  const first = buffer.since(0);
  expect([first.events[0]?.id, first.last, first.reset]).toEqual([51, 250, true]);
  const second = buffer.since(first.last);
  expect([second.events[0]?.id, second.last, second.reset]).toEqual([251, 450, false]);
  expect(buffer.since(450)).toEqual({ last: 450, events: [], reset: false });
  // An id above the last one can't come from this buffer, so the page is told to start over.
  expect(buffer.since(451)).toEqual({ last: 450, events: [], reset: true });
});

test('a first poll brings only what is fresh', () => {
  happens();
  // One millisecond more than the 30,000 that a first poll looks back, so event 1 drops out.
  now += 30_001;
  happens();
  expect(buffer.since(null).events.map(({ id }) => id)).toEqual([2]);
});

test('a reply being typed is one event, until it is said or taken back', () => {
  types({ thinking: true });
  types({ delta: 'Hel' });
  types({ delta: 'project text', taskId: 't1' });
  types({ delta: 'group text', authorId: 'v2' });
  types({ delta: 'lo' });
  // The thinking sign keeps its own entry with an empty delta. 'Hel' and 'lo' become one, and
  // project and group text leave no entry.
  expect(typed()).toEqual(['', 'Hello']);

  types({ reset: true });
  types({ delta: 'Hi' });
  // The reset removes 'Hello' and is itself kept as an event with an empty delta.
  expect(typed()).toEqual(['', '', 'Hi']);
  const message = { role: 'vorl', taskId: null } as Message;
  bus.emit({ type: 'message.created', vorlId: 'v1', message });
  // The message takes the place of 'Hi', and has no delta.
  expect(typed()).toEqual(['', '', undefined]);
});

test('a poll waits for news, but not when there are some already', async () => {
  happens();
  const { signal } = new AbortController();
  await buffer.waitAfter(0, 60_000, signal);
  // Event 1 is the latest, so this one really waits, until the next event ends its sleep early.
  const waiting = buffer.waitAfter(1, 60_000, signal);
  happens();
  await waiting;
});
