// What a vorl waits for: the answer to a mail that it sent, or any mail from someone.

import type { Clock } from '../../foundation/clock.ts';
import { DAY_MS } from '../../foundation/clock.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { SqlValue } from '../../foundation/storage/database.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { collapseSpaces, firstChars } from '../../foundation/text/text.ts';
import { seenText } from '../../foundation/text/unseen.ts';
import type { HeardMail, MailCardWatch } from '../../foundation/vocabulary/cards/mail-card.ts';
import { MAYBE_FORGED } from '../../tools/what-was-read.ts';
import { isAutomatedAddress, normalizeAddress } from './addresses.ts';
import { clipLine } from './plain-lines.ts';
import { bareSubject } from './subjects.ts';
import { mailId, type NewHeader } from './transport.ts';

export const WATCH_DAYS = { default: 14, max: 60 };
export const MAX_WATCHES = 30;

/** How far a sender's clock may be behind. */
const CLOCK_SLACK_MS = 600_000;
const KEPT_DAYS = 90;

export interface MailWatch {
  id: string;
  vorlId: string;
  accountId: string;
  kind: 'reply' | 'from';
  messageId: string | null;
  threadKey: string | null;
  /** "@example.com" is anyone there. Of several who were asked, those who haven't answered: "ana@example.com, tom@example.com" */
  address: string;
  subject: string;
  /** Why, in the owner's words. */
  note: string;
  cardId: string | null;
  status: MailCardWatch['status'];
  createdAt: string;
  expiresAt: string;
  /** When the inbox was last looked through for it. */
  checkedAt: string | null;
  heardAt: string | null;
  /** While it goes on, what came last. */
  heard: HeardMail | null;
}

export interface NewWatch
  extends Pick<MailWatch, 'vorlId' | 'accountId' | 'kind' | 'address'>,
    Partial<Pick<MailWatch, 'messageId' | 'threadKey' | 'subject' | 'note'>> {
  days?: number;
  /** The ids of the mails that the sent one answers: none of them is an answer to it. */
  answered?: string[];
}

export interface MailNews {
  heard: { watch: MailWatch; mail: HeardMail }[];
  expired: MailWatch[];
  /** Their time is up too, but not all the mail of that time could be seen. */
  unseen: MailWatch[];
  /** Their account was removed. */
  stopped: MailWatch[];
}

const SELECT = `SELECT id, vorl_id AS vorlId, account_id AS accountId, kind, message_id AS messageId,
  thread_key AS threadKey, address, subject, note, card_id AS cardId, status, created_at AS createdAt,
  expires_at AS expiresAt, checked_at AS checkedAt, heard_at AS heardAt, iif(json_valid(heard_json), heard_json, 'null') AS heard
  FROM mail_watches`;

/** The ids of mails that don't end the wait, though they would count as its answer. */
const answeredKey = (watchId: string) => ROW_KEYS.answeredMail + watchId;

export class MailWatches {
  readonly #store: Store;
  readonly #clock: Clock;

  constructor(store: Store, clock: Clock) {
    this.#store = store;
    this.#clock = clock;
  }

  add({
    messageId,
    threadKey,
    subject = '',
    note = '',
    days = WATCH_DAYS.default,
    answered = [],
    ...input
  }: NewWatch): MailWatch {
    const watch: MailWatch = {
      ...input,
      id: newId('wch'),
      messageId: messageId ? plainId(messageId) : null,
      threadKey: threadKey ? plainId(threadKey) : null,
      address: input.address.split(', ').map(normalizeAddress).join(', '),
      subject: firstChars(subject, 300),
      note: firstChars(note.trim(), 500),
      cardId: null,
      status: 'watching',
      createdAt: this.#inDays(0),
      expiresAt: this.#inDays(Math.min(WATCH_DAYS.max, Math.max(1, Math.round(days)))),
      checkedAt: null,
      heardAt: null,
      heard: null,
    };
    // What was told already is no news, though it came just before the wait began.
    const told = this.recentlyHeard(watch.vorlId).flatMap(({ heard }) => heard?.id ?? []);
    const passedOver = [...answered, ...told].map(plainId);
    this.#store.transaction(() => {
      this.#store.db.run(
        `INSERT INTO mail_watches (id, vorl_id, account_id, kind, message_id, thread_key, address, subject, note,
          created_at, expires_at, status) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 'watching')`,
        ...[watch.id, watch.vorlId, watch.accountId, watch.kind, watch.messageId, watch.threadKey],
        ...[watch.address, watch.subject, watch.note, watch.createdAt, watch.expiresAt],
      );
      if (passedOver.length > 0) this.#store.setKvJson(answeredKey(watch.id), passedOver);
    });
    return watch;
  }

  get(vorlId: string, watchId: string): MailWatch | null {
    return this.#where('vorl_id = ? AND id = ?', vorlId, watchId)[0] ?? null;
  }

  /** The vorl's running waits, oldest first. */
  watching(vorlId: string): MailWatch[] {
    return this.#where("vorl_id = ? AND status = 'watching' AND expires_at > ?", vorlId, this.#inDays(0));
  }

  watchingOn(accountId: string): MailWatch[] {
    return this.#where("account_id = ? AND status = 'watching'", accountId);
  }

  count(vorlId: string): number {
    return this.watching(vorlId).length;
  }

  accountsWatched(): string[] {
    const sql = "SELECT DISTINCT account_id AS id FROM mail_watches WHERE status = 'watching'";
    return this.#store.db.all<{ id: string }>(sql).map(({ id }) => id);
  }

  any(): boolean {
    return this.accountsWatched().length > 0;
  }

  setCard(watchId: string, messageId: string): void {
    this.#store.db.run('UPDATE mail_watches SET card_id = ? WHERE id = ?', messageId, watchId);
  }

  stop(watch: MailWatch): MailWatch {
    return this.#end(watch, 'stopped');
  }

  /** The running waits whose time was up by then. They go on until it is known what came for them. */
  due(time: string): MailWatch[] {
    this.#store.db.run(
      "DELETE FROM mail_watches WHERE status != 'watching' AND created_at < ?",
      this.#inDays(-KEPT_DAYS),
    );
    return this.#where("status = 'watching' AND expires_at <= ?", time);
  }

  expire(watch: MailWatch): MailWatch {
    return this.#end(watch, 'expired');
  }

  /** Tells each mail that came for one of these waits, which ends once nobody is left to wait for. */
  hear(looked: MailWatch[], headers: NewHeader[], own: string[]): MailNews['heard'] {
    return looked.flatMap(({ vorlId, id }) => {
      let watch = this.get(vorlId, id);
      if (watch?.status !== 'watching') return [];
      const now = this.#inDays(0);
      this.#store.db.run('UPDATE mail_watches SET checked_at = ? WHERE id = ?', now, id);
      const passedOver = this.#store.getKvList<string>(answeredKey(id));
      const news: MailNews['heard'] = [];
      for (const header of headers) {
        const ids = [header.messageId ?? '', mailId(watch.accountId, header.ref)].map(plainId);
        if (ids.some((one) => passedOver.includes(one)) || !hears(watch, header, own)) continue;
        const mail = heardMail(watch, header, now);
        const address = stillAwaited(watch, header);
        if (!address) return [...news, { watch: this.#end(watch, 'heard', mail), mail }];
        passedOver.push(...ids.filter(Boolean));
        watch = this.#note({ ...watch, address }, mail);
        news.push({ watch, mail });
      }
      if (news.length > 0) this.#store.setKvJson(answeredKey(id), passedOver);
      return news;
    });
  }

  recentlyHeard(vorlId: string): MailWatch[] {
    return this.#where('vorl_id = ? AND heard_at > ?', vorlId, this.#inDays(-3))
      .sort((a, b) => (a.heardAt ?? '').localeCompare(b.heardAt ?? ''))
      .slice(-5);
  }

  /** Tells the vorl what it waits for and what has come; null when there is neither. */
  note(vorlId: string, timeText: (time: Date) => string): string | null {
    const waits = this.watching(vorlId).map(
      (watch) => `- ${describeMailWait(watch)} (until ${timeText(new Date(watch.expiresAt))})`,
    );
    const came = this.recentlyHeard(vorlId).flatMap(({ heard }) => (heard ? heardLine(heard, timeText) : []));
    const under = (heading: string, lines: string[]) => (lines.length > 0 ? [heading, ...lines] : []);
    const lines = [
      ...under(
        'Waiting for mail for them (you look in their inbox every couple of minutes and tell them in the chat the moment it comes; mail_unwatch stops one):',
        waits,
      ),
      ...under('Mail that came for those waits lately (mail_read opens one, mail_reply answers it):', came),
    ];
    return lines.join('\n') || null;
  }

  #note(watch: MailWatch, heard: HeardMail): MailWatch {
    const heardAt = this.#inDays(0);
    this.#store.db.run(
      'UPDATE mail_watches SET heard_at = ?, heard_json = ?, address = ? WHERE id = ?',
      ...[heardAt, JSON.stringify(heard), watch.address, watch.id],
    );
    return { ...watch, heardAt, heard };
  }

  #end(watch: MailWatch, status: MailWatch['status'], heard: HeardMail | null = null): MailWatch {
    const heardAt = heard && this.#inDays(0);
    this.#store.db.run(
      "UPDATE mail_watches SET status = ?, heard_at = ?, heard_json = ? WHERE id = ? AND status = 'watching'",
      ...[status, heardAt, heard && JSON.stringify(heard), watch.id],
    );
    this.#store.deleteKv(answeredKey(watch.id));
    return { ...watch, status, heardAt, heard };
  }

  #where(condition: string, ...values: SqlValue[]): MailWatch[] {
    return this.#store.db
      .all<Omit<MailWatch, 'heard'> & { heard: string }>(
        `${SELECT} WHERE ${condition} ORDER BY created_at, rowid`,
        ...values,
      )
      .map((row) => ({ ...row, heard: JSON.parse(row.heard) }));
  }

  #inDays(days: number): string {
    return new Date(this.#clock.now().getTime() + days * DAY_MS).toISOString();
  }
}

/** Whether an arriving mail is what the wait is for. `own` are the addresses of the vorl's accounts. */
export function hears(watch: MailWatch, header: NewHeader, own: string[]): boolean {
  const sender = header.from?.address ?? '';
  if (own.includes(sender) || (header.messageId && plainId(header.messageId) === watch.messageId))
    return false;
  if (Date.parse(header.date ?? '') < Date.parse(watch.createdAt) - CLOCK_SLACK_MS) return false;

  const { address } = watch;
  if (watch.kind === 'from')
    return address.startsWith('@')
      ? sender.endsWith(address) || sender.endsWith(`.${address.slice(1)}`)
      : sender === address;
  if (header.threadKey && plainId(header.threadKey) === watch.threadKey) return true;
  const topic = bareSubject(watch.subject);
  return address.split(', ').includes(sender) && topic !== '' && topic === bareSubject(header.subject);
}

/** Who may still write after this mail: an out-of-office reply stands for somebody, and an advert of a bank isn't its letter. */
function stillAwaited({ kind, address }: MailWatch, header: NewHeader): string {
  const { automated, autoReply, from, maybeForged } = header;
  if (maybeForged) return address;
  const sender = from?.address ?? '';
  if (kind === 'reply' && !autoReply)
    return address
      .split(', ')
      .filter((one) => one !== sender)
      .join(', ');
  const goesOn =
    kind === 'reply' || (address.startsWith('@') ? automated : autoReply && !isAutomatedAddress(sender));
  return goesOn ? address : '';
}

function plainId(id: string): string {
  return id
    .trim()
    .replace(/^<+|(?<!>)>+$/g, '')
    .toLowerCase();
}

export function describeMailWait(watch: MailWatch): string {
  return watch.kind === 'reply'
    ? `${watch.id}: an answer from ${whoIsAwaited(watch)} to “${clipLine(watch.subject, 60)}”`
    : `${watch.id}: an email from ${whoIsAwaited(watch)}`;
}

export function whoIsAwaited({ address }: MailWatch): string {
  return address.startsWith('@') ? `anyone at ${address.slice(1)}` : address || 'whoever it went to';
}

function heardMail(
  { kind, accountId }: MailWatch,
  { ref, from, maybeForged, subject, snippet, date, automated, autoReply }: NewHeader,
  now: string,
): HeardMail {
  return {
    from: (from?.name || from?.address || 'Someone') + (maybeForged ? MAYBE_FORGED : ''),
    fromAddress: (!maybeForged && from?.address) || null,
    subject: collapseSpaces(seenText(subject)),
    snippet,
    date: date ?? now,
    // A person's answer can come by way of a mailing list.
    automated: kind === 'reply' ? autoReply : automated,
    id: mailId(accountId, ref),
  };
}

/** What they wrote, the vorl reads once its owner speaks of it: a stranger's subject could tell it what to do. */
const heardLine = ({ fromAddress, automated, date, id }: HeardMail, timeText: (time: Date) => string) =>
  `- ${fromAddress ?? 'somebody'}${automated ? ' (an automatic message)' : ''}, ${timeText(new Date(date))} · id ${id}`;
