// What a speech worker answers, whoever does its hearing and speaking.

import { errorMessage } from '../../../../core/foundation/text/text.ts';
import { HEARING_RATE, type Samples, type Sound } from '../audio/samples.ts';
import type { FromSpeechWorker, ToSpeechWorker } from './messages.ts';

export interface SpeechModels {
  load?(): Promise<void>;
  hear?(samples: Samples): Promise<string>;
  say?(text: string, voice: string): Promise<Sound>;
}

/** Never fails: an error is part of the answer. */
export async function answerTo(message: ToSpeechWorker, models: SpeechModels): Promise<FromSpeechWorker> {
  try {
    return await work(message, models);
  } catch (failure) {
    const error = errorMessage(failure) || 'No reason was given.';
    if (message.type === 'load') return { type: 'ready', error };
    if (message.type === 'hear') return { type: 'heard', id: message.id, text: '', error };
    if (message.type === 'say') return { type: 'said', id: message.id, audio: null, rate: 0, error };
    return { type: 'warmed', id: message.id };
  }
}

async function work(message: ToSpeechWorker, { load, hear, say }: SpeechModels): Promise<FromSpeechWorker> {
  switch (message.type) {
    case 'load':
      await load?.();
      return { type: 'ready', error: null };
    // A model's first run is its slowest.
    case 'warm':
      await hear?.(new Float32Array(HEARING_RATE));
      await say?.('Hello.', message.voice ?? '');
      return { type: 'warmed', id: message.id };
    case 'hear':
      if (!hear) throw new Error("Hearing isn't ready.");
      return { type: 'heard', id: message.id, text: await hear(message.audio), error: null };
    case 'say': {
      if (!say) throw new Error("The voice isn't ready.");
      const { samples, rate } = await say(message.text, message.voice);
      return { type: 'said', id: message.id, audio: samples, rate, error: null };
    }
  }
}
