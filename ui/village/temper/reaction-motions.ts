// How a poked or shaken vorl moves.

import type { Motion } from '../../kit/device/motion.ts';
import type { Reaction } from './temper.ts';

/**
 * The transform functions come in the same order in every pose, so a browser can blend them one by
 * one. The shift comes first and is therefore not turned by the rotation.
 */
const pose = (x: number, y: number, degrees = 0, wide = 1, tall = 1): Keyframe => ({
  transform: `translate(${x}px, ${y}px) rotate(${degrees}deg) scale(${wide}, ${tall})`,
});

/** From rest through the poses, each at its share of the time, and back. */
const through = (duration: number, ...poses: [offset: number, pose: Keyframe][]): Motion => ({
  duration,
  keyframes: [pose(0, 0), ...poses.map(([offset, one]) => ({ ...one, offset })), pose(0, 0)],
});

/** `side` is where it jerks to: 1 right, -1 left. */
export function reactionMotion(reaction: Exclude<Reaction, 'none'>, side: number): Motion {
  // Squeak, grumble and growl use side; the others move the same way wherever the finger landed.
  switch (reaction) {
    case 'boop':
      return through(340, [0.3, pose(0, 2, 0, 1.08, 0.9)], [0.65, pose(0, -2, 0, 0.96, 1.05)]);
    case 'squeak':
      return through(
        420,
        [0.3, pose(9 * side, -7, 7 * side, 0.96, 1.04)],
        [0.7, pose(4 * side, 0, 2 * side, 1.03, 0.97)],
      );
    case 'grumble':
      // Frames without an offset are spread evenly, here about 63 ms apart. With side -1 and a
      // sway of 4 the vorl is at x = -1, turned 2.4 degrees.
      return {
        duration: 380,
        keyframes: [0, 4, -4, 3.5, -3, 2, 0].map((sway) => pose(5 * side + sway, 0, 0.6 * sway)),
      };
    case 'growl':
      return {
        duration: 460,
        keyframes: [0, 6, -6, 5, -5, 3, -2, 0].map((sway) =>
          pose(7 * side + sway, -1, 0.8 * sway, 1.04, 1.04),
        ),
      };
    case 'shout':
      // A squash, a leap and then a shake to both sides. The offsets have to rise, or the browser
      // refuses the keyframes.
      return through(
        700,
        [0.12, pose(0, 3, 0, 1.12, 0.86)],
        [0.32, pose(0, -12, 0, 0.94, 1.12)],
        [0.48, pose(6, -4, 4, 1.06, 1.02)],
        [0.62, pose(-6, -2, -4, 1.06, 1.02)],
        [0.78, pose(4, 0, 2)],
      );
    case 'hmph':
      return through(360, [0.35, pose(0, -5, 0, 0.97, 1.06)], [0.7, pose(0, 0, 0, 1.03, 0.97)]);
  }
}

export const DIZZY_MOTION: Motion = {
  duration: 1100,
  keyframes: [0, 14, -12, 9, -7, 4, -2, 0].map((degrees) => pose(0, 0, degrees)),
};
