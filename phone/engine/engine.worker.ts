// The worker's first script. It only holds what arrives until the engine's code has loaded.

import type { EngineMessage, HostMessage } from '../messages.ts';

const scope = globalThis as { __vorlsEntry?: true };

// Some web views run this script a second time when a piece of the engine imports from it.
if (!scope.__vorlsEntry) {
  scope.__vorlsEntry = true;
  const queued: EngineMessage[] = [];
  self.onmessage = ({ data }) => queued.push(data);
  import('./engine.ts').then(
    ({ run }) => run(queued),
    (error) =>
      self.postMessage({
        t: 'failed',
        error: `The engine's code didn't load. ${error}`,
      } satisfies HostMessage),
  );
}
