// A vorl's mail accounts as they are stored, and what a new one has to bring.

import { bytesToHex, randomBytes } from '../../foundation/crypto.ts';
import type { Database } from '../../foundation/storage/database.ts';
import { isEmailAddress, normalizeAddress } from './addresses.ts';
import { type MailServer, presetFor, providerOf } from './presets.ts';
import { type MailCursor, MailProblem } from './transport.ts';

export const MAX_MAIL_ACCOUNTS = 5;

/** Two look through the same inbox, each at its own pace: the inbox's watcher, and the waits for answers. */
export type MailPlace = 'INBOX' | 'INBOX, for waits';

/**
 * In the table the two servers lie flat in six columns; `accountOf` puts a row back into this
 * shape.
 */
export interface MailAccount {
  id: string;
  vorlId: string;
  address: string;
  label: string;
  provider: string;
  imap: MailServer;
  smtp: MailServer;
  username: string;
  /** Of the password in the vault; "" for a web mail. */
  secretName: string;
  /** A web mail is reached through the vorl's browser, and can't be searched or read. */
  auth: 'password' | 'web';
  displayName: string;
  createdAt: string;
  /**
   * Null until `insert` or `setError` brings a time.
   */
  lastCheckedAt: string | null;
  /**
   * `setError` writes this together with `error`: 'ok' for null, 'error' for a text.
   */
  status: 'ok' | 'error';
  error: string | null;
}

export type MailAccountView = Omit<MailAccount, 'secretName'>;

/**
 * Takes `secretName` out and passes on the rest, so a field added to `MailAccount` shows up in the
 * view unless it is taken out here and in the type as well.
 */
export function accountView({ secretName: _, ...view }: MailAccount): MailAccountView {
  return view;
}

/**
 * Only the address and the password are required. `checkedLogin` finds the provider and the
 * servers where they are left out; it doesn't look at the label, the username or the display name.
 */
export interface NewMailAccount {
  address: string;
  password: string;
  provider?: string;
  imap?: MailServer;
  smtp?: MailServer;
  label?: string;
  username?: string;
  displayName?: string;
}

/**
 * Tests the normalized form and returns it, so callers have to go on with the result and not with
 * what was typed.
 */
export function checkedAddress(written: string): string {
  const address = normalizeAddress(written);
  if (!isEmailAddress(address)) throw new MailProblem("That doesn't look like an email address.");
  return address;
}

/** What the owner typed, made whole from the provider's preset, or a refusal that says what is wrong with it. */
export function checkedLogin(input: NewMailAccount) {
  const address = checkedAddress(input.address);
  // A provider that was named wins over the one told from the address.
  const preset = presetFor(input.provider ?? providerOf(address));
  if (!preset) throw new MailProblem("I don't know that email service.");
  // A typed server wins over the preset's, each of the two by itself. Where the preset has none
  // and none was typed, the login is refused.
  const { imap = preset.imap, smtp = preset.smtp } = input;
  if (!imap || !smtp) {
    throw new MailProblem(
      "Tell me the names and ports of the incoming (IMAP) and outgoing (SMTP) servers. They're in your email provider's help pages.",
    );
  }
  // These two show their app passwords in groups.
  const password = ['gmail', 'yahoo'].includes(preset.id)
    ? input.password.replace(/\s/g, '')
    : input.password.trim();
  // Comes after the blanks are gone, so a password of blanks alone counts as missing. For Gmail,
  // "abcd efgh" has become "abcdefgh" by now.
  if (!password)
    throw new MailProblem(preset.id === 'gmail' ? 'Enter the app password.' : 'Enter the password.');
  // Counts the cleaned password; exactly 200 characters still pass.
  if (password.length > 200) throw new MailProblem('That password is too long to be right.');
  return {
    address,
    password,
    provider: preset.id,
    imap: checkedServer(imap, 'incoming'),
    smtp: checkedServer(smtp, 'outgoing'),
  };
}

/**
 * Returns the host trimmed and in lower case; `secure` is handed on as it came.
 */
function checkedServer({ host: typed, port, secure }: MailServer, which: string): MailServer {
  // Refuses 0, 65536 and 993.5, and also the text "993", since `Number.isInteger` converts
  // nothing.
  if (!Number.isInteger(port) || port < 1 || port > 65535)
    throw new MailProblem(`The ${which} port should be a number, like 993 or 587.`);
  const host = typed.trim().toLowerCase();
  // Allows 3 to 253 characters, with a letter or digit at both ends. "localhost" fits the pattern
  // but has no dot, and "imap.example.com:993" fails on the colon.
  if (!/^[a-z0-9][a-z0-9.-]{1,251}[a-z0-9]$/.test(host) || !host.includes('.'))
    throw new MailProblem(
      `“${typed.slice(0, 60)}” isn't a server name I can use. It should look like imap.example.com.`,
    );
  return { host, port, secure };
}

/**
 * The aliases have to match the fields of `AccountRow`. Each server comes as one JSON text, like
 * ["imap.example.com",993,1], which `serverOf` takes apart. It ends before any WHERE, so that
 * `list` and `get` can add their own.
 */
const SELECT = `SELECT id, vorl_id AS vorlId, address, label, provider, username, secret_name AS secretName, auth,
  display_name AS displayName, created_at AS createdAt, last_checked_at AS lastCheckedAt, status, error,
  json_array(imap_host, imap_port, imap_secure) AS imap, json_array(smtp_host, smtp_port, smtp_secure) AS smtp
  FROM mail_accounts`;

type AccountRow = Omit<MailAccount, 'imap' | 'smtp'> & { imap: string; smtp: string };

/** The accounts' rows, and how far each of their folders was looked through. */
export class AccountRecords {
  readonly #db: Database;

  constructor(db: Database) {
    this.#db = db;
  }

  /**
   * Sorted by creation; `rowid` settles the order of accounts with the same time.
   */
  list(vorlId: string): MailAccount[] {
    return this.#db
      .all<AccountRow>(`${SELECT} WHERE vorl_id = ? ORDER BY created_at, rowid`, vorlId)
      .map(accountOf);
  }

  /**
   * Finds an account by its id alone, whichever vorl it belongs to. Who acts for one vorl has to
   * compare `vorlId`.
   */
  get(accountId: string): MailAccount | null {
    const row = this.#db.get<AccountRow>(`${SELECT} WHERE id = ?`, accountId);
    return row ? accountOf(row) : null;
  }

  /**
   * Four random bytes give eight hex digits, as in mail_0a1b2c3d, and a taken id is drawn anew.
   * Nothing is reserved: the id counts as used only after `insert`.
   */
  unusedId(): string {
    const id = `mail_${bytesToHex(randomBytes(4))}`;
    return this.get(id) ? this.unusedId() : id;
  }

  /**
   * A new row starts as 'ok', whatever `status` and `error` the given account carries.
   */
  insert(account: MailAccount): void {
    const { id, vorlId, address, label, provider, imap, smtp, username, secretName, auth, displayName } =
      account;
    // Values are bound by position: nine fields, then host, port and secure for IMAP and again for
    // SMTP, then two times. These 17 fill the 17 marks, so a new column needs the same place in
    // the names, the marks and the values. `secure` is stored as 1 or 0.
    this.#db.run(
      `INSERT INTO mail_accounts (id, vorl_id, address, label, provider, username, secret_name, auth, display_name,
        imap_host, imap_port, imap_secure, smtp_host, smtp_port, smtp_secure, created_at, last_checked_at, status)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, 'ok')`,
      ...[id, vorlId, address, label, provider, username, secretName, auth, displayName],
      ...[imap, smtp].flatMap(({ host, port, secure }) => [host, port, Number(secure)]),
      ...[account.createdAt, account.lastCheckedAt],
    );
  }

  /**
   * The cursors are matched by account alone, so those of both places go.
   */
  delete(accountId: string): void {
    this.#db.run('DELETE FROM mail_cursors WHERE account_id = ?', accountId);
    this.#db.run('DELETE FROM mail_accounts WHERE id = ?', accountId);
  }

  /** Null says that the account works. Without a time, nothing is written unless something changed. */
  setError(accountId: string, error: string | null, checkedAt: string | null = null): void {
    // For an account that is gone, this compares undefined, which equals neither null nor a text;
    // the update then runs and matches no row.
    if (!checkedAt && this.get(accountId)?.error === error) return;
    // `coalesce` keeps the earlier time when `checkedAt` is null.
    this.#db.run(
      'UPDATE mail_accounts SET status = ?, error = ?, last_checked_at = coalesce(?, last_checked_at) WHERE id = ?',
      error === null ? 'ok' : 'error',
      error,
      checkedAt,
      accountId,
    );
  }

  /**
   * Null means that no place was kept yet, which `newSince` takes as the first look, with its
   * smaller limit.
   */
  cursor(accountId: string, place: MailPlace): MailCursor | null {
    const row = this.#db.get<{
      uidValidity: number;
      uid: number;
      after: number | null;
      before: number | null;
    }>(
      `SELECT uid_validity AS uidValidity, last_uid AS uid, gap_after AS after, gap_before AS before
       FROM mail_cursors WHERE account_id = ? AND folder = ?`,
      accountId,
      place,
    );
    if (!row) return null;
    const { after, before, ...cursor } = row;
    // A gap needs both ends. With `after` 20 and `before` 71 it is { after: 20, before: 71 }; if
    // either is null, there is none.
    return { ...cursor, gap: after !== null && before !== null ? { after, before } : null };
  }

  /** Writes nothing for an account that was removed meanwhile. */
  setCursor(
    accountId: string,
    place: MailPlace,
    { uidValidity, uid, gap }: MailCursor,
    checkedAt: string,
  ): void {
    // Selecting from `mail_accounts` is what yields no row for a removed account, so a look that
    // finishes after `delete` leaves no cursor behind. The place is bound first and the account's
    // id last.
    this.#db.run(
      `INSERT OR REPLACE INTO mail_cursors
         (account_id, vorl_id, folder, uid_validity, last_uid, gap_after, gap_before, checked_at)
       SELECT id, vorl_id, ?, ?, ?, ?, ?, ? FROM mail_accounts WHERE id = ?`,
      ...[place, uidValidity, uid, gap?.after ?? null, gap?.before ?? null, checkedAt, accountId],
    );
  }
}

function accountOf(row: AccountRow): MailAccount {
  return { ...row, imap: serverOf(row.imap), smtp: serverOf(row.smtp) };
}

/**
 * The order is that of `json_array` in `SELECT`. SQLite has the flag as a number, hence the
 * comparison with 1.
 */
function serverOf(json: string): MailServer {
  const [host, port, secure] = JSON.parse(json);
  return { host, port, secure: secure === 1 };
}
