// The page has one engine of each kind, so that what one screen has loaded is ready for the next.

import { brainApi } from '../../../client/requests/brain.ts';
import { isCloudVoice } from '../../../client/requests/voice.ts';
import { isPhone } from '../../../kit/device/platform.ts';
import { CloudVoiceWorker, streamCloudSpeech } from './cloud-voice.ts';
import { type Engine, VoiceEngine } from './engine.ts';
import { isTestVoice, TestVoiceEngine } from './scripted-engine.ts';
import { startSpeechWorker } from './speech-helper.ts';

const scripted = new TestVoiceEngine();
const local = new VoiceEngine({ workers: startSpeechWorker });
const hosted = new VoiceEngine({
  workers: () => new CloudVoiceWorker(),
  stream: streamCloudSpeech,
  notes: ["This call uses OpenAI's voice: what you say is sent to OpenAI to be heard and answered."],
});

export function voiceEngine(cloud: boolean): Engine {
  if (isTestVoice()) return scripted;
  return cloud ? hosted : local;
}

/** Fetches the models before the first call, where they will be used and the connection can bear it. */
export async function preloadVoice(): Promise<void> {
  const { connection } = navigator as { connection?: { saveData?: boolean; effectiveType?: string } };
  const isFrugal = connection?.saveData || /^(?:slow-2g|2g|3g)$/.test(connection?.effectiveType ?? '');
  if (isFrugal || isTestVoice() || isPhone() || !('AudioWorkletNode' in window)) return;
  if (!isCloudVoice(await brainApi.cloud())) await local.preload();
}
