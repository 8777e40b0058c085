/*
 * Drives the real service through a real browser against a look-alike of WhatsApp Web, and
 * compares what the service answers with what the site noted as opened or sent. One site and one
 * browser pool serve all the tests, while `whatsappOn` sets how the site looks and builds a new
 * service on an empty in-memory store. The assertions count on `site.done` holding only what the
 * current test caused.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { chromiumPath } from '../../../tests/page/chromium.ts';
import { type Chat, type Looks, whatsappLookAlike } from '../../../tests/stand-ins/whatsapp.ts';
import { ManualClock } from '../../foundation/clock.ts';
import { silentLogger } from '../../foundation/logger.ts';
import { openStore } from '../../foundation/storage/store.ts';
import { BrowserPool } from '../../web/browser/browser-pool.ts';
import { NO_PACE, type PageOptions } from './page/whatsapp-page.ts';
import { poolHost, WHATSAPP_TAB } from './tab-host.ts';
import { whatsappSource } from './whatsapp-inbox.ts';
import { WhatsAppService, type WhatsAppServiceOptions } from './whatsapp-service.ts';

const PIP = 'vorl_pip';
const PATIENT = { timeout: 30_000, interval: 10 };

// Where no Chromium is found all of this is skipped, so a passing run there tells nothing about
// the page code.
describe.skipIf(!chromiumPath)('WhatsApp Web in a real browser', { timeout: 90_000 }, () => {
  let site: Awaited<ReturnType<typeof whatsappLookAlike>>;
  let pool: BrowserPool;
  let dataDir: string;

  beforeAll(async () => {
    site = await whatsappLookAlike();
    dataDir = await mkdtemp(join(tmpdir(), 'kelvo-whatsapp-'));
    pool = new BrowserPool({
      dataDir,
      log: silentLogger,
      executablePath: chromiumPath,
      allowPrivateNetwork: true,
    });
  });
  afterAll(async () => {
    // The browser goes first: it still uses the site and writes in its data folder, which may need
    // a few tries to delete.
    await pool.stop();
    await site[Symbol.asyncDispose]();
    await rm(dataDir, { recursive: true, maxRetries: 5 });
  });

  // `more` is spread last, so it replaces whole options: `limits: { perHour: 1 }` also drops the
  // `minGapMs: 0` given below.
  function whatsappOn(looks: Looks = {}, more: Partial<WhatsAppServiceOptions & PageOptions> = {}) {
    site.looks(looks);
    // Merged one by one, unlike the other options: a test that only sets `verifySend` keeps the
    // short `poll` and `settle`.
    const timeouts = { poll: 20, settle: 300, verifySend: 3000, ...more.timeouts };

    // With a minimum gap of 0, a second send in the same test doesn't have to sleep first.
    const whatsapp = new WhatsAppService({
      store: openStore(':memory:'),
      clock: new ManualClock(),
      log: silentLogger,
      host: poolHost(pool, {
        baseUrl: more.baseUrl ?? `${site.url}/`,
        log: silentLogger,
        pace: NO_PACE,
        timeouts,
      }),
      allowed: () => true,
      signInOpen: () => false,
      onSwitchedOn: () => undefined,
      limits: { minGapMs: 0 },
      ...more,
    });
    // The last `true` accepts the risk. Without it `setEnabled` throws, and no job would be let
    // through.
    whatsapp.setEnabled(PIP, true, true);
    onTestFinished(() => whatsapp.stop());
    const send = (chat: string, message = 'Coming now') => whatsapp.send(PIP, { chat, message });
    return { whatsapp, send };
  }

  test.each(['usual', 'older', 'bare'] as const)(
    'lists, reads and sends in the %s markup',
    async (markup) => {
      const { whatsapp, send } = whatsappOn({ markup });
      expect(await whatsapp.unread(PIP)).toEqual([
        { name: 'Ana Silva', preview: 'At 8 at mine', time: '14:05', unread: 2 },
        { name: 'José 🌻', preview: 'Is Bo coming?', time: '14:05', unread: 1 },
      ]);
      expect((await whatsapp.check(PIP)).detail).toBeNull();
      // Neither the list nor the check may open a chat, as that would tell the sender. `readChat`
      // below is the first call that does.
      expect(site.done.opened).toEqual([]);

      const { messages } = await whatsapp.readChat(PIP, { chat: 'Ana Silva' });
      expect(messages.map(({ from, text }) => [from, text])).toEqual([
        [null, 'Dinner?'],
        ['Ana Silva', '[photo]'],
        ['Ana Silva', '[document: Menu.pdf]'],
        ['Ana Silva', 'At 8\nat mine'],
      ]);

      // The text is cleaned before it is typed: `\r\n` arrives as one line break and the tab as a
      // space, and both lines go as a single message.
      expect(await send('Bob', 'Yes :)\r\nSee\tyou')).toEqual({ chat: 'Bob', confirmed: true });
      expect(site.done.sent).toEqual([['Bob', 'Yes :)\nSee you']]);
    },
  );

  test('an exact name wins over a look-alike higher up, and a name without its accent finds the only one', async () => {
    const { send } = whatsappOn();
    expect(await send('Ana', 'Hello')).toEqual({ chat: 'Ana', confirmed: true });
    // With no exact match, case, accent and emoji are overlooked. The answer carries the name that
    // the page shows, not the one asked for.
    expect(await send('jose', '👍')).toEqual({ chat: 'José 🌻', confirmed: true });
    expect(site.done.opened).toEqual(['Ana', 'José 🌻']);
  });

  test('a friend who is too far down for the list shares a name, too', async () => {
    const { whatsapp } = whatsappOn({
      chats: [
        { name: 'Bob', far: true, messages: ['Hi'] },
        { name: 'Mum', messages: ['Hot offers'] },
        { name: 'Mum', far: true, messages: ['Hi'] },
      ],
    });
    // A name is shared from two matches on: the search finds one Bob and two Mums. One Mum is
    // `far`, so counting only the listed rows would miss her.
    expect([await whatsapp.isShared(PIP, 'Bob'), await whatsapp.isShared(PIP, 'Mum')]).toEqual([false, true]);
    expect(site.done.opened).toEqual([]);
  });

  // The rows fail at different stages: several chats fit the name, none fits exactly, the wrong
  // one opens, the message box can't be used, or nobody is signed in. Each has to reject instead
  // of answering `confirmed: false`, since that answer is kept for a message that may have gone
  // out.
  test.each<[string, Looks, RegExp]>([
    ['Sam', {}, /^2 chats are called “Sam”: “Sam” \(Gym\); “Sam” \(Work\)\./],
    ['ANA', {}, /^2 chats are called “ANA”/],
    // Anybody can make a group of that name, and write in it last.
    [
      'Bob',
      { chats: [false, true].map((far) => ({ name: 'Bob', far, messages: ['Hi'] })) },
      /^2 chats are called “Bob”/,
    ],
    ['Bo', {}, /^No chat is called exactly “Bo”\. Chats that matched the search: “Bob”\./],
    [
      'Ana Silva',
      { quirk: 'opens its neighbour' },
      /^That opened a chat called “Ana ❤️” instead of “Ana Silva”/,
    ],
    [
      'Ana',
      { quirk: 'opens its neighbour', chats: ['Ana ❤️', 'Ana'].map((name) => ({ name, messages: ['Hi'] })) },
      /^That opened a chat called “Ana ❤️”/,
    ],
    ['Ana Silva', { quirk: 'holds a draft' }, /already unsent text/],
    ['Ana Silva', { quirk: 'swallows letters' }, /wasn't what I typed/],
    ['Ana Silva', { quirk: 'has no message box' }, /has changed, so I couldn't find the message box/],
    ['Ana Silva', { screen: 'code' }, /isn't signed in/],
  ])('nothing goes to %s on a page like %j', async (chat, looks, sentence) => {
    await expect(whatsappOn(looks).send(chat)).rejects.toThrow(sentence);
    expect(site.done.sent).toEqual([]);
  });

  test.each([
    ['ignores Enter', true],
    ['never shows it', false],
    ['breaks after Enter', false],
  ] as const)('a page that %s gets the message once, and it counts', async (quirk, confirmed) => {
    // The same words already stand there as the owner's own (`>`), so finding them in the chat
    // can't be taken as proof that the new message arrived.
    const chats = [{ name: 'Bob', messages: ['>Coming now'] }];
    // The send is recorded just before the message is entered, so an unconfirmed one uses up the
    // limit of 1 as well, and the second try is refused.
    const { send } = whatsappOn({ quirk, chats }, { limits: { perHour: 1 } });
    expect(await send('Bob')).toEqual({ chat: 'Bob', confirmed });
    await expect(send('Bob')).rejects.toMatchObject({ problem: 'limit' });
    expect(site.done.sent).toHaveLength(1);
  });

  test('a stop after Enter is no failure that could be tried again, and one before it sends nothing', async () => {
    // Looking for the sent message could go on for ten minutes, far beyond the 90 seconds of the
    // test, so only `stop` can end it in time.
    const { whatsapp, send } = whatsappOn({ quirk: 'never shows it' }, { timeouts: { verifySend: 600_000 } });
    const entered = send('Ana Silva');
    // This one waits for its turn behind the first. The expectation is attached before `stop`
    // causes the rejection, so it is never left unhandled.
    const waiting = expect(send('Ana Silva', 'And this')).rejects.toMatchObject({ problem: 'busy' });
    // `stop` must come after the site has the message, or the first send would be free to fail
    // like the second.
    await expect.poll(() => site.done.sent, PATIENT).toHaveLength(1);
    whatsapp.stop();
    expect(await entered).toEqual({ chat: 'Ana Silva', confirmed: false });
    await waiting;
    expect(site.done.sent).toHaveLength(1);
  });

  test('what a yes in a chat would answer is known without opening it', async () => {
    const { whatsapp } = whatsappOn();
    // Nothing was read in these chats yet, so the text comes from the preview in the list, with
    // `…` for whatever stands above it.
    expect(await whatsapp.openIn(PIP, 'José 🌻')).toBe('…\nIs Bo coming?');
    expect(await whatsapp.openIn(PIP, 'Ana Silva')).toBe('…\nAt 8 at mine');
    expect(site.done.opened).toEqual([]);
  });

  // In the second row the last message, “OK?”, is the same as before and only the price above it
  // differs, so comparing just the last line would let the yes through. The third row changes the
  // chat after it was opened, which only the look right before sending can notice.
  test.each<[what: string, next: Looks, goes: boolean]>([
    ['as the card showed it', {}, true],
    [
      'with an offer that was changed since',
      { chats: [{ name: 'Leo', messages: ['Hi', 'For 40 €', 'OK?'] }] },
      false,
    ],
    ['with a new one while the answer is typed', { quirk: 'is answered while it types' }, false],
  ])('a yes is good for a chat %s: %s', async (_, next, goes) => {
    const looks = { chats: [{ name: 'Leo', messages: ['Hi', '“For 40 €” ~No,~ for 400 €', 'OK?'] }] };
    const { whatsapp } = whatsappOn(looks);
    await whatsapp.readChat(PIP, { chat: 'Leo' });
    // The quote and the struck-out word are marked as such. Run together as plain text, the line
    // would leave open whether 40 or 400 € is the offer.
    expect(await whatsapp.openIn(PIP, 'Leo')).toBe(
      'Leo: Hi\nLeo: [to “For 40 €”] [struck out: No,] for 400 €\nLeo: OK?',
    );
    // Closes the tab, so that the send starts from a newly loaded page with the looks set next.
    await whatsapp.unread(PIP, { keepOpen: false });
    site.looks({ ...looks, ...next });
    const sending = whatsapp.send(PIP, { chat: 'Leo', message: 'Yes!', asShown: true });
    await (goes ? sending : expect(sending).rejects.toMatchObject({ problem: 'failed' }));
    expect(site.done.sent).toEqual(goes ? [['Leo', 'Yes!']] : []);
  });

  // `>` marks the owner's messages and `*` the notices of the chat. “Goal!” was written before the
  // chat was named Ana, so it says nothing about knowing an Ana and is left out. “Hello” came
  // after the naming and counts, and the later notice “Today” doesn't cut it off.
  test.each<[what: string, chat: Chat, own: string[]]>([
    ['in which they wrote', { name: 'Ana', messages: ['>Hello', 'Hi'] }, ['Hello']],
    ['in which they never wrote', { name: 'Ana', messages: ['Hi'] }, []],
    ['that got its name since', { name: 'Ana', messages: ['>Goal!', 'Hi', '* Eve named it “Ana”'] }, []],
    [
      'that had it before',
      { name: 'Ana', messages: ['* Eve named it “Ana”', '>Hello', '* Today'] },
      ['Hello'],
    ],
  ])('a chat %s is the one that the owner knows: %#', async (_, chat, own) => {
    const { whatsapp } = whatsappOn({ chats: [chat] });
    const found = vi.fn();
    await whatsapp.send(PIP, { chat: 'Ana', message: 'Hi', beforeSend: found });
    // One call with one argument: `beforeSend` runs once for a message, also when the list of own
    // messages is empty.
    expect(found.mock.calls).toEqual([[own]]);
  });

  test('a muted chat is neither listed nor opened, also by another spelling', async () => {
    const { whatsapp } = whatsappOn();
    // Three entries leave one: the first is trimmed, the second has the same letters and is
    // dropped as a duplicate, and a zero-width space names no chat.
    expect(whatsapp.setMuted(PIP, [' jose ', 'JOSÉ 🌻', '\u200B']).mutedChats).toEqual(['jose']);
    expect((await whatsapp.unread(PIP)).map(({ name }) => name)).toEqual(['Ana Silva']);
    // Refused although the muted entry is spelled “jose”, and before a job is started, so the chat
    // stays unread.
    await expect(whatsapp.readChat(PIP, { chat: 'José 🌻' })).rejects.toMatchObject({ problem: 'muted' });
    expect(site.done.opened).toEqual([]);
  });

  test('a list without names is a changed page, and no empty list', async () => {
    // An empty list would pass for “no news”, so the missing names have to surface as an error.
    // The short `list` timeout only makes it come sooner.
    const { whatsapp } = whatsappOn({ quirk: 'has no names', markup: 'bare' }, { timeouts: { list: 100 } });
    await expect(whatsapp.unread(PIP)).rejects.toThrow("couldn't find a chat's name");
  });

  test('a check follows the site through its screens', async () => {
    const { whatsapp } = whatsappOn();
    const found = [];
    // The same service is used throughout, so it has to recover from the error page by itself.
    // That page is an answer and no exception, with `selfCheck` null because there was nothing to
    // look through.
    for (const screen of ['error', 'code', 'chats'] as const) {
      site.looks({ screen });
      found.push(await whatsapp.check(PIP));
    }
    expect(found).toMatchObject([
      { state: 'unavailable', detail: 'WhatsApp Web answered with an error (503).', selfCheck: null },
      { state: 'not_signed_in', selfCheck: { missing: [] } },
      { state: 'signed_in', selfCheck: { missing: [] } },
    ]);
  });

  test("the inbox gets the unread chats without opening one, and the owner's words for what went wrong", async () => {
    const poll = ({ whatsapp }: ReturnType<typeof whatsappOn>) =>
      whatsappSource(whatsapp, PIP, new ManualClock()).poll(new AbortController().signal);
    expect(await poll(whatsappOn())).toMatchObject([{ from: 'Ana Silva' }, { from: 'José 🌻' }]);
    expect(site.done.opened).toEqual([]);
    await expect(poll(whatsappOn({ screen: 'code' }))).rejects.toThrow('Sign in under Settings → WhatsApp.');
    // The address stands for a site that can't be reached. The pattern is anchored at both ends,
    // so no technical detail from the browser may be added to the sentence.
    await expect(poll(whatsappOn({}, { baseUrl: 'https://127.0.0.1:2/' }))).rejects.toThrow(
      /^I couldn't open WhatsApp Web\. Check that this computer is online\.$/,
    );
  });

  test('a browser that the site refuses is told apart', async () => {
    expect((await whatsappOn({ screen: 'unsupported' }).whatsapp.check(PIP)).state).toBe('unsupported');
  });

  test('a job that takes too long loses its tab', async () => {
    // The blank page never gets to a screen that the job knows, so the limit of one second ends
    // it.
    const { whatsapp } = whatsappOn({ screen: 'blank' }, { jobLimits: { unread: 1000 } });
    await expect(whatsapp.unread(PIP)).rejects.toMatchObject({ problem: 'timeout' });
    // The tab is gone too, so the next job can't inherit a page that hangs.
    expect(await pool.addressOf(PIP, WHATSAPP_TAB)).toBeNull();
  });
});
