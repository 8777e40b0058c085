// A tool call as a project keeps it: done with a result, or pending until something happened.

import type { ModelToolCall, ToolCall } from '../foundation/vocabulary/records.ts';
import type { ToolResult } from './tool.ts';

/** Told to the brain of a call that was cut off: it may have done its work, or half of it. */
export const OUTCOME_UNKNOWN =
  'Interrupted before this call finished; its outcome is unknown. Check the current state before retrying anything ' +
  'with side effects.';

/** Told of a call that was never begun, since its turn was cut off before. */
export const STOPPED = 'Not executed (stopped).';

export function pendingCall({ id, name, input }: ModelToolCall): ToolCall {
  return {
    id,
    name,
    input,
    state: 'pending',
    wait: null,
    approvalId: null,
    questionId: null,
    wakeAt: null,
    taskIds: null,
    result: null,
  };
}

export function doneCall(call: ModelToolCall, result: { content: string; isError: boolean }): ToolCall {
  return { ...pendingCall(call), state: 'done', result };
}

export function failedCall(call: ModelToolCall, text: string): ToolCall {
  return doneCall(call, { content: text, isError: true });
}

export function callFromResult(
  call: ModelToolCall,
  { content, isError = false, wait }: ToolResult,
): ToolCall {
  if (!wait) return doneCall(call, { content, isError });
  const { kind, ...awaited } = wait;
  return { ...pendingCall(call), wait: kind, ...awaited };
}
