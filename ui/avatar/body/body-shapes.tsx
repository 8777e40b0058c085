/*
 * Describes the bodies a vorl can have and finds the one a word names. Each entry gives the
 * outline together with the numbers that everything else is placed by: face, head, eyes,
 * accessories and anchors for items. A helper completes the entries with defaults and full anchors
 * when the module loads. Avatars then look their body up and share the same object, so nothing may
 * write to it while drawing.
 */
import { VORL_SHAPES, type VorlShape } from '../../../core/foundation/vocabulary/look.ts';
import { type AnchorChanges, type Anchors, anchorsFor } from '../anchors.ts';
import * as details from './body-details.tsx';
import { crescentPath, eggPath, starPath } from './shape-paths.ts';

/**
 * With scale 0.86 a point 30 units from the middle ends up 25.8 units from x.
 */
interface Girth {
  x: number;
  scale: number;
}

/** One body in the 100 × 100 units of the drawing; it stands on a shadow centred at (50, 96). */
export interface BodyShape {
  /**
   * The box and the details repeat this outline's measurements in numbers of their own; a new path
   * needs those checked as well.
   */
  path: string;
  /** The box over which the body's gradient is stretched. */
  box: { x: number; y: number; w: number; h: number };
  faceX: number;
  /**
   * The height of the eyes' centres, and more than that: the mouth hangs 9 units lower, the busy
   * ring is split into its back and front here, and the accessories round the body scale about it.
   */
  faceY: number;
  /** The height of the top of the head. */
  top: number;
  /**
   * From centre to centre: 19 with faceX 50 puts the eyes at 40.5 and 59.5.
   */
  eyeGap: number;
  anchors: Anchors;
  /** The width of a stroke in the body's paint that softens sharp corners. */
  round?: number;
  /** Where an accessory made for a head at x 50 goes instead, and its tilt in degrees. */
  accessory?: { x: number; rot: number };
  /** What goes round the whole body instead: its middle there, and its width against the usual one. */
  around?: { scarf: Girth; headphones: Girth };
  /**
   * The middle of the highlight when facing front. Left out, it sits at x 37, 12 units below the
   * top; star and comet set it themselves because their tops are narrow or off centre.
   */
  shine?: { x: number; y: number };
  /**
   * Painted before the outline, which hides the roots of ears, tails and arms.
   */
  behind?: details.BodyDetail;
  /**
   * Painted on the outline but beneath the shine and the face, and shown facing away as well.
   */
  over?: details.BodyDetail;
  /**
   * Painted after the mouth and before glasses and face items; gone when the vorl faces away.
   */
  face?: details.BodyDetail;
}

/**
 * The type demands an entry for each VorlShape, so a new word does not compile until it has a
 * body. A box holds the real extent of the outline, not of its control points, or the gradient
 * would sit askew. The star has its centre at (50, 60) and points 36 units away: its top is 60 -
 * 36 = 24, its left edge 50 - 36 × cos 18° = 15.76, and its lowest points lie at 60 + 36 × cos 36°
 * = 89.12, which makes the height 65.12. The softening stroke is not counted in it.
 */
const SHAPES: Record<VorlShape, BodyShape> = {
  orb: shape({
    path: 'M17 57A33 33 0 0 1 83 57A33 33 0 0 1 17 57Z',
    box: { x: 17, y: 24, w: 66, h: 66 },
    faceY: 56,
    top: 24,
    eyeGap: 19,
    anchors: { head: { w: 20 }, back: { w: 32 }, hand: { x: 79 }, aura: { y: 57, rx: 44, ry: 43 } },
  }),
  bean: shape({
    path: eggPath({ top: 20, left: 16, widest: 58, bottom: 91 }),
    box: { x: 16, y: 20, w: 68, h: 71 },
    faceY: 56,
    top: 21,
    eyeGap: 19,
    anchors: { head: { w: 21 }, neck: { w: 30 }, back: { w: 33 }, hand: { x: 81 }, aura: { rx: 44, ry: 45 } },
  }),
  drop: shape({
    path: 'M50 13C55 27 83 37 83 62C83 79 68.5 91 50 91C31.5 91 17 79 17 62C17 37 45 27 50 13Z',
    box: { x: 17, y: 13, w: 66, h: 78 },
    faceY: 62,
    top: 27,
    eyeGap: 19,
    anchors: {
      head: { w: 18 },
      neck: { w: 27 },
      back: { w: 32 },
      hand: { x: 79 },
      aura: { y: 52, rx: 43, ry: 47 },
    },
  }),
  cloud: shape({
    path: 'M31 87C20.6 87 12.4 79 12.4 68.5C12.4 60.5 19 54.6 27.5 55C28 41 37.5 32 50 32C61 32 69.6 38.6 72.3 49C82.4 49.4 88.6 57.6 88.6 68C88.6 78.6 79.8 87 68.5 87Z',
    box: { x: 12.32, y: 32, w: 76.37, h: 55 },
    faceY: 67,
    top: 33,
    eyeGap: 20,
    anchors: {
      head: { w: 17.5 },
      neck: { y: 82, w: 29 },
      back: { w: 37 },
      hand: { x: 83, y: 78 },
      aura: { y: 60, rx: 48, ry: 37 },
    },
  }),
  pebble: shape({
    path: 'M21 52C22 35 38 23.4 58 23.4C75 23.4 86.6 39 86.6 58C86.6 77 70 90 49 90C31 90 20 70 21 52Z',
    box: { x: 20.93, y: 23.35, w: 65.7, h: 66.71 },
    faceY: 57,
    top: 24,
    eyeGap: 19,
    anchors: {
      head: { x: 53, w: 21 },
      neck: { w: 26 },
      back: { w: 32 },
      hand: { x: 82 },
      aura: { x: 54, rx: 43, ry: 43 },
    },
  }),
  star: shape({
    path: starPath(50, 60, 36, 19),
    box: { x: 15.76, y: 24, w: 68.48, h: 65.12 },
    faceY: 61,
    top: 27,
    eyeGap: 15,
    round: 9,
    shine: { x: 45, y: 44 },
    anchors: {
      head: { w: 10.5 },
      neck: { w: 23 },
      back: { w: 25 },
      hand: { x: 72 },
      aura: { y: 57, rx: 44, ry: 42 },
    },
  }),
  squircle: shape({
    path: 'M50 20C75 20 85 30 85 55C85 80 75 90 50 90C25 90 15 80 15 55C15 30 25 20 50 20Z',
    box: { x: 15, y: 20, w: 70, h: 70 },
    faceY: 57,
    top: 21,
    eyeGap: 20,
    anchors: {
      head: { w: 26.5 },
      neck: { w: 31 },
      back: { w: 34 },
      hand: { x: 82 },
      aura: { y: 55, rx: 45, ry: 44 },
    },
  }),
  leaf: shape({
    path: 'M24 86C8 52 34 20 82 16C89 54 66 86 24 86Z',
    box: { x: 18.87, y: 16, w: 64.5, h: 70 },
    faceY: 57,
    top: 26,
    eyeGap: 19,
    round: 3,
    accessory: { x: 50, rot: -26 },
    around: { scarf: { x: 46.5, scale: 0.8 }, headphones: { x: 50, scale: 0.86 } },
    anchors: {
      cx: 47,
      head: { x: 50, w: 17, rot: -26 },
      neck: { x: 44, y: 73, w: 20 },
      back: { y: 62, w: 26 },
      hand: { x: 76, y: 66 },
      aura: { x: 49, y: 51, rx: 44, ry: 46 },
    },
    behind: details.leafStem,
    over: details.leafVeins,
  }),
  moon: shape({
    path: crescentPath(48, 58, 34, 80, 32, 28),
    box: { x: 14, y: 24.7, w: 68, h: 67.3 },
    faceX: 43,
    faceY: 62,
    top: 28,
    eyeGap: 18,
    round: 3,
    accessory: { x: 41, rot: -14 },
    anchors: {
      cx: 48,
      head: { x: 41, y: 28.5, w: 15, rot: -14 },
      neck: { x: 44, w: 25 },
      back: { w: 33 },
      hand: { x: 77 },
      aura: { y: 58, rx: 44, ry: 44 },
    },
    over: details.moonCraters,
  }),
  jelly: shape({
    path: 'M50 25C72 25 80 44 84.5 68C87 81.5 85 89 78 89H22C15 89 13 81.5 15.5 68C20 44 28 25 50 25Z',
    box: { x: 14.26, y: 25, w: 71.47, h: 64 },
    faceY: 62,
    top: 28,
    eyeGap: 20,
    anchors: { head: { w: 20 }, neck: { y: 78, w: 33 }, back: { w: 34 }, hand: { x: 84 }, aura: { y: 57 } },
    over: details.jellyGloss,
  }),
  ghost: shape({
    path: 'M18 49C18 28 31.5 14 50 14C68.5 14 82 28 82 49V84Q74 100 66 84Q58 100 50 84Q42 100 34 84Q26 100 18 84Z',
    box: { x: 18, y: 14, w: 64, h: 78 },
    faceY: 50,
    top: 16,
    eyeGap: 20,
    anchors: { head: { w: 20 }, neck: { w: 30 }, hand: { x: 86 }, aura: { y: 53, ry: 46 } },
    behind: details.ghostArms,
  }),
  bunny: shape({
    path: eggPath({ top: 34, left: 17, widest: 64, bottom: 92 }),
    box: { x: 17, y: 34, w: 66, h: 58 },
    faceY: 64,
    top: 36,
    eyeGap: 19,
    anchors: {
      head: { w: 21 },
      neck: { w: 26 },
      back: { w: 32 },
      hand: { x: 79 },
      aura: { y: 46, rx: 44, ry: 50 },
    },
    behind: details.bunnyTailAndEars,
  }),
  cat: shape({
    path: eggPath({ top: 30, left: 14, widest: 62, bottom: 91 }),
    box: { x: 14, y: 30, w: 72, h: 61 },
    faceY: 60,
    top: 32,
    eyeGap: 19,
    anchors: {
      head: { w: 24 },
      neck: { w: 31 },
      back: { w: 35 },
      hand: { x: 83 },
      aura: { y: 57, rx: 48, ry: 43 },
    },
    behind: details.catTailAndEars,
    face: details.catNoseAndWhiskers,
  }),
  fox: shape({
    path: 'M50 30C67 30 79.5 36.5 83 48C84.8 54 87.5 59 92 63C86 66.5 83 69.5 80.5 74C74 86 63 91 50 91C37 91 26 86 19.5 74C17 69.5 14 66.5 8 63C12.5 59 15.2 54 17 48C20.5 36.5 33 30 50 30Z',
    box: { x: 8, y: 30, w: 84, h: 61 },
    faceY: 57,
    top: 31,
    eyeGap: 19,
    anchors: {
      head: { w: 24 },
      neck: { w: 31 },
      back: { w: 38 },
      hand: { x: 85 },
      aura: { y: 52, rx: 48, ry: 46 },
    },
    behind: details.foxTailAndEars,
    over: details.foxLowerFace,
    face: details.foxNose,
  }),
  robot: shape({
    path: 'M34 28H66A18 18 0 0 1 84 46V72A18 18 0 0 1 66 90H34A18 18 0 0 1 16 72V46A18 18 0 0 1 34 28Z',
    box: { x: 16, y: 28, w: 68, h: 62 },
    faceY: 56,
    top: 28,
    eyeGap: 20,
    anchors: {
      head: { w: 28 },
      neck: { y: 80, w: 33 },
      back: { w: 34 },
      hand: { x: 83 },
      aura: { y: 55, rx: 45, ry: 46 },
    },
    behind: details.robotEarsAndAntenna,
    over: details.robotScreen,
  }),
  dino: shape({
    path: eggPath({ top: 28, left: 15, widest: 61, bottom: 91 }),
    box: { x: 15, y: 28, w: 70, h: 63 },
    faceY: 57,
    top: 29,
    eyeGap: 19,
    anchors: {
      head: { w: 22 },
      neck: { w: 31 },
      back: { w: 34 },
      hand: { x: 83 },
      aura: { y: 56, rx: 48, ry: 44 },
    },
    behind: details.dinoTailFeetAndSpikes,
    over: details.dinoBelly,
    face: details.dinoNostrils,
  }),
  mushroom: shape({
    path: 'M11 56C11 31 28 13 50 13C72 13 89 31 89 56C89 61.5 85 64 78 64H22C15 64 11 61.5 11 56Z',
    box: { x: 11, y: 13, w: 78, h: 51 },
    faceY: 45,
    top: 14,
    eyeGap: 19,
    anchors: {
      head: { w: 23 },
      neck: { y: 69, w: 16 },
      back: { y: 50, w: 38 },
      hand: { x: 82, y: 63 },
      aura: { y: 52, ry: 44 },
    },
    behind: details.mushroomStem,
    over: details.mushroomSpots,
  }),
  comet: shape({
    path: 'M27 60A29 29 0 0 1 85 60A29 29 0 0 1 27 60Z',
    box: { x: 27, y: 31, w: 58, h: 58 },
    faceX: 56,
    faceY: 60,
    top: 32,
    eyeGap: 19,
    accessory: { x: 56, rot: 0 },
    shine: { x: 43, y: 41 },
    anchors: {
      cx: 56,
      head: { w: 20 },
      neck: { w: 22 },
      back: { w: 28 },
      hand: { x: 81 },
      aura: { x: 50, y: 52, ry: 44 },
    },
    behind: details.cometTail,
  }),
};

/** A word that is no shape draws an orb. */
export const shapeOf = (word: string): BodyShape => SHAPES[isShape(word) ? word : 'orb'];

/**
 * Asks the list of words rather than the table, because a plain object also answers to inherited
 * names such as "toString", which would then pass as a body. The cast is needed since includes on
 * a list of literal words accepts no arbitrary string.
 */
const isShape = (word: string): word is VorlShape => (VORL_SHAPES as readonly string[]).includes(word);

/**
 * What an entry has to spell out: faceX may be missing, and the anchors are changes to the usual
 * ones instead of a full set.
 */
type ShapeNumbers = Omit<BodyShape, 'anchors' | 'faceX'> & { faceX?: number; anchors: AnchorChanges };

/**
 * Being a function declaration, it can already be called by the table above it; a const in this
 * place would not be ready when the table is built.
 */
function shape({ anchors, faceX = 50, ...rest }: ShapeNumbers): BodyShape {
  // The anchors are worked out from faceY and top, but faceX is not passed on. A body off the
  // centre must therefore state its own cx among the anchor changes, as the comet does with 56 for
  // both; the moon shows that the two may differ, with its face at 43 and cx at 48.
  return { ...rest, faceX, anchors: anchorsFor(rest.faceY, rest.top, anchors) };
}
