// Only the models' weights come from outside. The code that runs them is part of our own build.

import { env, ModelRegistry } from '@huggingface/transformers';
import mjs from 'onnxruntime-web/ort-wasm-simd-threaded.mjs?url';
import wasm from 'onnxruntime-web/ort-wasm-simd-threaded.wasm?url';
import type { FileProgress } from './messages.ts';

/** More are hardly faster on an idle computer, and several times slower on a busy one: each waits for the last. */
const MOST_THREADS = 4;

env.allowLocalModels = false;
env.remoteHost = import.meta.env.VITE_KELVO_MODELS_URL || env.remoteHost;
// The browser keeps our build's files anyway.
env.useWasmCache = false;
if (env.backends.onnx.wasm) {
  env.backends.onnx.wasm.wasmPaths = { mjs, wasm };
  env.backends.onnx.wasm.numThreads = Math.min(MOST_THREADS, navigator.hardwareConcurrency);
}

export type Weights = 'fp32' | 'q8';

export interface Model {
  name: string;
  /** The small ones run on any processor. A model of several parts may need better ones for some. */
  weights: Weights | Record<string, Weights>;
}

/** Brings what is missing into the cache in which the library looks first. A page over plain HTTP has none. */
export async function fetchModel({ name, weights }: Model, onProgress: (progress: FileProgress) => void) {
  const cache = await globalThis.caches?.open(env.cacheKey);
  if (!cache) return;
  for (const file of await ModelRegistry.get_files(name, { device: 'wasm', dtype: weights })) {
    const address = `${env.remoteHost}${name}/resolve/main/${file}`;
    if (await cache.match(address)) continue;
    const answer = await fetch(address);
    // Not every model has every file. Of one that it needs, the library says that it is missing.
    if (!answer.ok || !answer.body) continue;
    const total = Number(answer.headers.get('content-length'));
    let loaded = 0;
    const counted = new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, stream) {
        loaded += chunk.length;
        onProgress({ file: address, loaded, total: Math.max(loaded, total) });
        stream.enqueue(chunk);
      },
    });
    await cache.put(address, new Response(answer.body.pipeThrough(counted), answer));
  }
}
