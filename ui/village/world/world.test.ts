/*
 * Checks what the tables, the seeded scatter and the camera must keep true together as a village
 * grows.
 */
import { describe, expect, test } from 'vitest';
import { nearCreek, nearPath, scatterFlowers } from './ground.ts';
import { growthAt } from './growth.ts';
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

describe('the meadow', () => {
  test('grows without a flower moving', () => {
    // Level 11 is past the last gain, so growthAt clamps it and all flowers bloom.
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
    // The homes and the garden need 372.5 units, more than 300 allows. The homes' centre, 720.5,
    // may therefore shift by only 81.5 towards the garden.
    expect(villageFocus(1, 300, PLACE_SPOTS.garden)).toBeCloseTo(639);
  });
});
