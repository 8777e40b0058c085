/*
 * Keeps the mail accounts of each vorl and stands between callers and the mailboxes. An account
 * comes in either with a password, once its servers took the login, or as a web mail that is
 * reached through the browser. Callers find an account with choose, get or require and hand it to
 * reach, which asks for a transport each time and records whether the account works. Accounts live
 * in the records and passwords in the vault; the class itself holds only its collaborators, the
 * transport factory and one listener, which hears only of accounts added after it was set.
 */
import type { Clock } from '../../foundation/clock.ts';
import { bytesToHex, randomBytes } from '../../foundation/crypto.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { INTERNAL_PREFIX, type Vault } from '../../foundation/storage/vault.ts';
import { firstChars } from '../../foundation/text/text.ts';
import { cleanDisplayName } from './addresses.ts';
import {
  type AccountRecords,
  checkedAddress,
  checkedLogin,
  MAX_MAIL_ACCOUNTS,
  type MailAccount,
  type NewMailAccount,
} from './mail-accounts.ts';
import type { SendRecord } from './send-record.ts';
import { MailProblem, type MailProblemKind, type MailTransport } from './transport.ts';
import type { WebMailOptions } from './transports/web-mail-transport.ts';

export const NO_SUCH_ACCOUNT = "I don't have that email account.";

/** Failures that say something about the account, and not only about one request. */
const ACCOUNT_TROUBLE: MailProblemKind[] = ['login', 'connect', 'secure'];

export type TransportFactory = (
  account: MailAccount,
  password: string,
) => MailTransport | Promise<MailTransport>;

/**
 * The import waits until a transport is needed, so the mail code isn't loaded at startup.
 */
const overImapAndSmtp: TransportFactory = async (account, password) => {
  const { ImapSmtpTransport } = await import('./transports/imap-smtp-transport.ts');
  return new ImapSmtpTransport(account, password);
};

export interface ConnectedAccountsOptions {
  store: Store;
  vault: Vault;
  clock: Clock;
  log: Logger;
  /** Null where there is no browser. */
  webMail: WebMailOptions | null;
  records: AccountRecords;
  sends: SendRecord;
}

/**
 * The part of an account that differs between a password login and a web mail; #newAccount fills
 * in the rest.
 */
type Identity = Pick<MailAccount, 'address' | 'provider' | 'imap' | 'smtp' | 'auth' | 'secretName'> &
  Pick<NewMailAccount, 'label' | 'username' | 'displayName'>;

/** The vorls' mail accounts: adding and removing them, reaching them, and whether they work. */
export class ConnectedAccounts {
  /** Told of every new account. */
  onAdded: (account: MailAccount) => void = () => {};
  readonly #needs: ConnectedAccountsOptions;
  #transport = overImapAndSmtp;

  constructor(options: ConnectedAccountsOptions) {
    this.#needs = options;
  }

  /**
   * Serves password accounts only; a web mail gets its transport from the browser whatever is set
   * here.
   */
  setTransport(factory: TransportFactory): void {
    this.#transport = factory;
  }

  has(vorlId: string): boolean {
    return this.list(vorlId).length > 0;
  }

  /**
   * Web mails don't count: a vorl with nothing else has an account, yet this answers false.
   */
  canRead(vorlId: string): boolean {
    return this.list(vorlId).some(({ auth }) => auth === 'password');
  }

  /** Oldest first. */
  list(vorlId: string): MailAccount[] {
    return this.#needs.records.list(vorlId);
  }

  get(vorlId: string, accountId: string): MailAccount | null {
    return this.list(vorlId).find(({ id }) => id === accountId) ?? null;
  }

  addresses(vorlId: string): string[] {
    return this.list(vorlId).map(({ address }) => address);
  }

  /** The account with this id, address or label; without a name, the only one. */
  choose(vorlId: string, name = ''): MailAccount {
    const accounts = this.requireAny(vorlId);
    const wanted = name.trim().toLowerCase();
    // A blank name lets every account through, and a second one then makes the choice unclear.
    // With a name, the first match wins, so of two accounts with the same label the older is
    // taken.
    const [account, another] = accounts.filter(
      ({ id, address, label }) => !wanted || [id, address, label.trim().toLowerCase()].includes(wanted),
    );
    if (account && (wanted || !another)) return account;

    const addresses = accounts.map(({ address }) => address).join(', ');
    if (!wanted)
      throw new MailProblem(
        `There's more than one email account (${addresses}). Say which one with account.`,
      );
    throw new MailProblem(
      `I don't have an account called “${firstChars(name.trim(), 60)}”. The accounts are: ${addresses}.`,
      'missing',
    );
  }

  /** Stores nothing unless both servers took the login. It takes the place of a web mail of the same address. */
  async add(vorlId: string, input: NewMailAccount): Promise<MailAccount> {
    const { store, vault } = this.#needs;
    // The password is split off here so that it can't slip into the account record with the rest
    // of the login.
    const { password, ...login } = checkedLogin(input);
    const { label, username, displayName } = input;
    const secretName = INTERNAL_PREFIX + bytesToHex(randomBytes(12));
    const account = this.#newAccount(vorlId, {
      ...login,
      label,
      username,
      displayName,
      secretName,
      auth: 'password',
    });
    // Refuses a hopeless request before any server is contacted; the answer is used only in the
    // second call.
    this.#placeFor(account);
    const transport = await this.#transport(account, password);
    await transport.verify();

    // Removing the web mail, storing the password and inserting the account belong together: a
    // failure halfway must not cost the owner the old account. Since remove opens a transaction of
    // its own, transactions have to nest.
    store.transaction(() => {
      // Asked again: much can happen while servers answer.
      const replaced = this.#placeFor(account);
      if (replaced) this.remove(vorlId, replaced.id);
      vault.put({
        vorlId,
        name: secretName,
        kind: 'token',
        value: password,
        username: account.address,
        internal: true,
      });
      this.#needs.records.insert(account);
    });
    return this.#announce(account, 'email account added');
  }

  /** For a mailbox that the vorl's browser is signed in to. An account with that address stays as it is. */
  addWeb(
    vorlId: string,
    input: { address: string; provider: string; site?: string; displayName?: string },
  ): MailAccount {
    const { site = 'web', ...identity } = input;
    const address = checkedAddress(input.address);
    const known = this.list(vorlId).find((account) => account.address === address);
    // Adding the same mailbox twice is harmless: the known account comes back, and the listener
    // isn't told again.
    if (known) return known;

    const server = { host: site, port: 0, secure: true };
    const account = this.#newAccount(vorlId, {
      ...identity,
      address,
      imap: server,
      smtp: server,
      secretName: '',
      auth: 'web',
    });
    // No account has this address by now, so this can only refuse an unknown vorl or one that is
    // full.
    this.#placeFor(account);
    this.#needs.records.insert(account);
    return this.#announce(account, 'web mail added as an account');
  }

  /** With its password; false when the vorl has no such account. */
  remove(vorlId: string, accountId: string): boolean {
    const { store, vault, log } = this.#needs;
    // Looked up among this vorl's accounts only, so the id of another vorl's account gives false
    // and removes nothing.
    const account = this.get(vorlId, accountId);
    if (!account) return false;
    store.transaction(() => {
      const secret = store.getSecretByName(vorlId, account.secretName);
      if (secret) vault.delete(vorlId, secret.id);
      this.#needs.sends.forget(accountId);
      this.#needs.records.delete(accountId);
    });
    log.info('email account removed', { vorlId, accountId });
    return true;
  }

  /** Logs in once more. How that went stands in the account that it answers. */
  async test(vorlId: string, accountId: string): Promise<MailAccount> {
    const account = this.require(vorlId, accountId);
    let problem: string | null = null;
    try {
      const transport = await this.#transportOf(account);
      await transport.verify();
    } catch (error) {
      // Every failure ends up in the record instead of being thrown. Only the text of a
      // MailProblem is fit to show; anything else becomes a general sentence.
      problem = error instanceof MailProblem ? error.message : "I couldn't reach the mail servers.";
    }
    this.#needs.records.setError(accountId, problem, this.#now());
    // Read again, because the account in hand still carries the old status. It throws if the
    // account was removed in the meantime.
    return this.require(vorlId, accountId);
  }

  /** The one way to a mailbox: whether the account works is noted in passing. */
  async reach<T>(account: MailAccount, work: (transport: MailTransport) => Promise<T>): Promise<T> {
    try {
      // Getting the transport is inside the try too, so a lost password or an absent browser is
      // noted on the account like a refused login.
      const result = await work(await this.#transportOf(account));
      this.#needs.records.setError(account.id, null);
      return result;
    } catch (error) {
      // A problem of another kind, such as “missing”, leaves the account's status alone. The
      // caller gets the error either way.
      if (error instanceof MailProblem && ACCOUNT_TROUBLE.includes(error.kind))
        this.#needs.records.setError(account.id, error.message);
      throw error;
    }
  }

  require(vorlId: string, accountId: string): MailAccount {
    const account = this.get(vorlId, accountId);
    if (!account) throw new MailProblem(NO_SUCH_ACCOUNT, 'missing');
    return account;
  }

  requireAny(vorlId: string): MailAccount[] {
    const accounts = this.list(vorlId);
    if (accounts.length === 0) throw new MailProblem("There's no email account connected.", 'missing');
    return accounts;
  }

  #now(): string {
    return this.#needs.clock.now().toISOString();
  }

  async #transportOf(account: MailAccount): Promise<MailTransport> {
    const { vault, webMail } = this.#needs;
    const { vorlId, address, secretName } = account;
    if (account.auth === 'web') {
      if (webMail) {
        const { WebMailTransport } = await import('./transports/web-mail-transport.ts');
        return new WebMailTransport(account, webMail);
      }
      throw new MailProblem(
        `${address} is a web mail, and this computer has no browser to reach it with.`,
        'connect',
      );
    }
    // Fetched anew for each transport, so this class never holds on to a password.
    const secret = vault.reveal(vorlId, secretName);
    if (secret) return this.#transport(account, secret.value);
    throw new MailProblem(
      `The password for ${address} is missing. Remove the account in Settings and add it again.`,
      'login',
    );
  }

  #newAccount(vorlId: string, { label, username, displayName, ...identity }: Identity): MailAccount {
    const { store } = this.#needs;
    const { address } = identity;
    const owner = store.ownerOfVorl(vorlId);
    return {
      ...identity,
      id: this.#needs.records.unusedId(),
      vorlId,
      label: firstChars(label?.trim() || address, 40),
      username: firstChars(username?.trim() || address, 254),
      displayName: cleanDisplayName(displayName?.trim() || owner?.displayName || address.replace(/@.*/, '')),
      createdAt: this.#now(),
      lastCheckedAt: this.#now(),
      status: 'ok',
      error: null,
    };
  }

  /** Refuses an account that the vorl has no room for; answers the web mail that it would replace. */
  #placeFor({ vorlId, address }: MailAccount): MailAccount | undefined {
    if (!this.#needs.store.getVorl(vorlId)) throw new MailProblem("I couldn't find that vorl.");
    const accounts = this.list(vorlId);
    // A web mail of the same address takes up no extra room, so it can give way to a password
    // login even when the vorl is at its limit.
    const same = accounts.find((account) => account.address === address);
    if (same?.auth === 'password')
      throw new MailProblem(
        `${address} is already added. Remove it first if you want to add it again with a new password.`,
      );
    if (!same && accounts.length >= MAX_MAIL_ACCOUNTS)
      throw new MailProblem(`That's the most accounts one vorl can have (${MAX_MAIL_ACCOUNTS}).`);
    return same;
  }

  /**
   * Called once the account is stored, so the listener can already look it up. If the listener
   * throws, the caller sees the error although the account stays. The log gets ids and the
   * provider, not the address.
   */
  #announce(account: MailAccount, line: string): MailAccount {
    const { vorlId, id: accountId, provider } = account;
    this.#needs.log.info(line, { vorlId, accountId, provider });
    this.onAdded(account);
    return account;
  }
}
