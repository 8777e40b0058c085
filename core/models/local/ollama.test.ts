/*
 * Runs the manager against a pretend server, so no test needs a network or Ollama. Each test hands
 * over the routes it wants answered, and any other request fails as a broken connection would.
 * Downloads go through a stream that the test fills by hand, which lets it look at the progress
 * between two lines.
 */
import { setImmediate as settled } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { OllamaManager } from './ollama.ts';

type Route = (body: string) => Response | Promise<Response>;

const version = () => Response.json({ version: '0.34.2' });

/** A manager whose server has these routes and no others. */
function ollama(routes: Record<string, Route>, baseURL = 'http://ollama.test/v1/') {
  return new OllamaManager(baseURL, async (url, init) => {
    // The manager cuts "/v1/" off its base address and adds "/api/", so what remains here is the
    // bare route, such as "tags".
    const route = routes[String(url).replace('http://ollama.test/api/', '')];
    // It has no cause with a code, so the manager reports "silence" and not "nobody".
    if (!route) throw new TypeError('fetch failed');
    init?.signal?.throwIfAborted();
    return route(String(init?.body ?? ''));
  });
}

/**
 * The entry without a name must not turn up among the installed models.
 */
const tags = () => Response.json({ models: [{ name: 'Qwen3.5:latest' }, {}] });

test.each<[string, Record<string, Route>, object]>([
  ['no answer', {}, { running: false, version: null, installed: [], instead: 'silence' }],
  ['a server', { tags, version }, { running: true, version: '0.34.2', installed: ['Qwen3.5:latest'] }],
  [
    'a server that speaks of something else',
    { tags, version: () => new Response('Welcome!') },
    { running: true, version: null, installed: ['Qwen3.5:latest'], instead: 'another server' },
  ],
])('status with %s', async (_, routes, status) => {
  expect(await ollama(routes).status()).toEqual(status);
});

test('a longer context makes a copy of an installed model', async () => {
  const asked: unknown[] = [];
  const create: Route = (body) => {
    asked.push(JSON.parse(body));
    // The first request succeeds and the second fails, so one route serves both halves of the
    // test.
    return asked.length === 1 ? Response.json({}) : new Response('disk full', { status: 500 });
  };
  const server = ollama({ tags, version, create });
  expect(await server.withContext('qwen3.5', 65_536)).toBe('kelvo/qwen3.5');
  expect(asked).toEqual([
    { model: 'kelvo/qwen3.5', from: 'qwen3.5', parameters: { num_ctx: 65_536 }, stream: false },
  ]);
  await expect(server.withContext('qwen3.5', 65_536)).rejects.toThrow('Ollama answered 500: disk full');
  // Refused before anything is sent to create, since the tags don't list it.
  await expect(server.withContext('gemma4', 65_536)).rejects.toThrow('"gemma4" isn\'t downloaded.');
});

// The size is 100, so the numbers are percentages: from 95 on it counts as wholly on the chip, and
// a missing number counts as 0.
test.each([
  [96, { where: 'gpu', gpuShare: 0.96, contextLength: 4096 }],
  [40, { where: 'mixed', gpuShare: 0.4, contextLength: 4096 }],
  [undefined, { where: 'cpu', gpuShare: 0, contextLength: 4096 }],
])('a model with %s%% of it on the graphics chip', async (size_vram, share) => {
  const loaded = { name: 'kelvo/Qwen3.5:latest', size: 100, size_vram, context_length: 4096 };
  const server = ollama({ ps: () => Response.json({ models: [{ name: 'other', size: 1 }, loaded] }) });
  // Found although the owner's part, the capitals and the tag differ: the manager also looks for
  // its own copy, with ":latest" added.
  expect(await server.processor('hub/qwen3.5')).toEqual(share);
  expect(await server.processor('gemma4')).toBeNull();
});

/** A download whose lines the test sends as it likes. */
function download() {
  // A write completes when the reading side takes it, so a test has to start the pull before it
  // awaits send.
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const writer = writable.getWriter();
  const send = (text: string) => writer.write(new TextEncoder().encode(text));
  return { pull: () => new Response(readable), send, end: () => writer.close() };
}

test('a download adds up its layers, one at a time', async () => {
  const { pull, send } = download();
  const server = ollama({ pull });
  const onDone = vi.fn();
  // Returned at once, before the server has answered.
  expect(server.pull('qwen3.5', onDone)).toMatchObject({ status: 'Starting…', done: false });

  // The piece ends in the middle of the second line, which must be put together again before it is
  // parsed.
  await send('{"status":"pulling a","digest":"a","total":100,"completed":100}\n{"status":"pull');
  await send('ing b","digest":"b","total":50,"completed":10}\n\n');
  await vi.waitFor(() => expect(server.progress()).toMatchObject({ completedBytes: 110, totalBytes: 150 }));
  // A second pull doesn't start another download; it returns the progress of the one under way.
  expect(server.pull('gemma4', onDone)).toMatchObject({ model: 'qwen3.5', status: 'pulling b' });

  await send('{"status":"success"}\n');
  await vi.waitFor(() => expect(onDone).toHaveBeenCalledWith('qwen3.5'));
  // No line reported the last 40 bytes of layer b; success itself lifts the count from 110 to the
  // total.
  expect(server.progress()).toMatchObject({ completedBytes: 150, done: true, error: null });
});

// A stream that ends without "success" has failed too, even when no line names an error. The third
// line has no line break at its end and must be read all the same.
test.each([
  ['{"status":"pulling"}\n', 'The download stopped before it finished.'],
  ['{"error":"pull model manifest: file does not exist"}\n', "Couldn't find that brain to download."],
  ['{"error":"no space left"}', 'The download failed: no space left'],
  [
    '{"error":"pull model manifest: Get \\"https://registry.test/v2/\\": dial tcp: lookup registry.test: no such host"}',
    "Ollama couldn't reach the internet. Check the connection, then try again.",
  ],
  [
    '{"error":"max retries exceeded: unexpected EOF"}',
    "Ollama couldn't reach the internet. Check the connection, then try again.",
  ],
])('a download that ends with %s', async (line, error) => {
  const onDone = vi.fn();
  const server = ollama({ pull: () => new Response(line) });
  server.pull('qwen3.5', onDone);
  await vi.waitFor(() => expect(server.progress()).toMatchObject({ done: true, error }));
  expect(onDone).not.toHaveBeenCalled();
});

test('a cancelled download stays cancelled', async () => {
  const { pull, send } = download();
  const server = ollama({ pull });
  const onDone = vi.fn();
  server.pull('qwen3.5', onDone);
  await send('{"status":"pulling"}\n');
  server.cancel();
  await send('{"status":"success"}\n');
  // Gives the late "success" time to be handled, or the checks below would pass too early to prove
  // anything.
  await settled();
  // The error stays null, because a cancel isn't reported as a failure.
  expect(server.progress()).toMatchObject({ status: 'cancelled', done: true, error: null });
  expect(onDone).not.toHaveBeenCalled();
});
