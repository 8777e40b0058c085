// Whether the owner talks over the vorl, which they may do to interrupt it.

import { rms, type Samples } from '../audio/samples.ts';
import { millisecondsOf, type UtteranceDetector, withFrame } from './utterances.ts';
import { isVoiced } from './voicing.ts';

const BARGE_IN = { minLevel: 0.02, needMs: 160, factor: 3, startFloor: 0.01, keptMs: 800 };

/** Tells the owner talking over the vorl from a cough or a knock, and from the vorl's own voice in the room. */
class BargeInDetector {
  #floor = BARGE_IN.startFloor;
  #voicedMs = 0;

  /** Whether the owner has just barged in. */
  push(frame: Samples, rate: number): boolean {
    const frameMs = millisecondsOf(frame, rate);
    const level = rms(frame);
    if (level <= Math.max(BARGE_IN.minLevel, this.#floor * BARGE_IN.factor) || !isVoiced(frame, rate)) {
      this.#voicedMs = Math.max(0, this.#voicedMs - frameMs);
      this.#floor = this.#floor * 0.97 + level * 0.03;
      return false;
    }
    this.#voicedMs += frameMs;
    if (this.#voicedMs < BARGE_IN.needMs) return false;
    this.reset();
    return true;
  }

  expectEcho(level: number): void {
    this.#floor = Math.max(this.#floor, level);
  }

  reset(): void {
    this.#voicedMs = 0;
  }
}

export interface ListeningFlags {
  /** The vorl speaks, or is about to. */
  held: boolean;
  muted: boolean;
  /** The owner may talk over the vorl. */
  interruptible: boolean;
}

/** Decides for each frame whether it counts as the owner's turn. */
export class BargeInGate {
  readonly #rate: number;
  readonly #utterances: UtteranceDetector;
  readonly #barge = new BargeInDetector();
  /** The last moments while the vorl speaks: a barge-in began before it is noticed. */
  #kept: Samples[] = [];

  constructor(rate: number, utterances: UtteranceDetector) {
    this.#rate = rate;
    this.#utterances = utterances;
  }

  /** Answers the level to show. */
  frame(frame: Samples, { held, muted, interruptible }: ListeningFlags): number {
    if (muted) return 0;
    // Who has begun to talk is heard out, whatever the vorl is about to say.
    if (!held || this.#utterances.isTalking) return this.#utterances.push(frame);
    if (!interruptible) return 0;

    this.#kept = withFrame(this.#kept, frame, millisecondsOf(frame, this.#rate), BARGE_IN.keptMs);
    if (this.#barge.push(frame, this.#rate)) this.#utterances.begin(this.#kept.splice(0));
    return 0;
  }

  /** The vorl's own voice came back this loud. From now on, who talks over it has to be louder. */
  expectEcho(level: number): void {
    this.#barge.expectEcho(level);
  }

  /** Forgets what was heard so far. */
  rest(): void {
    this.#kept = [];
    this.#barge.reset();
    this.#utterances.reset();
  }
}
