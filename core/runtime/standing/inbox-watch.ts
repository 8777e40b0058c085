/*
 * Starts a pass of the inbox when none is open, the learning is idle and the owner is away. The
 * open pass stands in the shared state: `run` puts it there, and its end clears it, also after a
 * failure. Forgetting a vorl cuts it off first.
 */
import type { InboxService } from '../../channels/inbox/inbox-service.ts';
import type { Clock } from '../../foundation/clock.ts';
import { isRecent } from '../../foundation/clock.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import { ownerIsAway } from '../ground/owner-away.ts';
import type { RuntimeState } from '../ground/state.ts';

const PASS_GAP_MS = 5000;

export interface InboxWatchOptions {
  store: Store;
  clock: Clock;
  log: Logger;
  state: RuntimeState;
  inbox: InboxService;
  /** The two take turns at the brain. */
  learning: { readonly isWorking: boolean };
}

/** Lets the inbox work while the owner is away, one pass at a time, and stops it as soon as they write. */
export class InboxWatch implements Service {
  readonly #needs: InboxWatchOptions;
  #startedAt: Date | null = null;

  constructor(options: InboxWatchOptions) {
    this.#needs = options;
  }

  run(now: Date): void {
    const { inbox, learning, state, clock, log } = this.#needs;
    if (state.inboxPass || learning.isWorking || !inbox.active()) return;
    // The gap counts from the start of the last pass. A wanted look skips it, but still waits
    // until the owner is away.
    if ((isRecent(PASS_GAP_MS, this.#startedAt, now) && !inbox.wanted()) || !ownerIsAway(this.#needs, now))
      return;

    this.#startedAt = now;
    const controller = new AbortController();
    const signal = AbortSignal.any([controller.signal, state.interruptions(), state.stopping.signal]);
    const done = inbox
      .work(signal, () => ownerIsAway(this.#needs, clock.now()))
      .catch((error) => log.warn('inbox failed', { error: errorMessage(error) }))
      .then(() => {
        state.inboxPass = null;
      });
    // `done` clears this in a later microtask, so never before it is set.
    state.inboxPass = { controller, done: state.inBackground(done) };
  }

  async forgetVorl(vorlId: string): Promise<void> {
    const { state, inbox } = this.#needs;
    state.inboxPass?.controller.abort();
    // An aborted pass may still be finishing, and could store something for this vorl after it was
    // forgotten.
    await state.inboxPass?.done;
    inbox.forget(vorlId);
  }
}
