// The worker's first script. It gives nothing away: Safari's engine runs it once more for a piece that imports from it.

import type { SpeechAnswer, ToSpeechWorker } from './messages.ts';

const queued: ToSpeechWorker[] = [];
self.onmessage = ({ data }) => queued.push(data);

import('./speech.ts').then(
  ({ answerAll }) => answerAll(queued),
  (failure) => {
    const fail = ({ id }: ToSpeechWorker) =>
      self.postMessage({ type: 'done', id, error: `${failure}` } satisfies SpeechAnswer);
    queued.forEach(fail);
    self.onmessage = ({ data }) => fail(data);
  },
);
