import type { Clock } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import { unlessAborted, within } from '../../foundation/time-limits.ts';
import { firstLine } from '../../web/browser/browser-trouble.ts';
import { SignInError } from '../../web/browser/sign-in/sign-in-address.ts';
import {
  type PageState,
  SIGN_IN_OPEN,
  type WhatsAppDriver,
  WhatsAppError,
  type WhatsAppHost,
  type WhatsAppStatus,
} from './whatsapp-types.ts';

/** How long each kind of job may take; `busy` is the longest wait for another. */
const JOB_LIMITS_MS = {
  unread: 75_000,
  readChat: 100_000,
  send: 200_000,
  check: 90_000,
  busy: 25_000,
};
const WARM_GAP_MS = 45_000;
const SCREEN_PROBLEMS = ['not_signed_in', 'unsupported', 'unavailable', 'loading'] as const;

export interface WhatsAppJobsOptions {
  host: WhatsAppHost;
  clock: Clock;
  log: Logger;
  jobLimits?: Partial<typeof JOB_LIMITS_MS>;
}

/** `over` fires when nobody waits for it any more. */
type Job<Result> = (web: WhatsAppDriver, over: AbortSignal) => Promise<Result>;

/** One vorl's work on WhatsApp's page: a job at a time, each within its time, and what they found the page to show. */
export class WhatsAppJobs {
  status: WhatsAppStatus = { state: 'unknown', checkedAt: null, detail: null };
  readonly #vorlId: string;
  readonly #needs: WhatsAppJobsOptions;
  readonly #limits: typeof JOB_LIMITS_MS;
  #calledOff = new AbortController();
  #running: Promise<unknown> | null = null;
  #warming: Promise<unknown> | null = null;
  #warmedAt = Number.NEGATIVE_INFINITY;

  constructor(vorlId: string, options: WhatsAppJobsOptions) {
    this.#vorlId = vorlId;
    this.#needs = options;
    this.#limits = { ...JOB_LIMITS_MS, ...options.jobLimits };
  }

  /** Waits a little for the job that runs. `work` gets a signal that also fires when all is called off. */
  async alone<Result>(work: (signal: AbortSignal) => Promise<Result>, caller?: AbortSignal): Promise<Result> {
    const signal = AbortSignal.any([this.#calledOff.signal, caller ?? []].flat());
    if (this.#warming) await unlessAborted(signal, this.#warming, stopped);
    if (this.#running) await within(this.#limits.busy, unlessAborted(signal, this.#running, stopped));
    if (this.#running) {
      throw new WhatsAppError(
        'busy',
        "I'm already doing something in WhatsApp for this vorl. Try again in a minute.",
      );
    }
    const job = work(signal).finally(() => {
      this.#running = null;
    });
    this.#running = Promise.allSettled([job]);
    return job;
  }

  /** Fails only with a `WhatsAppError`. A job that is given up loses its tab, and can do nothing more. */
  async run<Result>(
    kind: keyof typeof JOB_LIMITS_MS,
    signal: AbortSignal,
    job: Job<Result>,
  ): Promise<Result> {
    const timeLimit = new AbortController();
    const timer = setTimeout(() => timeLimit.abort(), this.#limits[kind]);
    const over = AbortSignal.any([signal, timeLimit.signal]);
    try {
      over.throwIfAborted();
      const result = await unlessAborted(
        over,
        this.#needs.host.use(this.#vorlId, (web) => job(web, over)),
        stopped,
      );
      if (kind !== 'check') this.found({ state: 'signed_in', detail: null });
      return result;
    } catch (error) {
      if (!over.aborted) throw this.#noted(this.#explained(error));
      this.closeTab();
      if (signal.aborted) throw stopped();
      throw new WhatsAppError(
        'timeout',
        'WhatsApp Web took too long to answer, so I stopped. Nothing more was done.',
      );
    } finally {
      clearTimeout(timer);
    }
  }

  /** Opens the tab ahead of its use. What is wrong with it shows in the status, and to the job that follows. */
  warm(): void {
    const now = this.#needs.clock.now().getTime();
    if (this.#running || this.#warming || Math.abs(now - this.#warmedAt) < WARM_GAP_MS) return;
    this.#warmedAt = now;
    const warming = this.run('check', this.#calledOff.signal, (web) => web.warm());
    const signedIn = warming.then(() => this.found({ state: 'signed_in', detail: null }));
    this.#warming = Promise.allSettled([signedIn]).then(() => {
      this.#warming = null;
    });
  }

  found({ state, detail }: PageState): void {
    this.status = { state, detail, checkedAt: this.#needs.clock.now().toISOString() };
    // A tab that shows the site's error page would never be loaded again.
    if (state === 'unavailable') this.closeTab();
  }

  /** Ends what runs and what waits. */
  callOff(): void {
    this.#calledOff.abort();
    this.#calledOff = new AbortController();
    this.closeTab();
  }

  closeTab(): void {
    void this.#needs.host.close(this.#vorlId);
  }

  #explained(error: unknown): WhatsAppError {
    if (error instanceof WhatsAppError) return error;
    const line = firstLine(error);
    if (error instanceof SignInError && error.kind === 'in-use')
      return new WhatsAppError('sign_in_open', SIGN_IN_OPEN);
    if (line.includes('No web browser was found')) return new WhatsAppError('unavailable', line);
    if (/closed|crashed|disconnected/i.test(line)) {
      return new WhatsAppError(
        'unavailable',
        'The browser closed while I was using WhatsApp Web, so I stopped.',
      );
    }
    this.#needs.log.warn('WhatsApp job failed', { error: line });
    return new WhatsAppError(
      'failed',
      `Something went wrong with WhatsApp Web (${line}). Nothing more was done.`,
    );
  }

  #noted(error: WhatsAppError): WhatsAppError {
    const { problem, message, detail } = error;
    if (detail) {
      const facts = { part: message.split('.')[0], around: detail.join('\n') };
      this.#needs.log.warn("WhatsApp Web's page isn't what the selector map expects", facts);
    }
    const state = SCREEN_PROBLEMS.find((screen) => screen === problem);
    if (state) this.found({ state, detail: message });
    return error;
  }
}

const stopped = () => new WhatsAppError('busy', 'I stopped looking at WhatsApp when asked to.');
