/*
 * Draws what is worn round the neck and lists it by item id. `atNeck` only moves a drawing to the
 * neck and doesn't scale it, so pieces that must fit take half the neck's width as `half` and work
 * out their ends from it. Their heights are fixed, which lets pendants hang at the same place on a
 * wide and on a narrow neck. Gradient ids begin with `uid` and end in a word of their own, so that
 * they clash neither with another wearer's nor with those of other items.
 */
import { curvePoint, round2, starPath } from '../body/shape-paths.ts';
import { mirrorPair } from '../mirror-pair.tsx';
import type { ItemArt } from './item-art.ts';
import { atNeck, collarPath, FlowerArt, GoldGradient, Shine, Twinkle } from './item-pieces.tsx';

/** Bands are as wide as the neck, a bow tie and a medal the same on every body. */
export const NECK_ITEMS: Record<string, ItemArt> = {
  'neck.bowtie': { front: (paint) => atNeck(paint, <BowTie />) },
  'neck.bandana': { front: (paint) => atNeck(paint, <Bandana half={paint.a.neck.w} />) },
  'neck.bell': { front: (paint) => atNeck(paint, <JingleBell half={paint.a.neck.w} uid={paint.uid} />) },
  'neck.lei': { front: (paint) => atNeck(paint, <Lei half={paint.a.neck.w} />) },
  'neck.medal': { front: (paint) => atNeck(paint, <Medal uid={paint.uid} />) },
  'neck.gem': { front: (paint) => atNeck(paint, <GemNecklace half={paint.a.neck.w} uid={paint.uid} />) },
};

function BowTie() {
  // Only the right wing is drawn, and `mirrorPair` adds the left. The 0 is needed: the default
  // axis of 50 would put the second wing near x = 100. The knot comes afterwards to cover the
  // inner ends of both wings.
  return (
    <g transform="translate(0 1.5)">
      {mirrorPair(
        <>
          <path
            d="M1.5 0C5 -5.8 10.6 -7.4 12.8 -4.2C14.4 -1.4 14.4 3.2 12.8 6C10.6 9 5 7.2 1.5 1.8Z"
            fill="#E5484D"
            stroke="#B8343B"
            strokeWidth={0.9}
            strokeLinejoin="round"
          />
          <Shine d="M4 -1.6Q7.6 -4.4 11.2 -3.6" width={1.2} opacity={0.45} />
          <g fill="#fff" opacity={0.85}>
            <circle cx={7} cy={0.6} r={0.95} />
            <circle cx={10.2} cy={2.8} r={0.85} />
          </g>
        </>,
        0,
      )}
      <rect
        x={-3.2}
        y={-3.2}
        width={6.4}
        height={7.4}
        rx={2.4}
        fill="#C93A41"
        stroke="#A92D34"
        strokeWidth={0.7}
      />
      <Shine d="M-1.4 -1.8V2.6" width={0.9} opacity={0.4} />
    </g>
  );
}

function Bandana({ half }: { half: number }) {
  // Places of the dots as parts of `half`, so they spread with the neck: at a half width of 20
  // they lie at ±6.8, ±12 and ±16.8. The middle is left free for the knot.
  const sides = [-0.84, -0.6, -0.34, 0.34, 0.6, 0.84];
  return (
    <g stroke="#1E8F84" strokeWidth={0.9} strokeLinejoin="round">
      <g fill="#2FB5A8">
        <path d="M-9.5 6.4Q0 10.4 9.5 6.4L1.3 16.6Q0 18.2 -1.3 16.6Z" />
        <path d={collarPath(half - 2, BANDANA_HEIGHT, BANDANA_SAG)} />
      </g>
      <g fill="#fff" stroke="none" opacity={0.92}>
        <circle cx={-3.6} cy={9.8} r={1.1} />
        <circle cx={3.6} cy={9.8} r={1.1} />
        <circle cy={13.6} r={1.1} />
        {sides.map((part) => (
          <circle key={part} cx={round2(part * half)} cy={round2(middleOfBandana(part))} r={0.95} />
        ))}
      </g>
      <circle cy={5.2} r={2.6} fill="#27A094" strokeWidth={0.8} />
      <Shine d={bandShine(half, 0.6)} width={1.2} opacity={0.35} />
    </g>
  );
}

/**
 * `collarPath` and `middleOfBandana` both read the height and the sag, so the dots follow when the
 * band changes. The knot and the hanging corner have fixed coordinates and must be moved by hand.
 */
const BANDANA_HEIGHT = 5.2;
/**
 * The y of the curve's control point, not of its lowest point. The upper edge sinks halfway from
 * -1.5 to 6, that is to 2.25. With half the height added, the middle line is at 4.85 in the centre
 * and at 1.1 at the ends.
 */
const BANDANA_SAG = 6;

/** The height of the band's middle line; `part` runs from -1 at its left end to 1 at its right. */
const middleOfBandana = (part: number) =>
  -1.5 + ((BANDANA_SAG + 1.5) / 2) * (1 - part ** 2) + BANDANA_HEIGHT / 2;

/** Light on the left part of a band that hangs `drop` below the neck line there. */
const bandShine = (half: number, drop: number) =>
  `M${round2(-0.7 * half)} ${drop}Q${round2(-0.3 * half)} ${drop + 2.5} ${round2(-0.1 * half)} ${drop + 3.1}`;

function JingleBell({ half, uid }: { half: number; uid: string }) {
  // The lower edge of this collar has its lowest point at y = 6.5 for any `half`, and the ring,
  // with its centre at 8 and a radius of 1.5, hangs from just there. Another height or sag needs
  // the bell moved too. The clapper is drawn before the rim, so that only its lower part shows.
  return (
    <>
      <path d={collarPath(half - 2, 4)} fill="#E5484D" stroke="#B8343B" strokeWidth={0.8} />
      <Shine d={bandShine(half, 0)} width={1.1} opacity={0.35} />
      <GoldGradient id={`${uid}-bell`} />
      <g stroke="#C98A12" strokeWidth={0.8}>
        <circle cy={8} r={1.5} fill="none" strokeWidth={0.9} />
        <circle cy={17.5} r={1.25} fill="#C98A12" stroke="none" />
        <path d="M-4.2 14.6C-4.5 9.8 4.5 9.8 4.2 14.6L5 16H-5Z" fill={`url(#${uid}-bell)`} />
        <ellipse cy={16.1} rx={5.2} ry={1.3} fill="#EBA821" strokeWidth={0.6} />
        <path d="M0 14.6V16" strokeLinecap="round" />
      </g>
      <Shine d="M-2.5 11.8Q-2.9 13.2 -2.7 14.2" width={0.9} opacity={0.75} />
    </>
  );
}

const LEI_COLORS = [
  { petal: '#FF7DB0', center: '#FFE066' },
  { petal: '#FFB347', center: '#FFF1A8' },
  { petal: '#FFFFFF', center: '#FFD23F' },
  { petal: '#FF6B6B', center: '#FFE066' },
  { petal: '#C58BFF', center: '#FFF1A8' },
  { petal: '#FFE066', center: '#FF9F43' },
];

/**
 * Eight leaves fill the gaps between nine flowers. The 8 by which `Lei` divides is the number of
 * gaps, so it must change along with these lists.
 */
const LEAVES = [0, 1, 2, 3, 4, 5, 6, 7];
const FLOWERS = [...LEAVES, 8];

function Lei({ half }: { half: number }) {
  // Keeps the outermost flowers at about the neck's edge. With a `half` of 20 the string ends at
  // 15.5, and a flower's petals reach some 4.8 further.
  const end = half - 4.5;
  // The same curve as the path below; the two must agree for the flowers to stay on their string.
  const onString = (t: number) => curvePoint({ x: -end, y: -0.5 }, { x: 0, y: 17 }, { x: end, y: -0.5 }, t);
  return (
    <>
      <path
        d={`M${-end} -0.5Q0 17 ${end} -0.5`}
        fill="none"
        stroke="#3FAE6A"
        strokeWidth={2}
        strokeLinecap="round"
      />
      <g fill="#5CCB8A" stroke="#3FAE6A" strokeWidth={0.5}>
        {LEAVES.map((i) => {
          // The added half puts a leaf midway between two flowers: leaf 0 is at t = 0.0625,
          // between the flowers at 0 and 0.125.
          const { x, y } = onString((i + 0.5) / 8);
          // Leaves lie below and above the string in turn. `cy` applies within the turned frame,
          // so a leaf swings about its point on the string and not about its own centre.
          const { cy, turn } = i % 2 === 1 ? { cy: 2.6, turn: 28 } : { cy: -2.4, turn: -28 };
          const transform = `translate(${round2(x)} ${round2(y)}) rotate(${turn})`;
          return <ellipse key={i} cy={cy} rx={3.2} ry={1.5} transform={transform} />;
        })}
      </g>
      {FLOWERS.map((i) => {
        // Starts again after six colours, so flowers 6, 7 and 8 look like 0, 1 and 2. The
        // remainder is always a valid index, which the cast tells the type checker.
        const colors = LEI_COLORS[i % LEI_COLORS.length] as (typeof LEI_COLORS)[number];
        // Five petals look the same after every 72°, so steps of 37° turn neighbours by about half
        // a petal against each other.
        return <FlowerArt key={i} {...onString(i / 8)} r={3.9} rot={i * 37} {...colors} />;
      })}
    </>
  );
}

function Medal({ uid }: { uid: string }) {
  // The ribbon is one slanting strip and its mirror image about x = 0, which cross near their
  // lower ends. The disc comes later and covers those ends, so no join shows.
  return (
    <>
      <GoldGradient id={`${uid}-medal`} />
      {mirrorPair(
        <>
          <path
            d="M-13.5 -1.8L-7.8 -1.8L2 9.6L-3.6 10.6Z"
            fill="#4D7CFF"
            stroke="#3558C9"
            strokeWidth={0.8}
            strokeLinejoin="round"
          />
          <path d="M-10.8 -1.6L0.4 10" stroke="#fff" strokeWidth={1.3} opacity={0.8} />
        </>,
        0,
      )}
      <g transform="translate(0 14.4)" stroke="#C98A12">
        <circle r={6.8} fill={`url(#${uid}-medal)`} strokeWidth={0.9} />
        <circle r={4.3} fill="none" stroke="#E0A21B" strokeWidth={0.8} />
        <path d={starPath(0, 0.2, 3.2, 1.4)} fill="#E8A317" strokeWidth={0.4} />
        <Shine d="M-4.2 -3A5 5 0 0 1 -1.4 -4.6" width={1.1} opacity={0.7} />
      </g>
    </>
  );
}

function GemNecklace({ half, uid }: { half: number; uid: string }) {
  // The chain's lowest point is at y = 5.75 whatever `half` is, so the ring at 5.9 always encloses
  // it. The facets are see-through layers over the gradient and reuse the corners of the gem's
  // outline; move a corner in all of them.
  return (
    <>
      <linearGradient id={`${uid}-gem`} x2={0.4} y2={1}>
        <stop offset={0} stopColor="#B9F0FF" />
        <stop offset={0.55} stopColor="#58B8F8" />
        <stop offset={1} stopColor="#2F86E0" />
      </linearGradient>
      <g fill="none" strokeLinecap="round">
        <path d={`M${1 - half} -1Q0 12.5 ${half - 1} -1`} stroke="#E0A21B" strokeWidth={1.2} />
        <circle cy={5.9} r={1.6} stroke="#C98A12" strokeWidth={0.9} />
      </g>
      <path
        d="M-6 10L-3.6 6.9H3.6L6 10L0 18.6Z"
        fill={`url(#${uid}-gem)`}
        stroke="#2E7AC9"
        strokeWidth={0.9}
        strokeLinejoin="round"
      />
      <path d="M-3.6 6.9L-1.9 10H1.9L3.6 6.9Z" fill="#fff" opacity={0.55} />
      <path d="M-6 10H-1.9L0 18.6Z" fill="#fff" opacity={0.22} />
      <path d="M6 10H1.9L0 18.6Z" fill="#1F5FB8" opacity={0.22} />
      <path d="M-6 10H6M-1.9 10L0 18.6L1.9 10" fill="none" stroke="#fff" strokeWidth={0.5} opacity={0.7} />
      <Twinkle x={-5.8} y={7.2} r={2.5} delay={0.3} />
    </>
  );
}
