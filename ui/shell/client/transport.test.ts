/*
 * Checks how sharedEventSource lets many followers share a connection, with fake streams and
 * timers in place of a server. A test follows addresses through listen, speaks as the server
 * through say, and compares what each follower heard. FakeStream.opened lists the underlying
 * connections in order, so its length tells how many were made; it is emptied before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type EventStream, type StreamListener, sharedEventSource } from './transport.ts';

/** A stream that says what the test wants, and is kept by its address. */
class FakeStream implements EventStream {
  static opened: FakeStream[] = [];
  onerror: EventStream['onerror'] = null;
  closed = false;
  readonly url: string;
  /**
   * A list of pairs and not a map, so several listeners of one type are all kept, in order.
   */
  readonly #listeners: [string, StreamListener][] = [];

  constructor(url: string) {
    this.url = url;
    FakeStream.opened.push(this);
  }
  addEventListener(type: string, listener: StreamListener) {
    this.#listeners.push([type, listener]);
  }
  close() {
    this.closed = true;
  }
  /**
   * Delivers at once, so a test can look at the results on its next line. An error from a listener
   * isn't caught here and would fail the test.
   */
  say(type: string, data: object) {
    const event = new MessageEvent(type, { data: JSON.stringify(data) });
    for (const [wanted, listener] of this.#listeners) if (wanted === type) listener(event);
  }
}

beforeEach(() => {
  FakeStream.opened = [];
  vi.useFakeTimers();
  // Vitest runs a function returned from beforeEach after the test, which brings the real timers
  // back.
  return () => vi.useRealTimers();
});
afterEach(() => vi.restoreAllMocks());

/** Opens a stream and keeps what it hears. */
function listen(open: (url: string) => EventStream, url: string) {
  const heard: unknown[] = [];
  const stream = open(url);
  for (const type of ['ready', 'message.created'])
    stream.addEventListener(type, ({ data }) => heard.push([type, JSON.parse(data).vorlId]));
  return { stream, heard };
}

test('all chats share one connection, and each hears only its own', () => {
  const open = sharedEventSource((url) => new FakeStream(url));
  const everything = listen(open, '/api/events?token=a');
  const pip = listen(open, '/api/vorls/pip/events?token=a');
  const group = listen(open, '/api/groups/grp_1/events?token=a');
  listen(open, '/api/vorls/pip/events?token=b');
  // Four followers, two connections: the vorl and group addresses turn into the common one, and
  // only the token keeps connections apart.
  expect(FakeStream.opened.map(({ url }) => url)).toEqual(['/api/events?token=a', '/api/events?token=b']);

  const [source] = FakeStream.opened;
  source?.say('ready', { vorlId: null });
  source?.say('message.created', { vorlId: 'pip' });
  source?.say('message.created', { vorlId: 'grp_1' });
  // A ready with null is for everyone, while a message reaches its own chat and whoever follows
  // all of them, hence the 3 below.
  expect(pip.heard).toEqual([
    ['ready', null],
    ['message.created', 'pip'],
  ]);
  expect(group.heard).toEqual([
    ['ready', null],
    ['message.created', 'grp_1'],
  ]);
  expect(everything.heard).toHaveLength(3);
});

test('who comes late is greeted too, unless it has left again', () => {
  const open = sharedEventSource((url) => new FakeStream(url));
  listen(open, '/api/events');
  FakeStream.opened[0]?.say('ready', { vorlId: null });
  const late = listen(open, '/api/vorls/pip/events');
  const gone = listen(open, '/api/vorls/mo/events');
  gone.stream.close();
  // The late greeting comes by a timer, and gone has closed before it runs.
  vi.runAllTimers();
  // This greeting names the follower's own vorl, where the one from the source carried null.
  expect(late.heard).toEqual([['ready', 'pip']]);
  expect(gone.heard).toEqual([]);
});

test('the connection ends with the last who follows it', () => {
  const open = sharedEventSource((url) => new FakeStream(url));
  const [first, second] = [listen(open, '/api/events'), listen(open, '/api/vorls/pip/events')];
  first.stream.close();
  // Closed twice on purpose: counted twice, it would take the followers from 2 to 0 and cut off
  // the second one.
  first.stream.close();
  expect(FakeStream.opened[0]?.closed).toBe(false);
  second.stream.close();
  expect(FakeStream.opened[0]?.closed).toBe(true);
  // The ended connection can't be used again, so a new follower needs a second one.
  listen(open, '/api/events');
  expect(FakeStream.opened).toHaveLength(2);
});

test('a listener that fails keeps no other from its news', () => {
  // Keeps the expected error out of the test's output; afterEach puts the real console.error back.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const open = sharedEventSource((url) => new FakeStream(url));
  open('/api/events').addEventListener('message.created', () => {
    throw new Error('broken screen');
  });
  // Joins after the broken listener, so it would be the one to miss the news if the error stopped
  // the round.
  const other = listen(open, '/api/events');
  FakeStream.opened[0]?.say('message.created', { vorlId: 'pip' });
  expect(other.heard).toEqual([['message.created', 'pip']]);
});
