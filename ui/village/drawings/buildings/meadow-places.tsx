// The places on the meadow: well, market, bridge, park and treehouse.

import { darken, mixColor } from '../../../avatar/colors.ts';
import { shading, windowColor } from '../../light/palette.ts';
import { steps } from '../../world/numbers.ts';
import type { Pair } from '../../world/path-text.ts';
import { archPath, circlePath, placeAt, plankLinesH, plankLinesV, svg } from '../../world/path-text.ts';
import type { CrownShape } from '../plants.tsx';
import { BareCrown, Crown, Flowers } from '../plants.tsx';
import type { Lit } from '../scene-kit.tsx';
import {
  Dots,
  GlowDisc,
  GroundShadow,
  Line,
  MotionGroup,
  PropUse,
  Shape,
  Sided,
  SnowCap,
  treeSway,
} from '../scene-kit.tsx';
import { Flag, Roof } from './house.tsx';

/**
 * The curved bottom of the barrel and both lines between its stones use the same arc, 22 by 6.5,
 * which keeps them parallel; change its radii in all three.
 */
export function WellArt({ p }: Lit) {
  const { front, detail } = shading(p);
  // The water is a smaller ellipse painted over the rim's, and what stays uncovered is the ring of
  // stone, white when there is snow. The posts run up to y -55, past the eaves at -53, and the
  // roof is painted last to hide their ends.
  return (
    <>
      <GroundShadow p={p} rx={28} ry={5} />
      <Sided p={p} d="M-22-22V-3a22 6.5 0 0 0 44 0V-22Z" color={p.stone} />
      <Line
        d="M-22-15a22 6.5 0 0 0 44 0M-22-9a22 6.5 0 0 0 44 0M-12-16v6M0-15v6M12-16v6M-17-11v6M-6-9v6M6-9v6M17-11v6M-11-3v5M0-2v5M11-3v5"
        color={detail(p.stoneDark, 0.1)}
        width={0.9}
        opacity={0.65}
      />
      <ellipse cy={-22} rx={22.6} ry={6.5} fill={p.snow > 0 ? p.snowColor : front(p.stoneDark)} />
      <ellipse cy={-22} rx={17} ry={4.2} fill={detail(p.water, 0.15)} />
      <Line d="M-12-21.6Q-9-20.4-6-20.4" color={p.waterLight} width={1.2} opacity={0.8} />
      <Line d="M-19.6-23V-55M19.6-23V-55" color={front(p.woodDark)} width={4} />
      <Line d="M-19-46H25v5h4" color={front(p.woodDark)} width={2} />
      <Line d="M0-46V-38M-4-34Q0-42 4-34" color={detail(p.woodDark, 0.2)} width={1.1} />
      <Shape d="M-5-34H5L3.6-27H-3.6Z" fill={front(p.wood)} edge={1} stroke={p.woodDark} />
      <Roof p={p} color={p.accent} apex={-73} eave={-53} half={28} rows={2} thick={4} />
    </>
  );
}

/**
 * Every second stripe of the awning, beginning with `first`, as one path per colour. A stripe is
 * 9.25 wide at the top and 11.25 at the hem, so the awning flares: stripe 0 goes from -37 to
 * -27.75 above and from -45 to -33.75 below, and stripe 1 starts at exactly those right-hand
 * corners. The hem's arc has half of 11.25 as its radius, so it spans the whole stripe. Change a
 * width and the start of the next stripe has to follow.
 */
const stripes = (first: number) =>
  steps(first, 8, 2)
    .map((at) => svg`M${-37 + 9.25 * at} -66h9.25L${-33.75 + 11.25 * at} -50a5.625 4.78 0 0 1-11.25 0Z`)
    .join('');

export function MarketArt({ p }: Lit) {
  const { left, front, right, detail } = shading(p);
  // Dims the two fixed fruit colours with the night by mixing in the wood, up to half of it when
  // `p.dark` is 1. The first pile takes its colour from the palette and goes without.
  const ripe = (color: string) => mixColor(color, p.wood, 0.5 * p.dark);
  // The order makes the stall look deep. The fruit is painted before the counter's top board,
  // which cuts off the lowest row, and the awning comes after the posts and the lantern's cord to
  // cover their upper ends. The awning's snow follows the stripes for the same reason.
  return (
    <>
      <GroundShadow p={p} rx={52} />
      <path d="M-33-50H33V-20H-33Z" fill={darken(p.woodDark, 0.25)} />
      <Line d="M-34.5 0V-52M34.5 0V-52" color={front(p.woodDark)} width={4.4} />
      <path d="M-33 1V-18H33V1Z" fill={front(p.wood)} />
      <Line d={plankLinesV(-34, -18, 34, 0, 8.5)} color={detail(p.wood, 0.3)} width={0.9} opacity={0.6} />
      <Dots
        at={[
          [-27, -25],
          [-20.4, -25],
          [-23.7, -30.4],
        ]}
        color={p.awning}
        width={7}
      />
      <Dots
        at={[
          [-11, -25],
          [-4.4, -25],
          [2.2, -25],
          [-7.7, -30.4],
          [-1.1, -30.4],
        ]}
        color={ripe('#ffb347')}
        width={7}
      />
      <Dots
        at={[
          [13, -25.4],
          [21, -25.4],
          [17, -31.4],
        ]}
        color={ripe('#8fd26e')}
        width={8}
      />
      <rect x={-39} y={-23} width={78} height={5.4} rx={2} fill={front(p.woodDark)} />
      <Shape d="M40 0V-15H55V0ZM40 0L55-15M40-15L55 0" fill={right(p.wood)} edge={1} stroke={p.woodDark} />
      <Shape
        d="M-54 0Q-58-10.5-54-21H-42Q-38-10.5-42 0ZM-55.4-6H-40.6M-55.4-15H-40.6"
        fill={left(p.wood)}
        edge={1.2}
        stroke={p.woodDark}
      />
      <Shape d="M-13-14H13V-6H-13Z" fill={front(p.wall)} edge={1} stroke={p.woodDark} />
      <Dots
        at={[
          [-6, -10],
          [0, -10],
          [6, -10],
        ]}
        color={p.accent}
        width={3.2}
      />
      <Line d="M28-48V-42" color={p.wood} width={0.9} />
      <Shape d={circlePath(28, -39, 3)} fill={windowColor(p)} edge={1} stroke={p.woodDark} />
      <path d={stripes(0)} fill={front(p.awning)} />
      <path d={stripes(1)} fill={front(p.wall)} />
      <Line d="M-44.6-50H44.6" color={p.shadow} width={0.8} opacity={0.16} />
      <SnowCap p={p} d="M-39-63L-37-67Q0-73 37-67L39-63Q26-60 14-63Q0-59-14-63Q-26-60-39-63Z" edge={2} />
      <GlowDisc p={p} r={22} at={[28, -39]} />
    </>
  );
}

/** Seen from the side; its spot slants it across the creek. */
export function BridgeArt({ p }: Lit) {
  const { front, right, detail } = shading(p);
  // Caps a parapet, with snow if there is any. Both sides of the bridge use it, so they turn white
  // together.
  const top = (d: string) => <Line d={d} color={p.snow > 0 ? p.snowColor : right(p.stoneDark)} width={4.2} />;
  // The skew works from the lamp's own point, so that point stays where `placeAt` puts it while
  // the lamp and its post straighten up. The lamp stands at y -9, on top of the post.
  const lamp = ([x, y]: Pair) => (
    // Upright, whatever the slant.
    <g transform={`${placeAt(x, y)} skewY(21)`}>
      <PropUse name="lamp" x={0} y={-9} scale={0.4} />
      <Shape d="M-3 2V-9H3V2Z" fill={front(p.stoneDark)} edge={1.6} />
    </g>
  );
  // The far parapet and its lamp come first, then the path, then the near wall with its cap and
  // lamp, so the path runs between the two sides. The dark shape at the start shows through the
  // arch. Its upper curve is the same as the one cut into the near wall and the one drawn along
  // the arch's edge, so all three must change together.
  return (
    <>
      <path d="M-26 14Q-24-10 4-10Q32-10 34 12Z" fill={p.shadow} fillOpacity={0.3} />
      <path d="M-62-1V-11Q-8-52 46-19V-10Q-8-30-62-1Z" fill={detail(p.stone, 0.12)} />
      {top('M-61-11Q-8-52 45-19')}
      {lamp([-61, -2])}
      <path d="M-64-1Q-8-43 48-11L60 3Q4-26-48 13Z" fill={p.path} />
      <path d="M-46 15V4Q8-42 62-3V9L34 12Q32-10 4-10Q-24-10-26 14Z" fill={front(p.stone)} />
      <Line
        d="M-43 8h9M-36 2h8M-24-8h6M28-10h7M38-3h9M47 4h10M38 7h5"
        color={detail(p.stoneDark, 0.1)}
        width={1}
        opacity={0.7}
      />
      <Line d="M-26 13Q-24-10 4-10Q32-10 34 11" color={front(p.stoneDark)} width={2.6} />
      {top('M-45 4Q8-42 61-3')}
      {lamp([60, 6])}
    </>
  );
}

// biome-ignore format: a table
const PARK_CROWN: CrownShape = {
  dark: [[28.5, -52, 20], [16, -40, 13], [41, -40, 13]], light: [[16, -44, 12], [41, -44, 12], [28.5, -60, 15]],
  shine: [28.5, -64, 5.5, 6], heart: [28.5, -52, 20],
};

export function ParkArt({ p }: Lit) {
  // The tree is bare below a leaf cover of 0.5 and has its crown from exactly 0.5 on. The trunk
  // and the bare branches are drawn around 0 in a group moved to x 28.5, but the crown sits
  // outside that group, with 28.5 written into its table and into its sway point. To move the
  // tree, change all of these. The sway point's y, -34, is the top of the trunk.
  return (
    <>
      <ellipse cy={1} rx={58} ry={8} fill={p.snow > 0 ? p.snowColor : p.path} fillOpacity={0.7} />
      <g transform={placeAt(28.5, 0)}>
        <GroundShadow p={p} rx={20} />
        <path d="M-4.6 1Q-2.4-4-2.4-34H2.4Q2.4-4 4.8 1Z" fill={shading(p).right(p.trunk)} />
        {p.leafCover < 0.5 && <BareCrown p={p} />}
      </g>
      {p.leafCover >= 0.5 && (
        <MotionGroup motion={treeSway('park', [28.5, -34])}>
          <Crown p={p} shape={PARK_CROWN} seed="park" />
        </MotionGroup>
      )}
      <PropUse name="bench" x={-15} y={0} scale={0.95} />
      <PropUse name="lamp" x={-47.2} y={0} scale={0.92} />
      {p.snow === 0 && (
        <Flowers
          p={p}
          byColour={[
            [
              [-22, 7],
              [-12, 8],
              [6, 7],
              [16, 6],
            ],
            [
              [-17, 8],
              [11, 7],
            ],
          ]}
          width={4.8}
        />
      )}
    </>
  );
}

// biome-ignore format: a table
const TREEHOUSE_CROWN: CrownShape = {
  dark: [[0, -104, 34], [-34, -84, 25], [34, -84, 25], [0, -80, 20]], light: [[-29, -92, 22], [29, -92, 22], [0, -112, 26]],
  shine: [0, -122, 8, 14], heart: [0, -98, 40],
};

export function TreehouseArt({ p }: Lit) {
  // The crown is painted before the house and is alone in its moving group, so the leaves sway
  // behind walls that stand still. They turn around y -62, where the trunk ends.
  const { front, right, detail } = shading(p);
  // Without leaves the small bare crown is reused, stretched to 2.2 by 1.9 and moved 1 to the
  // right, onto the middle of a trunk top that runs from -6 to 8. Further on, the platform is
  // painted after the ladder and the struts, and so covers their upper ends.
  return (
    <>
      <GroundShadow p={p} rx={46} />
      <path d="M-14 1Q-6-8-6-62H8Q8-8 17 1Q1 4-14 1Z" fill={right(p.trunk)} />
      <Line d="M-2-12V-26M4-30V-42M5-5V-14" color={detail(p.trunk, 0.3)} width={1} opacity={0.6} />
      {p.leafCover < 0.5 ? (
        <g transform="translate(1 14) scale(2.2 1.9)">
          <BareCrown p={p} />
        </g>
      ) : (
        <MotionGroup motion={treeSway('treehouse', [0, -62])}>
          <Crown p={p} shape={TREEHOUSE_CROWN} seed="treehouse" />
        </MotionGroup>
      )}
      <Line d="M-4-40L-20-56M6-40L20-56" color={front(p.woodDark)} width={2.6} />
      <Sided p={p} d="M-19-61V-90H19V-61Z" color={p.wood} />
      <Line d={plankLinesV(-19, -90, 19, -61, 6.3)} color={detail(p.wood, 0.3)} width={0.9} opacity={0.6} />
      <Flag p={p} foot={-110} color={p.accentDark} seed={7} />
      <Roof p={p} color={p.accent} apex={-108} eave={-88} half={26} rows={2} thick={4} />
      <Shape d={circlePath(-7, -76, 5)} fill={windowColor(p)} edge={1.6} stroke={p.woodDark} />
      <path d={archPath(5, 15, -61, -78)} fill={detail(p.door, 0.15)} />
      <Line d="M22-58V-2M33-58V-2" color={p.woodDark} width={1.4} />
      <Line d={plankLinesH(22, -60, 33, -4, 10)} color={p.wood} width={2.2} />
      <rect x={-30} y={-62} width={66} height={6} rx={2} fill={front(p.woodDark)} />
      <Shape d={`M-25-57v4${circlePath(-25, -50, 3)}`} fill={windowColor(p)} edge={1} stroke={p.woodDark} />
      <GlowDisc p={p} r={26} at={[-7, -76]} />
      <GlowDisc p={p} r={14} at={[-25, -50]} />
    </>
  );
}
