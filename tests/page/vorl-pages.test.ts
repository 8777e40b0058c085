/*
 * Goes through the pages that belong to one vorl: info, settings, routines, rules and memory. Two
 * windows stay open for the whole suite, a phone called here and a desktop called there, and many
 * tests change something in one and wait for the other to follow without a reload. Before each
 * test both go back to the chat list and a new Pip is made on the shared server, and visit waits
 * until a window knows that Pip before it goes to a page. What was really kept is read over the
 * API or after a reload.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { StateView, VorlView } from '../../api/views.ts';
import type { Rule, Vorl } from '../../core/foundation/vocabulary/records.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, button, DESKTOP, type KelvoPage, PHONE, startKelvoPage } from './kelvo-page.ts';

describe.skipIf(!chromiumPath)("a vorl's own pages", () => {
  let kelvo: KelvoPage;
  let pip: Vorl;
  let here: Page;
  let there: Page;

  beforeAll(async () => {
    kelvo = await startKelvoPage();
    // Mo is there for the whole suite, so the chat list is not empty when a test deletes its Pip.
    await kelvo.server.json('POST', '/api/onboard', { ownerName: 'Sam', vorlName: 'Mo' });
    [here, there] = await Promise.all([
      kelvo.openLasting('#/chats', PHONE),
      kelvo.openLasting('#/chats', DESKTOP),
    ]);
  });
  afterAll(() => kelvo[Symbol.asyncDispose]());
  beforeEach(async () => {
    // Comes first, as a route left by the test before could still block what the chat list asks
    // for.
    await here.unrouteAll();
    await Promise.all([here, there].map((page) => page.goto(`${kelvo.server.url}/#/chats`)));
    // What the previous test provoked, or what leaving its pages caused, is not held against the
    // next one.
    kelvo.errors.length = 0;
    const responsibilities = ['Mail', 'Bills', 'Trips'];
    // Made last, when both windows are on the chat list, so they learn of the new vorl there.
    pip = await kelvo.server.json('POST', '/api/vorls', { vorlName: 'Pip', responsibilities });
  });

  /** Goes to one of Pip's pages, once the window has heard of Pip. */
  async function visit(page: Page, place: string): Promise<void> {
    // The link has to be in the document, but it need not be in sight.
    await page.locator(`a[href="#/m/${pip.id}"]`).first().waitFor({ state: 'attached' });
    await page.goto(`${kelvo.server.url}/#/m/${pip.id}/${place}`);
  }
  const visitInBoth = (place: string) => Promise.all([visit(here, place), visit(there, place)]);
  const stored = async () => (await kelvo.server.json<VorlView>('GET', `/api/vorls/${pip.id}`)).vorl;
  // Exact, so that a list whose name merely contains this one is not taken for it.
  const list = (page: Page, name: string) => page.getByRole('combobox', { name, exact: true });
  const toast = (page: Page, text: string) => page.getByRole('status').getByText(text).waitFor();
  // For values with no element to wait for: reads again and again, for up to 20 seconds.
  const eventually = <Value>(read: () => Promise<Value>) => expect.poll(read, { timeout: 20_000 });

  test('it is renamed, restyled, paused and deleted, and a second window follows', async () => {
    await visitInBoth('info');
    await here.getByRole('link', { name: 'Settings', exact: true }).click();
    await button(here, 'Edit appearance').click();
    // Typed with spaces around it, yet the confirmation further down quotes plain “Juno”, so the
    // name is trimmed.
    await here.getByLabel('Vorl name').fill(' Juno ');
    // Picks a shape that is not the current one, whichever Pip was given. Otherwise the comparison
    // with the stored look could find no change.
    const otherShape = here.getByRole('group', { name: 'Shape' }).locator('label:not(:has(:checked))');
    await otherShape.first().click();
    expect(await barriers(here)).toEqual([]);
    await button(here, 'Save').click();
    await there.getByRole('heading', { level: 1, name: 'Juno' }).waitFor();
    expect((await stored()).look.shape).not.toBe(pip.look.shape);

    await button(here, 'Pause Juno').click();
    await button(there, 'resume').waitFor();
    expect(await barriers(there)).toEqual([]);
    // After a reload the page knows just what the server kept, so the pause was stored.
    await here.reload();
    await button(here, 'Resume Juno').waitFor();

    await button(here, 'Delete Juno…').click();
    // Upper and lower case count in the confirmation, while the space after the name further down
    // is forgiven.
    await here.getByLabel('Type “Juno” to confirm').fill('juno');
    expect(await button(here, 'Delete').isDisabled()).toBe(true);
    await here.getByLabel('Type “Juno” to confirm').fill('Juno ');
    await button(here, 'Delete').click();
    await here.waitForURL('**/#/chats');
    await there.getByRole('link', { name: 'Juno' }).waitFor({ state: 'detached' });
    const { vorls } = await kelvo.server.json<StateView>('GET', '/api/state');
    // Holds as long as this test comes first, since the others leave their Pip behind on the
    // shared server.
    expect(vorls.map(({ name }) => name)).toEqual(['Mo']);
  });

  test('the info page counts the days together and those with a talk', async () => {
    await visit(here, 'info');
    const counts = () =>
      here.getByRole('list', { name: 'You and Pip' }).getByRole('listitem').allTextContents();
    // The day it was made already counts as one day together, while the talks start at zero and
    // the last chat is a dash.
    await eventually(counts).toEqual(['1 day together', '0 days you talked', '— last chat']);
    await kelvo.server.json('POST', `/api/vorls/${pip.id}/messages`, { text: 'Hello' });
    await here.reload();
    // One talk makes it "1 day" in the singular, and a word or number takes the place of the dash.
    await eventually(counts).toEqual([
      '1 day together',
      '1 day you talked',
      expect.stringMatching(/^\w.* last chat/),
    ]);
  });

  test('the settings are saved, and a second window has them when the owner returns to it', async () => {
    await visitInBoth('settings');
    await list(here, 'Tone').selectOption('Cheeky');
    await list(here, 'Voice').selectOption('Emma · British');
    await here.getByLabel('How you like things done').fill('Be brief. ');
    await button(here, 'Save').click();
    // The button is there only while something is unsaved, so its going away means that the save
    // is done.
    await button(here, 'Save').waitFor({ state: 'detached' });
    // The country, like the switch below, takes effect when it is chosen and needs no Save.
    await list(here, 'Country').selectOption('Switzerland');
    await toast(here, 'Region updated');
    await here.getByRole('switch', { name: 'Web search' }).click();
    await toast(here, 'Web search is off');
    // The text reaches the other window by itself, and without the space typed at its end.
    await eventually(() => there.getByLabel('How you like things done').inputValue()).toBe('Be brief.');

    // The region and the web switch are fetched anew when the window gets the focus, which the
    // event stands for. Switzerland has brought its currency along.
    await there.evaluate(() => window.dispatchEvent(new Event('focus')));
    await eventually(() => list(there, 'Currency').inputValue()).toBe('CHF');
    await there.getByRole('switch', { name: 'Web search', checked: false }).waitFor();
    // The lists show names for people, while the stored values are the short keys behind them.
    expect(await stored()).toMatchObject({ tone: 'cheeky', voice: 'bf_emma' });
    expect([...(await barriers(here)), ...(await barriers(there))]).toEqual([]);
    expect(kelvo.errors).toEqual([]);
  });

  test("an address that ends in a section's name leads to that section", async () => {
    // The first is opened afresh, the others from the page that is there.
    const page = await kelvo.open(`#/m/${pip.id}/settings/email`);
    // Each row is the end of an address and the heading it leads to. That heading has to come to
    // rest between 50 and 120 pixels from the top.
    for (const [end, name] of [
      ['email', 'Email'],
      ['brain', 'Brain'],
      ['play', 'Play mode'],
    ] as const) {
      await page.goto(`${kelvo.server.url}/#/m/${pip.id}/settings/${end}`);
      const title = page.getByRole('heading', { name, exact: true });
      await title.waitFor();
      // What loads above it must not push it away.
      await eventually(() => page.getByText('Checking…').count()).toBe(0);
      // Just below the bar with the way back.
      await eventually(async () => (await title.boundingBox())?.y).toSatisfy((y) => y > 50 && y < 120);
    }
  });

  test('a device whose time zone is of no country that can be chosen is placed by its language', async () => {
    // No country on offer has this time zone, so the NZ in the language has to settle it.
    const device = { ...PHONE, timezoneId: 'Indian/Kerguelen', locale: 'en-NZ' };
    const page = await kelvo.open(`#/m/${pip.id}/settings`, device);
    await button(page, 'Use New Zealand (from this device)').waitFor();
  });

  test('quick changes build on each other, and a refused one holds up none', async () => {
    const quietHours = { start: '21:00', end: '08:00' };
    // Known hours to start from: if one field's change were built on these and not on the other's,
    // 21:00 or 08:00 would come back.
    await kelvo.server.json('PATCH', `/api/vorls/${pip.id}`, { proactive: { enabled: true, quietHours } });
    await visit(here, 'settings');
    const slow = Promise.withResolvers<void>();
    await here.route(`**/api/vorls/${pip.id}`, async (route) => {
      // Changes wait here while reads pass, so all the edits below are made before the first one
      // is answered.
      if (route.request().method() === 'PATCH') await slow.promise;
      await route.continue();
    });

    // One character past 300, long enough to be refused while the changes around it go through.
    const tooLong = 'x'.repeat(301);
    await button(here, 'Remove Mail').click();
    await here.getByLabel('Add responsibility').fill(tooLong);
    await here.keyboard.press('Enter');
    // Has to build on the list without Mail, though that is not confirmed yet. Built on the stored
    // list, it would bring Mail back and leave two entries.
    await button(here, 'Remove Bills').click();
    await here.getByLabel('Quiet from').fill('22:30');
    // Both times are kept in one object, so this change must carry the 22:30 along.
    await here.getByLabel('Quiet until').fill('07:15');
    slow.resolve();

    await eventually(stored).toMatchObject({
      responsibilities: ['Trips'],
      proactive: { quietHours: { start: '22:30', end: '07:15' } },
    });
    // The refused text stays in its field, so the owner can shorten it and need not type it again.
    expect(await here.getByLabel('Add responsibility').inputValue()).toBe(tooLong);
  });

  test('a section that failed says so, and a switch that failed goes back', async () => {
    // Set before the visit, so the section's first load fails.
    await here.route('**/api/settings/web', (route) => route.abort());
    await visit(here, 'settings');
    const web = here.getByRole('region', { name: 'Web', exact: true });
    await web.getByText("Couldn't load").waitFor();
    // Lifted before "Try again", so the section can load and show its switch.
    await here.unrouteAll();
    await web.getByRole('button', { name: 'Try again' }).click();
    await web.getByText("Couldn't load").waitFor({ state: 'detached' });

    // Read and not assumed, because the setting belongs to the whole server and another test turns
    // it off.
    const before = await web.getByRole('switch').isChecked();
    await here.route('**/api/settings/web', (route) => route.abort());
    await web.getByRole('switch').click();
    await toast(here, "Couldn't reach Kelvo");
    // The switch may move at once, but it has to return to its old state when the request fails.
    await web.getByRole('switch', { checked: before }).waitFor();
  });

  test('a routine is refused in a sentence, made, switched off and deleted', async () => {
    await visitInBoth('routines');
    await there.getByText('No routines yet').waitFor();
    await button(here, 'New routine').click();
    await here.getByLabel('Name').fill('Briefing');
    await here.getByLabel('What should happen?').fill('Tell me about the day.');
    await button(here, 'Custom').click();
    // No cron expression at all, so the form must answer with a sentence and stay open for another
    // choice.
    await here.getByLabel('Cron expression').fill('whenever');
    await button(here, 'Schedule').click();
    await here.getByRole('alert').getByText('Invalid schedule').waitFor();
    // Checked while the alert shows, as an error adds parts that the plain form doesn't have.
    expect(await barriers(here)).toEqual([]);
    await button(here, 'Weekly').click();
    await button(here, 'Schedule').click();

    // Weekly falls on Monday when no day is chosen, and the other window shows the new routine
    // without a reload.
    await there.getByText(/Monday.* · next /).waitFor();
    // Switched in the other window this time, so changes are seen to travel both ways.
    await there.getByRole('switch', { name: 'Briefing active' }).click();
    await here.getByRole('switch', { checked: false }).waitFor();
    await here.reload();
    await here.getByRole('switch', { checked: false }).waitFor();
    await button(here, 'Delete Briefing').click();
    // Cancel must leave the routine in place, or there would be no button for the second try to
    // press.
    await button(here, 'Cancel').click();
    await button(here, 'Delete Briefing').click();
    await button(here, 'Delete').click();
    await there.getByText('No routines yet').waitFor();
  });

  test('a trigger fires with the address and secret that the page shows', async () => {
    await visitInBoth('routines');
    await there.getByText('Connect webhooks').waitFor();
    await button(here, 'Add').click();
    await here.getByLabel('Name').fill('Bugs');
    await here.getByLabel('when it fires').fill('Look into it.');
    await button(here, 'Create').click();
    const details = here.getByRole('dialog', { name: 'Bugs' });
    // Taken from what the page shows, so the request below works only if the owner is shown the
    // real values. The secret is 48 hexadecimal digits, which are 24 bytes.
    const [url, secret] = [
      await details.getByText('/hooks/').innerText(),
      await details.getByText(/^[0-9a-f]{48}$/).innerText(),
    ];
    await there.getByText("Hasn't fired yet").waitFor();

    // Sent by the test itself and not from a window, as another service would do it.
    await fetch(url, { method: 'POST', headers: { 'x-kelvo-secret': secret } });
    await there.getByText('Last fired').waitFor();
    // The dialog belongs to the window that made the trigger. The other one must be able to delete
    // it after a fresh start.
    await there.reload();
    await button(there, 'Delete Bugs').click();
    await button(there, 'Delete').click();
    await here.getByText('Connect webhooks').waitFor();
  });

  test('a level is one rule, and none once it is the usual one again', async () => {
    const rules = `/api/vorls/${pip.id}/rules`;
    // A rule for one app, which must stay untouched while the general level changes below.
    await kelvo.server.json('POST', rules, {
      app: 'mail',
      tool: 'mail_reply',
      level: 'auto',
      match: { to: ['ann@example.org'] },
    });
    await visitInBoth('rules');
    await there.getByText('Only to ann@example.org').waitFor();
    // Deleting can't be left to the vorl: the list has no choice that lets it go ahead unasked.
    expect(await list(there, 'Deleting').getByRole('option').allInnerTexts()).toEqual([
      'Ask me first',
      'Hand it to me',
      'Never',
    ]);
    expect(await list(there, 'Passwords & security').isDisabled()).toBe(true);
    expect(await barriers(here)).toEqual([]);

    // Each row is a level and the general rules that remain after it. Going from never to auto
    // replaces the rule and adds no second one, and ask, the usual level, removes it.
    for (const [level, kept] of [
      ['never', ['never']],
      ['auto', ['auto']],
      ['ask', []],
    ] as const) {
      // Waits until the list is no longer busy with the choice before, which it tells by
      // aria-disabled.
      await here.locator('[aria-label="Sending & sharing"][aria-disabled=false]').selectOption(level);
      await eventually(() => list(there, 'Sending & sharing').inputValue()).toBe(level);
      // Rules without an app are the general ones. The mail rule from the start is left out of the
      // count.
      const general = (await kelvo.server.json<Rule[]>('GET', rules)).filter(({ app }) => !app);
      expect(general.map((rule) => rule.level)).toEqual(kept);
    }
    await here.reload();
    // The rule for mail is the only one left, so its button is the only match.
    await button(here, 'Remove rule').click();
    await button(here, 'Remove').click();
    // These words belong to the hint on an empty page, so the last rule is gone in the other
    // window too.
    await there.getByText('the rule shows up here').waitFor();
  });

  test('notes are added, found and forgotten', async () => {
    await kelvo.server.json('POST', `/api/vorls/${pip.id}/notes`, {
      kind: 'fact',
      content: 'Likes green tea',
    });
    await visitInBoth('memory');
    await there.getByText('Likes green tea').waitFor();
    await list(here, 'Kind').selectOption('People');
    await here.getByLabel('New memory').fill('Ann is my sister');
    await button(here, 'Add').click();
    const people = there.getByRole('region', { name: 'People' });
    await people.getByText('Ann is my sister').waitFor();
    expect(await barriers(there)).toEqual([]);

    await here.reload();
    await here.getByText('Ann is my sister').waitFor();
    // Spaces and capitals don't matter to the search. It leaves one note, and so a single "Forget
    // this" to press.
    await here.getByLabel('Search memories').fill(' TEA ');
    await button(here, 'Forget this').click();
    await button(here, 'Forget').click();
    await there.getByText('Likes green tea').waitFor({ state: 'detached' });
    // Forgetting the fact has not touched the note about Ann, whose group is still there.
    expect(await people.count()).toBe(1);
  });

  test('of thousands of notes the newest come first, and all of them are found', async () => {
    const note = (content: string) =>
      kelvo.server.json('POST', `/api/vorls/${pip.id}/notes`, { kind: 'fact', content });
    // Written first, which makes it the oldest and puts it behind the 200 that follow.
    await note('Grew up by the sea');
    // Awaited one by one, so their order is certain. The factor gives each note a different
    // number.
    for (let id = 0; id < 200; id += 1) await note(`Number ${id * 7919}`);
    await visitInBoth('memory');
    // Of the 201 notes, the page lists 200 at first, so the one about the sea is missing.
    await eventually(() => button(here, 'Forget this').count()).toBe(200);
    // The search must therefore reach beyond the notes that are listed.
    await here.getByLabel('Search memories').fill('sea');
    await here.getByText('Grew up by the sea').waitFor();
    // The other way to the same note: without a search, the full list has to bring it up.
    await button(there, 'Show all').click();
    await there.getByText('Grew up by the sea').waitFor();
  });
});
