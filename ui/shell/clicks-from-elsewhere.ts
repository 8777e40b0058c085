/** Until the owner has seen what lies under their mouse now. */
const NOTICE_MS = 500;
/** A quick mouse is this far inside when the page first hears of it, in pixels. */
const EDGE = 50;

/**
 * A window of another site can lie above the page and ask for a double-click: the first click closes it, and the second would press what
 * was below. Such a mouse is suddenly there, and doesn't come in over the edge.
 */
export function ignoreClicksFromElsewhere(): void {
  const isInside = (at: number, size: number) => at > EDGE && at < size - EDGE;
  document.documentElement.addEventListener('pointerenter', ({ pointerType, clientX, clientY }) => {
    // A finger enters the page with each touch.
    if (pointerType === 'mouse' && isInside(clientX, innerWidth) && isInside(clientY, innerHeight))
      document.body.animate({ pointerEvents: ['none', 'none'] }, NOTICE_MS);
  });
}
