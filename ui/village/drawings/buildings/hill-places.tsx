// The places on the hills: windmill, lighthouse and castle.

import { mixColor } from '../../../avatar/colors.ts';
import { shading, windowColor } from '../../light/palette.ts';
import { times } from '../../world/numbers.ts';
import { archPath, bricksPath, circlePath, placeAt, svg } from '../../world/path-text.ts';
import type { Lit } from '../scene-kit.tsx';
import {
  GlowDisc,
  GroundShadow,
  Line,
  MotionGroup,
  PropUse,
  Shape,
  Sided,
  SnowCap,
  useSceneIds,
} from '../scene-kit.tsx';
import { Flag, Roof } from './house.tsx';

/**
 * The origin is at the middle of the foot and up is negative, as in the other places. The cap is
 * painted before the sails and the hub after them, so the sails turn in front of the tower and
 * their spars meet under the hub's disc.
 */
export function WindmillArt({ p }: Lit) {
  const { front, detail } = shading(p);
  // One sail is drawn pointing up from the hub and repeated at four angles a quarter turn apart.
  // The hub is the origin of the moving group, and `base` sets it at y -68, where the disc drawn
  // afterwards must also stay. The sail's far corner lies about 50.7 from the hub, so it passes
  // some 17 above the foot; longer sails or a lower hub use up that room.
  return (
    <>
      <GroundShadow p={p} rx={26} ry={3} />
      <Sided p={p} d="M-22 0L-15-64H15L22 0Z" color={p.wall} />
      <Line
        d="M-10-62L-14-14M-3.4-62L-4.6-14M3.4-62L4.6-14M10-62L14-14"
        color={detail(p.wall, 0.25)}
        width={0.8}
        opacity={0.5}
      />
      <path d="M-22.4 0L-20.6-14H20.6L22.4 0Q0 4-22.4 0Z" fill={front(p.stone)} />
      <Line
        d={bricksPath(-21, -14, 21, 0, 5, 9)}
        color={detail(p.stoneDark, 0.1)}
        width={0.7}
        opacity={0.6}
      />
      <path d={archPath(-6.5, 6.5, 2, -20.5)} fill={front(p.door)} />
      <Shape d={circlePath(0, -38, 5.2)} fill={windowColor(p)} edge={1.8} stroke={p.woodDark} />
      <Sided p={p} d="M-19-64Q-16-84 0-88Q16-84 19-64Z" color={p.accent} edge={3} />
      <SnowCap p={p} d="M-16-75Q-12-87 0-89.4Q12-87 16-75Q8-72 0-78Q-8-72-16-75Z" edge={2.4} />
      <MotionGroup motion={{ kind: 'spin', period: 45, base: placeAt(0, -68) }}>
        {[45, 135, 225, 315].map((angle) => (
          <g key={angle} transform={`rotate(${angle})`}>
            <Shape d="M2.2-19V-48H16.2V-19Z" fill={front(p.wall)} edge={1.2} stroke={p.woodDark} />
            <Line d="M2.2-28.6h14M2.2-38.4h14M9.2-19V-48" color={p.woodDark} width={0.8} opacity={0.55} />
            <Line d="M0 0V-49" color={front(p.woodDark)} width={3.6} />
          </g>
        ))}
      </MotionGroup>
      <Shape d={circlePath(0, -68, 3.2)} fill={p.wood} edge={2.8} stroke={p.woodDark} />
      <GlowDisc p={p} r={16} at={[0, -38]} />
    </>
  );
}

export function LighthouseArt({ p }: Lit) {
  // The two coloured bands are separate shapes laid over the tower, so their corners repeat its
  // taper by hand. The wall is 13 wide to each side at y -6 and 9 at y -78, which gives about 12.1
  // at y -22, where the band has 12.2. A change of the tower's outline has to be carried over to
  // both bands.
  const { left, front, right } = shading(p);
  // Called on each render, lit or not, because a hook can't stand inside the `p.lit` branch that
  // uses its result.
  const { url } = useSceneIds();
  // Rocks are painted both before and after the tower, so that its foot sits between them. The
  // lantern room spans y -98 to -82, and its middle, -90, is shared by the glow and by the pivot
  // of the beam. The beam is drawn only while `p.lit` holds, and its opacity grows with the bloom:
  // 0.1 at bloom 0 and 0.6 at bloom 1.
  return (
    <>
      <GroundShadow p={p} rx={30} ry={3} />
      <path d="M-34 1Q-30-15-14-11Q0-18 14-12Q30-15 34 1Q0 4-34 1Z" fill={right(p.stoneDark)} />
      <Sided p={p} d="M-13-6L-9-78H9L13-6Z" color={p.wall} />
      <Sided p={p} d="M-12.2-22L-11.4-36H11.4L12.2-22ZM-10.6-50L-9.8-64H9.8L10.6-50Z" color={p.accent} />
      <path d={archPath(-3.4, 3.4, -6, -20)} fill={front(p.door)} />
      <path
        d="M-24 2Q-21-10-9-7Q0-9 8-6Q19-10 23 2Q0 5-24 2Z"
        fill={p.snow > 0 ? p.snowColor : left(p.stone)}
      />
      <Shape
        d={archPath(-1.5, 1.5, -27, -33) + archPath(-1.5, 1.5, -54, -60)}
        fill={p.window}
        edge={0.8}
        stroke={p.woodDark}
      />
      <rect
        x={-7.5}
        y={-98}
        width={15}
        height={16}
        rx={3}
        fill={windowColor(p)}
        stroke={p.woodDark}
        strokeWidth={1.2}
      />
      <rect x={-13} y={-83} width={26} height={5} rx={2.4} fill={front(p.woodDark)} />
      <Line d="M-12-82v-6H12v6M-6-82v-6M0-82v-6M6-82v-6" color={p.woodDark} width={0.9} />
      <circle cy={-115} r={2} fill={p.accentDark} />
      <Roof p={p} color={p.accent} apex={-112} eave={-99} half={11} />
      <GlowDisc p={p} r={30} at={[0, -90]} />
      {p.lit && (
        <MotionGroup className="v-glow" motion={{ kind: 'beam', period: 10, base: placeAt(0, -90) }}>
          <path d="M2 0L190-30V30Z" fill={url('beam')} fillOpacity={0.5 * (p.bloom + 0.2)} />
        </MotionGroup>
      )}
    </>
  );
}

export function CastleArt({ p }: Lit) {
  const { front, detail } = shading(p);
  // Seven merlons, 9 apart and 5.6 wide, run from -29.8 to 29.8 and so sit centred on the wall.
  // They start at y -61, 1 below the wall's top edge, and join the wall's own path, which leaves
  // no seam. The snow further down repeats the 9 and lies 0.4 in from each side.
  const merlons = times(7, (at) => svg`M${-29.8 + 9 * at} -61v-8h5.6v8Z`).join('');
  // The towers come after the wall and hide its ends: each is 26 wide around x -45 or 45, so it
  // reaches 2 past the wall's edge at 34. Within a tower the flag is painted before the roof,
  // which covers the foot of the pole. The tower's index plus 1 seeds the flag, so the two don't
  // share a seed.
  return (
    <>
      <Sided p={p} d={`M-34 6V-62H34V6Z${merlons}`} color={mixColor(p.stone, p.stoneDark, 0.25)} />
      <Line
        d={bricksPath(-34, -62, 34, 4, 7, 12)}
        color={detail(p.stoneDark, 0.1)}
        width={0.8}
        opacity={0.5}
      />
      <SnowCap p={p} d={times(7, (at) => svg`M${-29.4 + 9 * at} -69h4.8`).join('')} edge={2.4} />
      <Shape d={archPath(-11, 11, 6, -35)} fill={front(p.door)} edge={2.6} stroke={front(p.stoneDark)} />
      <Line d="M-3.4-32V5M3.4-32V5M-9-14H9" color={detail(p.door, 0.3)} width={1.2} opacity={0.6} />
      <Shape d={archPath(-4, 4, -44, -56)} fill={windowColor(p)} edge={1} stroke={p.stoneDark} />
      <path d="M-27-60h11v20l-5.5-4l-5.5 4ZM16-60h11v20l-5.5-4l-5.5 4Z" fill={front(p.accent)} />
      {[-45, 45].map((x, tower) => (
        <g key={x} transform={placeAt(x, 0)}>
          <Sided p={p} d="M-13 7V-84H13V7Q0 10-13 7Z" color={p.stone} />
          <Line
            d="M-13-28H13M-9-16h6M3-9h7M2-56h7"
            color={detail(p.stoneDark, 0.1)}
            width={0.9}
            opacity={0.6}
          />
          <path d="M-13-84H13V-79H-13Z" fill={p.shadow} fillOpacity={0.14} />
          <Shape
            d={archPath(-3.2, 3.2, -62, -74.2) + archPath(-3.2, 3.2, -38, -50.2)}
            fill={windowColor(p)}
            edge={1}
            stroke={p.stoneDark}
          />
          <Flag p={p} foot={-111} color={p.accent} seed={tower + 1} />
          <Roof p={p} color={p.blue} apex={-112} eave={-84} half={17} rows={2} />
          <GlowDisc p={p} r={16} at={[0, -54]} />
        </g>
      ))}
      {[-62, -27, 29, 63].map((x) => (
        <PropUse key={x} name="bush" x={x} y={Math.abs(x) > 40 ? 10 : 9} scale={0.55} />
      ))}
      <GlowDisc p={p} r={36} at={[0, -44]} />
    </>
  );
}
