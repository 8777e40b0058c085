import { DAY_MS, timeAfter } from '../../foundation/clock.ts';
import type { Service } from '../../foundation/service.ts';
import { redactSecrets } from '../../foundation/text/sensitive-data.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import { secretsHeldBack } from '../../tools/saved-secrets.ts';
import type { DescribeContext } from '../../tools/tool.ts';
import { type MailAddress, notesOnStrangers, parseAddressList } from './addresses.ts';
import { ConnectedAccounts, type ConnectedAccountsOptions, NO_SUCH_ACCOUNT } from './connected-accounts.ts';
import { lookForAnswers } from './look-for-answers.ts';
import { AccountRecords, type MailAccount } from './mail-accounts.ts';
import { MAX_WATCHES, type MailNews, type MailWatch, MailWatches } from './mail-watches.ts';
import { SendRecord, type SendStatus } from './send-record.ts';
import {
  type MailCursor,
  type MailFlags,
  type MailHeader,
  type MailMessage,
  MailProblem,
  type MailRef,
  type MailSearch,
  mailId,
  type NewHeader,
  type NewMail,
  newestFirst,
  type OutgoingMail,
  parseMailId,
  recipientsOf,
  type SendResult,
  type WrittenTo,
} from './transport.ts';

/** The first look at a folder, and how many mails each later one takes. */
const FIRST_CHECK = { days: 3, max: 25 };
const CHECK_MAX = 50;
/** Of people whom an owner may mean by a name. */
const MOST_HEADS = 300;

/** Each is looked for by itself. */
const MOST_LOOKED_UP = 10;
/** In some chats, a number has an address: "351912345678@chats.example" */
const IS_PHONE = /^\d{10,}(?:-\d+)?@/;

/** After so many looks in a row that failed, some two minutes apart, a wait whose time is up ends all the same. */
const PATIENCE = 30;

export interface FoundMail {
  id: string;
  account: MailAccount;
  header: MailHeader;
}

export interface SentMail extends Omit<SendResult, 'messageId'> {
  /** It had been sent under this key before, and wasn't now. */
  again: boolean;
  messageId: string | null;
  watch: MailWatch | null;
}

interface WaitsLook {
  account: MailAccount;
  waits: MailWatch[];
  headers: NewHeader[];
  cursor: MailCursor;
}

export type MailServiceOptions = Omit<ConnectedAccountsOptions, 'records' | 'sends'>;

/** The only road from Kelvo to a mailbox. */
export class MailService implements Service {
  readonly accounts: ConnectedAccounts;
  readonly watches: MailWatches;
  readonly #needs: MailServiceOptions;
  readonly #records: AccountRecords;
  readonly #sends: SendRecord;
  /** The keys of the mails that are being sent. */
  readonly #underWay = new Set<string>();
  /** By account and folder, the heads of the last mails: to look through all of them takes seconds. */
  readonly #heads = new Map<string, NewMail>();
  /** By account, how many looks for answers have failed in a row. */
  readonly #failedLooks = new Map<string, number>();

  constructor(options: MailServiceOptions) {
    const { store, clock } = options;
    const records = new AccountRecords(store.db);
    const sends = new SendRecord(store.db, clock);
    this.#needs = options;
    this.#records = records;
    this.#sends = sends;
    this.accounts = new ConnectedAccounts({ ...options, records, sends });
    this.watches = new MailWatches(store, clock);
  }

  /** In all of the vorl's accounts unless one is named. One that fails leaves a note, and the others go on. */
  async search(
    vorlId: string,
    { account: name, ...query }: MailSearch & { account?: string },
  ): Promise<{ items: FoundMail[]; notes: string[] }> {
    const accounts = name ? [this.accounts.choose(vorlId, name)] : this.accounts.requireAny(vorlId);
    const items: FoundMail[] = [];
    const notes: string[] = [];
    await Promise.all(
      accounts.map(async (account) => {
        try {
          const { headers } = await this.accounts.reach(account, (transport) => transport.search(query));
          items.push(...headers.map((header) => ({ id: mailId(account.id, header.ref), account, header })));
        } catch (error) {
          notes.push(`I couldn't search ${account.address}: ${errorMessage(error)}`);
        }
      }),
    );
    return { items: items.sort((a, b) => newestFirst(a.header, b.header)).slice(0, query.limit), notes };
  }

  /** What these people wrote last, newest first, whichever account it came to, as far as they can be searched. */
  async lastFrom(vorlId: string, people: string[], look: { sinceDays: number; limit: number }) {
    const accounts = this.accounts.list(vorlId).filter(({ auth }) => auth === 'password');
    const mails = accounts.map((account) =>
      this.accounts
        .reach(account, (transport) => transport.lastFrom(people, look))
        .catch((error) => {
          this.#needs.log.warn("couldn't look for letters", { error: errorMessage(error) });
          return [];
        }),
    );
    return (await Promise.all(mails)).flat().sort(newestFirst).slice(0, look.limit);
  }

  async read(vorlId: string, id: string): Promise<{ account: MailAccount; message: MailMessage }> {
    const { account, ref } = this.#locate(vorlId, id);
    return {
      account,
      message: stillThere(await this.accounts.reach(account, (transport) => transport.fetch(ref))),
    };
  }

  async peek(vorlId: string, id: string): Promise<{ account: MailAccount; header: MailHeader }> {
    const { account, ref } = this.#locate(vorlId, id);
    return {
      account,
      header: stillThere(await this.accounts.reach(account, (transport) => transport.header(ref))),
    };
  }

  async mark(vorlId: string, id: string, flags: MailFlags): Promise<void> {
    const { account, ref } = this.#locate(vorlId, id);
    await this.accounts.reach(account, (transport) => transport.setFlags(ref, flags));
  }

  /** `id` is the mail's new one, if the server told it. */
  async moveTo(vorlId: string, id: string, role: 'archive' | 'trash') {
    const { account, ref } = this.#locate(vorlId, id);
    const moved = await this.accounts.reach(account, (transport) => transport.move(ref, { role }));
    return { account, folder: moved.folder, id: moved.ref && mailId(account.id, moved.ref) };
  }

  /** What has arrived in the inbox since the last look. Until `keepPlace` is called, it is all there for the next one. */
  async newSince(
    accountId: string,
    signal?: AbortSignal,
  ): Promise<{ mails: NewHeader[]; keepPlace(): void }> {
    const account = this.#records.get(accountId);
    if (!account) throw new MailProblem(NO_SUCH_ACCOUNT, 'missing');
    const cursor = this.#records.cursor(accountId, 'INBOX');
    const look = { sinceDays: FIRST_CHECK.days, limit: cursor ? CHECK_MAX : FIRST_CHECK.max, signal };
    const { headers, cursor: next } = await this.accounts.reach(account, (transport) =>
      transport.fetchNew('INBOX', cursor, look),
    );
    const keepPlace = () => {
      if (!this.#records.get(accountId)) return;
      this.#records.setCursor(accountId, 'INBOX', next, this.#now());
      this.#records.setError(accountId, null, this.#now());
    };
    return { mails: headers, keepPlace };
  }

  containsSecret(turn: DescribeContext, ...texts: string[]): boolean {
    const secrets = secretsHeldBack(this.#needs, turn);
    return texts.some((text) => redactSecrets(text, secrets) !== text);
  }

  /**
   * Under which names the account has written to these addresses. Whoever isn't among them got no mail yet. Kelvo's own
   * mails count too where no folder holds them.
   */
  async writtenTo(account: MailAccount, addresses: string[]): Promise<WrittenTo[]> {
    const sends = this.#sends.recipients().filter(({ address }) => addresses.includes(address));
    const unnamed = sends.flatMap(({ address, accountId }) =>
      accountId === account.id ? { name: '', address } : [],
    );
    try {
      const found = await this.accounts.reach(account, (transport) => transport.writtenTo(addresses));
      // Under no name, vorls write, and mail programs by themselves, as after a click on “Unsubscribe”.
      return [...found.filter(({ name, isAnswer }) => name || isAnswer), ...unnamed];
    } catch (error) {
      this.#needs.log.warn("couldn't check who an account has written to", { error: errorMessage(error) });
      return unnamed;
    }
  }

  /** To whom the owner has written in the last months, and who wrote to them lately; whoever has a certain name, also long ago. */
  async peopleOf(vorlId: string, name?: string): Promise<MailAddress[]> {
    const accounts = this.accounts.list(vorlId).filter(({ auth }) => auth === 'password');
    const found = accounts.flatMap((account) => [
      this.#peopleIn(account, 'Sent', 180),
      this.#peopleIn(account, 'INBOX', 14),
      ...(name
        ? [this.#peopleIn(account, 'Sent', 730, name), this.#peopleIn(account, 'INBOX', 180, name)]
        : []),
    ]);
    return (await Promise.all(found)).flat();
  }

  /** What the mails say isn't read. */
  async #peopleIn(account: MailAccount, folder: 'Sent' | 'INBOX', sinceDays: number, called = '') {
    const key = `${account.id} ${folder} ${called}`;
    const last = this.#heads.get(key);
    const headers = [...(last?.headers ?? [])];
    const wants = (mail: NewHeader) => {
      if (!mail.autoReply && !mail.isNewsletter) headers.push(mail);
      return false;
    };
    const { cursor } = await this.accounts.reach(account, (transport) =>
      transport.fetchNew(folder, last?.cursor ?? null, { sinceDays, limit: MOST_HEADS, called, wants }),
    );
    const first = timeAfter(this.#needs.clock.now(), -sinceDays * DAY_MS);
    const lately = headers.filter((mail) => (mail.arrivedAt ?? mail.date ?? first) >= first);
    this.#heads.set(key, { headers: lately, cursor });
    return lately.flatMap(({ from, to, cc }) => (folder === 'Sent' ? [...to, ...cc] : (from ?? [])));
  }

  /** What a card says of the addresses among these texts to which none of the vorl's accounts has written. */
  async notesOnStrangers(vorlId: string, texts: string[]): Promise<string[]> {
    const accounts = this.accounts.list(vorlId);
    const own = this.accounts.addresses(vorlId);
    const addresses = parseAddressList(texts)
      .addresses.map(({ address }) => address)
      .filter((address) => !own.includes(address) && !IS_PHONE.test(address));
    if (accounts.length === 0 || addresses.length === 0) return [];
    const [some, left] = [addresses.slice(0, MOST_LOOKED_UP), addresses.length - MOST_LOOKED_UP];
    const known = await Promise.all(accounts.map((account) => this.writtenTo(account, some)));
    const notes = notesOnStrangers(some, known.flat());
    return left > 0 ? [...notes, `I didn't check whether you have written to the other ${left}.`] : notes;
  }

  /** Without those that are on their way just now: of them it will be known whether they went out. */
  keysOfSends(keyStart: string, draft: OutgoingMail, status: SendStatus): string[] {
    return this.#sends
      .keysOf(keyStart, recipientsOf(draft), status)
      .filter((key) => !this.#underWay.has(key));
  }

  assertCanSend(account: MailAccount): void {
    this.#sends.assertCanSend(account);
  }

  /** Sends at most once for a key, whatever breaks off in between, and then waits for the answer. */
  async send(vorlId: string, accountId: string, callKey: string, draft: OutgoingMail): Promise<SentMail> {
    const account = this.accounts.require(vorlId, accountId);
    const earlier = this.#sends.statusOf(callKey);
    if (earlier === 'sent') return { again: true, rejected: [], messageId: null, watch: null };
    if (earlier === 'sending') {
      throw new MailProblem(
        'I started sending this email earlier but never heard back whether it went out. Look in the Sent folder before sending it again.',
        'unsure',
      );
    }
    this.assertCanSend(account);
    // On record before the first wait: a second call finds it, and so does the start after a crash.
    this.#sends.begin(account, callKey, recipientsOf(draft));

    this.#underWay.add(callKey);
    try {
      const result = await this.accounts
        .reach(account, (transport) => transport.send(draft))
        .catch((error) => {
          if (!(error instanceof MailProblem && error.kind === 'unsure')) this.#sends.notSent(callKey);
          throw error;
        });
      return this.#needs.store.transaction(() => {
        this.#sends.sent(callKey);
        const watch = this.#waitForAnswer(account, draft, result.messageId);
        return { ...result, again: false, messageId: result.messageId || null, watch };
      });
    } finally {
      this.#underWay.delete(callKey);
    }
  }

  /** Looks through each watched inbox. `tell` runs in the transaction that ends the waits, so no news gets lost. */
  async checkWatches({
    signal,
    tell,
  }: {
    signal?: AbortSignal;
    tell?: (news: MailNews) => void;
  } = {}): Promise<MailNews> {
    const { store, log } = this.#needs;
    const startedAt = this.#now();
    const looks: WaitsLook[] = [];
    for (const account of this.watches.accountsWatched().flatMap((id) => this.#records.get(id) ?? [])) {
      try {
        looks.push(await this.#lookForAnswers(account, startedAt, signal));
        this.#failedLooks.delete(account.id);
      } catch (error) {
        if (signal?.aborted) return { heard: [], expired: [], unseen: [], stopped: [] };
        this.#failedLooks.set(account.id, (this.#failedLooks.get(account.id) ?? 0) + 1);
        log.warn('looking for answers failed', { accountId: account.id, error: errorMessage(error) });
      }
    }

    return store.transaction(() => {
      const orphaned = this.watches.accountsWatched().filter((id) => !this.#records.get(id));
      const stopped = orphaned.flatMap((id) => this.#stopWaits(id));
      // Before any runs out: its answer may have come while Kelvo was off.
      const heard = looks.flatMap(({ account, waits, headers, cursor }) => {
        this.#records.setCursor(account.id, 'INBOX, for waits', cursor, this.#now());
        return this.watches.hear(waits, headers, this.accounts.addresses(account.vorlId));
      });
      const news = { heard, stopped, ...this.#endDueWaits(looks, startedAt) };
      tell?.(news);
      return news;
    });
  }

  forgetVorl(vorlId: string): void {
    for (const { id } of this.accounts.list(vorlId)) this.#stopWaits(id);
  }

  async #lookForAnswers(account: MailAccount, now: string, signal?: AbortSignal): Promise<WaitsLook> {
    const waits = this.watches.watchingOn(account.id);
    const { headers, cursor } = await lookForAnswers({
      waits,
      own: this.accounts.addresses(account.vorlId),
      cursor: this.#records.cursor(account.id, 'INBOX, for waits'),
      now,
      fetchNew: (...asked) => this.accounts.reach(account, (transport) => transport.fetchNew(...asked)),
      signal,
    });
    return { account, waits, headers, cursor };
  }

  /** Says that nothing came only where all mail was seen. */
  #endDueWaits(looks: WaitsLook[], now: string): Pick<MailNews, 'expired' | 'unseen'> {
    const expired: MailWatch[] = [];
    const unseen: MailWatch[] = [];
    for (const watch of this.watches.due(now)) {
      const look = looks.find(({ waits }) => waits.some(({ id }) => id === watch.id));
      // A web mailbox shows only what is unread.
      if (look?.account.auth === 'password') expired.push(this.watches.expire(watch));
      else if (look || (this.#failedLooks.get(watch.accountId) ?? 0) >= PATIENCE)
        unseen.push(this.watches.stop(watch));
    }
    return { expired, unseen };
  }

  #stopWaits(accountId: string): MailWatch[] {
    return this.watches.watchingOn(accountId).map((watch) => this.watches.stop(watch));
  }

  #waitForAnswer(
    { id: accountId, vorlId }: MailAccount,
    { to, subject, inReplyTo, references = [] }: OutgoingMail,
    messageId: string,
  ): MailWatch | null {
    const address = to.map((one) => one.address).join(', ');
    if (!address || !messageId || !this.#records.get(accountId) || this.watches.count(vorlId) >= MAX_WATCHES)
      return null;
    const answered = [...references, ...(inReplyTo ? [inReplyTo] : [])];
    const threadKey = answered[0] ?? messageId;
    return this.watches.add({
      vorlId,
      accountId,
      kind: 'reply',
      messageId,
      threadKey,
      address,
      subject,
      answered,
    });
  }

  #now(): string {
    return this.#needs.clock.now().toISOString();
  }

  #locate(vorlId: string, id: string): { account: MailAccount; ref: MailRef } {
    const parsed = parseMailId(id);
    if (!parsed)
      throw new MailProblem(
        "That isn't an email id. Use the id from a search result, exactly as written.",
        'missing',
      );
    return { account: this.accounts.require(vorlId, parsed.accountId), ref: parsed.ref };
  }
}

function stillThere<Mail>(mail: Mail | null): Mail {
  if (!mail) throw new MailProblem("That email isn't there any more. Search again for it.", 'missing');
  return mail;
}
