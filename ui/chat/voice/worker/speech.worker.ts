// Hears or speaks, as its name says, one message after the other and away from the page's thread.

import { answerTo, type SpeechModels } from './answers.ts';
import type { FileProgress, FromSpeechWorker, ToSpeechWorker } from './messages.ts';

function post(message: FromSpeechWorker): void {
  const transfer = message.type === 'said' && message.audio ? [message.audio.buffer] : [];
  self.postMessage(message, { transfer });
}

const onProgress = (progress: FileProgress) => post({ type: 'progress', ...progress });

const models: SpeechModels = {
  async load() {
    if (self.name === 'hear') models.hear ??= await (await import('./hearing-model.ts')).load(onProgress);
    else models.say ??= await (await import('./speaking-model.ts')).load(onProgress);
  },
};

let last = Promise.resolve();
self.onmessage = ({ data }: MessageEvent<ToSpeechWorker>) => {
  last = last.then(() => answerTo(data, models)).then(post);
};
