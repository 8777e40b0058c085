/*
 * Has the owner connect mailboxes and a vorl send mail, against local servers for incoming and
 * outgoing mail. All tests share one Kelvo and these servers, but each starts with a new Pip and
 * an empty list of taken mail. That list tells what really went out, while the accounts and
 * messages tell what Kelvo holds and says about it. The brain is given its lines before the
 * message that makes it speak. The server is restarted on the way, once in order and once after
 * being killed in the middle of sending.
 */
import type { Page } from 'playwright-core';
import { beforeAll, beforeEach, describe, expect, test } from 'vitest';
import type { Message } from '../../core/foundation/vocabulary/records.ts';
import {
  dovecotPath,
  MAIL_PASSWORD,
  type MailServers,
  rawMail,
  startMailServers,
} from '../fixtures/mail-servers.ts';
import { chromiumPath } from './chromium.ts';
import { barriers, DESKTOP, kelvoWithFreshPip } from './kelvo-page.ts';

describe.skipIf(!chromiumPath || !dovecotPath)('mail', () => {
  let servers: MailServers;
  // Comes before Kelvo's own start, which is given the certificate of these servers.
  beforeAll(async () => {
    servers = await startMailServers();
    return () => servers[Symbol.asyncDispose]();
  });
  const kelvo = kelvoWithFreshPip(() => ({ NODE_EXTRA_CA_CERTS: servers.certificate, KELVO_BROWSER: 'off' }));
  // Empties the list in place, so what one test sent is not counted in the next.
  beforeEach(() => void servers.taken.splice(0));

  // Reads Pip's id at each call, because every test has another Pip.
  const say = (text: string) => kelvo.server.json('POST', `/api/vorls/${kelvo.pip.id}/messages`, { text });
  const accounts = () => kelvo.server.json('GET', `/api/vorls/${kelvo.pip.id}/mail/accounts`);

  // Chooses the service and fills in every field anew, so it also works for a second try after a
  // refused password.
  async function fillIn(page: Page, address: string, password: string): Promise<void> {
    await page.getByRole('button', { name: 'Another email service' }).click();
    await page.getByLabel('Email address').fill(address);
    await page.getByLabel('Incoming server').fill(servers.imap.host);
    await page.getByLabel('Incoming port').fill(String(servers.imap.port));
    await page.getByLabel('Outgoing server').fill(servers.smtp.host);
    await page.getByLabel('Outgoing port').fill(String(servers.smtp.port));
    await page.getByRole('dialog').getByLabel('Password', { exact: true }).fill(password);
    await page.keyboard.press('Enter');
  }

  test('the owner connects a mailbox in the chat, approves a draft, and hears of the answer', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}`);
    kelvo.brain.calls('connect_account', { service: 'email' });
    await say('Can you do my email?');
    await page.getByRole('button', { name: 'Connect email' }).click();
    await fillIn(page, 'sam@home.test', 'not-this-one');
    await page.getByRole('alert').getByText('Check the email address and password.').waitFor();
    // A refused password leaves no account behind.
    expect(await accounts()).toEqual([]);
    expect(await barriers(page)).toEqual([]);
    await fillIn(page, 'sam@home.test', MAIL_PASSWORD);
    await page.getByText('Email connected').waitFor();

    // The line break in the subject tries to smuggle in a header of its own. The raw mail is
    // checked below for a line that starts with "Bcc:".
    const mail = { to: 'kim@friends.test', subject: 'Lunch\r\nBcc: spy@evil.test', body: 'Soup on Friday?' };
    kelvo.brain.calls('start_task', { title: 'Invite Kim', goal: 'Invite Kim' });
    // Acts only on requests that offer "ask_owner", as the project's do, and only before a tool
    // result has come back. So the mail is drafted once and not again after its result.
    kelvo.brain.answers(({ tools, toolResults }) =>
      tools.includes('ask_owner') && toolResults.length === 0
        ? { toolCalls: [{ name: 'mail_send', input: mail }] }
        : undefined,
    );
    await say('Invite Kim to lunch');
    await page.getByRole('article', { name: 'What the email says' }).getByText('Soup on Friday?').waitFor();
    await page.getByText('kim@friends.test is a new address').waitFor();
    // The draft is on show by now, but nothing may leave before the owner's click.
    expect(servers.taken).toEqual([]);
    await page.getByRole('button', { name: /^(Allow|Send)$/ }).click();
    await page.getByText('Waiting for a reply').waitFor();
    await page.getByText('See what was sent').click();
    expect(servers.taken).toEqual([{ to: ['kim@friends.test'], raw: expect.not.stringMatching(/^Bcc:/im) }]);
    expect(servers.filedAsSent('sam@home.test')).toHaveLength(1);

    // The answer refers to the Message-ID of the mail that was really sent, which is how mail
    // programs tie an answer to its question.
    const References = /^Message-ID: (\S+)/im.exec(servers.taken[0]?.raw ?? '')?.[1] ?? '';
    servers.deliver('sam@home.test', rawMail({ Subject: 'Re: Lunch', References }, 'Friday is fine!'));
    // A start looks for answers at once; otherwise the next look is two minutes away.
    await kelvo.server.stop();
    await kelvo.server.start();
    await page.getByText('Answered', { exact: true }).waitFor();
    // The project that goes on with it may already show the same on a card of its own.
    await page.getByRole('blockquote').getByText('Friday is fine!').waitFor();
    expect(await barriers(page)).toEqual([]);

    const messages = await kelvo.server.json<Message[]>('GET', `/api/vorls/${kelvo.pip.id}/messages`);
    // Both the right and the refused password are looked for in what was printed, sent to the
    // brain, said in the chat and listed as accounts.
    const seen = [
      kelvo.server.printed,
      kelvo.brain.requests.map(({ params }) => params),
      messages,
      await accounts(),
    ];
    expect(JSON.stringify(seen)).not.toMatch(new RegExp(`${MAIL_PASSWORD}|not-this-one`));
  });

  test('the settings add, check and remove an account', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}/settings`, DESKTOP);
    await page.getByRole('button', { name: 'Add an email account…' }).click();
    // The capitals must not keep the address from being recognised as Yahoo's. The form is then
    // filled in for another service, which replaces that choice.
    await page.getByLabel('Email address').fill('sam@YAHOO.com');
    await page.getByRole('button', { name: 'Use that' }).click();
    await page.getByRole('button', { name: 'Yahoo Mail', pressed: true }).waitFor();
    await fillIn(page, 'sam@work.test', MAIL_PASSWORD);
    await page
      .getByRole('region', { name: 'Email', exact: true })
      .getByRole('button', { name: 'Check again' })
      .click();
    await page.getByText('sam@work.test is working').waitFor();
    expect(await barriers(page)).toEqual([]);
    await page.getByRole('button', { name: 'Remove sam@work.test' }).click();
    // Without the exact match this would also fit the button that names the account.
    await page.getByRole('button', { name: 'Remove', exact: true }).click();
    await page.getByText('No email yet').waitFor();
    expect(await accounts()).toEqual([]);
  });

  test('a page that is not encrypted takes no password', async () => {
    const page = await kelvo.open(`#/m/${kelvo.pip.id}/settings`, DESKTOP);
    // Defining the property returns the whole window object, and "&& null" keeps that from being
    // carried out of the browser. It is done before the dialog opens, so the dialog finds the page
    // unencrypted.
    await page.evaluate("Object.defineProperty(globalThis, 'isSecureContext', { value: false }) && null");
    await page.getByRole('button', { name: 'Add an email account…' }).click();
    await page.getByRole('alert').getByText("won't take a password here").waitFor();
    expect(await page.getByRole('dialog').locator('input').count()).toBe(0);
  });

  test.each(['a chat', 'a project'])(
    'killed while a mail of %s goes out, Kelvo neither sends it again nor says it went',
    async (where) => {
      const { imap, smtp } = servers;
      const account = { address: 'sam@killed.test', password: MAIL_PASSWORD, imap, smtp };
      servers.deliver(account.address, rawMail({ Subject: 'Hi' }, 'Hi!'));
      // Kim already stands among the sent mail here, and no step below approves a draft, unlike in
      // the first test, where the address was new.
      servers.deliver(`${account.address}/.Sent`, rawMail({ To: 'Kim <kim@friends.test>' }, 'Hi!'));
      await kelvo.server.json('POST', `/api/vorls/${kelvo.pip.id}/mail/accounts`, account);
      const told: string[] = [];
      // A brain that tries again, in other words, whatever it is told the first time.
      kelvo.brain.answers(({ tools, toolResults }) => {
        // Answers only in the place under test: requests that offer "ask_owner" belong to the
        // project, the others to the chat.
        if (tools.includes('ask_owner') !== (where === 'a project')) return undefined;
        told.push(...toolResults);
        // The count of requests makes each try's text differ, so the second is not a plain repeat
        // of the first.
        const input = { to: 'kim@friends.test', subject: 'Late', body: `Try ${kelvo.brain.requests.length}` };
        return told.length < 2 ? { toolCalls: [{ name: 'mail_send', input }] } : 'I am not sure it went.';
      });
      if (where === 'a project') kelvo.brain.calls('start_task', { title: 'Tell Kim', goal: 'Tell Kim' });
      // Prepared before the message is sent. Kelvo is killed when the mail server has the mail but
      // has not confirmed it, so Kelvo cannot know whether it went.
      const killed = new Promise<void>((resolve) => {
        servers.beforeConfirming = () => kelvo.server.kill().then(resolve);
      });
      await say('Tell kim@friends.test that I am late');
      await killed;
      // Put back before the new start, or another mail would kill Kelvo again.
      servers.beforeConfirming = async () => undefined;
      await kelvo.server.start();

      // The brain must hear of the doubt, the mail server must hold one mail despite the second
      // try, and the chat must show none as sent.
      await expect.poll(() => told[1]).toMatch(/never heard back whether it went out/);
      expect(servers.taken).toHaveLength(1);
      const messages = await kelvo.server.json<Message[]>('GET', `/api/vorls/${kelvo.pip.id}/messages`);
      expect(messages.filter(({ kind }) => kind === 'mail')).toEqual([]);
    },
  );
});
