import type { Clock } from '../../foundation/clock.ts';
import { fromBase64, randomBytes, toBase64 } from '../../foundation/crypto.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { Vault } from '../../foundation/storage/vault.ts';
import { normalizeEmail, passwordProblem } from '../../foundation/text/passwords.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import { within } from '../../foundation/time-limits.ts';
import type { FamilyService } from '../family/service.ts';
import { KEY_BYTES, openJson, sealJson } from '../sealed-box.ts';
import type { Moved } from '../sync/changes.ts';
import type { SyncJournal } from '../sync/journal.ts';
import type { AccountClient, AccountDevices } from './client.ts';
import { inWords } from './in-words.ts';
import {
  accountVaultKey,
  newRecoveryKey,
  parseRecoveryKey,
  passwordKeys,
  recoveryKeys,
  unwrapDataKey,
  wrapDataKey,
} from './keys.ts';
import { AccountPace } from './pace.ts';
import { AccountProblem } from './problem.ts';
import { ACCOUNT_ORIGIN, PUSHED, runSyncPass } from './sync-pass.ts';

export interface AccountOptions {
  store: Store;
  vault: Vault;
  clock: Clock;
  log: Logger;
  sync: SyncJournal;
  client: AccountClient;
  family: Pick<FamilyService, 'refuseForbidden'>;
  deviceName(): string;
  kdfIterations?: number;
  everyMs?: number;
}

export interface AccountStatus {
  /** Why nobody can sign in here, in a sentence. */
  missing: string | null;
  signedIn: boolean;
  email: string | null;
  /** The sign-in has ended without the owner's doing here. */
  needsSignIn: boolean;
  lastSyncAt: string | null;
  syncing: boolean;
  /** Why the last pass failed. */
  problem: string | null;
}

/** A device's place among those that are signed in to the account, which all of them count alike. */
export interface Standing {
  place: number;
  devices: number;
}

/** What the owner has chosen where both the account and this device have something that the other one lacks. */
export interface Choice {
  /** The account's vorls take the place of those that are here. */
  replace?: boolean;
  /** What was done here while it was signed out is done in the account, too. */
  takeOver?: boolean;
}

interface SignIn {
  email: string;
  token: string;
  dataKey: Uint8Array;
}

/** Nobody waits longer to be signed out. */
const LOOK_MS = 5000;

const EMAIL = 'account.email';
const TOKEN = 'account.token';
const DATA_KEY = 'account.dataKey';
/** What goes when the sign-in ends without the owner's doing. The rest tells what it missed when they sign in again. */
export const SIGN_IN_KEYS = [TOKEN, DATA_KEY];
const LAST_SYNC = 'account.lastSync';
const PROBLEM = 'account.problem';

/** Keeps an owner's devices in step through a service that can read nothing of what it keeps for them. */
export class AccountService implements Service {
  readonly #needs: AccountOptions;
  readonly #pace: AccountPace;
  #life: 'new' | 'started' | 'stopped' = 'new';
  /** The pass under way, and the stored token that it belongs to. */
  #pass: { of: string | null; done: Promise<Moved> } | null = null;

  constructor(options: AccountOptions) {
    this.#needs = options;
    this.#pace = new AccountPace(() => this.catchUp(), options.everyMs);
  }

  get signedIn(): boolean {
    return this.#signIn() !== null;
  }

  status(): AccountStatus {
    const { store, client } = this.#needs;
    const { signedIn } = this;
    const email = store.getKv(EMAIL);
    return {
      missing: client.missing,
      signedIn,
      email,
      needsSignIn: email !== null && !signedIn,
      lastSyncAt: store.getKv(LAST_SYNC),
      syncing: signedIn && this.#pass !== null,
      problem: store.getKv(PROBLEM),
    };
  }

  start(): void {
    this.#life = 'started';
    if (!this.signedIn) return;
    this.#pace.start();
    void this.catchUp();
  }

  stop(): void {
    this.#life = 'stopped';
    this.#pace.stop();
  }

  // Signing in and out

  /** The recovery key is told this once, and kept nowhere. */
  async signUp(typedEmail: string, password: string): Promise<{ recoveryKey: string }> {
    const email = normalizeEmail(typedEmail);
    const keys = await this.#newKeys(email, password);
    const dataKey = randomBytes(KEY_BYTES);
    const recoveryKey = newRecoveryKey();
    const recovery = recoveryKeys(recoveryKey.bytes);
    const { token } = await this.#needs.client.signUp({
      ...this.#thisDevice(email),
      auth: keys.auth,
      rauth: recovery.auth,
      wrapped: wrapDataKey(keys, dataKey),
      rwrapped: wrapDataKey(recovery, dataKey),
    });
    await this.#join({ email, token, dataKey }, 0, {});
    return { recoveryKey: recoveryKey.text };
  }

  async signIn(typedEmail: string, password: string, choice: Choice = {}): Promise<void> {
    if (!password) throw new AccountProblem('invalid', 'Type your password.');
    const email = normalizeEmail(typedEmail);
    const keys = await this.#keys(email, password);
    const { token, wrapped, rows } = await this.#needs.client.signIn({
      ...this.#thisDevice(email),
      auth: keys.auth,
    });
    const dataKey = unwrapDataKey(keys, wrapped);
    if (!dataKey) {
      await this.#giveBack(token);
      const why = "This account's key couldn't be opened. Try recovering it with the recovery key.";
      throw new AccountProblem('failed', why);
    }
    await this.#join({ email, token, dataKey }, rows, choice);
  }

  /** Sets a new password by the recovery key, and signs in with it. */
  async recoverAccount(typedEmail: string, recoveryKey: string, newPassword: string, choice: Choice = {}) {
    const { client } = this.#needs;
    const email = normalizeEmail(typedEmail);
    const keys = await this.#newKeys(email, newPassword);
    const recovery = recoveryKeys(parseRecoveryKey(recoveryKey));
    const { rwrapped } = await client.recoveryWrapped(email, recovery.auth);
    const dataKey = unwrapDataKey(recovery, rwrapped);
    if (!dataKey) throw new AccountProblem('wrong', "That recovery key doesn't open this account.");

    const { token } = await client.recover({
      ...this.#thisDevice(email),
      rauth: recovery.auth,
      newAuth: keys.auth,
      newWrapped: wrapDataKey(keys, dataKey),
    });
    const { rows } = await this.#signOutOthers(token);
    await this.#join({ email, token, dataKey }, rows, choice, 'The password is changed. ');
  }

  /** Works without a connection too. The vorls stay, and the account's other computers go on with the routines. */
  async signOut(): Promise<void> {
    const { client, sync } = this.#needs;
    const token = this.#signIn()?.token;
    const account =
      token &&
      (await within(
        LOOK_MS,
        client.me(token).catch(() => null),
      ));
    this.#forgetAccount();
    if (account && account.devices.length > 1) sync.leaveTo(ACCOUNT_ORIGIN, 'routines');
    if (token) await this.#giveBack(token);
  }

  // The account

  async changePassword(password: string, newPassword: string): Promise<void> {
    const { email, token, dataKey } = this.#requireSignIn();
    const keys = await this.#newKeys(email, newPassword);
    await this.#needs.client.changePassword(token, {
      auth: (await this.#keys(email, password)).auth,
      newAuth: keys.auth,
      newWrapped: wrapDataKey(keys, dataKey),
    });
    await this.#signOutOthers(token);
  }

  /** Whoever knew the old password may be signed in. The owner's own devices keep their vorls, and sign in again. */
  async #signOutOthers(token: string): Promise<AccountDevices> {
    const { client } = this.#needs;
    try {
      const account = await client.me(token);
      for (const { device } of account.devices)
        if (device !== account.device) await client.signOutDevice(token, device);
      return account;
    } catch (error) {
      const why =
        'The password is changed, but other devices may still be signed in. Sign them out one by one.';
      throw new AccountProblem('failed', `${why} ${errorMessage(error)}`);
    }
  }

  /** The vorls on this device stay, and nothing is left to others. */
  async deleteAccount(password: string): Promise<void> {
    const { email, token } = this.#requireSignIn();
    await this.#needs.client.deleteAccount(token, (await this.#keys(email, password)).auth);
    this.#forgetAccount();
    this.#needs.sync.adopt(ACCOUNT_ORIGIN);
  }

  async devices(): Promise<AccountDevices> {
    return this.#needs.client.me(this.#requireSignIn().token);
  }

  async signOutDevice(deviceId: string): Promise<void> {
    await this.#needs.client.signOutDevice(this.#requireSignIn().token, deviceId);
  }

  /** The one small object that the account keeps sealed beside the rows. */
  async getVault(): Promise<Record<string, unknown> | null> {
    const signIn = this.#signIn();
    if (!signIn) return null;
    const { sealed = '' } = await this.#needs.client.getVault(signIn.token);
    return openJson(accountVaultKey(signIn.dataKey), sealed, 'vault');
  }

  async setVault(content: Record<string, unknown>): Promise<void> {
    const { token, dataKey } = this.#requireSignIn();
    await this.#needs.client.setVault(token, sealJson(accountVaultKey(dataKey), content, 'vault'));
  }

  // Keeping in step

  /** Runs a pass, or joins the one that is under way. */
  async syncNow(): Promise<Moved> {
    const signIn = this.#signIn();
    if (!signIn) return { sent: 0, received: 0 };
    const of = this.#needs.store.getKv(TOKEN);
    if (this.#pass?.of !== of) {
      const done = this.#runPass(signIn, of).finally(() => {
        if (this.#pass?.of === of) this.#pass = null;
      });
      this.#pass = { of, done };
    }
    return this.#pass.done;
  }

  /** A pass that nobody asked for: why it failed is logged, and stands in the status. */
  async catchUp(): Promise<void> {
    try {
      await this.syncNow();
    } catch (error) {
      this.#needs.log.warn("the account couldn't sync", { error: errorMessage(error) });
    }
  }

  /** Takes what the other devices have done up to now. Fails when the account can't be asked. */
  async lookAround(): Promise<Standing> {
    // A pass that is under way may have pulled already.
    await this.#pass?.done.catch(() => undefined);
    await this.syncNow();
    const { devices, device } = await this.devices();
    const ids = devices.map((each) => each.device).sort();
    return { place: Math.max(0, ids.indexOf(device)), devices: Math.max(1, ids.length) };
  }

  /** Something changed here: a pass follows in a few seconds. */
  poke(): void {
    this.#pace.poke();
  }

  async #runPass(signIn: SignIn, storedToken: string | null): Promise<Moved> {
    const { store, clock, sync } = this.#needs;
    const isCurrent = () => this.#life !== 'stopped' && store.getKv(TOKEN) === storedToken;
    try {
      const moved = await runSyncPass({ ...this.#needs, ...signIn, isCurrent });
      if (!isCurrent()) return moved;
      sync.vorlsHaveCome();
      store.deleteKv(PROBLEM);
      store.setKv(LAST_SYNC, clock.now().toISOString());
      this.#pace.passEnded(moved.sent + moved.received > 0);
      return moved;
    } catch (error) {
      if (isCurrent()) this.#noteFailure(error);
      throw error;
    }
  }

  #noteFailure(error: unknown): void {
    const { store } = this.#needs;
    store.setKv(PROBLEM, errorMessage(error));
    if (!(error instanceof AccountProblem && error.kind === 'signed-out')) return;
    this.#pace.stop();
    for (const key of SIGN_IN_KEYS) store.deleteKv(key);
  }

  /**
   * An account with rows replaces what is on this device; an empty one takes it. A device that only lost its sign-in goes
   * on where it was, since it holds things that no account has. But whoever had it meanwhile may not be the owner.
   */
  async #join({ email, token, dataKey }: SignIn, rows: number, choice: Choice, done = ''): Promise<void> {
    const { store, vault, sync } = this.#needs;
    const isBack = store.getKv(EMAIL) === email;
    const why = rows > 0 && !choice.replace && (isBack ? this.#wouldChange(choice) : this.#wouldLose());
    if (why) {
      await this.#giveBack(token);
      throw new AccountProblem(isBack ? 'has-changes' : 'has-data', done + why);
    }
    if (rows > 0 && (!isBack || choice.replace)) await sync.startOver();
    store.transaction(() => {
      // What came from an earlier account is news to this one.
      if (!(rows > 0)) sync.adopt(ACCOUNT_ORIGIN);
      this.#forgetAccount();
      store.setKv(EMAIL, email);
      store.setKv(TOKEN, vault.sealText(token));
      store.setKv(DATA_KEY, vault.sealText(toBase64(dataKey)));
    });
    if (this.#life === 'started') this.#pace.start();
    await this.catchUp();
  }

  #wouldLose(): string | false {
    const hasVorls = this.#needs.store.listOwners().length > 0;
    return hasVorls && 'This account already has vorls, and so does this device. Choose which to keep.';
  }

  #wouldChange({ takeOver }: Choice): string | false {
    const { store, sync } = this.#needs;
    const changes = !takeOver && inWords(sync.changedSince(Number(store.getKv(PUSHED)), ACCOUNT_ORIGIN));
    return changes && `Your account doesn't know yet what was done on this device: ${changes}.`;
  }

  #forgetAccount(): void {
    const { store } = this.#needs;
    this.#pace.stop();
    store.transaction(() => {
      for (const { key } of store.listKv('account.')) store.deleteKv(key);
    });
  }

  /** Null too when the vault can't open it any more. */
  #signIn(): SignIn | null {
    const { store, vault } = this.#needs;
    const email = store.getKv(EMAIL);
    const token = email && vault.openSetting(TOKEN);
    const dataKey = token && vault.openSetting(DATA_KEY);
    return dataKey ? { email, token, dataKey: fromBase64(dataKey) } : null;
  }

  #requireSignIn(): SignIn {
    const signIn = this.#signIn();
    if (!signIn) throw new AccountProblem('signed-out', 'Sign in first.');
    return signIn;
  }

  /** Tells the service that a token isn't used any more. Nobody keeps it, so it is harmless if that fails. */
  async #giveBack(token: string): Promise<void> {
    await this.#needs.client.signOut(token).catch(() => undefined);
  }

  /** How it signs in. A child may be told to use the account of somebody who wants to read along. */
  #thisDevice(email: string) {
    const { sync, deviceName, store, family } = this.#needs;
    if (store.getKv(EMAIL) !== email)
      family.refuseForbidden('communicate', 'whoever else knows that password could read all your chats.');
    return { email, device: sync.deviceId(), deviceName: deviceName() };
  }

  #keys(email: string, password: string) {
    return passwordKeys(password, email, this.#needs.kdfIterations);
  }

  #newKeys(email: string, password: string) {
    const problem = passwordProblem(email, password);
    if (problem) throw new AccountProblem('invalid', problem);
    return this.#keys(email, password);
  }
}
