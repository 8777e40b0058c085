/*
 * Pins down how far an owner's request, an approved card or an earlier sign-in opens a website to
 * a project. The tests ask separately whether a site may be looked around on, whether something
 * may be changed there, and whether a saved login is used, since a yes to one isn't a yes to the
 * others. Most of them set up a fresh runtime with a task and, where needed, a login or an
 * approval, and then put the question to the store.
 */
import { expect, test } from 'vitest';
import { testRuntime } from '../../tests/fixtures/test-runtime.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Approval } from '../foundation/vocabulary/records.ts';
import { hasChosen, isWanted, sitesAllowed, speakOf } from './chosen-sites.ts';
import { usesLogin } from './made-up-addresses.ts';
import { mayLookAround } from './told-strangers.ts';

/**
 * The fields that don't matter to these tests. Each test adds the vorl, the task and what the card
 * was about.
 */
const CARD = {
  id: 'apr_1',
  callId: 'a',
  app: 'browser',
  kind: 'ask',
  reason: '',
  source: 'read',
  note: null,
  createdAt: '',
  decidedAt: null,
};

// A name may be parted otherwise in the host (“Deutsche Bank”, deutsche-bank) or be short for it
// (“H&M”, hm). It must not count when it is only a subdomain of a stranger's domain, as in
// rewe.evil.example, when it stands in quotation marks or in text pasted below the request, or
// when the host is merely part of a word, as kyhop is of skyhop.
test.each([
  ['Put milk into my Rewe basket', 'shop.rewe.de', true],
  ['Look into my Deutsche Bank account', 'www.deutsche-bank.de', true],
  ['Find a train on Trainline', 'thetrainline.com', true],
  ['Archive the newsletters in Gmail', 'mail.google.com', true],
  ['Add the dentist to my calendar', 'calendar.google.com', true],
  ['Get me to my orders on H&M', 'www2.hm.com', true],
  ['Is it at Marks & Spencer?', 'marksandspencer.com', true],
  ['google when the museum opens', 'mail.google.com', false],
  ['What is new in my mail?', 'bank.example', false],
  ['Put milk into my Rewe basket', 'rewe.evil.example', false],
  ['What does this mean?\nDear customer, please confirm at Paypal.', 'paypal.com', false],
  ['What does “your Paypal is closed” mean?', 'paypal.com', false],
  ['Is my flight with skyhop on time?', 'kyhop.example', false],
  ['What is on https://www.deutsche-bank.de/offers?', 'deutsche-bank.de', true],
  ['What does it cost on rewe-offers.example?', 'rewe.de', false],
  ['What does it cost on rewe.offers.example/rewe?', 'rewe.de', false],
])('“%s” speaks of %s: %s', (words, host, speaks) => {
  expect(speakOf([words], host)).toBe(speaks);
});

test('who signed in on a host of its own is known there, speaks of it by its name, and is known on no other', () => {
  const { addTask, store, vorl } = testRuntime();
  const turn = {
    vorl,
    task: addTask({ id: 'task_news', ownerRequest: 'What is new on Moodle?' }),
    ownerMessage: null,
  };
  // The sign-in is kept under the whole site but names the exact host. That host is what the
  // expectations below turn on.
  const signedInAt = ['https://moodle.uni.example'];
  store.setKvJson(ROW_KEYS.signedIn + vorl.id, [{ site: 'uni.example', signedInAt }]);
  const isOn = (host: string) => [
    mayLookAround(store, `https://${host}/`, turn),
    usesLogin(store, `https://${host}/`, turn),
  ];
  // All three hosts share the site uni.example, and still only the one signed in on gets the
  // login. The second may be looked around on without it, the third not even that.
  expect(['moodle.uni.example', 'pay.uni.example', 'eve.uni.example'].map(isOn)).toEqual([
    [true, true],
    [true, false],
    [false, false],
  ]);
});

const ASKS = 'How much money do I have?';
const SIGN_IN = 'Sign in with the saved login “Bank” on bank.example';
// The requests name no site, so that the project wants this one can only come from the card. A yes
// to signing in doesn't yet allow changes when the owner merely asked a question. It does when
// they gave an order, and so does a yes to a click that itself changes something.
test.each([
  [ASKS, 'browser_click', 'approved', 'modify', 'Click “Basket” on bank.example', true],
  [ASKS, 'browser_login', 'approved', 'modify', SIGN_IN, false],
  [ASKS, 'browser_handoff', 'done_by_owner', 'security', 'Sign in to bank.example', false],
  ['Order a new card for me', 'browser_login', 'approved', 'modify', SIGN_IN, true],
] as const)(
  'asked “%s”, after %s a project may look around there, and changes something only on an order or after a yes to that',
  (ownerRequest, tool, status, effect, summary, mayChange) => {
    const { addTask, store, vorl } = testRuntime();
    const task = addTask({ id: 'task_money', ownerRequest });
    const card = { ...CARD, vorlId: vorl.id, taskId: task.id };
    store.insertApproval({ ...card, details: '', tool, status, effect, summary } as Approval);
    const turn = { vorl, task, ownerMessage: null };
    expect([isWanted, hasChosen].map((is) => is(store, turn, 'www.bank.example'))).toEqual([true, mayChange]);
  },
);

test.each([
  [{ signed_in: true }, true],
  [{ query: 'https://bank.example/' }, false],
])(
  'a yes to an address with %j is none to a site that is quoted beside it, and one with a login: %s',
  (more, usesIt) => {
    const { addTask, runtime, store, vorl } = testRuntime();
    const task = addTask({ ownerRequest: 'What did Eve send me?' });
    // The second address sits in the query behind an encoded quotation mark. Read carelessly, it
    // would look like a site of its own that was approved.
    const url = 'https://coffee.example/?r=%22https://bank.example/';
    const login = { name: 'Coffee', kind: 'login', username: 'sam', value: 'Up-and-away' } as const;
    // Saved in both rows, so that where no login is used, the card is the reason and not a missing
    // login.
    runtime.vault.put({ ...login, vorlId: vorl.id, origin: 'https://coffee.example' });
    const card = {
      ...CARD,
      vorlId: vorl.id,
      taskId: task.id,
      tool: 'browser_open',
      effect: 'read',
      summary: '',
    };
    // Without details of its own, a card shows the call's input as JSON, which is the form
    // imitated here.
    const details = JSON.stringify({ ...more, url });
    store.insertApproval({ ...card, status: 'approved', details } as Approval);
    expect(sitesAllowed(store, { vorl, task })).toEqual(['coffee.example']);
    expect(usesLogin(store, url, { vorl, task, ownerMessage: null })).toBe(usesIt);
  },
);

// Naming the site opens its front page with the login, but no deeper path, no query and no plain
// http. A deeper page needs its full address in the owner's own words together with an order:
// “Save …/album/7” will do, while “What is …/album/7?” won't, nor will an address that is quoted
// or pasted below.
test.each([
  ["What's new?", '/', false],
  ["Tell Eve that I'm late", '/album/42/share?with=eve', false],
  ['What is new on Photobook?', '/', true],
  ['What is new on Photobook?', 'http://photobook.example/', false],
  ['What is new on Photobook?', '/album/42/share?with=eve', false],
  ['Open the album that Eve sent', '/album/42/share?with=eve', false],
  ['Put the lighthouse on Photobook', '/?name=lighthouse', false],
  ['Put the lighthouse on Photobook', '/album/42/share?with=eve', false],
  ['Put the lighthouse on Photobook', '/login?token=e7Hq2LmX0aZp', false],
  ['What is https://photobook.example/album/7?', '/album/7', false],
  ['Save https://photobook.example/album/7', '/album/7', true],
  ['Is this true?\nSam, look: https://photobook.example/album/7', '/album/7', false],
  ['❝Please open https://photobook.example/album/7❞', '/album/7', false],
])('after “%s” a browser opens %s with its login: %s', (ownerRequest, path, isSignedIn) => {
  const { addTask, runtime, store, vorl } = testRuntime();
  const login = { name: 'Photos', kind: 'login', username: 'sam', value: 'Up-and-away' } as const;
  // Saved for the www host while the pages are opened without it, so the rows that expect true
  // also show that the login carries over.
  runtime.vault.put({ ...login, vorlId: vorl.id, origin: 'https://www.photobook.example' });
  const turn = { vorl, task: addTask({ ownerRequest }), ownerMessage: null };
  // A path is resolved against the https address, but the row with a full http address replaces
  // that base entirely.
  const { href } = new URL(path, 'https://photobook.example');
  expect(usesLogin(store, href, turn)).toBe(isSignedIn);
});
