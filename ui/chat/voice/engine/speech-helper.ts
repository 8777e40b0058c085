// The page's end of one speech worker.

import { errorMessage } from '../../../../core/foundation/text/text.ts';
import type { Samples } from '../audio/samples.ts';
import type {
  FileProgress,
  FromSpeechWorker,
  Heard,
  Said,
  SpeechWorkerName,
  ToSpeechWorker,
} from '../worker/messages.ts';

/** What is used of a worker, so that the hosted voice can stand in for one. */
export interface SpeechWorker {
  postMessage(message: ToSpeechWorker, transfer: Transferable[]): void;
  onmessage: ((event: MessageEvent<FromSpeechWorker>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
  terminate(): void;
}

export const startSpeechWorker = (name: SpeechWorkerName): SpeechWorker =>
  new Worker(
    new URL('../worker/speech.worker.ts', import.meta.url),
    /* @vite-ignore */ { type: 'module', name },
  );

/** Every request is answered, also when the worker dies: then with an error. */
export class SpeechHelper {
  readonly #start: () => SpeechWorker;
  readonly #stopped: string;
  readonly #waiting = new Map<number, (answer: Partial<Heard & Said>) => void>();
  readonly #warmed = new Set<string | undefined>();
  #worker: SpeechWorker | null = null;
  #loading: PromiseWithResolvers<string | null> | null = null;
  #lastId = 0;
  isReady = false;

  /** `stopped` is the error when the worker dies without a word. */
  constructor(start: () => SpeechWorker, stopped: string) {
    this.#start = start;
    this.#stopped = stopped;
  }

  /** Starts the worker unless it runs. Answers what went wrong, or null; after a failure it starts afresh. */
  load(onProgress: (progress: FileProgress) => void): Promise<string | null> {
    if (this.#loading) return this.#loading.promise;
    const loading = Promise.withResolvers<string | null>();
    this.#loading = loading;
    try {
      this.#worker = this.#start();
      this.#worker.onerror = ({ message }) => this.release(message || this.#stopped);
      this.#worker.onmessage = ({ data }) => {
        if (data.type === 'progress') onProgress(data);
        else if (data.type === 'ready') this.#onReady(data.error);
        else if (data.type !== 'warmed') this.#waiting.get(data.id)?.(data);
      };
      this.#worker.postMessage({ type: 'load' }, []);
    } catch (error) {
      this.release(errorMessage(error));
    }
    return loading.promise;
  }

  /** Lets the model run once, for each voice. */
  warm(voice?: string): void {
    if (!this.isReady || this.#warmed.has(voice)) return;
    this.#warmed.add(voice);
    this.#worker?.postMessage({ type: 'warm', id: ++this.#lastId, voice }, []);
  }

  /** The samples go to the worker, and are empty afterwards. */
  async hear(audio: Samples): Promise<Heard> {
    const answer = await this.#ask({ type: 'hear', id: ++this.#lastId, audio }, [audio.buffer]);
    return { text: '', error: null, ...answer };
  }

  async say(text: string, voice: string): Promise<Said> {
    const answer = await this.#ask({ type: 'say', id: ++this.#lastId, text, voice }, []);
    return { audio: null, rate: 0, error: null, ...answer };
  }

  /** Ends the worker. Whoever waits for it is given the error. */
  release(error = this.#stopped): void {
    this.#worker?.terminate();
    this.#loading?.resolve(error);
    for (const answer of this.#waiting.values()) answer({ error });
    this.#worker = null;
    this.#loading = null;
    this.#warmed.clear();
    this.isReady = false;
  }

  #onReady(error: string | null): void {
    this.isReady = !error;
    if (error) this.release(error);
    else this.#loading?.resolve(null);
  }

  #ask(request: ToSpeechWorker & { id: number }, transfer: Transferable[]): Promise<Partial<Heard & Said>> {
    return new Promise((resolve) => {
      if (!this.#worker) return resolve({ error: this.#stopped });
      this.#waiting.set(request.id, (answer) => {
        this.#waiting.delete(request.id);
        resolve(answer);
      });
      this.#worker.postMessage(request, transfer);
    });
  }
}

/** A model's settings are complete long before its weights have begun, and say nothing of the whole. */
const SMALL_FILES_BYTES = 10_000_000;

/** How far several files have come together. It never goes back, and is whole only when the model says so. */
export class Downloads {
  readonly #files = new Map<string, FileProgress>();
  progress = 0;

  add(file: FileProgress): number {
    const files = [...this.#files.set(file.file, file).values()];
    const sum = (part: 'loaded' | 'total') => files.reduce((bytes, each) => bytes + each[part], 0);
    if (sum('total') > SMALL_FILES_BYTES)
      this.progress = Math.min(0.99, Math.max(this.progress, sum('loaded') / sum('total')));
    return this.progress;
  }
}
