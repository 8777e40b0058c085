// A brain for tests and for trying Kelvo out: a real server of the chat-completions API that says what it is told to.
// By hand: `node tests/stand-ins/brain.ts`, then start Kelvo with the variables it prints.

import type { IncomingMessage, ServerResponse } from 'node:http';
import { END_OF_NOTE, RUNTIME_NOTE_PREFIX } from '../../core/foundation/vocabulary/frames.ts';
import type { JsonObject } from '../../core/foundation/vocabulary/records.ts';
import type { ChatMessage } from '../../core/models/openai/openai-messages.ts';
import type { ChatParams } from '../../core/models/openai/openai-parameters.ts';
import { orderWritten } from '../fixtures/honest-writer.ts';
import { localServer } from '../fixtures/local-server.ts';
import { readJson, sendJson, sendReply } from './brain-wire.ts';
import { emptyForm } from './empty-form.ts';

const MODEL = 'stand-in';

export interface Reply {
  text?: string;
  toolCalls?: { name: string; input: JsonObject | string; id?: string }[];
  reasoning?: string;
  /** How a streamed text is cut; word by word when left out. A promise keeps the rest waiting. */
  pieces?: (string | Promise<string>)[];
  finish?: 'stop' | 'length' | 'content_filter';
  usage?: { prompt_tokens: number; completion_tokens: number; prompt_tokens_details?: JsonObject };
  /** Answers with an error in place of all this. */
  error?: { status: number; message?: string; code?: string; param?: string };
  /** Sent as it is, in place of an answer. */
  garbage?: string;
  /** Breaks the connection in the middle of the answer. */
  drops?: boolean;
}

/** A text stands for a reply that only says it; nothing leaves the request to the default answer. */
export type Answer = string | Reply | undefined;
export type Answerer = (request: BrainRequest) => Answer | Promise<Answer>;

export interface BrainRequest {
  /** A `form` wants JSON of a schema; a `warm-up` only has the prompt read. */
  kind: 'talk' | 'form' | 'warm-up';
  system: string;
  messages: ChatMessage[];
  /** What was written last that is no note of the runtime. */
  words: string;
  /** Names of the tools on offer. */
  tools: string[];
  /** What the tools answered that the last reply called; empty when it called none. */
  toolResults: string[];
  /** Everything that was sent. */
  params: ChatParams;
  headers: IncomingMessage['headers'];
  /** Resolves when the asker hung up before the answer was complete. */
  abandoned: Promise<void>;
}

export interface Held {
  /** Resolves when the request has arrived, which now waits. */
  asked: Promise<BrainRequest>;
  release(answer?: Answer): void;
}

export interface StandInBrain extends AsyncDisposable {
  /** The base address for a provider. */
  url: string;
  /** The variables that start a server with this brain. */
  env: Record<string, string>;
  /** Everything it was asked, oldest first. */
  requests: BrainRequest[];

  // Each of these scripts one answer, given in turn to what is asked of it next. Forms have a turn of their own.
  says(text: string, more?: Omit<Reply, 'text'>): void;
  calls(tool: string, input: JsonObject, more?: Omit<Reply, 'toolCalls'>): void;
  replies(reply: Reply): void;
  fails(status: number, message?: string, more?: { code?: string; param?: string }): void;
  /** Answers the next request as soon as `release` is called. */
  holds(): Held;
  /** Fills in the next form. */
  fills(value: unknown): void;

  /** Answers whatever isn't scripted, until another answerer takes its place. */
  answers(answerer: Answerer): void;
  close(): Promise<void>;
}

export async function startStandInBrain({ pieceMs = 0 } = {}): Promise<StandInBrain> {
  const requests: BrainRequest[] = [];
  const talk: Answerer[] = [];
  const forms: Answerer[] = [];
  let standing: Answerer = () => undefined;

  async function answerTo(request: BrainRequest): Promise<Reply> {
    if (request.kind === 'warm-up') return {};
    const scripted = (request.kind === 'form' ? forms : talk).shift();
    const written = request.kind === 'form' ? orderWritten(request.words) : undefined;
    const answer =
      (await scripted?.(request)) ?? written ?? (await standing(request)) ?? defaultAnswer(request);
    return typeof answer === 'string' ? { text: answer } : answer;
  }

  const { port, close } = await localServer(async (incoming, response) => {
    if (incoming.url === '/v1/models')
      return sendJson(response, 200, { data: [{ id: MODEL, object: 'model' }] });
    if (incoming.url !== '/v1/chat/completions')
      return sendJson(response, 404, { error: { message: 'No such route' } });
    const request = readRequest(await readJson(incoming), incoming, response);
    requests.push(request);
    await sendReply(response, request.params, await answerTo(request), pieceMs);
  });
  const url = `http://127.0.0.1:${port}/v1`;

  return {
    url,
    env: {
      KELVO_MODEL_PROVIDER: 'openai-compatible',
      KELVO_MODEL_BASE_URL: url,
      KELVO_MODEL: MODEL,
      KELVO_CONTEXT_LENGTH: '65536',
    },
    requests,
    says: (text, more) => void talk.push(() => ({ text, ...more })),
    calls: (name, input, more) => void talk.push(() => ({ toolCalls: [{ name, input }], ...more })),
    replies: (reply) => void talk.push(() => reply),
    fails: (status, message, more) => void talk.push(() => ({ error: { status, message, ...more } })),
    holds() {
      const asked = Promise.withResolvers<BrainRequest>();
      const answer = Promise.withResolvers<Answer>();
      talk.push((request) => {
        asked.resolve(request);
        return answer.promise;
      });
      return { asked: asked.promise, release: answer.resolve };
    },
    fills: (value) => void forms.push(() => JSON.stringify(value)),
    answers(answerer) {
      standing = answerer;
    },
    close,
    [Symbol.asyncDispose]: close,
  };
}

function readRequest(params: ChatParams, incoming: IncomingMessage, response: ServerResponse): BrainRequest {
  const { messages } = params;
  const ownWords = messages.filter(({ role }) => role === 'user').flatMap(withoutNotes);
  const lastReply = messages.findLastIndex(({ role }) => role === 'assistant');
  return {
    kind: params.response_format ? 'form' : params.max_tokens === 1 ? 'warm-up' : 'talk',
    system: messages[0] ? textOf(messages[0]) : '',
    messages,
    words: ownWords.at(-1) ?? '',
    tools: (params.tools ?? []).map((tool) => tool.function.name),
    toolResults: messages
      .slice(lastReply + 1)
      .filter(({ role }) => role === 'tool')
      .map(textOf),
    params,
    headers: incoming.headers,
    abandoned: new Promise((resolve) => {
      response.on('close', () => !response.writableFinished && resolve());
    }),
  };
}

/** What was said in one message beside the runtime's notes, which can stand before and after it. */
function withoutNotes(message: ChatMessage): string[] {
  return textOf(message)
    .split(END_OF_NOTE)
    .map((part) => part.split(RUNTIME_NOTE_PREFIX)[0]?.trim() ?? '')
    .filter(Boolean);
}

function textOf({ content }: ChatMessage): string {
  if (!Array.isArray(content)) return content ?? '';
  return content.map((part) => (part.type === 'text' ? part.text : '')).join('');
}

function defaultAnswer({ params, system, words }: BrainRequest): string {
  const format = params.response_format;
  if (format?.type === 'json_schema')
    return JSON.stringify(emptyForm(format.json_schema.schema as JsonObject));
  if (format) return '{}';
  if (system.includes('LONG-TERM'))
    return `LONG-TERM\nnone\n\nRECENT\nThey were chatting: ${words.slice(-200)}`;
  return `I heard “${words.slice(0, 200)}”. Tell me more!`;
}

if (import.meta.main) {
  const { believableAnswer } = await import('./believable-brain.ts');
  const brain = await startStandInBrain({ pieceMs: 40 });
  brain.answers(believableAnswer);
  for (const [name, value] of Object.entries(brain.env)) console.log(`export ${name}=${value}`);
}
