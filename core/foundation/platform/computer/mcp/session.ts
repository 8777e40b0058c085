import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { SSEClientTransport, SseError } from '@modelcontextprotocol/sdk/client/sse.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { Transport } from '@modelcontextprotocol/sdk/shared/transport.js';
import {
  CallToolResultSchema,
  ErrorCode,
  ListToolsResultSchema,
  McpError,
  ToolListChangedNotificationSchema,
} from '@modelcontextprotocol/sdk/types.js';
import { VERSION } from '../../../version.ts';
import type { JsonObject, ServerSpec } from '../../../vocabulary/records.ts';
import { boundedFetch } from './fetch.ts';
import { ProgramTransport } from './program.ts';

/** A tool as its server describes it. */
export interface McpTool {
  name: string;
  title?: string;
  description?: string;
  inputSchema?: unknown;
  annotations?: { title?: string; readOnlyHint?: boolean; destructiveHint?: boolean };
}

export interface McpListeners {
  /** What a program writes to its error stream. */
  onErrorOutput(text: string): void;
  onToolsChanged(): void;
  /** The connection has ended, whoever ended it. */
  onClose(): void;
}

export interface McpClient {
  listTools(
    cursor: string | undefined,
    signal: AbortSignal,
  ): Promise<{ tools: McpTool[]; nextCursor?: string }>;
  /** The time-out starts again whenever the server reports progress. A failure of the transport ends the connection. */
  callTool(
    name: string,
    input: JsonObject,
    limits: { signal: AbortSignal; timeoutMs: number },
  ): Promise<JsonObject>;
  /** Resolves when nothing of it runs any more. */
  close(): Promise<void>;
}

const PING_MS = 10_000;
const TOO_MUCH = 'The app sent more than Kelvo can read.';
const UNREADABLE = "The app's answer couldn't be read.";
const LOST = 'The connection to the app was lost.';
const UNKNOWN_OUTCOME = 'Whether the call did its work is unknown; check before trying it again.';

export async function connect(
  spec: ServerSpec,
  signal: AbortSignal,
  listeners: McpListeners,
): Promise<McpClient> {
  const open = (transportOf: TransportOf) => new Session(transportOf, listeners).open(signal);
  if (spec.type === 'stdio')
    return open((onFlood) => new ProgramTransport(spec, listeners.onErrorOutput, onFlood));

  const url = new URL(spec.url);
  checkHeaders(spec.headers);
  const how = (onFlood: () => void) => ({
    requestInit: { headers: spec.headers },
    fetch: boundedFetch(onFlood),
  });
  try {
    return await open((onFlood) => new StreamableHTTPClientTransport(url, how(onFlood)));
  } catch (error) {
    // An older server speaks only server-sent events.
    return open((onFlood) => new SSEClientTransport(url, how(onFlood))).catch(() => Promise.reject(error));
  }
}

/** The platform's own refusal would repeat the value, which is usually a key. */
function checkHeaders(headers: Record<string, string>): void {
  for (const [name, value] of Object.entries(headers)) {
    if (!/^[\t\x20-\x7e\x80-\xff]*$/.test(value.trim()))
      throw new Error(`The header “${name}” holds a character that can't be sent.`);
  }
}

type TransportOf = (onFlood: () => void) => Transport;

class Session implements McpClient {
  readonly #client = new Client({ name: 'kelvo-vorls', version: VERSION }, { capabilities: {} });
  readonly #transport: Transport;
  readonly #listeners: McpListeners;
  #flooded = false;
  #pinging = false;
  #closing: Promise<void> | null = null;

  constructor(transportOf: TransportOf, listeners: McpListeners) {
    this.#listeners = listeners;
    this.#transport = transportOf(() => {
      this.#flooded = true;
      void this.close();
    });
  }

  async open(signal: AbortSignal): Promise<McpClient> {
    const client = this.#client;
    client.setNotificationHandler(ToolListChangedNotificationSchema, this.#listeners.onToolsChanged);
    try {
      await untilAborted(signal, () => client.connect(this.#transport));
    } catch (error) {
      await this.close();
      throw this.#flooded ? new Error(TOO_MUCH) : error;
    }
    client.onclose = this.#listeners.onClose;
    client.onerror = (error) => void this.#closeIfBroken(error);
    return this;
  }

  // Plain requests: the client's own methods would compile and run whatever schemas the server sends.
  async listTools(cursor: string | undefined, signal: AbortSignal) {
    try {
      return await untilAborted(signal, () =>
        this.#client.request({ method: 'tools/list', params: { cursor } }, ListToolsResultSchema),
      );
    } catch (error) {
      if (this.#flooded) throw new Error(TOO_MUCH);
      throw isUnreadable(error) ? new Error(UNREADABLE) : error;
    }
  }

  async callTool(
    name: string,
    input: JsonObject,
    { signal, timeoutMs }: { signal: AbortSignal; timeoutMs: number },
  ) {
    const call = { method: 'tools/call', params: { name, arguments: input } } as const;
    const patience = { timeout: timeoutMs, resetTimeoutOnProgress: true, onprogress() {} };
    try {
      return await untilAborted(signal, (signal) =>
        this.#client.request(call, CallToolResultSchema, { ...patience, signal }),
      );
    } catch (error) {
      if (signal.aborted) throw error;
      if (isUnreadable(error)) throw new Error(`${UNREADABLE} ${UNKNOWN_OUTCOME}`);
      if (error instanceof McpError && this.#client.transport) throw error;
      await this.close();
      throw new Error(`${this.#flooded ? TOO_MUCH : LOST} ${UNKNOWN_OUTCOME}`);
    }
  }

  close(): Promise<void> {
    // The transport itself: the client lets go of it before all of a program has ended.
    this.#closing ??= this.#transport.close();
    return this.#closing;
  }

  /** A stream of server-sent events is the session itself; any other mishap may be over already. */
  async #closeIfBroken(error: Error): Promise<void> {
    if (error instanceof SseError) return this.close();
    if (this.#pinging || this.#transport instanceof ProgramTransport) return;
    this.#pinging = true;
    const answers = await this.#client.ping({ timeout: PING_MS }).then(
      () => true,
      (refusal) => refusal instanceof McpError && refusal.code !== ErrorCode.RequestTimeout,
    );
    this.#pinging = false;
    if (!answers) await this.close();
  }
}

/** What a schema's check throws. */
const isUnreadable = (error: unknown): boolean => error instanceof Object && 'issues' in error;

/**
 * Fails with the signal's own reason, where the client would report a time-out or not listen at all. The work gets a
 * signal of its own, since the client never takes its listener off again.
 */
async function untilAborted<Result>(
  signal: AbortSignal,
  work: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  signal.throwIfAborted();
  const own = new AbortController();
  const aborted = Promise.withResolvers<never>();
  const abort = () => {
    aborted.reject(signal.reason);
    own.abort();
  };
  signal.addEventListener('abort', abort);
  try {
    return await Promise.race([aborted.promise, work(own.signal)]);
  } finally {
    signal.removeEventListener('abort', abort);
  }
}
