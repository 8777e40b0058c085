/*
 * Draws the hats as SVG fragments and lists them by item id. An entry takes the wearer's paint,
 * builds its hat and hands it to `onHead`, which moves, turns and scales it onto the head. The
 * hats therefore have coordinates of their own, in which negative y is up, and need no
 * measurements of the body. Elements written later lie on top, so their order matters. Hats with a
 * clip path or a gradient also take `uid`, because SVG ids hold for the whole page and two wearers
 * would otherwise share one.
 */
import { curvePoint, round2, starPath, twinklePath } from '../body/shape-paths.ts';
import type { ItemArt } from './item-art.ts';
import { FlowerArt, GoldGradient, onHead, Shine, Twinkle } from './item-pieces.tsx';

/**
 * `tilt` is in degrees and adds to the head's own rotation. `dy` is applied outside the scaling,
 * so it stays in avatar units however large the head is. The scale is `head.w / 19.5`, held
 * between 0.72 and 1.25: a width of 19.5 gives 1, and 30 gives 1.25 instead of 1.54.
 */
export const HEAD_ITEMS: Record<string, ItemArt> = {
  'head.party': { front: (paint) => onHead(paint, <PartyHat uid={paint.uid} />, { tilt: -7 }) },
  'head.beanie': { front: (paint) => onHead(paint, <Beanie />, { tilt: -3 }) },
  'head.cap': { front: (paint) => onHead(paint, <BallCap />, { tilt: -4 }) },
  'head.propeller': { front: (paint) => onHead(paint, <PropellerCap uid={paint.uid} />, { tilt: -3 }) },
  'head.chef': { front: (paint) => onHead(paint, <ChefHat />, { tilt: 2 }) },
  'head.flowercrown': { front: (paint) => onHead(paint, <FlowerCrown />, { dy: 1 }) },
  'head.wizard': { front: (paint) => onHead(paint, <WizardHat />, { tilt: -4 }) },
  'head.crown.gold': { front: (paint) => onHead(paint, <GoldCrown uid={paint.uid} />, { dy: 0.5 }) },
};

/** The round crown of a hat: half its width, the height of its top, and how high its sides rise. */
const domePath = (half: number, top: number, shoulder: number) =>
  `M${-half} 3C${-half - 1} ${shoulder} -9 ${top} 0 ${top}C9 ${top} ${half + 1} ${shoulder} ${half} 3Z`;

/**
 * The stripes run from x = -14 to 14, past the cone's base of ±11.5, and the clip path trims them
 * to its shape. The outline comes after the clipped group: inside it the outer half of the stroke
 * would be cut off, and before it the stripes would cover the inner half.
 */
function PartyHat({ uid }: { uid: string }) {
  const cone = 'M-11.5 2.5Q-4.5 -9 0 -27Q4.5 -9 11.5 2.5Z';
  return (
    <>
      <clipPath id={`${uid}-party`}>
        <path d={cone} />
      </clipPath>
      <path d={cone} fill="#FF6FA8" />
      <g clipPath={`url(#${uid}-party)`} strokeWidth={3.4}>
        <path d="M-14 -3L14 -13" stroke="#fff" opacity={0.92} />
        <path d="M-14 -12.5L14 -22.5" stroke="#FFD23F" />
        <Shine d="M-3 -6C-5 -14 -3 -22 0 -27" width={1.6} opacity={0.4} />
      </g>
      <path d={cone} fill="none" stroke="#D9487F" strokeLinejoin="round" />
      <ellipse cy={2.6} rx={12} ry={2.8} fill="#FF9AC4" stroke="#D9487F" strokeWidth={0.9} />
      <circle cy={-27.4} r={3.5} fill="#FFD23F" stroke="#E8A317" strokeWidth={0.8} />
      <circle cx={-1.1} cy={-28.5} r={1} fill="#fff" opacity={0.8} />
    </>
  );
}

function Beanie() {
  // The ribs follow the cuff, whose ends stand higher than its middle.
  const ribs = [-13.5, -9, -4.5, 0, 4.5, 9, 13.5].map((x) => {
    // Grows with the square of the distance from the middle, and lifts the lower end of a rib more
    // than the upper. At x = 0 a rib runs from -1.6 to 5.6; at x = ±13.5 `rise` is 4.56, so it
    // runs from -3.42 to 2.87 and is a little shorter.
    const rise = x ** 2 / 40;
    return `M${x} ${round2(-1.6 - 0.4 * rise)}V${round2(5.6 - 0.6 * rise)}`;
  });
  return (
    <>
      <path d={domePath(16.5, -17, -9)} fill="#4F8DF5" stroke="#3A6FD0" />
      <path
        d="M0 -4V-16M-9 -4Q-8.5 -11.5 -3 -15.5M9 -4Q8.5 -11.5 3 -15.5"
        fill="none"
        stroke="#3A6FD0"
        strokeWidth={0.9}
        strokeLinecap="round"
        opacity={0.5}
      />
      <Shine d="M-12 -9Q-8.5 -14 -1 -15.4" width={2} opacity={0.35} />
      <g stroke="#DDC59C" strokeWidth={0.9}>
        <path
          d="M-18 -3.4Q0 0.6 18 -3.4Q19 0 17 3.6Q0 9.4 -17 3.6Q-19 0 -18 -3.4Z"
          fill="#FFF3DE"
          strokeLinejoin="round"
        />
        <path d={ribs.join('')} strokeWidth={0.8} strokeLinecap="round" />
        <circle cy={-18.6} r={5} fill="#FFF3DE" />
      </g>
      <circle cx={-1.5} cy={-20.2} r={1.5} fill="#fff" opacity={0.8} />
    </>
  );
}

function BallCap() {
  // The peak comes last because it starts at x = 4.5, in front of the dome, and reaches out to
  // 27.5, well beyond the dome's half width of 16.
  return (
    <>
      <path d={domePath(16, -15.5, -8)} fill="#43B97F" stroke="#2E9A64" />
      <g fill="none" stroke="#2E9A64">
        <path
          d="M0 -15.3Q1.5 -6.5 0 2.5M-9 -12.4Q-12 -5 -10.6 2"
          strokeWidth={0.9}
          strokeLinecap="round"
          opacity={0.7}
        />
        <path d="M-16 1.4Q0 8 16 1.4" strokeWidth={2.4} />
      </g>
      <path d={starPath(-5.5, -6.5, 3.3, 1.5)} fill="#fff" opacity={0.92} />
      <circle cy={-15.7} r={1.9} fill="#2E9A64" />
      <g stroke="#B3BED3" strokeLinejoin="round">
        <path d="M5 1.2C12 -2.2 23 -1.2 27.5 5C22.5 9.8 12 9.2 4.5 6.2Z" fill="#F4F7FB" />
        <path d="M10 3.2Q17 2 23.5 5" fill="none" strokeWidth={0.9} opacity={0.7} />
      </g>
    </>
  );
}

function PropellerCap({ uid }: { uid: string }) {
  // Serves as clip path and as outline, so the coloured panels end where the line is drawn. The
  // three panels meet at x = ±5.2 and overrun the dome on its outer sides, which leaves its shape
  // to the clip path alone.
  const dome = domePath(15.5, -14.5, -8);
  // Both blades touch at x = 0 and share the `item-spin` group, so they move as one. The stick and
  // the hub stay outside it, and the hub follows the blades to hide the place where they meet.
  return (
    <>
      <clipPath id={`${uid}-prop`}>
        <path d={dome} />
      </clipPath>
      <g clipPath={`url(#${uid}-prop)`}>
        <rect x={-18} y={-18} width={12.8} height={24} fill="#FF5C6C" />
        <rect x={-5.2} y={-18} width={10.4} height={24} fill="#FFD23F" />
        <rect x={5.2} y={-18} width={12.8} height={24} fill="#4DA3FF" />
        <Shine d="M-12 -7Q-8 -12 -1 -13.3" width={2} opacity={0.4} />
      </g>
      <g fill="none" stroke="#2B3A67">
        <path d={dome} strokeLinejoin="round" opacity={0.35} />
        <path d="M-15.5 1.4Q0 7 15.5 1.4" strokeWidth={2.2} opacity={0.3} />
      </g>
      <circle cy={-14.6} r={2} fill="#fff" stroke="#C3CBDD" strokeWidth={0.7} />
      <rect x={-0.9} y={-21.5} width={1.8} height={7.6} rx={0.9} fill="#8A90A3" />
      <g className="item-spin">
        <ellipse cx={-8.4} cy={-21.5} rx={8.4} ry={2} fill="#FF5C6C" />
        <ellipse cx={8.4} cy={-21.5} rx={8.4} ry={2} fill="#4DA3FF" />
      </g>
      <circle cy={-21.5} r={1.7} fill="#FFD23F" stroke="#E8A317" strokeWidth={0.6} />
    </>
  );
}

function ChefHat() {
  // These shapes carry no fill or stroke, since they take both from the group around them; a
  // colour set here would show in both passes. The stroke of 2.4 in the grey pass reaches 1.2
  // beyond the edges, which is the width of the rim. The narrower rectangle closes the gap between
  // the puffs and the band.
  const puffsAndBand = (
    <>
      <circle cx={-9.5} cy={-13.5} r={8.2} />
      <circle cx={9.5} cy={-13.5} r={8.2} />
      <circle cy={-19.5} r={9.8} />
      <rect x={-8} y={-15} width={16} height={12} />
      <rect x={-14} y={-6} width={28} height={9.4} rx={2.6} />
    </>
  );
  return (
    <>
      {/* Drawn twice: what peeps out from under the white is a soft grey rim round the whole hat. */}
      <g fill="#D3DBEA" stroke="#D3DBEA" strokeWidth={2.4}>
        {puffsAndBand}
      </g>
      <g fill="#fff">{puffsAndBand}</g>
      <g fill="none" stroke="#E1E7F3" strokeWidth={1.1} strokeLinecap="round">
        <path d="M-4.6 -16.5Q-5 -11.5 -4 -7M4.6 -16.5Q5 -11.5 4 -7" />
        <path d="M-14 -1.8Q0 1 14 -1.8" strokeWidth={1} />
      </g>
      <ellipse rx={3.2} ry={1.7} transform="translate(-5 -23) rotate(-30)" fill="#EAF0FA" />
    </>
  );
}

/**
 * The start, control and end point of the curve that `FlowerCrown` also writes out as path data.
 * Change both together, or the flowers and leaves leave the vine. The curve doesn't touch its
 * control point: its top, at t = 0.5, is at y = -6, not -17.
 */
const VINE = [
  { x: -19.5, y: 5 },
  { x: 0, y: -17 },
  { x: 19.5, y: 5 },
] as const;
const onVine = (t: number) => curvePoint(...VINE, t);

/** From the ends to the big flower in the middle, which lies on top. */
const CROWN_FLOWERS = [
  { t: 0.1, r: 3.3, petal: '#FFB3D6', center: '#FFE066' },
  { t: 0.9, r: 3.3, petal: '#FFFFFF', center: '#FFD23F' },
  { t: 0.28, r: 4.3, petal: '#FFFFFF', center: '#FFD23F' },
  { t: 0.72, r: 4.3, petal: '#FFB86B', center: '#FFF1A8' },
  { t: 0.5, r: 5.4, petal: '#FF7DB0', center: '#FFE066' },
];

function FlowerCrown() {
  return (
    <>
      <path d="M-19.5 5Q0 -17 19.5 5" fill="none" stroke="#3FAE6A" strokeWidth={2.6} strokeLinecap="round" />
      {[0.19, 0.39, 0.61, 0.81].map((t) => (
        <VineLeaf key={t} t={t} />
      ))}
      {CROWN_FLOWERS.map(({ t, ...flower }) => {
        // `t` is taken out of the flower because it sets the place, the turn and the key, while
        // the rest goes to `FlowerArt` as it is. As a key it must differ from flower to flower.
        const { x, y } = onVine(t);
        return <FlowerArt key={t} x={x} y={y - 0.5} rot={t * 90} {...flower} />;
      })}
    </>
  );
}

function VineLeaf({ t }: { t: number }) {
  const { x, y } = onVine(t);
  // Two points close to either side of `t` give the slope of the vine there. Keep `t` at least
  // 0.02 from both ends, so that neither point lies beyond the vine.
  const [before, after] = [onVine(t - 0.02), onVine(t + 0.02)];
  // Since y grows downwards, a climbing vine has a negative angle. At t = 0.19 it is about -35°,
  // and the leaf, turned 25° further up, stands at -60°. At t = 0.81 the vine falls at 35° and the
  // leaf is at 10°.
  const direction = (Math.atan2(after.y - before.y, after.x - before.x) * 180) / Math.PI;
  return (
    <ellipse
      rx={4}
      ry={1.8}
      transform={`translate(${round2(x)} ${round2(y - 1.6)}) rotate(${round2(direction - 25)})`}
      fill="#5CCB8A"
      stroke="#3FAE6A"
      strokeWidth={0.6}
    />
  );
}

function WizardHat() {
  // The cone follows the brim so that it hides the part of the brim behind it. Of the two small
  // sparkles only `Twinkle` has the pulsing class and a delay; the other is a plain path.
  return (
    <g strokeLinejoin="round">
      <ellipse cy={2.8} rx={21} ry={5.2} fill="#5B3FC0" stroke="#432E94" />
      <path
        d="M-13.5 3C-10 -9 -5 -22 3 -31C6 -34.5 11.5 -33 12 -28.5C8.5 -28.5 8 -22 9 -13C9.6 -8 11.5 -3 13.5 3Z"
        fill="#7A5CF0"
        stroke="#5B3FC0"
      />
      <Shine d="M-9.5 -2Q-6 -16 1 -26" width={2} opacity={0.28} />
      <path
        d="M-12 -7.4Q0 -2 12.2 -7.4L12.9 -3Q0 2.5 -12.7 -3Z"
        fill="#FFCC4D"
        stroke="#E0A21B"
        strokeWidth={0.7}
      />
      <path d={starPath(-2.5, -15, 3.1, 1.4) + starPath(4.8, -22.5, 2.3, 1)} fill="#FFE27A" />
      <Twinkle x={2.2} y={-25.5} r={2.2} fill="#FFF6C9" delay={0.4} />
      <path d={twinklePath(5.5, -9.5, 1.8)} fill="#FFF6C9" />
    </g>
  );
}

function GoldCrown({ uid }: { uid: string }) {
  // The pearls sit on the four tips of the outline, with the same x and 0.7 or 0.8 higher, so a
  // tip that moves must take its pearl along. The band is drawn over the foot of the crown, and
  // the jewels over the band.
  return (
    <>
      <GoldGradient id={`${uid}-gold`} />
      <path
        d="M-15.5 3L-16.8 -9.5L-9 -3.8L-4.6 -15L0 -5.5L4.6 -15L9 -3.8L16.8 -9.5L15.5 3Z"
        fill={`url(#${uid}-gold)`}
        stroke="#C98A12"
        strokeWidth={1.1}
        strokeLinejoin="round"
      />
      <path
        d="M-15.5 3Q0 8 15.5 3L15.2 -1.4Q0 3.4 -15.2 -1.4Z"
        fill="#F0B02A"
        stroke="#C98A12"
        strokeWidth={0.8}
      />
      <g fill="#fff" stroke="#D9C9A0" strokeWidth={0.6}>
        <circle cx={-16.8} cy={-10.2} r={2.1} />
        <circle cx={-4.6} cy={-15.8} r={2.1} />
        <circle cx={4.6} cy={-15.8} r={2.1} />
        <circle cx={16.8} cy={-10.2} r={2.1} />
      </g>
      <g strokeWidth={0.5}>
        <circle cx={-8} cy={1.6} r={1.7} fill="#58B0FF" stroke="#2E86D0" />
        <circle cy={1.4} r={2.4} fill="#FF5C7A" stroke="#D63A5A" />
        <circle cx={8} cy={1.6} r={1.7} fill="#43D1A0" stroke="#22A97C" />
      </g>
      <Shine d="M-12.5 -2L-13.4 -6.5" width={1.2} opacity={0.6} />
      <Twinkle x={10.5} y={-10.5} r={2.8} delay={0.2} />
    </>
  );
}
