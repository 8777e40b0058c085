import {
  type Microphone,
  microphoneTrouble,
  NO_MICROPHONE,
  openMicrophone,
} from '../audio/microphone-tap.ts';
import { HEARING_RATE, joinSamples, resample, rms, type Samples, shownLevel } from '../audio/samples.ts';

export const LONGEST_NOTE_SECONDS = 120;

/** How a recording stands. */
export interface Meter {
  seconds: number;
  /** From 0 to 1. */
  level: number;
}

/** Has the microphone from `start` until `stop`, or until the note is as long as it can be. */
export class VoiceNoteRecorder {
  readonly #context = new AudioContext();
  readonly #frames: Samples[] = [];
  #microphone: Microphone | null = null;
  #isStopped = false;

  /** Fails with the browser's error. */
  async start(onMeter: (meter: Meter) => void, onLost: () => void): Promise<void> {
    const onFrame = (frame: Samples) => {
      const seconds = (this.#frames.push(frame) * frame.length) / this.#context.sampleRate;
      if (seconds < LONGEST_NOTE_SECONDS) return onMeter({ seconds, level: shownLevel(rms(frame)) });
      this.#close();
      onMeter({ seconds: LONGEST_NOTE_SECONDS, level: 0 });
    };
    try {
      this.#microphone = await openMicrophone(this.#context, { onFrame, onLost });
    } finally {
      if (!this.#microphone || this.#isStopped) this.#close();
    }
  }

  /** Answers what was recorded, at the rate of hearing. */
  stop(): Samples {
    this.#close();
    const samples = resample(joinSamples(this.#frames.splice(0)), this.#context.sampleRate);
    return samples.slice(0, LONGEST_NOTE_SECONDS * HEARING_RATE);
  }

  #close(): void {
    this.#microphone?.close();
    this.#microphone = null;
    if (!this.#isStopped) void this.#context.close();
    this.#isStopped = true;
  }
}

export function micErrorText(error: unknown): string {
  return {
    refused: "Vorls can't use your microphone. Allow it in your browser's site settings, then try again.",
    missing: NO_MICROPHONE,
    other: "Couldn't start recording. Check your microphone and try again.",
  }[microphoneTrouble(error) ?? 'other'];
}
