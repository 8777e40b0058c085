// What the mail service asks of one account, whichever way it is reached.

import { RuntimeError } from '../../foundation/errors.ts';
import type { MailAddress } from './addresses.ts';

/** Where one mail lies. It holds only while the folder keeps its `uidValidity`. */
export interface MailRef {
  folder: string;
  uidValidity: number;
  uid: number;
}

export type FolderRole = 'inbox' | 'sent' | 'drafts' | 'trash' | 'junk' | 'archive' | 'all';

export interface MailFolder {
  path: string;
  name: string;
  role: FolderRole | null;
}

/** One mail as lists show it. */
export interface MailHeader {
  ref: MailRef;
  from: MailAddress | null;
  to: MailAddress[];
  cc: MailAddress[];
  subject: string;
  date: string | null;
  seen: boolean;
  flagged: boolean;
  snippet: string;
}

export interface MailFacts {
  /** It answers another mail. */
  reply: boolean;
  /** A machine or a list sent it. */
  automated: boolean;
  /** The owner has answered it. */
  answered: boolean;
  messageId: string | null;
  /** The id of the first mail of its thread. */
  threadKey: string | null;
}

export type NewHeader = MailHeader & MailFacts;

export interface AttachmentInfo {
  name: string;
  size: number;
  type: string;
}

/** The ids that tie a mail into its thread, in angle brackets. */
export interface MailThread {
  messageId: string | null;
  inReplyTo: string | null;
  references: string[];
}

export interface MailMessage extends MailHeader, MailThread {
  replyTo: MailAddress[];
  text: string;
  html: string;
  attachments: AttachmentInfo[];
}

export interface MailSearch {
  /** A path, a name, part of one, or a word such as "spam"; the inbox without. */
  folder?: string;
  /** Each must occur. */
  words?: string[];
  from?: string;
  sinceDays?: number;
  unread?: boolean;
  limit: number;
}

export interface MailFlags {
  seen?: boolean;
  flagged?: boolean;
}

export interface MailCursor {
  uidValidity: number;
  /** The highest that was seen. */
  uid: number;
}

export interface MailLook {
  sinceDays: number;
  limit: number;
  signal?: AbortSignal;
}

export interface NewMail {
  uidValidity: number;
  /** Oldest first. */
  headers: NewHeader[];
  /** For the next cursor. */
  lastUid: number;
}

export interface OutgoingMail {
  from: MailAddress;
  to: MailAddress[];
  cc: MailAddress[];
  subject: string;
  text: string;
  inReplyTo?: string;
  references?: string[];
}

export interface SendResult {
  messageId: string;
  /** Those whom the server turned down; the mail went to the others. */
  rejected: string[];
  /** It went out, but no copy could be put into Sent. */
  unfiled?: boolean;
}

export type MoveTarget = { role: 'trash' | 'archive' } | { path: string };

export interface MoveResult {
  folder: string;
  /** Null when the server didn't say where the mail lies now. */
  ref: MailRef | null;
}

/** Every failure is a `MailProblem`. Reading never marks a mail as read. */
export interface MailTransport {
  verify(): Promise<void>;
  /** Newest first. */
  search(query: MailSearch): Promise<{ folder: string; headers: MailHeader[] }>;
  header(ref: MailRef): Promise<MailHeader | null>;
  fetch(ref: MailRef): Promise<MailMessage | null>;
  setFlags(ref: MailRef, flags: MailFlags): Promise<void>;
  move(ref: MailRef, target: MoveTarget): Promise<MoveResult>;
  /** The oldest mails after the cursor; without one that still holds, the newest of the last days. */
  fetchNew(folder: string, cursor: MailCursor | null, look: MailLook): Promise<NewMail>;
  /** Those of the addresses that occur in recent mail. */
  knownAddresses(addresses: string[]): Promise<string[]>;
  send(mail: OutgoingMail): Promise<SendResult>;
}

/** "unsure" is a send that broke off and may have gone out. */
export type MailProblemKind = 'login' | 'connect' | 'secure' | 'limit' | 'missing' | 'unsure' | 'other';

export class MailProblem extends RuntimeError {
  override readonly name = 'MailProblem';
  readonly kind: MailProblemKind;

  constructor(message: string, kind: MailProblemKind = 'other') {
    super(message);
    this.kind = kind;
  }
}

export const checkStopped = () => new MailProblem('The check was stopped.');
export const mailGone = () => new MailProblem("That email isn't there any more.", 'missing');

export function threadFacts({ messageId, inReplyTo, references }: MailThread) {
  return {
    messageId,
    reply: inReplyTo !== null || references.length > 0,
    threadKey: references[0] ?? inReplyTo ?? messageId,
  };
}

/** For sorting; mails without a date come last. */
export function newestFirst(a: MailHeader, b: MailHeader): number {
  return (b.date ?? '').localeCompare(a.date ?? '') || b.ref.uid - a.ref.uid;
}

/** The distinct addresses that a mail goes to. */
export function recipientsOf({ to, cc }: OutgoingMail): string[] {
  return [...new Set([...to, ...cc].map(({ address }) => address))];
}

/** How a brain names one mail. */
export function mailId(accountId: string, { folder, uidValidity, uid }: MailRef): string {
  return `${accountId}:${encodeURIComponent(folder)}:${uidValidity}:${uid}`;
}

const LONGEST_ID = 2000;

/** Reads an id back, also out of the quotes and brackets that brains put around it. */
export function parseMailId(text: string): { accountId: string; ref: MailRef } | null {
  if (text.length > LONGEST_ID) return null;
  const bare = text
    .trim()
    .replace(/^id\s*[:=]\s*/i, '')
    .replace(/^[`'"‘“<[(]+|[`'"’”>\]),.]+$/g, '');
  const [, accountId, encoded = '', uidValidity, uid] =
    /^([\w-]{3,64}):(.+):(\d{1,10}):(\d{1,10})$/.exec(bare) ?? [];
  const folder = decoded(encoded);
  if (!accountId || folder.length > 300) return null;
  return { accountId, ref: { folder, uidValidity: Number(uidValidity), uid: Number(uid) } };
}

function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
