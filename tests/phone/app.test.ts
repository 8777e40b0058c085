import { describe, expect, test } from 'vitest';
import { chromiumPath } from '../page/chromium.ts';
import { SECRETS, startStandInCloud } from '../stand-ins/cloud.ts';
import {
  askEngine,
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

    // The chat uses two replies: one that starts the project, and one that ends the turn once the
    // tool has answered.
    phone.answers.push(
      call('start_task', { title: 'Cat notes', goal: 'Note the name of the cat.' }).join(''),
      "I'm on it.",
    );
    // Lists give a reply in pieces. The thinking and the opening tag of the tool call are both
    // broken across pieces, so they have to be recognised over the joins.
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
    // The call has to be in the next prompt as a finished turn, with the tool's answer following
    // as a user turn. The line break before the closing tag isn't in the reply above, so the
    // prompt is written anew and not echoed.
    expect(phone.prompts.join()).toMatch(
      /Miso\."\}\}\n<\/tool_call><\|im_end\|>\n<\|im_start\|>user\n<tool_response>/,
    );
    await brainRests(page);

    const chat = page.url();
    // Read before the reload and compared at the end: a start that made a new key, or left a
    // second secret, would fail there.
    const key = phone.secrets.get('kelvo.vaultKey');
    await page.reload();
    await shows(page, "Miso is a lovely name. I'll keep it in mind.");
    await goTo(page, '#/memory');
    await shows(page, ': "My cat is called Miso"');
    await page.goto(`${chat}/routines`);
    await shows(page, "While this phone isn't connected to one, none will run.");
    // Counting doesn't wait for anything, so it comes after a text that shows the page has been
    // drawn.
    expect(await page.getByRole('button', { name: /New routine|Add/ }).count()).toBe(0);
    expect(await page.locator('.phone-notice').count()).toBe(0);
    expect([...phone.secrets.values()]).toEqual([key]);
  });

  test('a vorl that is deleted stays gone, and its chat is not in the next copy', async () => {
    const { phone, page } = await app.withPip();
    await write(page, 'My locker is number 4711');
    await shows(page, 'Hello there!');
    // Juniper gives the next copy something to hold. Finding her but not the locker tells a copy
    // without Pip's chat from one that is merely empty.
    await askEngine(page, 'POST', '/api/vorls', { vorlName: 'Juniper' });
    await page.goto(`${page.url()}/settings`);
    await press(page, /^Delete Pip/);
    await page.getByLabel('Type “Pip” to confirm').fill('Pip');
    await press(page, /^Delete$/);
    await page.getByRole('link', { name: /Juniper/ }).waitFor();

    // Each try leaves the app for a moment again, since the newest copy may still date from before
    // the deletion.
    const nextCopy = () => glanceAway(page).then(() => phone.inNewestCopy(['Juniper', 'My locker is']));
    await expect.poll(nextCopy, { interval: 250 }).toEqual(['Juniper']);
    await page.reload();
    await page.getByRole('link', { name: /Juniper/ }).waitFor();
    expect(await page.getByRole('link', { name: /Pip/ }).count()).toBe(0);
  });

  test("a vorl searches the web through the phone's own requests", async () => {
    const { phone, page } = await app.withPip();
    // The result repeats the query from the address, so "All about oolong" in a prompt shows both
    // that the search went out through the phone and that its result reached the brain.
    phone.network = async ({ url }) => ({
      status: 200,
      contentType: 'text/html',
      location: '',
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
    // The key and the switch have to be read back from storage for the hosted brain to answer now.
    await page.reload();
    await write(page, 'Who is thinking?');
    await shows(page, 'This is vorls in the cloud.');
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
    // A leftover piece of another model. The folder must be empty after the cancelling below, so
    // this has to be gone by then too.
    phone.put('models/Qwen3-4B-Q4_K_M.gguf.1.part', { size: 900_000_000 });
    const page = await app.install(phone);
    await designPip(page);
    // Presses the button and waits for transfer number count. The list starts at 0, so the second
    // download is found at index 1.
    const download = async (count: number) => {
      await press(page, /^Download brain/);
      await expect.poll(() => phone.downloads).toHaveLength(count);
      return phone.downloads[count - 1];
    };

    const first = await download(1);
    expect(first?.url).toMatch(/\/Qwen3-1\.7B-Q4_K_M\.gguf$/);
    // Half of 1,107,000,000 is 553,500,000 bytes, which the page shows as 50%.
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
    // The full size shows that the file came from the second transfer and not from the 600,000,000
    // bytes that the first one reported late.
    expect(phone.files.get('models/Qwen3-1.7B-Q4_K_M.gguf')?.size).toBe(1_107_000_000);
  });
});

/**
 * Builds a tool call as the brain would write it, in four pieces with the opening tag cut in two.
 * Joined, a search for oolong becomes one tag pair around a JSON object with name and arguments.
 * It can stand below the tests because they run only after the whole module has been evaluated.
 */
const call = (name: string, input: object) => [
  '<tool_',
  'call>',
  JSON.stringify({ name, arguments: input }),
  '</tool_call>',
];
