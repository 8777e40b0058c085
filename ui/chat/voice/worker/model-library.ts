// Only the models' weights come from outside. The code that runs them is part of our own build.

import { env, type ProgressInfo } from '@huggingface/transformers';
import mjs from 'onnxruntime-web/ort-wasm-simd-threaded.mjs?url';
import wasm from 'onnxruntime-web/ort-wasm-simd-threaded.wasm?url';
import type { FileProgress } from './messages.ts';

/** More threads than this wait for each other. */
const MOST_THREADS = 8;

env.allowLocalModels = false;
env.remoteHost = import.meta.env.VITE_KELVO_MODELS_URL || env.remoteHost;
// The browser keeps our build's files anyway.
env.useWasmCache = false;
if (env.backends.onnx.wasm) {
  env.backends.onnx.wasm.wasmPaths = { mjs, wasm };
  env.backends.onnx.wasm.numThreads = Math.min(MOST_THREADS, navigator.hardwareConcurrency);
}

/** The small weights, which run on any processor. The browser keeps them once they are downloaded. */
export function modelOptions(onProgress: (progress: FileProgress) => void) {
  return {
    device: 'wasm',
    dtype: 'q8',
    progress_callback(info: ProgressInfo) {
      if (info.status === 'progress' && info.total > 0)
        onProgress({ file: `${info.name}/${info.file}`, loaded: info.loaded, total: info.total });
    },
  } as const;
}
