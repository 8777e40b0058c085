// What was ordered is done once, and asked about once.

import type { Store } from '../foundation/storage/store.ts';
import { monthDay } from '../foundation/text/local-time.ts';
import { stableStringify } from '../foundation/text/text.ts';
import type { Approval, JsonObject, ModelToolCall, Task } from '../foundation/vocabulary/records.ts';

/** Whether a project has made just this call before, if with a note less, and it didn't fail. */
export function wasDone(store: Store, task: Task, { id, name, input }: ModelToolCall): boolean {
  const entries = store.getTaskTranscript(task.id);
  const calls = entries.flatMap((entry) => (entry.role === 'assistant' ? entry.toolCalls : []));
  const results = entries.flatMap((entry) => (entry.role === 'tool_results' ? entry.results : []));
  const isFailed = (call: ModelToolCall) => results.some((one) => one.callId === call.id && one.isError);
  const at = calls.findLastIndex((call) => call.id === id);
  return calls
    .slice(0, at < 0 ? undefined : at)
    .some(
      (call) =>
        call.name === name && (isPart(call.input, input) || isPart(input, call.input)) && !isFailed(call),
    );
}
const isPart = (input: JsonObject, whole: JsonObject): boolean =>
  stableStringify({ ...whole, ...input }) === stableStringify(whole);

/** All cards that showed the same to the owner, letter by letter. */
export const cardsLike = (store: Store, { tool, summary, details }: Approval): Approval[] =>
  store
    .listVorls()
    .flatMap(({ id }) => store.listApprovals(id))
    .filter((card) => card.tool === tool && card.summary === summary && card.details === details);

/**
 * Whether one of these waits for a yes to the same order, or got a plain no since the owner wrote last. Who is asked often enough says
 * yes once.
 */
export const wasAsked = (store: Store, task: Task, cards: Approval[]): boolean =>
  cards.some(({ status, vorlId, taskId, note, decidedAt }) => {
    if (orderBehind(store, store.getTask(taskId)) !== orderBehind(store, task)) return false;
    const last = store.listMessages(vorlId).findLast(({ role }) => role === 'owner');
    const isRefused = status === 'denied' && !note && String(decidedAt) >= (last?.createdAt ?? '');
    return status === 'pending' || isRefused;
  });

/** What a card for a payment says first if the owner has had the same one before: many bills come twice. */
export function paidBefore(cards: Approval[], timeZone: string): string | undefined {
  const days = cards.flatMap(({ status, decidedAt }) =>
    status === 'approved' && decidedAt ? decidedAt : [],
  );
  const last = days.sort().at(-1);
  if (last)
    return `You allowed just this on ${monthDay(new Date(last), timeZone)}, so it may have been paid already.`;
  return cards.some(({ status }) => status === 'pending')
    ? 'Another card asks you for just this.'
    : undefined;
}

/** Several projects can begin for one message. */
function orderBehind(store: Store, task: Task | null): string | undefined {
  const first = task?.parentId ? store.getTask(task.parentId) : task;
  return (first?.origin === 'owner' && first.originRef) || first?.id;
}
