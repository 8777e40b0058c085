// The account that keeps an owner's computers in step.

import type { Context } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import { z } from 'zod';
import { AccountProblem, type AccountProblemKind } from '../../core/devices/account/problem.ts';
import type { Refused, Route } from '../answers.ts';
import { readJsonBody, refused } from '../http.ts';
import type { RouteContext } from '../route-context.ts';

/**
 * As a Record over all kinds, this fails to compile when a kind has no status. Several kinds share
 * one, such as `taken` and `has-data` with 409, so the answer also carries the kind itself.
 */
const ACCOUNT_PROBLEM_STATUS: Record<AccountProblemKind, ContentfulStatusCode> = {
  invalid: 400,
  wrong: 401,
  'signed-out': 401,
  taken: 409,
  'has-data': 409,
  'has-changes': 409,
  full: 413,
  rest: 429,
  failed: 502,
  offline: 503,
  closed: 503,
};

const anyPassword = z.string().min(1).max(256);
export const passwordBody = z.object({ password: anyPassword });
/**
 * The email is trimmed before its length is checked; a password is taken exactly as typed, spaces
 * included.
 */
export const signUpBody = z.object({ email: z.string().trim().min(3).max(254), password: anyPassword });
export const signInBody = signUpBody.extend({
  replace: z.boolean().optional(),
  takeOver: z.boolean().optional(),
});
export const recoverBody = signInBody.extend({ recoveryKey: z.string().trim().min(10).max(80) });
export const newPasswordBody = passwordBody.extend({ newPassword: anyPassword });
export const deviceBody = z.object({ device: z.string().min(1).max(80) });

/**
 * Keeps what follows the prefix, so `POST /api/account/signup` gives `signup`, and other routes
 * drop out. `infer One` is needed because a conditional type goes through a union member by member
 * only when it tests a type parameter.
 */
type AccountWork = Route extends infer One
  ? One extends `POST /api/account/${infer Work}`
    ? Work
    : never
  : never;

export function accountRoutes({ app, runtime: { account } }: RouteContext): void {
  /** Answers with the status after the work, and with whatever the work adds to it. */
  function post(path: AccountWork, work: (c: Context) => Promise<unknown>): void {
    // The status is read once the work is done, so it shows the new state, and it is spread last,
    // so it wins over a field of the same name. Work that gives undefined adds nothing.
    app.post(`/api/account/${path}`, (c) =>
      work(c).then(
        (more) => c.json({ ...(more as object), ...account.status() }),
        (error) => accountProblemAnswer(c, error),
      ),
    );
  }

  app.get('/api/account', (c) => c.json(account.status()));

  // The list falls back to an empty one, so the page can go through it without checking, and the
  // account's `device` goes out as `thisDevice`.
  app.get('/api/account/devices', (c) =>
    account.devices().then(
      ({ email, devices = [], device }) => c.json({ email, devices, thisDevice: device }),
      (error) => accountProblemAnswer(c, error),
    ),
  );

  post('signup', async (c) => {
    const { email, password } = await readJsonBody(c, signUpBody);
    return account.signUp(email, password);
  });

  post('signin', async (c) => {
    // What remains is `replace` and `takeOver`, passed on as one object. Either is absent unless
    // the request named it.
    const { email, password, ...choice } = await readJsonBody(c, signInBody);
    return account.signIn(email, password, choice);
  });

  post('recover', async (c) => {
    const { email, recoveryKey, password, ...choice } = await readJsonBody(c, recoverBody);
    return account.recoverAccount(email, recoveryKey, password, choice);
  });

  post('signout', () => account.signOut());

  post('sync', () => account.syncNow());

  post('devices/signout', async (c) => account.signOutDevice((await readJsonBody(c, deviceBody)).device));

  post('password', async (c) => {
    const { password, newPassword } = await readJsonBody(c, newPasswordBody);
    return account.changePassword(password, newPassword);
  });

  post('delete', async (c) => account.deleteAccount((await readJsonBody(c, passwordBody)).password));
}

/**
 * Turns just an AccountProblem into an answer. Anything else is thrown on, such as the HttpError
 * of a body that doesn't fit its schema, which also ends up here because the body is read inside
 * the work. JSON leaves out `retryAfterSeconds` when it is undefined.
 */
function accountProblemAnswer(c: Context, error: unknown): Refused {
  if (!(error instanceof AccountProblem)) throw error;
  const { message, kind, retryAfterSeconds } = error;
  return refused(c, { error: message, kind, retryAfterSeconds }, ACCOUNT_PROBLEM_STATUS[kind]);
}
