/*
 * Pauses endless animations when the window is hidden or loses focus, and plays them again when it
 * is back. Every pass works on one set of paused animations, which lives as long as the effect.
 */
import { useEffect } from 'react';
import { restBehind } from '../avatar/motion.ts';

const EVENTS = ['focus', 'blur'] as const;

/** Stops all endless motion while the window isn't in front. What ends by itself goes on: it brings something. */
export function useRestBehind(): void {
  useEffect(() => {
    // Holds only what was paused here, so an animation that something else paused isn't started on
    // return.
    const resting = new Set<Animation>();
    // A window that is visible but without focus counts as behind, too.
    const isBehind = () => document.hidden || !document.hasFocus();

    function rest(): void {
      for (const animation of document.getAnimations()) {
        if (animation.playState !== 'running' || !isEndless(animation)) continue;
        animation.pause();
        resting.add(animation);
      }
    }

    function look(): void {
      restBehind(isBehind());
      if (isBehind()) {
        rest();
      } else {
        for (const animation of resting) animation.play();
        resting.clear();
      }
    }

    // Catches CSS animations that begin while the window is already behind, when no focus or blur
    // would follow.
    const started = () => isBehind() && rest();
    for (const event of EVENTS) window.addEventListener(event, look);
    document.addEventListener('animationstart', started);
    look();
    return () => {
      for (const event of EVENTS) window.removeEventListener(event, look);
      document.removeEventListener('animationstart', started);
      restBehind(false);
    };
  }, []);
}

/** A vorl's own motion rests by its drawing. */
function isEndless({ effect }: Animation): boolean {
  const target = effect instanceof KeyframeEffect ? effect.target : null;
  return effect?.getTiming().iterations === Number.POSITIVE_INFINITY && !target?.closest('.vorl');
}
