import { describe, expect, test } from 'vitest';
import type { Vorl } from '../../core/foundation/vocabulary/records.ts';
import { startServer } from '../server.ts';
import { buttonsOf, startSlack } from '../stand-ins/slack.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, startKelvoPage } from './kelvo-page.ts';

const PATIENT = { timeout: 60_000 };

describe.skipIf(!chromiumPath)('Slack', { timeout: 240_000 }, () => {
  test('the owner pairs, chats and approves there, and nobody else can', async () => {
    // Closed in reverse order, so the server goes before the Slack it talks to.
    await using slack = await startSlack();
    await using kelvo = await startKelvoPage(slack.env);
    const { server, brain } = kelvo;
    const { vorl } = await server.json<{ vorl: Vorl }>('POST', '/api/onboard', { ownerName: 'Sam' });
    const texts = () => slack.posts.map(({ text }) => text).join('\n');

    const page = await kelvo.open(`#/m/${vorl.id}/settings`);
    const section = page.getByRole('region', { name: 'Slack' });
    await section.getByText('Connected to Rivers & Co').waitFor();
    await section.getByRole('button', { name: 'Link' }).click();
    // The six digits shown in the settings, written by this user, are what links the account.
    await slack.writes('USAM', await section.getByText(/^\d{6}$/).innerText());
    await section.getByText('Linked to Sam').waitFor();
    expect(await barriers(page)).toEqual([]);

    // The command is asked for once. After that the project's next turn ends it with plain words.
    let hasAsked = false;
    brain.answers(({ kind, tools, words, toolResults }) => {
      if (kind !== 'talk') return undefined;
      if (tools.includes('start_task') && words.includes('Tidy up')) {
        const start = { name: 'start_task', input: { title: 'Tidy', goal: 'Tidy' } };
        // Markdown marks bold with two stars and Slack with one, so the post must read "On *it*."
        return toolResults.length > 0 ? 'On **it**.' : { toolCalls: [start] };
      }
      if (hasAsked || !tools.includes('run_command')) return 'All tidy.';
      hasAsked = true;
      return { toolCalls: [{ name: 'run_command', input: { command: 'ssh -V' } }] };
    });
    await slack.writes('USAM', 'Tidy up');
    await expect.poll(texts, PATIENT).toContain('On *it*.');
    await expect.poll(texts, PATIENT).toContain('wants to:');
    const card = slack.posts.find(({ text }) => text.includes('wants to:'));
    const [allow, deny] = buttonsOf(card);
    // Three presses: a stranger's refusal, the owner's approval, and the owner's refusal when all
    // is decided. Only the second may count, so the project gets done.
    await slack.presses('UEVE', deny);
    await slack.presses('USAM', allow);
    await slack.presses('USAM', deny);
    await expect.poll(texts, PATIENT).toContain('Done: Tidy');
    // `card` was found before the presses, so the same post must have been updated in place, with
    // its buttons gone.
    expect(JSON.stringify(card)).toContain('✅ Allowed');
    expect(buttonsOf(card)).toEqual([]);
    expect(server.printed).toContain('slack action skipped');

    // An owner whom the environment names is still there afterwards.
    const linked = await server.json('GET', '/api/slack');
    // The first try to unlink is answered with the state from before, so the account still seems
    // linked and the page has to explain why. The second try reaches the server.
    await page.route('**/api/slack/owner', (route) => route.fulfill({ json: linked }), { times: 1 });
    await section.getByRole('button', { name: 'Unlink Slack account' }).click();
    await page.getByText('This account is named in SLACK_OWNER_USER_ID').waitFor();
    await section.getByRole('button', { name: 'Unlink Slack account' }).click();
    await section.getByRole('button', { name: 'Link', exact: true }).waitFor();
    expect(await server.stop()).toBe(0);
    // What the server printed may show no token and no failure, even after stopping.
    expect(server.printed).not.toMatch(/xoxb|xapp|ticket|failed/);
  });
});

// Stands outside the suite because it needs no browser, so it also runs where Chromium is missing.
test('without its tokens there is a manifest, and nothing to change', async () => {
  await using server = await startServer({ KELVO_MODEL_PROVIDER: 'demo' });
  expect(await server.json('GET', '/api/slack')).toMatchObject({
    configured: false,
    manifest: { display_information: { name: 'Vorl' } },
  });
  await expect(server.json('POST', '/api/slack/pairing')).rejects.toThrow(/409.*isn't set up/);
});
