/*
 * Reads and changes mailboxes over IMAP and sends over SMTP for one account with a password.
 * Mailbox operations hand a callback to `#imap`, which makes a fresh client, runs the callback
 * through `inSession` and turns what it throws into a `MailProblem`. Reading goes from folder to
 * uids to heads to text, and uids hold only within the opened folder and its uidValidity. Sending
 * builds the raw bytes first, passes them to SMTP, and only then may append the same bytes to
 * Sent. Operations share the login, the password and the time limits, but no connection.
 */
import { mailClients } from '#platform/mail-clients';
import { DAY_MS } from '../../../foundation/clock.ts';
import { addressDomain, normalizeAddress } from '../addresses.ts';
import type { MailAccount } from '../mail-accounts.ts';
import { isAnswerTo } from '../subjects.ts';
import {
  type MailCursor,
  type MailFlags,
  type MailLook,
  MailProblem,
  type MailRef,
  type MailSearch,
  type MailTransport,
  type MoveTarget,
  mailGone,
  newestFirst,
  nextPortion,
  type OutgoingMail,
  recipientsOf,
  type SendResult,
  type WrittenTo,
} from '../transport.ts';
import { destinationOf, folderByRole, pickFolder } from './folders.ts';
import { type ImapSession, inSession } from './imap-session.ts';
import { type ErrorContext, mailErrorFor, sendErrorFor } from './mail-errors.ts';
import { headerOf, messageOf, newHeaderOf, type Received } from './received-message.ts';

/**
 * In milliseconds. The first three go to both clients through `#connection`; `call` limits a whole
 * IMAP session and has no part in SMTP.
 */
const TIMEOUTS = { connect: 20_000, greeting: 15_000, socket: 60_000, call: 90_000 };
/** So many mails to somebody tell under which names the owner writes to them. */
const MOST_SENT = 20;

/** They put what is sent into Sent by themselves. */
const SELF_FILING_PROVIDERS = ['gmail', 'yahoo', 'outlook'];

export interface ImapSmtpOptions {
  timeouts?: Partial<typeof TIMEOUTS>;
}

type Login = Pick<MailAccount, 'address' | 'provider' | 'username' | 'imap' | 'smtp'>;

/** An account with a password: read over IMAP, sent over SMTP, always encrypted. Each operation connects anew. */
export class ImapSmtpTransport implements MailTransport {
  readonly #account: Login;
  readonly #password: string;
  readonly #timeouts: typeof TIMEOUTS;

  constructor(account: Login, password: string, { timeouts }: ImapSmtpOptions = {}) {
    this.#account = account;
    this.#password = password;
    // Leave a key out to keep its default: one that is set to undefined would overwrite it, since
    // a spread copies it.
    this.#timeouts = { ...TIMEOUTS, ...timeouts };
  }

  async verify(): Promise<void> {
    // No work of its own: what goes wrong in setting up the session is enough to know. If this
    // throws, SMTP isn't tried.
    await this.#imap(async () => undefined);
    const smtp = await this.#smtp();
    await smtp.verify().catch((error) => {
      const problem = mailErrorFor(error, this.#errorContext('smtp'));
      // Both servers get the same username and password, so a refusal only here needs its own
      // wording. Other problems pass as they are.
      if (problem.kind !== 'login') throw problem;
      throw new MailProblem(
        `Reading your mail worked, but the server for sending didn't accept the login. ${problem.message}`,
        'login',
      );
    });
  }

  search({ folder, words = [], from, sinceDays, unread, limit }: MailSearch) {
    return this.#imap(async (imap) => {
      const open = await imap.open(pickFolder(await imap.folders(), folder).path);
      const criteria = {
        ...(unread && { seen: false }),
        ...(from && { from }),
        ...(sinceDays && { since: daysAgo(sinceDays) }),
      };
      let uids: number[] | undefined;
      // Each word is a search of its own, and a mail must be found by all of them: [4, 7, 9] and
      // then [7, 9, 12] leave [7, 9]. When nothing is left, `uids` is [] and not undefined, so the
      // newest mails don't stand in for a search without hits.
      for (const text of words) {
        const found = new Set(await imap.uids({ ...criteria, text }));
        uids = (uids ?? [...found]).filter((uid) => found.has(uid));
        if (uids.length === 0) break;
      }
      if (Object.keys(criteria).length > 0) uids ??= await imap.uids(criteria);

      // Positions in the folder, not uids: of 120 mails with a limit of 20, "101:*". A folder with
      // fewer mails than the limit starts at 1, and an empty one has no position to ask for.
      const newest = open.count > 0 ? `${Math.max(1, open.count - limit + 1)}:*` : [];
      const mails = await imap.read(await imap.heads(open, uids?.slice(-limit) ?? newest));
      // A range up to "*" can take in mail that arrived since the folder was opened, so the limit
      // is applied again after sorting.
      return { folder: open.folder, headers: mails.map(headerOf).sort(newestFirst).slice(0, limit) };
    });
  }

  lastFrom(people: string[], { sinceDays, limit }: { sinceDays: number; limit: number }) {
    return this.#imap(async (imap) => {
      const folders = await imap.folders();
      const all = folders.filter(({ role }) => role === 'all');
      const mails: Received[] = [];
      // A folder with all mail makes the others needless, and reading them too would bring the
      // same mails twice.
      for (const { path } of all.length > 0
        ? all
        : folders.filter(({ role }) => /inbox|archive/.test(role ?? ''))) {
        const open = await imap.open(path);
        for (const from of people) {
          // The limit holds for each person in each folder, so a busy writer can't crowd out
          // another, and the result may be longer than `limit`.
          const found = await imap.uids({ from, since: daysAgo(sinceDays) });
          mails.push(...(await imap.read(await imap.heads(open, found.slice(-limit)), 'whole')));
        }
      }
      // "ana@x.test" stands in "susana@x.test", too.
      return mails.map(messageOf).filter(({ from }) => people.includes(from?.address ?? ''));
    });
  }

  header(ref: MailRef) {
    return this.#read(ref, 'start', headerOf);
  }

  fetch(ref: MailRef) {
    return this.#read(ref, 'whole', messageOf);
  }

  setFlags(ref: MailRef, { seen, flagged }: MailFlags) {
    return this.#imap(async (imap) => {
      await openToChange(imap, ref);
      for (const [flag, isWanted] of Object.entries({ '\\Seen': seen, '\\Flagged': flagged })) {
        // Undefined leaves a flag as it is, false takes it away. Flags change one by one, so the
        // first may already be set when the second is refused.
        if (isWanted === undefined) continue;
        const change = isWanted ? 'messageFlagsAdd' : 'messageFlagsRemove';
        if (!(await imap.client[change]([ref.uid], [flag], { uid: true })))
          throw new MailProblem("The server wouldn't mark that email.");
      }
    });
  }

  move(ref: MailRef, target: MoveTarget) {
    return this.#imap(async (imap) => {
      const folder = destinationOf(await imap.folders(), target).path;
      await openToChange(imap, ref);
      const moved = await imap.client.messageMove([ref.uid], folder, { uid: true });
      if (!moved) throw new MailProblem("The server wouldn't move that email.");
      // Not every server tells the new uid. Without it the move still counts, but `ref` is null.
      // The client gives uidValidity as a bigint, while refs compare it as a number.
      const uid = moved.uidMap?.get(ref.uid);
      return {
        folder,
        ref: uid && moved.uidValidity ? { folder, uidValidity: Number(moved.uidValidity), uid } : null,
      };
    });
  }

  fetchNew(folder: string, cursor: MailCursor | null, look: MailLook) {
    const { sinceDays, limit, called, wants, signal } = look;
    return this.#imap(async (imap) => {
      const { path, role } = pickFolder(await imap.folders(), folder);
      const open = await imap.open(path);
      // Under another uidValidity the old uids may name other mails, so the cursor is dropped and
      // the search starts over by date.
      const place = cursor?.uidValidity === open.uidValidity ? cursor : null;
      // With the cursor at uid 90, asks for "91:*"; with a gap after 40, for "41:*", so that the
      // gap is covered too. In Sent, `called` is looked for among the recipients, elsewhere as the
      // sender.
      const uids = await imap.uids({
        ...(place ? { uid: `${(place.gap?.after ?? place.uid) + 1}:*` } : { since: daysAgo(sinceDays) }),
        ...(called && (role === 'sent' ? { or: [{ to: called }, { cc: called }] } : { from: called })),
      });
      // `next` is settled before `wants` chooses, so mails that are turned down don't affect it.
      // If reading fails below, it isn't returned, and the caller still has the old cursor.
      const { portion, next } = nextPortion(uids, place, { ...open, limit });
      const heads = await imap.heads(open, portion);
      const wanted = wants ? heads.filter((head) => wants(newHeaderOf(head))) : heads;
      // The headers are made a second time because the snippet comes from the text, which `read`
      // has only now fetched.
      return { headers: (await imap.read(wanted)).map(newHeaderOf), cursor: next };
    }, signal);
  }

  writtenTo(asked: string[]) {
    return this.#imap(async (imap) => {
      const sent = folderByRole(await imap.folders(), 'sent');
      if (!sent) return [];
      const open = await imap.open(sent.path);
      const people: WrittenTo[] = [];
      for (const one of asked) {
        // Of 50 hits, the first and the last 20 are read; of 5, the Set drops the first one's
        // double.
        const found = await imap.uids({ or: [{ to: one }, { cc: one }] });
        // The first tells for how long they have known each other. A machine may have answered while the owner was away, and "ana@x.test" stands in "susana@x.test" too.
        const mails = (
          await imap.heads(open, [...new Set([...found.slice(0, 1), ...found.slice(-MOST_SENT)])])
        ).map(newHeaderOf);
        const recipients = mails.flatMap((mail) =>
          mail.autoReply
            ? []
            : [...mail.to, ...mail.cc].map((to) => ({ ...to, isAnswer: isAnswerTo(mail), at: mail.date })),
        );
        // Compares exactly, so `asked` must hold addresses in the form that the headers give them.
        // Somebody written to three times appears three times, with the name used in each mail.
        people.push(...recipients.filter(({ address }) => address === one));
      }
      return people;
    });
  }

  async send(mail: OutgoingMail): Promise<SendResult> {
    const { raw, messageId } = await this.#build(mail);
    const smtp = await this.#smtp();
    // SMTP delivers by the envelope, not by the To and Cc lines within `raw`.
    const envelope = { from: mail.from.address, to: recipientsOf(mail) };
    const { rejected } = await smtp.sendMail({ envelope, raw }).catch((error) => {
      throw sendErrorFor(error, this.#errorContext('smtp'));
    });
    // Appending where the provider files by itself would leave two copies. Elsewhere a failed
    // append only shows as `unfiled`.
    const isFiled = SELF_FILING_PROVIDERS.includes(this.#account.provider) || (await this.#fileAsSent(raw));
    return {
      messageId,
      rejected: rejected.map(normalizeAddress),
      unfiled: !isFiled,
    };
  }

  /** Built once, so that the copy in Sent is what went out, byte for byte. */
  async #build({ from, to, cc, subject, text, inReplyTo, references }: OutgoingMail) {
    const createTransport = await clients().smtp();
    // This transport opens no connection: it hands back the finished mail, as a Buffer because of
    // `buffer`, with the CRLF line ends of mail.
    const builder = createTransport({ streamTransport: true, buffer: true, newline: 'windows' });
    const { message, messageId } = await builder
      .sendMail({
        from,
        to,
        cc,
        subject,
        text,
        inReplyTo,
        references,
        xMailer: false,
        disableFileAccess: true,
        disableUrlAccess: true,
      })
      .catch((error) => {
        // Nothing has gone out yet, so `sendErrorFor` would be wrong here: it could say that the
        // mail may have been sent.
        throw mailErrorFor(error, this.#errorContext('smtp'));
      });
    return { raw: message as Buffer, messageId };
  }

  /** Never fails: the mail has gone out by now. */
  #fileAsSent(raw: Buffer): Promise<boolean> {
    return this.#imap(async (imap) => {
      const sent = folderByRole(await imap.folders(), 'sent');
      // A missing Sent folder gives false, just like a failed append. `\Seen` keeps the owner's
      // own mail from counting as unread.
      return Boolean(sent && (await imap.client.append(sent.path, raw, ['\\Seen'])));
    }).catch(() => false);
  }

  #read<T>(ref: MailRef, extent: 'start' | 'whole', recordOf: (mail: Received) => T): Promise<T | null> {
    return this.#imap(async (imap) => {
      const open = await imap.open(ref.folder);
      // Under a new uidValidity this uid may be another mail, so nothing is asked for and the
      // result is null, as for a mail that is gone.
      const heads = open.uidValidity === ref.uidValidity ? await imap.heads(open, [ref.uid]) : [];
      const [mail] = await imap.read(heads, extent);
      return mail ? recordOf(mail) : null;
    });
  }

  async #imap<T>(work: (imap: ImapSession) => Promise<T>, signal?: AbortSignal): Promise<T> {
    const ImapFlow = await clients().imap();
    const { host, secure } = this.#account.imap;
    try {
      // Where the port begins in the clear, `doSTARTTLS` makes encryption a condition, so the
      // login doesn't go out before it.
      const client = new ImapFlow({
        ...this.#connection('imap'),
        ...(!secure && { doSTARTTLS: true }),
        disableAutoIdle: true,
        clientInfo: { name: 'Kelvo Vorls' },
      });
      // The `await` matters: a promise returned without it would reject outside this `try`, and
      // callers would get the client's raw error.
      return await inSession(client, { host, limitMs: this.#timeouts.call, signal }, work);
    } catch (error) {
      throw mailErrorFor(error, this.#errorContext('imap'));
    }
  }

  async #smtp() {
    const createTransport = await clients().smtp();
    // `requireTLS` does for SMTP what `doSTARTTLS` does for IMAP. `name` is how the client
    // introduces itself, in place of the computer's host name.
    return createTransport({
      ...this.#connection('smtp'),
      requireTLS: !this.#account.smtp.secure,
      name: addressDomain(this.#account.address) || 'localhost',
      disableFileAccess: true,
      disableUrlAccess: true,
    });
  }

  #connection(server: 'imap' | 'smtp') {
    const { connect, greeting, socket } = this.#timeouts;
    // Both clients know these option names. `logger: false` matters for ImapFlow, which logs by
    // default.
    return {
      ...this.#account[server],
      auth: { user: this.#account.username, pass: this.#password },
      logger: false as const,
      connectionTimeout: connect,
      greetingTimeout: greeting,
      socketTimeout: socket,
    };
  }

  #errorContext(server: 'imap' | 'smtp'): ErrorContext {
    return { provider: this.#account.provider, host: this.#account[server].host, password: this.#password };
  }
}

function clients() {
  // Asked when an operation starts, so a transport can be constructed even where the platform has
  // no mail clients.
  if (!mailClients) throw new MailProblem("Email isn't available on this device. It works on a computer.");
  return mailClients;
}

/** Looks for the mail first: servers answer "done" for one that is gone. */
async function openToChange(imap: ImapSession, { folder, uidValidity, uid }: MailRef): Promise<void> {
  const open = await imap.open(folder, 'change');
  if (open.uidValidity !== uidValidity || !(await imap.uids({ uid: String(uid) })).includes(uid))
    throw mailGone();
}

function daysAgo(days: number): Date {
  return new Date(Date.now() - days * DAY_MS);
}
