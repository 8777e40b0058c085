/*
 * Gives messages that are still undecided to the brain in small batches, and writes its verdicts
 * back. A caller takes a batch from `nextBatch` and hands it to `sort`, which asks once per
 * sender, stores each answer in its own transaction, and then notes when the batch began and how
 * long the next must wait. `nextBatch` reads those notes, which live in memory, so a new instance
 * starts with no limits used up. Verdicts pass through `placeFor`, so the brain's marks meet the
 * same threshold and first-look limit as those of the rules.
 */
import { HOUR_MS, isRecent, MINUTE_MS } from '../../../foundation/clock.ts';
import type { InboxAction } from '../../../foundation/vocabulary/inbox-words.ts';
import type { ModelRouter } from '../../../models/router.ts';
import { failureText, type InboxContext } from '../inbox-context.ts';
import type { InboxRecord, Judgement } from '../inbox-types.ts';
import { type BrainVerdict, INBOX_BATCH_SIZE, triageBatch } from '../triage/triage-brain.ts';
import { placeFor } from './admission.ts';

const BATCHES_PER_HOUR = 6;
/**
 * Used twice, and both must agree: `nextBatch` passes it to the query, and `failedTry` closes a
 * message that reaches it.
 */
const TRIES_PER_ITEM = 3;
const PAUSE_MS = { afterFailure: 15 * MINUTE_MS, afterGaps: MINUTE_MS };

/**
 * Indexed by importance: 0 and 1 find their words here, while 2 and 3 find nothing and fall
 * through to the words for the action.
 */
const WHY_SKIPPED = ['not important', 'can wait'];
const WHY_FLAGGED: Record<InboxAction, string> = {
  reply: 'seems to want an answer',
  decide: 'seems to need a decision',
  read: 'worth a look',
  ignore: '',
};

interface Batch {
  at: Date;
  /** How long the next one has to wait. */
  pauseMs: number;
}

/** Has the brain sort what the rules left open: a few messages at a time, a few times an hour. */
export class BrainSorting {
  readonly #context: InboxContext;
  readonly #router: ModelRouter;
  /** By vorl, those of the last hour. */
  readonly #batches = new Map<string, Batch[]>();

  constructor(context: InboxContext, router: ModelRouter) {
    this.#context = context;
    this.#router = router;
  }

  /** Empty when nothing waits, or the brain has to. */
  nextBatch(vorlId: string): InboxRecord[] {
    const { records, settings, clock } = this.#context;
    const now = clock.now();
    const batches = this.#recentBatches(vorlId, now);
    const mustWait =
      batches.length >= BATCHES_PER_HOUR || batches.some(({ at, pauseMs }) => isRecent(pauseMs, at, now));
    return mustWait || settings.inQuietHours(vorlId, now)
      ? []
      : records.undecided(vorlId, INBOX_BATCH_SIZE, TRIES_PER_ITEM);
  }

  /**
   * Each sender's messages by themselves: the brain may do what they say, and that must bury nobody else's. Two who have no
   * address may share a name. A call that is stopped stores nothing, and the batch doesn't count.
   */
  async sort(vorlId: string, items: InboxRecord[], signal: AbortSignal): Promise<void> {
    // Taken before the calls, so the pause runs from the start of the batch: if sorting takes two
    // minutes, a pause of fifteen has thirteen left.
    const at = this.#context.clock.now();
    let answered = 0;
    // A batch of eight messages from eight senders makes eight calls, yet counts as one batch
    // against the hourly limit.
    for (const fromOne of Map.groupBy(items, ({ fromAddress, id }) => fromAddress || id).values()) {
      const verdicts = await this.#ask(vorlId, fromOne, signal);
      // Verdicts already kept for earlier senders stay; the rest remain undecided, with no try
      // counted against them.
      if (signal.aborted) return;
      // One failed call ends the batch. Its messages and those of the senders after it never reach
      // `#keep`, so none of them loses a try.
      if (!verdicts) break;
      answered += verdicts.size;
      this.#keep(fromOne, verdicts);
    }
    // With eight asked, eight answers bring no pause, five bring a minute, and none brings fifteen
    // minutes.
    const pauseMs = pauseAfter(answered, items.length);
    this.#batches.set(vorlId, [...this.#recentBatches(vorlId, at), { at, pauseMs }]);
  }

  forget(vorlId: string): void {
    this.#batches.delete(vorlId);
  }

  async #ask(vorlId: string, items: InboxRecord[], signal: AbortSignal) {
    try {
      return await triageBatch(this.#router, vorlId, items, signal);
    } catch (error) {
      const facts = { vorlId, error: failureText(this.#context, vorlId, error) };
      if (!signal.aborted) this.#context.log.warn("inbox: the brain couldn't sort messages", facts);
      return null;
    }
  }

  #keep(items: InboxRecord[], verdicts: Map<number, BrainVerdict>): void {
    const { store, records, clock } = this.#context;
    const decidedAt = clock.now().toISOString();
    store.transaction(() => {
      for (const [place, item] of items.entries()) {
        // The place counts within this one sender's messages, as that list is what the brain was
        // shown, and not within the whole batch.
        const verdict = verdicts.get(place);
        const change = verdict ? this.#byVerdict(item, verdict, decidedAt) : failedTry(item, decidedAt);
        records.updateItem(item, change, { undecided: true });
      }
    });
  }

  #recentBatches(vorlId: string, now: Date): Batch[] {
    // Since `sort` writes this filtered list back, batches older than an hour drop out of the map
    // there.
    return (this.#batches.get(vorlId) ?? []).filter(({ at }) => isRecent(HOUR_MS, at, now));
  }

  #byVerdict(item: InboxRecord, verdict: BrainVerdict, decidedAt: string): Partial<Judgement> {
    const { importance, action } = verdict;
    const reason = WHY_SKIPPED[importance] ?? WHY_FLAGGED[action];
    // `placeFor` may swap the reason for its own: importance 2 with the action `reply` reads
    // 'seems to want an answer', unless the threshold or the first-look limit skips it.
    const place = placeFor(this.#context, item, { importance, reason });
    return { ...place, importance, action, decidedBy: 'brain', decidedAt };
  }
}

function pauseAfter(answered: number, asked: number): number {
  if (answered === 0) return PAUSE_MS.afterFailure;
  return answered < asked ? PAUSE_MS.afterGaps : 0;
}

function failedTry(item: InboxRecord, decidedAt: string): Partial<Judgement> {
  const attempts = item.attempts + 1;
  // From 0 tries, the first and second gap store just the count and leave the message open. The
  // third closes it as skipped, so it can't fill up batches for good.
  if (attempts < TRIES_PER_ITEM) return { attempts };
  return {
    attempts,
    status: 'skipped',
    reason: "I couldn't tell, so I left it",
    decidedBy: 'rules',
    decidedAt,
  };
}
