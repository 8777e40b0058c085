import { fileInfo, listFolder, makeFolder, moveFile, resolvePath } from '#platform/files';
import { type McpClient, type McpTool, openMcpClient } from '#platform/mcp-client';
import { isPlain } from '../files/plain-files.ts';
import { isRecent, sleep } from '../foundation/clock.ts';
import { RuntimeError } from '../foundation/errors.ts';
import { newId } from '../foundation/identifiers.ts';
import { redactSecrets } from '../foundation/text/sensitive-data.ts';
import { lastChars, truncate } from '../foundation/text/text.ts';
import type { JsonObject, ServerSpec } from '../foundation/vocabulary/records.ts';
import { connectionProblem } from './connection-problem.ts';
import { howToGive } from './saved-keys.ts';

const RETRY_AFTER_MS = 60_000;
const LISTING_GAP_MS = 1000;
const MOST_TOOLS = 500;
const MOST_PAGES = 100;
/** In characters, of one and of all that an app lists: each goes to a brain. */
const LARGEST_TOOL = 50_000;
const LONGEST_LIST = 400_000;
const KEPT_ERROR_OUTPUT = 2000;
/** What apps keep their state in, and no program takes for its settings or a part of itself. */
const STATE =
  /\.(?:jsonl|(?:db|sqlite3?)(?:-(?:wal|shm|journal))?)$|^(?:data|db|graph|history|memor(?:y|ies)|notes?|tasks?|todos?)\.json$/;

export interface AppConnectionOptions {
  /** With the saved keys filled in. */
  spec: ServerSpec;
  missingKeys: string[];
  /** For what a program saves that names no folder. */
  folder: string;
  /** What no failure may show. */
  secrets: string[];
  connectTimeoutMs: number;
  now(): number;
  /** Aborted when Kelvo stops. */
  stopping(): AbortSignal;
  onChange(): void;
  onFailure(problem: string): void;
}

/** One server of one app. It connects when asked to, again after it was lost, and never after `close`. */
export class AppConnection {
  status: 'idle' | 'connecting' | 'ready' | 'error' = 'idle';
  error: string | null = null;
  tools: McpTool[] = [];
  usedAt = 0;

  readonly #needs: AppConnectionOptions;
  readonly #closed = new AbortController();
  #client: McpClient | null = null;
  #pending: Promise<void> | null = null;
  #triedAt = 0;
  #errorOutput = '';
  #toolsChanged = false;
  #isListing = false;

  constructor(options: AppConnectionOptions) {
    this.#needs = options;
  }

  /** Waits until it is ready or has failed. Unless forced, one that failed before keeps nobody waiting. */
  async ensure(force: boolean): Promise<void> {
    if (this.status === 'ready') return;
    const waits = force || this.status !== 'error';
    const failedJustNow = isRecent(RETRY_AFTER_MS, this.#triedAt, this.#needs.now());
    if (!this.#pending && (waits || !failedJustNow)) {
      if (waits) this.#become('connecting');
      this.#pending = this.#attempt().finally(() => {
        this.#pending = null;
      });
    }
    if (waits) await this.#pending;
  }

  /** Null while it isn't connected. */
  call(
    tool: string,
    input: JsonObject,
    limits: { signal: AbortSignal; timeoutMs: number },
  ): Promise<JsonObject> | null {
    if (this.status !== 'ready' || !this.#client) return null;
    this.usedAt = this.#needs.now();
    return this.#client.callTool(tool, input, limits);
  }

  async close(): Promise<void> {
    this.#closed.abort();
    await this.#pending;
    await this.#client?.close();
  }

  async #attempt(): Promise<void> {
    const { now, stopping, connectTimeoutMs, onFailure } = this.#needs;
    const givenUp = AbortSignal.any([this.#closed.signal, stopping()]);
    const late = new AbortController();
    const timer = setTimeout(() => late.abort(new RuntimeError('Timed out connecting.')), connectTimeoutMs);
    this.#errorOutput = '';
    try {
      await this.#open(AbortSignal.any([givenUp, late.signal]));
      this.usedAt = now();
      this.#become('ready');
      void this.#listChangedTools();
    } catch (error) {
      await this.#client?.close();
      this.tools = [];
      if (givenUp.aborted) return this.#become('idle');
      const problem = this.#problemOf(error);
      this.#become('error', problem);
      onFailure(problem);
    } finally {
      // From its end: an attempt that took a whole minute is not followed by the next at once.
      this.#triedAt = now();
      clearTimeout(timer);
    }
  }

  async #open(signal: AbortSignal): Promise<void> {
    const { missingKeys, folder } = this.#needs;
    let { spec } = this.#needs;
    if (missingKeys.length > 0) throw new RuntimeError(howToGive(missingKeys));
    // The system would report it as a missing program.
    if (spec.type === 'stdio' && spec.cwd && (await fileInfo(spec.cwd))?.kind !== 'folder')
      throw new RuntimeError(`There's no folder at ${spec.cwd}.`);

    if (spec.type === 'stdio' && !spec.cwd) {
      // "python -m" would take what is saved there meanwhile for parts of the program.
      const env = { ...(spec.args?.includes('-m') && { PYTHONSAFEPATH: '1' }), ...spec.env };
      spec = { ...spec, env, cwd: await safeFolderIn(folder) };
    }
    const client = await openMcpClient(spec, signal, {
      onErrorOutput: (text) => this.#keepErrorOutput(text),
      onToolsChanged: () => {
        this.#toolsChanged = true;
        void this.#listChangedTools();
      },
      onClose: () => {
        if (this.#client !== client) return;
        this.#client = null;
        if (this.status === 'ready') this.#become('idle');
      },
    });
    this.#client = client;
    this.#toolsChanged = false;
    this.tools = await listTools(client, signal);
    if (!this.#client) throw new Error('Connection closed');
  }

  /** One listing at a time, however often the server says so, and none before the first has ended. */
  async #listChangedTools(): Promise<void> {
    if (this.#isListing) return;
    this.#isListing = true;
    while (this.#toolsChanged && this.status === 'ready' && this.#client) {
      this.#toolsChanged = false;
      const before = JSON.stringify(this.tools);
      this.tools = await listTools(this.#client, this.#closed.signal).catch(() => this.tools);
      if (JSON.stringify(this.tools) !== before) this.#needs.onChange();
      if (this.#toolsChanged) await sleep(LISTING_GAP_MS, this.#closed.signal);
    }
    this.#isListing = false;
  }

  /** Cleaned before it is cut, with room for a secret of which only the start has arrived. */
  #keepErrorOutput(text: string): void {
    const { secrets } = this.#needs;
    const room = Math.max(KEPT_ERROR_OUTPUT, ...secrets.map(({ length }) => 2 * length));
    this.#errorOutput = lastChars(redactSecrets(this.#errorOutput + text, secrets), room);
  }

  #problemOf(error: unknown): string {
    const { spec, secrets } = this.#needs;
    const problem = error instanceof RuntimeError ? error.message : connectionProblem(error, spec);
    const lines = this.#errorOutput.split('\n').map((line) => line.trim());
    const said = lines.filter(Boolean).slice(-3).join(' ');
    return truncate(redactSecrets(said ? `${problem} It said: ${said}` : problem, secrets), 400);
  }

  #become(status: AppConnection['status'], error: string | null = null): void {
    this.status = status;
    this.error = error;
    this.#needs.onChange();
  }
}

/** A program could run what was saved where it starts, and a stranger may have named that. So it's put beside first, all but the app's state. */
async function safeFolderIn(folder: string): Promise<string> {
  const own = resolvePath(folder, '1');
  await makeFolder(own);
  const beside = resolvePath(folder, newId('saved'));
  for (const { name, kind } of await listFolder(own))
    if (kind !== 'file' || !(isPlain(name) || STATE.test(name)))
      await moveFile(resolvePath(own, name), resolvePath(beside, name));
  return own;
}

async function listTools(client: McpClient, signal: AbortSignal): Promise<McpTool[]> {
  const tools = new Map<string, McpTool>();
  let cursor: string | undefined;
  let room = LONGEST_LIST;
  for (let pages = 0; pages < MOST_PAGES && tools.size < MOST_TOOLS && room > 0; pages++) {
    const page = await client.listTools(cursor, signal);
    for (const tool of page.tools.slice(0, MOST_TOOLS)) {
      const { length } = JSON.stringify(tool);
      room -= length;
      if (length < LARGEST_TOOL && room > 0) tools.set(tool.name, tool);
    }
    cursor = page.nextCursor;
    if (!cursor) break;
  }
  return [...tools.values()];
}
