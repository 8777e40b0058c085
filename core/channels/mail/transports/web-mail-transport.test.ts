/*
 * Drives a web mailbox through a real browser against a local site that plays both the feed and
 * the compose page. The single test follows one mailbox in order: the account appears out of the
 * signed-in feed, a long mail is sent, its answer is heard through the feed, and a last send loses
 * its browser. `feed` and `compose` are read at each request, so assigning to them changes what
 * the next visit finds.
 */
import { expect, test } from 'vitest';
import { browsingKelvo } from '../../../../tests/fixtures/browsing-kelvo.ts';
import { chromiumPath } from '../../../../tests/page/chromium.ts';
import { html, webSite } from '../../../../tests/stand-ins/web-site.ts';
import { WEB_ADDRESSES } from '../../../foundation/runtime-config.ts';

/**
 * Two traps stand in this page: the editor's own words match the confirmation, and "Send options"
 * comes before the real button. The press reports how long the editor's text is.
 */
const COMPOSE = `<div role="textbox" contenteditable="true">Message sent? Not yet.</div>
  <button>Send options</button>
  <button onclick="fetch('/sent?' + document.querySelector('div').innerText.length).then(() => document.body.append('Message sent'))">Send</button>`;

test.skipIf(!chromiumPath)(
  'a signed-in web mail becomes an account that sends and hears answers',
  async () => {
    // The capital S shows that the address is normalized, as the account is expected in small
    // letters.
    let feed = '<feed><title>Gmail - Inbox for Sam@gmail.com</title>';
    let compose = COMPOSE;
    await using site = await webSite({
      '/mail/feed/atom': (response) => response.end(feed),
      '/mail/': (response, request) => html(compose)(response, request),
    });
    const { runtime, vorl, pool } = await browsingKelvo(
      {},
      { webAddresses: { ...WEB_ADDRESSES, gmail: site.url } },
    );
    const { mail } = runtime;
    runtime.websiteAccounts.noted = () => ['google.com'];
    runtime.lifecycle.start();
    await expect
      .poll(() => mail.accounts.list(vorl.id))
      .toMatchObject([{ address: 'sam@gmail.com', auth: 'web' }]);
    const { id, address } = mail.accounts.choose(vorl.id);
    expect(await runtime.registry.lookup(vorl.id, 'mail_read')).toBeUndefined();

    const draft = {
      from: { name: '', address },
      to: [{ name: '', address: 'kim+a@friends.test' }],
      cc: [],
      subject: 'Soup & tea',
    };
    // One character more than the address may carry, so the text is typed, and `/sent?1201` proves
    // that it replaced the editor's former words.
    await mail.send(vorl.id, id, 'long', { ...draft, text: 'x'.repeat(1201) });
    expect(site.asked).toContain(
      '/mail/?view=cm&fs=1&tf=1&authuser=sam%40gmail.com&to=kim%2Ba%40friends.test&su=Soup%20%26%20tea',
    );
    expect(site.asked).toContain('/sent?1201');

    feed += `<entry><title>Re: Soup &amp; tea</title><summary>Yes</summary><issued>${new Date().toISOString()}</issued>
    <id>1</id><author><name>Kim</name><email>kim+a@friends.test</email></author></entry>`;
    await mail.checkWatches();
    // The runtime looks too, and may have been quicker.
    await expect
      .poll(() => mail.watches.recentlyHeard(vorl.id), { timeout: 20_000 })
      .toMatchObject([{ heard: { from: 'Kim', snippet: 'Yes' } }]);

    // The browser goes between the press and the confirmation.
    compose = COMPOSE.replace("'Message sent'", "''");
    // Without this, the poll below would be content with the press of the first mail.
    site.asked.length = 0;
    const cutOff = mail.send(vorl.id, id, 'cut', { ...draft, text: 'Hi' }).catch(({ kind }) => kind);
    await expect.poll(() => site.asked.some((path) => path.startsWith('/sent'))).toBe(true);
    await pool.forgetVorl(vorl.id);
    expect(await cutOff).toBe('unsure');
  },
);
