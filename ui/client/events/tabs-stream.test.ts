/*
 * Runs several tabs within one page to check how they share a stream by means of a lock and a
 * channel, both named by the URL. `openTab` gives each tab its own fake source and log, which
 * shows whether it opened a stream or only heard from another tab. Locks and channel messages
 * arrive asynchronously, so the tests poll for their effects.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { FakeStream } from '../../../tests/fixtures/fake-stream.ts';
import { TabsStream } from './tabs-stream.ts';

let url: string;
let tabs: TabsStream[];

beforeEach(({ task }) => {
  // A URL for each test keeps its lock and channel apart from those of the other tests.
  url = `/api/events?${task.id}`;
  tabs = [];
  return () => {
    for (const tab of tabs) tab.close();
    vi.useRealTimers();
  };
});

/** A tab, the stream that it opened itself, if any, and what it heard. */
function openTab() {
  const tab = { opened: null as FakeStream | null, heard: [] as string[], close: () => stream.close() };
  const stream = new TabsStream(url, (address) => {
    tab.opened = new FakeStream(address);
    return tab.opened;
  });
  tabs.push(stream);
  for (const type of ['ready', 'message.created'])
    stream.addEventListener(type, ({ data }) => tab.heard.push(`${type} ${JSON.parse(data).vorlId}`));
  stream.onerror = () => tab.heard.push('lost');
  return tab;
}

const has = (tab: ReturnType<typeof openTab>) => expect.poll(() => tab.opened);

test('one tab has the stream and tells the others; when it closes the next one reads again what it missed', async () => {
  const first = openTab();
  await has(first).not.toBeNull();
  first.opened?.say('ready', { vorlId: null });
  const second = openTab();
  // The second tab missed the greeting itself; it asks who has the stream, and the answer that it
  // is open becomes a `ready`.
  await expect.poll(() => second.heard).toEqual(['ready null']);
  first.opened?.say('message.created', { vorlId: 'pip' });
  await expect.poll(() => second.heard).toEqual(['ready null', 'message.created pip']);
  expect(first.heard).toEqual(second.heard);
  expect(second.opened).toBeNull();

  first.close();
  expect(first.opened?.closed).toBe(true);
  await has(second).not.toBeNull();
  second.opened?.say('ready', { vorlId: null });
  // `lost` comes before the new source opens, so listeners know that there was a gap.
  expect(second.heard.slice(2)).toEqual(['lost', 'ready null']);
});

test('a tab that sleeps loses the stream to one that is awake', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  // This request holds the lock forever and answers nobody, like a sleeping tab; it rejects once
  // the lock is stolen.
  const asleep = expect(navigator.locks.request(url, () => new Promise(() => {}))).rejects.toThrow();
  const awake = openTab();
  // The looks at 2500 and 5000 ms go unanswered, and the third at 7500 ms steals the lock.
  await vi.advanceTimersByTimeAsync(5000);
  expect(awake.opened).toBeNull();
  await vi.advanceTimersByTimeAsync(2500);
  await has(awake).not.toBeNull();
  await asleep;
});

test('a browser that refuses locks has a stream for each tab', async () => {
  vi.spyOn(navigator.locks, 'request').mockRejectedValue(new DOMException('No storage.', 'SecurityError'));
  const alone = [openTab(), openTab()];
  for (const tab of alone) await has(tab).not.toBeNull();
  alone[0]?.opened?.say('message.created', { vorlId: 'pip' });
  // After the refusal each tab has left the channel, so the second hears nothing of the first
  // one's message.
  expect(alone.map(({ heard }) => heard)).toEqual([['message.created pip'], []]);
  vi.restoreAllMocks();
});
