// What was ordered now is done now, and once. A vorl that waits first may have been told to, by whoever wants it done while nobody looks.

import { type Clock, isRecent, MINUTE_MS } from '../foundation/clock.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { stableStringify } from '../foundation/text/text.ts';
import { isCallChannel } from '../foundation/vocabulary/channels.ts';
import type { JsonObject, ModelToolCall, Task } from '../foundation/vocabulary/records.ts';

const SOON_MS = 15 * MINUTE_MS;

const MOST_OPENED = 100;

/** A helper does what its project was ordered to. */
const firstOf = (store: Store, task: Task): Task => store.getTask(task.parentId ?? '') ?? task;

/** Whether a project's order is too old to open a door by it, or was heard on a call: anybody near may have said it, or a mail read aloud. */
export function opensNoDoor({ store, clock }: { store: Store; clock: Clock }, task: Task | null): boolean {
  if (!task) return false;
  const { origin, originRef, createdAt } = firstOf(store, task);
  const order = store.getMessage(originRef ?? '');
  const orderedAt = order?.createdAt ?? (origin === 'vorl' ? null : createdAt);
  return isCallChannel(order?.channel ?? '') || !isRecent(SOON_MS, orderedAt, clock.now());
}

const openedFor = (store: Store, { vorlId }: Task): string[] =>
  store.getKvList<string>(ROW_KEYS.doorsOpened + vorlId);

const orderOf = (store: Store, task: Task): string => {
  const { id, originRef } = firstOf(store, task);
  return originRef ?? id;
};

/** Whether a door was opened for the order of a project before: since then they may have closed it and left. */
export const hasOpened = (store: Store, task: Task | null): boolean =>
  task !== null && openedFor(store, task).includes(orderOf(store, task));

export function noteOpened(store: Store, task: Task): void {
  const opened = [...openedFor(store, task), orderOf(store, task)];
  store.setKvJson(ROW_KEYS.doorsOpened + task.vorlId, opened.slice(-MOST_OPENED));
}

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
