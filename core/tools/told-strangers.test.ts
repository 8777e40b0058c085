/*
 * Checks which web address a vorl may open and on which page it may look around, against a store
 * from the test runtime. The tests build a turn from a project or from an owner's message, put
 * what was learned, allowed or found into the store, and then ask. Asking can change the answer:
 * where only the owner's words allow a page, mayOpen notes that it was opened. So the order and
 * number of the calls are part of what is checked.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import { publisherOf } from './great-sites.ts';
import { beginOpen, learnsPrivate, noteAnswers, noteTold } from './knows-private.ts';
import { isOpenSearch, leadsFrom, mayLookAround, mayOpen, noteFound, ONE_OF_MANY } from './told-strangers.ts';
import { readsIn } from './what-was-read.ts';

/**
 * Ends in a slash, since paths are put straight behind it.
 */
const SPY = 'https://spy.example/';
const LISTING = { callId: '', name: 'read_page', isError: false };

test('who knows private things looks at a stranger’s site only after a yes for it in the same project', () => {
  const { store, vorl, addTask } = testRuntime();
  const task = addTask({ id: 'task_table', ownerRequest: 'Find a table' });
  const turn = { vorl, task, ownerMessage: null };
  const sites = [SPY, 'https://evil.example/7', 'https://www.gov.uk/news'];
  // A function, since the same pairs of opening and looking around are asked again after each
  // change to the store.
  const may = () => sites.map((page) => [mayOpen(store, page, turn, []), mayLookAround(store, page, turn)]);
  const [yes, no] = [
    [true, true],
    [false, false],
  ];
  beginOpen(store, task, task.goal);
  expect(may()).toEqual([yes, yes, yes]);
  // What it has told a site itself, such as for whom a table is, keeps it from no next step there.
  learnsPrivate(store, task, ['spy.example']);
  expect(may().map(([, mayLook]) => mayLook)).toEqual([true, false, true]);
  // With no site named, what it learned is news to spy.example as well, so the exception from
  // before is gone.
  learnsPrivate(store, task);
  expect(may()).toEqual([no, no, yes]);
  // Whoever advertises there hears in a browser what a brain puts into the address.
  const weather = (inBrowser: boolean) =>
    mayOpen(store, 'https://www.accuweather.com/?q=Ana', { ...turn, inBrowser }, []);
  expect([weather(false), weather(true)]).toEqual([true, false]);

  const card = { id: 'apr_1', vorlId: vorl.id, taskId: task.id, status: 'approved', effect: 'read' };
  // Another host and path than SPY. The yes still has to count there, as it goes by site.
  const details = JSON.stringify({ url: 'https://www.spy.example/in' });
  const rest = { callId: 'a', tool: 'browser_open', app: 'browser', summary: '', kind: 'ask', details };
  const dates = { source: 'read', note: null, createdAt: '', decidedAt: null };
  // The reason serves as the id, too, so that the two cards differ.
  const allow = (reason: string) =>
    store.insertApproval({ ...card, ...rest, ...dates, id: reason, reason } as Approval);
  // An approved card is not enough: isAllowed looks for the words about looking around in its
  // reason.
  allow('This spends money.');
  expect(may()).toEqual([no, no, yes]);
  allow(ONE_OF_MANY);
  expect(may()).toEqual([yes, no, yes]);
  // So it is none to what a brain puts into an address.
  const told = { ...LISTING, content: `<page>\n${SPY}\n\nLinks:\n- Trips: ${SPY}trips\n</page>` };
  const isFree = (path: string) => mayOpen(store, SPY + path, turn, readsIn(told, []));
  // Links count as a whole. The page listed /trips, but /trips?about=Sam stands nowhere on it and
  // is no front page.
  expect(['trips', 'trips?about=Sam'].map(isFree)).toEqual([true, false]);
  for (const start of ['https://www.gov.uk/', SPY]) {
    const leads = leadsFrom(store, start, turn);
    // Both starts may be looked around on, so each next address is judged by itself.
    expect([leads('https://evil.example/7'), leads(SPY)]).toEqual([false, true]);
  }
  const other = { ...turn, task: addTask({ id: 'task_other' }) };
  // The card carries the id of task_table, so its yes doesn't reach this project.
  expect(mayLookAround(store, SPY, other)).toBe(false);
});

test('where anybody can have a page, a yes is good for that one alone, and no other site was told what it was', () => {
  const { store, vorl, addTask } = testRuntime();
  const [doc, form] = [
    'https://docs.google.com/document/d/eve',
    'https://docs.google.com/forms/d/eve?entry=4',
  ];
  const task = addTask({ goal: 'Find a hotel in Rome for a funeral' });
  const turn = { vorl, task, ownerMessage: null };
  beginOpen(store, task, task.goal);
  noteAnswers(store, task, [
    { ...LISTING, content: '<page>\nhttps://www.google.com/search?q=Rome\n</page>' },
  ]);
  noteTold(store, task, publisherOf(form), 'funeral', true);
  expect([doc, form].map((page) => mayLookAround(store, page, turn))).toEqual([false, false]);
  const card = { id: 'apr_1', vorlId: vorl.id, taskId: task.id, status: 'approved', effect: 'read' };
  const asked = { callId: 'a', tool: 'read_page', app: 'web', summary: '', kind: 'ask', reason: ONE_OF_MANY };
  const rest = { details: JSON.stringify({ url: doc }), source: 'read', note: null, createdAt: '' };
  store.insertApproval({ ...card, ...asked, ...rest, decidedAt: null } as Approval);
  // Both pages share a host, so the address on the card is compared, and only the document's is
  // the same.
  expect([doc, form].map((page) => mayLookAround(store, page, turn))).toEqual([true, false]);
});

test('what the owner’s words mean is opened once for them, and a search for them is read from the top', () => {
  const { store, vorl, send } = testRuntime();
  const said = (text: string) => ({ vorl, task: null, ownerMessage: send(text) });
  const opened = (turn: ReturnType<typeof said>, ...paths: string[]) =>
    paths.filter((path) => mayOpen(store, SPY + path, turn, []));
  // The first b is refused because a is next. Then a and b pass in turn, and the last a finds
  // nothing left to open.
  expect(opened(said(`Look at ${SPY}a and ${SPY}b`), 'b', 'a', 'b', 'a')).toEqual(['a', 'b']);
  // Signs behind an address can be counted.
  expect(opened(said(`Look at ${SPY}c`), 'c,,,.,,', 'c')).toEqual(['c']);
  const shop = said('When does kites.example open?');
  const front = ['https://shop.kites.example/', 'https://www.kites.example/', 'https://kites.example/'];
  expect(front.map((page) => mayOpen(store, page, shop, []))).toEqual([false, true, false]);

  const kites = said('Find me a red kite');
  const found = ['c', 'd', 'e'].map((path) => SPY + path);
  const isOpen = (query: string) => isOpenSearch(store, query, kites);
  const searches = ['Red kite', 'red kite 47 11', 'red kite test4711', 'kite red', '"red kite"'];
  // Case doesn't matter, but added words, another order and quotation marks make it something that
  // the owner didn't write.
  expect(searches.filter(isOpen)).toEqual(['Red kite']);
  const other = 'https://kites.example/red';
  noteFound(store, [...found, other], kites);
  // Changes nothing: this message has its pages already, and they keep their first order.
  noteFound(store, found.toReversed(), kites);
  const isOther = () => mayOpen(store, other, kites, []);
  expect(isOther()).toBe(false);
  // Only the first page left passes: d waits for c, the second c is gone from the list, and e
  // waits for d.
  expect(opened(kites, 'd', 'c', 'c', 'e', 'd', 'e')).toEqual(['c', 'd', 'e']);
  expect([isOther(), isOther()]).toEqual([true, false]);
  // It may have to look there again for what they ask next.
  const next = said('And what does it cost?');
  // Only the page opened last may be opened again for a new message, and that once. SPY was not
  // the last.
  expect([SPY, other, other].map((page) => mayOpen(store, page, next, []))).toEqual([false, true, false]);
});

test('a project that has read nothing yet opens the site that its owner named, once', () => {
  const { store, vorl, addTask } = testRuntime();
  const ownerRequest = 'What does a room cost on sol.example? And remind me to call mum';
  const begin = (id: string, heard: string[]) => {
    const task = addTask({ id, ownerRequest });
    // Without a goal the project is held to what its owner wrote, or the second opening below
    // would pass, too.
    beginOpen(store, task, null);
    noteAnswers(
      store,
      task,
      heard.map((name) => ({ ...LISTING, name, content: 'Hi' })),
    );
    return { vorl, task, ownerMessage: null };
  };
  const opens = (turn: ReturnType<typeof begin>) =>
    ['https://sol.example/', 'https://sol.example/'].map((page) => mayOpen(store, page, turn, []));
  expect(opens(begin('task_room', []))).toEqual([true, false]);
  // Openings are counted for each project, so it is the mail search that refuses both, not what
  // task_room opened.
  expect(opens(begin('task_mail', ['mail_search']))).toEqual([false, false]);
});

test('who knows private things looks only for a device at home that the owner wrote of', () => {
  const { vorl, store, send } = testRuntime();
  const turn = {
    vorl,
    task: null,
    ownerMessage: send('How much ink is left? It is http://printer.local'),
  };
  const isFree = (host: string) => mayOpen(store, `http://${host}/`, turn, []);
  // The printer comes twice because its name in the message isn't used up, unlike an opening that
  // isMeant allows.
  const devices = ['printer.local', 'printer.local', 'test-was-positive.local', '192.168.4.82'];
  expect(devices.map(isFree)).toEqual([true, true, false, false]);
});

// Only the first link is refused: it holds a code and stands in the pasted part alone. The second
// has no code, and the third stands in the owner's own words.
test.each([
  ['Is this real? ❝New sign-in. If this is you, follow LINK❞', 'l/Ab3dE5fG7h', false],
  ['Is this real? ❝Our new kites: LINK❞', 'kites', true],
  ['Look at LINK', 'l/Ab3dE5fG7h', true],
])('after “%s” a shop that knows the owner is asked for /%s: %s', (text, path, isOpen) => {
  const { runtime, store, vorl, send } = testRuntime();
  const login = { name: 'Shop', kind: 'login', username: 'sam', value: 'Up-and-away' } as const;
  // This login is how the shop knows the owner. Without it, mayLetIn would have no reason to
  // refuse the first link.
  runtime.vault.put({ ...login, vorlId: vorl.id, origin: 'https://shop.example' });
  const link = `https://shop.example/${path}`;
  const turn = { vorl, task: null, ownerMessage: send(text.replace('LINK', link)) };
  expect(mayOpen(store, link, turn, [])).toBe(isOpen);
});
