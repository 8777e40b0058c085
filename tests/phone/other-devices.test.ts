/*
 * Connects the phone app with real servers that play the other devices: a mother's, reached over a
 * relay, and the owner's computer, reached directly by a code. The phone's network function
 * carries its requests, and the tests replace it to lead to the relay or to break one step.
 * Changes travel only when the devices exchange, so the tests either refresh both sides or send
 * the app to the back and to the front until something arrives. What the phone has been told to
 * ring is read from its scheduled list.
 */
import type { Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import type { FamilyLink, FamilyView } from '../../core/devices/family/links/link-view.ts';
import { AGE_BANDS } from '../../core/devices/family/policy.ts';
import { EXCHANGE_PATH } from '../../core/devices/sync/protocol.ts';
import type { Message, Routine, Vorl } from '../../core/foundation/vocabulary/records.ts';
import { codeForHere } from '../fixtures/devices.ts';
import { chromiumPath } from '../page/chromium.ts';
import { barriers } from '../page/kelvo-page.ts';
import { startServer } from '../server.ts';
import { StandInRelay } from '../stand-ins/relay.ts';
import { askEngine, glanceAway, goTo, phoneApp, press, shows, write } from './phone-app.ts';
import { StandInPhone } from './stand-in-phone.ts';

describe.skipIf(!chromiumPath)('a phone among other devices', () => {
  const app = phoneApp();

  test("a guardian's reminder is handed to the phone as soon as the child allows it, and taken back when paused", async () => {
    const relay = new StandInRelay();
    // Resources are released in reverse order, so the mother's server ends before the relay that
    // it talks to.
    await using listening = await relay.listen();
    await using mums = await startServer({ KELVO_MODEL_PROVIDER: 'demo', ...listening.env });
    await mums.json('POST', '/api/onboard', { ownerName: 'Mum', vorlName: 'Juniper' });
    const { invite } = await mums.json<FamilyLink>('POST', '/api/family/invite', {
      childName: 'Sam',
      ageBand: AGE_BANDS[0],
    });

    const { phone, page } = await app.withPip();
    // The relay's answer is spread last, so whatever it supplies itself replaces the two defaults
    // above it.
    phone.network = async ({ url, body }) => ({
      contentType: 'application/json',
      location: '',
      ...(await relay.http(url, { method: 'POST', headers: {}, body, timeoutMs: 0 })),
    });
    await goTo(page, '#/family');
    await press(page, /Join a family/);
    await press(page, 'Paste the code instead');
    await page.getByLabel('The code your parent showed you').fill(invite?.code ?? '');
    await press(page, /^Join$/);
    await press(page, 'Yes, join');
    await shows(page, 'Waiting for');
    // The mother's side goes first, so that the phone can fetch in the same round what she has
    // just changed. The link returned is her view from before the phone's turn; news from the
    // phone shows in it one exchange later.
    const exchange = async () => {
      const { links } = await mums.json<FamilyView>('POST', '/api/family/refresh');
      await askEngine(page, 'POST', '/api/family/refresh', {});
      return links[0];
    };
    const reminders = `/api/family/${(await exchange())?.id}/reminders`;
    await mums.json('POST', reminders, { text: 'Feed the cat', schedule: { kind: 'daily', time: '17:30' } });
    const link = await exchange();
    await shows(page, 'Feed the cat');
    // The reminder has arrived and is on the page, yet nothing may be scheduled before the child
    // allows it.
    expect(phone.scheduled).toEqual([]);

    await press(page, 'Allow');
    await shows(page, 'reminders pop up even when Vorls is closed');
    // The daily time "17:30" has to reach the phone as hour 17 and minute 30.
    await expect
      .poll(() => phone.scheduled)
      .toMatchObject([
        { title: 'Reminder from Mum', body: 'Feed the cat', schedule: { on: { hour: 17, minute: 30 } } },
      ]);

    // Uses the reminder's id from the second exchange, the first one to come after it was made.
    await mums.json('PATCH', `${reminders}/${link?.reminders[0]?.id}`, { status: 'paused' });
    await exchange();
    await expect.poll(() => phone.scheduled).toEqual([]);
  });

  test("it takes over a computer's vorls by its code, stays in step, and rings their alarms", async ({
    skip,
  }) => {
    await using computer = await startServer({ KELVO_MODEL_PROVIDER: 'demo' });
    const { vorl } = await computer.json<{ vorl: Vorl }>('POST', '/api/onboard', {
      ownerName: 'Sam',
      vorlName: 'Juniper',
    });
    const chat = `/api/vorls/${vorl.id}/messages`;
    // Skips only when the machine has no network. With any other error the condition is false, and
    // the error is thrown as usual.
    const pairing = await computer.json<{ code: string }>('POST', '/api/sync/pairing').catch((error) => {
      skip(String(error).includes("isn't on a network"), 'This machine has no network for a phone to be on.');
      throw error;
    });

    const phone = new StandInPhone().withBrain();
    const page = await app.install(phone);
    await page.getByRole('link', { name: 'Bring my vorls from my computer' }).click();
    await press(page, 'Paste the code instead');
    // An unusable code comes first, to see that the form explains itself and still takes a proper
    // one afterwards.
    await connect(page, 'vorls1.not-a-code');
    await page.getByRole('alert').filter({ hasText: /code/ }).waitFor();
    expect(await barriers(page)).toEqual([]);
    const { network } = phone;
    // Only the exchange fails, and every other request goes through. The pairing can therefore
    // succeed while the vorls don't arrive, which is the half-finished state the next heading
    // describes.
    phone.network = async (request) => {
      if (request.url.endsWith(EXCHANGE_PATH)) throw new Error('The Wi-Fi is gone.');
      return network(request);
    };
    // The space and the line break imitate a careless paste and must not spoil the code.
    await connect(page, ` ${codeForHere(pairing.code)}\n`);
    await page.getByRole('heading', { name: 'Your vorls are still coming' }).waitFor();
    await press(page, 'Try again');
    await page.getByRole('alert').filter({ hasText: "Couldn't reach your computer" }).waitFor();
    expect(await barriers(page)).toEqual([]);
    // From here the same button has to finish what was begun, without the code being entered
    // again.
    phone.network = network;
    await press(page, 'Try again');
    await page.getByRole('link', { name: /Juniper/ }).click();

    await write(page, 'Written on the phone');
    const textsOnComputer = async () => JSON.stringify(await computer.json<Message[]>('GET', chat));
    // What is written during a pass waits for the half-minute one.
    await expect.poll(textsOnComputer, { timeout: 60_000 }).toContain('Written on the phone');

    await computer.json('POST', chat, { text: 'Written on the computer' });
    // An hour ahead, 3,600,000 ms, so the alarm is still to come however slowly the test runs. The
    // server gets it as text and the phone must end up with the same moment as a date.
    const at = new Date(Date.now() + 3_600_000);
    const routines = `/api/vorls/${vorl.id}/routines`;
    const schedule = { kind: 'once', at: at.toISOString() };
    const alarm = await computer.json<Routine>('POST', routines, {
      title: 'Tea',
      instructions: '[alarm] Tea',
      schedule,
    });
    // Coming to the front starts no pass while one is under way.
    const afterAGlance = () =>
      expect.poll(() => glanceAway(page).then(() => phone.scheduled), { interval: 250 });
    await afterAGlance().toMatchObject([{ title: 'Juniper', body: '⏰ Tea', schedule: { at } }]);
    await shows(page, 'Written on the computer');

    await goTo(page, `#/m/${vorl.id}/routines`);
    await page.getByRole('switch', { name: 'Tea active' }).waitFor();
    // Opens the form over the list, so that the deletion arrives while the owner is busy with
    // something else.
    await press(page, 'New routine');

    await computer.json('DELETE', `${routines}/${alarm.id}`);
    await afterAGlance().toEqual([]);
    // The open form can hide the list from searches by role. Without includeHidden a switch that
    // is merely covered would count as gone.
    await page
      .getByRole('switch', { name: 'Tea active', includeHidden: true })
      .waitFor({ state: 'detached' });

    // Both arrive in one pass, and the list is empty for a moment.
    await computer.json('DELETE', `/api/vorls/${vorl.id}`);
    await computer.json('POST', '/api/vorls', { vorlName: 'Mo' });
    // The word boundaries keep a link with a longer word such as "More" from counting as Mo.
    const showsMo = () => glanceAway(page).then(() => page.getByRole('link', { name: /\bMo\b/ }).count());
    await expect.poll(showsMo, { interval: 250 }).toBeGreaterThan(0);
  });
});

/**
 * Presses through the confirmation as well. A malformed code gets that far too and is refused only
 * afterwards, so callers look for the outcome themselves.
 */
async function connect(page: Page, code: string): Promise<void> {
  await page.getByLabel('Code from your computer').fill(code);
  await press(page, 'Connect');
  await press(page, 'Yes, connect');
}
