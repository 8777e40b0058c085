// Moves a village that is drawn once, by writing attributes frame by frame. It sleeps whenever it may.

import { svg } from '../world/path-text.ts';
import { type Layer, PARALLAX, WORLD_CENTRE } from '../world/village-map.ts';
import {
  type Camera,
  cameraAtRest,
  cameraToShow,
  clampCamera,
  fitVillage,
  offsetFromCentre,
  restingAt,
  stepCamera,
  type VillageFit,
} from './camera.ts';
import { type Drawn, Figure, type Rig, type RigInput, write } from './figure.ts';
import { type Motion, motionAt } from './motion.ts';
import { hangSigns, type Sign } from './signs.ts';
import { followInput, followPage } from './stage-input.ts';
import type { Offset } from './wander.ts';

/** To which sides the owner can still look. */
export interface Edges {
  left: boolean;
  right: boolean;
}

interface StageOptions {
  onFit(fit: VillageFit): void;
  onEdges(edges: Edges): void;
  /** The owner has looked around for the first time. */
  onLook(): void;
}

interface Animated {
  element: Drawn;
  motion: Motion;
  restOpacity: string | null;
}

const FRAME_MS_OUT = 33;
const FRAME_MS_CALM = 66;
const IDLE_MS = 180_000;
/** What is nearer than this to the edge counts as out of view. */
const REVEAL_MARGIN = 36;

export class VillageStage {
  /** The stage's own clock, in seconds: it runs only in frames. */
  time = 0;
  fit = fitVillage(0, 0);
  reduced = false;

  readonly #options: StageOptions;
  readonly #layers = new Map<Layer, Drawn>();
  readonly #animated = new Set<Animated>();
  readonly #figures = new Map<string, Figure>();
  /** The work signs by their vorl. */
  readonly #signs = new Map<string, HTMLElement>();
  #root: HTMLElement | null = null;
  #camera: Camera = restingAt(0, 0);
  #focus = WORLD_CENTRE;
  #edges: Edges = { left: false, right: false };
  #hasLooked = false;
  #isDragged = false;
  #isSeen = true;
  #isIdle = false;
  #idleAt = 0;
  #request: number | null = null;
  #lastFrame: number | null = null;

  constructor(options: StageOptions) {
    this.#options = options;
  }

  /** Binds the stage to its element and the page, until the answer is called. */
  attach(element: HTMLElement): () => void {
    const attached = new AbortController();
    this.#root = element;
    this.poke();
    followPage(this, element, attached.signal);
    followInput(this, element, attached.signal);
    return () => {
      attached.abort();
      if (this.#request !== null) cancelAnimationFrame(this.#request);
      this.#request = this.#root = null;
      this.#isDragged = false;
    };
  }

  setLayer(name: Layer, element: Drawn | null): void {
    if (element) this.#layers.set(name, element);
    else this.#layers.delete(name);
    this.#place();
  }

  /** Moves an element until the answer is called. */
  animate(element: Drawn, motion: Motion): () => void {
    const animated = { element, motion, restOpacity: element.getAttribute('opacity') };
    this.#animated.add(animated);
    this.#rest(animated);
    if (!this.reduced) this.#step(animated);
    this.#wake();
    return () => {
      this.#animated.delete(animated);
      this.#rest(animated);
    };
  }

  /** Gives life to a vorl's figure until the answer is called. */
  addRig(rig: Rig, input: RigInput): () => void {
    const figure = new Figure(rig, input, this);
    this.#figures.set(rig.id, figure);
    this.#placeSigns();
    this.#wake();
    return () => {
      if (this.#figures.get(rig.id) === figure) this.#figures.delete(rig.id);
    };
  }

  setRig(id: string, input: RigInput): void {
    this.#figures.get(id)?.setInput(input);
    this.#placeSigns();
    this.#wake();
  }

  greet(id: string): void {
    this.#figures.get(id)?.greet();
    this.poke();
  }

  /** The owner lifts a vorl, or lets it go. */
  setHeld(id: string, offset: Offset | null): void {
    this.#figures.get(id)?.hold(offset);
    this.#placeSigns();
    this.poke();
  }

  setSign(id: string, element: HTMLElement | null): void {
    if (element) this.#signs.set(id, element);
    else this.#signs.delete(id);
    this.#placeSigns();
  }

  get cameraX(): number {
    return this.#camera.x;
  }

  /** The world x to look at until the owner looks around. */
  setFocus(x: number): void {
    this.#focus = x;
    if (!this.#hasLooked) this.#camera = restingAt(x - WORLD_CENTRE, this.fit.range);
    this.#place();
  }

  setSize(width: number, height: number): void {
    this.fit = fitVillage(width, height);
    this.#camera.x = clampCamera(this.cameraX, this.fit.range);
    this.setFocus(this.#focus);
    this.#options.onFit(this.fit);
  }

  /** Glides to show `x` of a layer with this parallax. */
  reveal(x: number, factor: number, onlyIfHidden = false): void {
    const isInView =
      Math.abs(offsetFromCentre(x, factor, this.cameraX)) <= this.fit.visible / 2 - REVEAL_MARGIN;
    if (!(onlyIfHidden && isInView)) this.glide(cameraToShow(x, factor));
  }

  glide(x: number): void {
    this.#look(
      this.reduced
        ? restingAt(x, this.fit.range)
        : { x: this.cameraX, v: 0, goal: clampCamera(x, this.fit.range) },
    );
  }

  /** Nudges in a row add up. */
  glideBy(dx: number): void {
    this.glide((this.#camera.goal ?? this.cameraX) + dx);
  }

  jump(x: number): void {
    this.#look(restingAt(x, this.fit.range));
  }

  /** Holds the camera at `x` until it is released. */
  drag(x: number): void {
    this.#isDragged = true;
    write(this.#root, 'data-dragging', 'true');
    this.jump(x);
  }

  release(speed: number): void {
    this.#isDragged = false;
    write(this.#root, 'data-dragging', null);
    this.#look({ ...this.#camera, v: this.reduced ? 0 : speed });
  }

  setReduced(reduced: boolean): void {
    if (reduced === this.reduced) return;
    this.reduced = reduced;
    if (reduced) {
      this.#camera = restingAt(this.cameraX, this.fit.range);
      for (const animated of this.#animated) this.#rest(animated);
      for (const figure of this.#figures.values()) figure.settle();
      this.#placeSigns();
    }
    this.#wake();
  }

  /** Whether the page is visible and the element on screen. */
  setSeen(isSeen: boolean): void {
    this.#isSeen = isSeen;
    this.poke();
  }

  /** The owner is here: the village stays awake for another three minutes. */
  poke(): void {
    this.#idleAt = performance.now() + IDLE_MS;
    this.#isIdle = false;
    this.#wake();
  }

  #look(camera: Camera): void {
    if (!this.#hasLooked) this.#options.onLook();
    this.#hasLooked = true;
    this.#camera = camera;
    this.#place();
    this.poke();
  }

  get #isPanning(): boolean {
    return this.#isDragged || !cameraAtRest(this.#camera);
  }

  /** Asks for a frame if anything can move, and tells the stylesheet when its own animations may rest. */
  #wake(): void {
    const isResting = !this.#isSeen || this.#isIdle;
    const isAlive = !this.reduced && this.#animated.size + this.#figures.size > 0;
    write(this.#root, 'data-resting', String(isResting));
    if (this.#request !== null) return;
    if (this.#root && !isResting && (this.#isPanning || isAlive))
      this.#request = requestAnimationFrame(this.#frame);
    else this.#lastFrame = null;
  }

  readonly #frame = (now: number): void => {
    const passed = this.#lastFrame === null ? null : now - this.#lastFrame;
    if (passed === null || passed >= this.#frameInterval() - 3) {
      this.#lastFrame = now;
      this.#isIdle = now > this.#idleAt;
      this.#advance(passed === null ? 1 / 60 : Math.min(passed / 1000, 0.1));
    }
    this.#request = null;
    this.#wake();
  };

  #frameInterval(): number {
    if (this.#isPanning) return 0;
    return [...this.#figures.values()].some(({ mode }) => mode !== 'inside') ? FRAME_MS_OUT : FRAME_MS_CALM;
  }

  #advance(dt: number): void {
    this.time += dt;
    if (!cameraAtRest(this.#camera)) {
      this.#camera = stepCamera(this.#camera, dt, this.fit.range);
      this.#place();
    }
    if (this.reduced) return;
    for (const animated of this.#animated) this.#step(animated);
    for (const figure of this.#figures.values()) figure.advance(dt);
    this.#placeSigns();
  }

  #step({ element, motion }: Animated): void {
    const { transform, opacity } = motionAt(motion, this.time);
    if (transform !== undefined) write(element, 'transform', transform);
    if (opacity !== undefined) write(element, 'opacity', String(opacity));
  }

  #rest({ element, motion, restOpacity }: Animated): void {
    write(element, 'transform', motion.base ?? null);
    write(element, 'opacity', restOpacity);
  }

  #place(): void {
    const x = this.cameraX;
    for (const [name, layer] of this.#layers)
      write(layer, 'transform', svg`translate(${-x * PARALLAX[name]} 0)`);
    this.#placeSigns();
    const edges = { left: x > 1 - this.fit.range, right: x < this.fit.range - 1 };
    if (edges.left === this.#edges.left && edges.right === this.#edges.right) return;
    this.#edges = edges;
    this.#options.onEdges(edges);
  }

  #placeSigns(): void {
    const shown: Sign[] = [];
    const others = new Map([...this.#figures].map(([id, { head }]) => [id, head]));
    for (const [id, element] of this.#signs) {
      const head = this.#figures.get(id)?.isWorking && others.get(id);
      write(element, 'data-state', head ? 'in' : 'out');
      if (!head) continue;
      shown.push({ element, head });
      others.delete(id);
    }
    const idle = [...others.values()].filter((head) => head !== null);
    hangSigns(shown, idle, this.fit.visible * this.fit.scale);
  }
}
