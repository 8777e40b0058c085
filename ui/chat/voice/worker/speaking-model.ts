import { KokoroTTS } from 'kokoro-js';
import { isVoice, type VoiceId } from '../../../../core/foundation/vocabulary/voices.ts';
import type { Samples, Sound } from '../audio/samples.ts';
import type { FileProgress } from './messages.ts';
import { fetchModel } from './model-library.ts';

const MODEL = 'onnx-community/Kokoro-82M-v1.0-ONNX';
const WEIGHTS = 'q8';

const KEPT_SECONDS = { before: 0.05, behind: 0.2 };

/** The files of `VORL_VOICES`, which come with the package. */
const VOICE_FILES = import.meta.glob<string>(
  '../../../../node_modules/kokoro-js/voices/{af_heart,af_bella,af_nicole,af_sarah,am_michael,am_puck,am_fenrir,bf_emma,bm_george,bm_fable}.bin',
  { query: '?url', import: 'default', eager: true, exhaustive: true },
);

export const fetchFiles = (onProgress: (progress: FileProgress) => void) =>
  fetchModel({ name: MODEL, weights: WEIGHTS }, onProgress);

export async function load(onProgress: (progress: FileProgress) => void) {
  // What couldn't be fetched or kept, the library tries to get itself.
  await fetchFiles(onProgress).catch((error) => console.warn('[voice]', error));
  const model = await KokoroTTS.from_pretrained(MODEL, { device: 'wasm', dtype: WEIGHTS });

  return async function say(text: string, voiceId: string): Promise<Sound> {
    const voice = isVoice(voiceId) ? voiceId : 'af_heart';
    await keepVoice(voice);
    const { data, sampling_rate } = await model.generate(text, { voice });
    return { samples: withoutSilence(new Float32Array(data), sampling_rate), rate: sampling_rate };
  };
}

/** The model puts a third of a second before each text and half a second behind it, which would part all clauses. */
function withoutSilence(samples: Samples, rate: number): Samples {
  const isSound = (sample: number) => Math.abs(sample) > 0.01;
  const start = Math.max(0, samples.findIndex(isSound) - KEPT_SECONDS.before * rate);
  return samples.slice(start, samples.findLastIndex(isSound) + KEPT_SECONDS.behind * rate);
}

/** The library fetches a voice from a fixed address, unless it finds it in this cache under that address. */
async function keepVoice(voice: VoiceId): Promise<void> {
  const address = `https://huggingface.co/${MODEL}/resolve/main/voices/${voice}.bin`;
  const file = Object.entries(VOICE_FILES).find(([path]) => path.endsWith(`/${voice}.bin`))?.[1];
  // A page that came over plain HTTP has no caches.
  const cache = await globalThis.caches?.open('kokoro-voices');
  if (!cache || !file || (await cache.match(address))) return;
  const answer = await fetch(file);
  if (!answer.ok) throw new Error("The voice's file couldn't be loaded.");
  await cache.put(address, new Response(await answer.arrayBuffer()));
}
