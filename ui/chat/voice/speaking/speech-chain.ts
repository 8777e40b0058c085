// Says one sentence after the other. While one plays, the next is made.

import { audioOutput, ownersSilence, PlaybackQueue } from '../audio/playback.ts';
import { joinSamples, type Sound } from '../audio/samples.ts';
import { voiceErrorText } from '../voice-words.ts';
import { browserSpeak } from './browser-voice.ts';

/** What a stream gathers before it starts, so that it doesn't stutter. */
const HEAD_START_SECONDS = 0.12;

export interface Sentence {
  text: string;
  voice: string;
  /** Called when it begins to be heard. */
  onSound?(): void;
}

export type SpeechStream = (text: string, voice: string, signal: AbortSignal) => AsyncGenerator<Sound>;

export class SpeechChain {
  #last: Promise<void> = Promise.resolve();
  #hush = new AbortController();
  #queue: PlaybackQueue | undefined;
  /** Resolves when all that was scheduled has been heard. */
  #played = Promise.resolve();
  #lastMade: Promise<unknown> = Promise.resolve();

  /** Plays a sentence. Without `make`, or when that fails, the browser says it. */
  async say(sentence: Sentence, make?: () => Promise<Sound | null>): Promise<void> {
    const { signal } = this.#hush;
    // One by one, and not while the owner talks, who may not want to hear it any more.
    const making = this.#lastMade.then(ownersSilence).then(() => (signal.aborted ? null : make?.()));
    this.#lastMade = making.catch(() => undefined);
    await this.#inTurn(async (hushed) => {
      const sound = await making;
      await ownersSilence();
      if (hushed.aborted) return;
      if (!sound) return this.#sayInBrowser(sentence, hushed);
      await this.#play(sound, hushed, sentence.onSound);
    });
  }

  /** Plays a sentence while it arrives. The next one may join the queue as soon as this one is all in it. */
  async stream(sentence: Sentence, stream: SpeechStream, onProblem: (text: string) => void): Promise<void> {
    const chunks = stream(sentence.text, sentence.voice, this.#hush.signal);
    const first = chunks.next();
    // Its failure is met when its turn comes, which after a hush is never.
    first.catch(() => undefined);
    let played: Promise<void> | undefined;

    await this.#inTurn(async (hushed) => {
      const held: Sound[] = [];
      const playHeld = () => {
        const rate = held[0]?.rate;
        if (!rate || hushed.aborted) return;
        const samples = joinSamples(held.splice(0).map((chunk) => chunk.samples));
        played = this.#play({ samples, rate }, hushed, played ? undefined : sentence.onSound);
      };
      try {
        await ownersSilence();
        for (let next = await first; !next.done; next = await chunks.next()) {
          held.push(next.value);
          if (played || secondsOf(held) >= HEAD_START_SECONDS) playHeld();
        }
      } catch (error) {
        if (!hushed.aborted) onProblem(voiceErrorText(error));
      }
      playHeld();
      if (!played) await this.#sayInBrowser(sentence, hushed);
    });
    await played;
  }

  /** Stops what is being said, and drops what waits. */
  hush(): void {
    this.#hush.abort();
    this.#hush = new AbortController();
    this.#last = Promise.resolve();
    this.#queue?.stop();
  }

  #inTurn(step: (hushed: AbortSignal) => Promise<void>): Promise<void> {
    const { signal } = this.#hush;
    const turn = this.#last.then(() => (signal.aborted ? undefined : step(signal)));
    // Whoever asked hears of a failure; those behind go on.
    this.#last = turn.catch(() => undefined);
    return turn;
  }

  #play(sound: Sound, hushed: AbortSignal, onSound?: () => void): Promise<void> {
    const speaker = audioOutput();
    this.#queue ??= new PlaybackQueue(speaker);
    const { startsInMs, played } = this.#queue.push(sound);
    if (onSound) setTimeout(() => hushed.aborted || onSound(), startsInMs);
    this.#played = played;
    return played;
  }

  async #sayInBrowser({ text, voice, onSound }: Sentence, hushed: AbortSignal): Promise<void> {
    await this.#played;
    if (hushed.aborted) return;
    onSound?.();
    await browserSpeak(text, voice, hushed);
  }
}

const secondsOf = (sounds: Sound[]) =>
  sounds.reduce((sum, { samples, rate }) => sum + samples.length / rate, 0);
