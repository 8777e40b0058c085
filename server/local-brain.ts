// The brain that Ollama runs on this computer: which one it is, and the download of another.

import type { ModelSetup } from '../api/routes/local-brain.ts';
import type { Store } from '../core/foundation/storage/store.ts';
import { OllamaManager } from '../core/models/local/ollama.ts';
import { DOWNLOAD_STOPPED, type PullProgress } from '../core/models/local/ollama-download.ts';
import type { ModelProvider } from '../core/models/model.ts';
import type { ModelConfig } from '../core/runtime/start-up/config.ts';

const MODEL = 'settings.localModel';
/** The brain whose download has begun and not ended well. */
const UNFINISHED = 'settings.localDownload';

/** Puts the brain that the owner chose back in use. Nothing where the brain isn't Ollama's. */
export function restoreLocalBrain(
  { provider, baseURL }: ModelConfig,
  { store, router }: { store: Store; router: { local: ModelProvider } },
): ModelSetup | undefined {
  if (provider !== 'ollama') return undefined;
  const brain = router.local;
  const ollama = new OllamaManager(baseURL);
  brain.setModel?.(store.getKv(MODEL) ?? brain.model);

  return {
    current: () => brain.model,
    use(model) {
      const before = brain.model;
      store.setKv(MODEL, model);
      if (ollama.progress()?.done !== false) store.deleteKv(UNFINISHED);
      brain.setModel?.(model);
      // Two brains rarely fit into the memory together.
      if (model !== before) void ollama.unload(before);
    },
    ollama: {
      status: () => ollama.status(),
      processor: (model) => ollama.processor(model),
      progress: () => ollama.progress() ?? cutOff(store.getKv(UNFINISHED)),
      pull: (model, onDone) => store.setKv(UNFINISHED, ollama.pull(model, onDone).model),
      cancel() {
        ollama.cancel();
        store.deleteKv(UNFINISHED);
      },
    },
  };
}

/** A download ends with Kelvo. Ollama keeps what has arrived, so the next try goes on from there. */
function cutOff(model: string | null): PullProgress | null {
  if (!model) return null;
  return { model, status: 'stopped', completedBytes: 0, totalBytes: 0, done: true, error: DOWNLOAD_STOPPED };
}
