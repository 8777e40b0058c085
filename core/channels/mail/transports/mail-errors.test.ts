/*
 * Checks that an unreachable network is a plain connection failure while connecting, but leaves
 * the outcome unsure during a read or write.
 */
import { expect, test } from 'vitest';
import { sendErrorFor } from './mail-errors.ts';

test.each([
  ['connect', 'connect'],
  ['read', 'unsure'],
  ['write', 'unsure'],
])('a send whose network is gone in a %s fails as "%s"', (syscall, kind) => {
  const error = Object.assign(new Error(`${syscall} EHOSTUNREACH`), { code: 'ESOCKET', syscall });
  expect(sendErrorFor(error, { provider: 'custom', host: 'smtp.test' }).kind).toBe(kind);
});
