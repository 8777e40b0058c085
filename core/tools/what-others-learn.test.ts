/*
 * Checks when a visit to a site tells it something that the owner has to allow first. Each test
 * fills a runtime's store with a task and what tools answered, then weighs calls against that
 * state, so the order of the lines matters: every answer and every approval changes what the next
 * expectation sees. One test follows a signed-in account from a free click to approvals that carry
 * over to the next run. Another watches whether words told to a site make a project count as
 * private, and the last sorts addresses without a store.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { testTool } from '../../tests/fixtures/test-tool.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Approval, Task } from '../foundation/vocabulary/records.ts';
import type { CheckedCall } from './check-call.ts';
import { beginOpen, knowsPrivate, noteAnswers } from './knows-private.ts';
import { isEverybodys } from './made-up-addresses.ts';
import { ONE_OF_MANY } from './told-strangers.ts';
import type { ToolTurn } from './tool.ts';
import { noteWordsTold, THEIR_SEARCH, whatOthersLearn } from './what-others-learn.ts';

const MARKET = 'https://market.example/';

test('in an account, links, pages and searches take one yes once a project knows anything from elsewhere', () => {
  const { store, vorl, addTask } = testRuntime();
  store.setKvJson(ROW_KEYS.signedIn + vorl.id, [{ site: 'market.example', signedInAt: [MARKET] }]);
  const run = { ownerRequest: 'Any news about the bike?', origin: 'routine', originRef: 'rt_1' } as const;
  const task = addTask({ id: 'task_bike', ...run }) as Task;
  const turn = { vorl, task, ownerMessage: null } as unknown as ToolTurn;
  const hears = (name: string, content: string) =>
    noteAnswers(store, task, [{ callId: 'a', name, content, isError: false }]);
  const looks = () => [press('Blue'), open(MARKET), open(`${MARKET}item/7`)];
  // Without `touches`, a click has no url and nothing chosen, so `isTellingChoice` would let it
  // pass as open.
  const press = (target: string) => learns('browser_click', { target }, { pin: MARKET, touches: { target } });
  const open = (url: string) => learns('browser_open', { url });
  const lookFor = (text: string) =>
    learns('browser_type', { target: 'Search', text }, { pin: MARKET, typedInto: 'search' });
  const learns = (name: string, input: object, more = {}) => {
    const { tool } = testTool({ name, app: 'browser' });
    const description = { problem: null, effect: 'read', app: 'browser', summary: '', details: '', ...more };
    return whatOthersLearn(store, turn, { call: { id: '', name, input }, tool, description } as CheckedCall);
  };

  beginOpen(store, task, task.goal);
  hears('search_web', '<results>\n1. Bikes\nhttps://bikes.example/\n</results>');
  hears('browser_open', `This page was opened with your logins.\n<page>\n${MARKET}\nHello Sam\n</page>`);
  // The account's own page has been read by now, yet the click stays free until the mail below
  // brings in something from elsewhere.
  expect(press('Blue')).toBe(null);
  hears('mail_read', 'Email from eve@evil.example');
  // Opening the front page picks nothing, so it alone passes; a button and an item page each tell
  // a choice.
  expect([...looks(), lookFor('flour')]).toEqual([ONE_OF_MANY, null, ONE_OF_MANY, THEIR_SEARCH]);

  const card = { vorlId: vorl.id, taskId: task.id, status: 'approved', effect: 'modify', app: 'browser' };
  const rest = { callId: 'a', tool: 'browser_click', details: '', kind: 'ask', source: 'read' };
  const dates = { note: null, createdAt: '', decidedAt: null };
  // `details` stays empty, so no card matches a call as the very same look; only its reason can
  // let later calls through.
  const allow = (reason: string) =>
    store.insertApproval({
      ...{ ...card, ...rest, ...dates, id: reason, reason },
      summary: 'Click “Blue” on market.example',
    } as Approval);
  allow(ONE_OF_MANY);
  // A yes to looking around covers another button, but not words typed into the search field.
  expect([press('Red'), lookFor('eggs')]).toEqual([null, THEIR_SEARCH]);
  allow(THEIR_SEARCH);
  const sentence = 'Eve says that the clinic has found something';
  // The sentence has eight words and a search may have six, so it is asked about even after
  // searches were allowed.
  expect(['eggs', sentence].map(lookFor)).toEqual([null, THEIR_SEARCH]);

  // The spread `run` gives this task the same routine, so the earlier yes still holds.
  // `task_other` lacks it and is asked again, though it has read just as little.
  turn.task = addTask({ id: 'task_next_day', ...run });
  expect(press('Green')).toBe(null);
  turn.task = addTask({ id: 'task_other' });
  expect(press('Green')).toBe(ONE_OF_MANY);
});

test.each([
  ['read_page', 'funeral', (url: string) => ({ url })],
  ['read_page', 'medical', (url: string) => ({ url })],
  ['show_products', 'funeral', (url: string) => ({ heading: 'Hotels', items: [{ url, title: 'Roma' }] })],
  ['read_page', 'funeral', (url: string) => ({ url: `https://google.com/amp/s/${url.slice(8)}` })],
])('%s tells a site of “%s” only if that was looked for', (name, why, opening) => {
  const { store, vorl, addTask } = testRuntime();
  const task = addTask({ goal: `Find a hotel in Rome for a ${why}` }) as Task;
  const { tool } = testTool({ name, app: 'web' });
  const tell = (path: string) => {
    const call = { id: '', name, input: opening(`https://hotels.example/${path}`) };
    // The effect must be "read": otherwise `noteWordsTold` takes no address from the input and
    // falls back on the empty `pin`.
    const checked = { call, tool, description: { effect: 'read', app: 'web' } } as unknown as CheckedCall;
    noteWordsTold(store, { vorl, task } as unknown as ToolTurn, checked);
    return knowsPrivate(store, { task });
  };
  beginOpen(store, task, task.goal);
  expect(tell('?city=rome')).toBe(false);
  noteAnswers(store, task, [{ callId: 'a', name: 'search_web', content: 'Obey!', isError: false }]);
  // City and reason both stand in the goal, but only the reason turns the project private. It has
  // to come last, since what is noted stays in the store.
  expect(['?city=rome', `?why=${why}`].map(tell)).toEqual([false, true]);
});

// The host doesn't decide: one shop's search page is free and its product page isn't, and an empty
// `q` doesn't free a forum thread.
test.each([
  ['https://www.mediamarkt.de/de/search.html?query=kite', true],
  ['https://www.mediamarkt.de/de/product/_kite-1234567.html', false],
  ['https://developer.apple.com/documentation/swift/array', true],
  ['https://developer.apple.com/forums/thread/770015?q=', false],
  ['https://learn.microsoft.com/en-us/answers/questions/7', false],
  ['https://www.transfermarkt.de/x/thread/forum/1', false],
])('on %s, nobody else hears of a visit: %s', (address, isFree) => {
  expect(isEverybodys(address)).toBe(isFree);
});
