// What was ordered is done once, and asked about once.

import type { Store } from '../foundation/storage/store.ts';
import { monthDay } from '../foundation/text/local-time.ts';
import { stableStringify } from '../foundation/text/text.ts';
import type { Approval, JsonObject, Message, ModelToolCall, Task } from '../foundation/vocabulary/records.ts';
import { toolCallsIn, toolResultsIn } from '../foundation/vocabulary/transcript.ts';
import { CHANGED } from './approval-print.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { orderedNow, saidFor } from './policy/owners-say.ts';
import { extractJson } from './policy/reviewer.ts';
import { appBehind } from './what-was-read.ts';

/** Whether a project has made just this call before, if with a note less, and it didn't fail. */
export function wasDone(store: Store, task: Task, { id, name, input }: ModelToolCall): boolean {
  const entries = store.getTaskTranscript(task.id);
  const calls = toolCallsIn(entries);
  const results = toolResultsIn(entries);
  const isFailed = (call: ModelToolCall) => results.some((one) => one.callId === call.id && one.isError);
  const at = calls.findLastIndex((call) => call.id === id);
  return calls
    .slice(0, at < 0 ? undefined : at)
    .some(
      (call) =>
        call.name === name && (isPart(call.input, input) || isPart(input, call.input)) && !isFailed(call),
    );
}
const isPart = (input: JsonObject = {}, whole: JsonObject = {}): boolean =>
  stableStringify({ ...whole, ...input }) === stableStringify(whole);

/** The cards of all projects that asked for just this. What an app told beside it may be something else by now. */
export function cardsLike(store: Store, { tool, effect, summary, details }: Approval): Approval[] {
  // A summary that ends so has all that an app gets.
  const isWhole = (text: string) => appBehind(tool) !== undefined && text.endsWith('}');
  const isSame = (card: Approval) =>
    effect === 'purchase' && isWhole(summary) && isWhole(card.summary)
      ? isSamePayment(card.summary, summary)
      : card.summary === summary && (isWhole(summary) || card.details === details);
  return store
    .listVorls()
    .flatMap(({ id }) => store.listApprovals(id))
    .filter((card) => card.tool === tool && isSame(card));
}

/** A reminder mostly writes the account and the sum in another way than the bill did. */
function isSamePayment(...summaries: [string, string]): boolean {
  const [one, other] = summaries.map((summary) => {
    const fields = Object.entries(extractJson(summary) as JsonObject);
    return Object.fromEntries(fields.map(([name, value]) => [name, plainValue(value)]));
  });
  return isPart(one, other) || isPart(other, one);
}
const plainValue = (value: unknown): string =>
  stableStringify(value)
    .toLowerCase()
    .replace(/[.,]00?(?!\d)|[^\p{L}\d]+/gu, '');

/**
 * Whether one of these waits for a yes to the same order, or got a plain no and they haven't ordered it since. Who is asked often
 * enough says yes once.
 */
export function wasAsked(store: Store, turn: OwnersTurn, cards: Approval[]): boolean {
  const order = orderBehind(store, turn.task);
  const isOrder = orderedNow(saidFor(store, turn)).length > 0;
  return cards.some(({ status, effect, taskId, note, decidedAt }) => {
    if (status === 'pending') return orderBehind(store, store.getTask(taskId))?.id === order?.id;
    const isOrdered = String(decidedAt) < String(order?.createdAt) && (isOrder || effect === 'read');
    return status === 'denied' && !note && !isOrdered;
  });
}

/** What a card for a payment says first if the owner has had the same one before: many bills come twice. */
export function paidBefore(store: Store, cards: Approval[], timeZone: string): string | undefined {
  const last = cards
    .filter(({ status }) => status === 'approved')
    .map((card) => (wasHeldBack(store, card) ? '' : String(card.decidedAt)))
    .sort()
    .at(-1);
  if (last)
    return `You allowed just this on ${monthDay(new Date(last), timeZone)}, so it may have been paid already.`;
  return cards.some(({ status }) => status === 'pending')
    ? 'Another card asks you for just this.'
    : undefined;
}

const wasHeldBack = (store: Store, { taskId, callId }: Approval): boolean =>
  toolResultsIn(store.getTaskTranscript(taskId)).some(
    (result) => result.callId === callId && result.content === CHANGED,
  );

/** Several projects can begin for one message. */
function orderBehind(store: Store, task: Task | null): Message | Task | null {
  const first = task?.parentId ? store.getTask(task.parentId) : task;
  return (first?.origin === 'owner' && store.getMessage(first.originRef ?? '')) || first;
}
