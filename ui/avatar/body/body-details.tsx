/*
 * Draws the parts that set one body apart from another: tails, ears, noses, spots and the like.
 * Each drawing is a function that takes the avatar's paint and returns SVG in the same 100 × 100
 * units as the outline. The table of shapes attaches it behind the outline, over it or on the
 * face, and that place decides what hides it. Coordinates are fixed numbers fitted to one body, so
 * a changed outline or face position needs its details moved by hand.
 */
import type { ReactNode } from 'react';
import { darken, INK, lighten } from '../colors.ts';
import { mirrorPair } from '../mirror-pair.tsx';
import { starPath } from './shape-paths.ts';
import './body-details.css';

/** The colours in which a body and its parts are painted, after the flush of anger. */
export interface BodyPaint {
  /** A reference to the body's gradient. */
  fill: string;
  /**
   * The plain colour after the flush; details shade it themselves with lighten and darken, while
   * fill brings the whole gradient.
   */
  base: string;
  light: string;
  dark: string;
  /** Unique to the avatar: every id that a drawing defines carries it. */
  uid: string;
}

/**
 * Called as a plain function while the body or face renders, not mounted as a component. A hook
 * inside would join the caller's hooks and break their order when the shape changes.
 */
export type BodyDetail = (paint: BodyPaint) => ReactNode;

/**
 * Starts at (27, 83), just inside the leaf's lower tip, so the outline painted later covers the
 * joint.
 */
export const leafStem: BodyDetail = ({ base }) => (
  <path
    d="M27 83C23.5 87 19.5 90.5 14 92"
    fill="none"
    stroke={darken(base, 0.3)}
    strokeWidth={3.4}
    strokeLinecap="round"
  />
);

/**
 * The middle vein breaks off between (43, 67) and (62, 41) to leave room for the face. The path
 * sets no fill: each piece is a single straight line and encloses nothing, but a piece with a
 * third point would be filled black.
 */
export const leafVeins: BodyDetail = ({ base }) => (
  <path
    d="M27 83L43 67M33 77L29 70M38 72L38 64M62 41L79 20M66 36L72 38M71 30L76 31"
    stroke={lighten(base, 0.55)}
    strokeWidth={1.5}
    strokeLinecap="round"
    opacity={0.75}
  />
);

/**
 * Half transparent, so the gradient still shows through the craters.
 */
export const moonCraters: BodyDetail = ({ base }) => (
  <g fill={darken(base, 0.1)} opacity={0.35}>
    <circle cx={63} cy={79} r={3.4} />
    <circle cx={72} cy={67} r={2.2} />
    <circle cx={26} cy={42} r={2.6} />
  </g>
);

/**
 * Takes nothing from the paint: white at low opacity lightens whatever colour the jelly has.
 */
export const jellyGloss: BodyDetail = () => (
  <>
    <path
      d="M28 49C25.8 55.5 25.6 63 27.5 70"
      fill="none"
      stroke="#fff"
      strokeWidth={4}
      strokeLinecap="round"
      opacity={0.38}
    />
    <circle cx={70} cy={44} r={2.3} fill="#fff" opacity={0.5} />
    <circle cx={65} cy={37} r={1.3} fill="#fff" opacity={0.45} />
  </>
);

/**
 * The arms span about x 9 to 21 and 79 to 91, while the body's sides run at 18 and 82. The outline
 * therefore hides their inner ends, and the shared gradient keeps the seam from showing.
 */
export const ghostArms: BodyDetail = ({ fill }) => (
  <g fill={fill}>
    <ellipse cx={15} cy={62} rx={6} ry={4.6} transform="rotate(-28 15 62)" />
    <ellipse cx={85} cy={62} rx={6} ry={4.6} transform="rotate(28 85 62)" />
  </g>
);

/**
 * The tail's three circles carry outlines; the fourth, without one, is painted over the middle to
 * hide the lines where they cross. The ears reach down to about y 41, below the body's top at 34,
 * so their roots vanish behind it.
 */
export const bunnyTailAndEars: BodyDetail = ({ fill, base }) => (
  <>
    <g fill={lighten(base, 0.85)}>
      <g stroke={lighten(base, 0.4)} strokeWidth={0.9}>
        <circle cx={79} cy={85} r={6.4} />
        <circle cx={85} cy={81} r={5.2} />
        <circle cx={84} cy={89} r={5} />
      </g>
      <circle cx={80} cy={85} r={5.6} />
    </g>
    <g fill={fill}>
      <ellipse cx={36} cy={21} rx={8} ry={20} transform="rotate(-9 36 21)" />
      <ellipse cx={64} cy={21} rx={8} ry={20} transform="rotate(9 64 21)" />
    </g>
    <g fill="#FFC2D6" opacity={0.95}>
      <ellipse cx={36} cy={22} rx={3.8} ry={13} transform="rotate(-9 36 22)" />
      <ellipse cx={64} cy={22} rx={3.8} ry={13} transform="rotate(9 64 22)" />
    </g>
  </>
);

/**
 * The tail is a thick stroke in the body's gradient, with its start well inside the right edge at
 * x 86. The ear is written once, left of x 50, and passed to mirrorPair.
 */
export const catTailAndEars: BodyDetail = ({ fill }) => (
  <>
    <path
      d="M74 78L82 80C96 79 99 68 94.5 59.5C92.5 55.5 90.5 52 91 48"
      fill="none"
      stroke={fill}
      strokeWidth={8}
      strokeLinecap="round"
    />
    {mirrorPair(
      <g strokeLinejoin="round">
        <path d="M17 52L21 15L46 33Z" fill={fill} stroke={fill} strokeWidth={4} />
        <path d="M23 44L24.5 23L39 35Z" fill="#FFB3C7" stroke="#FFB3C7" strokeWidth={2.4} opacity={0.9} />
      </g>,
    )}
  </>
);

/**
 * With faceY 60 the eyes sit at 60 and the mouth at 69; the nose fills the gap from 63.4 to about
 * 67. It does not follow faceY, so changing that number means moving this path too.
 */
export const catNoseAndWhiskers: BodyDetail = () => (
  <>
    <path
      d="M47.9 63.4H52.1Q53.2 63.6 52.4 64.6L50.7 66.6Q50 67.3 49.3 66.6L47.6 64.6Q46.8 63.6 47.9 63.4Z"
      fill="#FF8FA3"
    />
    {mirrorPair(
      <path
        d="M34 66L13 62.5M34 69L12 70M34 72L14 77.5"
        stroke={INK}
        strokeWidth={1.1}
        strokeLinecap="round"
        opacity={0.4}
      />,
    )}
  </>
);

/**
 * The pale tip repeats the tail's own curve from (98, 62) to (86, 58) and closes with a zigzag.
 * Both paths must change together, or the tip slips off the tail.
 */
export const foxTailAndEars: BodyDetail = ({ fill, base }) => (
  <>
    <path
      d="M76 88.5C90 92 101 78 98 62C96.8 55.5 96 50 94 44C89.5 47.5 87 52 86 58C84.5 66 80 72 72 74L62 84Z"
      fill={fill}
      stroke={fill}
      strokeWidth={2}
      strokeLinejoin="round"
    />
    <path
      d="M98 62C96.8 55.5 96 50 94 44C89.5 47.5 87 52 86 58L89.4 57L92 61L95 58.6Z"
      fill={lighten(base, 0.82)}
      stroke={lighten(base, 0.82)}
      strokeLinejoin="round"
    />
    {mirrorPair(
      <g strokeLinejoin="round">
        <path
          d="M18.5 50C15.5 35 16.5 19 19.8 10.2C21 7 25.6 6.4 28.4 9.2C36 17 42 24 46 31Z"
          fill={fill}
          stroke={fill}
          strokeWidth={3}
        />
        <path d="M22 42L24 15L35 30Z" fill={lighten(base, 0.8)} stroke={lighten(base, 0.8)} strokeWidth={2} />
      </g>,
    )}
  </>
);

/**
 * Follows the lower outline about one unit inside it, ending at y 89.8 against the body's 91, so a
 * rim of fur colour remains. Being attached over the body, it lies beneath eyes and mouth.
 */
export const foxLowerFace: BodyDetail = ({ base }) => (
  <path
    d="M9.8 63.2C20 64.5 30 60 40 60C45.5 60 47 62.5 50 62.5C53 62.5 54.5 60 60 60C70 60 80 64.5 90.2 63.2C85 66.5 82 69.2 79.6 73.4C73 84.8 62.6 89.8 50 89.8C37.4 89.8 27 84.8 20.4 73.4C18 69.2 15 66.5 9.8 63.2Z"
    fill={lighten(base, 0.82)}
  />
);

/**
 * Placed for faceY 57: it ends near y 64.7, above the mouth at 66.
 */
export const foxNose: BodyDetail = () => (
  <path
    d="M48.2 61.2H51.8Q53 61.4 52.2 62.4L50.7 64.1Q50 64.7 49.3 64.1L47.8 62.4Q47 61.4 48.2 61.2Z"
    fill={INK}
  />
);

/**
 * Ears and antenna each run 2 units under the body: the left ear ends at x 18 where the body
 * begins at 16, and the rod ends at y 30 below the top at 28. The bulb keeps its red whatever the
 * body's colour.
 */
export const robotEarsAndAntenna: BodyDetail = ({ base }) => (
  <>
    <g fill={darken(base, 0.22)}>
      <rect x={9} y={50} width={9} height={15} rx={3.5} />
      <rect x={82} y={50} width={9} height={15} rx={3.5} />
    </g>
    <path d="M50 30V17" stroke={darken(base, 0.3)} strokeWidth={2.6} strokeLinecap="round" />
    <circle className="robot-bulb" cx={50} cy={13.5} r={4.6} fill="#FF6F7D" />
    <circle cx={48.6} cy={12} r={1.4} fill="#fff" opacity={0.85} />
  </>
);

/**
 * Its centre is 26 + 24 = 50 and 38 + 18 = 56, the robot's faceX and faceY; the face leaves the
 * middle of the screen if one changes alone.
 */
export const robotScreen: BodyDetail = ({ base }) => (
  <rect
    x={26}
    y={38}
    width={48}
    height={36}
    rx={13}
    fill={lighten(base, 0.8)}
    stroke={darken(base, 0.1)}
    strokeWidth={0.9}
  />
);

/**
 * The spikes' bases lie below the body's top at y 28 and are covered by it. The side spikes lean
 * outwards by turning about points mirrored around x 50.
 */
export const dinoTailFeetAndSpikes: BodyDetail = ({ fill }) => (
  <>
    <path
      d="M76 90C91 92 102 76 98.5 52C95 62 88 70 80 71L64 84Z"
      fill={fill}
      stroke={fill}
      strokeWidth={3}
      strokeLinejoin="round"
    />
    <g fill={fill}>
      <ellipse cx={34} cy={90} rx={9.5} ry={5.2} />
      <ellipse cx={66} cy={90} rx={9.5} ry={5.2} />
    </g>
    <g fill="#FFA94D" stroke="#F08A24" strokeWidth={2} strokeLinejoin="round">
      <path d="M43.5 32L50 11L56.5 32Z" />
      <path d="M26.5 38L29 19L43 31Z" transform="rotate(-10 34 36)" />
      <path d="M73.5 38L71 19L57 31Z" transform="rotate(10 66 36)" />
    </g>
  </>
);

/**
 * Spans y 70 to 90: below the mouth at 66 and just within the body's end at 91.
 */
export const dinoBelly: BodyDetail = ({ base }) => (
  <ellipse cx={50} cy={80} rx={20} ry={10} fill={lighten(base, 0.7)} opacity={0.75} />
);

export const dinoNostrils: BodyDetail = () => (
  <g fill={INK} opacity={0.4}>
    <circle cx={47.4} cy={61.4} r={0.95} />
    <circle cx={52.6} cy={61.4} r={0.95} />
  </g>
);

/**
 * The mushroom's outline is only its cap, so the stem hangs here, behind it. It starts at y 60,
 * under the cap's edge at 64; the cap also covers the upper part of the ellipse, leaving a band
 * beneath the rim. The second path has no fill of its own and so shades the right side in faint
 * black.
 */
export const mushroomStem: BodyDetail = ({ base }) => (
  <>
    <path
      d="M33 60H67C67 70 68.5 79 70.5 86C72 91 69 93 62 93H38C31 93 28 91 29.5 86C31.5 79 33 70 33 60Z"
      fill={lighten(base, 0.8)}
    />
    <path d="M56 62H67C67 70 68.5 79 70.5 86C72 91 69 93 62 93H58C60.5 83 59.5 72 56 62Z" opacity={0.05} />
    <ellipse cx={50} cy={64} rx={29} ry={5} fill={darken(lighten(base, 0.7), 0.06)} />
  </>
);

export const mushroomSpots: BodyDetail = () => (
  <g fill="#fff" opacity={0.9}>
    <circle cx={30} cy={30} r={6.5} />
    <circle cx={71} cy={29} r={5.5} />
    <circle cx={50} cy={19.5} r={4} />
    <circle cx={82} cy={47} r={3.4} />
    <circle cx={18} cy={46} r={3.2} />
  </g>
);

/**
 * Defines a gradient of its own, with the uid in its id because ids are shared by the page. It
 * fades from nearly solid at (46, 46), under the body, to nothing at (3, 3), the tail's tip. The
 * pale circle is 5 units wider than the body's radius of 29 and shows as a halo.
 */
export const cometTail: BodyDetail = ({ base, light, uid }) => (
  <>
    <defs>
      <linearGradient id={`tail${uid}`} gradientUnits="userSpaceOnUse" x1={46} y1={46} x2={3} y2={3}>
        <stop offset={0} stopColor={base} stopOpacity={0.95} />
        <stop offset={0.55} stopColor={light} stopOpacity={0.6} />
        <stop offset={1} stopColor={light} stopOpacity={0} />
      </linearGradient>
    </defs>
    <circle cx={56} cy={60} r={34} fill={light} opacity={0.22} />
    <path d="M29 54C28 38 14 17 3 3C17 14 38 29 54 34Z" fill={`url(#tail${uid})`} />
    <path d="M37 47C31 34 19 20 8 8C20 19 34 31 48 36Z" fill="#fff" opacity={0.4} />
    <g fill="#FFE27A">
      <path d={starPath(14, 43.4, 5.4, 1.6, 4)} />
      <path d={starPath(32, 13.9, 3.9, 1.1, 4)} />
      <circle cx={6} cy={24} r={1.4} />
    </g>
  </>
);
