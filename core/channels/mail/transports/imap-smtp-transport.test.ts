/*
 * Runs the whole transport against real IMAP and SMTP servers: logging in, searching, reading,
 * moving, following new mail and sending. The servers are started once and shared, while each test
 * gets a mailbox of its own, so counts and uids start afresh. Mail goes in through `deliver` or
 * `servers.deliver`, and what comes back through a new `ImapSmtpTransport` is compared with it.
 * Certificates are trusted process-wide, so the hooks set them before each test and put them back
 * after it.
 */
import { readFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { getCACertificates, setDefaultCACertificates } from 'node:tls';
import { afterAll, beforeAll, beforeEach, describe, expect, onTestFinished, test } from 'vitest';
import { listenOnFreePort } from '../../../../tests/fixtures/local-server.ts';
import {
  dovecotPath,
  MAIL_PASSWORD,
  type MailServers,
  rawMail,
  startMailServers,
} from '../../../../tests/fixtures/mail-servers.ts';
import { DAY_MS } from '../../../foundation/clock.ts';
import { formatEmail } from '../reading/email-as-text.ts';
import type { MailCursor, MailHeader, MailMessage } from '../transport.ts';
import { ImapSmtpTransport } from './imap-smtp-transport.ts';

// Without a Dovecot on this machine the whole suite is skipped, not failed.
describe.skipIf(!dovecotPath)('against real mail servers', () => {
  // Read before any hook replaces the defaults, so this is the list that gets restored.
  const trusted = getCACertificates();
  let servers: MailServers;
  let address: string;
  let boxes = 0;

  beforeAll(async () => {
    servers = await startMailServers();
  });
  afterAll(() => servers[Symbol.asyncDispose]());
  // The function returned at the end is Vitest's cleanup for the test. `servers` outlives the
  // tests, so what one of them changed there, the mails taken and the `beforeConfirming` hook, is
  // reset here.
  beforeEach(() => {
    setDefaultCACertificates([readFileSync(servers.certificate, 'utf8')]);
    boxes += 1;
    address = `sam${boxes}@home.test`;
    servers.taken.length = 0;
    servers.beforeConfirming = async () => undefined;
    return () => setDefaultCACertificates(trusted);
  });

  // `changes` is spread last, so it can replace either server. Every call builds a new transport:
  // whatever must last from one look to the next has to travel in the cursor.
  function transport(changes = {}, password = MAIL_PASSWORD) {
    const { imap, smtp } = servers;
    return new ImapSmtpTransport(
      { address, username: address, provider: 'fastmail', imap, smtp, ...changes },
      password,
    );
  }
  const deliver = (headers: Record<string, string>, body?: string) =>
    servers.deliver(address, rawMail(headers, body));
  const subjects = ({ headers }: { headers: MailHeader[] }) => headers.map(({ subject }) => subject);
  const look = { sinceDays: 3, limit: 2 };
  // The lone dot is there on purpose: SMTP ends a mail at such a line, so it has to be escaped on
  // the way and arrive as it was. The subject needs encoding for its umlauts.
  const draft = (...to: string[]) => ({
    from: { name: 'Sam Rivers', address },
    to: to.map((one) => ({ name: '', address: one })),
    cc: [],
    subject: 'Grüße',
    text: 'One\n.\nTwo',
  });

  test('logs in over TLS and STARTTLS, and tells what is wrong otherwise', async () => {
    await transport().verify();
    await transport({ imap: servers.imapStartTls }).verify();
    // Turns the rejection into “kind: message”, so that one pattern checks both.
    const problemOf = (failing: ImapSmtpTransport) =>
      failing.verify().catch(({ kind, message }) => `${kind}: ${message}`);

    expect(await problemOf(transport({}, 'wrong'))).toMatch(/^login: Fastmail needs an app password/);
    expect(await problemOf(transport({ imap: { ...servers.imap, port: 1 } }))).toMatch(
      /^connect: .* refused/,
    );
    // Here `secure` asks for TLS from the first byte, but these ports begin in plain text and
    // expect STARTTLS. That has to be told apart from a certificate that isn't trusted, which
    // comes next.
    for (const wrongPort of [
      { imap: { ...servers.imapStartTls, secure: true } },
      { smtp: { ...servers.smtp, secure: true } },
    ])
      expect(await problemOf(transport(wrongPort))).toMatch(
        /^secure: .* doesn't offer an encrypted connection/,
      );
    // With the usual certificates back, the test servers' own one is unknown. Sending must refuse
    // it just as `verify` does.
    setDefaultCACertificates(trusted);
    expect(await problemOf(transport())).toMatch(/^secure: I couldn't trust/);
    await expect(transport().send(draft('kim@friends.test'))).rejects.toMatchObject({ kind: 'secure' });
  });

  test("a server that hangs up is trouble with the account, told in Kelvo's words", async () => {
    const rude = await serverThatSays('');
    // Only one side is replaced each time, so the other still answers and the failure must come
    // from the rude one.
    for (const side of ['imap', 'smtp']) {
      await expect(transport({ [side]: rude }).verify()).rejects.toMatchObject({
        kind: 'connect',
        message: expect.stringMatching(/^127.0.0.1 closed the connection before it had answered\./),
      });
    }
  });

  test('searches, reads without marking, marks and moves', async () => {
    deliver({ Subject: 'Lunch', Date: new Date(Date.now() - 5000).toUTCString() }, 'Soup on Friday?');
    deliver(
      {
        ...{ Subject: 'Bill', From: 'shop@store.test' },
        ...{ 'List-Unsubscribe': '<mailto:x@store.test>', 'List-Id': 'Shop <news.store.test>' },
      },
      'Due Friday',
    );
    const mail = transport();
    expect(subjects(await mail.search({ limit: 5 }))).toEqual(['Bill', 'Lunch']);
    expect(subjects(await mail.search({ limit: 5, from: 'store' }))).toEqual(['Bill']);
    // The quote and line break must not end the search command and begin another. A refusal and an
    // empty result both pass; the search after it shows that the two mails are still there.
    expect(
      subjects(await mail.search({ limit: 5, words: ['x"\r\nA1', 'DELETE'] }).catch(() => ({ headers: [] }))),
    ).toEqual([]);
    const found = await mail.search({ limit: 5 });
    expect(found.headers).toMatchObject([
      { isNewsletter: true, list: 'news.store.test' },
      { isNewsletter: false, list: undefined },
    ]);
    // “Friday” stands in both mails and “soup” only in one. If either word were enough, the newer
    // “Bill” would come first.
    const [{ ref }] = (await mail.search({ limit: 5, words: ['friday', 'soup'] })).headers as [MailHeader];
    expect(await mail.fetch(ref)).toMatchObject({
      subject: 'Lunch',
      parts: [{ text: 'Soup on Friday?\n' }],
    });
    // Both are still unread although one has just been fetched, so reading leaves no mark.
    expect(subjects(await mail.search({ limit: 5, unread: true }))).toHaveLength(2);
    // `fetchNew` gives the oldest first, unlike `search`: the lunch, then the newsletter.
    expect((await mail.fetchNew('INBOX', null, look)).headers.map(({ automated }) => automated)).toEqual([
      false,
      true,
    ]);
    expect(await mail.writtenTo(['kim@friends.test'])).toEqual([]);

    // The second call names only `seen`, so `flagged` must survive it.
    await mail.setFlags(ref, { seen: true, flagged: true });
    await mail.setFlags(ref, { seen: false });
    expect(await mail.header(ref)).toMatchObject({ seen: false, flagged: true });
    // A uid means something only together with its `uidValidity`. With another one the mail counts
    // as gone, whatever now has that uid.
    expect(await mail.header({ ...ref, uidValidity: 1 })).toBeNull();
    // The move hands back a new ref, uid 1 in the still empty Trash. The old ref leads nowhere
    // afterwards: moving it again is refused and fetching it gives null.
    expect(await mail.move(ref, { role: 'trash' })).toMatchObject({ folder: 'Trash', ref: { uid: 1 } });
    expect(subjects(await mail.search({ limit: 5, folder: 'bin' }))).toEqual(['Lunch']);
    await expect(mail.move(ref, { role: 'archive' })).rejects.toMatchObject({ kind: 'missing' });
    expect(await mail.fetch(ref)).toBeNull();
  });

  // True where the head leaves doubt about the sender: two addresses, two From lines, words left
  // over after the address, a space before the colon, or a failed DMARC check, here on a folded
  // line. An address inside a quoted name isn't enough by itself, as the first case shows.
  test.each<[Record<string, string>, boolean]>([
    [{ From: '"Kim <kim@friends.test> by way of the choir" <choir@friends.test>' }, false],
    [{ From: 'kim@friends.test, eve@evil.test' }, true],
    [{ From: '<kim@friends.test> <eve@evil.test>' }, true],
    [{ From: '"Kim <kim@friends.test>\r\nFrom: Eve <eve@evil.test>' }, true],
    [{ From: 'Kim <kim@friends.test> eve@evil.test' }, true],
    [{ From: 'kim@friends.test <kim@friends.test>' }, false],
    [{ 'From ': 'Eve <eve@evil.test>', From: 'Kim <kim@friends.test>' }, true],
    [{ 'Authentication-Results': 'mx.home.test; spf=fail;\r\n dmarc=fail (p=none)' }, true],
  ])('of a mail with %j it is known that it may be forged: %s', async (head, maybeForged) => {
    deliver(head, 'Hello');
    expect((await transport().search({ limit: 1 })).headers).toMatchObject([{ maybeForged }]);
  });

  test('knows what somebody wrote last, also once that is archived', async () => {
    for (const [Subject, From] of [
      ['Offer', 'Rui <rui@x.test>'],
      ['Hello', 'rui@x.test.evil'],
      ['Any news?', 'rui@x.test'],
    ] as const)
      deliver({ Subject, From }, `${Subject} Yes`);
    const mail = transport();
    const [{ ref }] = (await mail.search({ limit: 1, words: ['offer'] })).headers as [MailHeader];
    await mail.move(ref, { role: 'archive' });
    // Both folders count, newest first. An address that never wrote, such as Tom's, adds nothing
    // and is no error.
    const found = await mail.lastFrom(['rui@x.test', 'tom@x.test'], { sinceDays: 3, limit: 5 });
    expect(found).toMatchObject([
      { subject: 'Any news?', parts: [{ text: 'Any news? Yes\n' }] },
      { subject: 'Offer', parts: [{ text: 'Offer Yes\n' }] },
    ]);
  });

  test('gives each new mail once: the newest first, and the backlog after it', async () => {
    // It arrived nine days ago, outside the three days of `look`. The first look therefore shows
    // nothing, yet its cursor already stands at uid 1.
    servers.deliver(address, rawMail({ Subject: 'Old' }), new Date(Date.now() - 9 * DAY_MS));
    const first = await transport().fetchNew('INBOX', null, look);
    const after = (cursor: MailCursor) => transport().fetchNew('INBOX', cursor, look);
    expect(first).toMatchObject({ headers: [], cursor: { uid: 1, gap: null } });

    // These get uids 2 to 6. With a limit of 2 the next look gives D and E and keeps A to C as the
    // gap. Then F takes one place and C, the newest of the gap, the other. A and B follow, and
    // after them nothing.
    for (const Subject of ['A', 'B', 'C', 'D', 'E']) deliver({ Subject });
    const second = await after(first.cursor);
    deliver({ Subject: 'F' });
    const third = await after(second.cursor);
    const fourth = await after(third.cursor);
    const looks = [second, third, fourth, await after(fourth.cursor)];
    expect(looks.map(subjects)).toEqual([['D', 'E'], ['C', 'F'], ['A', 'B'], []]);
    // Mails that `wants` turns down are passed over for good: the gap is null although only one of
    // six was given.
    const wants = ({ subject }: MailHeader) => subject === 'B';
    const wanted = await transport().fetchNew('INBOX', first.cursor, { ...look, limit: 9, wants });
    expect(wanted).toMatchObject({ headers: [{ subject: 'B', snippet: 'Hello.' }], cursor: { gap: null } });
    // Under another `uidValidity` the 99 means nothing. Taken at its word it would hide every mail
    // here, so the look starts over with the newest two.
    const renumbered = { uidValidity: 1, uid: 99, gap: null };
    expect(subjects(await after(renumbered))).toEqual(['E', 'F']);
  });

  // The x closes the number: without it, the boundary b1 would be the beginning of b10 and could
  // be taken for it.
  const nested = (depth: number): string =>
    depth === 0
      ? '\r\nAt the bottom'
      : `Content-Type: multipart/mixed; boundary=b${depth}x\r\n\r\n--b${depth}x\r\n${nested(depth - 1)}\r\n--b${depth}x--`;
  // Each part brings its own headers, or an empty line for none. The closing `--b--` is left out,
  // so these mails also test a missing end.
  const parts = (...each: string[]) =>
    rawMail(
      { 'Content-Type': 'multipart/mixed; boundary=b' },
      each.map((part) => `--b\r\n${part}\r\n`).join(''),
    );

  // The empty line after the first `--a` means a part without headers, which counts as plain text.
  const alternative = (words: string, other: string) =>
    `Content-Type: multipart/alternative; boundary=a\r\n\r\n--a\r\n\r\n${words}\r\n--a\r\n${other}\r\n--a--`;
  // The summary is folded: the line break and one space go, the second space stays, and `\,`
  // stands for a comma. That gives “Lunch, with Kim”.
  const invitation = [
    ...['BEGIN:VCALENDAR', 'METHOD:REQUEST', 'BEGIN:VEVENT', 'SUMMARY:Lunch\\, with', '  Kim'],
    ...['DTSTART;TZID=Europe/Berlin:20270304T120000', 'DTEND;TZID=Europe/Berlin:20270304T130000'],
    ...['ORGANIZER;CN="Kim Lee":mailto:kim@x.test', 'DESCRIPTION:Soup', 'BEGIN:VALARM', 'END:VALARM'],
    ...['END:VEVENT', 'END:VCALENDAR'],
  ].join('\r\n');

  // The noise runs through all 256 byte values, since 37 is odd, and is the same on every run. The
  // photo takes 2,000,000 characters, more than the 1,500,000 bytes that `EXTENTS` allows, so its
  // text can only be found by asking for the parts separately. For 1,500 levels it's enough that
  // the head is still readable.
  test.each<[what: string, raw: string | Buffer, told: RegExp]>([
    ['no headers', '\r\nJust words', /\(unknown sender\).*Just words/s],
    ['noise', Buffer.from(Array.from({ length: 5000 }, (_, at) => (at * 37) % 256)), /unknown sender/],
    [
      'Latin-1',
      Buffer.from(
        rawMail(
          { Subject: '=?koi8-r?B?8NLJ18XU?=', 'Content-Type': 'text/plain; charset=iso-8859-1' },
          'Grüße',
        ),
        'latin1',
      ),
      /Привет.*Grüße/s,
    ],
    [
      'Latin-1 in its head',
      Buffer.from(rawMail({ Subject: 'Größe', From: 'Jörg <j@x.test>' }), 'latin1'),
      /Jörg <j@x.test>.*Größe/s,
    ],
    ['an unknown character set', rawMail({ 'Content-Type': 'text/plain; charset=x-moon' }), /Hello/],
    ['a group of recipients', rawMail({ To: 'Team: a@x.test, b@x.test;' }), /To: a@x.test, b@x.test/],
    ['parts within parts', `Subject: Deep\r\n${nested(30)}`, /At the bottom/],
    ['too many parts', `Subject: Deep\r\n${nested(1500)}`, /Subject: Deep/],
    [
      'empty parts, files, and no end',
      parts(
        '',
        '\r\nWords',
        'Content-Type: image/png; name=logo.png\r\nContent-ID: <1>\r\n\r\nx',
        'Content-Type: application/pdf; name=bill.pdf\r\n\r\nx',
      ),
      /yet\): bill.pdf \(\d+ bytes\)\n<email>\nWords/,
    ],
    [
      'a big photo before its text',
      parts(
        `Content-Type: image/jpeg; name=a.jpg\r\nContent-Transfer-Encoding: base64\r\n\r\n${'AAAA'.repeat(500_000)}`,
        'Content-Type: text/plain; charset=utf-8\r\nContent-Transfer-Encoding: base64\r\n\r\nR3LDvMOfZQ==',
      ),
      /a\.jpg.*<email>\nGrüße\n/s,
    ],
    [
      "a list's footer and a forwarded mail after its text",
      parts(
        alternative('Hello all', 'Content-Type: text/html\r\n\r\n<p>Hello <b>all'),
        'Content-Type: text/html\r\n\r\n<p>Unsubscribe',
        'Content-Type: message/rfc822\r\n\r\nFrom: Al <al@x.test>\r\nSubject: Old\r\n\r\nOld words',
      ),
      /<email>\nHello all\n\nUnsubscribe\n\nFrom: Al <al@x.test>\nSubject: Old\n\nOld words\n/,
    ],
    [
      'nothing but an invitation',
      rawMail({ 'Content-Type': 'text/calendar; method=REQUEST' }, invitation),
      /<email>\nInvitation: Lunch, with Kim\nWhen: 2027-03-04 12:00 to 13:00 \(Europe\/Berlin\)\nFrom: Kim Lee <kim@x.test>\n\nSoup\n/,
    ],
    [
      'nothing to read without a key',
      rawMail({ 'Content-Type': 'application/pkcs7-mime; name=smime.p7m' }, 'AAAA'),
      /<email>\n\(It is encrypted/,
    ],
    [
      'an invitation in words too',
      parts(alternative('Come to lunch', `Content-Type: text/calendar\r\n\r\n${invitation}`)),
      /<email>\nInvitation: Lunch, with Kim\nWhen: 2027-03-04 .*\n[\s\S]*\n\nCome to lunch\n<\/email>/,
    ],
    [
      '700,000 characters',
      rawMail({}, 'Many words here.\r\n'.repeat(44_000)),
      /and 59[12],\d{3} more characters/,
    ],
  ])('reads a mail with %s', async (_, raw, told) => {
    // Delivered as it stands, since `deliver` would wrap it in `rawMail` and add headers. The
    // mailbox is new, so the first header belongs to this mail.
    servers.deliver(address, raw);
    const [{ ref }] = (await transport().fetchNew('INBOX', null, look)).headers as unknown as [MailHeader];
    expect(formatEmail('id', (await transport().fetch(ref)) as MailMessage, null)).toMatch(told);
  });

  test('dates a mail by its arrival when its own date is unreadable, and while it is new', async () => {
    // Cut to whole seconds, because IMAP keeps arrival times without fractions.
    const date = `${new Date(Date.now() - DAY_MS).toISOString().slice(0, 19)}.000Z`;
    servers.deliver(address, rawMail({ Date: 'sometime' }), new Date(date));
    expect((await transport().search({ limit: 1 })).headers).toMatchObject([{ date }]);
    // This date is readable, but decades off. For new mail the arrival counts all the same.
    servers.deliver(address, rawMail({ Date: 'Thu, 1 Jan 1970 00:00:00 +0000' }), new Date(date));
    const { headers } = await transport().fetchNew('INBOX', null, look);
    expect(headers).toMatchObject([{ date }, { date }]);
  });

  test('sends, names who was turned down, and files the very same mail in Sent', async () => {
    const result = await transport().send(draft('kim@friends.test', 'nobody@friends.test'));
    expect(result).toMatchObject({ rejected: ['nobody@friends.test'], unfiled: false });
    expect(servers.taken).toEqual([
      { to: ['kim@friends.test'], raw: expect.stringContaining(result.messageId) },
    ]);
    // The filed copy has to be the bytes that were sent, apart from line ends. A mail built a
    // second time could differ, for instance in its `messageId`.
    expect(servers.filedAsSent(address)).toEqual([servers.taken[0]?.raw.replaceAll('\r', '')]);
    // The filed mail still names both recipients, also the one that was turned down.
    expect((await transport().fetchNew('Sent', null, look)).headers).toMatchObject([
      { to: [{ address: 'kim@friends.test' }, { address: 'nobody@friends.test' }] },
    ]);
    const sentTo = async (called: string) =>
      (await transport().fetchNew('Sent', null, { ...look, called })).headers.length;
    expect([await sentTo('kim'), await sentTo('eve')]).toEqual([1, 0]);
    // The second address is the tail of the first, so a match on part of an address would wrongly
    // report it too.
    const asked = ['kim@friends.test', 'im@friends.test'];
    expect(await transport().writtenTo(asked)).toMatchObject([{ address: 'kim@friends.test' }]);
    // With its only recipient turned down, nothing was sent, so this is an error and not a list of
    // `rejected`.
    await expect(transport().send(draft('nobody@friends.test'))).rejects.toThrow(
      "The server wouldn't take that email",
    );
    // The mail has gone out by the time filing fails. A rejection would pass for “not sent” and
    // invite a second copy, so the result only says `unfiled`.
    expect(
      await transport({ imap: { ...servers.imap, port: 1 } }).send(draft('kim@friends.test')),
    ).toMatchObject({ unfiled: true });
  });

  test('a send that breaks off is unsure, one that never began is not', async () => {
    // The line is cut after the server took the mail and before it said so. Nobody can tell
    // whether it went out, so the kind differs from a failed connection, after which trying again
    // can't send it twice.
    servers.beforeConfirming = async () => servers.cutOff();
    await expect(transport().send(draft('kim@friends.test'))).rejects.toMatchObject({ kind: 'unsure' });
    const closed = transport({ smtp: { ...servers.smtp, port: 1 } });
    await expect(closed.send(draft('kim@friends.test'))).rejects.toMatchObject({ kind: 'connect' });
    // The refusal comes as the greeting, before any mail was handed over, and the server's words
    // are passed on.
    const busy = transport({ smtp: await serverThatSays('421 Try later\r\n') });
    await expect(busy.send(draft('kim@friends.test'))).rejects.toThrow('The mail server said: 421 Try later');
  });
});

/** And then hangs up. */
async function serverThatSays(greeting: string) {
  // `resume` throws away what the client sends; left unread, it would keep the socket from closing
  // properly.
  const server = createServer((socket) => socket.resume().end(greeting));
  // Works only while a test is running, so call this function from inside one.
  onTestFinished(() => void server.close());
  return { host: '127.0.0.1', port: await listenOnFreePort(server), secure: false };
}
