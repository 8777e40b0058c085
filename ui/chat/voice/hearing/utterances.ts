// Where, in the sound of the microphone, the owner begins and ends to talk.

import { joinSamples, rms, type Samples, shownLevel } from '../audio/samples.ts';

const UTTERANCE = {
  minSpeechMs: 250,
  maxSpeechMs: 25_000,
  preRollMs: 350,
  /** After this long a silence, what was said so far is heard. */
  pauseMs: 300,
  /** The silence that ends what sounds finished, and what doesn't: people stop to think. */
  endSilenceMs: 750,
  longestPauseMs: 1900,
};

/** What is this much softer than the owner is somebody else in the room. */
const SOFTER_THAN_OWNER = 0.25;
/** The owner may move away: what is remembered of their loudness halves in 20 seconds of silence. */
const FORGETTING_MS = 29_000;

export const millisecondsOf = (frame: Samples, rate: number) => (frame.length / rate) * 1000;

/** Keeps the newest frames that fit into a time. */
export function withFrame(frames: Samples[], frame: Samples, frameMs: number, keptMs: number): Samples[] {
  return [...frames, frame].slice(-Math.max(1, Math.floor(keptMs / frameMs)));
}

/** Each start is followed by an utterance or by nothing. */
interface UtteranceEvents {
  onStart?(): void;
  /** `paused`: nothing was said since `onPause`. */
  onUtterance(samples: Samples, paused: boolean, silenceMs: number): void;
  /** It was too short for a word, or dropped. */
  onNothing?(): void;
  /** The owner may have finished. Until `finished` is called, they are given time to think. */
  onPause?(samples: Samples, finished: () => void): void;
}

interface Utterance {
  frames: Samples[];
  speechMs: number;
  silenceMs: number;
  /** The silence since which the words so far are being heard. */
  pause: { isFinished: boolean } | null;
}

export class UtteranceDetector {
  readonly #rate: number;
  readonly #events: UtteranceEvents;
  /** How loud the room is, and how loud the owner. */
  #floor = 0.004;
  #owner = 0;
  #loudFrames = 0;
  #preRoll: Samples[] = [];
  #utterance: Utterance | null = null;

  constructor(rate: number, events: UtteranceEvents) {
    this.#rate = rate;
    this.#events = events;
  }

  get isTalking(): boolean {
    return this.#utterance !== null;
  }

  /** Answers the level to show. */
  push(frame: Samples): number {
    const level = rms(frame);
    const threshold = Math.max(0.012, this.#floor * 3.5, this.#owner * SOFTER_THAN_OWNER);
    if (this.#utterance) this.#follow(this.#utterance, frame, level, threshold);
    else this.#waitForSpeech(frame, level, threshold);
    return shownLevel(level);
  }

  /** Takes what is known to be the owner's voice, however short or soft it is. */
  begin(frames: Samples[]): void {
    this.#owner = Math.max(...frames.map(rms));
    this.#start(frames, UTTERANCE.minSpeechMs);
  }

  /** Drops what was being said. */
  reset(): void {
    const wasTalking = this.isTalking;
    this.#rest();
    if (wasTalking) this.#events.onNothing?.();
  }

  #rest(): void {
    this.#utterance = null;
    this.#preRoll = [];
    this.#loudFrames = 0;
  }

  #waitForSpeech(frame: Samples, level: number, threshold: number): void {
    const frameMs = millisecondsOf(frame, this.#rate);
    this.#owner *= 1 - frameMs / FORGETTING_MS;
    if (level < threshold) this.#floor = this.#floor * 0.95 + level * 0.05;
    this.#preRoll = withFrame(this.#preRoll, frame, frameMs, UTTERANCE.preRollMs);
    this.#loudFrames = level > threshold ? this.#loudFrames + 1 : 0;
    if (this.#loudFrames === 2) this.#start(this.#preRoll, 2 * frameMs);
  }

  #start(frames: Samples[], speechMs: number): void {
    this.#utterance = { frames, speechMs, silenceMs: 0, pause: null };
    this.#events.onStart?.();
  }

  #follow(utterance: Utterance, frame: Samples, level: number, threshold: number): void {
    const frameMs = millisecondsOf(frame, this.#rate);
    const isQuiet = level < Math.max(threshold * 0.6, this.#owner * SOFTER_THAN_OWNER);
    utterance.frames.push(frame);
    utterance.silenceMs = isQuiet ? utterance.silenceMs + frameMs : 0;
    if (!isQuiet) {
      utterance.speechMs += frameMs;
      utterance.pause = null;
      this.#owner = Math.max(level, this.#owner * 0.97);
    }

    const { frames, silenceMs, speechMs, pause } = utterance;
    const isSpeech = speechMs >= UTTERANCE.minSpeechMs;
    const endMs = isSpeech && !pause?.isFinished ? UTTERANCE.longestPauseMs : UTTERANCE.endSilenceMs;
    if (silenceMs >= endMs || frames.length * frameMs >= UTTERANCE.maxSpeechMs) {
      this.#rest();
      if (isSpeech) this.#events.onUtterance(joinSamples(frames), pause !== null, silenceMs);
      else this.#events.onNothing?.();
    } else if (isSpeech && !pause && silenceMs >= UTTERANCE.pauseMs) {
      const begun = { isFinished: false };
      utterance.pause = begun;
      this.#events.onPause?.(joinSamples(frames), () => {
        begun.isFinished = true;
      });
    }
  }
}

/** What hearing models make of silence and noise. */
export function isJunkTranscript(transcript: string): boolean {
  const text = transcript.trim();
  return !/[\p{L}\p{N}]/u.test(text) || /^(?:[[(].*[\])]|thanks for watching!?|you)$/is.test(text);
}
