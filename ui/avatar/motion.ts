// Vorls move only where somebody sees it: a page can hold hundreds of them, and the brain needs the processor.

const BLINK_EVERY_MS = 5600;
const BLINK_MS = 400;
const CLOSED = [{ transform: 'none' }, { transform: 'scaleY(0.12)', offset: 0.3 }, { transform: 'none' }];
/** Vorls side by side don't breathe and blink as one. Few beats, as each of them wakes the page. */
const BEATS = 5;

export const anyBeat = () => Math.floor(Math.random() * BEATS) / BEATS;

const inSight = new Set<SVGSVGElement>();
let isBehind = false;
let blinking: ReturnType<typeof setInterval> | undefined;

const watcher =
  typeof IntersectionObserver === 'undefined'
    ? undefined
    : new IntersectionObserver(
        (entries) => {
          for (const { target, isIntersecting } of entries) {
            const drawing = target as SVGSVGElement;
            if (isIntersecting) inSight.add(drawing);
            else inSight.delete(drawing);
            rest(drawing, isBehind || !isIntersecting);
          }
          blinkWhileSeen();
        },
        { rootMargin: '40px' },
      );

/** As the `ref` of a drawing, has it move while it is in sight. */
export function moveInSight(drawing: SVGSVGElement): () => void {
  watcher?.observe(drawing);
  return () => {
    watcher?.unobserve(drawing);
    inSight.delete(drawing);
    blinkWhileSeen();
  };
}

/** Has all vorls rest, or move again, when the window goes behind others or comes back. */
export function restBehind(behind: boolean): void {
  isBehind = behind;
  for (const drawing of inSight) rest(drawing, behind);
  blinkWhileSeen();
}

function rest(drawing: SVGSVGElement, resting: boolean): void {
  drawing.toggleAttribute('data-resting', resting);
  if (resting) drawing.pauseAnimations();
  else drawing.unpauseAnimations();
}

/** A blink that ran all the time would have the page drawn anew for nothing, 93 % of it. */
function blinkWhileSeen(): void {
  const isSeen = inSight.size > 0 && !isBehind;
  if (isSeen === (blinking !== undefined)) return;
  clearInterval(blinking);
  blinking = isSeen ? setInterval(blink, BLINK_EVERY_MS / BEATS) : undefined;
}

let beat = 0;

function blink(): void {
  beat = (beat + 1) % BEATS;
  if (matchMedia('(prefers-reduced-motion: reduce)').matches) return;
  for (const drawing of inSight) {
    if (drawing.style.getPropertyValue('--beat') !== String(beat / BEATS)) continue;
    drawing.querySelector('.vorl-eyes')?.animate(CLOSED, BLINK_MS);
  }
}
