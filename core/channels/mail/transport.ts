// What the mail service asks of one account, whichever way it is reached.

import { RuntimeError } from '../../foundation/errors.ts';
import type { MailAddress } from './addresses.ts';

/** Whom the owner wrote to. In an answer, somebody stands under the name that they gave themselves. */
export type WrittenTo = MailAddress & { isAnswer?: boolean; at?: string | null };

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
  /** It names several senders, or the mailbox's own check has failed. */
  maybeForged?: boolean;
  to: MailAddress[];
  cc: MailAddress[];
  subject: string;
  /** When it was sent, or of new mail, when it came. */
  date: string | null;
  /** By the mailbox's clock: a sender may write any date. */
  arrivedAt?: string | null;
  seen: boolean;
  flagged: boolean;
  snippet: string;
  /** Whoever gets it can unsubscribe. Shops send their orders so, too, but mostly as none of the `list` of their newsletter. */
  isNewsletter?: boolean;
  list?: string | undefined;
}

export interface MailFacts {
  /** It answers another mail. */
  reply: boolean;
  /** A machine or a list sent it. */
  automated: boolean;
  /** A machine answered in somebody's place: an out-of-office reply, a receipt, a mail that came back. */
  autoReply: boolean;
  /** The owner has answered it. */
  answered: boolean;
  messageId: string | null;
  /** The id of the first mail of its thread. */
  threadKey: string | null;
}

export type NewHeader = MailHeader & MailFacts;

/** One part of a mail, in each form that it has. */
export interface MailBody {
  text?: string;
  html?: string;
  /** An invitation, as an iCalendar file. */
  calendar?: string;
}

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
  /** What is shown, one after the other. */
  parts: MailBody[];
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

/** How far somebody has looked through a folder. */
export interface MailCursor {
  uidValidity: number;
  /** The highest that was seen. */
  uid: number;
  /** A backlog: the uids between the two are still to be seen. */
  gap: { after: number; before: number } | null;
}

export interface MailLook {
  sinceDays: number;
  limit: number;
  /** Only mail from somebody who is called so, or in Sent, to them. */
  called?: string;
  /** Of any other mail no text is read, and it isn't given. */
  wants?(header: NewHeader): boolean;
  signal?: AbortSignal;
}

export interface NewMail {
  /** Oldest first. */
  headers: NewHeader[];
  /** For the next look. */
  cursor: MailCursor;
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
  /** The last mails of each of these people, in the inbox and the archive. */
  lastFrom(people: string[], look: { sinceDays: number; limit: number }): Promise<MailMessage[]>;
  header(ref: MailRef): Promise<MailHeader | null>;
  fetch(ref: MailRef): Promise<MailMessage | null>;
  setFlags(ref: MailRef, flags: MailFlags): Promise<void>;
  move(ref: MailRef, target: MoveTarget): Promise<MoveResult>;
  /** The newest that the cursor hasn't seen, and the others next time; without one that still holds, the newest of the last days. */
  fetchNew(folder: string, cursor: MailCursor | null, look: MailLook): Promise<NewMail>;
  /** Under which names the owner has written to these addresses. Whoever isn't among them got no mail yet. */
  writtenTo(asked: string[]): Promise<WrittenTo[]>;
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

/** Which of these uids, lowest first, a look takes, and where the next one goes on. A cursor that no longer holds is ignored. */
export function nextPortion(
  uids: number[],
  cursor: MailCursor | null,
  { uidValidity, nextUid, limit }: { uidValidity: number; nextUid: number; limit: number },
): { portion: number[]; next: MailCursor } {
  if (cursor?.uidValidity !== uidValidity) {
    const portion = uids.slice(-limit);
    return { portion, next: { uidValidity, uid: portion.at(-1) ?? Math.max(0, nextUid - 1), gap: null } };
  }
  const { uid, gap } = cursor;
  const unseen = uids.filter((one) => one > uid || (gap && one > gap.after && one < gap.before));
  const portion = unseen.slice(-limit);
  const [lowest] = portion;
  const isAll = portion.length === unseen.length || lowest === undefined;
  return {
    portion,
    next: {
      uidValidity,
      uid: Math.max(uid, portion.at(-1) ?? 0),
      gap: isAll ? null : { after: gap?.after ?? uid, before: lowest },
    },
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
