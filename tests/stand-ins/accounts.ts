// An account service for tests and for trying Kelvo out: it keeps what it is given, in memory, and all that it heard.
// By hand: `node tests/stand-ins/accounts.ts`, then start Kelvo with the variable it prints.

import { once } from 'node:events';
import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { type HttpBindings, serve } from '@hono/node-server';
import { type Context, Hono } from 'hono';
import { HTTPException } from 'hono/http-exception';
import type { SealedChange } from '../../core/devices/account/sealed-change.ts';
import type { HttpRequester } from '../../core/devices/http-text.ts';

/**
 * `auth` proves a sign-in and `rauth` a recovery, which hand out `wrapped` and `rwrapped` in turn.
 * `vault` stays undefined until the first PUT.
 */
interface Account {
  email: string;
  auth: string;
  rauth: string;
  wrapped: string;
  rwrapped: string;
  vault?: string;
  /** In the order of arrival, each with the sign-in that pushed it. */
  changes: { change: SealedChange; token: string }[];
}

/**
 * Requests come in through `http` or `listen`, and both go through `#answer`, so cuts and the
 * record of what was heard work alike for the two.
 */
export class StandInAccounts {
  readonly accounts = new Map<string, Account>();
  /** Every request, with its address, headers and body. */
  readonly heard: string[] = [];
  /** How many changes a pull answers with at most. */
  pageSize = 400;
  /** Whether the connection breaks at this request: before the service has acted on it, or after. */
  cuts: () => 'before' | 'after' | null = () => null;
  /**
   * By token. A session holds the account object itself, so routes change that object in place and
   * never replace it.
   */
  readonly #sessions = new Map<string, { account: Account; device: string; name: string }>();
  readonly #app = new Hono().basePath('/acct/v1');

  constructor() {
    // Registered before the routes, so it also hears requests that they refuse. Hono keeps the
    // body it has read, so a route can still parse it.
    this.#app.use(async (c, next) => {
      this.heard.push(`${c.req.url} ${JSON.stringify(c.req.header())} ${await c.req.text()}`);
      await next();
    });
    this.#signingIn();
    this.#signedIn();
  }

  /** For a runtime in this process. */
  readonly http: HttpRequester = async (url, request) => {
    const answer = await this.#answer(new Request(url, request));
    if (!answer) throw new Error('The connection broke.');
    return { status: answer.status, text: await answer.text() };
  };

  /** For a real server, which is started with `env`. */
  async listen(): Promise<AsyncDisposable & { env: Record<string, string> }> {
    const server = serve({
      hostname: '127.0.0.1',
      port: 0,
      overrideGlobalObjects: false,
      fetch: async (request, connection) => {
        const answer = await this.#answer(request);
        // Destroying the response breaks the connection for the client; the empty Response below
        // only gives the adapter something to return.
        if (!answer) (connection as HttpBindings).outgoing.destroy();
        return answer ?? new Response();
      },
    }) as Server;
    // Port 0 lets the system choose, so the address is known only once the server listens.
    await once(server, 'listening');
    return {
      env: { KELVO_ACCOUNTS_URL: `http://127.0.0.1:${(server.address() as AddressInfo).port}/acct/v1` },
      async [Symbol.asyncDispose]() {
        server.close();
        // Connections that are kept alive would otherwise hold the server open.
        server.closeAllConnections();
      },
    };
  }

  /**
   * Asks `cuts` once per request. After "before" nothing has changed or been heard; after "after"
   * the change is made but the client can't know it, as when a push is stored and its answer lost.
   */
  async #answer(request: Request): Promise<Response | null> {
    const cut = this.cuts();
    const answer = cut === 'before' ? null : await this.#app.fetch(request);
    return cut ? null : answer;
  }

  #signingIn(): void {
    const signIn = (account: Account, { device, deviceName }: { device: string; deviceName: string }) => {
      const token = crypto.randomUUID();
      // A device has one session at most. This comes before the new session is set, or it would
      // remove that one too.
      this.#signOut(device);
      this.#sessions.set(token, { account, device, name: deviceName });
      return { token, wrapped: account.wrapped, rows: account.changes.length };
    };
    const provenBy = async (c: Context, proof: 'auth' | 'rauth') => {
      const body = await c.req.json();
      const account = this.accounts.get(body.email);
      // An unknown address and a wrong proof get the same 401.
      if (!account || account[proof] !== body[proof]) throw new HTTPException(401);
      return { account, body };
    };

    this.#app.post('/signup', async (c) => {
      const body = await c.req.json();
      if (this.accounts.has(body.email)) throw new HTTPException(409);
      // `changes` comes after the spread, so a new account starts with none, whatever the body
      // holds.
      const account = { ...body, changes: [] };
      this.accounts.set(body.email, account);
      return c.json(signIn(account, body));
    });
    this.#app.post('/signin', async (c) => {
      const { account, body } = await provenBy(c, 'auth');
      return c.json(signIn(account, body));
    });
    this.#app.post('/recovery', async (c) =>
      c.json({ rwrapped: (await provenBy(c, 'rauth')).account.rwrapped }),
    );
    this.#app.post('/recover', async (c) => {
      const { account, body } = await provenBy(c, 'rauth');
      Object.assign(account, { auth: body.newAuth, wrapped: body.newWrapped });
      return c.json(signIn(account, body));
    });
  }

  #signedIn(): void {
    // Wraps a route that needs a session: finds it by the bearer token, answers 401 without one,
    // and sends an empty object when the route returns nothing.
    const on = (method: string, path: string, answer: (asked: Asked) => unknown) =>
      this.#app.on(method, path, async (c) => {
        const token = c.req.header('authorization')?.replace('Bearer ', '') ?? '';
        const session = this.#sessions.get(token);
        // Values from a query are strings, which is why the pull converts `after`.
        const body = method === 'GET' ? c.req.query() : await c.req.json();
        // An `auth` in the body must match the account's; a request that brings none rests on its
        // token.
        if (!session || (body.auth && body.auth !== session.account.auth)) throw new HTTPException(401);
        return c.json(answer({ ...session, token, body }) ?? {});
      });
    const sessionsOf = (account: Account) =>
      [...this.#sessions.values()].filter((each) => each.account === account);

    on('POST', '/signout', ({ device }) => this.#signOut(device));
    on('POST', '/device/signout', ({ body }) => this.#signOut(body.device));
    on('GET', '/me', ({ account, device }) => ({
      email: account.email,
      devices: sessionsOf(account).map(({ device, name }) => ({ device, name })),
      device,
      rows: account.changes.length,
    }));
    on('POST', '/password', ({ account, body }) => {
      Object.assign(account, { auth: body.newAuth, wrapped: body.newWrapped });
    });
    on('POST', '/delete', ({ account }) => {
      // `sessionsOf` returns an array of its own, so sessions can be deleted while this loop runs.
      // Without it, old tokens would still reach the deleted account.
      for (const { device } of sessionsOf(account)) this.#signOut(device);
      this.accounts.delete(account.email);
    });
    on('GET', '/vault', ({ account }) => ({ sealed: account.vault }));
    on('PUT', '/vault', ({ account, body }) => {
      account.vault = body.sealed;
    });
    // Stored with the token and not the device, so a device that signs in again also pulls what it
    // pushed before.
    on('POST', '/sync/push', ({ account, token, body }) => {
      account.changes.push(...body.changes.map((change) => ({ change, token })));
    });
    // `after` is a position in the account's list. With 1000 changes and pages of 400, a pull
    // after 800 reads 200 and answers `last` 1000 and `more` false.
    on('GET', '/sync/pull', ({ account, token, body }) => {
      const after = Number(body.after);
      const page = account.changes.slice(after, after + this.pageSize);
      // The session's own changes are left out but still counted in `last`, so a page can come
      // back empty while `more` is true.
      const changes = page.filter((each) => each.token !== token).map(({ change }) => change);
      const last = after + page.length;
      // A position beyond the end, such as 5 when 3 changes are stored, asks for a reset.
      return { changes, last, more: last < account.changes.length, reset: after > account.changes.length };
    });
  }

  #signOut(device: string): void {
    for (const [token, session] of this.#sessions)
      if (session.device === device) this.#sessions.delete(token);
  }
}

/**
 * What a route gets: the session's account and device, and the body. `device` in the body is the
 * one to sign out, which may be another than the session's.
 */
interface Asked {
  account: Account;
  device: string;
  token: string;
  body: Record<'device' | 'newAuth' | 'newWrapped' | 'sealed' | 'after', string> & {
    changes: SealedChange[];
  };
}

// Only when run by hand; an import starts nothing. The open server keeps the process alive.
if (import.meta.main) {
  const { env } = await new StandInAccounts().listen();
  console.log(`KELVO_ACCOUNTS_URL=${env.KELVO_ACCOUNTS_URL}`);
}
