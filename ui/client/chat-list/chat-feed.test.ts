/*
 * Runs a real `ChatFeed` against a fake transport. Tests push events through `stream`, change
 * `chats` to set what the core answers next, and read the outcome from `lists` and `arrivals`,
 * which the feed's callbacks fill. Loading is asynchronous, so what depends on an answer is waited
 * for, while effects of an event alone are checked at once.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { ChatSummary } from '../../../api/views.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import { FakeStream } from '../../../tests/fixtures/fake-stream.ts';
import { setTransport } from '../transport.ts';
import { ChatFeed, type ChatLists } from './chat-feed.ts';

let stream: FakeStream;
let lists: ChatLists;
let arrivals: string[];
/** What the core answers when the chats are asked for, and how often they were. */
let chats: ChatSummary[];
let loads: number;
let feed: ChatFeed;

const row = (id: string) =>
  ({ vorl: { id, name: id }, last: null, unread: 0, needsYou: 0, thinking: false }) as unknown as ChatSummary;

/**
 * The text doubles as the id, and `more` is spread last, so it overrides any default.
 */
const message = (vorlId: string, text: string, more: Partial<Message> = {}) =>
  ({
    ...{ id: text, vorlId, text, role: 'vorl', kind: 'text', data: {}, taskId: null },
    ...{ createdAt: '2026-01-05T10:00:00.000Z', ...more },
  }) as Message;

const say = (type: string, message: Message) => stream.say(type, { type, vorlId: message.vorlId, message });
const rowOf = (id: string) => lists.chats?.find(({ vorl }) => vorl.id === id);

beforeEach(async () => {
  vi.stubGlobal('document', { documentElement: { hasAttribute: () => false } });
  vi.stubGlobal('localStorage', { getItem: () => null });
  chats = [row('pip'), row('mo')];
  loads = 0;
  arrivals = [];
  setTransport({
    async fetch(url) {
      // Groups and read marks get an empty list and aren't counted, so `loads` tells only of the
      // chats.
      if (url !== '/api/chats') return Response.json([]);
      loads += 1;
      return Response.json(chats);
    },
    events(url) {
      stream = new FakeStream(url);
      return stream;
    },
    beacon() {},
  });
  // The transport must be set by now, as the constructor opens the stream and starts loading.
  feed = new ChatFeed({
    changed: (next) => {
      lists = next;
    },
    arrived: ({ message }) => arrivals.push(message.text),
    isRead: (chatId) => chatId === 'pip',
  });
  // Without this wait, a test's first event could meet the initial load and cause another one.
  await vi.waitFor(() => expect(lists.chats).toHaveLength(2));
  return () => {
    feed.close();
    vi.unstubAllGlobals();
  };
});

test('only what the owner is not looking at counts as unread and is announced', () => {
  say('message.created', message('pip', 'read at once'));
  say('message.created', message('mo', 'news'));
  // A notice becomes the row's last message but is neither unread nor announced; the blank message
  // after it changes nothing that is checked here.
  say('message.created', message('mo', 'paused', { kind: 'notice' }));
  say('message.created', message('mo', ' '));
  expect(arrivals).toEqual(['news']);
  expect(rowOf('pip')).toMatchObject({ unread: 0, last: { text: 'read at once' } });
  expect(rowOf('mo')).toMatchObject({ unread: 1, last: { text: 'paused' } });

  // The row changes before the core has answered, so no wait is needed.
  feed.seen('mo');
  expect(rowOf('mo')?.unread).toBe(0);
});

test('a vorl thinks from the question to the answer, whatever its projects say meanwhile', () => {
  const thinking = [
    message('mo', 'hi', { role: 'owner', data: { pending: true } }),
    message('mo', 'found one', { taskId: 'task_1' }),
    message('mo', 'hello'),
  ].map((next) => {
    say('message.created', next);
    return rowOf('mo')?.thinking;
  });
  expect(thinking).toEqual([true, true, false]);

  say('message.created', message('mo', 'never mind', { role: 'owner' }));
  // An update of the owner's message without `pending` ends the thinking, even though no answer
  // came.
  say('message.updated', message('mo', 'never mind', { role: 'owner' }));
  expect(rowOf('mo')?.thinking).toBe(false);
});

test('what changes while the chats are on their way is not lost', async () => {
  feed.refresh();
  chats = [{ ...row('mo'), unread: 1 }];
  say('message.created', message('mo', 'news'));
  await vi.waitFor(() => expect(lists.chats).toEqual(chats));
  // One load comes from the setup, one from `refresh`, and the third because the message arrived
  // during the second.
  expect(loads).toBe(3);
});

test('a question shows that the vorl needs its owner', async () => {
  // Only `needsYou` is taken from this answer. The 7 is ignored, as the feed counts the one new
  // message itself.
  chats = [row('pip'), { ...row('mo'), needsYou: 1, unread: 7 }];
  say('message.created', message('mo', 'Which one?', { kind: 'question' }));
  await vi.waitFor(() => expect(rowOf('mo')).toMatchObject({ needsYou: 1, unread: 1 }));
});

test('a lost connection shows, and the rows are read again when it is back', async () => {
  stream.onerror?.(new Event('error'));
  expect(lists.connected).toBe(false);
  chats = [row('zoe')];
  stream.say('ready', { vorlId: null });
  await vi.waitFor(() => expect(lists).toMatchObject({ connected: true, chats }));
});
