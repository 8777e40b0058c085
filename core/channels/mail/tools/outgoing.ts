// A mail before it goes out: whom it goes to, what it may hold, and how the owner is shown it.

import { messageText } from '../../../foundation/text/message-text.ts';
import { quoted } from '../../../foundation/text/quoted.ts';
import { firstChars } from '../../../foundation/text/text.ts';
import { type PreviewedMail, writeMailPreview } from '../../../foundation/vocabulary/cards/mail-preview.ts';
import {
  formatAddress,
  formatAddressList,
  type MailAddress,
  normalizeAddress,
  uniqueAddresses,
} from '../addresses.ts';
import { clipLine, countText } from '../plain-lines.ts';
import { isAnswerSubject } from '../subjects.ts';
import { type MailMessage, MailProblem, type OutgoingMail } from '../transport.ts';

/**
 * To and Cc count together, in replies as in new mails.
 */
const MAX_RECIPIENTS = 10;
export const MAX_BODY_CHARS = 12_000;

/**
 * Counted from the end, so the oldest ids of a long thread go first.
 */
const MOST_REFERENCES = 15;

/**
 * to, cc, subject and the thread ids go on into buildOutgoing; notes and replyingTo are for the
 * card and don't become part of the mail.
 */
export interface ReplyPlan extends Pick<OutgoingMail, 'cc' | 'subject' | 'inReplyTo'> {
  /**
   * The type promises at least one person, so callers can take the first without a check.
   */
  to: [MailAddress, ...MailAddress[]];
  references: string[];
  /** What the owner should know before approving. */
  notes: string[];
  /** Set for a plain reply to one person. */
  replyingTo: MailAddress | null;
}

export function planReply(message: MailMessage, ownAddresses: string[], toAll: boolean): ReplyPlan {
  // Addresses are compared by plain equality from here on, so the own ones are normalized first.
  const own = ownAddresses.map(normalizeAddress);
  const isOther = ({ address }: MailAddress) => !own.includes(address);
  const { from } = message;
  const isOwnMail = from !== null && !isOther(from);
  // An answer to the owner's own mail goes on to the first other person it was sent to. Otherwise
  // the first foreign Reply-To address wins over the sender. If Ann writes and names the desk for
  // replies, the desk gets the answer.
  const person = isOwnMail ? message.to.find(isOther) : (message.replyTo.find(isOther) ?? from);
  if (!person) throw new MailProblem('That email has nobody I can reply to.');

  // Each list leaves out whoever is already in an earlier one, so nobody is counted or written to
  // twice.
  const alsoTo = toAll ? without(message.to.filter(isOther), [person]) : [];
  const cc = toAll ? without(message.cc.filter(isOther), [person, ...alsoTo]) : [];
  const people = 1 + alsoTo.length + cc.length;
  // One person, four more in To and six in Cc make 11, which is refused here, before a draft
  // exists.
  if (people > MAX_RECIPIENTS) {
    throw new MailProblem(
      `That reply to everyone would go to ${people} people. Reply to just the sender, or send a new email to the few who matter.`,
    );
  }

  // This is about other people's mail alone: in an answer to one's own mail, the person differs
  // from the sender anyway.
  const redirected = !isOwnMail && from !== null && from.address !== person.address;
  // The answered mail's own id goes last, after those it refers to. Of 17 different ids, the slice
  // drops the first two and keeps the 15 nearest to this mail.
  const ids = [...message.references, ...(message.messageId ? [message.messageId] : [])].map(inBrackets);
  const subject = clipLine(message.subject) || '(no subject)';
  return {
    to: [person, ...alsoTo],
    cc,
    subject: isAnswerSubject(subject) ? subject : `Re: ${subject}`,
    ...(message.messageId && { inReplyTo: inBrackets(message.messageId) }),
    references: [...new Set(ids)].slice(-MOST_REFERENCES),
    notes: redirected
      ? [
          `The sender asked for replies to go to ${formatAddress(person)}, not to ${formatAddress(from)} (the address it came from).`,
        ]
      : [],
    replyingTo: toAll || redirected ? null : person,
  };
}

export function buildOutgoing(input: Omit<OutgoingMail, 'text'> & { body: string }): OutgoingMail {
  const { from, inReplyTo, references } = input;
  const to = uniqueAddresses(input.to);
  // Somebody in both lists stays in To, so the count below is one of different people.
  const cc = without(input.cc, to);
  const people = to.length + cc.length;
  if (to.length === 0) throw new MailProblem("There's nobody to send it to.");
  if (people > MAX_RECIPIENTS)
    throw new MailProblem(
      `That would go to ${people} people. I send to at most ${MAX_RECIPIENTS} at a time.`,
    );

  const subject = clipLine(input.subject);
  if (!subject) throw new MailProblem('The email needs a subject.');
  // The length is measured on the text that goes out, after messageText, not on what was passed
  // in.
  const text = messageText(input.body);
  if (!text) throw new MailProblem('The email has no text.');
  if (text.length > MAX_BODY_CHARS) {
    throw new MailProblem(
      `The email is ${countText(text.length)} characters; I send at most ${countText(MAX_BODY_CHARS)}. Make it shorter.`,
    );
  }
  // Whoever chose a name would have others read it, and the owner on the card.
  const unnamed = (list: MailAddress[]) => list.map(({ address }) => ({ name: '', address }));
  return {
    from,
    to: unnamed(to),
    cc: unnamed(cc),
    subject,
    text,
    ...(inReplyTo && { inReplyTo }),
    ...(references?.length && { references }),
  };
}

/** What is shown of what somebody wrote, on the card of an answer to it. */
const LONGEST_LETTER = 600;

/** The whole mail, for the approval card. */
export function formatMailPreview(
  { from, to, cc, subject, text }: OutgoingMail,
  {
    replyingTo = '',
    letters,
    lookFirst,
    notes,
  }: { replyingTo?: string; letters: string[]; lookFirst: string[]; notes: string[] },
): string {
  // Rows without a value are filtered out below, so a mail without Cc or one that begins a thread
  // shows no empty row.
  const headers: PreviewedMail['headers'] = [
    { label: 'From', value: formatAddress(from) },
    { label: 'To', value: formatAddressList(to) },
    { label: 'Cc', value: formatAddressList(cc) },
    { label: 'Subject', value: subject },
    { label: 'Replying to', value: replyingTo },
    // What a yes means stands there.
    ...letters.map((letter) => ({ label: 'I read', value: clipLine(letter, LONGEST_LETTER) }) as const),
    ...lookFirst.map((value) => ({ label: 'If you agree', value }) as const),
  ];
  return writeMailPreview({
    headers: headers.filter(({ value }) => value),
    notes: notes.map((note) => clipLine(note, 400)),
    body: text,
  });
}

export function summaryOfSend({ to, cc, subject }: OutgoingMail, isReply: boolean): string {
  const everyone = [...to, ...cc];
  // Three people are all named. Of four, the first two are named and the rest become "2 more".
  const names =
    everyone.length <= 3
      ? formatAddressList(everyone)
      : `${formatAddressList(everyone.slice(0, 2))} and ${everyone.length - 2} more`;
  return `${isReply ? 'Reply to' : 'Send an email to'} ${names} — ${quoted(clipLine(subject, 80))}`;
}

function without(people: MailAddress[], others: MailAddress[]): MailAddress[] {
  return uniqueAddresses(people).filter(({ address }) => !others.some((other) => other.address === address));
}

/** The sender wrote the id, and it goes into a header of ours: no line break or bracket stays inside. */
function inBrackets(id: string): string {
  // The old brackets are removed and one pair is put around, so ids with and without them come out
  // alike and can be compared as duplicates. At most 900 characters stay inside.
  return `<${firstChars(id.replace(/[\s<>\p{Cc}]/gu, ''), 900)}>`;
}
