import { hasFinePointer } from '../kit/device/platform.ts';

const PAUSE_MS = 1000;
/** Until the owner has seen what lies under their mouse now. */
const NOTICE_MS = 500;
/** A quick mouse is this far inside when the page first hears of it, in pixels. */
const EDGE = 50;
/** Of a window that nobody overlooks, in pixels */
const SMALLEST = 300;

/**
 * Another site can lead here while somebody types and clicks on its page, and the rest of that is no message to a vorl. So no key counts
 * until a click shows that they have seen this page, or Tab, for who uses no mouse. Where nobody can tell who led here, as at home over
 * http or with “Back”, a moment without any key is enough. In a tiny window in a corner nothing counts at all.
 */
export function ignoreInputFromElsewhere(): void {
  const [opened] = performance.getEntriesByType('navigation') as PerformanceNavigationTiming[];
  let isUnseen = opened?.serverTiming?.some(({ name }) => name === 'elsewhere') === true;
  let keysFrom = 0;
  let clicksFrom = 0;
  let pause = PAUSE_MS;
  const hold = (ms = pause) => {
    pause = ms;
    keysFrom = performance.now() + ms;
  };
  const holdClicks = () => {
    const ms = isUnseen ? PAUSE_MS : NOTICE_MS;
    clicksFrom = performance.now() + ms;
    document.body.animate({ pointerEvents: ['none', 'none'] }, ms);
  };
  // A phone on its side is as low, and opens no such windows.
  const isTiny = () => hasFinePointer() && Math.min(innerWidth, innerHeight) < SMALLEST;
  const begin = () => {
    hold(PAUSE_MS);
    holdClicks();
    document.body.inert = isTiny();
  };
  if (isUnseen || opened?.type === 'back_forward' || !window.isSecureContext) begin();
  window.addEventListener('pageshow', ({ persisted }) => persisted && begin());
  // Not the other way round: a phone's keyboard leaves little room.
  window.addEventListener('resize', () => {
    if (!isTiny()) document.body.inert = false;
  });

  // Its window can also lie above this one until the first click of two: then the mouse is suddenly here, and came in over no edge.
  const isInside = (at: number, size: number) => at > EDGE && at < size - EDGE;
  document.documentElement.addEventListener('pointerenter', ({ pointerType, clientX, clientY }) => {
    // A finger enters the page with each touch.
    if (pointerType === 'mouse' && isInside(clientX, innerWidth) && isInside(clientY, innerHeight))
      holdClicks();
  });

  // Behind a link that was followed from here, a page can close itself while somebody types there, also much later.
  let hasLinked = false;
  const follow = ({ target }: Event) => {
    hasLinked ||= (target as Element).closest('a[target="_blank"]') !== null;
  };
  for (const press of ['click', 'auxclick', 'contextmenu']) window.addEventListener(press, follow, true);
  document.addEventListener('visibilitychange', () => {
    if (!hasLinked || document.visibilityState === 'hidden') return;
    hold(NOTICE_MS);
    holdClicks();
  });

  const see = () => {
    if (document.body.inert) return;
    // One of a row, as in a game
    if (performance.now() < clicksFrom) return holdClicks();
    isUnseen = false;
    keysFrom = 0;
  };
  window.addEventListener('pointerdown', see, true);
  const ignore = (event: KeyboardEvent) => {
    if (event.key === 'Tab' && !isTiny()) isUnseen = false;
    if (!document.body.inert && !isUnseen && performance.now() > keysFrom) return;
    hold();
    event.preventDefault();
    event.stopImmediatePropagation();
    // So that a field doesn't look as if it took them.
    if (isUnseen) (document.activeElement as HTMLElement | null)?.blur();
  };
  window.addEventListener('keydown', ignore, true);
}
