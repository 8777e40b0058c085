// Voice without microphone, speakers or models, for trying the screens: `localStorage['kelvo.testVoice'] = '1'`.

import { recall } from '../../../kit/device/remembered.ts';
import { pause } from '../../../kit/timers.ts';
import type { Sound } from '../audio/samples.ts';
import type { ListeningHandlers } from '../hearing/listening.ts';
import { speakable } from '../speaking/speakable.ts';
import type { Engine } from './engine.ts';

declare global {
  interface Window {
    /** The owner's side of a scripted call. `say` answers whether the words got through. */
    kelvoCall?: { say(text: string): boolean; spoken: string[] };
  }
}

export const isTestVoice = (): boolean => recall('kelvo.testVoice') !== '';

/**
 * Four steps with 150 ms after each make it last about 600 ms. It ends at 1, which the real engine
 * also reports last.
 */
export async function scriptedDownload(onProgress?: (progress: number) => void): Promise<void> {
  for (const progress of [0.2, 0.55, 0.9, 1]) {
    onProgress?.(progress);
    await pause(150);
  }
}

const RATE = 24_000;

export class TestVoiceEngine implements Engine {
  readonly notes = [];
  readonly problem = null;
  readonly spoken: string[] = [];
  readonly prepare = scriptedDownload;
  readonly prepareCall = scriptedDownload;
  readonly #flags = { held: false, muted: false, interruptible: false };
  #handlers: ListeningHandlers | null = null;
  /**
   * The end of the queue of texts: each one waits for the text before it.
   */
  #chain = Promise.resolve();
  /**
   * Counts the hushes instead of setting a flag, so that what was queued before one is dropped
   * while what comes after it is still spoken.
   */
  #hushes = 0;

  rehearse(): void {}

  async listen(handlers: ListeningHandlers): Promise<void> {
    this.#handlers = handlers;
    // Hands out the same array that `speak` fills, so a script sees new texts without asking
    // again.
    window.kelvoCall = { say: (text) => this.#hear(text), spoken: this.spoken };
  }

  hold(held: boolean): void {
    this.#flags.held = held;
  }

  interruptible(allowed: boolean): void {
    this.#flags.interruptible = allowed;
  }

  mute(muted: boolean): void {
    this.#flags.muted = muted;
  }

  speak(written: string, _voice: string, onSound?: () => void): Promise<void> {
    // Taken when the text is queued, not when its turn comes. If a hush falls in between, the
    // numbers differ: the text is skipped, but its promise still resolves.
    const hushes = this.#hushes;
    const text = speakable(written);
    this.#chain = this.#chain.then(async () => {
      if (!text || hushes !== this.#hushes) return;
      this.spoken.push(text);
      onSound?.();
      // Stands for the time of speaking: three words take 120 + 180 = 300 ms.
      await pause(120 + 60 * text.split(' ').length);
    });
    return this.#chain;
  }

  async render(text: string): Promise<Sound | null> {
    // Silence of a plausible length: ten words give 3 seconds, or 72,000 samples, and two words
    // are raised from 0.6 to 1 second.
    const seconds = Math.max(1, 0.3 * text.split(' ').length);
    return text ? { samples: new Float32Array(Math.floor(RATE * seconds)), rate: RATE } : null;
  }

  hush(): void {
    this.#hushes++;
    // A new queue lets the next text start at once, without waiting out the pause of the one that
    // was cut off.
    this.#chain = Promise.resolve();
  }

  close(): void {
    this.hush();
    this.#handlers = null;
    this.#flags.muted = false;
  }

  #hear(text: string): boolean {
    const { held, muted, interruptible } = this.#flags;
    // Held on to for the timer below, so words that got through are still delivered when `close`
    // comes within the 300 ms.
    const handlers = this.#handlers;
    if (!handlers || muted || (held && !interruptible)) return false;
    handlers.onTalking(true);
    handlers.onLevel(0.7);
    setTimeout(() => {
      handlers.onLevel(0);
      // Comes before the end of talking, as `ListeningHandlers` promises.
      handlers.onHeard(text);
      handlers.onTalking(false);
    }, 300);
    return true;
  }
}
