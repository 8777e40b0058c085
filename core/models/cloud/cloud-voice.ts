// Hearing and speaking through the cloud service in use.

import type { Clock } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { OpenAIVoice } from '../../foundation/vocabulary/voices.ts';
import { SPEECH_PRICES } from '../prices.ts';
import type { ModelRouter } from '../router.ts';
import { serverWords } from '../wire/server-words.ts';
import type { CloudAccess, CloudChoice } from './cloud-choice.ts';
import type { CloudServices } from './cloud-service.ts';
import { hostedReason, SERVICE_NAMES } from './cloud-trouble.ts';

const TRANSCRIBE_MODEL = 'gpt-4o-mini-transcribe';
const SPEECH_MODEL = 'gpt-4o-mini-tts';
const SPEECH_STYLE =
  'Speak like a warm, relaxed friend on the phone: natural pace, short pauses, real feeling, no announcer voice.';

/** Recordings are WAV files of 16,000 two-byte samples a second. */
const WAV_HEADER_BYTES = 44;
/**
 * A second takes 32,000 bytes, so a minute takes 1,920,000. A recording of 320,044 bytes, less its
 * header of 44, comes to 320,000 / 1,920,000, a sixth of a minute.
 */
const WAV_BYTES_A_MINUTE = 32_000 * 60;

/**
 * The choice and the services are the same objects that the cloud setup works with, so a key or a
 * voice switch changed there holds from the next request here.
 */
export interface CloudVoiceOptions {
  store: Store;
  clock: Clock;
  router: ModelRouter;
  choice: CloudChoice;
  services: CloudServices;
}

export class CloudVoice {
  readonly #needs: CloudVoiceOptions;

  constructor(options: CloudVoiceOptions) {
    this.#needs = options;
  }

  /** The words in a recording; "" when there are none. */
  async transcribe(bytes: Uint8Array, type: string): Promise<string> {
    // The access is read once and used for both the request and the charge. A key that changes
    // while the answer is on its way can't move the cost to another service.
    const access = this.#requireVoice();
    const form = new FormData();
    form.set('file', new Blob([bytes as Uint8Array<ArrayBuffer>], { type }), 'speech.wav');
    // Only the own key names a model; the hosted service is sent the recording and the wanted
    // answer format alone.
    if (access.service === 'own') form.set('model', TRANSCRIBE_MODEL);
    form.set('response_format', 'json');

    const answer = await this.#post(access, '/audio/transcriptions', form, 'hear that');
    const heard = (await answer.json()) as { text?: unknown } | null;
    // The length comes from the size of the file and not from the answer, so a recording without
    // words is charged too. Anything shorter than the header counts as zero minutes rather than
    // less.
    const minutes = Math.max(0, bytes.length - WAV_HEADER_BYTES) / WAV_BYTES_A_MINUTE;
    this.#charge(access, TRANSCRIBE_MODEL, minutes * SPEECH_PRICES.transcribePerMinuteUsd);
    return typeof heard?.text === 'string' ? heard.text.trim() : '';
  }

  /** The text as sound, which streams in while it is made. */
  async speak(
    text: string,
    voice: OpenAIVoice,
    accent?: 'American' | 'British',
    format: 'wav' | 'pcm' = 'wav',
  ): Promise<{ stream: ReadableStream<Uint8Array>; type: string }> {
    const access = this.#requireVoice();
    const instructions = accent ? `${SPEECH_STYLE} Use a ${accent} English accent.` : SPEECH_STYLE;
    // The two services take the sound format under different field names, and only the own key
    // names its model.
    const how = access.service === 'own' ? { model: SPEECH_MODEL, response_format: format } : { format };
    const body = JSON.stringify({ voice, input: text, instructions, ...how });

    const answer = await this.#post(access, '/audio/speech', body, 'say that');
    // An accepted answer can still come without a body. Then there is nothing to stream, so it
    // fails here, before anything is charged.
    if (!answer.body) throw new RuntimeError(await voiceErrorText(answer, access, 'say that'));
    // The whole text is charged as soon as the answer starts, by its length in characters, because
    // the stream is handed on unread. A listener who stops halfway changes nothing in the record.
    this.#charge(access, SPEECH_MODEL, (text.length * SPEECH_PRICES.speakPerMillionCharsUsd) / 1_000_000);
    return { stream: answer.body, type: answer.headers.get('content-type') ?? `audio/${format}` };
  }

  /** Opens the connection ahead of a call. If that fails, the call's first request will say so. */
  async warmVoice(): Promise<void> {
    const { choice, services } = this.#needs;
    if (choice.service() !== 'vorls' || !choice.isOn('voice')) return;
    // The empty answer is still read to its end, since a connection is free for the next request
    // only after that. A failure or a wait of over five seconds ends quietly.
    await services
      .send('vorls', '/models', { method: 'OPTIONS' }, 5_000)
      .then((answer) => answer.arrayBuffer())
      .catch(() => undefined);
  }

  #requireVoice(): CloudAccess {
    const { choice, router } = this.#needs;
    const access = choice.isOn('voice') && choice.access();
    if (!access) throw new RuntimeError("OpenAI's voice isn't turned on.");
    // The hosted service skips this check, as its use isn't charged here. For the own key it is
    // enough that something is left; the cost of the coming request isn't estimated.
    if (access.service === 'own' && router.budget().remainingUsd <= 0)
      throw new RuntimeError("This month's budget is used up. Raise it in Settings to keep talking.");
    return access;
  }

  async #post(access: CloudAccess, path: string, body: FormData | string, verb: string): Promise<Response> {
    const { service, secret } = access;
    // A form gets no content type here, because its header has to carry the boundary that is made
    // when the form is encoded. Spreading false adds no header.
    const headers = {
      authorization: `Bearer ${secret}`,
      ...(typeof body === 'string' && { 'content-type': 'application/json' }),
    };
    const answer = await this.#needs.services
      .send(service, path, { method: 'POST', headers, body }, 30_000)
      .catch((error) => {
        throw new RuntimeError(serverWords(error, secret));
      });
    if (!answer.ok) throw new RuntimeError(await voiceErrorText(answer, access, verb));
    return answer;
  }

  /** Only the own key is paid by use. */
  #charge({ service }: CloudAccess, model: string, costUsd: number): void {
    if (service !== 'own') return;
    const { store, clock } = this.#needs;
    // Speech is priced by minutes or characters, so the token counts stay zero and the cost
    // carries the whole use.
    store.insertUsage({
      id: newId('use'),
      vorlId: null,
      taskId: null,
      job: 'voice',
      provider: 'openai',
      model,
      inputTokens: 0,
      outputTokens: 0,
      costUsd,
      createdAt: clock.now().toISOString(),
    });
  }
}

/**
 * Reads the body, which can be done only once, so it is called just where the answer is given up.
 * The hosted service's own sentence wins if there is one; otherwise a 429 for an own key reads
 * "OpenAI couldn't hear that (429)."
 */
async function voiceErrorText(answer: Response, { service, secret }: CloudAccess, verb: string) {
  const { message } = await hostedReason(answer, secret);
  return (service === 'vorls' && message) || `${SERVICE_NAMES[service]} couldn't ${verb} (${answer.status}).`;
}
