// What the page and the owner's hands tell a stage.

import { type CameraSample, flingVelocity, type VillageFit } from './camera.ts';

/**
 * Camera positions are in world units from -`range` to `range`; a range of 0 means that there is
 * nowhere to look around.
 */
interface Stage {
  fit: VillageFit;
  cameraX: number;
  setSize(width: number, height: number): void;
  setSeen(isSeen: boolean): void;
  setReduced(reduced: boolean): void;
  poke(): void;
  drag(x: number): void;
  release(speed: number): void;
  jump(x: number): void;
  glide(x: number): void;
  glideBy(dx: number): void;
  reveal(x: number, factor: number, onlyIfHidden: boolean): void;
}

const DRAG_START_PX = 6;
const SIGNS_OF_LIFE = ['pointerdown', 'pointermove', 'keydown', 'wheel', 'touchstart'];

/** The element's size, whether anyone sees it, and whether they want motion. */
export function followPage(stage: Stage, element: HTMLElement, signal: AbortSignal): void {
  // Until the observer first reports, the element counts as on screen.
  const calm = window.matchMedia('(prefers-reduced-motion: reduce)');
  let isOnScreen = true;
  const measure = () => stage.setSize(element.clientWidth, element.clientHeight);
  const look = () => stage.setSeen(isOnScreen && !document.hidden);
  const reduce = () => stage.setReduced(calm.matches);
  const onScreen = (entries: IntersectionObserverEntry[]) => {
    // Several changes may come in one call, and only the latest still holds.
    isOnScreen = entries.at(-1)?.isIntersecting ?? true;
    look();
  };

  // Observers take no abort signal themselves, so each is disconnected by a listener on it.
  for (const observer of [
    new ResizeObserver(measure),
    new IntersectionObserver(onScreen, { threshold: 0.01 }),
  ]) {
    observer.observe(element);
    signal.addEventListener('abort', () => observer.disconnect());
  }
  document.addEventListener('visibilitychange', look, { signal });
  calm.addEventListener('change', reduce, { signal });
  for (const type of SIGNS_OF_LIFE)
    window.addEventListener(type, () => stage.poke(), { signal, passive: true });
  // The media query and the document report only changes, so the state at the start has to be told
  // here.
  measure();
  reduce();
  look();
}

/** Looking around: by dragging, the wheel, the arrow keys, and by moving the focus to something out of view. */
export function followInput(stage: Stage, element: HTMLElement, signal: AbortSignal): void {
  function wheel(event: WheelEvent): void {
    // A wheel that turns mostly up or down is left to the page.
    if (stage.fit.range === 0 || Math.abs(event.deltaX) <= Math.abs(event.deltaY)) return;
    event.preventDefault();
    // Screen pixels become world units: at a scale of 1.5, 30 pixels move the camera by 20.
    stage.jump(stage.cameraX + event.deltaX / stage.fit.scale);
  }

  function key(event: KeyboardEvent): void {
    const { range } = stage.fit;
    // With these modifiers the arrows belong to the browser, such as Alt and Left for going back.
    // Shift only makes the step longer.
    if (range === 0 || event.altKey || event.ctrlKey || event.metaKey) return;
    const step = event.shiftKey ? 220 : 90;
    if (event.key === 'ArrowLeft') stage.glideBy(-step);
    else if (event.key === 'ArrowRight') stage.glideBy(step);
    else if (event.key === 'Home') stage.glide(-range);
    else if (event.key === 'End') stage.glide(range);
    else return;
    // Reached only by keys that moved the camera; the others keep their usual effect.
    event.preventDefault();
  }

  function focus({ target }: FocusEvent): void {
    const spot = (target as Element).closest('[data-reveal]')?.getAttribute('data-reveal');
    const [x, factor] = spot?.split(',').map(Number) ?? [];
    // The attribute holds the world x and the parallax, as in "120,0.5". Because of `true`, focus
    // on something already in view doesn't move the camera.
    if (x && factor) stage.reveal(x, factor, true);
  }

  followDrags(stage, element, signal);
  // Not passive, or the handler could not keep the browser from scrolling too.
  element.addEventListener('wheel', wheel, { signal, passive: false });
  element.addEventListener('keydown', key, { signal });
  element.addEventListener('focusin', focus, { signal });
  element.addEventListener('dragstart', (event) => event.preventDefault(), { signal });
}

function followDrags(stage: Stage, element: HTMLElement, signal: AbortSignal): void {
  let press: { id: number; x: number; y: number; camera: number; isDrag: boolean } | null = null;
  let samples: CameraSample[] = [];
  let endedDrag = false;
  // Keeps the last twelve positions, from which the speed of a fling is worked out.
  const sample = (time: number) => (samples = [...samples.slice(-11), { time, x: stage.cameraX }]);

  function down(event: PointerEvent): void {
    // Cleared before anything can return, since a finger's drag may have left it set without a
    // click to clear it.
    endedDrag = false;
    const isOnVorl = (event.target as Element).closest('[data-vorl-drag]');
    // A second finger can't take over a running drag, and a press on a vorl's own handle is not
    // for the camera.
    if (press?.isDrag || stage.fit.range === 0 || event.button !== 0 || isOnVorl) return;
    press = { id: event.pointerId, x: event.clientX, y: event.clientY, camera: stage.cameraX, isDrag: false };
    samples = [];
    sample(event.timeStamp);
  }

  function move(event: PointerEvent): void {
    if (press?.id !== event.pointerId) return;
    const dx = event.clientX - press.x;
    // To become a drag, a press must go at least 6 pixels sideways and 1.2 times as far as it went
    // up or down: 10 across and 9 down is not enough, as that asks for 10.8.
    if (!press.isDrag) {
      // A steep move is no looking around.
      if (Math.abs(dx) < Math.max(DRAG_START_PX, 1.2 * Math.abs(event.clientY - press.y))) return;
      press.isDrag = true;
      // From here on the moves arrive even from outside the element. A press that never becomes a
      // drag is not captured, so its click stays with what lies under it.
      element.setPointerCapture(press.id);
    }
    // Reckoned from where the press began, so errors don't add up. The camera goes against the
    // pointer, and the scenery with it.
    stage.drag(press.camera - dx / stage.fit.scale);
    sample(event.timeStamp);
  }

  function up(event: PointerEvent): void {
    if (press?.id !== event.pointerId) return;
    endedDrag = press.isDrag;
    press = null;
    // A cancelled drag ends without a fling.
    if (endedDrag) stage.release(event.type === 'pointerup' ? flingVelocity(samples, event.timeStamp) : 0);
  }

  /** A drag that ends over a house doesn't open it. A finger's drag ends without a click, so a key's click passes. */
  function click(event: MouseEvent): void {
    if (endedDrag && event.detail > 0) {
      event.preventDefault();
      event.stopPropagation();
    }
    endedDrag = false;
  }

  element.addEventListener('pointerdown', down, { signal });
  element.addEventListener('pointermove', move, { signal });
  // A press that is no drag yet may end outside the element.
  window.addEventListener('pointerup', up, { signal });
  window.addEventListener('pointercancel', up, { signal });
  // In the capture phase this runs before the handlers of the things inside, so the click can
  // still be kept from them.
  element.addEventListener('click', click, { signal, capture: true });
}
