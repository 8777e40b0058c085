/*
 * Takes a group chat through its life in a real browser, against a server and a brain whose
 * answers the tests script. Each test gets its own Kelvo with the vorls Pip, Mo and Zoe, and the
 * hook after it closes that one again. The first test does its work through the page and asks the
 * server only at the end of a stretch. The second makes its group over the API and holds the
 * brain's answers back, so that it can look at the page while a vorl is still typing.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { GroupSummary } from '../../api/views.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, bubbles, DESKTOP, type KelvoPage, PHONE, startKelvoPage } from './kelvo-page.ts';

describe.skipIf(!chromiumPath)('a group', () => {
  let kelvo: KelvoPage;

  beforeEach(async () => {
    kelvo = await startKelvoPage();
    await kelvo.server.json('POST', '/api/onboard', { ownerName: 'Sam', vorlName: 'Pip' });
    // Made one after the other, so the order is Pip, Mo, Zoe, which the second test expects in the
    // label of its text box.
    for (const vorlName of ['Mo', 'Zoe']) await kelvo.server.json('POST', '/api/vorls', { vorlName });
  });
  afterEach(() => kelvo[Symbol.asyncDispose]());

  const groups = () => kelvo.server.json<GroupSummary[]>('GET', '/api/groups');

  test('is made, talked with, changed and deleted', async () => {
    const page = await kelvo.open('', DESKTOP);
    const { keyboard } = page;
    const chats = page.getByRole('navigation', { name: 'Chats' });

    await page.getByRole('button', { name: 'New group' }).click();
    await page.getByRole('checkbox', { name: 'Mo' }).check();
    await page.getByRole('checkbox', { name: 'Pip' }).check();
    expect(await barriers(page)).toEqual([]);
    // The placeholder is built from the two checked members, so finding the field by it checks
    // that name too.
    await page.getByPlaceholder('Mo & Pip').fill('The trip');
    await keyboard.press('Enter');
    await page.getByRole('heading', { name: 'Say hi to everyone' }).waitFor();
    expect(await barriers(page)).toEqual([]);

    kelvo.brain.says('To the sea!');
    await keyboard.type('@p');
    await page.getByRole('option', { name: 'Pip' }).waitFor();
    expect(await barriers(page)).toEqual([]);
    await keyboard.press('Enter');
    await keyboard.type('where to?');
    await keyboard.press('Enter');
    await page.getByText('Read by Pip').waitFor();
    await expect.poll(() => bubbles(page)).toEqual(['You: @Pip where to?', 'Pip: To the sea!']);

    await page.getByRole('link', { name: 'Details' }).click();
    expect(await barriers(page)).toEqual([]);
    await page.getByRole('textbox', { name: 'Name' }).fill('By the sea');
    await page.getByRole('button', { name: 'Who spoke last' }).click();
    await chats.getByText('By the sea').waitFor();
    await page.getByRole('button', { name: 'Add Zoe' }).click();
    await page.getByRole('button', { name: 'Remove Mo' }).click();
    // Mo can be added again once he is out, so the server is asked for its members only after
    // this.
    await page.getByRole('button', { name: 'Add Mo' }).waitFor();
    const [changed] = await groups();
    expect(changed?.group.replyMode).toBe('mentions');
    expect(changed?.members.map(({ name }) => name)).toEqual(['Pip', 'Zoe']);

    await page.getByRole('link', { name: 'Chat', exact: true }).click();
    await page.getByRole('log').getByText('Mo left the group.').waitFor();
    await page.getByRole('link', { name: 'Details' }).click();
    await page.getByRole('button', { name: 'Delete group' }).click();
    // Without the exact match the name would also fit "Delete group".
    await page.getByRole('button', { name: 'Delete', exact: true }).click();
    await chats.getByText('By the sea').waitFor({ state: 'detached' });
    await page.waitForURL('**/#/m/*');
    expect(await groups()).toEqual([]);
    expect(kelvo.errors).toEqual([]);
  });

  test('answers what the owner writes meanwhile next, and stops when told to', async () => {
    const { vorls } = await kelvo.server.json<{ vorls: { id: string }[] }>('GET', '/api/state');
    const vorlIds = vorls.map(({ id }) => id);
    const { group } = await kelvo.server.json<GroupSummary>('POST', '/api/groups', { vorlIds });
    const page = await kelvo.open(`#/g/${group.id}`, PHONE);
    const write = async (text: string) => {
      await page.getByRole('textbox', { name: 'Message Pip, Mo & Zoe' }).fill(text);
      await page.keyboard.press('Enter');
      await page.getByRole('log').getByText(text).waitFor();
    };

    // The hold has to be in place before the message goes out, or the question could reach the
    // brain first.
    const first = kelvo.brain.holds();
    await write('Where shall we go?');
    await first.asked;
    await page.getByRole('img', { name: 'Pip is typing' }).waitFor();
    await page.getByRole('img', { name: 'Next: Mo and Zoe' }).waitFor();
    expect(await barriers(page)).toEqual([]);
    await write('@Zoe, did you pack?');
    await expect.poll(() => bubbles(page)).toContain('You: @Zoe, did you pack?');
    // Set before the first answer is released, because that release lets the next vorl ask. Zoe
    // then comes before Mo, though Mo was ahead of her in the line: the owner's mention changed
    // who is next.
    const second = kelvo.brain.holds();
    first.release('To the sea!');
    await second.asked;
    await page.getByRole('img', { name: 'Zoe is typing' }).waitFor();
    second.release('Nearly!');
    const conversation = [
      'You: Where shall we go?',
      'You: @Zoe, did you pack?',
      'Pip: To the sea!',
      'Zoe: Nearly!',
    ];
    await expect.poll(() => bubbles(page)).toEqual(conversation);

    const endless = kelvo.brain.holds();
    await write('Tell me a long story');
    // The promise comes wrapped in an object, because awaiting "asked" would otherwise wait for
    // the abandoning as well, which happens only after the click below.
    const { abandoned } = await endless.asked;
    await page.getByRole('button', { name: 'Stop answering' }).click();
    await abandoned;
    await page.getByRole('button', { name: 'Stop answering' }).waitFor({ state: 'detached' });
    // The held answer is never released, so the owner's message stays the last bubble.
    expect(await bubbles(page)).toEqual([...conversation, 'You: Tell me a long story']);
    expect(kelvo.errors).toEqual([]);
  });
});
