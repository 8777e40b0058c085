/*
 * Drives an event stream through both of its ways to get events, the browser's `EventSource` and
 * polling by `fetch`, each replaced by a fake and timed by fake timers. A test calls `follow`,
 * which opens the stream and returns a log of what its listeners and `onerror` heard, then makes a
 * fake source speak or answers a recorded poll. The globals must be stubbed before that, because
 * the stream opens a source while it is constructed. `stream` is shared so that the cleanup can
 * close it.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { PollView } from '../../../api/views.ts';
import { type EventStream, openEventStream } from './event-stream.ts';

class FakeEventSource extends EventTarget {
  static readonly CLOSED = 2;
  static opened: FakeEventSource[] = [];
  onerror: ((event: Event) => void) | null = null;
  readyState = 0;

  constructor() {
    super();
    FakeEventSource.opened.push(this);
  }
  close() {
    this.readyState = FakeEventSource.CLOSED;
  }
  say(type: string, data = '{}') {
    this.dispatchEvent(new MessageEvent(type, { data }));
  }
  /**
   * The state must be CLOSED before `onerror` runs: the stream plans a new source only then, and
   * otherwise just passes the error on.
   */
  refuse() {
    this.close();
    this.onerror?.(new Event('error'));
  }
}

interface Poll {
  query: string;
  answer(view: Partial<PollView>): Promise<void>;
  fail(): Promise<void>;
}

let polls: Poll[];
let page: EventTarget & { hidden: boolean };
let stream: EventStream;

beforeEach(() => {
  vi.useFakeTimers();
  FakeEventSource.opened = [];
  polls = [];
  page = Object.assign(new EventTarget(), { hidden: false });
  vi.stubGlobal('document', page);
  vi.stubGlobal('location', { href: 'http://kelvo.test/#/' });
  vi.stubGlobal('EventSource', FakeEventSource);
  // Each request stays pending until the test settles it or the poll aborts its signal, which
  // rejects it as a real fetch would.
  vi.stubGlobal('fetch', (url: URL, { signal }: { signal: AbortSignal }) => {
    const response = Promise.withResolvers<Response>();
    signal.addEventListener('abort', () => response.reject(signal.reason));
    polls.push({
      query: url.pathname + url.search,
      async answer(view) {
        response.resolve(Response.json({ last: 0, events: [], reset: false, ...view }));
        // Advancing by zero lets the waiting promises run, so the answer has been handled and the
        // next poll is scheduled when this returns.
        await vi.advanceTimersByTimeAsync(0);
      },
      async fail() {
        response.resolve(new Response('', { status: 502 }));
        await vi.advanceTimersByTimeAsync(0);
      },
    });
    return response.promise;
  });
  return () => {
    // Closing comes before the real timers return, so that the stream clears its timers on the
    // same fake clock that set them.
    stream.close();
    vi.useRealTimers();
    vi.unstubAllGlobals();
  };
});

function follow(url: string) {
  const heard: string[] = [];
  stream = openEventStream(url);
  for (const type of ['ready', 'message.created'] as const)
    stream.addEventListener(type, ({ data }) => heard.push(`${type} ${data}`));
  stream.onerror = () => heard.push('error');
  return heard;
}

/** How long until the next poll goes out. */
async function pause(): Promise<number> {
  // `Date.now` follows the fake clock, so the difference is the exact pause in milliseconds.
  const [before, began] = [polls.length, Date.now()];
  while (polls.length === before) await vi.advanceTimersToNextTimerAsync();
  return Date.now() - began;
}

test('a browser that gave up is told to try again, later after each failure', async () => {
  const heard = follow('/api/events');
  // This greeting cancels the 6000 ms silence timer. Without it, the waits below, 9000 ms
  // together, would turn the stream to polling.
  FakeEventSource.opened.at(-1)?.say('ready');
  // The waits are 1500 * 2 and 1500 * 4, as no event arrives between the two refusals to reset the
  // count.
  for (const wait of [3000, 6000]) {
    FakeEventSource.opened.at(-1)?.refuse();
    await vi.advanceTimersByTimeAsync(wait - 1);
    const opened = FakeEventSource.opened.length;
    await vi.advanceTimersByTimeAsync(1);
    expect(FakeEventSource.opened).toHaveLength(opened + 1);
  }
  FakeEventSource.opened.at(-1)?.say('message.created');
  expect(heard).toEqual(['ready {}', 'error', 'error', 'message.created {}']);
  expect(polls).toEqual([]);
});

test('where the stream stays silent, events are asked for', async () => {
  const heard = follow('/api/events?token=a');
  await vi.advanceTimersByTimeAsync(6000);
  expect(FakeEventSource.opened[0]?.readyState).toBe(FakeEventSource.CLOSED);
  // The first poll has no cursor yet, so it sends neither `after` nor `wait`.
  expect(polls[0]?.query).toBe('/api/events/poll?token=a');

  await polls[0]?.answer({ last: 7, events: [{ id: 7, type: 'message.created', data: '"hi"' }] });
  expect(heard).toEqual(['ready {"vorlId":null}', 'message.created "hi"']);
  expect(await pause()).toBe(120);
  expect(polls[1]?.query).toBe('/api/events/poll?token=a&after=7&wait=20000');

  await polls[1]?.answer({ last: 9, reset: true });
  expect(heard.slice(2)).toEqual(['ready {"vorlId":null}']);
  // A quick answer without events gives the normal pause, even though its `reset` made the
  // listeners hear `ready` again.
  expect(await pause()).toBe(1500);
  page.hidden = true;
  await polls[2]?.answer({ last: 9 });
  expect(await pause()).toBe(8000);
});

test('failed polls are repeated with longer pauses until one succeeds', async () => {
  const heard = follow('/api/events');
  await vi.advanceTimersByTimeAsync(6000);
  const pauses = [];
  for (let tries = 0; tries < 5; tries++) {
    await polls.at(-1)?.fail();
    pauses.push(await pause());
  }
  // The fourth pause would be 1500 * 2 ** 4 = 24000, so the cap of 15000 applies from there on.
  expect(pauses).toEqual([3000, 6000, 12_000, 15_000, 15_000]);
  expect(heard).toEqual(Array(5).fill('error'));
  await polls.at(-1)?.answer({});
  await pause();
  await polls.at(-1)?.fail();
  expect(await pause()).toBe(3000);
});

test('coming back to the page asks at once, in place of the poll that was held', async () => {
  const heard = follow('/api/events');
  await vi.advanceTimersByTimeAsync(6000);
  page.dispatchEvent(new Event('visibilitychange'));
  // The abort counts as no failure: the next poll follows after 0 ms and `onerror` stays silent.
  expect(await pause()).toBe(0);
  expect(heard).toEqual([]);

  stream.close();
  // Closing has already aborted this poll, so the late answer changes nothing and no further poll
  // is scheduled.
  await polls[1]?.answer({ events: [{ id: 1, type: 'message.created', data: '1' }] });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(heard).toEqual([]);
  expect(polls).toHaveLength(2);
});
