import { prefersReducedMotion } from '../../kit/device/motion.ts';

const GLIDE = { duration: 320, easing: 'cubic-bezier(0.32, 0.72, 0, 1)' };

/**
 * Lets a list glide to where `scroll` takes it, or jump when that is far. The browsers' own smooth scrolling ends up
 * somewhere else when earlier messages come in meanwhile.
 */
export function glide(list: HTMLElement | null, scroll: () => void): void {
  if (!list) return;
  const before = list.scrollTop;
  scroll();
  const way = list.scrollTop - before;
  if (Math.abs(way) > 3 * list.clientHeight || prefersReducedMotion()) return;
  list.firstElementChild?.animate({ transform: [`translateY(${way}px)`, 'none'] }, GLIDE);
}

export const glideToEnd = (list: HTMLElement | null) => glide(list, () => list?.scrollTo(0, endOf(list)));

/** How far a list can be scrolled. While it glides, its `scrollHeight` tells more. */
export function endOf(list: HTMLElement): number {
  const content = list.firstElementChild as HTMLElement;
  return content.offsetHeight - list.clientHeight;
}
