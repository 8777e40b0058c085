/*
 * Runs the temper rules against the real clock for one vorl, and adds a dizzy spell that those
 * rules don't know. A poke, a shake or the timer changes the state, and then #show() sets the next
 * timer and calls onChange if the look differs. The timer leads through #advance() back to
 * #show(), so the chain ends by itself when nothing is left to wait for. hold() has to come before
 * move(), which does nothing without a tracker. The owner calls stop() at the end, or a waiting
 * timer still fires.
 */
import type { Tone } from '../../../core/foundation/vocabulary/voices.ts';
import { playMotion } from '../../kit/device/motion.ts';
import { playSound, type SoundName, voicePitch } from '../../kit/sound/sounds.ts';
import { DIZZY_MOTION, reactionMotion } from './reaction-motions.ts';
import { isShaken, type ShakeTracker, startShake, trackShake } from './shake.ts';
import {
  advanceTemper,
  calmTemper,
  pokeTemper,
  type TemperLook,
  type TemperStage,
  temperLook,
  temperWakeIn,
} from './temper.ts';

const DIZZY_MS = 4200;
const WHOA_MS = 1600;
const FRAME_MS = 16;

/**
 * These stages come with time and not from a poke, so #advance() plays their sounds as they begin.
 */
const STAGE_SOUNDS: Partial<Record<TemperStage, SoundName>> = {
  sulking: 'hmph',
  sorry: 'sorry',
  loving: 'love',
};

/** One vorl's temper as time passes, with its sounds and motions. A calm vorl has no timer. */
export class LiveTemper {
  tone: Tone | undefined;
  /** A new object only when something in it differs. */
  look: TemperLook;
  readonly #pitch: number;
  readonly #onChange: () => void;
  #state = calmTemper(performance.now());
  #shake: ShakeTracker | null = null;
  #dizzyUntil = 0;
  #whoaUntil = 0;
  #timer: ReturnType<typeof setTimeout> | undefined;

  constructor(vorlId: string, onChange: () => void) {
    this.#pitch = voicePitch(vorlId);
    this.#onChange = onChange;
    this.look = this.#lookAt(performance.now());
  }

  get cross(): boolean {
    return this.look.cross;
  }

  /** `side` is where the finger landed, from -1 at the left edge to 1 at the right. The vorl jerks away from it. */
  poke(element: Element | null | undefined, side: number): void {
    const { state, reaction } = pokeTemper(this.#state, performance.now(), this.tone);
    this.#state = state;
    // This comes before the return because time alone may have moved the stage, even when the poke
    // brings no reaction.
    this.#show();
    if (reaction === 'none') return;
    // A touch near the middle has no clear side, so chance picks one. A side of 0.6 makes it jerk
    // left.
    const pressed = Math.abs(side) > 0.15 ? side : Math.random() - 0.5;
    playSound(reaction, this.#pitch);
    playMotion(element, reactionMotion(reaction, pressed > 0 ? -1 : 1));
  }

  hold(x: number, y: number): void {
    this.#shake = startShake(x, y, performance.now());
  }

  move(x: number, y: number): void {
    if (!this.#shake) return;
    const now = performance.now();
    this.#shake = trackShake(this.#shake, x, y, now);
    if (!isShaken(this.#shake)) return;

    // Without this the level would stay above 1 and the next small move would count as another
    // shake.
    this.#shake = { ...this.#shake, level: 0 };
    // Shaking a vorl that is already dizzy makes the spell longer but brings no second sound or
    // "Whoa…".
    if (this.#dizzyUntil <= now) {
      this.#whoaUntil = now + WHOA_MS;
      playSound('dizzy', this.#pitch);
    }
    this.#dizzyUntil = now + DIZZY_MS;
    this.#show();
  }

  /** A dizzy vorl wobbles as it lands. */
  letGo(element: Element | null | undefined): void {
    this.#shake = null;
    const now = performance.now();
    if (this.#dizzyUntil <= now) return;
    this.#dizzyUntil = now + DIZZY_MS;
    this.#show();
    playMotion(element, DIZZY_MOTION);
  }

  stop(): void {
    clearTimeout(this.#timer);
  }

  #advance(): void {
    const before = this.#state.stage;
    this.#state = advanceTemper(this.#state, performance.now(), this.tone);
    const sound = STAGE_SOUNDS[this.#state.stage];
    if (sound && this.#state.stage !== before) playSound(sound, this.#pitch);
    this.#show();
  }

  /** Brings the look up to date, and waits for its next change. */
  #show(): void {
    const now = performance.now();
    const waits = [this.#dizzyUntil - now, this.#whoaUntil - now].filter((ms) => ms > 0);
    // The nearest change wins. A calm vorl just made dizzy waits 1600 ms for its bubble to go,
    // then 2600 ms for the spell to end.
    const wait = Math.min(temperWakeIn(this.#state, now) ?? Number.POSITIVE_INFINITY, ...waits);
    this.stop();
    if (Number.isFinite(wait)) this.#timer = setTimeout(() => this.#advance(), Math.max(wait, FRAME_MS));

    const look = this.#lookAt(now);
    // JSON leaves out undefined fields, so a missing bubble and an undefined one count as the same
    // look.
    if (JSON.stringify(look) === JSON.stringify(this.look)) return;
    this.look = look;
    this.#onChange();
  }

  #lookAt(now: number): TemperLook {
    const look = temperLook(this.#state, now, this.tone);
    // Shouting and sulking show through a dizzy spell, which may still be seen if it outlasts
    // them.
    if (look.sulking || look.mood === 'shouting' || this.#dizzyUntil <= now) return look;
    return { ...look, mood: 'dizzy', bubble: look.bubble ?? (this.#whoaUntil > now ? 'Whoa…' : undefined) };
  }
}
