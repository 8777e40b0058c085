// Hears or speaks, as the worker's name says, one message after the other and away from the page's thread.

import { answerTo, type SpeechModels } from './answers.ts';
import type { FileProgress, FromSpeechWorker, ToSpeechWorker } from './messages.ts';

function post(message: FromSpeechWorker): void {
  const transfer = message.type === 'said' && message.audio ? [message.audio.buffer] : [];
  self.postMessage(message, { transfer });
}

const onProgress = (progress: FileProgress) => post({ type: 'progress', ...progress });

const models: SpeechModels =
  self.name === 'hear'
    ? {
        fetch: async () => (await import('./hearing-model.ts')).fetchFiles(onProgress),
        async load() {
          models.hear ??= await (await import('./hearing-model.ts')).load(onProgress);
        },
      }
    : {
        fetch: async () => (await import('./speaking-model.ts')).fetchFiles(onProgress),
        async load() {
          models.say ??= await (await import('./speaking-model.ts')).load(onProgress);
        },
      };

/** Takes over from the worker's first script, with what has arrived since. */
export function answerAll(queued: ToSpeechWorker[]): void {
  let last = Promise.resolve();
  const answer = (message: ToSpeechWorker) => {
    last = last.then(() => answerTo(message, models)).then(post);
  };
  queued.forEach(answer);
  self.onmessage = ({ data }) => answer(data);
}
