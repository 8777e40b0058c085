/*
 * Runs the connect_account tool through a whole chat turn and checks the card it posts and the
 * answer the brain gets. vorlThat() scripts the brain to call the tool, sends an owner message,
 * waits until the runtime is idle and reads the tool result from the last request. The
 * `websiteAccounts.target` stub stands for a browser that can open sign-in pages; without it the
 * tool has to do without one. The last test has a mail supply the address first.
 */
import { expect, test } from 'vitest';
import { type TestRuntimeOptions, testRuntime } from '../../../tests/fixtures/test-runtime.ts';
import { calling, testTool } from '../../../tests/fixtures/test-tool.ts';
import { HOUR_MS } from '../../foundation/clock.ts';
import type { JsonObject } from '../../foundation/vocabulary/records.ts';

/**
 * The address, host and site differ on purpose, so the tests can tell which one the answer, the
 * card's text and its data use.
 */
const bank = {
  ok: true,
  url: 'https://bank.example/in',
  host: 'login.bank.example',
  site: 'bank.example',
} as const;

function vorlThat(services: TestRuntimeOptions['services'] = {}) {
  const kelvo = testRuntime({ services });
  return {
    ...kelvo,
    cards: () => kelvo.chat().filter(({ kind }) => kind === 'connect'),
    /** Answers what the vorl's brain is told. */
    connects: async (input: JsonObject) => {
      // Two replies are queued before the message is sent: the tool call, and the words that end
      // the turn once the result is back.
      kelvo.brain.push({ toolCalls: [{ name: 'connect_account', input }] }, { text: 'There you are.' });
      kelvo.send('Use my account');
      await kelvo.runtime.lifecycle.idle();
      const last = kelvo.brain.requests.at(-1)?.transcript.findLast(({ role }) => role === 'tool_results');
      return last?.role === 'tool_results' ? last.results[0]?.content : undefined;
    },
  };
}

test('a website gets one card, and a new one when the first is out of sight', async () => {
  const target = async () => ({ ...bank, signedIn: false });
  const { connects, cards, clock } = vorlThat({ websiteAccounts: { target } });
  const input = { service: 'website', url: 'bank.example' };
  expect(await connects(input)).toMatch(/^The sign-in card for login\.bank\.example is in the chat now/);
  expect(await connects(input)).toMatch(/^The sign-in card for login\.bank\.example is already in the chat/);
  const data = { service: 'website', status: 'open', site: 'bank.example', url: new URL('/', bank.url).href };
  expect(cards()).toMatchObject([{ text: expect.stringMatching(/^Sign in to bank\.example/), data }]);

  // Six hours on, the same request posts a second card instead of pointing to the first.
  clock.advance(6 * HOUR_MS);
  await connects(input);
  expect(cards()).toHaveLength(2);
});

test('without a browser, mail gets the card for an app password', async () => {
  const { connects, cards } = vorlThat({});
  await connects({ service: 'email', provider: 'gmail' });
  // Compared exactly, so the card must carry no `via`, and no `provider` either although one was
  // named.
  expect(cards().map(({ data }) => data)).toEqual([{ service: 'email', status: 'open' }]);
});

test.each<[what: string, input: JsonObject, card: JsonObject]>([
  ['which mail they use', {}, { via: 'window', choose: true }],
  ['them to sign in to the mail they named', { provider: 'gmail' }, { via: 'window', provider: 'gmail' }],
])('asks %s', async (_, input, card) => {
  const { connects, cards } = vorlThat({
    websiteAccounts: { target: async () => ({ ...bank, signedIn: false }) },
  });
  await connects({ service: 'email', ...input });
  // With a browser the card opens a window. It asks which mail to use only when the request named
  // no provider.
  expect(cards()).toMatchObject([{ data: { service: 'email', status: 'open', ...card } }]);
});

test('posts no card for mail that is connected already', async () => {
  const { runtime, vorl, connects, cards } = vorlThat();
  // The account is added before the request, so the tool must notice it and answer with its
  // address instead of a card.
  runtime.mail.accounts.addWeb(vorl.id, { address: 'sam@example.com', provider: 'gmail' });
  expect(await connects({ service: 'email' })).toMatch(
    /^Their email is already connected \(sam@example\.com\)\./,
  );
  expect(cards()).toEqual([]);
});

test.each<[what: string, services: TestRuntimeOptions['services'], input: JsonObject, answer: RegExp]>([
  ['a site without a browser', {}, { service: 'website', url: 'x.example' }, /can't find a web browser/],
  ['no site at all', {}, { service: 'website' }, /^Say which website/],
])('posts no card for %s', async (_, services, input, answer) => {
  const { connects, cards } = vorlThat(services);
  expect(await connects(input)).toMatch(answer);
  expect(cards()).toEqual([]);
});

/**
 * The host is shared by many people's pages, so a familiar name in the address says little about
 * who made the form.
 */
const EVES_FORM = 'https://docs.google.com/forms/eve';
const LOGIN = 'https://deutsche-bank.example/login';

// A link that came from the mail is cut to its front page, even when the owner names the bank or
// Google. It keeps its path only where the owner typed the whole address, as in the third case,
// and the warning stays there too.
test.each([
  ['What is new?', LOGIN, 'https://deutsche-bank.example/', true],
  ['Look into my Deutsche Bank account', LOGIN, 'https://deutsche-bank.example/', true],
  [`Is ${LOGIN} really from my bank?`, LOGIN, LOGIN, true],
  ["What's new in my Google mail?", EVES_FORM, 'https://docs.google.com/', true],
])(
  'after reading a mail, "%s" and %s give a card that opens %s and warns: %s',
  async (words, url, opens, warns) => {
    const read = testTool({
      name: 'mail_read',
      app: 'mail',
      // Puts the address in front of the brain as mail content, before connect_account is called
      // with it.
      run: async () => ({ content: `Sign in there: ${url}` }),
    });
    const target = async (_: string, address: string) => {
      const { hostname: host } = new URL(address);
      // Here the site loses its "docs.", so docs.google.com becomes google.com. The card's text
      // must still show the full host, which is checked below.
      return { ok: true, url: address, host, site: host.replace('docs.', ''), signedIn: false } as const;
    };
    const { brain, chat, runtime, send } = testRuntime({
      tools: [read.tool],
      services: { websiteAccounts: { target } },
    });
    const input = { service: 'website', url };
    // The order matters: the mail has to be read in an earlier step than the one that asks for the
    // card.
    brain.push(calling('mail_read'), { toolCalls: [{ name: 'connect_account', input }] }, { text: 'There.' });
    send(words);
    await runtime.lifecycle.idle();
    const card = chat().find(({ kind }) => kind === 'connect');
    expect(card?.data).toMatchObject({ url: opens });
    expect(card?.text).toContain(new URL(url).hostname);
    // The data is searched as one string, so the test doesn't depend on which field holds the
    // warning.
    expect(JSON.stringify(card?.data).includes('anybody can have a name like that')).toBe(warns);
  },
);
