// Where, in the sound of the microphone, the owner begins and ends to talk.

import { joinSamples, rms, type Samples, shownLevel } from '../audio/samples.ts';

const UTTERANCE = { endSilenceMs: 750, minSpeechMs: 250, maxSpeechMs: 25_000, pauseMs: 300, preRollMs: 350 };
const BARGE_IN = { minLevel: 0.03, needMs: 400, factor: 3, startFloor: 0.01, keptMs: 700, maxMs: 9000 };

const millisecondsOf = (frame: Samples, rate: number) => (frame.length / rate) * 1000;

/** Keeps the newest frames that fit into a time. */
function withFrame(frames: Samples[], frame: Samples, frameMs: number, keptMs: number): Samples[] {
  return [...frames, frame].slice(-Math.max(1, Math.floor(keptMs / frameMs)));
}

interface UtteranceEvents {
  /** `paused`: nothing was said since `onPause`. */
  onUtterance(samples: Samples, paused: boolean, silenceMs: number): void;
  onTalking?(talking: boolean): void;
  /** The owner may have finished: hearing can begin early. */
  onPause?(samples: Samples): void;
}

interface Utterance {
  frames: Samples[];
  speechMs: number;
  silenceMs: number;
  paused: boolean;
}

export class UtteranceDetector {
  readonly #rate: number;
  readonly #events: UtteranceEvents;
  /** How loud the room is. */
  #floor = 0.004;
  #loudFrames = 0;
  #preRoll: Samples[] = [];
  #utterance: Utterance | null = null;

  constructor(rate: number, events: UtteranceEvents) {
    this.#rate = rate;
    this.#events = events;
  }

  /** Answers the level to show. */
  push(frame: Samples): number {
    const level = rms(frame);
    const threshold = Math.max(0.012, this.#floor * 3.5);
    if (this.#utterance) this.#follow(this.#utterance, frame, level < threshold * 0.6);
    else this.#waitForSpeech(frame, level, threshold);
    return shownLevel(level);
  }

  /** Drops what was being said. */
  reset(): void {
    const wasTalking = this.#utterance !== null;
    this.#utterance = null;
    this.#preRoll = [];
    this.#loudFrames = 0;
    if (wasTalking) this.#events.onTalking?.(false);
  }

  #waitForSpeech(frame: Samples, level: number, threshold: number): void {
    const frameMs = millisecondsOf(frame, this.#rate);
    if (level < threshold) this.#floor = this.#floor * 0.95 + level * 0.05;
    this.#preRoll = withFrame(this.#preRoll, frame, frameMs, UTTERANCE.preRollMs);
    this.#loudFrames = level > threshold ? this.#loudFrames + 1 : 0;
    if (this.#loudFrames < 2) return;
    this.#utterance = { frames: this.#preRoll, speechMs: 2 * frameMs, silenceMs: 0, paused: false };
    this.#events.onTalking?.(true);
  }

  #follow(utterance: Utterance, frame: Samples, isQuiet: boolean): void {
    const frameMs = millisecondsOf(frame, this.#rate);
    utterance.frames.push(frame);
    utterance.silenceMs = isQuiet ? utterance.silenceMs + frameMs : 0;
    if (!isQuiet) {
      utterance.speechMs += frameMs;
      utterance.paused = false;
    }

    const { frames, silenceMs, speechMs, paused } = utterance;
    const isSpeech = speechMs >= UTTERANCE.minSpeechMs;
    if (silenceMs >= UTTERANCE.endSilenceMs || frames.length * frameMs >= UTTERANCE.maxSpeechMs) {
      this.reset();
      if (isSpeech) this.#events.onUtterance(joinSamples(frames), paused, silenceMs);
    } else if (isSpeech && !paused && silenceMs >= UTTERANCE.pauseMs) {
      utterance.paused = true;
      this.#events.onPause?.(joinSamples(frames));
    }
  }
}

/** Tells the owner talking over the vorl from a cough, and from the vorl's own voice in the room. */
class BargeInDetector {
  #floor = BARGE_IN.startFloor;
  #loudMs = 0;

  /** Whether the owner has just barged in. */
  push(frame: Samples, frameMs: number): boolean {
    const level = rms(frame);
    if (level <= Math.max(BARGE_IN.minLevel, this.#floor * BARGE_IN.factor)) {
      this.#loudMs = Math.max(0, this.#loudMs - 2 * frameMs);
      this.#floor = this.#floor * 0.97 + level * 0.03;
      return false;
    }
    this.#loudMs += frameMs;
    if (this.#loudMs < BARGE_IN.needMs) return false;
    this.reset();
    return true;
  }

  reset(): void {
    this.#loudMs = 0;
  }
}

export interface ListeningFlags {
  /** The vorl speaks, or is about to. */
  held: boolean;
  muted: boolean;
  /** The owner may talk over the vorl. */
  interruptible: boolean;
}

/** Decides for each frame whether it counts as the owner's turn. */
export class BargeInGate {
  readonly #rate: number;
  readonly #utterances: UtteranceDetector;
  readonly #onBarge: (barging: boolean) => void;
  readonly #barge = new BargeInDetector();
  /** The last moments while the vorl speaks: a barge-in began before it is noticed. */
  #kept: Samples[] = [];
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(rate: number, utterances: UtteranceDetector, onBarge: (barging: boolean) => void) {
    this.#rate = rate;
    this.#utterances = utterances;
    this.#onBarge = onBarge;
  }

  get barging(): boolean {
    return this.#timer !== undefined;
  }

  /** Answers the level to show. */
  frame(frame: Samples, { held, muted, interruptible }: ListeningFlags): number {
    if (muted) return 0;
    if (!held || this.barging) return this.#utterances.push(frame);
    if (!interruptible) return 0;

    const frameMs = millisecondsOf(frame, this.#rate);
    this.#kept = withFrame(this.#kept, frame, frameMs, BARGE_IN.keptMs);
    if (this.#barge.push(frame, frameMs)) {
      this.#timer = setTimeout(() => this.finished(), BARGE_IN.maxMs);
      this.#onBarge(true);
      for (const kept of this.#kept.splice(0)) this.#utterances.push(kept);
    }
    return 0;
  }

  /** Ends a barge-in, if there is one. */
  finished(): void {
    if (!this.barging) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    this.#onBarge(false);
  }

  /** Forgets what was heard so far. */
  rest(): void {
    this.#kept = [];
    this.#barge.reset();
    this.#utterances.reset();
  }
}

/** What hearing models make of silence and noise. */
export function isJunkTranscript(transcript: string): boolean {
  const text = transcript.trim();
  return !/[\p{L}\p{N}]/u.test(text) || /^(?:[[(].*[\])]|thanks for watching!?|you)$/is.test(text);
}
