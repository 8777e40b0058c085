// Turns a whole recording into words.

import { recall } from '../../../kit/device/remembered.ts';
import { pause } from '../../../kit/timers.ts';
import { HEARING_RATE, rms, type Samples } from '../audio/samples.ts';
import { CloudVoiceWorker } from '../engine/cloud-voice.ts';
import { isTestVoice, scriptedDownload } from '../engine/scripted-engine.ts';
import { Downloads, SpeechHelper, type SpeechWorker, startSpeechWorker } from '../engine/speech-helper.ts';

/** How long the model stays in memory after a hearing. */
const HEARING_IDLE_MS = 120_000;

/** The models hear no more than half a minute at once. */
const PIECE = 25 * HEARING_RATE;
/**
 * The stretch at the end of a piece that is searched for a quiet moment, 4 seconds in samples.
 */
const LOOK_BACK = 4 * HEARING_RATE;
/**
 * A tenth of a second, over which loudness is measured.
 */
const WINDOW = HEARING_RATE / 10;

export interface Hearing {
  prepare(onProgress?: (progress: number) => void): Promise<void>;
  hear(samples: Samples): Promise<string>;
}

export class HearingClient implements Hearing {
  readonly #helper: SpeechHelper;
  readonly #isLocal: boolean;
  #releaseTimer: ReturnType<typeof setTimeout> | undefined;
  /** How many recordings are being heard. */
  #busy = 0;

  constructor(start: () => SpeechWorker, { isLocal }: { isLocal: boolean }) {
    this.#helper = new SpeechHelper(start, 'The hearing helper stopped.');
    this.#isLocal = isLocal;
  }

  async prepare(onProgress?: (progress: number) => void): Promise<void> {
    const downloads = new Downloads();
    // `load` answers with its error instead of throwing, so it is turned into a throw below.
    const error = await this.#use(() => this.#helper.load((file) => onProgress?.(downloads.add(file))));
    if (error) throw new Error(error);
    onProgress?.(1);
  }

  hear(samples: Samples): Promise<string> {
    // `prepare` counts itself as well, so the count goes from 1 to 2 and back to 1. It never
    // reaches 0 between loading and hearing, and no release is scheduled there.
    return this.#use(async () => {
      await this.prepare();
      const texts: string[] = [];
      for (const piece of this.#isLocal ? cutAtQuietMoments(samples) : [samples]) {
        // The worker keeps what it is given, and the recording is still needed.
        const { text, error } = await this.#helper.hear(piece.slice());
        // A model that failed once fails from then on: another try needs a new worker.
        if (error && this.#isLocal) this.#helper.release(error);
        // One failed piece fails the whole recording; the texts before it are not returned.
        if (error) throw new Error(error);
        texts.push(text.trim());
      }
      return texts.filter(Boolean).join(' ');
    });
  }

  /**
   * Keeps the model in memory while any work runs. The last one to finish, even by failing, starts
   * the countdown, and new work stops it.
   */
  async #use<Result>(work: () => Promise<Result>): Promise<Result> {
    clearTimeout(this.#releaseTimer);
    this.#busy++;
    try {
      return await work();
    } finally {
      if (--this.#busy === 0 && this.#isLocal)
        this.#releaseTimer = setTimeout(() => this.#helper.release(), HEARING_IDLE_MS);
    }
  }
}

/**
 * Cuts a long recording where it is quietest, so that a cut is less likely to split a word. The
 * pieces are views of the same samples, in order and without gaps.
 */
function cutAtQuietMoments(samples: Samples): Samples[] {
  if (samples.length <= PIECE) return [samples];
  let quietest = { loudness: Number.POSITIVE_INFINITY, cut: PIECE };
  // Windows overlap by half. In seconds, they start at 21.00, 21.05 and so on up to 24.90.
  for (let start = PIECE - LOOK_BACK; start + WINDOW <= PIECE; start += WINDOW / 2) {
    const loudness = rms(samples.subarray(start, start + WINDOW));
    // Cuts in the middle of the window: 22.00 to 22.10 gives 22.05. Of equally quiet windows the
    // first wins, so pure silence is cut at 21.05.
    if (loudness < quietest.loudness) quietest = { loudness, cut: start + WINDOW / 2 };
  }
  // Each cut takes at least 21 seconds off, so this comes to an end: a minute becomes three
  // pieces.
  return [samples.subarray(0, quietest.cut), ...cutAtQuietMoments(samples.subarray(quietest.cut))];
}

const local = new HearingClient(() => startSpeechWorker('hear'), { isLocal: true });
const hosted = new HearingClient(() => new CloudVoiceWorker(), { isLocal: false });
const scripted: Hearing = {
  prepare: scriptedDownload,
  async hear() {
    await pause(300);
    return recall('kelvo.testTranscript') || 'Remember to call the dentist on Thursday.';
  },
};

export function getHearingClient(cloud: boolean): Hearing {
  // Test mode goes before the choice of cloud or local.
  if (isTestVoice()) return scripted;
  return cloud ? hosted : local;
}
