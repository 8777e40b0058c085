import { HOUR_MS, isRecent, MINUTE_MS } from '../../../foundation/clock.ts';
import type { ModelRouter } from '../../../models/router.ts';
import { failureText, type InboxContext } from '../inbox-context.ts';
import type { InboxRecord, Judgement } from '../inbox-types.ts';
import { type BrainVerdict, INBOX_BATCH_SIZE, triageBatch } from '../triage/triage-brain.ts';
import { placeFor } from './admission.ts';

const CALLS_PER_HOUR = 6;
const TRIES_PER_ITEM = 3;
const PAUSE_MS = { afterFailure: 15 * MINUTE_MS, afterGaps: MINUTE_MS };

/** For a verdict that gives no reason, by its importance. */
const USUAL_REASONS = ['not important', 'can wait'];

interface BrainCall {
  at: Date;
  /** How long the next one has to wait. */
  pauseMs: number;
}

/** Has the brain sort what the rules left open: a few messages at a time, a few times an hour. */
export class BrainSorting {
  readonly #context: InboxContext;
  readonly #router: ModelRouter;
  /** By vorl, those of the last hour. */
  readonly #calls = new Map<string, BrainCall[]>();

  constructor(context: InboxContext, router: ModelRouter) {
    this.#context = context;
    this.#router = router;
  }

  /** Empty when nothing waits, or the brain has to. */
  nextBatch(vorlId: string): InboxRecord[] {
    const { records, settings, clock } = this.#context;
    const now = clock.now();
    const calls = this.#recentCalls(vorlId, now);
    const mustWait =
      calls.length >= CALLS_PER_HOUR || calls.some(({ at, pauseMs }) => isRecent(pauseMs, at, now));
    return mustWait || settings.inQuietHours(vorlId, now)
      ? []
      : records.undecided(vorlId, INBOX_BATCH_SIZE, TRIES_PER_ITEM);
  }

  /** A call that is stopped stores nothing, and doesn't count. */
  async sort(vorlId: string, items: InboxRecord[], signal: AbortSignal): Promise<void> {
    const { store, records, clock, log } = this.#context;
    const at = clock.now();
    const verdicts = await triageBatch(this.#router, vorlId, items, signal).catch((error) => {
      if (!signal.aborted)
        log.warn("inbox: the brain couldn't sort messages", {
          vorlId,
          error: failureText(this.#context, vorlId, error),
        });
    });
    if (signal.aborted) return;
    const pauseMs = pauseAfter(verdicts?.size ?? 0, items.length);
    this.#calls.set(vorlId, [...this.#recentCalls(vorlId, at), { at, pauseMs }]);
    if (!verdicts) return;

    const decidedAt = clock.now().toISOString();
    store.transaction(() => {
      for (const [place, item] of items.entries()) {
        const verdict = verdicts.get(place);
        const change = verdict ? this.#byVerdict(item, verdict, decidedAt) : failedTry(item, decidedAt);
        records.updateItem(item, change, { undecided: true });
      }
    });
  }

  forget(vorlId: string): void {
    this.#calls.delete(vorlId);
  }

  #recentCalls(vorlId: string, now: Date): BrainCall[] {
    return (this.#calls.get(vorlId) ?? []).filter(({ at }) => isRecent(HOUR_MS, at, now));
  }

  #byVerdict(item: InboxRecord, verdict: BrainVerdict, decidedAt: string): Partial<Judgement> {
    const { importance, action } = verdict;
    const reason = verdict.reason || (USUAL_REASONS[importance] ?? 'worth a look');
    const place = placeFor(this.#context, item, { importance, reason });
    return {
      ...place,
      importance,
      action,
      oneLine: verdict.oneLine || item.oneLine,
      decidedBy: 'brain',
      decidedAt,
    };
  }
}

function pauseAfter(answered: number, asked: number): number {
  if (answered === 0) return PAUSE_MS.afterFailure;
  return answered < asked ? PAUSE_MS.afterGaps : 0;
}

function failedTry(item: InboxRecord, decidedAt: string): Partial<Judgement> {
  const attempts = item.attempts + 1;
  if (attempts < TRIES_PER_ITEM) return { attempts };
  return {
    attempts,
    status: 'skipped',
    reason: "I couldn't tell, so I left it",
    decidedBy: 'rules',
    decidedAt,
  };
}
