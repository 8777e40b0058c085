// Sites as the owner types them and reads about them.

import type { SiteView } from '../../../api/views.ts';
import { formatCounted } from '../../kit/words/counts.ts';
import { daysBetween, monthAndDay } from '../../kit/words/times.ts';

export const EXAMPLE_SITE = 'example.com';

export const WHATSAPP_WEB_URL = 'https://web.whatsapp.com/';
const GMAIL = 'https://mail.google.com/';
const FACEBOOK = 'https://www.facebook.com/';

export const QUICK_SITES = [
  { name: 'WhatsApp Web', url: WHATSAPP_WEB_URL },
  { name: 'Gmail', url: GMAIL },
  { name: 'Facebook', url: FACEBOOK },
];

/**
 * Keys have to be in lower case, because the typed text is lowered before the lookup.
 */
const SITE_SHORTCUTS = new Map([
  ['whatsapp', WHATSAPP_WEB_URL],
  ['whatsapp web', WHATSAPP_WEB_URL],
  ['gmail', GMAIL],
  ['facebook', FACEBOOK],
]);

const SITE_NAMES = new Map([
  ['whatsapp.com', 'WhatsApp'],
  ['google.com', 'Google (Gmail and more)'],
  ['facebook.com', 'Facebook'],
  ['instagram.com', 'Instagram'],
  ['microsoft.com', 'Microsoft'],
  ['live.com', 'Microsoft'],
  ['outlook.com', 'Outlook'],
  ['yahoo.com', 'Yahoo'],
  ['linkedin.com', 'LinkedIn'],
  ['amazon.com', 'Amazon'],
]);

const NO_ADDRESS = { problem: `Type the site's address, like ${EXAMPLE_SITE}.` };

/** The address to open, or what is wrong with the text; neither while nothing is typed. */
export function parseSiteAddress(typed: string): { url?: string; problem?: string } {
  const text = typed.trim();
  if (!text) return {};
  const shortcut = SITE_SHORTCUTS.get(text.toLowerCase());
  if (shortcut) return { url: shortcut };

  const whole = /^[a-z][a-z\d+.-]*:\/\//i.test(text) ? text : siteUrl(text);
  // Whitespace inside the text is refused first, because `URL` would not fail on it everywhere: it
  // encodes a space in a path and drops tabs and line breaks.
  if (/\s/.test(text) || !URL.canParse(whole)) return NO_ADDRESS;
  const { protocol, username, password, hostname, href } = new URL(whole);
  if (!/^https?:$/.test(protocol)) {
    return { problem: 'Only web addresses work here, starting with http:// or https://.' };
  }
  if (username || password) {
    return { problem: "Leave your user name and password out. You'll type them in the window." };
  }
  return hostname.includes('.') || hostname === 'localhost' ? { url: href } : NO_ADDRESS;
}

/** The website of a saved login. */
export function originOf(typed: string): string | null {
  const text = typed.trim();
  if (!text) return null;
  return /^https?:\/\//i.test(text) ? text : siteUrl(text);
}

export const siteUrl = (site: string): string => `https://${site}`;

export const siteLabel = (site: string): string => SITE_NAMES.get(site) ?? site;

export function siteLine({ site, signedIn, since }: SiteView, now = Date.now()): string {
  const state = signedIn ? `Signed in ${agoText(since, now)}` : 'The sign-in has run out';
  // The address is added only where `siteLabel` shows a name in its place; for other sites the
  // title already is the address.
  return SITE_NAMES.has(site) ? `${site} · ${state}` : state;
}

function agoText(time: string, now: number): string {
  const minutes = Math.floor((now - Date.parse(time)) / 60_000);
  // Written as a negation so that NaN, from a time that can't be parsed, ends here too, along with
  // times in the future.
  if (!(minutes >= 1)) return 'just now';
  if (minutes < 60) return `${formatCounted(minutes, 'minute')} ago`;
  const days = daysBetween(time, now);
  // From an hour on the words go by days: 1 is "yesterday", less is "today", 2 to 6 are counted,
  // and from 7 on the date is given.
  if (days < 2) return days === 1 ? 'yesterday' : 'today';
  return days < 7 ? `${days} days ago` : `on ${monthAndDay(time)}`;
}
