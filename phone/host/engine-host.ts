/*
 * Keeps one worker running for the page and carries messages both ways. A request from the page
 * gets a number and waits in a map, where `api.head`, `api.chunk` and `api.end` messages find its
 * handlers by that number. An ask from the worker goes to `onAsk`, and its deltas and reply go
 * back under the worker's own number. The phase goes from starting to ready or failed, and
 * listeners hear of each change. Both a restart and a failure go through `#endWorker`, which
 * refuses the requests still waiting.
 */
import { errorMessage } from '../../core/foundation/text/text.ts';
import type { BrainDelta, EngineMessage, EngineStart, HostMessage, PhoneAsk } from '../messages.ts';
import { NOT_RUNNING } from '../messages.ts';
import { type AnswerHandlers, type SendRequest, workerTransport } from './worker-transport.ts';

export type EngineState =
  | { phase: 'starting'; stage: string; since: number }
  | { phase: 'ready'; notice: string }
  | { phase: 'failed'; error: string };

export interface EngineHostOptions {
  /** Asked anew for each start. */
  start(): EngineStart;
  onAsk(ask: PhoneAsk, onDelta: (delta: BrainDelta) => void): Promise<unknown>;
}

const START_SECONDS = 90;
const LOG_LINES = 80;

/** Starts the engine in its worker and watches over it; carries the page's requests there, and the engine's asks back. */
export class EngineHost {
  readonly transport = workerTransport((request, handlers) => this.#request(request, handlers));
  readonly #needs: EngineHostOptions;
  readonly #listeners = new Set<() => void>();
  readonly #requests = new Map<number, AnswerHandlers>();
  #lastRequest = 0;
  #worker: Worker | null = null;
  #state: EngineState = { phase: 'failed', error: NOT_RUNNING };
  #startedAt = 0;
  #startLimit: ReturnType<typeof setTimeout> | undefined;
  #notices: string[] = [];
  #log: string[] = [];

  constructor(options: EngineHostOptions) {
    this.#needs = options;
    this.restart();
  }

  /**
   * An arrow function, like `subscribe`, so both can be passed on without the host. Each change
   * puts a new object in place, so comparing by identity shows it.
   */
  readonly state = (): EngineState => this.#state;

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  };

  /** What has happened since the last start. */
  log(): string[] {
    return [...this.#log];
  }

  restart(): void {
    // Comes first: it stops the old time limit and refuses the old requests before the log and the
    // state begin anew.
    this.#endWorker('The engine was restarted.');
    this.#startedAt = Date.now();
    this.#notices = [];
    this.#log = [];
    this.#note('starting the engine');
    this.#enter({ phase: 'starting', stage: 'starting', since: this.#startedAt });
    this.#startLimit = setTimeout(() => {
      if (this.#state.phase !== 'starting') return;
      this.#fail(`It didn't finish starting in ${START_SECONDS} seconds (stuck at: ${this.#state.stage}).`);
    }, START_SECONDS * 1000);
    try {
      this.#worker = this.#newWorker();
      this.#send({ t: 'start', ...this.#needs.start() });
    } catch (error) {
      this.#fail(`The engine couldn't be started: ${error}`);
    }
  }

  /** Has a copy of the database saved now, if anything changed. */
  flush(): void {
    this.#send({ t: 'flush' });
  }

  /** The app is in front again: time to catch up with the computer. */
  visible(): void {
    this.#send({ t: 'visible' });
  }

  #newWorker(): Worker {
    const worker = new Worker(new URL('../engine/engine.worker.ts', import.meta.url), {
      type: 'module',
      name: 'vorls-engine',
    });
    worker.onmessage = ({ data }) => this.#receive(data, worker);
    worker.onmessageerror = () => this.#fail("The engine sent something the app couldn't read.");
    worker.onerror = ({ message, filename, lineno }) => {
      const place = filename ? ` (${filename.split('/').at(-1)}:${lineno})` : '';
      this.#fail(`The engine stopped: ${message || "its file didn't load or couldn't run"}${place}`);
    };
    return worker;
  }

  #receive(message: HostMessage, worker: Worker): void {
    switch (message.t) {
      case 'trace':
        this.#note(message.stage);
        // A trace that comes after `ready` goes to the log alone, so it can't take the phase back
        // to starting.
        if (this.#state.phase === 'starting') this.#enter({ ...this.#state, stage: message.stage });
        break;
      case 'notice':
        this.#note(`notice: ${message.text}`);
        this.#notices.push(message.text);
        break;
      case 'ready':
        clearTimeout(this.#startLimit);
        this.#enter({ phase: 'ready', notice: this.#notices.join(' ') });
        break;
      case 'failed':
        this.#fail(message.error);
        break;
      case 'api.head':
        this.#requests.get(message.id)?.head?.(message.status, message.type);
        break;
      case 'api.chunk':
        this.#requests.get(message.id)?.chunk?.(message.text);
        break;
      case 'api.end':
        this.#requests.get(message.id)?.end?.();
        this.#requests.delete(message.id);
        break;
      case 'ask':
        this.#answer(message, worker);
    }
  }

  /** To the worker that asked: its successor counts its asks from 1 again. */
  #answer({ id, ...ask }: PhoneAsk & { id: number }, worker: Worker): void {
    const send = (message: EngineMessage) => worker.postMessage(message);
    // The catch stands last, so it also covers an answer that `postMessage` can't clone: the ask
    // then gets an error instead of no reply. An undefined answer is sent as null.
    this.#needs
      .onAsk(ask, (delta) => send({ t: 'brain.delta', id, delta }))
      .then((value) => send({ t: 'reply', id, value: value ?? null }))
      .catch((error) => send({ t: 'reply', id, error: errorMessage(error) }));
  }

  #request(...[request, handlers]: Parameters<SendRequest>): () => void {
    const id = ++this.#lastRequest;
    // With no worker, the refusal waits for a later task, because a handler may not be called
    // before this method has returned.
    if (this.#worker) this.#requests.set(id, handlers);
    else setTimeout(() => refuse(handlers, NOT_RUNNING));
    this.#send({ t: 'api', id, ...request });
    // Cancelling only tells the worker. The handlers stay in the map until `api.end` comes or the
    // worker ends.
    return () => this.#send({ t: 'api.abort', id });
  }

  #fail(error: string): void {
    this.#note(`failed: ${error.split('\n')[0]}`);
    this.#endWorker(NOT_RUNNING);
    this.#enter({ phase: 'failed', error });
  }

  #endWorker(why: string): void {
    clearTimeout(this.#startLimit);
    if (this.#worker)
      Object.assign(this.#worker, { onmessage: null, onmessageerror: null, onerror: null }).terminate();
    this.#worker = null;
    // Copied and emptied before any handler runs, so a handler that sends a new request finds
    // neither the old worker nor the old entries.
    const waiting = [...this.#requests.values()];
    this.#requests.clear();
    for (const handlers of waiting) refuse(handlers, why);
  }

  #send(message: EngineMessage): void {
    this.#worker?.postMessage(message);
  }

  #enter(state: EngineState): void {
    this.#state = state;
    for (const listener of this.#listeners) listener();
  }

  #note(text: string): void {
    const seconds = ((Date.now() - this.#startedAt) / 1000).toFixed(1);
    // Only the newest 80 lines stay: the 81st pushes out the first.
    this.#log = [...this.#log, `${seconds}s  ${text}`].slice(-LOG_LINES);
  }
}

/**
 * Also ends an answer that was halfway. The second head makes `fetchThrough` drop the text so far,
 * so the page gets a 503 with nothing but the error as its body.
 */
function refuse({ head, chunk, end }: AnswerHandlers, error: string): void {
  head?.(503, 'application/json');
  chunk?.(JSON.stringify({ error }));
  end?.();
}
