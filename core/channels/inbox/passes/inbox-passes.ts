/*
 * Goes through the watched vorls in turn and spends one shared budget of steps on polling sources
 * and sorting messages. For each active vorl, `run` refreshes the list of sources and then repeats
 * `#step` until nothing is left to do, or the budget, the signal or the end of idleness stops it.
 * A step polls a source if one is due, and turns to the brain when none is. Tidying comes before
 * the cards are sent, and both happen after a finished step as well as before a batch is chosen.
 */
import { DAY_MS, HOUR_MS, isRecent, timeAfter } from '../../../foundation/clock.ts';
import type { ModelRouter } from '../../../models/router.ts';
import type { FlagCards } from '../flag-cards.ts';
import type { InboxContext } from '../inbox-context.ts';
import type { Sources } from '../sources.ts';
import { BrainSorting } from './brain-sorting.ts';
import { pollSource } from './source-polling.ts';

/** For all vorls together. */
const STEPS_PER_PASS = 12;
const STALE_AFTER_MS = 3 * DAY_MS;
const KEPT_MS = { messages: 30 * DAY_MS, senders: 365 * DAY_MS };

/** The inbox's work while the owner is away, step by step: looking, sorting, telling, and clearing out what is old. */
export class InboxPasses {
  readonly #context: InboxContext;
  readonly #sources: Sources;
  readonly #cards: FlagCards;
  readonly #sorting: BrainSorting;
  #purgedAt: Date | null = null;

  constructor(context: InboxContext & { router: ModelRouter }, sources: Sources, cards: FlagCards) {
    this.#context = context;
    this.#sources = sources;
    this.#cards = cards;
    this.#sorting = new BrainSorting(context, context.router);
  }

  async run(signal: AbortSignal, idle: () => boolean): Promise<void> {
    const { store, settings } = this.#context;
    let steps = 0;
    // Asked between steps, so a step that has begun isn't cut short when the owner returns; just
    // the signal reaches into it.
    const mayGoOn = () => steps < STEPS_PER_PASS && !signal.aborted && idle();
    for (const vorlId of settings.watching()) {
      if (!mayGoOn()) return;
      if (store.getVorl(vorlId)?.status !== 'active') continue;
      await this.#sources.refresh(vorlId);
      // The setting is read anew each time, because it can change while a step is awaited. A step
      // that found nothing to do ends the loop and costs nothing.
      while (mayGoOn() && settings.of(vorlId).enabled && (await this.#step(vorlId, signal))) steps += 1;
    }
  }

  forget(vorlId: string): void {
    this.#sorting.forget(vorlId);
  }

  /** Polls one source, or else has the brain sort one batch. Answers whether there was either to do. */
  async #step(vorlId: string, signal: AbortSignal): Promise<boolean> {
    const source = this.#sources.next(vorlId);
    if (source) {
      // Noted before the wait: if the owner asks for this source again during the poll, that wish
      // is set afterwards and isn't wiped out.
      this.#sources.notePoll(vorlId, source);
      await pollSource(this.#context, vorlId, source, signal);
    } else {
      // Comes before the batch is chosen, so messages that just expired don't go to the brain. It
      // also runs when there is nothing to sort, which lets cards held back by quiet hours go out.
      this.#tidyAndTell(vorlId);
      const batch = this.#sorting.nextBatch(vorlId);
      if (batch.length === 0) return false;
      await this.#sorting.sort(vorlId, batch, signal);
    }
    if (!signal.aborted) this.#tidyAndTell(vorlId);
    return true;
  }

  #tidyAndTell(vorlId: string): void {
    const { settings, clock } = this.#context;
    const now = clock.now();
    this.#purgeOld(now);
    // Has to precede `sendFlags`, so that what waited too long is closed before the cards are
    // made.
    this.#expireStale(vorlId, now);
    // Quiet hours hold back the cards, not the clearing out above.
    if (settings.inQuietHours(vorlId, now)) return;
    this.#cards.sendFlags(vorlId, now);
    this.#cards.sendDigest(vorlId, now);
  }

  #purgeOld(now: Date): void {
    if (isRecent(HOUR_MS, this.#purgedAt, now)) return;
    // One time for all vorls, as the purge isn't per vorl. It is set before the work, so a purge
    // that throws isn't tried again until the hour is over.
    this.#purgedAt = now;
    this.#context.records.purge(timeAfter(now, -KEPT_MS.messages));
    this.#context.records.pruneSenders(timeAfter(now, -KEPT_MS.senders));
  }

  #expireStale(vorlId: string, now: Date): void {
    const { records } = this.#context;
    const decidedAt = now.toISOString();
    for (const item of records.stale(vorlId, timeAfter(now, -STALE_AFTER_MS))) {
      records.updateItem(item, {
        status: 'skipped',
        reason: 'it waited too long to be news',
        decidedBy: 'rules',
        decidedAt,
      });
    }
  }
}
