import { LogitsProcessor, LogitsProcessorList, pipeline, type Tensor } from '@huggingface/transformers';
import { HEARING_RATE, type Samples } from '../audio/samples.ts';
import type { FileProgress, Heard } from './messages.ts';
import { fetchModel, type Model } from './model-library.ts';

// An encoder hears much worse with small weights, and is the lesser half. Where the library lists files, it is the "model".
const QUICK_MODEL: Model = {
  name: 'onnx-community/moonshine-base-ONNX',
  weights: { model: 'fp32', encoder_model: 'fp32', decoder_model_merged: 'q8' },
};
const SPARE_MODEL: Model = { name: 'onnx-community/whisper-base.en', weights: 'q8' };

/** More than anybody says. The library's own limit counts whole seconds, and leaves a short "Yes" no word at all. */
const TOKENS_A_SECOND = 7;

/** English is guessed with 70 % and more, also in noise; other languages, turned into English words, with 55 % at most. */
const LEAST_CERTAINTY = 0.6;
/** Fewer words tell nothing of the language. */
const LEAST_WORDS = 3;

export const fetchFiles = (onProgress: (progress: FileProgress) => void) =>
  fetchModel(QUICK_MODEL, onProgress);

export async function load(onProgress: (progress: FileProgress) => void) {
  const open = ({ name, weights }: Model) =>
    pipeline('automatic-speech-recognition', name, { device: 'wasm', dtype: weights });
  // When the download breaks, the library tries again to get what is missing. Only then the spare is taken.
  await fetchFiles(onProgress).catch((error) => console.warn('[voice]', error));
  const recognise = await open(QUICK_MODEL).catch(() => open(SPARE_MODEL));

  return async function hear(samples: Samples): Promise<Omit<Heard, 'error'>> {
    const seconds = Math.ceil(samples.length / HEARING_RATE);
    const certainty = new Certainty();
    const watching = new LogitsProcessorList();
    watching.push(certainty);
    const options = { max_new_tokens: (seconds + 1) * TOKENS_A_SECOND, logits_processor: watching };
    const [heard] = [await recognise(samples, options)].flat();
    // It learned from old books.
    const text = (heard?.text ?? '').trim().replace(/\b(to)-(day|morrow|night)\b/gi, '$1$2');
    return { text, isForeign: text.split(/\s+/).length >= LEAST_WORDS && certainty.mean < LEAST_CERTAINTY };
  };
}

/** Watches how sure a model is of the words that it picks. */
class Certainty extends LogitsProcessor {
  #logarithms = 0;
  #steps = 0;

  /** From 0 to 1. */
  get mean(): number {
    return Math.exp(this.#logarithms / Math.max(1, this.#steps));
  }

  override _call(_words: bigint[][], scores: Tensor): Tensor {
    const values = scores.data as Float32Array;
    const best = values.reduce((most, value) => Math.max(most, value));
    this.#logarithms -= Math.log(values.reduce((sum, value) => sum + Math.exp(value - best), 0));
    this.#steps++;
    return scores;
  }
}
