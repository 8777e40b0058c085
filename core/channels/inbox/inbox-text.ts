// Strangers' words as the inbox may keep and show them, and who is who. What isn't text reads as empty.

import { redact } from '../../foundation/text/sensitive-data.ts';
import { MAIL_ADDRESS } from '../../foundation/text/sites.ts';
import { collapseSpaces, firstChars, truncate, withoutAccents } from '../../foundation/text/text.ts';
import { withoutUnseen } from '../../foundation/text/unseen.ts';

/** No pattern runs over more than this. */
const LONGEST_READ = 2000;

const WEB_ADDRESS = /\b(?:https?:\/\/|www\.)[^\s<>"')\]]*/gi;
const CODE_AFTER_ITS_NAME = /\b(?:code|otp|pin|passcode|token)\b\D{0,24}?\b\d{4,10}\b/gi;
const CODE_BEFORE_ITS_NAME = /\b\d{4,10}(?=\s+(?:is|as)\s+your\b[^.]{0,30}?\b(?:code|pin|otp|passcode)\b)/gi;
const EMAIL_ADDRESS = new RegExp(MAIL_ADDRESS, 'u');

export const UNKNOWN_SENDER = 'unknown';

function startOf(value: unknown): string {
  return typeof value === 'string' ? firstChars(value, LONGEST_READ) : '';
}

/** In lower case and without accents. */
export function foldText(text: string): string {
  return text
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .toLowerCase();
}

/** One line without what is invisible, and without secrets, links and one-time codes. */
function cleanInboxText(value: unknown): string {
  const visible = withoutUnseen(startOf(value).replace(/\p{Cc}/gu, ' '));
  return collapseSpaces(
    redact(visible)
      .replace(WEB_ADDRESS, '[link]')
      .replace(CODE_AFTER_ITS_NAME, '[code]')
      .replace(CODE_BEFORE_ITS_NAME, '[code]'),
  );
}

export function clipInboxText(value: unknown, length: number): string {
  return truncate(cleanInboxText(value), length);
}

/** The first email address in a text, or the phone number that it is; else "". */
export function addressOf(value: unknown): string {
  const text = startOf(value).trim();
  const [email] = text.match(EMAIL_ADDRESS) ?? [];
  if (email) return firstChars(email.toLowerCase(), 120);
  const number = /^[\d ()+.-]{6,24}$/.test(text) ? text.replace(/[^\d+]/g, '') : '';
  return /^\+?\d{6,15}$/.test(number) ? number : '';
}

/** What a sender is known by: an address or number wins over a name. A chat can be called like anybody's address. */
export function inboxSenderKey(from: unknown, address?: unknown): string {
  return addressOf(address) || nameKey(startOf(from)) || UNKNOWN_SENDER;
}

/** Without letters and digits, "❤️" and "👑" are still two people, and so are “𝖬𝗎𝗆” and “Mum”. */
function nameKey(name: string): string {
  const letters = withoutAccents(name)
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ');
  return firstChars(letters.trim() || collapseSpaces(withoutUnseen(name).replace(/\p{P}/gu, ' ')), 100);
}

export function senderName(from: unknown, address?: unknown): string {
  const name = clipInboxText(from, 80);
  if (name && !EMAIL_ADDRESS.test(name)) return name;
  const [beforeTheAt] = addressOf(address).split('@');
  return truncate(beforeTheAt || name || 'Someone', 80);
}
