/*
 * Turns each account operation into one HTTP request, and its failure into an `AccountProblem`.
 * The public methods choose a verb, path, body and time limit; `#call` sends the request, sorts
 * the answer by status and reads its text. Sign-up, sign-in and recovery pass through `#getToken`,
 * which insists on a token in the answer. The client doesn't keep that token: the caller holds it
 * and hands it to the later methods.
 */
import { recordIn } from '../../foundation/text/json.ts';
import { missingService } from '../../foundation/text/missing-service.ts';
import { fetchHttp, type HttpRequester, refusalIn, type TextAnswer } from '../http-text.ts';
import { AccountProblem, type AccountProblemKind } from './problem.ts';
import type { SealedChange } from './sealed-change.ts';

/** No such place exists: until `KELVO_ACCOUNTS_URL` names a service, nothing reaches anybody. */
const DEFAULT_ACCOUNTS_URL = 'https://accounts.vorls.invalid/acct/v1';

/** How a device names itself when it signs in. */
interface Device {
  email: string;
  device: string;
  deviceName: string;
}

export interface AccountDevices {
  email: string;
  devices: { device: string; name: string }[];
  /** The one that asks. */
  device: string;
  /** How many rows the account holds. */
  rows: number;
}

export interface Pulled {
  changes?: SealedChange[];
  /** The cursor to pull after next time. */
  last?: number | string;
  more?: boolean;
  /** The service wants everything pulled again. */
  reset?: boolean;
}

interface Call {
  token?: string;
  body?: object;
  timeoutMs?: number;
}

/**
 * Push and pull carry whole pages of sealed rows, so they get two minutes where `#call` otherwise
 * allows 30 seconds.
 */
const SYNC_TIMEOUT_MS = 120_000;

/**
 * Shared by 404 and 503, so an address without accounts and a service that is unavailable give the
 * same kind.
 */
const CLOSED: [AccountProblemKind, string] = ['closed', "Accounts aren't available here yet."];

/** What a refusal means, and what the owner is told if the service says nothing itself. */
const REFUSALS: Record<number, [AccountProblemKind, string]> = {
  400: ['invalid', "That isn't right."],
  401: ['wrong', "That didn't match."],
  404: CLOSED,
  409: ['taken', "There's already an account with that email."],
  413: ['full', 'This account is full.'],
  429: ['rest', 'Too many tries. Wait a little, then try again.'],
  503: CLOSED,
};

/** Speaks to the account service. Every call fails with an `AccountProblem`. */
export class AccountClient {
  readonly #base: string;
  readonly #http: HttpRequester;

  constructor(base = DEFAULT_ACCOUNTS_URL, http = fetchHttp) {
    this.#base = base;
    this.#http = http;
  }

  /** What the owner is told where there is no service to sign in to. */
  get missing(): string | null {
    return missingService(this.#base, 'an account service');
  }

  signUp(body: Device & { auth: string; rauth: string; wrapped: string; rwrapped: string }) {
    return this.#getToken('signup', body);
  }

  signIn(body: Device & { auth: string }) {
    return this.#getToken<{ wrapped: string; rows: number }>('signin', body);
  }

  recoveryWrapped(email: string, rauth: string) {
    return this.#call<{ rwrapped: string }>('POST', 'recovery', { body: { email, rauth } });
  }

  recover(body: Device & { rauth: string; newAuth: string; newWrapped: string }) {
    return this.#getToken('recover', body);
  }

  signOut(token: string) {
    return this.#call('POST', 'signout', { token, body: {}, timeoutMs: 10_000 });
  }

  me(token: string) {
    return this.#call<AccountDevices>('GET', 'me', { token });
  }

  signOutDevice(token: string, device: string) {
    return this.#call('POST', 'device/signout', { token, body: { device } });
  }

  changePassword(token: string, body: { auth: string; newAuth: string; newWrapped: string }) {
    return this.#call('POST', 'password', { token, body });
  }

  deleteAccount(token: string, auth: string) {
    return this.#call('POST', 'delete', { token, body: { auth } });
  }

  getVault(token: string) {
    return this.#call<{ sealed?: string }>('GET', 'vault', { token });
  }

  setVault(token: string, sealed: string) {
    return this.#call('PUT', 'vault', { token, body: { sealed } });
  }

  push(token: string, changes: SealedChange[]) {
    return this.#call('POST', 'sync/push', { token, body: { changes }, timeoutMs: SYNC_TIMEOUT_MS });
  }

  pull(token: string, after: string, device: string) {
    // The cursor and device id go into the path as text, so they are escaped here; `#call` adds
    // the path to the base unchanged.
    const query = new URLSearchParams({ after, device, limit: '400' });
    return this.#call<Pulled>('GET', `sync/pull?${query}`, { token, timeoutMs: SYNC_TIMEOUT_MS });
  }

  /** A hotel's sign-in page answers 200 too. */
  async #getToken<More>(path: string, body: Device): Promise<More & { token: string }> {
    const answer = await this.#call<More & { token: string }>('POST', path, { body });
    // A success status alone doesn't prove a sign-in. A missing or empty token counts as
    // "offline", the same kind as a failed connection.
    if (typeof answer.token === 'string' && answer.token) return answer;
    throw unreachable();
  }

  async #call<Answer>(method: string, path: string, { token, body, timeoutMs = 30_000 }: Call) {
    // Without a token the spread adds nothing, so no authorization header goes out; without a
    // body, `body` stays undefined, as GET needs. Whatever the requester rejects with becomes
    // null, so callers don't meet raw network errors.
    const answer = await this.#http(`${this.#base}/${path}`, {
      method,
      headers: { 'content-type': 'application/json', ...(token && { authorization: `Bearer ${token}` }) },
      body: body && JSON.stringify(body),
      timeoutMs,
    }).catch(() => null);
    if (!answer) throw unreachable(this.missing);
    if (answer.status < 200 || answer.status > 299) throw problemOf(answer, token !== undefined);
    // The type is only the caller's claim: no field is checked here, which is why `#getToken`
    // looks at the token itself.
    return recordIn(answer.text) as Answer;
  }
}

const unreachable = (why?: string | null) =>
  new AccountProblem('offline', why ?? "Couldn't reach Vorls. Check your connection and try again.");

/**
 * The same 401 means two things: from `signIn`, which sends no token, it stays "wrong"; from `me`,
 * which does, it becomes "signed-out". A status outside the table, such as 500, gives "failed"
 * with the number in the sentence. The service's own words win over ours, and a wait is kept only
 * with "rest" and only if it is a number.
 */
function problemOf(answer: TextAnswer, hadToken: boolean): AccountProblem {
  const [kind, usual] = REFUSALS[answer.status] ?? ['failed', `Vorls couldn't do that (${answer.status}).`];
  const { retryAfterSeconds } = recordIn(answer.text);
  return new AccountProblem(
    kind === 'wrong' && hadToken ? 'signed-out' : kind,
    refusalIn(answer) ?? usual,
    kind === 'rest' && typeof retryAfterSeconds === 'number' ? retryAfterSeconds : undefined,
  );
}
