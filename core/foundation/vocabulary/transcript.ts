/*
 * Gathers the tool calls, or their results, from a transcript's entries into one flat list, in
 * transcript order.
 */
import type { ModelToolCall, ToolCallResult, TranscriptEntry } from './records.ts';

export const toolCallsIn = (entries: TranscriptEntry[]): ModelToolCall[] =>
  entries.flatMap((entry) => (entry.role === 'assistant' ? entry.toolCalls : []));

export const toolResultsIn = (entries: TranscriptEntry[]): ToolCallResult[] =>
  entries.flatMap((entry) => (entry.role === 'tool_results' ? entry.results : []));
