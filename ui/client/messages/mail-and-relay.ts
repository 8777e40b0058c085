// Cards about mail that a vorl sent or awaits, and about what vorls pass to one another.

import { isRecord } from '../../../core/foundation/text/json.ts';
import {
  type HeardMail,
  MAIL_NEWS,
  type MailCardData,
  type MailCardWatch,
} from '../../../core/foundation/vocabulary/cards/mail-card.ts';
import type { PreviewedMail } from '../../../core/foundation/vocabulary/cards/mail-preview.ts';
import { RELAY_KINDS, type RelayCardData } from '../../../core/foundation/vocabulary/cards/relay-card.ts';
import type { Message } from '../../../core/foundation/vocabulary/records.ts';
import type { Stored } from '../../../core/foundation/vocabulary/stored.ts';
import { nonBlankText, oneOf, textsIn } from './values.ts';

export interface MailItem {
  from: string;
  subject: string;
  snippet: string;
  date: string;
  /** Nobody wrote it: an out-of-office answer or a receipt. */
  automated: boolean;
}

export interface WatchStatus {
  text: string;
  tone: 'waiting' | 'done' | 'quiet';
}

export interface MailCardView {
  kind: 'sent' | (typeof MAIL_NEWS)[number];
  /** The card's small heading. */
  note: string;
  title: string;
  email: PreviewedMail | null;
  heard: MailItem | null;
  status: WatchStatus | null;
  /** Addresses that the mail server refused. */
  rejected: string[];
  reason: string | null;
}

export function mailCardView(
  { text, data }: Pick<Message<'mail'>, 'text' | 'data'>,
  locale?: string,
): MailCardView {
  const kind = oneOf(MAIL_NEWS, data.news) ?? 'sent';
  const heard = readMailItem(data.heard);
  const card: Omit<MailCardView, 'note'> = {
    kind,
    title: text,
    email: null,
    heard: null,
    status: null,
    rejected: [],
    reason: null,
  };
  switch (kind) {
    case 'reply':
      return {
        ...card,
        note: heard?.automated ? 'An automatic message came back' : 'Reply received',
        heard,
      };
    case 'from':
      return { ...card, note: 'New email', heard };
    case 'expired':
      return { ...card, note: 'No answer' };
    case 'unseen':
      return { ...card, note: 'Stopped waiting' };
    case 'waiting': {
      const status = mailWatchStatus(data.watch, nonBlankText(data.subject) ?? 'it', locale);
      return { ...card, note: 'Waiting for an email', status, reason: nonBlankText(data.note) };
    }
    case 'sent':
      return {
        ...card,
        note: data.reply === true ? 'Reply sent' : 'Email sent',
        email: mailPreview(data),
        status: mailWatchStatus(data.watch, 'a reply', locale),
        rejected: textsIn(data.rejected),
      };
  }
}

/** How the wait for an answer stands. */
function mailWatchStatus(value: unknown, awaited: string, locale?: string): WatchStatus | null {
  if (!isRecord(value)) return null;
  const watch: Stored<MailCardWatch> = value;
  switch (watch.status) {
    case 'watching': {
      const until = nonBlankText(watch.until);
      const end = until ? ` · until ${mailDate(until, locale)}` : '';
      return { text: `Waiting for ${awaited}${end}`, tone: 'waiting' };
    }
    case 'heard':
      return { text: 'Answered', tone: 'done' };
    case 'expired':
      return { text: 'Nothing more came, so I stopped waiting', tone: 'quiet' };
    case 'stopped':
      return { text: 'Stopped waiting', tone: 'quiet' };
    default:
      return null;
  }
}

function mailPreview(data: Stored<MailCardData>): PreviewedMail | null {
  const to = textsIn(data.to);
  const body = textOf(data.body);
  if (to.length === 0 && !body) return null;
  const headers: PreviewedMail['headers'] = [
    { label: 'From', value: textOf(data.from) },
    { label: 'To', value: to.join(', ') },
    { label: 'Cc', value: textsIn(data.cc).join(', ') },
    { label: 'Subject', value: textOf(data.subject) },
  ];
  return { headers: headers.filter(({ value }) => value), notes: [], body, more: null, hidden: null };
}

function readMailItem(value: unknown): MailItem | null {
  if (!isRecord(value)) return null;
  const mail: Stored<HeardMail> = value;
  const from = nonBlankText(mail.from) ?? nonBlankText(mail.fromAddress);
  const snippet = textOf(mail.snippet);
  if (!from && !snippet) return null;
  return {
    from: from ?? 'Someone',
    subject: textOf(mail.subject),
    snippet,
    date: textOf(mail.date),
    automated: mail.automated === true,
  };
}

/** "Tue 29 Sept"; a text that is no date stays as it is. */
export function mailDate(text: string, locale?: string): string {
  const date = new Date(text);
  if (Number.isNaN(date.getTime())) return text;
  return date.toLocaleDateString(locale, { weekday: 'short', day: 'numeric', month: 'short' });
}

const textOf = (value: unknown): string => (typeof value === 'string' ? value : '');

export interface RelayCardView {
  kind: (typeof RELAY_KINDS)[number];
  direction: 'sent' | 'got';
  /** The card's small heading. */
  note: string;
  title: string | null;
  text: string;
  other: { id: string; name: string };
  /** How a project ended that was passed on. */
  status: 'completed' | 'failed' | 'cancelled' | null;
}

export function relayCardView({ text, data }: Pick<Message<'relay'>, 'text' | 'data'>): RelayCardView | null {
  const relay: Stored<RelayCardData['relay']> = isRecord(data.relay) ? data.relay : {};
  const kind = oneOf(RELAY_KINDS, relay.kind);
  const [from, to] = [readVorl(relay.from), readVorl(relay.to)];
  if (!kind || !from || !to) return null;
  const direction = relay.direction === 'got' ? 'got' : 'sent';
  const other = direction === 'got' ? from : to;
  const status = oneOf(['completed', 'failed', 'cancelled'], relay.status);
  const title = nonBlankText(relay.title)?.trim() ?? null;
  return {
    kind,
    direction,
    note: relayNote(kind, direction, other.name, status),
    title,
    text,
    other,
    status,
  };
}

function readVorl(value: unknown) {
  if (!isRecord(value) || typeof value.id !== 'string') return null;
  const name = nonBlankText(value.name);
  return name ? { id: value.id, name } : null;
}

function relayNote(
  kind: RelayCardView['kind'],
  direction: RelayCardView['direction'],
  other: string,
  status: RelayCardView['status'],
): string {
  const sent = direction === 'sent';
  if (kind === 'pass_on') return sent ? `Passed to ${other}` : `Passed on by ${other}`;
  if (kind === 'message') return sent ? `Message to ${other}` : `Message from ${other}`;
  if (status === 'completed') return `${other} finished a project`;
  if (status === 'cancelled') return `${other}'s project was cancelled`;
  return `${other} couldn't finish a project`;
}
