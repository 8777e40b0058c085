// The hosted voice, reached through the core.

import { openAIVoiceFor } from '../../../../core/foundation/vocabulary/voices.ts';
import { voiceApi } from '../../../client/requests/voice.ts';
import { errorText } from '../../../kit/actions/refusal.ts';
import { decodeWav, encodeWav, pcmChunks, type Sound } from '../audio/samples.ts';
import { answerTo, type SpeechModels } from '../worker/answers.ts';
import type { ToSpeechWorker } from '../worker/messages.ts';
import type { SpeechWorker } from './speech-helper.ts';

/**
 * Raw samples carry no header that tells their rate, so it has to be known here.
 */
const PCM_STREAM_RATE = 24_000;

/** A text as sound, while it is being made. */
export async function* streamCloudSpeech(text: string, voiceId: string, signal: AbortSignal) {
  const answer = await voiceApi.speak({ text, ...openAIVoiceFor(voiceId) }, signal);
  if (!answer.body) throw new Error('The voice sent nothing.');
  // Raw PCM is passed on chunk by chunk as it arrives. With another content type, or none, the
  // whole answer is awaited, decoded as WAV and yielded as one sound.
  if (!/pcm|l16/i.test(answer.headers.get('content-type') ?? '')) yield await soundOf(answer);
  else for await (const samples of pcmChunks(answer.body)) yield { samples, rate: PCM_STREAM_RATE };
}

async function soundOf(answer: Response): Promise<Sound> {
  const sound = decodeWav(await answer.arrayBuffer());
  // A file that decodes but holds no samples is refused too.
  if (!sound?.samples.length) throw new Error("OpenAI sent audio that can't be played.");
  return sound;
}

/**
 * It can hear but has no way to say, since speech takes the streaming path above.
 */
const HOSTED: SpeechModels = {
  async hear(samples) {
    // The samples travel as a WAV file, and a failed request is thrown again with the wording
    // meant for the owner.
    const text = await voiceApi.transcribe(encodeWav(samples)).catch((error) => {
      throw new Error(errorText(error));
    });
    return { text };
  },
};

/** Hears like a speech worker, and several recordings side by side. Its speech is streamed instead. */
export class CloudVoiceWorker implements SpeechWorker {
  onmessage: SpeechWorker['onmessage'] = null;
  onerror = null;

  postMessage(message: ToSpeechWorker): void {
    // Nothing is queued, so answers come in the order they are finished. The handler is looked up
    // when an answer is there, not when the message is posted.
    void answerTo(message, HOSTED).then((data) => this.onmessage?.(new MessageEvent('message', { data })));
  }

  /**
   * Requests under way aren't cancelled, but their answers then find no handler.
   */
  terminate(): void {
    this.onmessage = null;
  }
}
