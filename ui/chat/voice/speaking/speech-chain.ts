// Says one sentence after the other. Each is asked for at once, so that it is made while those before it play.

import { audioOutput, PlaybackQueue } from '../audio/playback.ts';
import { joinSamples, type Sound } from '../audio/samples.ts';
import { voiceErrorText } from '../engine/cloud-voice.ts';
import { browserSpeak } from './browser-voice.ts';

/** How long after its turn has come a sentence may still be in the making. */
const GRACE_MS = 1800;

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
  #lateSentences = 0;

  /** Whether this computer has shown that it can't make the natural voice in time. */
  get isTooSlow(): boolean {
    return this.#lateSentences >= 2;
  }

  /** Plays a sentence that is being made. The browser says it when it comes late, or not at all. */
  async say(sentence: Sentence, making?: Promise<Sound | null>): Promise<void> {
    await this.#inTurn(async (hushed) => {
      const sound = making && (await inTime(making));
      if (hushed.aborted) return;
      if (sound === 'late') this.#lateSentences++;
      if (!sound || sound === 'late') return this.#sayInBrowser(sentence, hushed);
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

function inTime<Value>(making: Promise<Value>): Promise<Value | 'late'> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(resolve, GRACE_MS, 'late');
    making.then(resolve, reject).finally(() => clearTimeout(timer));
  });
}
