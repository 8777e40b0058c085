import { describe, expect, test } from 'vitest';
import {
  dateKeyInZone,
  hemisphereOf,
  hourInZone,
  sceneSentence,
  seasonOfDate,
  weatherOfDay,
} from '../light/calendar.ts';
import { paletteAt } from '../light/palette.ts';
import { fitVillage } from '../stage/camera.ts';
import { makeWanderPlan, samplePlan } from '../stage/wander.ts';
import { nearCreek, nearPath, scatterFlowers } from './ground.ts';
import { growthAt } from './growth.ts';
import { steps } from './path-text.ts';
import { PLACE_SPOTS } from './places.ts';
import {
  BENCH_SPOTS,
  BUSH_SPOTS,
  GROVES,
  LAMP_SPOTS,
  PINE_SPOTS,
  ROCK_SPOTS,
  TREE_SPOTS,
} from './prop-spots.ts';
import { villageFocus } from './village-map.ts';

describe('the calendar', () => {
  const instant = new Date('2026-01-15T23:30:00Z');

  test.each([
    ['Europe/London', '2026-01-15', 23.5, 'winter'],
    ['Europe/Berlin', '2026-01-16', 0.5, 'winter'],
    ['Australia/Perth', '2026-01-16', 7.5, 'summer'],
    ['America/Buenos_Aires', '2026-01-15', 20.5, 'summer'],
  ])('in %s it is %s at %d, in %s', (zone, date, hour, season) => {
    expect([dateKeyInZone(instant, zone), hourInZone(instant, zone)]).toEqual([date, hour]);
    expect(seasonOfDate(date, hemisphereOf(zone))).toBe(season);
  });

  test("an unknown zone has the device's clock", () => {
    expect(hourInZone(instant, 'Mars/Olympus')).toBe(instant.getHours() + instant.getMinutes() / 60);
  });

  test.each([
    ['2026-01-15', 'snow', "It's winter, with snowfall, at night."],
    ['2026-12-19', 'mist', "It's winter, with mist, at night."],
    ['2026-07-01', 'clear', "It's summer, at night."],
  ])('%s has %s on every device', (date, expected, sentence) => {
    const season = seasonOfDate(date);
    const weather = weatherOfDay(date, season);
    expect([weather, sceneSentence(season, weather, 'night')]).toEqual([expected, sentence]);
  });
});

describe('the light', () => {
  test('blends between the hours, and comes from where the sun is', () => {
    expect(paletteAt(7)).toMatchObject({ backdropTop: '#87b9f9', grass: '#9fd29a', lit: false });
    expect(paletteAt(7).lightX).toBeCloseTo(-0.958, 2);
    expect(paletteAt(5.25).lightX).toBeCloseTo(0.547, 2);
    expect(paletteAt(-1)).toEqual(paletteAt(23));
  });

  test.each([
    [16.9, 'clear', false],
    [17, 'clear', true],
    [5.7, 'clear', true],
    [5.8, 'clear', false],
    [12, 'rain', true],
  ] as const)('at %d in %s weather the lamps are on: %s', (hour, weather, lit) => {
    expect(paletteAt(hour, 'summer', weather).lit).toBe(lit);
  });
});

describe('the meadow', () => {
  test('grows without a flower moving', () => {
    const [few, all] = [scatterFlowers(growthAt(1).flowers), scatterFlowers(growthAt(11).flowers)];
    expect(few.flat().length).toBeLessThan(all.flat().length);
    expect(all).toEqual(few.map((flowers) => expect.arrayContaining(flowers)));
  });

  test('has nothing standing in the creek or on the path', () => {
    const props = [TREE_SPOTS, PINE_SPOTS, BUSH_SPOTS, ROCK_SPOTS, LAMP_SPOTS, BENCH_SPOTS, ...GROVES].flat();
    expect(props.filter(([x, y]) => nearCreek(x, y, 0) || nearPath(x, y, 0))).toEqual([]);
  });

  test('is first seen with the homes in view, leaning to the next place', () => {
    expect(villageFocus(1, 440, PLACE_SPOTS.garden)).toBeCloseTo(590.75);
    expect(villageFocus(1, 300, PLACE_SPOTS.garden)).toBeCloseTo(639);
  });
});

test.each([
  [1280, 720, { visible: 1102, range: 49, top: 58, bottom: 678 }],
  [390, 844, { visible: 440, range: 380, top: -52, bottom: 900 }],
  [2400, 800, { visible: 1200, range: 0, top: 130, bottom: 530 }],
])('a view of %d by %d shows %o', (width, height, expected) => {
  const rounded = Object.entries(fitVillage(width, height)).map(([name, value]) => [name, Math.round(value)]);
  expect(Object.fromEntries(rounded)).toMatchObject(expected);
});

test('a vorl wanders near its house without ever jumping, also where its routine starts again', () => {
  const region = { x0: 0, x1: 42, y0: 0, y1: 17 };
  const plan = makeWanderPlan(7, region, { x: 21, y: 6 });
  const way = steps(0, plan.length + 5, 0.05).map((time) => samplePlan(plan, time));
  const strides = way
    .slice(1)
    .map(({ x, y }, at) => Math.hypot(x - (way[at]?.x ?? 0), y - (way[at]?.y ?? 0)));
  expect(Math.max(...strides)).toBeLessThan(1.1);
  expect(Math.max(...strides)).toBeGreaterThan(0.3);
  expect(way.filter(({ x, y }) => x < 0 || x > 42 || y < 0 || y > 17)).toEqual([]);
});
