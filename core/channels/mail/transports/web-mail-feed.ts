// Gmail's Atom feed: all that can be known of a web mailbox without reading its pages.

import { collapseSpaces, decodeEntities, firstChars } from '../../../foundation/text/text.ts';
import { isAutomatedAddress, type MailAddress, normalizeAddress } from '../addresses.ts';
import { isAnswerSubject } from '../subjects.ts';
import type { NewHeader } from '../transport.ts';

export interface FeedEntry {
  title: string;
  summary: string;
  issued: string | null;
  id: string;
  from: MailAddress | null;
}

export interface Feed {
  /** Whose mailbox it is. */
  address: string | null;
  entries: FeedEntry[];
}

/** Null for what is no feed, such as a sign-in page. */
export function parseFeed(text: string): Feed | null {
  if (!/<feed[\s>]/i.test(text)) return null;
  const [head = '', ...entries] = text.split(/<entry(?=[\s>])/i);
  const address = /[a-z0-9._%+-]{1,64}@[a-z0-9-]+(?:\.[a-z0-9-]+)+/i.exec(textIn(head, 'title'))?.[0];
  return { address: address ? normalizeAddress(address) : null, entries: entries.map(entryOf) };
}

export function feedHeader({ title, summary, issued, id, from }: FeedEntry, to: MailAddress): NewHeader {
  const time = new Date(issued ?? '');
  const subject = collapseSpaces(title);
  // The feed has no uids. These rise with the time, and the id tells two mails of one second apart.
  const reply = isAnswerSubject(subject);
  const automated = isAutomatedAddress(from?.address ?? '');
  const hash = [...id].reduce((sum, character) => (sum * 31 + character.charCodeAt(0)) % 1000, 0);
  return {
    ref: { folder: 'INBOX', uidValidity: 1, uid: (Math.floor(time.getTime() / 1000) || 0) * 1000 + hash },
    from,
    to: [to],
    cc: [],
    subject,
    date: time.toJSON(),
    seen: false,
    flagged: false,
    snippet: firstChars(collapseSpaces(summary), 120),
    reply,
    automated,
    autoReply: reply && automated,
    answered: false,
    messageId: null,
    threadKey: null,
  };
}

function entryOf(entry: string): FeedEntry {
  const author = markupIn(entry, 'author');
  const address = normalizeAddress(textIn(author, 'email'));
  return {
    title: textIn(entry, 'title'),
    summary: textIn(entry, 'summary'),
    issued: textIn(entry, 'issued') || textIn(entry, 'modified') || null,
    id: textIn(entry, 'id'),
    from: address ? { name: textIn(author, 'name'), address } : null,
  };
}

function textIn(markup: string, element: string): string {
  return decodeEntities(markupIn(markup, element)).trim();
}

function markupIn(markup: string, element: string): string {
  return new RegExp(`<${element}(?:\\s[^>]*)?>(.*?)</${element}>`, 'is').exec(markup)?.[1] ?? '';
}
