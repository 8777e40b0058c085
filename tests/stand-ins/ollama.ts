// An Ollama for tests: it can come and go, and its downloads get as far as they are told. Like the real one it keeps what has arrived.

import { once } from 'node:events';
import { createServer, type ServerResponse } from 'node:http';
import { closeNow, listenOnFreePort } from '../fixtures/local-server.ts';
import { readJson, sendJson, sendReply } from './brain-wire.ts';

const SIZE = 4e9;

/** Not running yet. */
export async function standInOllama({ version = '0.30.0', installed = [] as string[] } = {}) {
  const arrived = new Map<string, number>();
  const pulls: string[] = [];
  let pull: { model: string; response: ServerResponse } | null = null;

  function tell(line: object): void {
    pull?.response.write(`${JSON.stringify(line)}\n`);
  }

  function deliver(percent: number): void {
    if (!pull) throw new Error('Nothing is being downloaded.');
    arrived.set(pull.model, percent);
    tell({ status: 'pulling a1b2', digest: 'sha256:a1b2', total: SIZE, completed: (SIZE * percent) / 100 });
    if (percent < 100) return;
    installed.push(pull.model.includes(':') ? pull.model : `${pull.model}:latest`);
    for (const status of ['verifying sha256 digest', 'writing manifest', 'success']) tell({ status });
    pull.response.end();
  }

  const server = createServer(async (request, response) => {
    const answer = (value: object) => sendJson(response, 200, value);
    if (request.url === '/api/version') return answer({ version });
    if (request.url === '/api/tags') return answer({ models: installed.map((name) => ({ name })) });
    if (request.url === '/v1/models') return answer({ data: installed.map((id) => ({ id })) });
    if (request.url === '/api/ps')
      return answer({
        models: installed.map((name) => ({ name, size: 10, size_vram: ollama.gpuShare * 10 })),
      });
    if (request.method === 'GET') return sendJson(response, 404, {});

    const params = await readJson(request);
    const { model } = params;
    if (request.url === '/v1/chat/completions') {
      const isThere = installed.some((name) => model.endsWith(name.replace(':latest', '')));
      const reply = isThere ? { text: `This is ${model} thinking.` } : { error: { status: 404 } };
      return sendReply(response, params, reply, 0);
    }
    if (request.url !== '/api/pull') return answer({ status: 'success' });
    pulls.push(model);
    pull = { model, response };
    tell({ status: 'pulling manifest' });
    if (!model.startsWith('no-such')) return deliver(arrived.get(model) ?? 0);
    tell({ error: 'pull model manifest: file does not exist' });
    response.end();
  });

  const stop = () => closeNow(server);
  const port = await listenOnFreePort(server);
  await stop();

  const ollama = {
    /** The variables that start a server with it. */
    env: {
      KELVO_MODEL_PROVIDER: 'ollama',
      KELVO_MODEL_BASE_URL: `http://127.0.0.1:${port}/v1`,
      KELVO_MODEL: '',
    },
    /** The models it was asked to download, oldest first. */
    pulls,
    /** How much of a brain sits on the graphics chip. */
    gpuShare: 1,
    /** Lets the running download get this far. */
    deliver,
    start: () => once(server.listen(port, '127.0.0.1'), 'listening'),
    stop,
    [Symbol.asyncDispose]: stop,
  };
  return ollama;
}
