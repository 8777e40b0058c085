/*
 * Follows a server-sent event stream of a sign-in window's pictures and hands each frame to a
 * callback. The outer loop asks for the stream, and the inner function reads it through a parser.
 * A string from the inner function is final and ends the loop; null means the stream broke off and
 * is asked for again.
 */
import type { LiveFrame } from '../../../core/foundation/vocabulary/live-view.ts';
import { SseParser } from '../../client/events/sse-parser.ts';
import { isNotFound, rawRequest } from '../../client/request.ts';
import { pause } from '../../kit/timers.ts';

const MOST_ATTEMPTS = 6;
const PAUSE_MS = 600;

export interface LiveWindow {
  vorlId: string;
  handoffId: string;
}

/** Hands on a sign-in window's pictures until it ends, and answers why it did. A stream that drops is asked for again. */
export async function watchWindow(
  window: LiveWindow,
  onFrame: (frame: LiveFrame) => void,
  signal: AbortSignal,
): Promise<string> {
  for (let attempt = 1; attempt <= MOST_ATTEMPTS && !signal.aborted; attempt++) {
    const reason = await streamLiveView(window, onFrame, signal).catch((error) =>
      isNotFound(error) ? 'closed' : null,
    );
    if (reason) return reason;
    // The wait grows by 600 ms each time: 600, 1200, up to 3600 after the sixth attempt, 12.6 s in
    // all. Frames that arrived in between don't reset the count.
    await pause(PAUSE_MS * attempt);
  }
  return 'lost';
}

/** Answers why the window ended; null when only the stream did. */
async function streamLiveView(
  { vorlId, handoffId }: LiveWindow,
  onFrame: (frame: LiveFrame) => void,
  signal: AbortSignal,
): Promise<string | null> {
  const { body } = await rawRequest(
    'GET /api/vorls/:id/accounts/:handoffId/live',
    { id: vorlId, handoffId },
    { headers: { accept: 'text/event-stream' }, signal },
  );
  if (!body) return null;

  const reader = body.pipeThrough(new TextDecoderStream()).getReader();
  const parser = new SseParser();
  try {
    for (let piece = await reader.read(); !piece.done; piece = await reader.read()) {
      for (const { event, data } of parser.push(piece.value)) {
        if (event === 'frame') onFrame(JSON.parse(data));
        if (event === 'end') return JSON.parse(data).reason ?? 'closed';
      }
    }
    return null;
  } finally {
    // An end event returns before the stream is read out, so the reader has to be cancelled;
    // allSettled absorbs a cancel that rejects.
    void Promise.allSettled([reader.cancel()]);
  }
}
