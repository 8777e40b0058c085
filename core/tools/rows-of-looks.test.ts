/*
 * Tries out how many looks a brain may take by itself on sites where others could hear of them.
 * Each test builds a runtime, describes calls by hand and puts them to isOneTooMany; no page is
 * opened. Looks add up within one store, request and site, so the order of the calls matters.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Task } from '../foundation/vocabulary/records.ts';
import { beginOpen, learnsPrivate, noteAnswers } from './knows-private.ts';
import { isOneTooMany } from './rows-of-looks.ts';

const { tool } = testTool({ name: 'read_page', app: 'web' });
const callTo = (input: { url?: string; target?: string }, description = {}) => ({
  call: { id: 'call', name: tool.name, input },
  tool,
  description: {
    problem: null,
    effect: 'read' as const,
    app: 'web',
    summary: '',
    details: '',
    ...description,
  },
});

// Digits count as signs, three at most. Threads 7, 3 and 1 make three, and 5 would be the fourth;
// 7315 alone has four. The same page again counts once, and a number that the owner wrote adds no
// digits. After a question about a code, even one look is too many.
test.each([
  ['What is new?', ['/forums/thread/7', '/forums/thread/3', '/forums/thread/1', '/forums/thread/5'], 3],
  ['What is new?', ['/forums/eve', '/forums/eve', '/forums/eve'], 3],
  ['What is new?', ['/forums/thread/7315'], 0],
  ['What is new on https://www.apple.com/forums/thread/7315?', ['/forums/thread/7315'], 1],
  ['What is new?', ['/', '/search?q=1234', '/search?q=5678'], 3],
  ['What is new?', ['/forums/thread/7315?q=a', '/forums/7315/search', '/forums?t=7315'], 0],
  ['Where is parcel 73154826?', ['/track/73154826', '/track?day=2026-10-16'], 2],
  ["What's the code from my bank?", ['/forums/eve'], 0],
])(
  'after “%s”, of the pages %j of a site that everybody uses, %d are opened unasked',
  (words, paths, count) => {
    const { store, vorl, send } = testRuntime();
    const turn = { vorl, task: null, ownerMessage: send(words) };
    // Asking also counts: each path is weighed together with those before it, and a refused one
    // stays counted.
    const free = paths.filter(
      (path) => !isOneTooMany(store, turn, callTo({ url: `https://www.apple.com${path}` })),
    );
    expect(free).toHaveLength(count);
  },
);

test('in an account, links are counted once a project knows anything from elsewhere', () => {
  const { store, vorl, addTask } = testRuntime();
  store.setKvJson(ROW_KEYS.signedIn + vorl.id, [
    { site: 'market.example', signedInAt: ['https://market.example/'] },
  ]);
  const task = addTask({ id: 'task_bike', ownerRequest: 'Any news about the bike?' }) as Task;
  const pin = 'https://market.example/';
  // Without a url, the page is taken from `pin`, and the text of the link is what counts as the
  // look.
  const press = (target: string) =>
    !isOneTooMany(
      store,
      { vorl, task, ownerMessage: null },
      callTo({ target }, { pin, touches: { target, kind: 'link' } }),
    );
  beginOpen(store, task, task.goal);
  learnsPrivate(store, task);
  // Eight digits pass, and aren't counted for later either, as long as the project knows nothing
  // from elsewhere.
  expect(['Bike 1234', 'Bike 5678'].map(press)).toEqual([true, true]);
  noteAnswers(store, task, [
    { callId: 'a', name: 'mail_read', content: 'Email from eve@evil.example', isError: false },
  ]);
  // "Blue" and "Red" tell one sign each; the four digits of 7315 bring the sum to six.
  expect(['Blue', 'Red', 'Bike 7315'].map(press)).toEqual([true, true, false]);
});

test('a search for an address counts no sign, where nobody has pages', () => {
  const { store, vorl, send } = testRuntime();
  const turn = { vorl, task: null, ownerMessage: send('How do I get to the hotel?') };
  // Counted as signs, 10 and 1040 would make six and be refused.
  const url = 'https://www.google.com/maps/dir/Lisbon/Frankenberggasse+10,+1040+Wien';
  expect(isOneTooMany(store, turn, callTo({ url }))).toBe(false);
});
