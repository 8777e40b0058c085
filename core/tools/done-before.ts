// What was ordered is done once, and asked about once.

import type { Store } from '../foundation/storage/store.ts';
import { monthDay } from '../foundation/text/local-time.ts';
import { stableStringify } from '../foundation/text/text.ts';
import type { Approval, JsonObject, Message, ModelToolCall, Task } from '../foundation/vocabulary/records.ts';
import { toolCallsIn, toolResultsIn } from '../foundation/vocabulary/transcript.ts';
import { CHANGED } from './approval-print.ts';
import { payeesIn } from './payees.ts';
import type { OwnersTurn } from './policy/owner-order.ts';
import { orderedNow, saidFor } from './policy/owners-say.ts';
import { textsIn } from './private-words.ts';
import { appBehind } from './what-was-read.ts';

/** Whether a project has made just this call before, if with a note less, and it didn't fail. */
export const wasDone = (store: Store, task: Task, call: ModelToolCall): boolean =>
  madeBefore(store, task, call).some(({ input }) => isPart(call.input, input) || isPart(input, call.input));

/** The calls of that tool that a project has made before, but for those that failed or wait for a yes. */
function madeBefore(store: Store, task: Task, { id, name }: ModelToolCall): ModelToolCall[] {
  const entries = store.getTaskTranscript(task.id);
  const calls = toolCallsIn(entries);
  const results = toolResultsIn(entries);
  const waiting = store.listApprovals(task.vorlId, 'pending').filter(({ taskId }) => taskId === task.id);
  const isUndone = (call: ModelToolCall) =>
    results.some((one) => one.callId === call.id && one.isError) ||
    waiting.some(({ callId }) => callId === call.id);
  const at = calls.findLastIndex((call) => call.id === id);
  return calls.slice(0, at < 0 ? undefined : at).filter((call) => call.name === name && !isUndone(call));
}

/** The same of all projects that work for one order. */
export function madeForOrder(store: Store, task: Task, call: ModelToolCall): ModelToolCall[] {
  const order = orderBehind(store, task);
  return store
    .listTasks(task.vorlId)
    .filter((one) => orderBehind(store, one)?.id === order?.id)
    .flatMap((one) => madeBefore(store, one, one.id === task.id ? call : { ...call, id: '' }));
}

const isPart = (input: JsonObject, whole: JsonObject): boolean =>
  stableStringify({ ...whole, ...input }) === stableStringify(whole);

/** The cards of all projects that asked for just this. What an app told beside it may be something else by now. */
export function cardsLike(store: Store, asked: Approval): Approval[] {
  const { tool, effect, summary, details } = asked;
  const isApps = appBehind(tool) !== undefined;
  const payment = isApps && effect === 'purchase' && paymentOn(store, asked);
  const isSame = (card: Approval) =>
    payment
      ? isSamePayment(payment, paymentOn(store, card))
      : // A summary that ends so has all that an app gets.
        card.summary === summary && ((isApps && summary.endsWith('}')) || card.details === details);
  return store
    .listVorls()
    .flatMap(({ id }) => store.listApprovals(id))
    .filter((card) => card.tool === tool && isSame(card));
}

const isSamePayment = (one: JsonObject, other: JsonObject): boolean =>
  isPart(one, other) || isPart(other, one);

/** A reminder mostly has another text than the bill, and writes the account and the sum in another way. */
function paymentOn(store: Store, card: Approval): JsonObject {
  const fields = Object.entries(callOn(store, card)?.input ?? {});
  const plain = fields.map(([name, value]) => [name, plainValue(value)] as const);
  const payees = payeesIn(textsIn(fields).join('\n')).filter(({ kind }) => kind !== 'number');
  const sums = plain.filter(([, value]) => /^\d+$/.test(value));
  return payees.length > 0 ? { payees: payees.map(({ sign }) => sign), sums } : Object.fromEntries(plain);
}

/** Some brains number their calls from the start again once the transcript was summed up. */
export const callOn = (store: Store, { taskId, callId, tool }: Approval): ModelToolCall | undefined =>
  toolCallsIn(store.getTaskTranscript(taskId)).findLast(({ id, name }) => id === callId && name === tool);

/** Of "1,480.00 EUR" and "1480" the same */
const plainValue = (value: unknown): string =>
  textsIn(value)
    .join()
    .toLowerCase()
    .replace(/[.,]00?(?!\d)|[^\p{L}\d]+|(?<=\d\W*)(?:eur|usd|gbp)$/gu, '');

/**
 * Whether one of these waits for a yes to the same order, or got a plain no and they haven't ordered it since. Who is asked often
 * enough says yes once. But September's rent and October's are two, of one sum.
 */
export function wasAsked(store: Store, turn: OwnersTurn, asked: Approval, cards: Approval[]): boolean {
  const order = orderBehind(store, turn.task);
  const isOrder = orderedNow(saidFor(store, turn)).length > 0;
  return cards.some(({ status, summary, effect, taskId, note, decidedAt }) => {
    if (status === 'pending')
      return (
        plainValue(summary) === plainValue(asked.summary) &&
        orderBehind(store, store.getTask(taskId))?.id === order?.id
      );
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
  const first = store.mainProjectOf(task);
  return (first?.origin === 'owner' && store.getMessage(first.originRef ?? '')) || first;
}
