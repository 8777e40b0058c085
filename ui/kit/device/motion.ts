export interface Motion {
  keyframes: Keyframe[];
  /** In milliseconds. */
  duration: number;
}

export const prefersReducedMotion = (): boolean => matchMedia('(prefers-reduced-motion: reduce)').matches;

/** Moves the element once, unless the owner would rather have things keep still. */
export function playMotion(element: Element | null | undefined, motion: Motion | null): void {
  if (!motion || prefersReducedMotion()) return;
  element?.animate(motion.keyframes, { duration: motion.duration, easing: 'ease-out' });
}
