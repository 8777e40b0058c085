// What an IMAP server hands over, as Kelvo's own records. Where a mail can't be parsed, the server's envelope stands in.

import type { FetchMessageObject, MessageStructureObject } from 'imapflow';
import type { AddressObject, EmailAddress, ParsedMail } from 'mailparser';
import { mailClients } from '#platform/mail-clients';
import { decodeText } from '../../../foundation/text/decode-text.ts';
import { MAIL_ADDRESS } from '../../../foundation/text/sites.ts';
import { firstChars } from '../../../foundation/text/text.ts';
import { cleanAddressList, isAutomatedAddress, type MailAddress } from '../addresses.ts';
import { snippetOf } from '../reading/readable-body.ts';
import {
  type AttachmentInfo,
  type MailBody,
  type MailHeader,
  type MailMessage,
  type MailRef,
  type MailThread,
  type NewHeader,
  threadFacts,
} from '../transport.ts';
import { failsChecks } from './sender-checks.ts';
import type { ShownPart } from './shown-parts.ts';

const LONGEST_BODY = 600_000;
/** Of all parts after the first: many short ones take longer to read than a long one. */
const LONGEST_REST = 100_000;
const LONGEST_SUBJECT = 1000;
const FORMS = ['text', 'html', 'calendar'] as const;
const NO_NAME = '(no name)';

/** All that is read of a mail's head, as far as the server's envelope leaves it out. */
export const HEADER_FIELDS = [
  ...['From', 'To', 'Cc', 'Reply-To', 'Subject', 'Message-ID', 'In-Reply-To', 'References', 'Content-Type'],
  ...['Authentication-Results', 'Auto-Submitted', 'Precedence', 'X-Autoreply', 'X-Autorespond'],
  ...['Id', 'Unsubscribe', 'Post', 'Help', 'Subscribe', 'Owner', 'Archive'].map((name) => `List-${name}`),
];
const LONGEST_HEAD = 64_000;

export interface Received {
  ref: MailRef;
  fetched: FetchMessageObject;
  head: ParsedMail | null;
  /** Only of one whose text was read. */
  parts: MailBody[];
  attachments: AttachmentInfo[];
}

export async function parseHead(place: Omit<MailRef, 'uid'>, fetched: FetchMessageObject): Promise<Received> {
  const bytes = fetched.headers?.subarray(0, LONGEST_HEAD) ?? Buffer.alloc(0);
  // Old programs write "Grüße" as it is, in the Western encoding. The parser knows only UTF-8 there, and no "From : Ana".
  const text = decodeText(bytes)?.replace(/^([\w-]+)[ \t]+:/gm, '$1:');
  const head = await parsed(Buffer.from(text ?? bytes));
  return { ref: { ...place, uid: fetched.uid }, fetched, head, parts: [], attachments: [] };
}

/** A mail's text out of the parts that were asked for, and its files by its structure. */
export async function parseParts(
  structure: MessageStructureObject,
  shown: ShownPart[],
  content: Map<string, Buffer>,
): Promise<Pick<Received, 'parts' | 'attachments'>> {
  const parts: MailBody[] = [];
  const room = { text: LONGEST_BODY, html: LONGEST_BODY, calendar: LONGEST_BODY };
  for (const { heading, ...forms } of shown) {
    const part: MailBody = heading ? { text: heading } : {};
    for (const form of FORMS) {
      const { key = '', head = '' } = forms[form] ?? {};
      const bytes = content.get(key.toLowerCase());
      const read = bytes && (await parsed(Buffer.concat([Buffer.from(`${head}\r\n\r\n`), bytes])));
      const words = firstChars((form === 'html' ? read?.html : read?.text) || '', room[form]);
      if (!words) continue;
      part[form] = words;
      room[form] = Math.min(room[form] - words.length, LONGEST_REST);
    }
    parts.push(part);
  }
  return { parts, attachments: mailAttachments(structure) };
}

/** The same out of the mail's own bytes. */
export async function parseSource(source?: Buffer): Promise<Pick<Received, 'parts' | 'attachments'>> {
  // Beside HTML, the plain parts come as HTML too, each in its place.
  const { text, html, attachments = [] } = (await parsed(source, { skipTextToHtml: false })) ?? {};
  return {
    parts: [{ text: firstChars(text || '', LONGEST_BODY), html: firstChars(html || '', LONGEST_BODY) }],
    attachments: attachments.map(({ filename, size, contentType }) => ({
      name: filename || NO_NAME,
      size,
      type: contentType,
    })),
  };
}

async function parsed(source?: Buffer, { skipTextToHtml = true } = {}): Promise<ParsedMail | null> {
  const parse = await mailClients?.parser();
  const options = {
    skipHtmlToText: true,
    skipTextToHtml,
    skipTextLinks: true,
    skipImageLinks: true,
    maxHtmlLengthToParse: 2_000_000,
  };
  return parse && source?.length ? await parse(source, options).catch(() => null) : null;
}

export function headerOf(mail: Received): MailHeader {
  const { ref, fetched, head, parts } = mail;
  const list = Object(head?.headers.get('list'));
  return {
    ref,
    from: addressesOf(mail, 'from')[0] ?? null,
    maybeForged: maybeForged(mail),
    to: addressesOf(mail, 'to'),
    cc: addressesOf(mail, 'cc'),
    subject: firstChars(head?.subject ?? fetched.envelope?.subject ?? '', LONGEST_SUBJECT),
    // Not the parser's date: it reads "now" where the mail's own is unreadable.
    date: isoDate(fetched.envelope?.date) ?? isoDate(fetched.internalDate),
    arrivedAt: isoDate(fetched.internalDate),
    seen: hasFlag(mail, '\\Seen'),
    flagged: hasFlag(mail, '\\Flagged'),
    snippet: snippetOf(parts),
    isNewsletter: 'unsubscribe' in list,
    // Its sender chose it, and a card shows it behind who that is.
    list: /^[\w.-]{1,100}$/.exec(String(list.id?.id ?? list.id?.name ?? ''))?.[0],
  };
}

function maybeForged(mail: Received): boolean {
  const { headers, headerLines = [] } = mail.head ?? {};
  const lines = headerLines.filter(({ key }) => key === 'from').map(({ line }) => line);
  // A name may hold an address: "Ana <ana@post.example> by way of the choir"
  const written = lines.join('\n').replace(/"(?:[^"\\]|\\.)*(?:"|$)/g, '');
  const senders = new Set(written.toLowerCase().match(new RegExp(MAIL_ADDRESS, 'gu')));
  const shown = addressesOf(mail, 'from');
  // Of several senders, servers check one, and programs show another.
  if (lines.length > 1 || senders.size > 1 || shown.length > 1) return true;
  const results = [headers?.get('authentication-results') ?? []].flat().map(String);
  return failsChecks(results, shown[0]?.address);
}

export function newHeaderOf(mail: Received): NewHeader {
  const header = headerOf(mail);
  const thread = threadFacts(threadOf(mail));
  const { headers = new Map() } = mail.head ?? {};
  const says = (name: string) => String(headers.get(name) ?? '').toLowerCase();
  const isByMachine = !['', 'no'].includes(says('auto-submitted'));
  const isFromMachine = isAutomatedAddress(header.from?.address ?? '');
  const answersItself =
    says('auto-submitted').startsWith('auto-replied') ||
    says('precedence').includes('auto_reply') ||
    headers.has('x-autoreply') ||
    headers.has('x-autorespond');
  return {
    ...header,
    // Whoever waits for a mail, or is told of it, goes by the mailbox's clock: many senders' are wrong.
    date: isoDate(mail.fetched.internalDate) ?? header.date,
    ...thread,
    automated:
      headers.has('list') ||
      answersItself ||
      isByMachine ||
      isFromMachine ||
      /\b(?:bulk|list|junk)\b/.test(says('precedence')),
    autoReply: answersItself || (thread.reply && (isByMachine || isFromMachine)),
    answered: hasFlag(mail, '\\Answered'),
  };
}

export function messageOf(mail: Received): MailMessage {
  const { parts, attachments } = mail;
  return { ...headerOf(mail), ...threadOf(mail), replyTo: addressesOf(mail, 'replyTo'), parts, attachments };
}

export function isMultipart({ head }: Received): boolean {
  return JSON.stringify(head?.headers.get('content-type') ?? '').includes('multipart/');
}

function threadOf({ fetched: { envelope }, head }: Received): MailThread {
  return {
    messageId: head?.messageId || envelope?.messageId || null,
    inReplyTo: head?.inReplyTo || envelope?.inReplyTo || null,
    references: [head?.references ?? []].flat(),
  };
}

function addressesOf({ fetched, head }: Received, field: 'from' | 'to' | 'cc' | 'replyTo'): MailAddress[] {
  if (!head) return cleanAddressList(fetched.envelope?.[field] ?? []);
  const members = (entry: EmailAddress): EmailAddress[] => entry.group?.flatMap(members) ?? [entry];
  const headers: AddressObject[] = [head[field] ?? []].flat();
  return cleanAddressList(headers.flatMap(({ value }) => value.flatMap(members)));
}

function mailAttachments(part: MessageStructureObject): AttachmentInfo[] {
  const { childNodes, disposition, type, size = 0 } = part;
  const name = part.dispositionParameters?.filename || part.parameters?.name;
  // An attached mail has parts of its own, and is one attachment all the same.
  if (childNodes?.length && disposition !== 'attachment') return childNodes.flatMap(mailAttachments);
  const isInText = ['text/plain', 'text/html'].includes(type) || (type.startsWith('image/') && part.id);
  return disposition === 'attachment' || (name && !isInText) ? [{ name: name || NO_NAME, size, type }] : [];
}

function hasFlag({ fetched }: Received, flag: string): boolean {
  return fetched.flags?.has(flag) ?? false;
}

function isoDate(date: Date | string | undefined): string | null {
  return date ? new Date(date).toJSON() : null;
}
