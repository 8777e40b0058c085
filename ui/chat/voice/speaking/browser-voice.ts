// The browser's own voices, for when no better one is at hand.

import { isSoundOn } from '../audio/playback.ts';

/** A browser tells nothing of a voice but its name. */
const MALE =
  /\b(?:male|aaron|alex|arthur|daniel|david|eddy|fred|george|guy|james|mark|oliver|reed|ryan|thomas|tom)\b/i;
const FEMALE =
  /\b(?:female|allison|aria|ava|hazel|jenny|karen|kate|libby|martha|nicky|samantha|serena|sonia|susan|victoria|zira)\b/i;

/** A browser without voices reports neither a start nor an end. */
const START_MS = 5000;
const WORD_MS = 1000;

export const canBrowserSpeak = (): boolean => (globalThis.speechSynthesis?.getVoices() ?? []).length > 0;

/** The one that is most like a vorl's voice, and rather one that works on the device. */
function pickBrowserVoice(voiceId: string, voices: SpeechSynthesisVoice[]) {
  const speaking = (language: string) => voices.filter(({ lang }) => lang.toLowerCase().startsWith(language));
  const withAccent = speaking(voiceId[0] === 'b' ? 'en-gb' : 'en-us');
  const candidates = withAccent.length > 0 ? withAccent : speaking('en');
  const suited = candidates.filter(({ name }) => (voiceId[1] === 'm' ? MALE : FEMALE).test(name));
  return suited.find(({ localService }) => localService) ?? suited[0] ?? candidates[0];
}

/** Resolves when the text was said, or couldn't be, or is no longer wanted. */
export function browserSpeak(text: string, voiceId: string, hushed: AbortSignal): Promise<void> {
  const synthesis = globalThis.speechSynthesis;
  if (!synthesis || hushed.aborted) return Promise.resolve();
  const { promise, resolve } = Promise.withResolvers<void>();
  const utterance = new SpeechSynthesisUtterance(text);
  utterance.voice = pickBrowserVoice(voiceId, synthesis.getVoices()) ?? null;
  utterance.rate = 1.05;
  utterance.volume = Number(isSoundOn());

  // The timer also holds on to the utterance, whose events the browser would drop with it.
  let timer = setTimeout(giveUp, START_MS);
  function end(): void {
    clearTimeout(timer);
    hushed.removeEventListener('abort', giveUp);
    utterance.onstart = null;
    resolve();
  }
  function giveUp(): void {
    synthesis.cancel();
    end();
  }
  utterance.onstart = () => {
    clearTimeout(timer);
    timer = setTimeout(giveUp, START_MS + WORD_MS * text.split(' ').length);
  };
  utterance.onend = end;
  utterance.onerror = end;
  hushed.addEventListener('abort', giveUp);
  synthesis.speak(utterance);
  return promise;
}
