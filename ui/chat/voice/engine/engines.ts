// The page has one engine of each kind, so that what one screen has loaded is ready for the next.

import { brainApi } from '../../../client/requests/brain.ts';
import { isCloudVoice } from '../../../client/requests/voice.ts';
import { isPhone } from '../../../kit/device/platform.ts';
import { CloudVoiceWorker, streamCloudSpeech } from './cloud-voice.ts';
import { type Engine, VoiceEngine } from './engine.ts';
import { isTestVoice, TestVoiceEngine } from './scripted-engine.ts';
import { localEars, localMouth, SpeechHelper } from './speech-helper.ts';

const scripted = new TestVoiceEngine();
const local = new VoiceEngine({ ears: localEars, mouth: localMouth });
const hosted = new VoiceEngine({
  ears: new SpeechHelper(() => new CloudVoiceWorker()),
  mouth: new SpeechHelper(() => new CloudVoiceWorker()),
  stream: streamCloudSpeech,
  notes: ["This call uses OpenAI's voice: what you say is sent to OpenAI to be heard and answered."],
});

export function voiceEngine(cloud: boolean): Engine {
  if (isTestVoice()) return scripted;
  return cloud ? hosted : local;
}

/** Downloads the models before the first call, where they will be used and the connection can bear it. */
export async function preloadVoice(): Promise<void> {
  const { connection } = navigator as { connection?: { saveData?: boolean; effectiveType?: string } };
  const isFrugal = connection?.saveData || /^(?:slow-2g|2g|3g)$/.test(connection?.effectiveType ?? '');
  if (isFrugal || isTestVoice() || isPhone() || !('AudioWorkletNode' in window)) return;
  if (isCloudVoice(await brainApi.cloud())) return;
  // Of several open windows, one downloads them.
  await navigator.locks.request('kelvo-speech-models', async () => {
    await localEars.fetch();
    await localMouth.fetch();
  });
}
