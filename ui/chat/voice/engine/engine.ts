import { pause } from '../../../kit/timers.ts';
import { interruptVoice } from '../audio/playback.ts';
import { HEARING_RATE, joinSamples, type Samples, type Sound } from '../audio/samples.ts';
import type { ListeningFlags } from '../hearing/barge-in.ts';
import { canBrowserListen, listenWithBrowser } from '../hearing/browser-listening.ts';
import { type Listening, type ListeningHandlers, listenWithModel } from '../hearing/listening.ts';
import { canBrowserSpeak } from '../speaking/browser-voice.ts';
import { inEnglish, plainWords, speakable } from '../speaking/speakable.ts';
import { SpeechChain, type SpeechStream } from '../speaking/speech-chain.ts';
import { speechPieces } from '../speaking/speech-pieces.ts';
import type { FileProgress, Heard } from '../worker/messages.ts';
import { Downloads, type SpeechHelper } from './speech-helper.ts';

type OnProgress = (progress: number) => void;

/** The page's ears and mouth. */
export interface Engine {
  /** What the owner should know of how it works just now. */
  readonly notes: string[];
  /** What the hosted voice last failed with. */
  readonly problem: string | null;
  /** Gets a voice ready, telling how far a download is from 0 to 1. Fails when even the browser has none. */
  prepare(onProgress: OnProgress): Promise<void>;
  /** Gets a call ready, which has to hear. Fails when there is no way to; what can't be said can still be read. */
  prepareCall(onProgress: OnProgress): Promise<void>;
  /** Uses the time in which it rings: finds out whether this computer makes the voice fast enough for a call. */
  rehearse(voice: string): void;
  /** Turns the microphone on, until `close`. The vorl is silent while the owner talks. */
  listen(handlers: ListeningHandlers): Promise<void>;
  /** While held, what the microphone hears is no turn of the owner, unless they talk over the vorl. */
  hold(held: boolean): void;
  interruptible(allowed: boolean): void;
  mute(muted: boolean): void;
  /** Says a text after those before it. Resolves when it was said or hushed. */
  speak(text: string, voice: string, onSound?: () => void): Promise<void>;
  /** A whole text as sound; null without a natural voice. */
  render(text: string, voice: string): Promise<Sound | null>;
  hush(): void;
  /** Ends speaking and listening. */
  close(): void;
}

interface VoiceEngineOptions {
  ears: SpeechHelper;
  mouth: SpeechHelper;
  /** Set for the hosted voice. */
  stream?: SpeechStream;
  notes?: string[];
}

const BREATH_SECONDS = 0.14;

/** A computer that makes speech as fast as it is listened to says "Hello." in half this time, even as its first word. */
const REHEARSAL_MS = 3000;

export class VoiceEngine implements Engine {
  readonly #options: VoiceEngineOptions;
  readonly #chain = new SpeechChain();
  readonly #flags: ListeningFlags = { held: false, muted: false, interruptible: false };
  readonly #problems: { hear: string | null; speak: string | null } = { hear: null, speak: null };
  #listening: Listening | null = null;
  /** Tells what comes late that its call is over. */
  #closings = 0;
  #rehearsal: Promise<void> | undefined;
  /** Found out once in a call, which has one voice from its first word to its last. */
  #isTooSlow = false;
  #hasLeftOut = false;
  problem: string | null = null;

  constructor(options: VoiceEngineOptions) {
    this.#options = options;
  }

  get notes(): string[] {
    const { hear, speak } = this.#problems;
    return [
      ...(this.#options.notes ?? []),
      !this.#options.stream &&
        !hear &&
        'Speak English: other languages are not understood on this computer yet.',
      hear && canBrowserListen() && "Using your browser's speech recognition, which may send audio online.",
      speak &&
        (canBrowserSpeak()
          ? "Using your computer's built-in voice."
          : "Couldn't get the voice ready, so replies can only be read."),
      this.#hasLeftOut && 'Only English can be read aloud on this computer.',
      this.#isTooSlow &&
        canBrowserSpeak() &&
        "Making the natural voice is slow on this computer, so the call uses your browser's own voice.",
      this.problem && `The voice service had a problem: ${this.problem}`,
    ].filter((note): note is string => Boolean(note));
  }

  async prepare(onProgress: OnProgress): Promise<void> {
    this.problem = null;
    const downloads = new Downloads();
    await this.#loadMouth((file) => onProgress(downloads.add(file)));
    const { speak } = this.#problems;
    if (speak && !canBrowserSpeak())
      throw new Error(`Couldn't get the voice ready (${speak}). Check your internet connection.`);
    onProgress(1);
  }

  async prepareCall(onProgress: OnProgress): Promise<void> {
    this.problem = null;
    const downloads = new Downloads();
    const tell = (file: FileProgress) => onProgress(downloads.add(file));
    const [hear] = await Promise.all([this.#options.ears.load(tell), this.#loadMouth(tell)]);
    this.#problems.hear = hear;
    if (hear && !canBrowserListen()) throw new Error(this.#cannotHear());
    onProgress(1);
  }

  rehearse(voice: string): void {
    if (this.#options.stream || this.#problems.speak) return;
    const said = this.#options.mouth.say('Hello.', voice).then(() => false);
    // The first run of a model is its slowest, so hearing has one here too.
    void said.then(() => this.#options.ears.hear(new Float32Array(HEARING_RATE)));
    const closings = this.#closings;
    this.#rehearsal = Promise.race([said, pause(REHEARSAL_MS).then(() => true)]).then((isTooSlow) => {
      if (closings === this.#closings) this.#isTooSlow = isTooSlow;
    });
  }

  async listen(handlers: ListeningHandlers): Promise<void> {
    const closings = this.#closings;
    const watched: ListeningHandlers = {
      ...handlers,
      onTalking(talking) {
        interruptVoice(talking);
        handlers.onTalking(talking);
      },
    };
    const listening = await (this.#problems.hear
      ? listenWithBrowser(this.#flags, watched, this.#cannotHear())
      : listenWithModel((samples) => this.#hear(samples, handlers), this.#flags, watched));
    if (closings !== this.#closings) return listening.close();
    this.#listening = listening;
    listening.onMute?.();
  }

  hold(held: boolean): void {
    this.#flags.held = held;
  }

  interruptible(allowed: boolean): void {
    this.#flags.interruptible = allowed;
  }

  mute(muted: boolean): void {
    this.#flags.muted = muted;
    this.#listening?.onMute?.();
  }

  async speak(written: string, voice: string, onSound?: () => void): Promise<void> {
    const { stream } = this.#options;
    const words = plainWords(written);
    const text = speakable(written);
    const sentence = { text, voice, onSound };
    if (stream && words) {
      this.problem = null;
      // It knows how each language reads numbers and short forms. The browser's voice, which stands in, knows only English.
      const asWritten: SpeechStream = (_text, ...rest) => stream(words, ...rest);
      return this.#chain.stream(sentence, asWritten, (problem) => (this.problem = problem));
    }
    if (inEnglish(words) !== words) this.#hasLeftOut = true;
    // What can't be said can still be shown.
    if (words && !text) onSound?.();
    if (!text) return;
    await this.#chain.say(sentence, async () => {
      await this.#rehearsal;
      if ((this.#problems.speak || this.#isTooSlow) && canBrowserSpeak()) return null;
      const { audio, rate, error } = await this.#options.mouth.say(text, voice);
      this.#problems.speak = error;
      return audio && { samples: audio, rate };
    });
  }

  async render(text: string, voice: string): Promise<Sound | null> {
    const parts: Samples[] = [];
    let rate = 0;
    for (const piece of speechPieces(text).map(speakable).filter(Boolean)) {
      const said = await this.#options.mouth.say(piece, voice);
      if (!said.audio) throw new Error(said.error ?? "The voice didn't answer.");
      rate = said.rate;
      parts.push(said.audio, new Float32Array(Math.round(rate * BREATH_SECONDS)));
    }
    return parts.length > 0 ? { samples: joinSamples(parts), rate } : null;
  }

  hush(): void {
    this.#hasLeftOut = false;
    this.#chain.hush();
  }

  close(): void {
    this.#closings++;
    this.hush();
    this.#listening?.close();
    this.#listening = null;
    this.#flags.held = false;
    this.#flags.muted = false;
    this.#rehearsal = undefined;
    this.#isTooSlow = false;
    interruptVoice(false);
  }

  async #loadMouth(onProgress: (file: FileProgress) => void): Promise<void> {
    // A browser begins to look for its voices when it is first asked.
    canBrowserSpeak();
    this.#problems.speak = await this.#options.mouth.load(onProgress);
  }

  async #hear(samples: Samples, { onLost }: ListeningHandlers): Promise<Heard> {
    const heard = await this.#options.ears.hear(samples);
    if (heard.error && this.#options.stream) this.problem = heard.error;
    else if (heard.error) onLost(new Error(`Hearing stopped working (${heard.error}).`));
    return heard;
  }

  #cannotHear(): string {
    return `Couldn't get hearing ready (${this.#problems.hear}). Check your internet connection: it downloads once, on the first call.`;
  }
}
