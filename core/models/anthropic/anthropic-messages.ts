// A chat's transcript as the messages of the Claude API.

import type { BetaContentBlockParam, BetaMessageParam } from '@anthropic-ai/sdk/resources/beta/messages';
import { RUNTIME_NOTE_PREFIX } from '../../foundation/vocabulary/frames.ts';
import type { AssistantEntry, TranscriptEntry } from '../../foundation/vocabulary/records.ts';

export function toClaudeMessages(transcript: TranscriptEntry[]): BetaMessageParam[] {
  return transcript.map((entry, at) => messageOf(entry, mayBeSystemMessage(transcript, at)));
}

function messageOf(entry: TranscriptEntry, noteAsSystem: boolean): BetaMessageParam {
  switch (entry.role) {
    case 'user':
      return { role: 'user', content: entry.text };
    case 'note':
      return noteAsSystem
        ? { role: 'system', content: entry.text }
        : { role: 'user', content: `${RUNTIME_NOTE_PREFIX}\n${entry.text}` };
    case 'assistant':
      return { role: 'assistant', content: repliedBlocks(entry) };
    case 'tool_results':
      return {
        role: 'user',
        content: entry.results.map(({ callId, content, isError }) => ({
          type: 'tool_result',
          tool_use_id: callId,
          content,
          ...(isError && { is_error: true }),
        })),
      };
  }
}

/** The API takes a system message only between what the owner said and the reply to it. */
function mayBeSystemMessage(transcript: TranscriptEntry[], at: number): boolean {
  const before = transcript[at - 1]?.role ?? 'assistant';
  const after = transcript[at + 1]?.role ?? 'assistant';
  return before !== 'assistant' && after === 'assistant';
}

/** Claude's own blocks go back as they came, thinking included; another brain's reply is written out anew. */
function repliedBlocks({ text, toolCalls, native }: AssistantEntry): string | BetaContentBlockParam[] {
  if (native?.provider === 'anthropic' && Array.isArray(native.data)) return native.data;
  const blocks: BetaContentBlockParam[] = toolCalls.map(({ id, name, input }) => ({
    type: 'tool_use',
    id,
    name,
    input: input ?? {},
  }));
  if (text) blocks.unshift({ type: 'text', text });
  return blocks.length > 0 ? blocks : '(no output)';
}
