import { errorMessage } from '../../core/foundation/text/text.ts';
import type { ApiRequest, HostMessage } from '../messages.ts';

/** No such name exists, and no request leaves the worker. */
const ORIGIN = 'http://engine.invalid';

/** Hands the answer on piece by piece, so that event streams flow. Whatever happens, its end is told last. */
export async function serveApiRequest(
  { id, method, path, type, body }: ApiRequest,
  answer: (request: Request) => Promise<Response>,
  signal: AbortSignal,
  send: (message: HostMessage) => void,
): Promise<void> {
  const write = (text: string) => send({ t: 'api.chunk', id, text });
  try {
    const headers = new Headers(type ? { 'content-type': type } : {});
    const response = await answer(new Request(ORIGIN + path, { method, headers, body, signal }));
    if (!signal.aborted)
      send({ t: 'api.head', id, status: response.status, type: response.headers.get('content-type') });
    await response.body
      ?.pipeThrough(new TextDecoderStream())
      .pipeTo(new WritableStream({ write }), { signal });
  } catch (error) {
    if (signal.aborted) return;
    send({ t: 'api.head', id, status: 500, type: 'application/json' });
    write(JSON.stringify({ error: errorMessage(error) }));
  } finally {
    send({ t: 'api.end', id });
  }
}
