// Lets the core speak to the phone's own brain as it does to a model server.

import type { ChatToolCall } from '../../core/models/openai/openai-messages.ts';
import type { ChatParams } from '../../core/models/openai/openai-parameters.ts';
import type { ChatClient } from '../../core/models/openai/openai-provider.ts';
import type { ChatCompletion } from '../../core/models/openai/openai-reply.ts';
import type { ChatChunk } from '../../core/models/openai/openai-stream.ts';
import type { BrainDelta, BrainRunRequest, BrainRunResult } from '../messages.ts';
import type { AskPhone } from './asks.ts';

/**
 * Calling it starts the run. Pieces go to `onDelta` as they come, and the promise still brings the
 * whole result.
 */
type RunBrain = (onDelta?: (delta: BrainDelta) => void) => Promise<BrainRunResult>;

export function createPhoneBrainClient(askPhone: AskPhone): ChatClient {
  // Gives each run of this client its own number, so that a stop names the run it is meant for.
  let lastRun = 0;

  async function create(params: ChatParams, { signal }: { signal?: AbortSignal }) {
    const request = runRequestOf(params, ++lastRun);
    // Nobody waits for that answer any more, whether it stops or not.
    const stop = () => askPhone('brain.stop', { run: request.run }).catch(() => undefined);
    const runBrain: RunBrain = async (onDelta) => {
      // A signal that has already aborted fires no further event, so the listener alone would miss
      // it.
      signal?.throwIfAborted();
      signal?.addEventListener('abort', stop);
      try {
        // The `await` matters: without it `finally` would take the listener away while the brain
        // still thinks.
        return await askPhone('brain.run', request, { onDelta });
      } finally {
        signal?.removeEventListener('abort', stop);
      }
    };
    // A stream comes back before anything is asked: the run starts when its first chunk is read.
    return request.stream
      ? streamBrainRun(runBrain, request.model)
      : completionOf(await runBrain(), request.model);
  }

  return { chat: { completions: { create } }, models: { list: async () => ({ data: [] }) } };
}

/** A format that was asked for is dropped with all the rest: these brains answer in free text. */
function runRequestOf(params: ChatParams & { temperature?: number }, run: number): BrainRunRequest {
  const { model, messages, tools, temperature, stream, reasoning_effort = 'none' } = params;
  // A limit of 0 is passed on, since `??` skips only null and undefined. With neither limit given
  // it is 1024.
  const maxTokens = params.max_tokens ?? params.max_completion_tokens ?? 1024;
  return { run, model, messages, tools, maxTokens, temperature, think: reasoning_effort !== 'none', stream };
}

function completionOf(result: BrainRunResult, model: string): ChatCompletion {
  const message = { role: 'assistant', content: result.content, tool_calls: toolCallsOf(result) };
  return { model, choices: [{ message, finish_reason: finishReasonOf(result) }], usage: usageOf(result) };
}

async function* streamBrainRun(runBrain: RunBrain, model: string): AsyncGenerator<ChatChunk> {
  const deltas: BrainDelta[] = [];
  let news = Promise.withResolvers<void>();
  let hasEnded = false;
  const answer = runBrain((delta) => {
    deltas.push(delta);
    news.resolve();
  });
  const end = () => {
    hasEnded = true;
    news.resolve();
  };
  // Both outcomes end the loop below. A failure counts as handled here, and `await answer` throws
  // it to the reader once the queue is empty.
  answer.then(end, end);

  let said = '';
  while (deltas.length > 0 || !hasEnded) {
    const delta = deltas.shift();
    if (delta) {
      said += delta.content ?? '';
      yield { model, choices: [{ delta }] };
    } else {
      await news.promise;
      // No wake-up is lost: the loop looks at the queue again before it waits on the new promise.
      news = Promise.withResolvers();
    }
  }

  const result = await answer;
  // Sends only what the deltas left out: after "Hello", a result of "Hello there" adds " there".
  // If the result begins otherwise, nothing is added, as sent text can't be taken back.
  const content = result.content.startsWith(said) ? result.content.slice(said.length) : '';
  const tool_calls = toolCallsOf(result)?.map((call, index) => ({ ...call, index }));
  yield {
    model,
    choices: [{ delta: { content, tool_calls }, finish_reason: finishReasonOf(result) }],
    usage: usageOf(result),
  };
}

function toolCallsOf({ toolCalls }: BrainRunResult): ChatToolCall[] | undefined {
  if (toolCalls.length === 0) return undefined;
  return toolCalls.map(({ id, ...call }) => ({ id, type: 'function', function: call }));
}

/**
 * Tool calls come first: a run with one call that also hit its limit ends as 'tool_calls', not
 * 'length'.
 */
const finishReasonOf = ({ toolCalls, stoppedByLimit }: BrainRunResult) =>
  toolCalls.length > 0 ? 'tool_calls' : stoppedByLimit ? 'length' : 'stop';

const usageOf = ({ promptTokens, outputTokens }: BrainRunResult) => ({
  prompt_tokens: promptTokens,
  completion_tokens: outputTokens,
});
