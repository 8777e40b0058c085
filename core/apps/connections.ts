/*
 * Keeps one connection per app server and hands it out again as long as the server's settings,
 * with the saved keys filled in, still give the same hash. `ensure` finds or replaces the entry
 * and then leaves the connecting to the connection itself. An entry that is dropped leaves the map
 * at once, while its closing goes into a set, so that `close` can wait for closings that others
 * began. A timer that starts with the first new connection closes the ready ones after half an
 * hour without use, and stops when nothing is kept.
 */
import { resolvePath } from '#platform/files';
import type { Clock } from '../foundation/clock.ts';
import { isRecent } from '../foundation/clock.ts';
import { sha256Hex } from '../foundation/crypto.ts';
import type { Logger } from '../foundation/logger.ts';
import { vorlFolder } from '../foundation/paths.ts';
import type { RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Vault } from '../foundation/storage/vault.ts';
import { stableStringify } from '../foundation/text/text.ts';
import type { Plugin, ServerSpec } from '../foundation/vocabulary/records.ts';
import { AppConnection } from './connection.ts';
import { withSavedKeys } from './saved-keys.ts';

const SWEEP_EVERY_MS = 60_000;
const IDLE_MS = 30 * 60_000;

export interface ConnectionsOptions {
  vault: Vault;
  clock: Clock;
  log: Logger;
  state: { readonly stopping: AbortController };
  writing: { listsChanged(vorlId: string): void };
  config: Pick<RuntimeConfig, 'dataDir'>;
  connectTimeoutMs?: number;
}

interface Kept {
  /**
   * Kept beside the connection so that the test given to `close` can choose by app.
   */
  app: Plugin;
  /** Of the server with its keys filled in: a changed key means a new connection. */
  fingerprint: string;
  connection: AppConnection;
}

/** The connections of all apps: made at first use, closed when they go unused. */
export class Connections {
  readonly #needs: ConnectionsOptions;
  readonly #kept = new Map<string, Kept>();
  /**
   * Each closing takes itself out again when it has settled.
   */
  readonly #closing = new Set<Promise<void>>();
  #sweeper: ReturnType<typeof setInterval> | undefined;

  constructor(options: ConnectionsOptions) {
    this.#needs = options;
  }

  /** Those of the app's servers that were ever tried, in the app's order. */
  of(app: Plugin): AppConnection[] {
    // A server without an entry gives an empty list, which flatMap drops.
    return Object.keys(app.servers).flatMap((server) => this.#kept.get(keyOf(app, server))?.connection ?? []);
  }

  /** Never fails: how it went stands in the connection. */
  async ensure(app: Plugin, server: string, stored: ServerSpec, force = false): Promise<AppConnection> {
    const { spec, missing } = withSavedKeys(this.#needs.vault, app.vorlId, stored);
    // The missing keys are hashed too, so a change in either makes the old connection stale.
    const fingerprint = sha256Hex(stableStringify([spec, missing]));
    const key = keyOf(app, server);
    let kept = this.#kept.get(key);
    // Without an entry this compares undefined with a hash, so first use and changed settings take
    // the same branch.
    if (kept?.fingerprint !== fingerprint) {
      this.#forget(key);
      kept = { app, fingerprint, connection: this.#newConnection(app, spec, missing) };
      // The entry is in place before the first await, so a second call in the meantime finds this
      // connection and makes no other.
      this.#kept.set(key, kept);
      this.#sweepFromNowOn();
    }
    await kept.connection.ensure(force);
    return kept.connection;
  }

  /** Resolves when nothing of them runs any more, also of those that were still connecting. */
  async close(isMeant: (app: Plugin, connection: AppConnection) => boolean): Promise<void> {
    for (const [key, { app, connection }] of this.#kept) if (isMeant(app, connection)) this.#forget(key);
    if (this.#kept.size === 0) {
      clearInterval(this.#sweeper);
      this.#sweeper = undefined;
    }
    await Promise.all(this.#closing);
  }

  #newConnection({ id, vorlId, title }: Plugin, spec: ServerSpec, missingKeys: string[]): AppConnection {
    const { vault, clock, log, state, writing, config, connectTimeoutMs = 60_000 } = this.#needs;
    return new AppConnection({
      spec,
      missingKeys,
      folder: resolvePath(vorlFolder(config.dataDir, vorlId), 'apps', id),
      secrets: vault.values(vorlId),
      connectTimeoutMs,
      // Passed as functions, so that the time and the signal are read when the connection asks for
      // them.
      now: () => clock.now().getTime(),
      stopping: () => state.stopping.signal,
      onChange: () => writing.listsChanged(vorlId),
      onFailure: (error) => log.warn('app connection failed', { app: title, error }),
    });
  }

  #forget(key: string): void {
    const kept = this.#kept.get(key);
    if (!kept) return;
    this.#kept.delete(key);
    // The callback may name `closing`, since it runs only after the assignment.
    const closing = kept.connection.close().finally(() => this.#closing.delete(closing));
    this.#closing.add(closing);
  }

  #sweepFromNowOn(): void {
    if (this.#sweeper) return;
    // A connection last used at 10:00 goes with a sweep at about 10:30 or up to a minute later.
    // One that isn't ready stays, and keeps the timer going.
    this.#sweeper = setInterval(() => {
      const now = this.#needs.clock.now();
      void this.close((_, { status, usedAt }) => status === 'ready' && !isRecent(IDLE_MS, usedAt, now));
    }, SWEEP_EVERY_MS);
    // A phone's timers are plain numbers.
    (this.#sweeper as { unref?: () => void }).unref?.();
  }
}

const keyOf = (app: Plugin, server: string): string => `${app.id}/${server}`;
