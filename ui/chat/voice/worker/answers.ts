// What a speech worker answers, whoever does its hearing and speaking.

import { errorMessage } from '../../../../core/foundation/text/text.ts';
import type { Samples, Sound } from '../audio/samples.ts';
import type { Heard, SpeechAnswer, ToSpeechWorker } from './messages.ts';

export interface SpeechModels {
  /** Brings the files into the browser's cache, and loads nothing into memory. */
  fetch?(): Promise<void>;
  load?(): Promise<void>;
  hear?(samples: Samples): Promise<Omit<Heard, 'error'>>;
  say?(text: string, voice: string): Promise<Sound>;
}

/** Never fails: an error is part of the answer. */
export async function answerTo(message: ToSpeechWorker, models: SpeechModels): Promise<SpeechAnswer> {
  const { id, type } = message;
  try {
    return await work(message, models);
  } catch (failure) {
    const error = errorMessage(failure) || 'No reason was given.';
    if (type === 'hear') return { type: 'heard', id, text: '', error };
    if (type === 'say') return { type: 'said', id, audio: null, rate: 0, error };
    return { type: 'done', id, error };
  }
}

async function work(message: ToSpeechWorker, models: SpeechModels): Promise<SpeechAnswer> {
  const { id, type } = message;
  switch (type) {
    case 'hear':
      if (!models.hear) throw new Error("Hearing isn't ready.");
      return { type: 'heard', id, error: null, ...(await models.hear(message.audio)) };
    case 'say': {
      if (!models.say) throw new Error("The voice isn't ready.");
      const { samples, rate } = await models.say(message.text, message.voice);
      return { type: 'said', id, audio: samples, rate, error: null };
    }
    default:
      await models[type]?.();
      return { type: 'done', id, error: null };
  }
}
