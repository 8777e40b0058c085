// Listening with the browser's own recognition, where the hearing model can't be had.

import { NO_MICROPHONE } from '../audio/microphone-tap.ts';
import type { ListeningFlags } from './barge-in.ts';
import type { Listening, ListeningHandlers } from './listening.ts';
import { isJunkTranscript } from './utterances.ts';

interface Recognition {
  continuous: boolean;
  lang: string;
  onstart: (() => void) | null;
  onend: (() => void) | null;
  onerror: ((event: { error: string }) => void) | null;
  onresult: ((event: { resultIndex: number; results: SpeechRecognitionResultList }) => void) | null;
  start(): void;
  abort(): void;
}

/**
 * Partial, as a browser may know it under either name or not at all.
 */
type Recognitions = Partial<Record<`${'' | 'webkit'}SpeechRecognition`, new () => Recognition>>;

function browserRecognition() {
  const { SpeechRecognition, webkitSpeechRecognition } = globalThis as Recognitions;
  return SpeechRecognition ?? webkitSpeechRecognition;
}

export const canBrowserListen = (): boolean => browserRecognition() !== undefined;

/**
 * Errors that aren't listed here are told with the caller's `cannotHear`.
 */
const TROUBLES: Record<string, string> = {
  'not-allowed': 'Permission denied',
  'audio-capture': NO_MICROPHONE,
};

/** `cannotHear` is said when the recognition turns out not to work, as without a connection. */
export function listenWithBrowser(
  flags: ListeningFlags,
  handlers: ListeningHandlers,
  cannotHear: string,
): Promise<Listening> {
  const BrowserRecognition = browserRecognition();
  if (!BrowserRecognition) throw new Error("This browser can't listen. Try Chrome or Safari.");
  const recognition = new BrowserRecognition();
  const { promise, resolve, reject } = Promise.withResolvers<Listening>();
  let isWanted = true;
  // From the call of `start` until `onend`. Starting a recognition that already runs would throw.
  let isRunning = false;

  // It ends by itself after a while. Muted, it is ended: it would go on sending what it hears.
  function keepUp(): void {
    // An abort ends in `onend`, and only that clears `isRunning`. If the owner unmutes before it
    // has come, nothing starts here, but `onend` then finds the flag cleared and starts it again.
    if (!isWanted || flags.muted) recognition.abort();
    else if (!isRunning) {
      isRunning = true;
      recognition.start();
    }
  }
  function close(): void {
    isWanted = false;
    keepUp();
  }

  recognition.continuous = true;
  recognition.lang = navigator.language || 'en-US';
  // Only the first start counts. Later restarts resolve a settled promise, which does nothing.
  recognition.onstart = () => resolve({ onMute: keepUp, close });
  recognition.onend = () => {
    isRunning = false;
    if (isWanted && !flags.muted) keepUp();
  };
  recognition.onerror = ({ error }) => {
    // Silence and our own abort are no trouble: `onend` follows and decides whether to start
    // again.
    if (error === 'no-speech' || error === 'aborted' || !isWanted) return;
    // Has to come first, or `onend` would start the failed recognition again.
    close();
    const trouble = new Error(TROUBLES[error] ?? cannotHear);
    // Tells the caller only while the first start is still awaited. After that, `onLost` alone
    // carries the news.
    reject(trouble);
    handlers.onLost(trouble);
  };
  recognition.onresult = ({ resultIndex, results }) => {
    // The list keeps earlier results too. With three results and an index of 2, only the third is
    // new; reading from 0 would report the others twice.
    for (const result of Array.from(results).slice(resultIndex)) {
      const text = result[0]?.transcript.trim() ?? '';
      // What is said while held is dropped, even if `interruptible` is set.
      if (result.isFinal && !flags.held && !flags.muted && !isJunkTranscript(text)) handlers.onHeard(text);
    }
  };
  keepUp();
  return promise;
}
