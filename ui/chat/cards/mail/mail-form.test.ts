/*
 * Checks which message the mail form gives for a wrong field, and how a port decides the secure
 * flag.
 */
import { expect, test } from 'vitest';
import { mailFormProblem, mailServer } from './mail-form.ts';

const custom = {
  provider: 'custom',
  address: 'ada@post.test',
  password: 'secret',
  label: '',
  displayName: '',
  imapHost: 'imap.post.test',
  imapPort: '993',
  smtpHost: 'smtp.post.test',
  smtpPort: '587',
};

// Each row is laid over the valid custom form. The first changes nothing and must pass, so the
// message in a later row is due to its own change. The last shows that empty servers matter to
// "custom" alone.
test.each([
  [{}, null],
  [{ address: 'ada@post' }, 'Type your email address.'],
  [{ address: 'ada post@a.test' }, 'Type your email address.'],
  [{ password: ' ' }, 'Type your password.'],
  [{ password: ' ', provider: 'gmail' }, 'Paste the app password.'],
  [{ imapPort: '70000' }, 'Fill in the incoming server.'],
  [{ smtpHost: '' }, 'Fill in the outgoing server.'],
  [{ smtpHost: '', provider: 'gmail' }, null],
])('with %o the form says %s', (change, problem) => {
  expect(mailFormProblem({ ...custom, ...change })).toBe(problem);
});

test('the port tells whether a connection begins encrypted', () => {
  // A refused port would give undefined here, which equals neither true nor false, so the test
  // would fail.
  const secure = (port: string, protocol: 'imap' | 'smtp') => mailServer('h', port, protocol)?.secure;
  expect([secure('993', 'imap'), secure('143', 'imap')]).toEqual([true, false]);
  expect([secure('465', 'smtp'), secure('587', 'smtp')]).toEqual([true, false]);
});
