// Which parts of a mail its reader is shown, by the structure that the server tells.

import type { MessageStructureObject } from 'imapflow';
import { formatAddress } from '../addresses.ts';
import type { MailBody } from '../transport.ts';

const MOST_PARTS = 20;

const FORMS: Record<string, keyof MailBody> = {
  'text/plain': 'text',
  'message/delivery-status': 'text',
  'text/html': 'html',
  'text/calendar': 'calendar',
  'application/ics': 'calendar',
};

export interface PartToRead {
  /** What the server calls it. */
  key: string;
  /** What its words have to be read with: character set, encoding, and how its lines are folded. */
  head: string;
  size: number;
}

/** A part that is shown, in each form that it has, or the heading of an attached mail. */
export type ShownPart = Partial<Record<keyof MailBody, PartToRead>> & { heading?: string };

/** In their order. An invitation that the mail also puts into words is left out. */
export function shownParts(mail: MessageStructureObject): ShownPart[] {
  const parts = partsIn(mail, '');
  const isInWords = parts.some(({ calendar, text, html }) => calendar && (text || html));
  return parts
    .filter(({ calendar, text, html }) => !calendar || text || html || !isInWords)
    .slice(0, MOST_PARTS);
}

/** `within` is the number of the mail that a part belongs to: an attached one has its own. */
function partsIn(node: MessageStructureObject, within: string): ShownPart[] {
  const { type, disposition, childNodes = [], part = '' } = node;
  const form = FORMS[type];
  if (disposition === 'attachment' && form !== 'calendar') return [];
  if (type === 'multipart/alternative') return inOneOf(childNodes.map((child) => partsIn(child, within)));
  if (type === 'message/rfc822')
    return [{ heading: headingOf(node) }, ...childNodes.flatMap((child) => partsIn(child, part))];
  if (childNodes.length > 0) return childNodes.flatMap((child) => partsIn(child, within));
  if (!form) return [];
  // The only part of a mail has no number of its own.
  const key = part === within ? [part, 'TEXT'].filter(Boolean).join('.') : part;
  return [{ [form]: { key, head: headOf(node), size: node.size ?? 0 } }];
}

/** Each version of a part is richer than the one before. Plain ones are forms of the same; another counts alone. */
function inOneOf(versions: ShownPart[][]): ShownPart[] {
  const richest = versions.findLast((parts) => parts.some(({ text, html }) => text || html)) ?? [];
  const plain = versions.flatMap((parts) => (parts.length === 1 ? parts : []));
  return richest.length > 1 || plain.length === 0 ? richest : [Object.assign({}, ...plain)];
}

function headingOf({ envelope }: MessageStructureObject): string {
  const people = (envelope?.from ?? []).map(({ name = '', address = '' }) =>
    formatAddress({ name, address }),
  );
  return [`From: ${people.join(', ')}`, `Subject: ${envelope?.subject ?? ''}`].join('\n');
}

/** For the parser. What the server says can hold anything. */
function headOf({ type, encoding, parameters }: MessageStructureObject): string {
  const safe = (text = '') => text.replace(/[^\w.:+-]/g, '');
  const said = ['charset', 'format', 'delsp'].map((name) => [name, safe(parameters?.[name])]);
  return [
    `Content-Type: text/${type === 'text/html' ? 'html' : 'plain'}`,
    ...said.flatMap(([name, value]) => (value ? `; ${name}=${value}` : [])),
    `\r\nContent-Transfer-Encoding: ${safe(encoding) || '7bit'}`,
  ].join('');
}
