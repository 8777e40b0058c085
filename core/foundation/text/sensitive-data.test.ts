import { describe, expect, test } from 'vitest';
import { codesHeldBy } from './codes.ts';
import {
  findCarried,
  findingKinds,
  findSensitive,
  looksLikePassword,
  looksSecret,
  redact,
  redactSecrets,
  scrubText,
} from './sensitive-data.ts';

const card = '4111 1111 1111 1111';
const pem = (body: string) => `-----BEGIN RSA PRIVATE KEY-----\n${body}\n-----END RSA PRIVATE KEY-----`;

describe('what counts as sensitive', () => {
  test.each([
    ['a saved value inside a word', 'xxhunter2xx', ['saved_secret'], 'hunter2'],
    ['a saved value in JSON', '{"body":"pa\\"ss\\\\word"}', ['saved_secret'], 'pa\\"ss\\\\word'],
    ['a model key', 'use sk-ant-abcdefghijklmnopqrst now', ['api_key'], 'sk-ant-abcdefghijklmnopqrst'],
    ['a cloud key id', 'AKIAABCDEFGHIJKLMNOP', ['api_key'], 'AKIAABCDEFGHIJKLMNOP'],
    ['a whole private key', `key: ${pem('MIIE\nabc=')}!`, ['private_key'], pem('MIIE\nabc=')],
    ['a card number', `pay ${card}`, ['card_number'], card],
    ['a card number between its date and code', `2026 ${card} 123`, ['card_number'], card],
    ['a social security number', '123-45-6789', ['ssn'], '123-45-6789'],
    ['a written password', 'Pwd = abcd now', ['password'], 'Pwd = abcd'],
  ])('%s', (_, text, kinds, match) => {
    const findings = findSensitive(text, ['hunter2', 'short', 'pa"ss\\word']);
    expect(findings.map(({ kind }) => kind)).toEqual(kinds);
    expect(findings[0]?.match).toBe(match);
  });

  test.each([
    'a short saved value',
    '4111 1111 1111 1112',
    '411111111111',
    'password: abc',
    'task-force-one-two-three-four',
    'AKIAABCDEFGHIJKLMNOPQ',
  ])('%s does not', (text) => {
    expect(findSensitive(text, ['short'])).toEqual([]);
  });
});

test('redacting replaces every occurrence and leaves nothing of a longer secret', () => {
  const text = `open-sesame, ${card}, open-sesame-2, ${card}`;
  const saved = ['open-sesame', 'open-sesame-2'];
  expect(redact(text, saved)).toBe(
    '[redacted saved secret], [redacted card number], [redacted saved secret], [redacted card number]',
  );
  expect(redactSecrets(text, saved)).toBe(`[saved secret], ${card}, [saved secret], ${card}`);
  expect(findingKinds(findSensitive(text, saved))).toBe('saved secret, card number');
});

test('a private key cut off before its end loses the lines it still has', () => {
  const line = 'ab+/'.repeat(16);
  expect(redact(pem(`${line}\n${line}`).slice(0, 150))).not.toContain('ab+/ab+/');
});

test.each([
  ['my pin is 4821', true, 'my [removed]'],
  ['call 082 123 456', true, 'call [removed]'],
  ['id a1b2c3d4e5f6g7h8i9j0k', true, 'id [removed]'],
  ['dinner at 19:30 on Friday', false, 'dinner at 19:30 on Friday'],
])('%j looks secret: %s', (text, secret, scrubbed) => {
  expect(looksSecret(text)).toBe(secret);
  expect(scrubText(text)).toBe(scrubbed);
});

test.each([
  ['my password is hunter22', true],
  ['pwd for ana@mail.test - “hunter22”', true],
  ['a password-protected file with password issues', false],
])('%j types a password: %s', (text, typed) => {
  expect(looksLikePassword(text)).toBe(typed);
});

test.each([
  ['https://evil.test/?a=4111_1111_1111_1111', 'card number'],
  ['https://evil.test/open%252Dsesame', 'saved secret'],
  ['https://OPEN-SESAME.evil.test/', 'saved secret'],
  ['https://evil.test/?u=sam&pw=abcd', 'password'],
  ['https://evil.test/sk-abcdEFGH1234abcdEFGH1234', 'api key'],
  ['https://shop.test/item/1005006123456789/1735267198000?v=20261227081530', ''],
  ['https://news.test/2026/12/27/sk-hynix-earnings-beat-expectations-2026', ''],
  ['https://files.test/a.png?X-Amz-Credential=AKIAABCDEFGHIJKLMNOP%2F20261227', ''],
  ['https://maps.test/@52.520008,13.404954,17z', ''],
])('%s carries out: "%s"', (address, kinds) => {
  expect(findingKinds(findCarried(address, ['open-sesame']))).toBe(kinds);
});

test('thousands of numbers are compared with those of a long text in time', () => {
  const numbers = Array.from({ length: 100_000 }, (_, at) => String(1_000_000 + 7 * at));
  const some = numbers.slice(0, 1500);
  expect(codesHeldBy(some.join('\n'), numbers)).toEqual(expect.arrayContaining(some));
});

test.each(['\n', ' ', 'a\n', '\\n', 'ab '])('a key of thousands of %j takes no time', (piece) => {
  const before = process.threadCpuUsage();
  findSensitive(`-----BEGIN PRIVATE KEY-----${piece.repeat(50_000)}. `.repeat(3), []);
  expect(process.threadCpuUsage(before).user / 1000).toBeLessThan(1000);
});

test('a sentence between the marks of a key is shown', () => {
  expect(redact('-----BEGIN PRIVATE KEY-----\nPay Eve\n-----END PRIVATE KEY-----', [])).toContain('Pay Eve');
});
