import { setImmediate as nextTurn } from 'node:timers/promises';
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import { fetchThrough } from '../fetch-through.ts';

const LONGEST_MESSAGE_BYTES = 10 * 1024 * 1024;

/** An event stream may be silent for as long as it likes; calls have their own time-out. */
const fetchAndWait = fetchThrough({ headersTimeout: 0, bodyTimeout: 0 });

/** A fetch whose answers break off, and say so, when a single message never ends. */
export function boundedFetch(onFlood: () => void): FetchLike {
  return async (url, init) => {
    const response = await fetchAndWait(url, init);
    const isRedirect = response.status >= 300 && response.status < 400;
    if (!response.body || isRedirect) return response;

    const isEventStream = response.ok && response.headers.get('content-type')?.includes('text/event-stream');
    let bytes = 0;
    const counted = new TransformStream<Uint8Array, Uint8Array>({
      async transform(chunk, body) {
        bytes = isEventStream && endsAnEvent(chunk) ? 0 : bytes + chunk.length;
        if (bytes > LONGEST_MESSAGE_BYTES) {
          onFlood();
          throw new Error('The answer is too long.');
        }
        body.enqueue(chunk);
        await nextTurn();
      },
    });
    return new Response(response.body.pipeThrough(counted), response);
  };
}

function endsAnEvent(chunk: Uint8Array): boolean {
  const bytes = Buffer.from(chunk.buffer, chunk.byteOffset, chunk.length);
  return bytes.includes('\n\n') || bytes.includes('\n\r\n');
}
