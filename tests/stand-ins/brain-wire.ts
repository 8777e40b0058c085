// How the stand-in brain's replies travel: as one JSON answer, as a stream of pieces, or broken.

import type { IncomingMessage, ServerResponse } from 'node:http';
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatParams } from '../../core/models/openai/openai-parameters.ts';
import type { Reply } from './brain.ts';

export async function readJson(incoming: IncomingMessage): Promise<ChatParams> {
  // Joined before decoding, so a character split between two chunks stays whole.
  return JSON.parse(Buffer.concat(await incoming.toArray()).toString());
}

export function sendJson(response: ServerResponse, status: number, value: unknown): void {
  // A client that tries again by itself would use up the next scripted answer.
  response.writeHead(status, { 'content-type': 'application/json', 'x-should-retry': 'false' });
  response.end(JSON.stringify(value));
}

/** `pieceMs` is the pause between the pieces of a stream. */
export async function sendReply(
  response: ServerResponse,
  params: ChatParams,
  reply: Reply,
  pieceMs: number,
): Promise<void> {
  // The first that applies wins: an error, then garbage, then a stream if the client asked for
  // one. Garbage is compared with undefined, so an empty string counts as well.
  if (reply.error) {
    const { status, message = 'Scripted failure', ...details } = reply.error;
    sendJson(response, status, { error: { message, ...details } });
  } else if (reply.garbage !== undefined) {
    // No head is written, so this goes out with status 200.
    response.end(reply.garbage);
  } else if (params.stream) {
    await sendStream(response, params, reply, pieceMs);
  } else {
    sendCompletion(response, params, reply);
  }
}

function sendCompletion(response: ServerResponse, params: ChatParams, reply: Reply): void {
  const toolCalls = toolCallsOf(reply);
  const completion = {
    model: params.model,
    choices: [
      {
        index: 0,
        message: {
          role: 'assistant',
          content: reply.text ?? null,
          ...(reply.reasoning && { reasoning: reply.reasoning }),
          ...(toolCalls.length > 0 && { tool_calls: toolCalls }),
        },
        finish_reason: finishOf(reply),
      },
    ],
    usage: usageOf(params, reply),
  };
  if (reply.drops) {
    response.writeHead(200, { 'content-type': 'application/json' });
    // Breaks off after 20 characters of JSON. The connection is destroyed in the callback, once
    // the piece has been written, so the client sees an answer that began.
    response.write(JSON.stringify(completion).slice(0, 20), () => response.destroy());
  } else {
    sendJson(response, 200, completion);
  }
}

async function sendStream(
  response: ServerResponse,
  params: ChatParams,
  reply: Reply,
  pieceMs: number,
): Promise<void> {
  response.writeHead(200, { 'content-type': 'text/event-stream' });
  // Resolves when the piece is written, which keeps the pieces in order and lets one leave before
  // a drop destroys the connection.
  const send = (data: object) =>
    new Promise((sent) => {
      response.write(`data: ${JSON.stringify({ model: params.model, ...data })}\n\n`, sent);
    });
  const sendDelta = (delta: object) => send({ choices: [{ index: 0, delta, finish_reason: null }] });

  // The stream calls this field `reasoning_content`, the single answer `reasoning`.
  if (reply.reasoning) await sendDelta({ reasoning_content: reply.reasoning });
  // Splits after each space and keeps it: "Hi there Pip" goes out as "Hi ", "there " and "Pip".
  // Scripted pieces take precedence over the text.
  for (const content of reply.pieces ?? reply.text?.split(/(?<= )/) ?? []) {
    // A piece may be a promise, and the stream then waits for it.
    await sendDelta({ content: await content });
    if (reply.drops) return void response.destroy();
    if (pieceMs > 0) await pause(pieceMs);
  }
  // Each call travels whole in one delta, with its index to tell it from the others.
  for (const [index, call] of toolCallsOf(reply).entries())
    await sendDelta({ tool_calls: [{ index, ...call }] });
  await send({ choices: [{ index: 0, delta: {}, finish_reason: finishOf(reply) }] });
  // Usage comes after the finish reason, in a chunk without choices, and only if the client asked
  // for it.
  if (params.stream_options?.include_usage) await send({ choices: [], usage: usageOf(params, reply) });
  response.end('data: [DONE]\n\n');
}

function toolCallsOf({ toolCalls = [] }: Reply) {
  // Input given as a string is sent as it is, so a script can send arguments that aren't valid
  // JSON.
  return toolCalls.map(({ id = `call_${crypto.randomUUID()}`, name, input }) => ({
    id,
    type: 'function',
    function: { name, arguments: typeof input === 'string' ? input : JSON.stringify(input) },
  }));
}

function finishOf({ finish, toolCalls }: Reply): string {
  return finish ?? (toolCalls ? 'tool_calls' : 'stop');
}

/**
 * Unless scripted, a token is taken as four characters of JSON, rounded up: "Hello there!" is 14
 * with its quotes, and so 4 tokens.
 */
function usageOf(params: ChatParams, { usage, text = '' }: Reply) {
  if (usage) return usage;
  const tokensIn = (value: unknown) => Math.ceil(JSON.stringify(value).length / 4);
  return { prompt_tokens: tokensIn(params.messages), completion_tokens: tokensIn(text) };
}
