// Turns a recorded note into words.

import { recall } from '../../../kit/device/remembered.ts';
import { pause } from '../../../kit/timers.ts';
import { HEARING_RATE, rms, type Samples } from '../audio/samples.ts';
import { CloudVoiceWorker } from '../engine/cloud-voice.ts';
import { isTestVoice, scriptedDownload } from '../engine/scripted-engine.ts';
import { Downloads, localEars, SpeechHelper } from '../engine/speech-helper.ts';

/** The models hear no more than half a minute at once. */
const PIECE = 25 * HEARING_RATE;
/**
 * A cut is looked for in the last 4 seconds of a piece, so a piece that is cut off lasts between
 * 21 and 25 seconds.
 */
const LOOK_BACK = 4 * HEARING_RATE;
/**
 * A tenth of a second, over which loudness is measured.
 */
const WINDOW = HEARING_RATE / 10;

export interface HeardWords {
  text: string;
  /** What was said isn't English, so the text is nonsense. */
  isForeign: boolean;
}

/**
 * The note pipeline awaits `prepare` before each `hear`. Both report failure by throwing.
 */
export interface Hearing {
  prepare(onProgress?: (progress: number) => void): Promise<void>;
  hear(samples: Samples): Promise<HeardWords>;
}

export class NoteHearing implements Hearing {
  readonly #ears: SpeechHelper;
  readonly #cut: (samples: Samples) => Samples[];

  constructor(ears: SpeechHelper, cut = cutAtQuietMoments) {
    this.#ears = ears;
    this.#cut = cut;
  }

  async prepare(onProgress?: (progress: number) => void): Promise<void> {
    const downloads = new Downloads();
    // Progress of the files is added up into one number. The final 1 is told only after loading
    // went well.
    const error = await this.#ears.load((file) => onProgress?.(downloads.add(file)));
    if (error) throw new Error(error);
    onProgress?.(1);
  }

  async hear(samples: Samples): Promise<HeardWords> {
    const heard: HeardWords[] = [];
    // Pieces are heard one after another, which keeps the words in order. One failing piece fails
    // the whole note, and pieces without words leave no gap in the text.
    for (const piece of this.#cut(samples)) {
      // The worker keeps what it is given, and the recording is still needed.
      const { text, error, isForeign = false } = await this.#ears.hear(piece.slice());
      if (error) throw new Error(error);
      if (text.trim()) heard.push({ text: text.trim(), isForeign });
    }
    // One piece in English is enough for the note not to be foreign. Without any words it isn't
    // foreign either, as `every` alone would say of an empty list.
    return {
      text: heard.map(({ text }) => text).join(' '),
      isForeign: heard.length > 0 && heard.every(({ isForeign }) => isForeign),
    };
  }
}

function cutAtQuietMoments(samples: Samples): Samples[] {
  if (samples.length <= PIECE) return [samples];
  let quietest = { loudness: Number.POSITIVE_INFINITY, cut: PIECE };
  // Windows overlap by half, and the cut falls in the middle of the quietest: one that starts at
  // 23 s cuts at 23.05 s. Among equally quiet ones the first wins.
  for (let start = PIECE - LOOK_BACK; start + WINDOW <= PIECE; start += WINDOW / 2) {
    const loudness = rms(samples.subarray(start, start + WINDOW));
    if (loudness < quietest.loudness) quietest = { loudness, cut: start + WINDOW / 2 };
  }
  // The rest is cut in the same way. It is shorter by at least 21 seconds each time, so this ends.
  // The pieces are views of the same samples, not copies.
  return [samples.subarray(0, quietest.cut), ...cutAtQuietMoments(samples.subarray(quietest.cut))];
}

const local = new NoteHearing(localEars);
/**
 * The hosted voice gets the recording whole, in a single piece.
 */
const hosted = new NoteHearing(new SpeechHelper(() => new CloudVoiceWorker()), (samples) => [samples]);
const scripted: Hearing = {
  prepare: scriptedDownload,
  async hear() {
    await pause(300);
    const text = recall('kelvo.testTranscript') || 'Remember to call the dentist on Thursday.';
    return { text, isForeign: false };
  },
};

/**
 * A test voice goes before the choice of cloud or local.
 */
export function noteHearing(cloud: boolean): Hearing {
  if (isTestVoice()) return scripted;
  return cloud ? hosted : local;
}
