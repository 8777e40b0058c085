import { duckVoice } from '../audio/playback.ts';
import { joinSamples, type Samples, type Sound } from '../audio/samples.ts';
import { canBrowserListen, listenWithBrowser } from '../hearing/browser-listening.ts';
import { type Listening, type ListeningHandlers, listenWithModel } from '../hearing/listening.ts';
import type { ListeningFlags } from '../hearing/utterances.ts';
import { speakable, splitSpeech } from '../speaking/speakable.ts';
import { SpeechChain, type SpeechStream } from '../speaking/speech-chain.ts';
import type { FileProgress, Said, SpeechWorkerName } from '../worker/messages.ts';
import { Downloads, SpeechHelper, type SpeechWorker } from './speech-helper.ts';

/** The page's ears and mouth. */
export interface Engine {
  /** What the owner should know of how it works just now. */
  readonly notes: string[];
  /** What the hosted voice last failed with. */
  readonly problem: string | null;
  /** Loads what is missing, telling how far that is from 0 to 1. Fails when there is no way to hear. */
  prepare(onProgress: (progress: number) => void, voice?: string): Promise<void>;
  /** Turns the microphone on, until `close`. */
  listen(handlers: ListeningHandlers): Promise<void>;
  /** While held, what the microphone hears is no turn of the owner, unless they barge in. */
  hold(held: boolean): void;
  interruptible(allowed: boolean): void;
  mute(muted: boolean): void;
  duck(ducked: boolean): void;
  /** Says a text after those before it. Resolves when it was said or hushed. */
  speak(text: string, voice: string, onSound?: () => void): Promise<void>;
  /** A whole text as sound; null without a natural voice. */
  render(text: string, voice: string): Promise<Sound | null>;
  hush(): void;
  /** Ends speaking and listening. The models stay loaded. */
  close(): void;
}

interface VoiceEngineOptions {
  workers(name: SpeechWorkerName): SpeechWorker;
  /** Set for the hosted voice. */
  stream?: SpeechStream;
  notes?: string[];
}

const BREATH_SECONDS = 0.14;

export class VoiceEngine implements Engine {
  readonly #options: VoiceEngineOptions;
  readonly #ears: SpeechHelper;
  readonly #mouth: SpeechHelper;
  readonly #chain = new SpeechChain();
  readonly #flags: ListeningFlags = { held: false, muted: false, interruptible: false };
  readonly #watchers = new Set<(progress: number) => void>();
  #downloads = new Downloads();
  #loadErrors: { hear: string | null; speak: string | null } = { hear: null, speak: null };
  #listening: Listening | null = null;
  /** Tells a microphone that is granted late that its call is over. */
  #closings = 0;
  problem: string | null = null;

  constructor(options: VoiceEngineOptions) {
    this.#options = options;
    this.#ears = new SpeechHelper(() => options.workers('hear'), 'The voice helper stopped.');
    this.#mouth = new SpeechHelper(() => options.workers('speak'), 'The voice helper stopped.');
  }

  get notes(): string[] {
    const { hear, speak } = this.#loadErrors;
    return [
      ...(this.#options.notes ?? []),
      hear && canBrowserListen() && "Using your browser's speech recognition, which may send audio online.",
      speak && "Using your computer's built-in voice.",
      this.#chain.isTooSlow &&
        "Making the natural voice is slow on this computer, so the call uses your browser's own voice.",
      this.problem && `The voice service had a problem: ${this.problem}`,
    ].filter((note): note is string => Boolean(note));
  }

  async prepare(onProgress: (progress: number) => void, voice?: string): Promise<void> {
    this.problem = null;
    this.#watchers.add(onProgress);
    if (!this.#ears.isReady || !this.#mouth.isReady) onProgress(this.#downloads.progress);
    await this.preload();
    this.#watchers.delete(onProgress);
    if (!this.#ears.isReady && !canBrowserListen()) throw new Error(this.#cannotHear());
    onProgress(1);
    this.#ears.warm();
    this.#mouth.warm(voice);
  }

  /** Loads the models that aren't loaded: one that failed is tried again, as the connection may be back. */
  async preload(): Promise<void> {
    const onProgress = (file: FileProgress) => {
      const progress = this.#downloads.add(file);
      for (const tell of this.#watchers) tell(progress);
    };
    const [hear, speak] = await Promise.all([this.#ears.load(onProgress), this.#mouth.load(onProgress)]);
    this.#loadErrors = { hear, speak };
    this.#downloads = new Downloads();
  }

  async listen(handlers: ListeningHandlers): Promise<void> {
    const closings = this.#closings;
    const listening = await (this.#ears.isReady
      ? listenWithModel((samples) => this.#hear(samples, handlers), this.#flags, handlers)
      : listenWithBrowser(this.#flags, handlers, this.#cannotHear()));
    if (closings !== this.#closings) return listening.close();
    this.#listening = listening;
    listening.onMute?.();
  }

  hold(held: boolean): void {
    this.#flags.held = held;
    this.#listening?.onHold?.();
  }

  interruptible(allowed: boolean): void {
    this.#flags.interruptible = allowed;
  }

  mute(muted: boolean): void {
    this.#flags.muted = muted;
    this.#listening?.onMute?.();
  }

  duck(ducked: boolean): void {
    duckVoice(ducked);
  }

  async speak(written: string, voice: string, onSound?: () => void): Promise<void> {
    const text = speakable(written);
    if (!text) return;
    const sentence = { text, voice, onSound };
    const { stream } = this.#options;
    if (stream) {
      this.problem = null;
      return this.#chain.stream(sentence, stream, (problem) => (this.problem = problem));
    }
    if (!this.#mouth.isReady || this.#chain.isTooSlow) return this.#chain.say(sentence);
    const making = this.#make(text, voice).then(({ audio, rate }) => audio && { samples: audio, rate });
    return this.#chain.say(sentence, making);
  }

  async render(text: string, voice: string): Promise<Sound | null> {
    if (!this.#mouth.isReady) return null;
    const parts: Samples[] = [];
    let rate = 0;
    for (const piece of splitSpeech(text).map(speakable).filter(Boolean)) {
      const said = await this.#make(piece, voice);
      if (!said.audio) throw new Error(said.error ?? "The voice didn't answer.");
      rate = said.rate;
      parts.push(said.audio, new Float32Array(Math.round(rate * BREATH_SECONDS)));
    }
    return parts.length > 0 ? { samples: joinSamples(parts), rate } : null;
  }

  hush(): void {
    this.#chain.hush();
  }

  close(): void {
    this.#closings++;
    this.hush();
    this.#listening?.close();
    this.#listening = null;
    this.#flags.held = false;
    this.#flags.muted = false;
  }

  async #make(text: string, voice: string): Promise<Said> {
    const said = await this.#mouth.say(text, voice);
    // A model that failed once fails from then on, until its worker is started anew.
    if (said.error) this.#mouth.release(said.error);
    return said;
  }

  async #hear(samples: Samples, { onLost }: ListeningHandlers): Promise<string> {
    const { text, error } = await this.#ears.hear(samples);
    if (!error) return text;
    if (this.#options.stream) this.problem = error;
    else {
      this.#ears.release();
      onLost(new Error(`Hearing stopped working (${error}).`));
    }
    return '';
  }

  #cannotHear(): string {
    return `Couldn't get hearing ready (${this.#loadErrors.hear}). Check your internet connection: it downloads once, on the first call.`;
  }
}
