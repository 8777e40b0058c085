/*
 * Checks how `sharedEventSource` lets many followers use one connection: who hears what, how
 * latecomers are greeted, when the connection closes and what a failing listener does to the
 * others. Each test opens followers through `listen`, which records the type and `vorlId` of what
 * arrives, and then lets a fake stream speak with `say`. The fake streams gather in `opened`, so
 * its length tells how many connections were really made.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { FakeStream } from '../../tests/fixtures/fake-stream.ts';
import { sharedEventSource, type Transport } from './transport.ts';

let opened: FakeStream[];

function openFake(url: string) {
  const stream = new FakeStream(url);
  opened.push(stream);
  return stream;
}

// Vitest runs the function returned here after the test, which brings the real timers back.
beforeEach(() => {
  opened = [];
  vi.useFakeTimers();
  return () => vi.useRealTimers();
});
afterEach(() => vi.restoreAllMocks());

/** Opens a stream and keeps what it hears. */
function listen(open: Transport['events'], url: string, chat?: string) {
  const heard: unknown[] = [];
  const stream = open(url, chat);
  for (const type of ['ready', 'message.created'] as const)
    stream.addEventListener(type, ({ data }) => heard.push([type, JSON.parse(data).vorlId]));
  return { stream, heard };
}

test('all chats share one connection, and each hears only its own', () => {
  const open = sharedEventSource(openFake);
  const everything = listen(open, '/api/events?token=a');
  const pip = listen(open, '/api/events?token=a', 'pip');
  const group = listen(open, '/api/events?token=a', 'grp_1');
  listen(open, '/api/events?token=b', 'pip');
  // Four followers but two addresses: the token is part of the address, so `b` gets a stream of
  // its own.
  expect(opened.map(({ url }) => url)).toEqual(['/api/events?token=a', '/api/events?token=b']);

  const [source] = opened;
  source?.say('ready', { vorlId: null });
  source?.say('message.created', { vorlId: 'pip' });
  source?.say('message.created', { vorlId: 'grp_1' });
  expect(pip.heard).toEqual([
    ['ready', null],
    ['message.created', 'pip'],
  ]);
  expect(group.heard).toEqual([
    ['ready', null],
    ['message.created', 'grp_1'],
  ]);
  // A follower without a chat hears all three events; `pip` and `group` each hear the greeting and
  // one message.
  expect(everything.heard).toHaveLength(3);
});

test('who comes late is greeted too, unless it has left again', () => {
  const open = sharedEventSource(openFake);
  listen(open, '/api/events');
  opened[0]?.say('ready', { vorlId: null });
  const late = listen(open, '/api/events', 'pip');
  const gone = listen(open, '/api/events', 'mo');
  gone.stream.close();
  // The late greeting waits in a timeout, so nothing is heard until the timers run. It carries the
  // follower's own chat, hence `pip` below and not the null that the stream said.
  vi.runAllTimers();
  expect(late.heard).toEqual([['ready', 'pip']]);
  expect(gone.heard).toEqual([]);
});

test('the connection ends with the last who follows it', () => {
  const open = sharedEventSource(openFake);
  const [first, second] = [listen(open, '/api/events'), listen(open, '/api/events', 'pip')];
  first.stream.close();
  // Closing twice must count once. Otherwise this second call could end the connection while
  // `second` still follows it.
  first.stream.close();
  expect(opened[0]?.closed).toBe(false);
  second.stream.close();
  expect(opened[0]?.closed).toBe(true);
  // An ended stream is forgotten, so the same address opens a new one.
  listen(open, '/api/events');
  expect(opened).toHaveLength(2);
});

test('a listener that fails keeps no other from its news', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const open = sharedEventSource(openFake);
  // The failing listener is added first, so its error is thrown before the other one has its turn.
  // The error is still logged, which is why `console.error` is silenced above.
  open('/api/events').addEventListener('message.created', () => {
    throw new Error('broken screen');
  });
  const other = listen(open, '/api/events');
  opened[0]?.say('message.created', { vorlId: 'pip' });
  expect(other.heard).toEqual([['message.created', 'pip']]);
});
