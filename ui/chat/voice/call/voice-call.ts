// One call, from getting the voice ready to hanging up.

import { callIdOf } from '../../../../core/foundation/vocabulary/cards/call-card.ts';
import type { Vorl } from '../../../../core/foundation/vocabulary/records.ts';
import { voiceOf } from '../../../../core/foundation/vocabulary/voices.ts';
import { cloudVoiceOn, voiceApi } from '../../../client/requests/voice.ts';
import { transport } from '../../../client/transport.ts';
import { recall, remember } from '../../../kit/device/remembered.ts';
import { microphoneTrouble, NO_MICROPHONE } from '../audio/microphone-tap.ts';
import { audioOutput, setSound } from '../audio/playback.ts';
import type { Ring } from '../audio/tones.ts';
import type { Engine } from '../engine/engine.ts';
import { voiceEngine } from '../engine/engines.ts';
import { isTestVoice } from '../engine/scripted-engine.ts';
import type { ListeningHandlers } from '../hearing/listening.ts';
import { voiceErrorText } from '../voice-words.ts';
import { CallTalk, type LiveChat, type TalkView } from './call-talk.ts';
import { shouldCloseCall } from './call-turns.ts';
import { pickUpClick, playRing, ringCount } from './ring-tones.ts';

const BARGE_IN_KEY = 'kelvo.bargeIn';
const WARM_EVERY_MS = 3000;

export interface CallView extends TalkView {
  phase: 'setup' | 'connecting' | 'live' | 'failed';
  /** Of the download, from 0 to 1; 1 while none is known to run. */
  progress: number;
  error: string;
  /** On the clock of `performance.now()`. */
  startedAt: number | null;
  /** The same as the chat's own times. */
  calledAt: string | null;
  isCloud: boolean;
  notes: string[];
  /** It was ended by the vorl, or in another window. */
  isEnding: boolean;
  hearing: boolean;
  level: number;
  muted: boolean;
  soundOn: boolean;
  interruptible: boolean;
}

export const newCallView = (): CallView => ({
  phase: 'setup',
  progress: 1,
  error: '',
  startedAt: null,
  calledAt: null,
  isCloud: false,
  notes: [],
  isEnding: false,
  hearing: false,
  level: 0,
  muted: false,
  soundOn: true,
  interruptible: recall(BARGE_IN_KEY) !== '0',
  speaking: false,
  ownerSaid: '',
  vorlSaid: '',
  speed: '',
  trouble: '',
});

interface VoiceCallOptions {
  vorl: Vorl;
  onChange(view: CallView): void;
  /** The call is over although the owner didn't hang up. */
  onEnded(): void;
}

export class VoiceCall {
  readonly #needs: VoiceCallOptions;
  #view = newCallView();
  #engine: Engine | null = null;
  #ring: Ring | null = null;
  #talk: CallTalk | null = null;
  #callId: string | null = null;
  #endingTimer: ReturnType<typeof setInterval> | undefined;
  #warmedAt = Number.NEGATIVE_INFINITY;
  #isOver = false;

  constructor(options: VoiceCallOptions) {
    this.#needs = options;
    window.addEventListener('pagehide', this.#onPageHide);
    this.#dial().catch((error) => this.#fail(error));
  }

  /** Tells the call how its chat stands. */
  follow(chat: LiveChat): void {
    if (this.#isOver || !this.#talk) return;
    this.#talk.follow(chat);
    const calls = chat.messages.filter((each) => each.kind === 'call');
    const card = calls.findLast((each) => callIdOf(each) === this.#callId);
    if (card?.data.status === 'ended' && !this.#view.isEnding) this.#windDown(this.#talk);
  }

  mute(muted: boolean): void {
    this.#engine?.mute(muted || this.#view.isEnding);
    this.#show({ muted });
  }

  setSound(soundOn: boolean): void {
    setSound(soundOn);
    this.#show({ soundOn });
  }

  setInterruptible(interruptible: boolean): void {
    remember(BARGE_IN_KEY, interruptible ? '1' : '0');
    if (this.#talk) this.#engine?.interruptible(interruptible);
    this.#show({ interruptible });
  }

  hush(): void {
    this.#engine?.hush();
  }

  /** Turns the microphone off and ends the call, however far it has come. */
  hangUp(): void {
    if (this.#isOver) return;
    this.#isOver = true;
    window.removeEventListener('pagehide', this.#onPageHide);
    clearInterval(this.#endingTimer);
    this.#ring?.stop();
    this.#talk?.end();
    this.#engine?.close();
    // Reading aloud has no switch of its own, and would stay silent.
    setSound(true);
    this.#endOnCore();
  }

  async #dial(): Promise<void> {
    const { vorl } = this.#needs;
    const voice = voiceOf(vorl);
    // It only saves time.
    voiceApi.warmForCall(vorl.id).catch(() => undefined);
    const isCloud = await cloudVoiceOn();
    if (this.#isOver) return;
    const engine = voiceEngine(isCloud);
    await engine.prepareCall((progress) => this.#show({ progress }));
    if (this.#isOver) return;

    this.#engine = engine;
    this.#show({ phase: 'connecting', isCloud });
    engine.hold(true);
    engine.rehearse(voice);
    this.#ring = playRing(audioOutput(), isTestVoice() ? 0 : ringCount());
    await Promise.all([engine.listen(this.#listeningHandlers()), this.#ring.done]);
    if (this.#isOver) return;

    const { call, greeting } = await voiceApi.startCall(vorl.id);
    const callId = callIdOf(call);
    this.#callId = callId;
    if (this.#isOver) return this.#endOnCore();
    pickUpClick(audioOutput());
    const isOwnerTalking = () => this.#view.hearing;
    const show = (change: Partial<TalkView>) => this.#show(change);
    engine.interruptible(this.#view.interruptible);
    this.#talk = new CallTalk({ engine, vorlId: vorl.id, callId, voice, isOwnerTalking, show }, greeting);
    this.#show({ phase: 'live', startedAt: performance.now(), calledAt: greeting.createdAt });
  }

  #listeningHandlers(): ListeningHandlers {
    return {
      onHeard: (text, timing) => {
        if (this.#isOver || this.#view.isEnding || !this.#talk) return 'owner';
        return this.#talk.hear(text, timing);
      },
      onForeign: () => this.#talk?.hearForeign(),
      onTalking: (hearing) => {
        this.#show({ hearing });
        if (hearing) this.#warmHostedVoice();
      },
      // Coarse, so that a quiet room redraws nothing.
      onLevel: (level) => this.#show({ level: Math.round(level * 10) / 10 }),
      onLost: (error) => this.#fail(error),
    };
  }

  #warmHostedVoice(): void {
    if (!this.#view.isCloud || performance.now() - this.#warmedAt < WARM_EVERY_MS) return;
    this.#warmedAt = performance.now();
    // It only saves time.
    voiceApi.warmVoice().catch(() => undefined);
  }

  /** Lets the vorl finish its goodbye. */
  #windDown(talk: CallTalk): void {
    const endedAt = performance.now();
    let busyAt = endedAt;
    this.#show({ isEnding: true });
    this.#engine?.mute(true);
    this.#endingTimer = setInterval(() => {
      const now = performance.now();
      if (talk.isBusy) busyAt = now;
      if (!shouldCloseCall(now - endedAt, now - busyAt)) return;
      this.hangUp();
      this.#needs.onEnded();
    }, 250);
  }

  #fail(error: unknown): void {
    const refused = `${this.#needs.vorl.name} needs your microphone for calls. Allow it in your browser's site settings, then try again.`;
    const sentences = { refused, missing: NO_MICROPHONE, other: voiceErrorText(error) };
    const sentence = sentences[microphoneTrouble(error) ?? 'other'];
    this.#show({ phase: 'failed', error: sentence, speaking: false, hearing: false, level: 0 });
    this.hangUp();
  }

  #endOnCore(): void {
    if (!this.#callId || this.#view.isEnding) return;
    // Where this is lost, the core hangs up by itself after a long silence.
    voiceApi.endCall(this.#needs.vorl.id, this.#callId).catch(() => undefined);
  }

  /** Of a page that is being left, only a beacon is sure to go out. */
  readonly #onPageHide = (): void => {
    if (this.#callId) transport().beacon(voiceApi.endCallUrl(this.#needs.vorl.id, this.#callId));
    this.#callId = null;
    // For a page that the browser keeps, and shows again.
    this.#fail(new Error('The call ended when you left the page.'));
  };

  #show(change: Partial<CallView>): void {
    if (this.#isOver) return;
    const view = { ...this.#view, ...change, notes: this.#engine?.notes ?? [] };
    if (JSON.stringify(view) === JSON.stringify(this.#view)) return;
    this.#view = view;
    this.#needs.onChange(view);
  }
}
