// The one door of this computer that stands open to the local network. It knows two paths, and takes only sealed boxes.

import type { Server } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { hostname, networkInterfaces } from 'node:os';
import { type Context, Hono } from 'hono';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { PhonePairing } from '../api/routes/phone-sync.ts';
import { SyncHost } from '../core/devices/sync/host.ts';
import {
  DEVICE_HEADER,
  EXCHANGE_PATH,
  PAIR_PATH,
  SyncError,
  TIME_HEADER,
} from '../core/devices/sync/protocol.ts';
import { readStart } from '../core/foundation/read-start.ts';
import { recordIn } from '../core/foundation/text/json.ts';
import { errorMessage } from '../core/foundation/text/text.ts';
import type { VorlRuntime } from '../core/runtime/runtime.ts';
import { listen } from './listen.ts';

/** Phones remember where they reached this computer, so the port that was free once is kept. */
const PORT = 'sync.port';

const MOST_HELLO_BYTES = 16_000;
const MOST_EXCHANGE_BYTES = 16_000_000;
/** Whoever overheard a phone's id can begin letters in its name. */
const MOST_EXCHANGES_AT_ONCE = 4;

/** Anyone in the network can knock: so many at once, and none for longer than a phone would wait. */
const FOR_STRANGERS = { maxConnections: 100, headersTimeout: 10_000, requestTimeout: 30_000 };
/** A phone needs one or two. Whoever holds more open would keep the others out. */
const MOST_FROM_ONE = 8;

export const computerName = () => hostname().replace(/\.local$/, '') || 'Computer';

/** Listens only once a phone is being paired, or is paired. */
export class PhoneListener implements PhonePairing {
  readonly host: SyncHost;
  readonly #needs: Pick<VorlRuntime, 'store' | 'sync' | 'log'>;
  #server: Server | null = null;
  #opening: Promise<void> | null = null;
  #exchangesArriving = 0;

  constructor(runtime: Pick<VorlRuntime, 'store' | 'sync' | 'log'>) {
    this.#needs = runtime;
    this.host = new SyncHost({ sync: runtime.sync, name: computerName, addresses: () => this.#addresses() });
  }

  listening(): boolean {
    return this.#server !== null;
  }

  /** For a new pairing, whose code tells the port: where the old one is taken, another will do. */
  listen(): Promise<void> {
    this.#opening ??= this.#open()
      .catch(() => this.#open(0))
      .finally(() => {
        this.#opening = null;
      });
    return this.#opening;
  }

  /** Kelvo starts even when its phones can't reach it. */
  async listenIfPaired(): Promise<void> {
    if (this.host.phones().length === 0) return;
    try {
      await this.#open();
    } catch (error) {
      this.#needs.log.warn("Your phones can't reach this computer. Restart Kelvo, or connect them again.", {
        error: errorMessage(error),
      });
    }
  }

  close(): void {
    this.#server?.close();
    this.#server?.closeAllConnections();
    this.#server = null;
  }

  async #open(port = Number(this.#needs.store.getKv(PORT))): Promise<void> {
    if (this.#server) return;
    // What the owner is told of a taken port is meant for the page's.
    const server = await listen(this.#app(), { host: '0.0.0.0', port }).catch((error) => {
      throw error.cause;
    });
    server.on('connection', dropTooMany());
    this.#server = Object.assign(server, FOR_STRANGERS);
    this.#needs.store.setKv(PORT, String(this.#port()));
  }

  #port(): number | undefined {
    return (this.#server?.address() as AddressInfo | undefined)?.port;
  }

  #addresses(): string[] {
    return Object.values(networkInterfaces())
      .flatMap((each = []) => each)
      .filter(
        ({ family, internal, address }) => family === 'IPv4' && !internal && !address.startsWith('169.254.'),
      )
      .map(({ address }) => `${address}:${this.#port()}`);
  }

  #app(): Hono {
    const app = new Hono();
    app.post(PAIR_PATH, async (c) => c.text(this.host.pair(recordIn(await bodyOf(c, MOST_HELLO_BYTES)))));
    app.post(EXCHANGE_PATH, async (c) => {
      const { [DEVICE_HEADER]: device = '', [TIME_HEADER]: time } = c.req.header();
      this.host.phoneOf(device, Number(time));
      return c.text(this.host.exchange(device, Number(time), await this.#exchangeBody(c)));
    });
    app.onError((error, c) => {
      if (error instanceof SyncError)
        return c.json({ error: error.message }, error.status as ContentfulStatusCode);
      this.#needs.log.error("a phone's request failed", { path: c.req.path, error: errorMessage(error) });
      return c.json({ error: 'Something went wrong.' }, 500);
    });
    return app;
  }

  async #exchangeBody(c: Context): Promise<string> {
    if (this.#exchangesArriving >= MOST_EXCHANGES_AT_ONCE)
      throw new SyncError(503, 'This computer is busy with other phones. Try again in a minute.');
    this.#exchangesArriving++;
    try {
      return await bodyOf(c, MOST_EXCHANGE_BYTES);
    } finally {
      this.#exchangesArriving--;
    }
  }
}

function dropTooMany(): (caller: Socket) => void {
  const open = new Set<{ from: string }>();
  return (caller) => {
    const one = { from: caller.remoteAddress ?? '' };
    open.add(one);
    caller.once('close', () => open.delete(one));
    if ([...open].filter(({ from }) => from === one.from).length > MOST_FROM_ONE) caller.destroy();
  };
}

async function bodyOf(c: Context, mostBytes: number): Promise<string> {
  const { bytes, isWhole } = await readStart(c.req.raw, mostBytes).catch(() => {
    throw new SyncError(400, "That message didn't arrive whole.");
  });
  if (!isWhole) throw new SyncError(413, "That's more than Kelvo can take at once.");
  return new TextDecoder().decode(bytes);
}
