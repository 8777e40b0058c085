// What an IMAP server hands over, as Kelvo's own records. Where a mail can't be parsed, the server's envelope stands in.

import type { FetchMessageObject, MessageStructureObject } from 'imapflow';
import type { AddressObject, EmailAddress, ParsedMail } from 'mailparser';
import { mailClients } from '#platform/mail-clients';
import { firstChars } from '../../../foundation/text/text.ts';
import { cleanAddressList, isAutomatedAddress, type MailAddress } from '../addresses.ts';
import { snippetOf } from '../reading/readable-body.ts';
import {
  type AttachmentInfo,
  type MailHeader,
  type MailMessage,
  type MailRef,
  type MailThread,
  type NewHeader,
  threadFacts,
} from '../transport.ts';

const LONGEST_BODY = 600_000;
const LONGEST_SUBJECT = 1000;
const NO_NAME = '(no name)';

export interface Received {
  ref: MailRef;
  fetched: FetchMessageObject;
  parsed: ParsedMail | null;
}

export async function parseReceived(
  place: Omit<MailRef, 'uid'>,
  fetched: FetchMessageObject,
): Promise<Received> {
  const parse = await mailClients?.parser();
  const options = {
    skipHtmlToText: true,
    skipTextToHtml: true,
    skipTextLinks: true,
    skipImageLinks: true,
    maxHtmlLengthToParse: 2_000_000,
  };
  const parsed =
    parse && fetched.source?.length ? await parse(fetched.source, options).catch(() => null) : null;
  return { ref: { ...place, uid: fetched.uid }, fetched, parsed };
}

export function headerOf(mail: Received): MailHeader {
  const { ref, fetched, parsed } = mail;
  return {
    ref,
    from: addressesOf(mail, 'from')[0] ?? null,
    to: addressesOf(mail, 'to'),
    cc: addressesOf(mail, 'cc'),
    subject: firstChars(parsed?.subject ?? fetched.envelope?.subject ?? '', LONGEST_SUBJECT),
    // Not the parser's date: it reads "now" where the mail's own is unreadable.
    date: isoDate(fetched.envelope?.date) ?? isoDate(fetched.internalDate),
    seen: hasFlag(mail, '\\Seen'),
    flagged: hasFlag(mail, '\\Flagged'),
    snippet: snippetOf(bodyOf(mail)),
  };
}

export function newHeaderOf(mail: Received): NewHeader {
  const header = headerOf(mail);
  const says = (name: string) => String(mail.parsed?.headers.get(name) ?? '').toLowerCase();
  return {
    ...header,
    ...threadFacts(threadOf(mail)),
    automated:
      mail.parsed?.headers.has('list') ||
      !['', 'no'].includes(says('auto-submitted')) ||
      /\b(?:bulk|list|junk|auto_reply)\b/.test(says('precedence')) ||
      isAutomatedAddress(header.from?.address ?? ''),
    answered: hasFlag(mail, '\\Answered'),
  };
}

export function messageOf(mail: Received): MailMessage {
  const { fetched, parsed } = mail;
  const attachments = fetched.bodyStructure
    ? mailAttachments(fetched.bodyStructure)
    : (parsed?.attachments ?? []).map(({ filename, size, contentType }) => ({
        name: filename || NO_NAME,
        size,
        type: contentType,
      }));
  return {
    ...headerOf(mail),
    ...threadOf(mail),
    ...bodyOf(mail),
    replyTo: addressesOf(mail, 'replyTo'),
    attachments,
  };
}

function bodyOf({ parsed }: Received): { text: string; html: string } {
  return {
    text: firstChars(parsed?.text || '', LONGEST_BODY),
    html: firstChars(parsed?.html || '', LONGEST_BODY),
  };
}

function threadOf({ fetched: { envelope }, parsed }: Received): MailThread {
  return {
    messageId: parsed?.messageId || envelope?.messageId || null,
    inReplyTo: parsed?.inReplyTo || envelope?.inReplyTo || null,
    references: [parsed?.references ?? []].flat(),
  };
}

function addressesOf({ fetched, parsed }: Received, field: 'from' | 'to' | 'cc' | 'replyTo'): MailAddress[] {
  if (!parsed) return cleanAddressList(fetched.envelope?.[field] ?? []);
  const members = (entry: EmailAddress): EmailAddress[] => entry.group?.flatMap(members) ?? [entry];
  const headers: AddressObject[] = [parsed[field] ?? []].flat();
  return cleanAddressList(headers.flatMap(({ value }) => value.flatMap(members)));
}

function mailAttachments(part: MessageStructureObject): AttachmentInfo[] {
  const { childNodes, disposition, type, size = 0 } = part;
  const name = part.dispositionParameters?.filename || part.parameters?.name;
  // An attached mail has parts of its own, and is one attachment all the same.
  if (childNodes?.length && disposition !== 'attachment') return childNodes.flatMap(mailAttachments);
  const isInText = type.startsWith('text/') || (type.startsWith('image/') && part.id);
  return disposition === 'attachment' || (name && !isInText) ? [{ name: name || NO_NAME, size, type }] : [];
}

function hasFlag({ fetched }: Received, flag: string): boolean {
  return fetched.flags?.has(flag) ?? false;
}

function isoDate(date: Date | string | undefined): string | null {
  return date ? new Date(date).toJSON() : null;
}
