// The sky: its colours, stars, sun and moon, clouds and birds.

import { memo } from 'react';
import { lighten, mixColor } from '../../../avatar/colors.ts';
import { seededRandom } from '../../../kit/seeds.ts';
import type { Weather } from '../../light/calendar.ts';
import { isFair } from '../../light/calendar.ts';
import type { Orb } from '../../light/daylight.ts';
import { moonAt, sunAt } from '../../light/daylight.ts';
import type { VillageFit } from '../../stage/camera.ts';
import type { Growth } from '../../world/growth.ts';
import { times } from '../../world/numbers.ts';
import type { Pair } from '../../world/path-text.ts';
import { circlesPath, ellipsePath, placeAt, polygonPath } from '../../world/path-text.ts';
import { WORLD_CENTRE } from '../../world/village-map.ts';
import { Balloon } from '../creatures.tsx';
import type { Lit } from '../scene-kit.tsx';
import { Dots, Line, MotionGroup, useSceneIds } from '../scene-kit.tsx';

/**
 * A fixed seed puts the stars in the same places on every load. Each star takes two draws, x
 * before y, so one more draw in between would move all the stars after it.
 */
const starChance = seededRandom(7);
const STARS = times(66, (): Pair => [Math.round(starChance() * 1200), Math.round(starChance() * 400 - 150)]);
/**
 * The position in this table picks the stars: entry 0 gets stars 0, 3, 6 and so on, 22 of the 66
 * for each entry. A fourth entry would stay empty unless the 3 in the filter of Stars changes as
 * well. The widths double as React keys and must differ.
 */
const TWINKLES = [
  { width: 2.8, min: 0.4, period: 4.1, phase: 0 },
  { width: 2, min: 0.35, period: 5.3, phase: 0.33 },
  { width: 1.3, min: 0.5, period: 3.2, phase: 0.66 },
];

/**
 * Fourteen thin triangles around the origin, joined into one path so that a single spin turns them
 * all. Each has two corners at radius 40, outside the sun's disc of 26, and a tip at 104 for even
 * rays or 78 for odd ones. The corners lie 0.075 radians to either side while rays are about 0.45
 * apart, which leaves open sky between them.
 */
const RAYS = times(14, (ray) => {
  const at = (turn: number, r: number): Pair => {
    const angle = (2 * Math.PI * ray) / 14 + turn;
    return [Math.cos(angle) * r, Math.sin(angle) * r];
  };
  return polygonPath([at(-0.075, 40), at(0, ray % 2 ? 78 : 104), at(0.075, 40)]);
}).join('');

/**
 * The sky's lower edge stays at y 360 whatever the camera shows: with fit.top at -150 the
 * rectangle starts at -190 and is 550 high.
 */
export const BackdropLayer = memo(function BackdropLayer({
  p,
  fit,
  hour,
}: Lit & { fit: VillageFit; hour: number }) {
  // Either may be missing for an hour, and its drawing is then skipped. The sun takes the square
  // root of its alpha, so it shows early: an alpha of 0.25 already gives 0.5. The moon's alpha
  // counts as it is and is weakened further while few stars are out.
  const [sun, moon] = [sunAt(hour), moonAt(hour)];
  // Places an orb on its arc from t, which must lie between 0 and 1: a negative sine raised to 0.7
  // would give NaN. At t 0 and 1 it stands at y 282, at 0.5 in the centre at y 122. The power
  // makes it climb fast and linger high: at 0.25 it is near y 156, where a plain sine would give
  // 169. Views wider than 640 spread the arc no further than 256 to each side.
  const onArc = ({ t }: Orb) =>
    placeAt(
      WORLD_CENTRE + (2 * t - 1) * Math.min(fit.visible, 640) * 0.4,
      282 - 160 * Math.sin(Math.PI * t) ** 0.7,
    );
  const { url } = useSceneIds();
  return (
    <>
      <rect x={-300} y={fit.top - 40} width={1800} height={400 - fit.top} fill={url('backdrop')} />
      {p.stars > 0.01 && <Stars p={p} />}
      {sun && (
        <g
          transform={onArc(sun)}
          opacity={Math.sqrt(sun.alpha) * p.orbOpacity}
          fill={lighten(p.orb, 1 - p.orbOpacity)}
        >
          <circle r={93.6} fill={url('orb')} />
          <MotionGroup motion={{ kind: 'spin', period: 240 }}>
            <path d={RAYS} fill={lighten(p.orbGlow, 0.6)} fillOpacity={0.2} />
          </MotionGroup>
          <circle r={26} />
        </g>
      )}
      {moon && (
        <g
          transform={onArc(moon)}
          opacity={moon.alpha * Math.min(1, 0.25 + p.stars) * Math.sqrt(p.orbOpacity)}
        >
          <circle r={74.8} fill={url('orb')} />
          <circle r={22} fill={lighten(p.orb, 0.1)} />
          <path
            d={circlesPath([
              [-7, -6, 4.2],
              [8, 5, 3.2],
              [-3, 10, 2.4],
              [6, -9, 1.8],
            ])}
            fill="#e1d8ac"
            fillOpacity={0.7}
          />
        </g>
      )}
      {p.stars >= 0.85 && p.orbOpacity >= 0.8 && (
        <MotionGroup
          motion={{
            kind: 'streak',
            dx: -120,
            dy: 52,
            every: 29,
            length: 1.3,
            phase: 0.6,
            base: placeAt(900, 120),
          }}
          opacity={0}
        >
          <Line d="M0 0L-30 13" color="#fff" width={2} />
        </MotionGroup>
      )}
    </>
  );
});

/**
 * The group's opacity brings all stars in together with p.stars, while each third of them pulses
 * at its own pace inside it.
 */
function Stars({ p }: Lit) {
  return (
    <g opacity={p.stars}>
      {TWINKLES.map(({ width, ...twinkle }, group) => (
        <MotionGroup key={width} motion={{ kind: 'pulse', max: 1, ...twinkle }}>
          <Dots at={STARS.filter((_, star) => star % 3 === group)} color="#fff" width={width} />
        </MotionGroup>
      ))}
    </g>
  );
}

/** The first two show only on tall screens, the last two only in bad weather. */
const CLOUDS = [
  { x: 700, y: 30, scale: 0.8, dx: 14, period: 56 },
  { x: 430, y: 38, scale: 0.5, dx: 9, period: 64 },
  { x: 170, y: 148, scale: 1, dx: 16, period: 44 },
  { x: 470, y: 124, scale: 0.76, dx: 12, period: 58 },
  { x: 760, y: 168, scale: 1.1, dx: 18, period: 40 },
  { x: 1040, y: 138, scale: 0.9, dx: 14, period: 52 },
  { x: 340, y: 214, scale: 0.8, dx: 12, period: 62 },
  { x: 590, y: 92, scale: 0.58, dx: 10, period: 70 },
  { x: 900, y: 98, scale: 0.5, dx: 9, period: 66 },
];
/**
 * One path rather than four shapes: it is painted once, so the partial opacity of a cloud does not
 * build up where its puffs overlap.
 */
const CLOUD =
  ellipsePath(0, 0, 38, 11) +
  circlesPath([
    [-14, -8, 14],
    [8, -13, 18],
    [26, -5, 12],
  ]);

/** `x` is the middle of a pair's flight, where it hangs when nothing moves. */
const BIRDS = [
  { x: 700, y: 150, scale: 1.5, period: 82, phase: 0.1, bob: 3 },
  { x: 520, y: 192, scale: 1.2, period: 100, phase: 0.46, bob: 4 },
  { x: 430, y: 128, scale: 1, period: 118, phase: 0.74, bob: 3 },
  { x: 770, y: 222, scale: 1.3, period: 92, phase: 0.27, bob: 5 },
];

/**
 * Fair weather cuts the last two clouds off the end of the table, which leaves the index of the
 * others alone. Their phases, 0.21 times that index, therefore stay the same when the weather
 * turns.
 */
export const CloudLayer = memo(function CloudLayer({
  p,
  weather,
  growth,
}: Lit & { weather: Weather; growth: Growth }) {
  // The same limit of 0.4 as for the butterflies. Birds stay away in rain and snow alone, while
  // the balloon needs fair weather.
  const isDay = p.dark < 0.4;
  return (
    <>
      <g fill={useSceneIds().url('cloud')} fillOpacity={p.cloudOpacity}>
        {CLOUDS.slice(0, isFair(weather) ? -2 : undefined).map(({ x, y, scale, ...drift }, at) => (
          <MotionGroup key={x} motion={{ kind: 'swing', dy: 2, phase: 0.21 * at, ...drift }}>
            <path d={CLOUD} transform={placeAt(x, y, scale)} />
          </MotionGroup>
        ))}
      </g>
      {isDay && weather !== 'rain' && weather !== 'snow' && <Birds p={p} pairs={growth.birds} />}
      {isDay && isFair(weather) && <Balloon p={p} />}
    </>
  );
});

/**
 * Takes the first pairs of the table, so a growing village adds birds without changing those
 * already in flight. More than four gives four, and the count must not be negative, since slice
 * would then drop birds from the end.
 */
function Birds({ p, pairs }: Lit & { pairs: number }) {
  // Mixed from the sky's own top colour, so the silhouettes change with the light.
  const color = mixColor(p.backdropTop, '#1b2540', 0.7);
  // The outer motion carries and bobs the pair, the inner one beats the wings. Both birds are one
  // line and so beat together, but each pair has its own rhythm: 0.46, 0.51, 0.56 and 0.61.
  return BIRDS.slice(0, pairs).map(({ x, y, scale, ...flight }, at) => (
    <MotionGroup
      key={y}
      motion={{
        kind: 'loop',
        dx: 1560,
        dy: -12,
        bobPeriod: 3.6 + at,
        base: placeAt(x, y, scale),
        ...flight,
      }}
    >
      <MotionGroup motion={{ kind: 'flap', axis: 'y', min: 0.2, period: 0.46 + 0.05 * at }}>
        <Line d="M-7-1.5Q-3-4.6 0 0Q3-4.6 7-1.5M8 5Q11.4 2.6 14 6Q16.6 2.6 20 5" color={color} width={1.4} />
      </MotionGroup>
    </MotionGroup>
  ));
}
