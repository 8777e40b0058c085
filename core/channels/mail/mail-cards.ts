// The cards that mail leaves in the chat: sent, waiting, heard and expired.

import type { Store } from '../../foundation/storage/store.ts';
import { quoted } from '../../foundation/text/quoted.ts';
import type { HeardMail, MailCardData } from '../../foundation/vocabulary/cards/mail-card.ts';
import type { NewMessage } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { textsIn } from '../../tools/private-words.ts';
import { formatAddressList, namedWithAddress } from './addresses.ts';
import type { SentMail } from './mail-service.ts';
import { type MailNews, type MailWatch, whoIsAwaited } from './mail-watches.ts';
import { clipLine } from './plain-lines.ts';
import type { OutgoingMail } from './transport.ts';

/**
 * Doesn't say whose chat it belongs in; `mailNews` adds the `vorlId` when it posts.
 */
export type MailCard = Pick<NewMessage<'mail'>, 'kind' | 'text' | 'data'>;

export interface CardWriter {
  store: Store;
  writing: Pick<Writing, 'postMessage' | 'mergeMessageData'>;
}

/** `Kim <kim@example.com> — “Lunch”` */
export function toWhomAndWhat({ to, cc, subject }: OutgoingMail): string {
  return `${formatAddressList([...to, ...cc])} — ${quoted(subject)}`;
}

export function sentCard(
  draft: OutgoingMail,
  { rejected, watch }: SentMail,
  reply: boolean,
  sentAt: string,
): MailCard {
  // Without a wait, `watch` and `heard` are set to null; with one, they come from `stateOf`, the
  // same keys that `updateCard` later overwrites.
  return card(`${reply ? 'Replied to' : 'Sent to'} ${toWhomAndWhat(draft)}`, {
    from: draft.from.address,
    to: draft.to.map(({ address }) => address),
    cc: draft.cc.map(({ address }) => address),
    subject: draft.subject,
    body: draft.text,
    reply,
    sentAt,
    rejected,
    watchId: watch?.id,
    ...(watch ? stateOf(watch) : { watch: null, heard: null }),
  });
}

export function waitingCard(watch: MailWatch, isNew = false): MailCard {
  const who = whoIsAwaited(watch);
  // The subject stands by itself on the card, so "anyone at example.com" becomes "Anyone at
  // example.com". In the sentence below it stays small.
  const subject = who.replace(/^anyone at /, 'Anyone at ');
  return card(`Waiting for an email from ${who}${isNew ? ', to whom you have never written' : ''}`, {
    news: 'waiting',
    subject,
    watchId: watch.id,
    note: watch.note || undefined,
    ...stateOf(watch),
  });
}

/** Brings the card of each ended wait up to date, and tells the owner what came and what didn't. */
export function mailNews(writer: CardWriter, { heard, expired, unseen, stopped }: MailNews): void {
  const post = ({ vorlId }: MailWatch, news: MailCard) => writer.writing.postMessage({ vorlId, ...news });
  // All four kinds get their old card updated, but only three are posted about below: a stopped
  // wait changes its card and brings no new message.
  for (const watch of [...heard.map((one) => one.watch), ...expired, ...unseen, ...stopped])
    updateCard(writer, watch);
  // Several waits can be for one mail.
  const told = new Map(heard.map((news) => [news.mail.id, news]));
  // The map holds one entry per mail id, and a later one replaces an earlier one. If waits A and B
  // both heard mail m1, one card is posted, and it is B's.
  for (const { watch, mail } of told.values()) post(watch, heardCard(watch, mail, writtenTo(writer, watch)));
  for (const watch of expired) post(watch, expiredCard(watch));
  for (const watch of unseen) post(watch, unseenCard(watch));
}

/**
 * Does nothing for a wait without a card or whose message is gone. Only the wait's state is
 * merged, so the rest of the card isn't passed along.
 */
export function updateCard({ store, writing }: CardWriter, watch: MailWatch): void {
  const message = watch.cardId && store.getMessage(watch.cardId);
  if (message) writing.mergeMessageData(message, stateOf(watch));
}

/** To whom the mail went whose answer is awaited */
const writtenTo = ({ store }: CardWriter, { cardId }: MailWatch): string[] => {
  // Where the card can't be found or isn't a mail, the list is empty, and `heardCard` then has
  // nobody to compare the sender with.
  const sent = store.getMessage(cardId ?? '');
  return sent?.kind === 'mail' ? textsIn([sent.data.to, sent.data.cc]) : [];
};

function heardCard(watch: MailWatch, mail: HeardMail, asked: string[]): MailCard {
  // Whoever reads along can answer in the same thread, under a name and an address that look the same.
  const isOther = watch.kind === 'reply' && asked.length > 0 && !asked.includes(mail.fromAddress ?? '');
  const sender = namedWithAddress(clipLine(mail.from, 60), mail.fromAddress);
  // For a reply this is the subject the wait was set up with, not the one the incoming mail
  // carries.
  const subject = clipLine(watch.kind === 'reply' ? watch.subject : mail.subject, 80);
  const answered = mail.automated
    ? `An automatic message came back from ${sender} about ${quoted(subject)}`
    : `${sender} replied to ${quoted(subject)}`;
  const wrote = `${sender} wrote to you — ${quoted(subject)}`;
  const other = `${wrote}. You had written to another address: ${asked.join(', ')}`;
  // `isOther` has to be asked first: such a wait is of the kind 'reply' and would otherwise be
  // told as answered.
  return card(isOther ? other : watch.kind === 'from' ? wrote : answered, {
    news: isOther ? 'from' : watch.kind,
    subject,
    heard: mail,
    // Without why the owner waits: anybody can have had the vorl take them for the one who is awaited.
    watchId: watch.id,
  });
}

function expiredCard(watch: MailWatch): MailCard {
  const who = whoIsAwaited(watch);
  const subject = clipLine(watch.subject || who, 80);
  // A wait for a person may have heard something before its time ran out, and then it says
  // "Nothing more". This wording claims that nothing came, so a wait during which mail may have
  // been missed goes to `unseenCard` instead.
  const nothing =
    watch.kind === 'reply'
      ? `No answer from ${who} to ${quoted(subject)}`
      : `${watch.heard ? 'Nothing more' : 'Nothing'} from ${who}`;
  return card(`${nothing} came into your inbox, so I've stopped waiting. I don't look into other folders.`, {
    news: 'expired',
    watchId: watch.id,
    subject,
  });
}

function unseenCard(watch: MailWatch): MailCard {
  const who = whoIsAwaited(watch);
  const subject = clipLine(watch.subject || who, 80);
  const whether = watch.kind === 'reply' ? `${who} answered ${quoted(subject)}` : `${who} wrote`;
  return card(
    `I couldn't see all of your mail while I waited, so I can't say whether ${whether}. I've stopped waiting: look there yourself.`,
    { news: 'unseen', watchId: watch.id, subject },
  );
}

function card(text: string, data: MailCardData): MailCard {
  return { kind: 'mail', text, data };
}

/**
 * The part of a card that changes while a wait runs. New cards start with it and `updateCard`
 * merges it again, so both have to use the same keys.
 */
function stateOf({ status, expiresAt, heard }: MailWatch): MailCardData {
  return { watch: { status, until: expiresAt }, heard };
}
