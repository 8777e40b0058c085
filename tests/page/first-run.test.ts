/*
 * Walks through the setup of an owner and a vorl in the page, then asks the server what came of
 * it. One test uses the keyboard nearly throughout, and the other goes back and forth in the
 * browser's history and lets the first hello fail. Each gets a Kelvo of its own, because a first
 * run needs a server that doesn't know its owner yet.
 */
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import type { StateView } from '../../api/views.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, DESKTOP, type KelvoPage, startKelvoPage } from './kelvo-page.ts';

describe.skipIf(!chromiumPath)('the first run', () => {
  let kelvo: KelvoPage;
  beforeEach(async () => {
    kelvo = await startKelvoPage();
  });
  afterEach(() => kelvo[Symbol.asyncDispose]());

  const state = () => kelvo.server.json<StateView>('GET', '/api/state');

  test('leads by keyboard from the welcome to the first hello', async () => {
    const page = await kelvo.open('', DESKTOP);
    const { keyboard } = page;
    const title = (name: string) => page.getByRole('heading', { level: 1, name }).waitFor();
    const press = async (...keys: string[]) => {
      for (const key of keys) await keyboard.press(key);
    };

    await title('Meet your vorl');
    expect(await barriers(page)).toEqual([]);
    await press('Tab', 'Enter');

    await title('First, what should I call you?');
    await keyboard.type('Sam');
    expect(await barriers(page)).toEqual([]);
    await press('Enter');

    await title('Design your vorl');
    expect(await barriers(page)).toEqual([]);
    await press('Tab');
    await keyboard.type('Pip');
    // Past "Surprise me", "Body" and "Items" to the shapes.
    await press('Tab', 'Tab', 'Tab', 'Tab', 'ArrowRight');
    // Read from the page instead of being written down here, so the test holds whichever shape was
    // chosen at the start.
    const shape = await page.locator('label:has([name=Shape]:checked)').innerText();
    await press('Enter');

    await title('What can Pip help with?');
    // Chooses the first suggestion, passes over the second and chooses the third.
    await press('Tab', 'Space', 'Tab', 'Tab', 'Space');
    // The text is split at its commas, trimmed, and rid of the empty piece, so it adds two entries
    // and not three.
    await page.getByLabel('Other things to help with').fill('my garden, , the cat');
    expect(await barriers(page)).toEqual([]);
    await press('Enter');

    await title('How should Pip talk to you?');
    expect(await barriers(page)).toEqual([]);
    await press('Tab', 'ArrowDown', 'Enter');

    await title('Pip is ready');
    expect(await barriers(page)).toEqual([]);
    await page.getByRole('button', { name: 'Say hi to Pip' }).press('Enter');

    await page.getByRole('navigation', { name: 'Chats' }).getByText('Pip', { exact: true }).waitFor();
    const { owner, vorls } = await state();
    expect(owner?.displayName).toBe('Sam');
    expect(vorls).toMatchObject([
      {
        name: 'Pip',
        tone: 'concise',
        responsibilities: ['Email & inbox', 'Research', 'my garden', 'the cat'],
      },
    ]);
    expect(vorls[0]?.look.shape).toBe(shape.toLowerCase());
    expect(kelvo.errors).toEqual([]);
  });

  test('the browser’s Back goes back one step, and makes no vorl twice', async () => {
    await kelvo.server.json('POST', '/api/onboard', { ownerName: 'Sam' });
    // The window is low on purpose for the check below, where the step's buttons could cover the
    // last field.
    const page = await kelvo.open('#/chats', { viewport: { width: 1280, height: 680 } });
    const title = (name: string) => page.getByRole('heading', { level: 1, name }).waitFor();
    const press = (name: string) => page.getByRole('button', { name }).click();

    await page.getByRole('link', { name: 'New vorl' }).click();
    await page.getByLabel('Vorl name').fill('Mo');
    await press('Continue');
    await press('Coding');
    const lastField = await page.getByLabel('Other things to help with').boundingBox();
    const buttons = await page.locator('.step-actions').boundingBox();
    // The field's lower edge has to lie above the buttons. If either is missing, the sum or the
    // limit is NaN and the check fails.
    expect(Number(lastField?.y) + Number(lastField?.height)).toBeLessThan(Number(buttons?.y));
    await press('Continue');

    await page.goBack();
    await page.getByRole('button', { name: 'Coding', pressed: true }).waitFor();
    await page.goBack();
    expect(await page.getByLabel('Vorl name').inputValue()).toBe('Mo');
    await page.goForward();
    await title('What can Mo help with?');
    await press('Continue');
    await press('Continue');

    // Fails only the first hello, so the button has to be pressed a second time for the same Mo.
    await page.route('**/introduce', (route) => route.abort(), { times: 1 });
    await press('Say hi to Mo');
    await page.locator('.error:not(:empty)').waitFor();
    await page.goBack();
    // After the failure, Back must still end on a step that offers the hello. The history may
    // settle a little later, so this is polled.
    await expect.poll(() => page.evaluate(() => window.history.state.step === 3)).toBe(true);
    await press('Say hi to Mo');
    await page.getByRole('textbox', { name: 'Message Mo' }).waitFor();
    // Setting up the owner left one vorl, and Mo is the second. A Mo made again by the second
    // press would make three.
    expect((await state()).vorls).toHaveLength(2);

    // Once the chat is open, Back must not lead into the finished setup again.
    await page.goBack();
    expect(new URL(page.url()).hash).not.toBe('#/new');
  });
});
