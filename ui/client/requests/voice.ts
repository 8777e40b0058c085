import type { Answers } from '../../../api/answers.ts';
import type { Bodies } from '../../../api/bodies.ts';
import type { CallView, CloudView } from '../../../api/views.ts';
import { callIdOf } from '../../../core/foundation/vocabulary/cards/call-card.ts';
import type { OpenAIVoice } from '../../../core/foundation/vocabulary/voices.ts';
import { ApiError, linkTo, rawRequest, request } from '../request.ts';
import { brainApi } from './brain.ts';

interface Speech {
  text: string;
  voice: OpenAIVoice;
  accent: 'American' | 'British';
}

const LINE_RETRY_MS = 2000;

/** The core answers when the call is over. It hangs up when nobody waits for that any more: the window was closed. */
async function holdLine(id: string, callId: string): Promise<void> {
  try {
    await request('GET /api/vorls/:id/calls/:callId/line', { id, callId });
  } catch (error) {
    if (!(error instanceof ApiError)) setTimeout(holdLine, LINE_RETRY_MS, id, callId);
  }
}

/** The core's routes for calls, the hosted voice and spoken replies. */
export const voiceApi = {
  /** Lets the brain get ready while it rings. */
  warmForCall: (id: string) => request('POST /api/vorls/:id/warm', { id, call: '1' }),
  async startCall(id: string): Promise<CallView> {
    const begun = await request('POST /api/vorls/:id/calls', { id });
    void holdLine(id, callIdOf(begun.call));
    return begun;
  },
  endCall: (id: string, callId: string) => request('POST /api/vorls/:id/calls/:callId/end', { id, callId }),
  /** For a beacon, which sends no headers. */
  endCallUrl: (id: string, callId: string) => linkTo('POST /api/vorls/:id/calls/:callId/end', { id, callId }),

  warmVoice: () => request('POST /api/voice/warm'),
  async transcribe(wav: Blob): Promise<string> {
    const headers = { 'content-type': 'audio/wav' };
    const response = await rawRequest('POST /api/voice/transcribe', {}, { body: wav, headers });
    const answer: Answers['POST /api/voice/transcribe'] = await response.json();
    return answer.text;
  },
  /** Asks for bare samples, which can be played while they arrive. */
  speak: (speech: Speech, signal: AbortSignal) =>
    rawRequest(
      'POST /api/voice/speak',
      {},
      {
        body: JSON.stringify({ ...speech, format: 'pcm' } satisfies Bodies['POST /api/voice/speak']),
        headers: { 'content-type': 'application/json' },
        signal,
      },
    ),

  /** Of several open windows, only the one that is granted the claim records a reply. */
  claimReply: (messageId: string) => request('POST /api/messages/:id/voice/claim', { id: messageId }),
  sendReply: (messageId: string, wav: Blob, seconds: number, peaks: number[]) =>
    rawRequest(
      'POST /api/messages/:id/voice',
      { id: messageId },
      {
        body: wav,
        headers: {
          'content-type': 'audio/wav',
          'x-voice-seconds': seconds.toFixed(1),
          'x-voice-peaks': peaks.join(','),
        },
      },
    ),
  failReply: (messageId: string) => request('POST /api/messages/:id/voice/failed', { id: messageId }),
};

export const isCloudVoice = (cloud: CloudView | null): boolean => Boolean(cloud?.available && cloud.voice);

/** Whether the owner chose the hosted voice. In doubt, nothing leaves the computer. */
export const cloudVoiceOn = (): Promise<boolean> => brainApi.cloud().then(isCloudVoice, () => false);
