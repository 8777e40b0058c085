// Mailboxes in memory. Handed to the mail service, they let everything about mail run without a server.

import { DAY_MS } from '../../../foundation/clock.ts';
import {
  cleanAddressList,
  isAutomatedAddress,
  isEmailAddress,
  type MailAddress,
  normalizeAddress,
  parseAddressList,
} from '../addresses.ts';
import { readableBody, snippetOf } from '../reading/readable-body.ts';
import { isAnswerTo } from '../subjects.ts';
import {
  checkStopped,
  type MailBody,
  type MailCursor,
  type MailFacts,
  type MailFlags,
  type MailFolder,
  type MailHeader,
  type MailLook,
  type MailMessage,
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
  threadFacts,
} from '../transport.ts';
import { destinationOf, noSuchFolder, pickFolder, roleOf } from './folders.ts';
import { appPasswordHint } from './mail-errors.ts';

/**
 * The position sets the `uidValidity`: INBOX gets 1000, Sent 1001, Archive 1005. Another order
 * would change every ref.
 */
const FAKE_FOLDERS = ['INBOX', 'Sent', 'Drafts', 'Trash', 'Junk', 'Archive'];

type Addresses = string | MailAddress | (string | MailAddress)[];
/**
 * `reply` and `threadKey` aren't stored, because `threadFacts` derives them from the ids whenever
 * they are needed.
 */
type StoredMail = MailMessage & Pick<MailFacts, 'automated' | 'autoReply' | 'answered'>;
type AddressFields = 'from' | 'to' | 'cc' | 'replyTo';

/**
 * Only the subject is required. Addresses may be written loosely, and the body is given flat;
 * `deliver` makes the ref, the parts and the snippet.
 */
export type FakeDelivery = Partial<Omit<StoredMail, AddressFields | 'ref' | 'snippet' | 'parts'>> &
  Partial<Record<AddressFields, Addresses>> &
  MailBody & { subject: string; folder?: string };

/**
 * `messages` stays in the order of filing, so its uids ascend, which `nextPortion` relies on.
 */
interface FolderEntry {
  folder: MailFolder;
  uidValidity: number;
  nextUid: number;
  messages: StoredMail[];
}

/**
 * Holds the mailboxes that outlive any one transport: two transports for the same address work on
 * the same box, and whatever is put into it directly shows up in both.
 */
export class FakeMail {
  readonly now: () => Date;
  readonly boxes = new Map<string, FakeMailbox>();
  /** "<address>: <operation>", in the order of the calls. */
  readonly log: string[] = [];
  /**
   * Each password given to `factory`, also those whose login is refused later.
   */
  readonly passwords: string[] = [];
  /** Addresses whose logins are refused. */
  readonly refused = new Set<string>();
  /** Recipients that every send turns down. */
  readonly rejecting = new Set<string>();
  readonly #sendErrors = new Map<string, Error | undefined>();

  constructor(now = () => new Date()) {
    this.now = now;
  }

  /**
   * Makes the mailbox on first use and hands out the same one from then on.
   */
  box(written: string): FakeMailbox {
    const address = normalizeAddress(written);
    const box = this.boxes.get(address) ?? new FakeMailbox(address, this.now);
    this.boxes.set(address, box);
    return box;
  }

  /** Without an error, its sends work again. */
  failSendsFrom(address: string, error?: Error): void {
    this.#sendErrors.set(normalizeAddress(address), error);
  }

  /**
   * An arrow function, so it can be passed on without losing `this`. Refusals, send errors and
   * rejected recipients are read when the transport is made; changing them later affects only
   * transports made after that. A box's `password`, however, is checked at each call.
   */
  readonly factory = (
    { address, provider }: { address: string; provider: string },
    password: string,
  ): MailTransport => {
    this.passwords.push(password);
    const box = this.box(address);
    return new FakeMailTransport(box, password, {
      provider,
      refuseLogin: this.refused.has(box.address),
      failSend: this.#sendErrors.get(box.address),
      rejectRecipients: [...this.rejecting].map(normalizeAddress),
      log: (operation) => this.log.push(`${box.address}: ${operation}`),
    });
  };
}

class FakeMailbox {
  readonly address: string;
  readonly now: () => Date;
  readonly folders = new Map<string, FolderEntry>(
    FAKE_FOLDERS.map((path, at) => [
      path,
      { folder: { path, name: path, role: roleOf(path) }, uidValidity: 1000 + at, nextUid: 1, messages: [] },
    ]),
  );
  /**
   * As handed to `send`; the copy that can be searched lies in the Sent folder.
   */
  readonly sent: OutgoingMail[] = [];
  /** Null takes any. */
  password: string | null = null;
  #delivered = 0;

  constructor(address: string, now: () => Date) {
    this.address = address;
    this.now = now;
  }

  list(): MailFolder[] {
    return [...this.folders.values()].map(({ folder }) => folder);
  }

  folder(path: string): FolderEntry {
    const entry = this.folders.get(path);
    if (!entry) throw noSuchFolder(path);
    return entry;
  }

  /**
   * The order of the spread matters: what stands before `...mail` is a default that the delivery
   * may override, what stands after it is always computed here. An unknown folder throws.
   */
  deliver(delivery: FakeDelivery): MailRef {
    const {
      folder = 'INBOX',
      from,
      to = this.address,
      cc,
      replyTo,
      date,
      text,
      html,
      calendar,
      ...mail
    } = delivery;
    const parts = [{ text, html, calendar }];
    // Only the first sender is kept, and without any, a placeholder steps in, so a delivered mail
    // always has one.
    const [sender = { name: '', address: 'someone@example.com' }] = fakeAddresses(from);
    this.#delivered += 1;
    return file(this.folder(folder), {
      seen: false,
      flagged: false,
      messageId: `<fake-${this.#delivered}@example.com>`,
      inReplyTo: null,
      references: [],
      attachments: [],
      automated: mail.autoReply || isAutomatedAddress(sender.address),
      autoReply: false,
      answered: false,
      ...mail,
      from: sender,
      to: fakeAddresses(to),
      cc: fakeAddresses(cc),
      replyTo: fakeAddresses(replyTo),
      date: (date ? new Date(date) : this.now()).toJSON(),
      arrivedAt: this.now().toJSON(),
      parts,
      snippet: snippetOf(parts),
    });
  }

  /**
   * The folder's own array, not a copy. `moveTo` replaces the array of the folder that a mail
   * leaves, so ask again after a move.
   */
  messages(path = 'INBOX'): StoredMail[] {
    return this.folder(path).messages;
  }

  /**
   * Null for an unknown folder, another `uidValidity` or a uid that has gone; unlike `folder`, it
   * never throws for a path.
   */
  find({ folder, uidValidity, uid }: MailRef): StoredMail | null {
    const entry = this.folders.get(folder);
    return (entry?.uidValidity === uidValidity && entry.messages.find(({ ref }) => ref.uid === uid)) || null;
  }

  /**
   * The mail gets the next uid of its new folder, so the old ref finds nothing afterwards.
   */
  moveTo(ref: MailRef, target: FolderEntry): MailRef | null {
    const mail = this.find(ref);
    if (!mail) return null;
    const source = this.folder(ref.folder);
    source.messages = source.messages.filter((other) => other !== mail);
    return file(target, mail);
  }

  textOf(ref: MailRef): string {
    return readableBody(...(this.find(ref)?.parts ?? [])).text;
  }
}

interface FakeSwitches {
  provider: string;
  refuseLogin: boolean;
  failSend?: Error;
  rejectRecipients: string[];
  log(operation: string): void;
}

/**
 * Every operation begins with `#logIn`, so it is logged and can be refused before it touches the
 * mailbox.
 */
class FakeMailTransport implements MailTransport {
  readonly #box: FakeMailbox;
  readonly #password: string;
  readonly #switches: FakeSwitches;

  constructor(box: FakeMailbox, password: string, switches: FakeSwitches) {
    this.#box = box;
    this.#password = password;
    this.#switches = switches;
  }

  async verify() {
    this.#logIn('verify');
  }

  /**
   * An empty `from` fits every sender, and without `sinceDays` age doesn't matter. Each word may
   * occur in the sender, the recipients, the subject or the readable text.
   */
  async search({ folder, words = [], from = '', sinceDays, unread, limit }: MailSearch) {
    const box = this.#logIn('search');
    const { path } = pickFolder(box.list(), folder);
    const holds = (texts: string[], word: string) =>
      texts.join(' ').toLowerCase().includes(word.toLowerCase());
    const found = box.messages(path).filter((mail) => {
      const [sender = '', ...to] = [mail.from, ...mail.to].map((one) => `${one?.name} ${one?.address}`);
      return (
        !(unread && mail.seen) &&
        (!sinceDays || this.#isRecent(mail, sinceDays)) &&
        holds([sender], from) &&
        words.every((word) => holds([sender, ...to, mail.subject, readableBody(...mail.parts).text], word))
      );
    });
    // `filter` made a new array, so sorting it leaves the folder in the order of its uids.
    return { folder: path, headers: found.sort(newestFirst).slice(0, limit).map(headerOnly) };
  }

  async lastFrom(people: string[], { sinceDays, limit }: { sinceDays: number; limit: number }) {
    const box = this.#logIn('lastFrom');
    const lately = [...box.messages('INBOX'), ...box.messages('Archive')].filter((mail) =>
      this.#isRecent(mail, sinceDays),
    );
    // The limit holds per person: two people and a limit of 3 give up to six mails.
    return people.flatMap((one) => lately.filter(({ from }) => from?.address === one).slice(-limit));
  }

  async header(ref: MailRef) {
    const mail = this.#logIn('header').find(ref);
    return mail && headerOnly(mail);
  }

  async fetch(ref: MailRef) {
    // A copy, so that callers can't change the stored mail through it.
    return structuredClone(this.#logIn('fetch').find(ref));
  }

  async setFlags(ref: MailRef, { seen, flagged }: MailFlags) {
    const mail = this.#logIn('setFlags').find(ref);
    if (!mail) throw mailGone();
    // `??` keeps the old flag only when none was given; false does clear it.
    mail.seen = seen ?? mail.seen;
    mail.flagged = flagged ?? mail.flagged;
  }

  async move(ref: MailRef, target: MoveTarget) {
    const box = this.#logIn('move');
    const { path } = destinationOf(box.list(), target);
    const moved = box.moveTo(ref, box.folder(path));
    if (!moved) throw mailGone();
    return { folder: path, ref: moved };
  }

  async fetchNew(folder: string, cursor: MailCursor | null, look: MailLook) {
    const box = this.#logIn('fetchNew');
    const { sinceDays, limit, called = '', wants = () => true, signal } = look;
    if (signal?.aborted) throw checkStopped();
    const entry = box.folder(pickFolder(box.list(), folder).path);
    // With a cursor that still holds, age is ignored, so mail that arrived during a long pause is
    // still found. Otherwise `sinceDays` sets the bounds.
    const isKnown = cursor?.uidValidity === entry.uidValidity;
    const people = ({ from, to, cc }: MailHeader) =>
      JSON.stringify(entry.folder.role === 'sent' ? [to, cc] : from).toLowerCase();
    const mails = entry.messages.filter(
      (mail) => (isKnown || this.#isRecent(mail, sinceDays)) && people(mail).includes(called),
    );
    // With a cursor at uid 4, new uids 5, 6 and 7 and a limit of 2, this look takes 6 and 7. The
    // next cursor stands at 7 with a gap after 4 and before 6, so 5 comes next time.
    const { portion, next } = nextPortion(
      mails.map(({ ref }) => ref.uid),
      cursor,
      { ...entry, limit },
    );
    const headers = mails
      .filter(({ ref }) => portion.includes(ref.uid))
      .map((mail) => ({
        ...headerOnly(mail),
        ...threadFacts(mail),
        automated: mail.automated,
        autoReply: mail.autoReply,
        answered: mail.answered,
      }));
    // `wants` sees a blank snippet, so it can't decide by the text. The cursor has already moved
    // on: a mail that is turned down here isn't offered again.
    return { headers: headers.filter((header) => wants({ ...header, snippet: '' })), cursor: next };
  }

  /**
   * One entry per mail and recipient, so an address that was written to twice comes twice.
   */
  async writtenTo(asked: string[]) {
    const sent = this.#logIn('writtenTo').messages('Sent');
    return sent
      .flatMap((mail) => {
        const isAnswer = isAnswerTo({ ...mail, ...threadFacts(mail) });
        return [...mail.to, ...mail.cc].map((one) => ({ ...one, isAnswer, at: mail.date }));
      })
      .filter(({ address }) => asked.includes(address));
  }

  /**
   * All checks come before anything is stored, so a send that throws leaves no trace but its log
   * entry.
   */
  async send(mail: OutgoingMail) {
    const box = this.#logIn('send');
    const { failSend, rejectRecipients } = this.#switches;
    if (failSend) throw failSend;
    const recipients = recipientsOf(mail);
    const wrong = recipients.find((address) => !isEmailAddress(address));
    if (wrong !== undefined) throw new MailProblem(`“${wrong}” isn't an email address.`);
    const rejected = recipients.filter((address) => rejectRecipients.includes(address));
    // Also true without any recipients, as 0 equals 0. If just some are turned down, the mail goes
    // out and they are returned.
    if (rejected.length === recipients.length)
      throw new MailProblem("The server wouldn't take that email: every recipient was turned down.");

    box.sent.push(mail);
    const messageId = `<sent-${box.sent.length}@example.com>`;
    box.deliver({ ...mail, folder: 'Sent', seen: true, messageId });
    return { messageId, rejected };
  }

  #logIn(operation: string): FakeMailbox {
    const { log, refuseLogin, provider } = this.#switches;
    log(operation);
    // A box whose password is null compares the given one with itself, which lets any in.
    if (refuseLogin || (this.#box.password ?? this.#password) !== this.#password)
      throw new MailProblem(appPasswordHint(provider), 'login');
    return this.#box;
  }

  /**
   * A mail without a date gives NaN, which compares as false, so it is never recent. One exactly
   * `days` old still is.
   */
  #isRecent({ date }: MailHeader, days: number): boolean {
    return Date.parse(date ?? '') >= this.#box.now().getTime() - days * DAY_MS;
  }
}

/**
 * The one place that gives out uids: they start at 1 in each folder and aren't used again after a
 * move. `ref` comes last to replace the one that a moved mail brings along.
 */
function file(entry: FolderEntry, mail: Omit<StoredMail, 'ref'>): MailRef {
  const ref = { folder: entry.folder.path, uidValidity: entry.uidValidity, uid: entry.nextUid };
  entry.nextUid += 1;
  entry.messages.push({ ...mail, ref });
  return ref;
}

function headerOnly(mail: MailMessage): MailHeader {
  const { parts, attachments, replyTo, messageId, inReplyTo, references, ...header } = mail;
  return header;
}

/**
 * One address, a list of them or a string that holds several all end up as one flat list; nothing
 * given makes an empty one.
 */
function fakeAddresses(value: Addresses = []): MailAddress[] {
  return [value]
    .flat()
    .flatMap((one) => (typeof one === 'string' ? parseAddressList(one).addresses : cleanAddressList([one])));
}
