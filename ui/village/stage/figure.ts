// One vorl on the stage: it walks out and in, wanders, waves, and settles after it was lifted.

import { clamp } from '../../../core/foundation/vocabulary/clamp.ts';
import { round } from '../world/numbers.ts';
import { svg } from '../world/path-text.ts';
import type { Point } from '../world/village-map.ts';
import { offsetFromCentre, type VillageFit } from './camera.ts';
import {
  DROP_SECONDS,
  dropOffset,
  emergeStep,
  enterStep,
  type Offset,
  type Pose,
  type PoseSample,
  poseBody,
  STILL_POSE,
  samplePlan,
  type WanderPlan,
  walkSeconds,
} from './wander.ts';

export type Here = 'inside' | 'idle' | 'working';

/** As much of an element as the stage writes to. */
export type Drawn = Pick<Element, 'getAttribute' | 'setAttribute' | 'removeAttribute'>;

/** The elements of a figure, and the place where it lives. */
export interface Rig {
  id: string;
  root: Drawn | null;
  /** Follows the pointer while the vorl is lifted. */
  held: Drawn | null;
  body: Drawn | null;
  hand: Drawn | null;
  shadow: Drawn | null;
  plan: WanderPlan;
  door: Point;
  rest: Point;
  /** The way it faces while it sits, waves or works. */
  bench: number;
  size: number;
  /** Those who are out say hello in this order. */
  order: number;
  /** It comes out of the door, rather than being out already. */
  emerge: boolean;
  onInside(): void;
}

export interface RigInput {
  here: Here;
  /** Pointed at or listening: it stays where it is. */
  hot: boolean;
}

/** What a figure reads of its stage. */
interface Surroundings {
  time: number;
  reduced: boolean;
  fit: VillageFit;
  cameraX: number;
}

const WAVE_SECONDS = 2.6;

/** Writes an attribute only when that changes it, as every write costs a repaint. */
export function write(element: Drawn | null, name: string, value: string | null): void {
  if (!element || element.getAttribute(name) === value) return;
  if (value === null) element.removeAttribute(name);
  else element.setAttribute(name, value);
}

export class Figure {
  mode: 'inside' | 'emerging' | 'outside' | 'entering' = 'inside';
  readonly #rig: Rig;
  readonly #stage: Surroundings;
  #input: RigInput;
  #pos: Point;
  /** Where and when the walk out or in began. */
  #walk: { from: Point; start: number };
  /** Taken from the wall clock, so that a vorl is at the same point of its routine after a reload. */
  #planTime = Date.now() / 1000;
  #helloAt: number | null = null;
  #waveStart: number | null = null;
  #held: Offset | null = null;
  #drop: { from: Offset; start: number } | null = null;

  constructor(rig: Rig, input: RigInput, stage: Surroundings) {
    this.#rig = rig;
    this.#stage = stage;
    this.#input = input;
    this.#walk = { from: rig.door, start: stage.time };
    if (input.here !== 'inside') this.mode = rig.emerge && !stage.reduced ? 'emerging' : 'outside';
    if (this.mode === 'outside' && !rig.emerge) this.#helloAt = stage.time + 0.8 + 0.9 * rig.order;
    this.#pos = this.mode === 'outside' ? rig.rest : rig.door;
    if (this.mode === 'emerging') this.advance(0);
    else this.#drawStill();
  }

  setInput(input: RigInput): void {
    const isOut = input.here !== 'inside';
    if (input.here !== this.#input.here) this.#waveStart = null;
    // Work ends at the rest point, where its routine begins.
    if (this.#input.here === 'working') this.#planTime = 0;
    this.#input = input;
    if (this.#stage.reduced) this.settle();
    else if (isOut !== (this.mode === 'outside' || this.mode === 'emerging')) {
      this.#walk = { from: this.mode === 'inside' ? this.#rig.door : this.#pos, start: this.#stage.time };
      this.mode = isOut ? 'emerging' : 'entering';
    }
  }

  /** Ends whatever it was doing, at its rest point or inside. */
  settle(): void {
    this.mode = this.#input.here === 'inside' ? 'inside' : 'outside';
    this.#waveStart = this.#drop = null;
    this.#pos = this.#rig.rest;
    this.#drawStill();
    if (this.mode === 'inside') this.#rig.onInside();
  }

  greet(): void {
    if (this.mode !== 'outside' || this.#isBusy) return;
    this.#waveStart = this.#stage.time;
    this.#helloAt = null;
  }

  hold(offset: Offset | null): void {
    if (offset) this.#drop = null;
    else if (this.#held && !this.#stage.reduced) this.#drop = { from: this.#held, start: this.#stage.time };
    this.#held = offset;
    if (this.#stage.reduced) this.#drawStill();
  }

  advance(dt: number): void {
    if (this.#drop && this.#stage.time - this.#drop.start > DROP_SECONDS) this.#drop = null;
    if (this.mode === 'emerging' || this.mode === 'entering') this.#walkOn();
    if (this.mode === 'outside') this.#draw(this.#liveOn(dt));
  }

  get isWorking(): boolean {
    return this.#input.here === 'working';
  }

  /** The top of its head in the view, in screen pixels, while it is outside. */
  get head(): Point | null {
    if (this.mode !== 'outside') return null;
    const { fit, cameraX } = this.#stage;
    return {
      x: (fit.visible / 2 + offsetFromCentre(this.#pos.x, 1, cameraX)) * fit.scale,
      y: (this.#pos.y - this.#rig.size - fit.top) * fit.scale + (this.#held?.dy ?? 0),
    };
  }

  get #isBusy(): boolean {
    return this.#held !== null || this.#drop !== null;
  }

  #walkOn(): void {
    const { door, rest, onInside } = this.#rig;
    const { from, start } = this.#walk;
    const isLeaving = this.mode === 'entering';
    const done = (this.#stage.time - start) / walkSeconds(from, isLeaving ? door : rest);
    const step = isLeaving ? enterStep(from, door, done) : emergeStep(from, rest, done);
    this.#draw(step, step.scale, step.alpha);
    if (done < 1) return;
    this.mode = isLeaving ? 'inside' : 'outside';
    if (isLeaving) onInside();
    else this.#waveStart = this.#stage.time + 0.15;
    // Its routine begins at the rest point, where it now stands.
    this.#planTime = 0;
  }

  #liveOn(dt: number): PoseSample {
    const { time } = this.#stage;
    if (this.#helloAt !== null && time >= this.#helloAt) this.greet();
    if (this.#waveStart !== null && time - this.#waveStart >= WAVE_SECONDS) this.#waveStart = null;
    if (this.#isBusy) return this.#standing('sit');
    if (this.#waveStart !== null && time >= this.#waveStart)
      return { ...this.#standing('wave'), u: (time - this.#waveStart) / WAVE_SECONDS };
    if (this.#input.here === 'working') return { ...this.#standing('work'), ...this.#rig.rest };
    if (!this.#input.hot) this.#planTime += dt;
    return samplePlan(this.#rig.plan, this.#planTime);
  }

  #standing(pose: Pose): PoseSample {
    return { ...this.#pos, pose, dir: this.#rig.bench, u: 0, lift: 0 };
  }

  #drawStill(): void {
    this.#draw(this.#standing('sit'), 1, this.mode === 'inside' ? 0 : 1);
  }

  #draw(sample: PoseSample, scale = 1, alpha = 1): void {
    const { root, held, body, hand, shadow, size } = this.#rig;
    const { time, reduced, fit } = this.#stage;
    const pose = reduced || this.#isBusy ? STILL_POSE : poseBody(sample, time, size);
    const falling = this.#drop && dropOffset(this.#drop.from, (time - this.#drop.start) / DROP_SECONDS);
    const { dx, dy } = this.#held ?? falling ?? { dx: 0, dy: 0 };
    const shade = 1 - clamp(-dy / fit.scale / 260, 0, 0.32);
    this.#pos = { x: sample.x, y: sample.y };

    write(
      root,
      'transform',
      svg`translate(${sample.x} ${sample.y})${scale === 1 ? '' : svg` scale(${scale})`}`,
    );
    write(root, 'opacity', alpha < 1 ? svg`${alpha}` : null);
    // Breathing is a change of one part in a hundred: with fewer decimals it would twitch.
    const squash = `scale(${round(1 / pose.stretch, 3)} ${round(pose.stretch, 3)})`;
    write(body, 'transform', svg`translate(0 ${-pose.lift}) rotate(${pose.tilt}) ${squash}`);
    write(hand, 'transform', svg`translate(${size * 0.3} ${size * -0.4}) rotate(${pose.hand})`);
    write(hand, 'opacity', svg`${pose.wave}`);
    write(held, 'transform', dx || dy ? svg`translate(${dx / fit.scale} ${dy / fit.scale})` : null);
    write(shadow, 'transform', shade < 1 ? svg`scale(${shade})` : null);
    write(shadow, 'fill-opacity', shade < 1 ? svg`${0.6 + 0.4 * shade}` : null);
  }
}
