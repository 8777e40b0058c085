/*
 * Drives the chat page in a real Chromium against a running server and checks how questions,
 * approvals, results and documents show up and react. A test scripts the model with `project` or
 * writes messages straight into the database with `remember`, then works the page as its owner
 * would. The small bike site notes the paths it is asked for in `site.asked`, which is emptied
 * before each test, so that list proves whether and how often an approved command ran. `project`
 * has to come before the wish, because it prepares the answers that the wish will meet.
 */
import { join } from 'node:path';
import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import { DAY_MS } from '../../core/foundation/clock.ts';
import { openStore } from '../../core/foundation/storage/store.ts';
import type { JsonObject, Message, Task } from '../../core/foundation/vocabulary/records.ts';
import { installed } from '../fixtures/installed.ts';
import { localServer } from '../fixtures/local-server.ts';
import { aMessage } from '../fixtures/records.ts';
import { html, type WebSite, webSite } from '../stand-ins/web-site.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, DESKTOP, kelvoWithFreshPip, PHONE } from './kelvo-page.ts';

/**
 * The approved command really runs, so the suite is skipped where curl is missing, just as it is
 * without a Chromium.
 */
const curl = installed(['curl'], 'projects');

describe.skipIf(!chromiumPath || !curl)('projects', () => {
  let site: WebSite;
  beforeAll(async () => {
    site = await webSite({ '/bikes': html('The red one costs €200, the blue one €180.') });
    // Vitest takes a function returned from `beforeAll` as the teardown, so the site closes after
    // the last test.
    return () => site[Symbol.asyncDispose]();
  });
  const kelvo = kelvoWithFreshPip(() => ({ KELVO_ALLOW_PRIVATE_NETWORK: '1' }));
  // `splice(0)` empties the array in place, so the site and the tests go on sharing the same one.
  beforeEach(() => void site.asked.splice(0));

  /** Has the next wish taken on as a project that makes these calls, one after the other. */
  function project(title: string, ...calls: [tool: string, input: JsonObject][]): void {
    // The turn in the chat starts the project. The function below then speaks for the project's
    // own turns, which it knows by their having `ask_owner` among the tools.
    kelvo.brain.calls('start_task', { title, goal: title });
    kelvo.brain.answers(({ tools }) => {
      if (!tools.includes('ask_owner')) return undefined;
      // Each turn takes one call off the list, so none is made twice. With two calls given, the
      // third turn finds the list empty and ends with the sentence that other tests wait for.
      const [name, input = {}] = calls.shift() ?? [];
      return name ? { toolCalls: [{ name, input }] } : 'Take the blue one.';
    });
  }

  const ask: [string, JsonObject] = [
    'ask_owner',
    { question: 'What matters more?', options: ['The price', 'The colour'] },
  ];
  // A function, because `site` gets its value only in `beforeAll`, after this line has run.
  const fetchBikes = (): [string, JsonObject] => ['run_command', { command: `curl -s ${site.url}/bikes` }];
  // Each of the four sections holds 400 words, about 5,200 characters, so "Verdict" starts far
  // below the first screen and jumping to it really has to scroll. The fenced line is 400
  // characters long without a break, which tests the layout on a phone.
  const handIn: [string, JsonObject] = [
    'hand_in',
    {
      title: 'Bikes compared',
      summary: 'The blue one is cheaper.',
      body: ['Price', 'Colour', 'Weight', 'Verdict']
        .map((word) => `## ${word}\n\n${'Ultramarine. '.repeat(400)}\n\n~~~\n${'wide '.repeat(80)}\n~~~`)
        .join('\n\n'),
    },
  ];

  const wish = (text: string) => kelvo.server.json('POST', `/api/vorls/${kelvo.pip.id}/messages`, { text });

  test('a wish becomes a project that asks first, and a document to read and to find again', async () => {
    project('Find a bike', ask, fetchBikes(), handIn);
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, PHONE);
    await page.getByRole('textbox', { name: 'Message Pip' }).fill('Find out which bike I should buy');
    await page.keyboard.press('Enter');

    const chat = page.getByRole('log');
    await chat.getByRole('link', { name: 'Find a bike' }).getByText('Waiting for you').waitFor();
    await chat.getByText('What matters more?').waitFor();
    expect(await barriers(page)).toEqual([]);
    // A locator is looked up anew at each use, so this finds whichever card has the focus at that
    // moment. The waits on it below prove that the focus stays on the card although the pressed
    // button is gone.
    const focused = page.locator('.card:focus');
    await page.getByRole('button', { name: 'The price' }).press('Enter');
    await focused.getByText('You: The price').waitFor();

    await page.getByText('Run a command that reaches out over the network').waitFor();
    // The owner must see the very command that will run, not a shortened or reworded one.
    expect(await page.locator('.asked-command').textContent()).toBe(fetchBikes()[1].command);
    // Checked before the restart, since losing the server makes the page log errors of its own.
    // Those are thrown away further down, and the check at the end covers the rest.
    expect(kelvo.errors).toEqual([]);
    // The approval is still open when the server dies, so it has to come back from what was
    // stored. The site must not have been asked by then, as nobody has allowed anything.
    await kelvo.server.kill();
    await kelvo.server.start();
    expect(site.asked).toEqual([]);
    // Without `exact`, Playwright would also accept a longer button name that contains "Allow".
    await page.getByRole('button', { name: 'Allow', exact: true }).press('Enter');
    await focused.getByText('Approved').waitFor();
    // Once answered, the card folds the command away, and pressing "Approved" brings it back.
    expect(await page.locator('.asked-command').count()).toBe(0);
    await page.getByRole('button', { name: 'Approved' }).click();
    await page.locator('.asked-command').waitFor();
    kelvo.errors.length = 0;

    const finished = page.getByRole('link', { name: 'Open document: Bikes compared' });
    // The reading time on the card must turn up again in the document and in the list. If the card
    // shows none, the text "none" is looked for instead and the wait below fails.
    const readTime = /\d+ min read/.exec(await finished.innerText())?.[0] ?? 'none';
    await finished.press('Enter');
    const reader = page.getByRole('dialog', { name: 'Bikes compared' });
    const paper = reader.getByRole('article');
    await paper.getByText(readTime).waitFor();
    await paper.getByText('On this page').click();
    await paper.getByRole('button', { name: 'Verdict' }).click();
    // Polled, because scrolling may take a moment.
    await expect.poll(() => reader.getByRole('heading', { name: 'Verdict' }).evaluate(isInView)).toBe(true);
    expect(await barriers(page)).toEqual([]);
    await page.keyboard.press('Escape');
    await reader.waitFor({ state: 'detached' });
    // Closing the document has to give the focus back to the link that opened it, or whoever uses
    // the keyboard would lose their place.
    expect(await finished.evaluate((link) => link === document.activeElement)).toBe(true);

    // Only the page's clock moves on by a day. The server's stays, so a document handed in just
    // now counts as yesterday's.
    await page.clock.setFixedTime(Date.now() + DAY_MS);
    // A change behind the # alone doesn't load the page again, so the reload is what makes it
    // start afresh with the new time.
    await page.goto(`${kelvo.server.url}/#/chats`);
    await page.reload();
    await page.getByRole('link', { name: 'Pip' }).last().click();
    await page.waitForURL('**/#/m/*');
    await page.goto(`${page.url()}/documents`);
    await page
      .getByRole('link', { name: 'Open document: Bikes compared' })
      .filter({ hasText: readTime })
      .getByText('Yesterday')
      .click();
    await reader.getByRole('heading', { level: 1, name: 'Bikes compared' }).waitFor();
    // The document was opened from the list, so going back must lead to the list.
    await page.goBack();
    await page.getByRole('heading', { name: 'Documents' }).waitFor();
    // One request in all: neither the restart nor the approval made the command run a second time.
    expect(site.asked).toEqual(['/bikes']);
    expect(kelvo.errors).toEqual([]);
  });

  test('what is pressed twice, or in two windows, happens once', async () => {
    project('Find a bike', ask, fetchBikes());
    // Two pages of different size show the same chat, so they stand for two devices of one owner.
    const windows = [
      await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP),
      await kelvo.open(`#/m/${kelvo.pip.id}`, PHONE),
    ];
    const inBoth = (act: (page: (typeof windows)[number]) => Promise<unknown>) =>
      Promise.all(windows.map(act));
    // The one that comes late may find the button gone.
    const press = (name: string) =>
      inBoth((page) =>
        page
          .getByRole('button', { name, exact: true })
          .dblclick({ timeout: 5000 })
          .catch(() => {}),
      );
    await wish('Find me a bike');

    await inBoth((page) => page.getByRole('button', { name: 'The price' }).waitFor());
    // That makes up to four clicks, a double click in each window at the same time. Failed clicks
    // are swallowed by `press`, so only the checks that follow tell whether the answer counted,
    // and counted once.
    await press('The price');
    await inBoth((page) => page.getByText('You: The price').waitFor());
    await inBoth((page) => page.getByRole('button', { name: 'Allow', exact: true }).waitFor());
    await press('Allow');
    await inBoth((page) => page.getByText('Take the blue one.').first().waitFor());
    expect(site.asked).toEqual(['/bikes']);

    // This goes into the database behind the server's back, so both pages are reloaded to show it.
    remember({ kind: 'suggestion', text: 'It rains.', data: { title: 'Buy a raincoat', status: 'open' } });
    await inBoth((page) => page.reload());
    await inBoth((page) => page.getByRole('button', { name: 'Do it' }).waitFor());
    await press('Do it');
    await inBoth((page) => page.getByText('Started ✓').waitFor());
    const tasks = await kelvo.server.json<Task[]>('GET', `/api/vorls/${kelvo.pip.id}/tasks`);
    // A second start would add another "Buy a raincoat" here. The titles are sorted because the
    // order of the tasks doesn't matter.
    expect(tasks.map(({ title }) => title).sort()).toEqual(['Buy a raincoat', 'Find a bike']);
  });

  test('a press that was meant for what stood there before answers nothing', async () => {
    project('Find a bike', ask);
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP);
    // Not awaited yet: the observer must be watching before the wish brings the question in. The
    // result is collected at the end of the test.
    const canBePressed = page.evaluate(async () => {
      const find = () =>
        [...document.querySelectorAll('button')].find((each) => each.textContent === 'The price');
      // Asks what a click just inside the button's corner would really hit. Without a button the
      // point falls back to 9, 9, and whatever lies there isn't the missing button, so the answer
      // is false.
      const isUnderPointer = () => {
        const { x = 0, y = 0 } = find()?.getBoundingClientRect() ?? {};
        return document.elementFromPoint(x + 9, y + 9) === find();
      };
      const { promise, resolve } = Promise.withResolvers<boolean>();
      // The observer reports right after the change to the document, so this catches the button at
      // its first appearance. Only the first `resolve` counts, and later changes don't alter
      // `atOnce`.
      const changes = new MutationObserver(() => find() && resolve(isUnderPointer()));
      changes.observe(document.body, { childList: true, subtree: true });
      const atOnce = await promise;
      // A second later the same spot must take a press, otherwise a button that never works would
      // pass too.
      await new Promise((done) => setTimeout(done, 1000));
      return { atOnce, soon: isUnderPointer() };
    });
    await wish('Find me a bike');
    expect(await canBePressed).toEqual({ atOnce: false, soon: true });
  });

  test('who answers by keyboard keeps their place when a project above is done', async () => {
    // The three messages share one `createdAt`, and compared as text their ids sort as msg_1,
    // msg_20, msg_3. The running project thus stands above the suggestion whose button gets the
    // focus.
    remember(
      { id: 'msg_1', text: 'On it!' },
      { id: 'msg_20', kind: 'task', data: { taskId: 'bike', status: 'running' } },
      { id: 'msg_3', kind: 'suggestion', data: { title: 'Buy a raincoat', status: 'open' } },
    );
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP);
    const yes = page.getByRole('button', { name: 'Do it' });
    await yes.focus();
    // The result names the same `taskId` as the running project, so it concerns the card above the
    // focused button.
    remember({ id: 'msg_4', kind: 'result', data: { taskId: 'bike', status: 'completed', title: 'A bike' } });
    // The page isn't reloaded, since that would drop the focus. The restart makes it connect again
    // and pick up the result that was written past the server.
    await kelvo.server.kill();
    await kelvo.server.start();
    await page.getByRole('log').getByText('A bike').waitFor();
    // Compares the element itself, so a button that was drawn anew without the focus would fail.
    expect(await yes.evaluate((button) => button === document.activeElement)).toBe(true);
  });

  test('a project can be followed and stopped from its sheet', async () => {
    project('Find a bike', ask);
    await wish('Find me a bike');
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, DESKTOP);
    await page.getByRole('link', { name: 'Find a bike' }).click();
    const sheet = page.getByRole('dialog', { name: 'Find a bike' });
    await sheet.getByRole('button', { name: 'The colour' }).waitFor();
    expect(await barriers(page)).toEqual([]);
    await sheet.getByRole('button', { name: 'Stop' }).click();
    await sheet.getByText('Stopped').waitFor();
    // A stopped project needs no answer any more, so its question may not leave a button behind,
    // and the chat says that it is no longer needed.
    expect(await sheet.getByRole('button', { name: 'The colour' }).count()).toBe(0);
    await sheet.getByRole('button', { name: 'Close', exact: true }).click();
    await page.getByRole('log').getByText('No longer needed').waitFor();

    // The stopped project must be gone from what is in progress, yet still be found in the
    // history.
    await page.goto(`${page.url()}/activity`);
    await page.getByRole('heading', { name: 'Nothing in progress' }).waitFor();
    await page.getByRole('button', { name: 'History' }).click();
    await page.getByRole('link', { name: 'Find a bike' }).waitFor();
    expect(await barriers(page)).toEqual([]);
    expect(kelvo.errors).toEqual([]);
  });

  test('every card can be read on the smallest phone', async () => {
    // Words that can wrap, followed by an address of 215 characters without a space, which has to
    // be broken somewhere to fit.
    const long = `${'Bring the cake and the candles. '.repeat(6)}https://x.test/${'long/'.repeat(40)}`;
    // The address of the receiver has a hundred characters before its @, and the body repeats the
    // long text.
    const mail = `From: sam@x.test\nTo: ${'anna.'.repeat(20)}@x.test\nHeads up: ${long}\n\n${long}`;
    const files = Array.from({ length: 9 }, (_, number) => `Cakes/${'big'.repeat(30)}/${number}.jpg`);
    const item = { url: 'https://x.test/', title: long, source: 'x.test', rating: 4, note: long };
    const picture = { ...item, thumbnail: 'https://x.test/a.png', license: 'CC0', source: 'Openpics' };
    const ended = { taskId: 't', title: long, document: { id: 'd', title: long, summary: long, words: 900 } };
    // One message for each shape a card can take here, with the long text wherever the card has
    // room for words. Several leave fields out, so the cards must also cope with sparse data.
    remember(
      { kind: 'text', text: `\`\`\`\n${long}\n\`\`\`` },
      { kind: 'task', data: { status: 'running', now: long } },
      { kind: 'question', data: { status: 'open', options: [long, 'No'], taskTitle: long } },
      { kind: 'question', data: { status: 'answered', answer: long } },
      {
        kind: 'approval',
        data: { tool: 'run_command', effect: 'communicate', reason: long },
        text: `$ ${long}`,
      },
      { kind: 'approval', data: { effect: 'communicate', preview: mail } },
      { kind: 'approval', data: { effect: 'delete' }, text: `Delete: ${files.join(', ')} (9 files)` },
      { kind: 'approval', data: { effect: 'purchase', detail: long, status: 'denied' } },
      { kind: 'suggestion', data: { title: long, acceptLabel: 'Yes, and always from now on' } },
      { kind: 'reminder', data: { fromName: 'Mum' } },
      { kind: 'result', data: { ...ended, status: 'completed' } },
      { kind: 'result', data: { ...ended, status: 'failed' } },
      { kind: 'cards', data: { layout: 'products', items: [item, { ...item, condition: 'used' }] } },
      { kind: 'cards', data: { layout: 'links', items: [item] } },
      { kind: 'cards', data: { layout: 'images', items: [picture, picture] } },
    );
    // The width is what is being tested. The great height gives the long column of cards room.
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, { viewport: { width: 360, height: 8000 } });
    // Names under .test never lead to a real host, so the pictures must fail. Waiting for that
    // text means the fallback is laid out before anything is measured.
    await page.getByRole('log').getByText('Couldn’t load this picture').first().waitFor();
    expect(await barriers(page)).toEqual([]);
    // A row whose content is wider than its box has a larger `scrollWidth` than `clientWidth`. The
    // start of its text is returned, so that a failure names the card.
    const tooWide = await page
      .getByRole('log')
      .evaluate((log) =>
        [...log.querySelectorAll('.message-row')]
          .filter((row) => row.scrollWidth > row.clientWidth)
          .map((row) => row.textContent?.slice(0, 60)),
      );
    expect(tooWide).toEqual([]);
  });

  test('no picture calls a device at home, whatever a site or a script names', async () => {
    const calls: (string | undefined)[] = [];
    // Stands for a device in the owner's network and notes every request that reaches it. `await
    // using` closes it when the test ends.
    await using device = await localServer((request, answer) => {
      calls.push(request.url);
      answer.end();
    });
    const item = { url: 'https://x.test/', title: 'A lamp', source: 'x.test', image: `${device.url}/off` };
    remember({ kind: 'cards', data: { layout: 'products', items: [item] } });
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`);
    await page.getByText('A lamp').waitFor();
    // The second way in: a script in the page asks for the picture directly. `decode` rejects when
    // loading fails, which is expected here, so the rejection is swallowed.
    await page.evaluate(async (address) => {
      const picture = new Image();
      picture.src = address;
      await picture.decode().catch(() => undefined);
    }, `${device.url}/open`);
    await expect.poll(() => kelvo.errors.join()).toMatch(/api\/img|502|403|400/);
    expect(kelvo.errors.join()).toContain('Content Security Policy');
    // An empty list means something only after both attempts have ended, hence the errors are
    // looked at first.
    expect(calls).toEqual([]);
  });

  test('a document that can’t be had says why, and opens when it can', async () => {
    project('Find a bike', handIn);
    await wish('Find me a bike');
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`, PHONE);
    // Only the first request for the document is cut off, so "Try again" gets through to the
    // server.
    await page.route('**/api/documents/*', (route) => route.abort(), { times: 1 });
    await page.getByRole('link', { name: 'Open document: Bikes compared' }).click();
    await page.getByRole('heading', { name: "Couldn't open this" }).waitFor();
    expect(await barriers(page)).toEqual([]);
    await page.getByRole('button', { name: 'Try again' }).click();
    await page.getByRole('heading', { level: 1, name: 'Bikes compared' }).waitFor();

    // The wait is set up before the click, or a quick download could be over before anyone
    // listens.
    const download = page.waitForEvent('download');
    await page.getByRole('button', { name: 'Download as Markdown' }).click();
    expect((await download).suggestedFilename()).toBe('bikes-compared.md');

    // Opened by its address alone, it lies over the list of documents.
    const { hash } = new URL(page.url());
    // Takes the vorl out of the address: `#/m/abc/rest` becomes `#/rest`.
    const other = await kelvo.open(hash.replace(/m\/[^/]+\//, ''), PHONE);
    await other.getByRole('button', { name: 'Close document' }).click();
    await other.getByRole('button', { name: 'Delete Bikes compared' }).click();
    // `exact` matters here, as "Delete Bikes compared" contains the same word.
    await other.getByRole('button', { name: 'Delete', exact: true }).click();
    await other.getByRole('heading', { name: 'No documents yet' }).waitFor();

    // Opened from the chat it lies over that, and the way back leads there for good.
    await page.reload();
    await page.getByRole('button', { name: 'Close', exact: true }).click();
    await page.getByRole('log').getByText('Take the blue one.').first().waitFor();
    // The card in the chat may no longer offer a document that was deleted in the other window.
    expect(await page.getByRole('link', { name: 'Open document: Bikes compared' }).count()).toBe(0);
  });

  test('an alarm rings until the owner touches the page', async () => {
    const page = await kelvo.open('#/chats', PHONE);
    // Browsers hold back sound until somebody has touched the page, so this click comes before the
    // alarm.
    await page.getByRole('heading', { name: 'Vorls' }).click();
    // The handle keeps the set alive inside the page, so the later calls read the same set as it
    // changes.
    const tones = await page.evaluateHandle(() => {
      const playing = new Set<OscillatorNode>();
      const { start } = OscillatorNode.prototype;
      // Every tone passes through `start`, so wrapping it there counts them without touching the
      // page's own code. A tone is counted from the moment it is scheduled, even if it sounds
      // later, and leaves the set when it ends.
      OscillatorNode.prototype.start = function (when) {
        playing.add(this);
        this.onended = () => playing.delete(this);
        start.call(this, when);
      };
      return playing;
    });
    // The time is already reached when the routine arrives, so it is due at once. The long timeout
    // below leaves the server time to notice.
    const schedule = { kind: 'once', at: new Date().toISOString() };
    const alarm = { title: 'Tea', instructions: '[alarm] Tea', schedule };
    await kelvo.server.json('POST', `/api/vorls/${kelvo.pip.id}/routines`, alarm);
    await expect.poll(() => tones.evaluate((playing) => playing.size), { timeout: 20_000 }).toBe(24);
    // Shift types nothing and presses nothing, so it shows that any touch is enough. All the
    // tones, also those still to come, must end within two seconds.
    await page.keyboard.press('Shift');
    await expect.poll(() => tones.evaluate((playing) => playing.size), { timeout: 2000 }).toBe(0);
  });

  /** Puts messages into the chat as if the vorl had just posted them. */
  function remember(...messages: Partial<Message>[]): void {
    // Opens the server's own database file a second time. The server isn't told, so a page that is
    // already open shows the messages only after a reload or a new connection.
    const store = openStore(join(kelvo.server.dataDir, 'kelvo.db'));
    const createdAt = new Date().toISOString();
    // The given fields come last and win over the defaults, so "Cake!" stands only where a message
    // brings no text.
    for (const message of messages)
      store.insertMessage(
        aMessage({ vorlId: kelvo.pip.id, role: 'vorl', text: 'Cake!', createdAt, ...message }),
      );
    store.close();
  }
});

/**
 * Playwright sends this function to the page as text, so it may use nothing from outside itself.
 * The element must fit in from top to bottom: in a window 800 high, one from 780 to 820 doesn't
 * count.
 */
function isInView(element: Element): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  return top >= 0 && bottom <= window.innerHeight;
}
