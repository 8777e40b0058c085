import type { Page } from 'playwright-core';
import { describe, expect, test } from 'vitest';
import type { FamilyLink, FamilyView } from '../../core/devices/family/links/link-view.ts';
import { AGE_BANDS } from '../../core/devices/family/policy.ts';
import type { Message, Routine, Vorl } from '../../core/foundation/vocabulary/records.ts';
import { chromiumPath } from '../page/chromium.ts';
import { barriers } from '../page/kelvo-page.ts';
import { startServer } from '../server.ts';
import { SECRETS, startStandInCloud } from '../stand-ins/cloud.ts';
import { StandInRelay } from '../stand-ins/relay.ts';
import {
  brainRests,
  designPip,
  glanceAway,
  goTo,
  meetPip,
  phoneApp,
  press,
  shows,
  write,
} from './phone-app.ts';
import { StandInPhone } from './stand-in-phone.ts';

describe.skipIf(!chromiumPath)('on a phone', () => {
  const app = phoneApp();

  test('a vorl thinks with the brain on the phone, uses a tool, and all is there after a reload', async () => {
    const { phone, page } = await app.withPip();

    phone.answers.push(
      call('start_task', { title: 'Cat notes', goal: 'Note the name of the cat.' }).join(''),
      "I'm on it.",
    );
    phone.projectAnswers.push(
      [
        '<think>A name',
        ' to keep.</think>',
        ...call('remember', { kind: 'fact', content: 'Their cat is called Miso.' }),
      ],
      ['Miso is a lovely name. ', "I'll keep it in mind."],
    );
    await write(page, 'My cat is called Miso');
    await shows(page, "Miso is a lovely name. I'll keep it in mind.");
    expect(phone.prompts.join()).toMatch(
      /Miso\."\}\}\n<\/tool_call><\|im_end\|>\n<\|im_start\|>user\n<tool_response>/,
    );
    await brainRests(page);

    const chat = page.url();
    const key = phone.secrets.get('kelvo.vaultKey');
    await page.reload();
    await shows(page, "Miso is a lovely name. I'll keep it in mind.");
    await goTo(page, '#/memory');
    await shows(page, 'Their cat is called Miso.');
    await page.goto(`${chat}/routines`);
    await shows(page, "While this phone isn't connected to one, none will run.");
    expect(await page.getByRole('button', { name: /New routine|Add/ }).count()).toBe(0);
    expect(await page.locator('.phone-notice').count()).toBe(0);
    expect([...phone.secrets.values()]).toEqual([key]);
  });

  test('a vorl that is deleted stays gone, and its chat is not in the next copy', async () => {
    const { phone, page } = await app.withPip();
    await write(page, 'My locker is number 4711');
    await shows(page, 'Hello there!');
    await askEngine(page, 'POST', '/api/vorls', { vorlName: 'Juniper' });
    await page.goto(`${page.url()}/settings`);
    await press(page, /^Delete Pip/);
    await page.getByLabel('Type “Pip” to confirm').fill('Pip');
    await press(page, /^Delete$/);
    await page.getByRole('link', { name: /Juniper/ }).waitFor();

    const nextCopy = () => glanceAway(page).then(() => phone.inNewestCopy(['Juniper', 'My locker is']));
    await expect.poll(nextCopy, { interval: 250 }).toEqual(['Juniper']);
    await page.reload();
    await page.getByRole('link', { name: /Juniper/ }).waitFor();
    expect(await page.getByRole('link', { name: /Pip/ }).count()).toBe(0);
  });

  test("a vorl searches the web through the phone's own requests", async () => {
    const { phone, page } = await app.withPip();
    phone.network = async ({ url }) => ({
      url,
      status: 200,
      contentType: 'text/html',
      text: `<div class="result"><h2><a href="https://tea.test/">All about ${new URL(url).searchParams.get('q')}</a></h2></div>`,
    });
    phone.answers.push(call('search_web', { query: 'oolong' }).join(''), 'Found it.');
    await write(page, 'Search for oolong');
    await expect.poll(() => phone.prompts.join()).toContain('All about oolong');
  });

  test('the hosted brain, once it is on, answers after a new start too', async () => {
    await using cloud = await startStandInCloud();
    const { page } = await app.withPip();
    await page.route('**/cloud/v1/**', async (route) => {
      const url = route
        .request()
        .url()
        .replace(/^.*\/cloud\/v1\//, cloud.env.KELVO_CLOUD_URL);
      await route.fulfill({ response: await route.fetch({ url }) });
    });
    await askEngine(page, 'PUT', '/api/settings/cloud/key', { key: SECRETS.hosted });
    await askEngine(page, 'PATCH', '/api/settings/cloud', { enabled: true });
    await page.reload();
    await write(page, 'Who is thinking?');
    await shows(page, 'This is vorls in the cloud.');
  });

  test("a guardian's reminder is handed to the phone as soon as the child allows it, and taken back when paused", async () => {
    const relay = new StandInRelay();
    await using listening = await relay.listen();
    await using mums = await startServer({ KELVO_MODEL_PROVIDER: 'demo', ...listening.env });
    await mums.json('POST', '/api/onboard', { ownerName: 'Mum', vorlName: 'Juniper' });
    const { invite } = await mums.json<FamilyLink>('POST', '/api/family/invite', {
      childName: 'Sam',
      ageBand: AGE_BANDS[0],
    });

    const { phone, page } = await app.withPip();
    phone.network = async ({ url, body }) => ({
      url,
      contentType: 'application/json',
      ...(await relay.http(url, { method: 'POST', headers: {}, body, timeoutMs: 0 })),
    });
    await goTo(page, '#/family');
    await press(page, /Join a family/);
    await press(page, 'Paste the code instead');
    await page.getByLabel('The code your parent showed you').fill(invite?.code ?? '');
    await press(page, /^Join$/);
    await shows(page, 'Waiting for');
    const exchange = async () => {
      const { links } = await mums.json<FamilyView>('POST', '/api/family/refresh');
      await askEngine(page, 'POST', '/api/family/refresh', {});
      return links[0];
    };
    const reminders = `/api/family/${(await exchange())?.id}/reminders`;
    await mums.json('POST', reminders, { text: 'Feed the cat', schedule: { kind: 'daily', time: '17:30' } });
    const link = await exchange();
    await shows(page, 'Feed the cat');
    expect(phone.scheduled).toEqual([]);

    await press(page, 'Allow');
    await shows(page, 'reminders pop up even when Vorls is closed');
    expect(phone.scheduled).toMatchObject([
      { title: 'Reminder from Mum', body: 'Feed the cat', schedule: { on: { hour: 17, minute: 30 } } },
    ]);

    await mums.json('PATCH', `${reminders}/${link?.reminders[0]?.id}`, { status: 'paused' });
    await exchange();
    await expect.poll(() => phone.scheduled).toEqual([]);
  });

  test('in a plain browser it is a preview, which keeps its chats', async () => {
    const page = await app.install();
    await meetPip(page);
    await write(page, 'Are you there?');
    await shows(page, 'This is a preview without a brain');
    await page.reload();
    await shows(page, 'Are you there?');
  });

  test("a brain's download shows its progress, leaves nothing when cancelled, and can be begun again", async () => {
    const phone = new StandInPhone();
    phone.put('models/Qwen3-4B-Q4_K_M.gguf.1.part', { size: 900_000_000 });
    const page = await app.install(phone);
    await designPip(page);
    const download = async (count: number) => {
      await press(page, /^Download brain/);
      await expect.poll(() => phone.downloads).toHaveLength(count);
      return phone.downloads[count - 1];
    };

    const first = await download(1);
    expect(first?.url).toMatch(/\/Qwen3-1\.7B-Q4_K_M\.gguf$/);
    first?.grow(1_107_000_000 / 2);
    await shows(page, '50%');
    await press(page, 'Cancel');
    await expect.poll(() => phone.namesIn('models')).toEqual([]);

    const second = await download(2);
    second?.grow(1_107_000_000);
    // The transfer that was cancelled ends only now, and spoils nothing.
    first?.grow(600_000_000);
    first?.end();
    second?.end();
    await shows(page, 'Pip can think!');
    expect(phone.namesIn('models')).toEqual(['Qwen3-1.7B-Q4_K_M.gguf']);
    expect(phone.files.get('models/Qwen3-1.7B-Q4_K_M.gguf')?.size).toBe(1_107_000_000);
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
    const pairing = await computer.json<{ code: string }>('POST', '/api/sync/pairing').catch((error) => {
      skip(String(error).includes("isn't on a network"), 'This machine has no network for a phone to be on.');
      throw error;
    });

    const phone = new StandInPhone().withBrain();
    const page = await app.install(phone);
    await page.getByRole('link', { name: 'Bring my vorls from my computer' }).click();
    await press(page, 'Paste the code instead');
    await connect(page, 'vorls1.not-a-code');
    await page.getByRole('alert').filter({ hasText: /code/ }).waitFor();
    expect(await barriers(page)).toEqual([]);
    await connect(page, ` ${pairing.code}\n`);
    await page.getByRole('link', { name: /Juniper/ }).click();

    await write(page, 'Written on the phone');
    const textsOnComputer = async () => JSON.stringify(await computer.json<Message[]>('GET', chat));
    // What is written during a pass waits for the half-minute one.
    await expect.poll(textsOnComputer, { timeout: 60_000 }).toContain('Written on the phone');

    await computer.json('POST', chat, { text: 'Written on the computer' });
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
    await press(page, 'New routine');

    await computer.json('DELETE', `${routines}/${alarm.id}`);
    await afterAGlance().toEqual([]);
    await page
      .getByRole('switch', { name: 'Tea active', includeHidden: true })
      .waitFor({ state: 'detached' });

    // Both arrive in one pass, and the list is empty for a moment.
    await computer.json('DELETE', `/api/vorls/${vorl.id}`);
    await computer.json('POST', '/api/vorls', { vorlName: 'Mo' });
    const showsMo = () => glanceAway(page).then(() => page.getByRole('link', { name: /\bMo\b/ }).count());
    await expect.poll(showsMo, { interval: 250 }).toBeGreaterThan(0);
  });
});

const call = (name: string, input: object) => [
  '<tool_',
  'call>',
  JSON.stringify({ name, arguments: input }),
  '</tool_call>',
];

/** Asks the engine for what no screen of the phone offers. */
async function askEngine(page: Page, method: string, path: string, json: object): Promise<void> {
  const data = { t: 'api', id: -1, method, path, type: 'application/json', body: JSON.stringify(json) };
  const status = await page.workers()[0]?.evaluate(`new Promise((resolve) => {
    const post = postMessage;
    self.postMessage = (message) => (message.id === -1 ? resolve(message.status) : post(message));
    onmessage({ data: ${JSON.stringify(data)} });
  })`);
  expect(status).toBeLessThan(300);
}

async function connect(page: Page, code: string): Promise<void> {
  await page.getByLabel('Code from your computer').fill(code);
  await press(page, 'Connect');
}
