// Trees, bushes and flowers, each around the middle of its ground line.

import { lighten, mixColor } from '../../avatar/colors.ts';
import { fnv1a, seededRandom } from '../../kit/seeds.ts';
import { shading } from '../light/palette.ts';
import type { Palette } from '../light/palette-tables.ts';
import { goldenPhase } from '../stage/motion.ts';
import { times, wrap } from '../world/numbers.ts';
import type { Circle, Pair } from '../world/path-text.ts';
import { circlesPath, placeAt, scallopPath, svg } from '../world/path-text.ts';
import type { TreeKind } from '../world/prop-spots.ts';
import type { Lit } from './scene-kit.tsx';
import { Dots, GroundShadow, Line, MotionGroup, Shape, Sided, SnowCap, scatterInDisc } from './scene-kit.tsx';

/**
 * Coordinates count from the foot of the trunk, so upwards is negative. The dark circles are
 * painted first and show only where the light ones leave them uncovered, mostly low down and at
 * the sides.
 */
export interface CrownShape {
  dark: Circle[];
  light: Circle[];
  /** Where the light catches it when the sun stands above, and how far that spot follows the sun. */
  shine: [x: number, y: number, r: number, follows: number];
  /** The disc in which it blossoms. */
  heart: Circle;
}

// biome-ignore format: a table
const CROWNS: Record<TreeKind, CrownShape> = {
  0: { dark: [[0, -50, 23], [-12, -38, 14], [12, -38, 14]], light: [[-12, -43, 13.5], [12, -43, 13.5], [0, -57, 17]], shine: [0, -62, 6.5, 8], heart: [0, -49, 22] },
  1: { dark: [[0, -52, 20], [-14, -41, 12], [14, -43, 12], [0, -38, 10]], light: [[-10, -47, 13], [11, -49, 12.5], [0, -59, 14]], shine: [0, -63, 6, 6], heart: [0, -51, 20] },
  2: { dark: [[0, -54, 17], [-8, -42, 12], [8, -44, 12]], light: [[-7, -52, 12], [7, -56, 11], [0, -66, 10]], shine: [0, -67, 5, 4], heart: [0, -54, 17] },
};

/**
 * The same seed gives the same scatter on every render. Tree passes its kind as seed, so all trees
 * of a kind share one pattern of leaves or blossom.
 */
export function Crown({ p, shape, seed, other }: Lit & { shape: CrownShape; seed: string; other?: boolean }) {
  const [leaf, dark] = other ? [p.leafAlt, p.leafAltDark] : [p.leaf, p.leafDark];
  const { front, detail } = shading(p);
  // The highlight moves much further with the sun than the light circles do: with p.lightX at -0.5
  // the crown of kind 0 shifts its shine by -4 and its light circles by only -0.6.
  const [shineX, shineY, shine, follows] = shape.shine;
  const [x, y, reach] = shape.heart;
  // The number of spots follows the radius of the heart: for 22 there are 7 leaves, or 17 and 10
  // blossoms. The name is added to the seed so that the two blossom colours do not fall on the
  // same points. Scattering stops 1 short of the heart's edge.
  const scatter = (name: string, share: number) =>
    scatterInDisc(seed + name, Math.round(reach * share), [x, y], reach - 1);
  // Each leaf is a small cup 4 wide, started 2 to the left so that it is centred on its point.
  const leaves = scatter('l', 0.3).map(([at, down]) => svg`M${at - 2} ${down}q2 2.6 4 0`);
  return (
    <>
      <path d={circlesPath(shape.dark)} fill={detail(dark, 0.04)} />
      <path d={circlesPath(shape.light)} fill={front(leaf)} transform={placeAt(1.2 * p.lightX, 0)} />
      <circle
        cx={shineX + follows * p.lightX}
        cy={shineY}
        r={shine}
        fill={lighten(leaf, 0.32 - 0.25 * p.dark)}
        fillOpacity={0.5}
      />
      {p.blossom > 0 ? (
        <>
          <Dots at={scatter('a', 0.75)} color={p.blossomA} width={4} />
          <Dots at={scatter('b', 0.45)} color={p.blossomB} width={3} />
        </>
      ) : (
        <Line d={leaves.join('')} color={dark} width={0.9} opacity={0.6} />
      )}
    </>
  );
}

/** A tree's limbs in winter, above a trunk that ends at y -34. */
export function BareCrown({ p }: Lit) {
  const color = shading(p).right(p.trunk);
  // Each tip lies one unit above the end of a twig in the paths below. The two lists are not
  // linked, so a changed twig needs its tip changed too.
  const tips: Pair[] = [
    [-18, -66],
    [17, -70],
    [-8, -70],
    [7, -73],
    [0, -67],
    [-20, -52],
    [20, -57],
  ];
  return (
    <>
      <Line d="M0-28Q-4-38-11-45M0-30Q5-39 11-47M0-32V-50" color={color} width={3.6} />
      <Line
        d="M0-48V-66M-11-45Q-16-54-18-65M11-47Q16-58 17-69M0-52Q-6-59-8-69M0-55Q6-62 7-72M-11-45Q-16-47-20-51M12-49Q17-52 20-56"
        color={color}
        width={2.1}
      />
      <Dots at={tips} color={p.snowColor} width={4.4} />
    </>
  );
}

export function Tree({ p, kind }: Lit & { kind: TreeKind }) {
  // Squeezes a disc of 26 into a low strip before the trunk: heights lose their sign and stop at
  // 5, so a spot at [10, -18] lands at [10, 5] and one at [4, -3] at [4, 3].
  const fallen = scatterInDisc(`k${kind}f`, 9, [0, 0], 26).map(
    ([x, y]): Pair => [x, Math.min(Math.abs(y), 5)],
  );
  // Crown and fallen leaves depend on separate values, p.leafCover and p.fall, so leaves can lie
  // under a full crown as well as a bare one.
  return (
    <>
      <GroundShadow p={p} rx={22} />
      <path d="M-5.6 1Q-3-4-3-34H3Q3-4 5.8 1Q0 2.6-5.6 1Z" fill={shading(p).right(p.trunk)} />
      {p.leafCover < 0.5 ? (
        <BareCrown p={p} />
      ) : (
        <Crown p={p} shape={CROWNS[kind]} seed={`k${kind}`} other={kind === 1} />
      )}
      {p.fall > 0 && <Dots at={fallen} color={kind === 1 ? p.leafAlt : p.leaf} width={3} opacity={0.9} />}
    </>
  );
}

/**
 * From the bottom up, because later tiers are painted over earlier ones. Each base lies below the
 * apex of the tier before, by 14 and then 10, so no gap opens between them.
 */
const PINE_TIERS = [
  { half: 18, base: -12, apex: -44 },
  { half: 15, base: -30, apex: -58 },
  { half: 11, base: -48, apex: -72 },
];

/**
 * Each tier is a dark shape with a lighter one over it. The dark one sags 4 in the middle and the
 * light one 1.5, which leaves a dark rim below. The mix towards p.pine rises from 0.4 to 0.7 and 1
 * at the top. In the snow cap the scalloped edge has its first M replaced by L, so that it
 * continues the outline instead of starting a new one.
 */
export function Pine({ p }: Lit) {
  const { right, detail } = shading(p);
  return (
    <>
      <GroundShadow p={p} rx={16} />
      <path d="M-3 1V-14H3V1Z" fill={right(p.trunk)} />
      {PINE_TIERS.map(({ half, base, apex }, tier) => (
        <g key={half}>
          <Shape
            d={svg`M${-half} ${base}Q0 ${base + 8} ${half} ${base}L0 ${apex}Z`}
            fill={detail(p.pineDark, 0.1)}
            edge={2}
          />
          <Sided
            p={p}
            d={svg`M${-half} ${base}Q0 ${base + 3} ${half} ${base}L0 ${apex}Z`}
            color={mixColor(p.pineDark, p.pine, 0.4 + 0.3 * tier)}
            edge={3}
          />
          <SnowCap
            p={p}
            d={svg`M0 ${apex - 1}L${-half * 0.68} ${base - 8}${scallopPath(-half * 0.68, base - 8, half * 1.36, 3, 2).replace('M', 'L')}Z`}
            edge={2}
          />
        </g>
      ))}
    </>
  );
}

/** Shrubs keep much of their green in autumn, which sets the trees off. */
function shrubColors(p: Palette) {
  // With p.fall at 0 these are the plain leaf colours; at 1 they are mixed 0.88 of the way to the
  // pine's.
  const { front, detail } = shading(p);
  return {
    light: front(mixColor(p.leaf, p.pine, 0.88 * p.fall)),
    dark: detail(mixColor(p.leafDark, p.pineDark, 0.88 * p.fall), 0.04),
  };
}

export function Bush({ p, flowers }: Lit & { flowers?: boolean }) {
  const { light, dark } = shrubColors(p);
  return (
    <>
      <GroundShadow p={p} rx={20} />
      <path d="M-17 1A11 11 0 0 1-8-20H8A11 11 0 0 1 17 1Q0 4-17 1Z" fill={dark} />
      <path
        d={circlesPath([
          [0, -15, 12],
          [-10, -11, 8.6],
          [10, -12, 7.6],
        ])}
        fill={light}
      />
      <circle
        cx={5 * p.lightX}
        cy={-19}
        r={4.5}
        fill={lighten(light, 0.3 - 0.25 * p.dark)}
        fillOpacity={0.5}
      />
      {flowers && p.snow === 0 && (
        <Flowers
          p={p}
          byColour={[
            [
              [-12, -10],
              [4, -21],
              [12, -8],
              [-3, -12],
            ],
          ]}
          width={4.6}
        />
      )}
      <SnowCap
        p={p}
        d="M-18-14Q-16-20-10.6-20A12 12 0 0 1 10.6-20Q16-19 17-14Q12-12 8-16Q3-12-2-17Q-9-11-18-14Z"
      />
    </>
  );
}

export function Hedge({ p, length }: Lit & { length: number }) {
  // About one lobe per 15 of length, at least two: a length of 90 gets six.
  const count = Math.max(2, Math.round(length / 15));
  // The first argument shifts the row by a share of the spacing. At 0.5 each lobe is centred in
  // its part; the 0.55 used for light and snow moves them slightly right, 0.75 for a spacing of
  // 15, so the dark row shows on the left.
  const lobes = (along: number, y: number, r: number) =>
    circlesPath(times(count, (at) => [((at + along) * length) / count, y, r]));
  const { light, dark } = shrubColors(p);
  // The snow lies under the light lobes, so these drop from -9.5 to -7 when there is any. Their
  // tops then reach -15 and the snow's -19.5, which leaves a white edge of 4.5.
  return (
    <>
      <ellipse
        cx={length / 2}
        cy={1.5}
        rx={length * 0.58}
        ry={4}
        fill={p.shadow}
        fillOpacity={p.shadowOpacity}
      />
      <path d={lobes(0.5, -7, 9.5)} fill={dark} />
      <SnowCap p={p} d={lobes(0.55, -12.5, 7)} />
      <path d={lobes(0.55, p.snow > 0 ? -7 : -9.5, 8)} fill={light} />
    </>
  );
}

/**
 * Five directions 72 degrees apart, the first straight up; the cosine is negated because y grows
 * downwards.
 */
const PETALS = times(5, (at): Pair => [Math.sin(at * 0.4 * Math.PI), -Math.cos(at * 0.4 * Math.PI)]);

/** Flower heads of about this width, in the palette's three colours. They close and dim at night. */
export function Flowers({ p, byColour, width }: Lit & { byColour: Pair[][]; width: number }) {
  const dimmed = (color: string) => mixColor(color, p.grass, 0.5 * p.dark);
  // At a width of 5 the top petal sits 1.6 above the middle of the flower. The empty default
  // allows for callers such as Bush that pass fewer than three colours.
  const petals = (heads: Pair[] = []) =>
    heads.flatMap(([x, y]) => PETALS.map(([dx, dy]): Pair => [x + dx * width * 0.34, y + dy * width * 0.32]));
  // The yellow hearts come last, over the petals of all three colours.
  return (
    <>
      <Dots at={petals(byColour[0])} color={dimmed(p.flowers[0])} width={width * 0.5} />
      <Dots at={petals(byColour[1])} color={dimmed(p.flowers[1])} width={width * 0.5} />
      <Dots at={petals(byColour[2])} color={dimmed(p.flowers[2])} width={width * 0.5} />
      <Dots at={byColour.flat()} color={dimmed('#ffc247')} width={width * 0.36} />
    </>
  );
}

// biome-ignore format: a table
const BED: Pair[] = [[-12, -6], [-4, -9], [5, -7], [13, -5], [-8, -2], [1, -3], [9, -1], [-15, -1], [16, -9]];

export function FlowerBed({ p, seed }: Lit & { seed: number }) {
  // Picks plants by number after turning the bed by the seed: 0, 4 and 6 are those very plants for
  // seed 0, and 1, 5 and 7 for seed 1. Wrapping keeps at - seed from going negative, and its 9
  // must match the length of BED. The three calls below name each number from 0 to 8 once, so each
  // plant has exactly one colour.
  const spots = (...numbers: number[]) => BED.filter((_, at) => numbers.includes(wrap(at - seed, 9)));
  const { front, right } = shading(p);
  // Snow replaces the whole bed with a white mound and two bare stalks, so nothing below has to
  // allow for it.
  if (p.snow > 0) {
    return (
      <>
        <GroundShadow p={p} rx={20} ry={5} />
        <ellipse cy={-2} rx={22} ry={7} fill={p.snowColor} />
        <Line d="M-14-4v-4M6-5v-5" color={p.trunk} width={1.6} />
      </>
    );
  }
  // The stone rim follows only the front half of the soil's edge. The leaves sit 1 right and 1
  // below their flowers and are painted first, so they peep out from under them.
  return (
    <>
      <ellipse cy={-2} rx={22} ry={7} fill={front(p.soil)} />
      <Line d="M-22-2a22 7 0 0 0 44 0" color={right(p.stone)} width={2.4} />
      <Dots at={BED.map(([x, y]) => [x + 1, y + 1])} color={p.leafDark} width={6} />
      <Flowers p={p} byColour={[spots(0, 4, 6), spots(8, 2), spots(1, 3, 5, 7)]} width={5.4} />
    </>
  );
}

/** Tall flowers in clumps of three; the rows nearer the viewer stand taller. */
export function FlowerRow({ p, y, xs, row }: Lit & { y: number; xs: number[]; row: number }) {
  // Made anew from the row number on each render, so the flowers do not jump when the light
  // changes.
  const next = seededRandom(fnv1a(`row${row}`));
  // Each x becomes a clump at about -7, 0 and 7, with up to 2 of shift. The clump holds all three
  // colours, and their order moves on by one with each row: in row 1 they run 1, 2, 0, with
  // heights from 17 to 28. The draws go foot, height, bend, and their order fixes the look of the
  // row.
  const flowers = xs.flatMap((x) =>
    times(3, (at) => ({
      foot: x + (at - 1) * 7 + (next() - 0.5) * 4,
      height: 15 + 11 * next() + 2 * row,
      bend: (next() - 0.5) * 3,
      colour: (at + row) % 3,
    })),
  );
  // The second stroke is a small leaf 3 above the ground, on the side to which the stem bends.
  const stems = flowers.map(
    ({ foot, height, bend }) =>
      svg`M${foot} 0Q${foot + bend} ${-0.55 * height} ${foot + bend} ${-height}M${foot} -3q${Math.sign(bend) * 3} -2 ${Math.sign(bend) * 4} -6`,
  );
  // Uses the same foot, bend and height as the stem, 1 higher, so a head sits on its own stem.
  // Grouping by colour gives Flowers the lists it expects.
  const heads = times(3, (colour) =>
    flowers
      .filter((one) => one.colour === colour)
      .map(({ foot, bend, height }): Pair => [foot + bend, -height - 1]),
  );
  // Stems are drawn from y 0, and the base brings the row to its real height, so the skew leaves
  // the feet in place. Period and phase both depend on the row, which keeps neighbouring rows from
  // swaying in step.
  return (
    <MotionGroup
      motion={{
        kind: 'skew',
        deg: 3.4,
        period: 5 + (row % 3) * 0.8,
        phase: goldenPhase(3 * row + 1),
        base: placeAt(0, y),
      }}
    >
      <Line d={stems.join('')} color={p.pine} width={1.3} />
      <Flowers p={p} byColour={heads} width={7} />
    </MotionGroup>
  );
}
