/** Stops the motion of drawings that nobody sees; a page can hold hundreds of vorls. */
const watcher =
  typeof IntersectionObserver === 'undefined'
    ? undefined
    : new IntersectionObserver(
        (entries) => {
          for (const { target, isIntersecting } of entries) rest(target as SVGSVGElement, !isIntersecting);
        },
        { rootMargin: '40px' },
      );

/** As the `ref` of a drawing, pauses all its animations while it is off-screen. */
export function pauseOffScreen(drawing: SVGSVGElement): () => void {
  watcher?.observe(drawing);
  return () => watcher?.unobserve(drawing);
}

function rest(drawing: SVGSVGElement, resting: boolean): void {
  drawing.toggleAttribute('data-resting', resting);
  if (resting) drawing.pauseAnimations();
  else drawing.unpauseAnimations();
}
