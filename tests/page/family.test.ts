// A guardian and a child, each with a Kelvo and a window of their own.

import type { Page } from 'playwright-core';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import type { FamilyView } from '../../core/devices/family/links/link-view.ts';
import { VERSION } from '../../core/foundation/version.ts';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { toLocalInput } from '../../ui/kit/words/times.ts';
import { startServer, type TestServer } from '../server.ts';
import { StandInRelay } from '../stand-ins/relay.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, button, DESKTOP, type KelvoPage, startKelvoPage } from './kelvo-page.ts';

/**
 * The child's server is set up with this zone, and the reminder's time is written on its clock.
 * Part of its name is also among the words that the relay may not have seen.
 */
const CHILDS_ZONE = 'America/New_York';

// These tests build on one another, so their order matters: the first makes the link, the next two
// send limits and a reminder over it, and the last removes it. Run alone, a later one would find
// no Robin to open.
describe.skipIf(!chromiumPath)('a family', () => {
  const relay = new StandInRelay();
  // Ends what it was given in reverse order: the child's server, then the guardian's Kelvo, then
  // the relay, so neither server outlives the relay it talks to.
  const running = new AsyncDisposableStack();
  let kelvo: KelvoPage;
  let robins: TestServer;
  let pip: Vorl;
  let juniper: Vorl;

  beforeAll(async () => {
    const { env } = running.use(await relay.listen());
    kelvo = running.use(await startKelvoPage(env));
    robins = running.use(await startServer({ ...kelvo.brain.env, ...env }));
    const onboard = async (server: TestServer, who: object) =>
      (await server.json<{ vorl: Vorl }>('POST', '/api/onboard', who)).vorl;
    juniper = await onboard(kelvo.server, { ownerName: 'Mum', vorlName: 'Juniper' });
    pip = await onboard(robins, { ownerName: 'Robin', vorlName: 'Pip', timezone: CHILDS_ZONE });
  });

  afterAll(() => running.disposeAsync());

  const press = (page: Page, name: string) => button(page, name).click();

  /** Spares the wait for each device's next look at the relay. */
  async function exchange(): Promise<void> {
    // The guardian goes twice. The first turn hands over what was chosen, the child's turn takes
    // it and answers, and only a later look by the guardian can find that answer.
    for (const server of [kelvo.server, robins, kelvo.server])
      await server.json('POST', '/api/family/refresh');
  }

  async function robinOpens(place: string): Promise<Page> {
    const page = await kelvo.open();
    await page.goto(`${robins.url}/${place}`);
    return page;
  }

  // Needs the link from the first test. The name is matched by its beginning only, so the button
  // may say more after it.
  async function mumOpensRobin(): Promise<Page> {
    const page = await kelvo.open('#/family', DESKTOP);
    await page.getByRole('button', { name: /^Robin/ }).click();
    return page;
  }

  test("a guardian makes a code, and the child's device joins with it", async () => {
    const mum = await kelvo.open(`#/m/${juniper.id}/settings`, DESKTOP);
    await mum.getByRole('link', { name: /^Family/ }).click();
    await mum.getByRole('button', { name: /I'm a parent/ }).click();
    await mum.getByLabel("Your child's name").fill('Robin');
    await press(mum, 'Make a code');
    const code = await mum.getByLabel('The code, as text').inputValue();
    await mum.getByText('It works for another 2 days.').waitFor();
    expect(await barriers(mum)).toEqual([]);
    await press(mum, 'Done');
    await mum.getByText("Waiting for Robin's device", { exact: true }).waitFor();

    const robin = await robinOpens('#/family');
    await robin.getByRole('button', { name: /Join a family/ }).click();
    await press(robin, 'Paste the code instead');
    // Without its last 20 characters the code still gets as far as the question. The damage is
    // told only after "Yes, join", so both buttons have to be pressed here.
    await robin.getByLabel('The code your parent showed you').fill(code.slice(0, -20));
    await press(robin, 'Join');
    await press(robin, 'Yes, join');
    await robin.getByText('That family code is damaged.').waitFor();
    await press(robin, "Don't join");

    await robin.getByRole('button', { name: /Join a family/ }).click();
    await press(robin, 'Paste the code instead');
    await robin.getByLabel('The code your parent showed you').fill(code);
    await press(robin, 'Join');
    await robin.getByText("You can't leave by yourself").waitFor();
    // Reading what joining means must not join yet: the child's server has no link until the
    // answer is yes.
    expect(await robins.json<FamilyView>('GET', '/api/family')).toMatchObject({ links: [] });
    expect(await barriers(robin)).toEqual([]);
    await press(robin, 'Yes, join');

    // Both pages find out by themselves.
    await mum.getByText('Most they can have').waitFor();
    await robin.getByText('Mum looks after your Vorls').waitFor();
    await robin.getByText('Up to 2 (1 more)').waitFor();
    await exchange();
    // Pip lives on the child's server alone, so finding that name in the guardian's link proves
    // that the status came across.
    const [link] = (await kelvo.server.json<FamilyView>('GET', '/api/family')).links;
    expect(link?.status).toMatchObject({ vorls: [{ name: 'Pip' }], appVersion: VERSION });
    expect([...(await barriers(mum)), ...(await barriers(robin))]).toEqual([]);
  });

  test('limits hold on the child’s device, in the page, over the API and after a power cut', async () => {
    const [mum, robin] = await Promise.all([mumOpensRobin(), robinOpens('#/shop')]);
    await robin.getByRole('heading', { name: 'Shop' }).waitFor();
    await press(mum, 'Fewer');
    await mum.getByRole('switch', { name: 'The shop' }).click();
    await mum.getByRole('switch', { name: 'The web' }).click();

    // The second choice is made before the first is answered.
    const held = Promise.withResolvers<void>();
    // Holds back each change to the link until `held` resolves. The route stays in place, but from
    // then on requests pass at once.
    await mum.route('**/api/family/fam_*', (route) => held.promise.then(() => route.continue()));
    const choice = (rule: string, name: string) =>
      mum.getByRole('group', { name: rule }).getByRole('button', { name });
    await choice('Deleting things', 'Never').click();
    await choice('Buying things', 'Ask first').click();
    held.resolve();
    await choice('Buying things', 'Ask first').and(mum.locator('[aria-pressed=true]')).waitFor();
    await exchange();
    await robin.getByText('Mum turned the shop off').waitFor();
    await robin.goto(`${robins.url}/#/m/${pip.id}/settings`);
    await robin.getByRole('switch', { name: 'Web search', checked: false, disabled: true }).waitFor();

    // With the relay failing and the server started anew, the limits can only come from what the
    // child's device kept itself.
    relay.broken = () => ({ status: 503, text: '' });
    await robins.kill();
    await robins.start();
    // The page said "Up to 2" before, and one press of "Fewer" makes that 1. Pip already takes
    // that place, so a second vorl is refused.
    await expect(robins.json('POST', '/api/vorls', { vorlName: 'Mo' })).rejects.toThrow(
      /403.*Mum set a limit of 1 vorl/,
    );
    const [link] = (await robins.json<FamilyView>('GET', '/api/family')).links;
    // The child's own server refuses to loosen the limit or to drop the link, even with `force`.
    await expect(robins.json('PATCH', `/api/family/${link?.id}`, { maxVorls: 9 })).rejects.toThrow('403');
    await expect(robins.json('DELETE', `/api/family/${link?.id}?force=1`)).rejects.toThrow('403');
    // Both choices are there, in the order they were made, so the second did not overwrite the
    // first that was still on its way. Rules before these two don't matter here.
    expect(link?.policy?.rules.slice(-2)).toEqual([
      { effect: 'delete', level: 'never' },
      { effect: 'purchase', level: 'ask' },
    ]);
    // The relay is shared, and the next test needs it to answer again.
    relay.broken = null;
  });

  test('a reminder arrives in the chat, and its tick comes back', async () => {
    const [mum, robin] = await Promise.all([mumOpensRobin(), robinOpens(`#/m/${pip.id}`)]);
    await press(mum, 'Add');
    await mum.getByLabel("What should Robin's vorl say?").fill('Feed the cat');
    await press(mum, 'Once');
    expect(await barriers(mum)).toEqual([]);
    // This minute on the child's clock, or the next when this one is nearly over.
    await mum.getByLabel('When').fill(toLocalInput(Date.now() + 15_000, CHILDS_ZONE));
    await press(mum, 'Save');
    await mum.getByRole('switch', { name: 'Feed the cat: on' }).waitFor();
    await exchange();

    await robin.getByRole('log').getByText('Feed the cat').waitFor();
    // Listening starts before the click, so a quick answer isn't missed. The exchange must come
    // after that answer, or there may be no tick to carry yet.
    await Promise.all([robin.waitForResponse(/\/done$/), press(robin, 'Done')]);
    await exchange();
    await (await mumOpensRobin()).getByText('Said just now · ticked off just now').waitFor();
    // By now the link, the limits and the reminder have all gone by way of the relay, yet none of
    // these words may be readable in what it saw.
    expect(relay.seen.join()).not.toMatch(/Robin|Feed the cat|New_York/);
  });

  test("a removal that can't reach the child says what that means", async () => {
    const mum = await mumOpensRobin();
    // The relay turns the removal away, so the page explains what stays in force and asks once
    // more before it forgets Robin on the guardian's side alone.
    relay.broken = () => ({ status: 429, text: '' });
    await press(mum, 'Remove Robin…');
    await press(mum, 'Remove');
    await mum.getByText(/is busy.*Robin's device keeps its limits/).waitFor();
    await press(mum, 'Remove anyway');
    await mum.getByRole('button', { name: /I'm a parent/ }).waitFor();
    // No word of the removal got through, so the child's device still counts as looked after.
    expect(await robins.json('GET', '/api/limits')).toMatchObject({ managed: true });
  });
});
