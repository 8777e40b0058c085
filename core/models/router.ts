// The one door to every brain: picks who answers, keeps the month's budget and records what each call used.

import type { Clock } from '../foundation/clock.ts';
import { newId } from '../foundation/identifiers.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { TranscriptEntry } from '../foundation/vocabulary/records.ts';
import { fittingRequest } from './context-fit.ts';
import type { ModelGate } from './gate.ts';
import { withoutHiddenSigns } from './hidden-signs.ts';
import {
  ModelError,
  type ModelJob,
  type ModelProvider,
  type TurnMeta,
  type TurnRequest,
  type TurnResult,
} from './model.ts';
import { withoutDeepInputs } from './wire/plausible-reply.ts';

/**
 * For other jobs a wish for the boost is ignored.
 */
const BOOST_JOBS: ModelJob[] = ['task', 'review'];

export interface RouteOptions {
  vorlId: string | null;
  taskId: string | null;
  groupId?: string;
  /** The caller would like the stronger model. */
  boost?: boolean;
}

/** Where the store keeps the monthly budget that the owner set, for the next start. */
export const SAVED_BUDGET = 'settings.monthlyBudgetUsd';

export interface BudgetView {
  monthlyBudgetUsd: number;
  spentThisMonthUsd: number;
  remainingUsd: number;
}

export interface ModelRouterOptions {
  local: ModelProvider;
  boost?: ModelProvider | null;
  monthlyBudgetUsd: number;
  store: Store;
  clock: Clock;
  gate?: ModelGate | null;
}

/**
 * Holds up to three providers: the local one, fixed for good, a cloud that takes its place as the
 * brain while it is set, and a boost beside them. They are looked up for each call, so a switch
 * counts from the next call on. Money isn't counted here: each answer leaves its cost in the
 * store, and the budget is worked out from there.
 */
export class ModelRouter {
  readonly local: ModelProvider;
  readonly gate: ModelGate | null;
  readonly #store: Store;
  readonly #clock: Clock;
  #cloud: ModelProvider | null = null;
  #boost: ModelProvider | null;
  #monthlyBudgetUsd: number;

  constructor({ local, boost = null, monthlyBudgetUsd, store, clock, gate = null }: ModelRouterOptions) {
    this.local = local;
    this.gate = gate;
    this.#boost = boost;
    // A negative budget counts as 0, here and in setMonthlyBudget, which means that nothing may be
    // spent.
    this.#monthlyBudgetUsd = Math.max(0, monthlyBudgetUsd);
    this.#store = store;
    this.#clock = clock;
  }

  /** The provider that answers conversations. */
  get brain(): ModelProvider {
    return this.#cloud ?? this.local;
  }

  get cloud(): ModelProvider | null {
    return this.#cloud;
  }

  setCloud(provider: ModelProvider | null): void {
    this.#cloud = provider;
  }

  get boost(): ModelProvider | null {
    return this.#boost;
  }

  setBoost(provider: ModelProvider | null): void {
    this.#boost = provider;
  }

  get monthlyBudgetUsd(): number {
    return this.#monthlyBudgetUsd;
  }

  setMonthlyBudget(usd: number): void {
    this.#monthlyBudgetUsd = Math.max(0, usd);
  }

  /**
   * Sums up the store anew each time, so a new month needs no reset. A call's cost is known only
   * after it, so the last one may go past the budget: 5.50 spent of 5 leaves 0, not a negative
   * rest.
   */
  budget(): BudgetView {
    const monthlyBudgetUsd = this.#monthlyBudgetUsd;
    const spentThisMonthUsd = this.#store.spendSince(startOfMonth(this.#clock.now()));
    const remainingUsd = Math.max(0, monthlyBudgetUsd - spentThisMonthUsd);
    return { monthlyBudgetUsd, spentThisMonthUsd, remainingUsd };
  }

  pick(job: ModelJob, { boost }: Pick<RouteOptions, 'boost'>): ModelProvider {
    const wantsBoost = boost && BOOST_JOBS.includes(job);
    // Without a boost or a budget the wish is dropped silently and the brain answers. The budget
    // is asked even for a boost that isn't paid, so a budget of 0 turns the boost off.
    if (wantsBoost && this.#boost && this.#hasBudget()) return this.#boost;

    // A free brain works with any budget. The error is marked as not retryable, since trying again
    // won't bring money back.
    if (this.brain.paid && !this.#hasBudget()) {
      throw new ModelError(
        'The monthly model budget is used up. Raise the budget in Settings, or switch back to the private brain.',
        false,
      );
    }
    return this.brain;
  }

  /**
   * Picks before waiting for a turn, so a spent budget fails at once instead of after a queue.
   */
  async run(job: ModelJob, request: TurnRequest, options: RouteOptions): Promise<TurnResult> {
    const provider = this.pick(job, options);
    const meta = metaOf(job, options);
    return this.#inTurn(provider, meta, request.signal, async () => {
      try {
        return await this.#ask(provider, request, meta);
      } catch (error) {
        // Only a boost can differ from the brain here. An error of the brain itself goes to the
        // caller, and so does a retryable one or one that isn't a ModelError, such as a bug.
        const boostIsUnusable = provider !== this.brain && error instanceof ModelError && !error.retryable;
        if (!boostIsUnusable) throw error;
        return this.#ask(this.brain, request, meta);
      }
    });
  }

  /**
   * Picks like run does, so it also throws when a paid brain has no budget left. A provider that
   * can't warm up returns before it would take a place at the gate.
   */
  async warm(job: ModelJob, request: TurnRequest, options: RouteOptions): Promise<void> {
    const provider = this.pick(job, options);
    if (!provider.warm) return;
    // Cuts the request by the same rule as a real turn, so that what is warmed is what will be
    // asked.
    const fitting = fittingRequest(request, provider.contextTokens?.());
    await this.#inTurn(provider, metaOf(job, options), request.signal, async () => provider.warm?.(fitting));
  }

  #hasBudget(): boolean {
    return this.budget().remainingUsd > 0;
  }

  /** Only the local brain has few places; the others answer as many calls as they get. */
  #inTurn<Result>(
    provider: ModelProvider,
    { job, taskId }: TurnMeta,
    signal: AbortSignal | undefined,
    call: () => Promise<Result>,
  ): Promise<Result> {
    if (!this.gate || provider !== this.local) return call();
    // In a chat, its owner waits for the review, too.
    const isTalk = !taskId && (job === 'conversation' || job === 'review');
    // A review without a task belongs to a chat and goes with the conversations; a review of a
    // task waits in the background.
    const priority = isTalk ? 'conversation' : 'background';
    return this.gate.run(priority, call, signal);
  }

  async #ask(provider: ModelProvider, request: TurnRequest, meta: TurnMeta): Promise<TurnResult> {
    const result = await this.#answerOf(provider, { ...request, meta });
    // Comes before the answer is tidied, so a paid call is on record even if a later step throws.
    this.#recordUsage(provider, result, meta);
    // The ids are compared with the caller's whole transcript, not with the one cut to fit, so an
    // id from a part that was cut still counts as taken.
    return uniqueCallIds(withoutHiddenSigns(withoutDeepInputs(result)), request.transcript);
  }

  /** A server may tell only by its refusal how much its brain can hold. */
  async #answerOf(provider: ModelProvider, request: TurnRequest, triesLeft = 3): Promise<TurnResult> {
    const context = provider.contextTokens?.() ?? null;
    try {
      return await provider.runTurn(fittingRequest(request, context));
    } catch (error) {
      // Asked again after the failure, because the provider may have learned its limit from that
      // very refusal.
      const learned = provider.contextTokens?.() ?? null;
      // Tries again only if the limit shrank, for the same size would be refused again. An unknown
      // limit counts as endless, so the first number learned is smaller. With three tries left at
      // the start, a request is sent at most four times.
      const mayFitNow = triesLeft > 0 && learned !== null && learned < (context ?? Infinity);
      if (!mayFitNow || !(error instanceof ModelError) || error.retryable) throw error;
      // Passes on the uncut request, so each try is cut afresh to the new limit.
      return this.#answerOf(provider, request, triesLeft - 1);
    }
  }

  /**
   * Tokens read from and written to the cache count as input in the record, while the provider
   * works out the cost from the separate numbers. The time comes from the same clock as the start
   * of the month, so both agree on which month a call belongs to.
   */
  #recordUsage(provider: ModelProvider, { usage, model }: TurnResult, meta: TurnMeta): void {
    this.#store.insertUsage({
      id: newId('use'),
      vorlId: meta.vorlId,
      taskId: meta.taskId,
      job: meta.job,
      provider: provider.id,
      model,
      inputTokens: usage.inputTokens + usage.cacheReadTokens + usage.cacheWriteTokens,
      outputTokens: usage.outputTokens,
      costUsd: provider.estimateCost(usage),
      createdAt: this.#clock.now().toISOString(),
    });
  }
}

/** Gives a new id to every tool call whose own is empty or taken: results find their call by it. */
export function uniqueCallIds(result: TurnResult, transcript: TranscriptEntry[]): TurnResult {
  const taken = new Set(
    transcript.flatMap((entry) => (entry.role === 'assistant' ? entry.toolCalls.map(({ id }) => id) : [])),
  );
  // Each id is marked as taken as soon as it is given, so a repeat within the same answer is
  // caught as well. A call that keeps its id stays the same object, and the check below relies on
  // that to see whether anything changed.
  const toolCalls = result.toolCalls.map((call) => {
    const id = call.id && !taken.has(call.id) ? call.id : newId('call');
    taken.add(id);
    return id === call.id ? call : { ...call, id };
  });
  if (toolCalls.every((call, at) => call === result.toolCalls[at])) return result;

  const { native, ...message } = result.message;
  // Claude is sent its own blocks again as they were, and those hold the old ids.
  const keepsNative = native && native.provider !== 'anthropic';
  // The result and its message share the new list, so the ids that are run and the ids that are
  // remembered can't drift apart.
  return { ...result, toolCalls, message: { ...message, toolCalls, ...(keepsNative && { native }) } };
}

function metaOf(job: ModelJob, { vorlId, taskId, groupId }: RouteOptions): TurnMeta {
  return { job, vorlId, taskId, ...(groupId && { groupId }) };
}

/**
 * The month turns in UTC, wherever the owner lives: 2026-05-31T23:59Z gives
 * 2026-05-01T00:00:00.000Z, and a minute later it is 1 June.
 */
function startOfMonth(now: Date): string {
  return new Date(Date.UTC(now.getUTCFullYear(), now.getUTCMonth())).toISOString();
}
