// Only the models' weights come from outside. The code that runs them is part of our own build.

import { env, type ProgressInfo } from '@huggingface/transformers';
// The package exports neither file by name.
import mjs from '../../../../node_modules/@huggingface/transformers/dist/ort-wasm-simd-threaded.jsep.mjs?url';
import wasm from '../../../../node_modules/@huggingface/transformers/dist/ort-wasm-simd-threaded.jsep.wasm?url';
import type { FileProgress } from './messages.ts';

env.allowLocalModels = false;
env.remoteHost = import.meta.env.VITE_KELVO_MODELS_URL || env.remoteHost;
if (env.backends.onnx.wasm) env.backends.onnx.wasm.wasmPaths = { mjs, wasm };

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
