// The page's end of one speech worker.

import { errorMessage } from '../../../../core/foundation/text/text.ts';
import type { Samples } from '../audio/samples.ts';
import type {
  FileProgress,
  FromSpeechWorker,
  Heard,
  Said,
  SpeechAnswer,
  SpeechWorkerName,
  ToSpeechWorker,
} from '../worker/messages.ts';

/** How long a model that nobody uses stays in memory, of which it takes hundreds of megabytes. */
const IDLE_MS = 180_000;

/** What is used of a worker, so that the hosted voice can stand in for one. */
export interface SpeechWorker {
  postMessage(message: ToSpeechWorker, transfer: Transferable[]): void;
  onmessage: ((event: MessageEvent<FromSpeechWorker>) => void) | null;
  onerror: ((event: ErrorEvent) => void) | null;
  terminate(): void;
}

const startSpeechWorker = (name: SpeechWorkerName): SpeechWorker =>
  new Worker(
    new URL('../worker/speech.worker.ts', import.meta.url),
    /* @vite-ignore */ { type: 'module', name },
  );

type Answer = Partial<Heard & Said> & { error: string | null };
type OnProgress = (progress: FileProgress) => void;
type Request = ToSpeechWorker extends infer Each
  ? Each extends ToSpeechWorker
    ? Omit<Each, 'id'>
    : never
  : never;

/**
 * Runs the worker while it is needed: whoever asks for something starts it, and after some minutes of silence it is let
 * go. Every request is answered, also when the worker dies: then with an error.
 */
export class SpeechHelper {
  readonly #start: () => SpeechWorker;
  readonly #waiting = new Map<number, (answer: Answer) => void>();
  readonly #watchers = new Set<OnProgress>();
  #worker: SpeechWorker | null = null;
  #loading: Promise<string | null> | null = null;
  #idleTimer: ReturnType<typeof setTimeout> | undefined;
  #lastId = 0;

  constructor(start: () => SpeechWorker) {
    this.#start = start;
  }

  /** Downloads the model for later, and leaves nothing in memory. */
  async fetch(): Promise<void> {
    await this.#ask({ type: 'fetch' });
    if (!this.#loading) this.release();
  }

  /** Answers what went wrong, or null. After a failure, the next call starts afresh. */
  async load(onProgress?: OnProgress): Promise<string | null> {
    if (onProgress) this.#watchers.add(onProgress);
    this.#loading ??= this.#ask({ type: 'load' }).then(({ error }) => {
      if (error) this.release(error);
      return error;
    });
    const error = await this.#loading;
    if (onProgress) this.#watchers.delete(onProgress);
    return error;
  }

  /** The samples go to the worker, and are empty afterwards. */
  async hear(audio: Samples): Promise<Heard> {
    return { text: '', ...(await this.#use({ type: 'hear', audio }, [audio.buffer])) };
  }

  async say(text: string, voice: string): Promise<Said> {
    return { audio: null, rate: 0, ...(await this.#use({ type: 'say', text, voice })) };
  }

  /** Ends the worker. Whoever waits for it is given the error. */
  release(error = 'The voice helper stopped.'): void {
    clearTimeout(this.#idleTimer);
    this.#worker?.terminate();
    this.#worker = null;
    this.#loading = null;
    for (const answer of [...this.#waiting.values()]) answer({ error });
    this.#waiting.clear();
  }

  async #use(request: Request, transfer?: Transferable[]): Promise<Answer> {
    const missing = await this.load();
    if (missing) return { error: missing };
    const answer = await this.#ask(request, transfer);
    // A model that failed once fails from then on, until its worker is started anew.
    if (answer.error && this.#waiting.size === 0) this.release();
    return answer;
  }

  #ask(request: Request, transfer: Transferable[] = []): Promise<Answer> {
    clearTimeout(this.#idleTimer);
    return new Promise((resolve) => {
      const id = ++this.#lastId;
      this.#waiting.set(id, resolve);
      try {
        this.#worker ??= this.#begin();
        this.#worker.postMessage({ ...request, id }, transfer);
      } catch (error) {
        this.release(errorMessage(error));
      }
    });
  }

  #begin(): SpeechWorker {
    const worker = this.#start();
    worker.onerror = ({ message }) => this.release(message || undefined);
    worker.onmessage = ({ data }) => {
      if (data.type !== 'progress') return this.#onAnswer(data);
      for (const tell of this.#watchers) tell(data);
    };
    return worker;
  }

  #onAnswer(answer: SpeechAnswer): void {
    this.#waiting.get(answer.id)?.(answer);
    this.#waiting.delete(answer.id);
    if (this.#waiting.size === 0) this.#idleTimer = setTimeout(() => this.release(), IDLE_MS);
  }
}

/** The page has one of each, whoever hears or speaks. */
export const localEars = new SpeechHelper(() => startSpeechWorker('hear'));
export const localMouth = new SpeechHelper(() => startSpeechWorker('speak'));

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
