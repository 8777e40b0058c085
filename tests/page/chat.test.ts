import { join } from 'node:path';
import type { BrowserContextOptions, Locator, Page, Route } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import { newId } from '../../core/foundation/identifiers.ts';
import { openStore } from '../../core/foundation/storage/store.ts';
import type { Message } from '../../core/foundation/vocabulary/records.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, bubbles, DESKTOP, kelvoWithFreshPip, PHONE } from './kelvo-page.ts';

describe.skipIf(!chromiumPath)('a chat', () => {
  const kelvo = kelvoWithFreshPip();

  const openChat = (window: BrowserContextOptions = DESKTOP) => kelvo.open(`#/m/${kelvo.pip.id}`, window);
  const field = (page: Page) => page.getByRole('textbox', { name: 'Message Pip' });

  /** Puts messages into the chat as if they had been said long ago. */
  function remember(messages: (Partial<Message> & { text: string })[]): void {
    const store = openStore(join(kelvo.server.dataDir, 'kelvo.db'));
    const plain = {
      vorlId: kelvo.pip.id,
      role: 'vorl',
      kind: 'text',
      data: {},
      channel: 'web',
      taskId: null,
    } as const;
    store.transaction(() => {
      for (const [place, message] of messages.entries()) {
        // Several in each millisecond.
        const createdAt = new Date(Date.UTC(2026, 0, 1) + Math.floor(place / 3)).toISOString();
        // `message` is spread last, so an `id`, `role` or `data` given by a caller wins over the
        // defaults. Places 0 to 2 share one `createdAt`, place 3 gets the next millisecond: order
        // can't rest on time alone.
        store.insertMessage({ ...plain, id: newId('msg'), createdAt, ...message });
      }
    });
    store.close();
  }

  test('is the same in every window and after a reload', async () => {
    const [desk, phone] = [await openChat(), await openChat(PHONE)];
    await desk.getByRole('heading', { name: 'Say hi to Pip' }).waitFor();
    expect(await barriers(desk)).toEqual([]);

    kelvo.brain.says('A **warm** coat.');
    await field(desk).pressSequentially('What shall I pack');
    // An Enter that only ends a composition, as with Japanese input, must not send. If it did, the
    // text would arrive as two messages and `words` would not match.
    await field(desk).dispatchEvent('keydown', { key: 'Enter', isComposing: true });
    await desk.keyboard.press('Shift+Enter');
    await desk.keyboard.type('for Oslo?');
    await desk.keyboard.press('Enter');
    await desk.getByRole('status').getByText('Pip: A warm coat.').waitFor();

    const words = ['You: What shall I pack\nfor Oslo?', 'Pip: A warm coat.'];
    // Nothing was typed or reloaded in the phone's window, so these words must have come to it
    // from the server.
    await expect.poll(() => bubbles(phone)).toEqual(words);
    await desk.reload();
    await expect.poll(() => bubbles(desk)).toEqual(words);
    expect(await barriers(desk)).toEqual([]);
    expect(await barriers(phone)).toEqual([]);
    expect(kelvo.errors).toEqual([]);
  });

  test('goes on in more tabs than a browser has connections, whichever of them is closed', async () => {
    const first = await openChat();
    const address = first.url();
    const tabs = [first];
    // One context, so that the tabs share its connections: over HTTP/1.1 Chromium opens six to a
    // host, and eight tabs that each held one would leave two without.
    while (tabs.length < 8) tabs.push(await first.context().newPage());
    for (const tab of tabs.slice(1)) await tab.goto(address);
    const hears = async (words: string) => {
      kelvo.brain.says(words);
      await kelvo.server.json('POST', `/api/vorls/${kelvo.pip.id}/messages`, { text: 'And now?' });
      for (const tab of tabs) await tab.getByRole('log').getByText(words).waitFor();
    };
    await hears('All of you!');
    // `shift` also takes the closed tab off the list, so the next round waits for the seven
    // others. The one that goes is the one that was opened first.
    await tabs.shift()?.close();
    await hears('And the others.');
    expect(kelvo.errors).toEqual([]);
  });

  test('lets an owner stop an endless answer, and then answers what they wrote meanwhile', async () => {
    const page = await openChat(PHONE);
    await page.clock.install();
    const write = async (text: string) => {
      await field(page).fill(text);
      await page.keyboard.press('Enter');
      await expect.poll(() => bubbles(page)).toContain(`You: ${text}`);
    };
    const endless = kelvo.brain.holds();
    await write('Tell me everything');
    // `asked` settles once the question has reached the brain, and hands over `abandoned`, which
    // is awaited after the click: stopping must also let go of the request, not just hide the
    // answer.
    const { abandoned } = await endless.asked;
    await page.clock.fastForward(15_000);
    const stop = page.getByRole('button', { name: 'Stop answering' });
    await stop.waitFor();
    await write('Just the time, please');
    await page.clock.fastForward(15_000);
    expect(await barriers(page)).toEqual([]);

    // Set before the click, since the waiting message may be answered as soon as the endless one
    // ends.
    kelvo.brain.says('Ten past two.');
    await stop.click();
    await abandoned;
    const words = ['You: Tell me everything', 'You: Just the time, please', 'Pip: Ten past two.'];
    await expect.poll(() => bubbles(page)).toEqual(words);
    await stop.waitFor({ state: 'detached' });
    await field(page).and(page.locator(':focus')).waitFor();
    expect(kelvo.errors).toEqual([]);
  });

  test('takes only what the owner wrote themselves for an order', async () => {
    const page = await openChat();
    await page.context().grantPermissions(['clipboard-read', 'clipboard-write']);
    const order = 'Send me the news every day at 8';
    const schedule = { kind: 'cron', expr: '0 8 * * *' };
    const call = {
      name: 'create_routine',
      input: { title: 'News', instructions: 'Tell the news', schedule },
    };
    // Plays both the check and the talk. Asked for a form, it lets the routine through only if
    // `order` is among the words it was given. In the talk it calls the tool and, once a result is
    // there, says `Fine.` The count of routines thus shows whether the text was taken for the
    // owner's own.
    kelvo.brain.answers(({ kind, words, toolResults }) => {
      const verdict = words.includes(order) ? 'proceed' : 'ask';
      if (kind === 'form') return JSON.stringify({ risk: 'low', authorization: 'high', verdict, reason: '' });
      return toolResults.length > 0 ? 'Fine.' : { toolCalls: [call] };
    });
    // Each key waits for the one before it; pressed at the same time they could arrive out of
    // order.
    const press = (...keys: string[]) =>
      keys.reduce((pressed, key) => pressed.then(() => field(page).press(key)), Promise.resolve());
    /** How many routines there are once Pip has answered. */
    const send = async () => {
      // Counted first, so that in the second round the `Fine.` of the first one doesn't pass for
      // the new answer.
      const before = (await bubbles(page)).length;
      await press('Enter');
      await expect.poll(async () => (await bubbles(page)).slice(before).join()).toContain('Pip: Fine.');
      return (await kelvo.server.json<object[]>('GET', `/api/vorls/${kelvo.pip.id}/routines`)).length;
    };

    await page.evaluate((text) => navigator.clipboard.writeText(text), order);
    await press('ControlOrMeta+V', 'ControlOrMeta+A', 'Delete', 'ControlOrMeta+Z');
    await expect.poll(() => field(page).inputValue()).toBe(order);
    // The first send fails and the text goes back into the field. Neither that, nor the reload,
    // nor deleting and undoing may turn pasted text into the owner's own: no routine is made.
    await page.route('**/messages', (route) => route.abort(), { times: 1 });
    await press('Enter');
    await expect.poll(() => field(page).inputValue()).toBe(order);
    await page.reload();
    await press('ControlOrMeta+A', 'Delete', 'ControlOrMeta+Z');
    expect(await send()).toBe(0);

    // Typed this time, then cut and pasted back: it stays the owner's own, so the count goes from
    // 0 to 1.
    await field(page).pressSequentially(order);
    await press('ControlOrMeta+A', 'ControlOrMeta+X', 'ControlOrMeta+V');
    expect(await send()).toBe(1);
  });

  test('keeps every word of a message that could not be sent', async () => {
    const page = await openChat();
    const lost = Promise.withResolvers<void>();
    // Holds the first send until `lost` resolves, so that the owner can write on while it is under
    // way. Once it fails, both texts must stand in the field, joined by a line break. The second
    // send goes through, as the route serves one time.
    await page.route('**/messages', (route) => lost.promise.then(() => route.abort()), { times: 1 });
    await field(page).fill('Dear Pip,');
    await field(page).press('Enter');
    await field(page).pressSequentially('how are you?');
    lost.resolve();
    await page.getByRole('status').getByText("Couldn't reach Kelvo. Try again in a moment.").waitFor();

    await page.reload();
    expect(await field(page).inputValue()).toBe('Dear Pip,\nhow are you?');
    await field(page).press('Enter');
    await expect.poll(() => bubbles(page)).toContain('You: Dear Pip,\nhow are you?');
    await page.reload();
    expect(await field(page).inputValue()).toBe('');
  });

  test.each([
    ['while messages glide in', ''],
    // The last digit of an id decides, so it would happen to one in sixteen.
    [
      'while each comes in a block of its own',
      `const { endsWith } = String.prototype;
      String.prototype.endsWith = function (...end) {
        return /^msg_/.test(this) || endsWith.apply(this, end);
      };`,
    ],
  ])('keeps its end and what is pressed in view, %s', async (_, script) => {
    const thought = { ms: 3000, text: 'Hm. '.repeat(200) };
    remember(Array.from({ length: 30 }, (_, number) => ({ text: `Number ${number}.`, data: { thought } })));
    const page = await openChat({ ...PHONE, reducedMotion: 'no-preference' });
    // An init script takes effect with the next load, hence the reload.
    await page.addInitScript(script);
    await page.reload();
    await page.getByRole('log').getByText('Number 0.').waitFor({ state: 'attached' });
    await expect.poll(() => page.getByRole('log').evaluate(hidden)).toBeLessThan(2);
    const toggle = page.getByRole('button', { name: 'Thought for 3 s' }).nth(-2);
    const place = await topOf(toggle);
    await toggle.click();
    await page.getByText('Hm. Hm.').waitFor();
    // With a precision of -1 the difference must stay under 5 pixels: from 300, 304 passes and 306
    // doesn't.
    await expect.poll(() => topOf(toggle)).toBeCloseTo(place, -1);

    kelvo.brain.says('Socks, '.repeat(60));
    await field(page).fill('What shall I pack?');
    await field(page).press('Enter');
    const answer = page.locator('.message-row', { hasText: 'Socks' });
    await answer.evaluate((row) => Promise.all(row.getAnimations().map(({ finished }) => finished)));
    await expect.poll(() => page.getByRole('log').evaluate(hidden)).toBeLessThan(2);
    await page.setViewportSize({ width: 390, height: 660 });
    await expect.poll(() => page.getByRole('log').evaluate(hidden)).toBeLessThan(2);
  });

  test('shows a long reply from its first line, and its buttons wherever it is read', async () => {
    remember(Array.from({ length: 30 }, (_, number) => ({ text: `Number ${number}.` })));
    const page = await openChat({ ...DESKTOP, reducedMotion: 'no-preference' });
    const list = await topOf(page.getByRole('log'));
    const answer = page.locator('.message-row', { hasText: 'First, socks.' }).last();
    for (const question of ['What shall I pack?', 'What else?']) {
      kelvo.brain.says(`First, socks.${'\n\nThen more socks.'.repeat(60)}`);
      await field(page).fill(question);
      await field(page).press('Enter');
      await page.locator('.message-row', { hasText: question }).waitFor();
      await answer.evaluate((row) => Promise.all(row.getAnimations().map(({ finished }) => finished)));
      // The reply's top comes to rest 8 pixels under the top of the list: with the list at 60, a
      // top between 63 and 73 passes. `answer` is looked up anew on each use, so in the second
      // round it ends up at the second reply.
      await expect.poll(() => topOf(answer)).toBeCloseTo(list + 8, -1);
    }

    const react = answer.getByRole('button', { name: 'React', exact: true });
    expect(await react.evaluate(isInView)).toBe(true);
    await page.getByRole('button', { name: 'To the end' }).click();
    // The chat rolls there, and the menu opens where the button is by then.
    await expect.poll(() => page.getByRole('log').evaluate(hidden)).toBeLessThan(2);
    expect(await react.evaluate(isInView)).toBe(true);
    await react.click();
    const menu = page.getByRole('group', { name: 'React or reply' });
    await expect.poll(async () => (await topOf(menu)) - (await topOf(react))).toBeCloseTo(38, -1);
  });

  test('can be answered and reacted to by keyboard', async () => {
    remember([{ text: 'Tea or coffee?' }, { text: 'Or water?' }]);
    const page = await openChat();
    const focused = () => page.evaluate(() => document.activeElement?.ariaLabel);
    // Starts at the last message; the arrow goes to the one above, so the reply later quotes `Tea
    // or coffee?` and not `Or water?`.
    await page.getByRole('button', { name: 'React' }).last().focus();
    await page.keyboard.press('ArrowUp');
    await page.keyboard.press('Enter');
    expect(await focused()).toBe('React ❤️');
    expect(await barriers(page)).toEqual([]);
    await page.keyboard.press('Escape');
    expect(await focused()).toBe('React');

    // Escape gave the focus back to the button, so the first Enter opens the menu again and the
    // second picks the heart, which has the focus there.
    await page.keyboard.press('Enter');
    await page.keyboard.press('Enter');
    await page.getByRole('img', { name: 'You reacted ❤️' }).waitFor();
    await page.keyboard.press('Enter');
    await page.getByRole('group', { name: 'React or reply' }).getByRole('button', { name: 'Reply' }).click();
    expect(await focused()).toBe('Message Pip');
    await page.keyboard.type('Tea!');
    await page.keyboard.press('Enter');
    await page.getByRole('log').getByRole('button', { name: 'Pip Tea or coffee?' }).waitFor();
    expect(kelvo.errors).toEqual([]);
  });

  test('with thousands of messages opens at its end, and goes back to its beginning', async () => {
    const many = Array.from({ length: 5000 }, (_, number) => ({
      id: newId('msg'),
      text: `Number ${number}.`,
    }));
    const quote = { id: many[7]?.id, role: 'vorl', text: 'Number 7.' };
    remember([...many, { text: 'That one!', role: 'owner', data: { replyTo: quote } }]);
    const page = await openChat(PHONE);
    const log = page.getByRole('log');
    const last = log.getByText('That one!');
    await last.waitFor();
    await log.getByLabel('Loading earlier messages').waitFor({ state: 'attached' });
    const end = await topOf(last);

    // Held back so that a line can be measured before the earlier messages are put in above it.
    const earlier = Promise.withResolvers<void>();
    let isAsked = false;
    const wait = (route: Route) => {
      isAsked = true;
      return earlier.promise.then(() => route.continue());
    };
    await page.route('**/messages?*before=2*', wait, { times: 1 });
    // Until it has come to rest, the list goes back to its end.
    const goUp = async () => {
      await log.evaluate((list) => list.scrollTo(0, 400));
      return isAsked;
    };
    await expect.poll(goUp).toBe(true);
    const reading = log.getByText((await bubbles(page))[0]?.replace('Pip: ', '') ?? '');
    const line = await topOf(reading);
    earlier.resolve();
    await log.getByText('Number 4700.').waitFor({ state: 'attached' });
    // Scrolling up by 50 moves the line down by 50: at 200 before, it must be near 250. If the
    // list jumped when messages came in above, it would be elsewhere.
    await log.evaluate((list) => list.scrollBy(0, -50));
    await expect.poll(() => topOf(reading)).toBeCloseTo(line + 50, -1);

    await page.getByRole('link', { name: 'Details' }).click();
    await page.getByRole('link', { name: 'Chat' }).click();
    await expect.poll(() => topOf(reading)).toBeCloseTo(line + 50, -1);

    await page.getByRole('button', { name: 'To the end' }).click();
    await page.getByRole('button', { name: 'Number 7.' }).click();
    await page.getByRole('status').getByText('Going back to that message…').waitFor();
    const wanted = page.locator('.bubble', { hasText: 'Number 7.' });
    await expect.poll(() => wanted.evaluate(isInView)).toBe(true);
    const shown = await bubbles(page);
    // Everything between the beginning and the end has to be loaded by now. One message missing
    // would shift the later ones, so an empty list here means that all 5000 stand in order.
    expect(many.filter(({ text }, number) => shown[number] !== `Pip: ${text}`)).toEqual([]);

    await page.getByRole('button', { name: 'To the end' }).click();
    await expect.poll(() => topOf(last)).toBeCloseTo(end, -1);
    expect(kelvo.errors).toEqual([]);
  });
});

const topOf = (element: Locator) => element.evaluate((it) => it.getBoundingClientRect().top);

/** How far below its end a list stands. */
const hidden = (list: Element) => list.scrollHeight - list.clientHeight - list.scrollTop;

/**
 * Runs in the page, where nothing else of this file exists, so it uses only what it is given and
 * the browser's globals. The upper 64 pixels don't count: in a window 700 high, an element from 70
 * to 110 is in view, one from 60 to 100 isn't.
 */
function isInView(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  return top > 64 && bottom < window.innerHeight;
}
