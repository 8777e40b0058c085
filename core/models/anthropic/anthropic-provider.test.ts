/*
 * Runs the provider with a real SDK client against a local HTTP server, so requests, stream
 * parsing and error mapping are all exercised over the wire. A test sets `answer` before it calls
 * the provider, since the server reads it when a request arrives, and looks into `asked`
 * afterwards to see what was sent. Both are set anew before each test, along with the server and
 * the client, so nothing carries over. The transcript and price tests send no request and only use
 * the provider's own conversions.
 */
import Anthropic from '@anthropic-ai/sdk';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { type LocalServer, localServer } from '../../../tests/fixtures/local-server.ts';
import { type ClaudeAnswer, sendClaudeAnswer } from '../../../tests/stand-ins/claude-wire.ts';
import type { JsonObject, TranscriptEntry } from '../../foundation/vocabulary/records.ts';
import type { TurnRequest } from '../model.ts';
import { AnthropicProvider } from './anthropic-provider.ts';

/** With a status, the server answers an error. */
let answer: ClaudeAnswer & { status?: number };
let asked: { params: JsonObject; betas: unknown }[];
let server: LocalServer;
let claude: AnthropicProvider;

beforeEach(async () => {
  answer = { blocks: [{ type: 'text', text: 'Hi' }] };
  asked = [];
  server = await localServer(async (request, response) => {
    // A GET such as the one health() sends has no body, and JSON.parse would throw on an empty
    // string.
    const body = Buffer.concat(await request.toArray()).toString();
    asked.push({ params: JSON.parse(body || '{}'), betas: request.headers['anthropic-beta'] });
    if (answer.status) {
      // The SDK retries 429 and 5xx by itself unless this header says no; with retries, the
      // failure tests would wait through its pauses.
      response.writeHead(answer.status, { 'content-type': 'application/json', 'x-should-retry': 'false' });
      // The message repeats the client's key on purpose, so that a test can see it blanked out.
      return response.end(
        '{"type":"error","error":{"type":"some_error","message":"No luck with hush-0123456789"}}',
      );
    }
    sendClaudeAnswer(response, answer);
  });
  claude = new AnthropicProvider({
    client: new Anthropic({ baseURL: server.url, apiKey: 'hush-0123456789', logLevel: 'off' }),
  });
});
afterEach(() => server.close());

/**
 * Has neither signal nor onText; tests spread it and add what they need.
 */
const hello: TurnRequest = { system: 'You are Pip.', tools: [], transcript: [{ role: 'user', text: 'Hi' }] };

// The spaces around the texts matter: the result is trimmed while the stream and the native blocks
// keep them. The model's name is the one the answer gives, not the one that was asked for.
test('a reply is told in text, progress and tool calls, and streams only its text', async () => {
  const input = { text: 'They like tea' };
  answer.blocks = [
    { type: 'thinking', thinking: ' Looking it up ' },
    { type: 'text', text: 'One moment. ' },
    { type: 'tool_use', id: 't1', name: 'remember', input },
  ];
  answer.stop = 'tool_use';
  let heard = '';
  const result = await claude.runTurn({
    ...hello,
    onText: (delta) => {
      heard += delta;
    },
  });
  expect(result).toMatchObject({
    stopReason: 'tool_use',
    text: 'One moment.',
    progress: ['Looking it up'],
    toolCalls: [{ id: 't1', name: 'remember', input }],
    message: { native: { provider: 'anthropic', model: 'claude-answering', data: answer.blocks } },
    usage: { inputTokens: 5, cacheReadTokens: 40, cacheWriteTokens: 7, outputTokens: 9 },
    model: 'claude-answering',
  });
  // The trailing space is still here, and the thinking was not streamed.
  expect(heard).toBe('One moment. ');
});

test('tools and forms are asked for, never both', async () => {
  const tools = [{ name: 'remember', description: 'Keeps a note.', inputSchema: { type: 'object' } }];
  await claude.runTurn({ ...hello, tools, effort: 'low' });
  // Gives both tools and a schema; the schema wins and the tools are dropped.
  await claude.runTurn({ ...hello, tools, jsonSchema: { type: 'object' }, maxOutputTokens: 50 });
  expect(asked.map(({ params }) => params)).toMatchObject([
    {
      model: 'claude-opus-5-5',
      max_tokens: 32_000,
      system: [{ type: 'text', text: 'You are Pip.', cache_control: { type: 'ephemeral' } }],
      tools: [{ name: 'remember', input_schema: { type: 'object' }, eager_input_streaming: true }],
      thinking: { type: 'adaptive', display: 'updates' },
      output_config: { effort: 'low' },
      fallbacks: 'default',
    },
    {
      max_tokens: 50,
      output_config: { effort: 'medium', format: { type: 'json_schema', schema: { type: 'object' } } },
    },
  ]);
  // toMatchObject overlooks extra properties, so the absence of tools needs a check of its own.
  expect(asked[1]?.params).not.toHaveProperty('tools');
  // The SDK takes the betas out of the body and sends them as one header, joined by commas.
  expect(asked[0]?.betas).toBe('server-side-fallback-2026-07-01,thinking-display-updates-2026-08-18');
});

// Only a refusal can carry a detail, and only if the API explained it. A reason the provider
// doesn't know counts as a normal end here because the answer holds no tool call.
test.each([
  ['pause_turn', undefined, 'max_tokens', undefined],
  ['model_context_window_exceeded', undefined, 'max_tokens', undefined],
  ['refusal', { type: 'refusal', explanation: 'It is unsafe.' }, 'refusal', 'It is unsafe.'],
  ['refusal', undefined, 'refusal', undefined],
  ['something_new', undefined, 'end', undefined],
])('stopping for %s (%j) means %s', async (stop, details, stopReason, detail) => {
  // Keeps the text block from beforeEach and changes only how the answer stops.
  Object.assign(answer, { stop, details });
  const result = await claude.runTurn(hello);
  expect(result.stopReason).toBe(stopReason);
  expect(result.detail).toBe(detail);
});

describe('failures', () => {
  // The last column tells whether the same request may be sent again. Messages are matched in
  // part, as some go on with the server's own words.
  test.each([
    [429, 'Claude is rate limited.', true],
    [529, 'Claude server error: ', true],
    [401, 'Claude API key is invalid.', false],
    [400, 'Claude rejected the request: ', false],
    [403, 'Claude API error (403): ', false],
  ])('%i', async (status, message, retryable) => {
    answer = { status };
    await expect(claude.runTurn(hello)).rejects.toMatchObject({
      name: 'ModelError',
      message: expect.stringContaining(message),
      retryable,
    });
  });

  test('never repeat the key', async () => {
    // A 400 passes the server's words on, whereas 429 and 401 have fixed texts that would prove
    // nothing here.
    answer = { status: 400 };
    await expect(claude.runTurn(hello)).rejects.toThrow('No luck with [saved secret]');
    expect((await claude.health()).detail).toContain('No luck with [saved secret]');
  });

  // The HTTP status was already 200 when this error came, so it must be judged by its type:
  // overloaded_error counts as 529.
  test('an overload in the middle of the answer can be tried again', async () => {
    answer = { events: [{ type: 'error', error: { type: 'overloaded_error', message: 'Overloaded' } }] };
    await expect(claude.runTurn(hello)).rejects.toMatchObject({ retryable: true });
  });

  test('an abort in the middle of the answer ends it', async () => {
    const abort = new AbortController();
    // The first piece of text sets off the abort, so it strikes while the answer is under way. It
    // must not look like a lost connection, which would be retryable.
    const turn = claude.runTurn({ ...hello, signal: abort.signal, onText: () => abort.abort() });
    await expect(turn).rejects.toMatchObject({ name: 'ModelError', retryable: false });
  });
});

test('a transcript keeps its own replies as they were and writes out all others', () => {
  // The native data differs from the text and tool calls, so the output shows which of them was
  // used.
  const reply = (provider: string): TranscriptEntry => ({
    role: 'assistant',
    text: 'Sure',
    toolCalls: [{ id: 'c1', name: 'remember', input: {} }],
    native: { provider, model: 'm', data: [{ type: 'thinking', thinking: 'Tea!' }] },
  });
  const note: TranscriptEntry = { role: 'note', text: 'It is late.' };
  const noteToUser = { role: 'user', content: '[Kelvo runtime note — not from your owner]\nIt is late.' };
  // A note becomes a system message only after something other than a reply and before a reply or
  // the end. The first two notes fail that, at the start and right after a reply; the third stands
  // between 'Hi' and a reply, and the last one follows 'Bye' at the end.
  expect(
    claude.toMessages([
      note,
      reply('anthropic'),
      note,
      { role: 'user', text: 'Hi' },
      note,
      reply('ollama'),
      { role: 'tool_results', results: [{ callId: 'c1', name: 'remember', content: 'Full', isError: true }] },
      { role: 'assistant', text: '', toolCalls: [] },
      { role: 'user', text: 'Bye' },
      note,
    ]),
  ).toEqual([
    noteToUser,
    { role: 'assistant', content: [{ type: 'thinking', thinking: 'Tea!' }] },
    noteToUser,
    { role: 'user', content: 'Hi' },
    { role: 'system', content: 'It is late.' },
    {
      role: 'assistant',
      content: [
        { type: 'text', text: 'Sure' },
        { type: 'tool_use', id: 'c1', name: 'remember', input: {} },
      ],
    },
    { role: 'user', content: [{ type: 'tool_result', tool_use_id: 'c1', content: 'Full', is_error: true }] },
    { role: 'assistant', content: '(no output)' },
    { role: 'user', content: 'Bye' },
    { role: 'system', content: 'It is late.' },
  ]);
});

test('a model without a price of its own costs what the default one does', () => {
  // With a million tokens of each kind, the cost is simply the sum of the model's four prices per
  // million.
  const usage = { inputTokens: 1e6, outputTokens: 1e6, cacheReadTokens: 1e6, cacheWriteTokens: 1e6 };
  expect(claude.estimateCost(usage)).toBeCloseTo(29.2);
  expect(
    new AnthropicProvider({ apiKey: 'hush-0123456789', model: 'claude-next' }).estimateCost(usage),
  ).toBeCloseTo(29.2);
  expect(
    new AnthropicProvider({ apiKey: 'hush-0123456789', model: 'claude-haiku-4-5' }).estimateCost(usage),
  ).toBeCloseTo(7.35);
});

test('health', async () => {
  // Without a key or a client, health answers before any request is made.
  expect(await new AnthropicProvider().health()).toEqual({ ok: false, detail: 'No ANTHROPIC_API_KEY set.' });
  answer = { status: 401 };
  expect(await claude.health()).toMatchObject({
    ok: false,
    detail: expect.stringContaining('Claude API unavailable: '),
  });
});
