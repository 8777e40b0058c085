/*
 * Checks that a mail's text is still found when the server's account of its parts is absent, too
 * simple or empty. A fake client with nothing but `fetchAll` stands behind a real `ImapSession`,
 * and in each case `read` has to fall back from the parts to the source.
 */
import type { FetchQueryObject, ImapFlow } from 'imapflow';
import { expect, test } from 'vitest';
import { rawMail } from '../../../../tests/fixtures/mail-servers.ts';
import { ImapSession } from './imap-session.ts';
import { headerOf } from './received-message.ts';

const mixed = { 'Content-Type': 'multipart/mixed; boundary=b' };
const source = Buffer.from(
  rawMail(mixed, '--b\r\n\r\nSoup?\r\n--b\r\nContent-Type: text/html\r\n\r\n<p>Bye\r\n--b--'),
);

test.each([
  ['gives no structure', {}],
  ['takes a mail of several parts for plain text', { bodyStructure: { type: 'text/plain', size: 20 } }],
  [
    'names parts that it then leaves empty',
    { bodyStructure: { type: 'multipart/mixed', childNodes: [{ part: '1', type: 'text/plain', size: 5 }] } },
  ],
])('reads the text of a mail from a server that %s', async (_, answer) => {
  // Answers only what was asked for, as a server does. The third case promises 5 bytes for part 1
  // and delivers none, which makes `isLost` true.
  const fetchAll = async (_range: string, asked: FetchQueryObject) => [
    {
      uid: 7,
      ...(asked.headers && { envelope: {}, headers: source.subarray(0, source.indexOf('\r\n\r\n')) }),
      ...(asked.bodyStructure && answer),
      ...(asked.bodyParts && { bodyParts: new Map([['1', Buffer.from('')]]) }),
      ...(asked.source && { source }),
    },
  ];
  const imap = new ImapSession({ fetchAll } as unknown as ImapFlow);
  const heads = await imap.heads({ folder: 'INBOX', uidValidity: 1, nextUid: 8, count: 1 }, [7]);
  expect((await imap.read(heads)).map(headerOf)).toMatchObject([{ snippet: 'Soup? Bye' }]);
});
