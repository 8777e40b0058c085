// What was ordered is done once.

import type { Store } from '../foundation/storage/store.ts';
import { stableStringify } from '../foundation/text/text.ts';
import type { JsonObject, ModelToolCall, Task } from '../foundation/vocabulary/records.ts';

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
