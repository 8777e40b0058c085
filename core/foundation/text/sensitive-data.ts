// Spots passwords, keys, card numbers and saved secrets in texts, and blanks them out.

import { openedText } from './opened-text.ts';
import { firstChars } from './text.ts';

export type SensitiveKind = 'saved_secret' | 'api_key' | 'private_key' | 'card_number' | 'ssn' | 'password';

export interface SensitiveFinding {
  kind: SensitiveKind;
  match: string;
}

export const PASSWORD_WARNING =
  "That looks like a password. Anything typed in this chat stays in it, and I can't use it to sign in anywhere. " +
  'To let me use your Gmail, connect it under Settings → Email with an app password (not your usual one): ' +
  "it's kept encrypted and I never see it. To sign in to a website, use Settings → Accounts.";

/** Shorter saved values would be found in harmless words. */
const SHORTEST_SECRET = 6;

const API_KEY = new RegExp(
  [
    'sk-[\\w-]{20,}',
    'AKIA[0-9A-Z]{16}(?!\\w)',
    'ghp_[0-9A-Za-z]{36}(?!\\w)',
    'github_pat_\\w{40,}',
    'xox[abprs]-[0-9A-Za-z-]{10,}',
    'AIza[\\w-]{35}(?![\\w-])',
    'glpat-[\\w-]{20,}',
  ]
    .map((form) => `\\b${form}`)
    .join('|'),
  'g',
);

const KEY_LINE = '(?:(?:[\\r\\n]\\s*|(?:\\\\[nr])+)[\\w+/=]{1,80}|[ \\t][\\w+/=]{40,})';
const KEY_HEADER = '(?:\\s|\\\\[nr])+(?:Proc-Type|DEK-Info): [\\w,-]+';
/** The marker, and the key after it up to its closing marker, or as far as a cut text still has its lines. No sentence is one. */
const PRIVATE_KEY = new RegExp(
  `-----BEGIN (?:[A-Z]+ )*PRIVATE KEY-----(?:(?:${KEY_HEADER})*${KEY_LINE}*(?:\\s|\\\\[nr])*-----END (?:[A-Z]+ )*PRIVATE KEY-----|(?:\\s+[\\w+/=]{40,})*)`,
  'g',
);

const LONG_NUMBER = /\b\d(?:[ -]?\d){12,}\b/g;
/** The ways in which card numbers are written in groups. */
const GROUPED_CARD = /\b(?=(\d{4}([ -]?)\d{4}\2\d{4}\2\d{4}|\d{4}([ -]?)\d{6}\3\d{4,5})\b)/g;
const SOCIAL_SECURITY_NUMBER = /\b\d{3}-\d{2}-\d{4}\b/g;
const WRITTEN_PASSWORD = /(?:password|passwd|pwd)\s*[:=]\s*\S{4,}/gi;

const ISSUED_CARD = /^(?:(?:4\d|5[1-5]|2[2-7]|6\d|35)\d{14}|3[47]\d{13}|3[0689]\d{12})$/;
/** Keys that sites themselves put into the addresses of maps and files. */
const PUBLIC_KEY = /^(?:AKIA|AIza)/;
const PASSWORD_IN_ADDRESS = /[?&;#](?:pw|pass|passw(?:d|ord|ort)|passcode|pin|cvv|cvc)=[^&\s"]{3,}/gi;

/** An IBAN, or a wallet */
const BANK_ACCOUNT =
  /(?<![A-Z\d])(?:[A-Z]{2}\d{2}\s?[A-Z\d]{4}\s?\d{4}\s?\d{4}|0X[\dA-F]{40}|BC1[A-Z\d]{25,})/g;

const DIGIT_RUN = /\d(?:[ -]?\d){8,}/g;
const SECRET_PHRASE =
  /\b(?:password|passcode|passphrase|pin|cvv|cvc|iban|swift|routing number|account number|card number|social security(?: number)?|ssn|api key|secret key|private key|access token|auth token|one[- ]time code|otp|2fa code|login)\b[^.\r\n]{0,24}?(?:\b(?:is|was)\b|[:=])\s*\S{3,}/gi;
const LONG_TOKEN = /[\w-]{20,}/g;

/** "my password for x@y.test is …"; a hyphen counts only beside a blank, unlike in "password-protected". */
const TOLD_PASSWORD =
  /\b(?:password|passcode|passphrase|pwd)\b(?:\s+for\s+[\w.@-]+)?(?:\s*(?:\b(?:is|was)\b|[:=])|\s+-|-(?=\s))\s*["'“‘]?\S{4,}/i;

export function findSensitive(text: string, savedSecrets: string[] = []): SensitiveFinding[] {
  const found: [SensitiveKind, string[]][] = [
    ['saved_secret', savedSecretsIn(text, savedSecrets)],
    ['api_key', text.match(API_KEY) ?? []],
    ['private_key', text.match(PRIVATE_KEY) ?? []],
    ['card_number', cardNumbersIn(text)],
    ['ssn', text.match(SOCIAL_SECURITY_NUMBER) ?? []],
    ['password', text.match(WRITTEN_PASSWORD) ?? []],
  ];
  return found.flatMap(([kind, matches]) => matches.map((match) => ({ kind, match })));
}

/**
 * What an address or a search would carry out of the house, in whichever way it is written there. Addresses are full of
 * long numbers and words, so only what has the exact form of a card or a key counts.
 */
export function findCarried(text: string, savedSecrets: string[] = []): SensitiveFinding[] {
  const written = openedText(text);
  const opened = `${written}\n${written.replace(/(?<=\d{4})(?:[^\w\s-]|_)(?=\d{4})/g, ' ')}`;
  const named = opened.match(PASSWORD_IN_ADDRESS) ?? [];
  // Capitals get lost in the names of servers.
  const lower = savedSecrets.map((secret) => secret.toLowerCase());
  const found = findSensitive(opened, savedSecrets).filter(({ kind, match }) => {
    if (kind === 'card_number') return ISSUED_CARD.test(match.replace(/\D/g, ''));
    return kind !== 'api_key' || (/\d/.test(match) && /[A-Z]/.test(match) && !PUBLIC_KEY.test(match));
  });
  return [
    ...savedSecretsIn(opened.toLowerCase(), lower).map((match) => ({ kind: 'saved_secret' as const, match })),
    ...found,
    ...named.map((match) => ({ kind: 'password' as const, match })),
  ];
}

/** Where money could go, written without blanks. */
export const bankAccountsIn = (text: string): string[] =>
  (text.toUpperCase().match(BANK_ACCOUNT) ?? []).map((account) => account.replace(/\s/g, ''));

export function redact(text: string, savedSecrets: string[] = []): string {
  return findSensitive(text, savedSecrets).reduce(
    (redacted, { kind, match }) => redacted.replaceAll(match, `[redacted ${inWords(kind)}]`),
    text,
  );
}

export const SAVED_SECRET = '[saved secret]';

/** Only saved secrets are replaced, nothing that merely looks like one. */
export function redactSecrets(text: string, savedSecrets: string[]): string {
  return savedSecretsIn(text, savedSecrets).reduce(
    (redacted, secret) => redacted.replaceAll(secret, SAVED_SECRET),
    text,
  );
}

export function findingKinds(findings: SensitiveFinding[]): string {
  return [...new Set(findings.map(({ kind }) => inWords(kind)))].join(', ');
}

/** Wider than `findSensitive`: for texts that are kept or learned from, where a false alarm costs little. */
export function looksSecret(text: string, savedSecrets: string[] = []): boolean {
  return (
    findSensitive(text, savedSecrets).length > 0 ||
    text.search(DIGIT_RUN) >= 0 ||
    text.search(SECRET_PHRASE) >= 0 ||
    (text.match(LONG_TOKEN) ?? []).some(looksLikeKey)
  );
}

/** The start of a text without anything that `looksSecret`. */
export function scrubText(text: string, savedSecrets: string[] = []): string {
  const start = firstChars(text, 4000);
  return findSensitive(start, savedSecrets)
    .reduce((scrubbed, { match }) => scrubbed.replaceAll(match, '[removed]'), start)
    .replace(SECRET_PHRASE, '[removed]')
    .replace(DIGIT_RUN, '[removed]')
    .replace(LONG_TOKEN, (token) => (looksLikeKey(token) ? '[removed]' : token));
}

/** Whether someone types a password into a chat. */
export function looksLikePassword(text: string, savedSecrets: string[] = []): boolean {
  return findSensitive(text, savedSecrets).length > 0 || TOLD_PASSWORD.test(text);
}

function luhnValid(digits: string): boolean {
  const sum = [...digits].reverse().reduce((total, digit, place) => {
    const value = Number(digit) * (place % 2 === 0 ? 1 : 2);
    return total + (value > 9 ? value - 9 : value);
  }, 0);
  return sum % 10 === 0;
}

/**
 * Also as JSON writes them: what goes into tools, and much that comes out, is JSON.
 * The longest first: replacing a value that is part of another would leave the rest readable.
 */
function savedSecretsIn(text: string, savedSecrets: string[]): string[] {
  const secrets = savedSecrets.filter((secret) => secret.length >= SHORTEST_SECRET);
  const written = secrets.flatMap((secret) => [secret, JSON.stringify(secret).slice(1, -1)]);
  return [...new Set(written)].filter((secret) => text.includes(secret)).sort((a, b) => b.length - a.length);
}

/** A date or a security code may stand right beside the number, so a run that is no card may still hold one. */
function cardNumbersIn(text: string): string[] {
  return (text.match(LONG_NUMBER) ?? []).flatMap((run) => {
    const grouped = [...run.matchAll(GROUPED_CARD)].map(([, digits]) => digits as string);
    return isCardNumber(run) ? [run] : grouped.filter(isCardNumber);
  });
}

function isCardNumber(text: string): boolean {
  const digits = text.replace(/\D/g, '');
  return digits.length >= 13 && digits.length <= 19 && luhnValid(digits);
}

function looksLikeKey(token: string): boolean {
  return /\d/.test(token) && /[a-z]/i.test(token);
}

function inWords(kind: SensitiveKind): string {
  return kind.replace('_', ' ');
}
