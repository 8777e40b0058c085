import { pipeline } from '@huggingface/transformers';
import { HEARING_RATE, type Samples } from '../audio/samples.ts';
import type { FileProgress } from './messages.ts';
import { modelOptions } from './model-library.ts';

const QUICK_MODEL = 'onnx-community/moonshine-base-ONNX';
const SPARE_MODEL = 'onnx-community/whisper-base.en';

/** More than anybody says. The library's own limit counts whole seconds, and leaves a short "Yes" no word at all. */
const TOKENS_A_SECOND = 7;

export async function load(onProgress: (progress: FileProgress) => void) {
  const options = modelOptions(onProgress);
  const open = (model: string, dtype: 'q8' | Record<string, 'fp32' | 'q8'>) =>
    pipeline<'automatic-speech-recognition'>('automatic-speech-recognition', model, { ...options, dtype });
  // An encoder hears much worse with small weights, and is the lesser half.
  const recognise = await open(QUICK_MODEL, { encoder_model: 'fp32', decoder_model_merged: 'q8' }).catch(() =>
    open(SPARE_MODEL, 'q8'),
  );

  return async function hear(samples: Samples): Promise<string> {
    const seconds = Math.ceil(samples.length / HEARING_RATE);
    const parts = [await recognise(samples, { max_new_tokens: (seconds + 1) * TOKENS_A_SECOND })].flat();
    return parts
      .map(({ text }) => text)
      .join(' ')
      .trim();
  };
}
