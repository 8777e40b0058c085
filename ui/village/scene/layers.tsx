// What stands on the hills and on the meadow, from back to front.

import { cloneElement, memo, type ReactElement } from 'react';
import { Duck, Fish, Rabbit } from '../drawings/creatures.tsx';
import { Bunting } from '../drawings/festive.tsx';
import { HillRidge, MidHills } from '../drawings/landscape/hills.tsx';
import { Creek, MeadowGround, PathBand, SteppingStones } from '../drawings/landscape/land.tsx';
import { FlowerRow, Hedge } from '../drawings/plants.tsx';
import { Fence, Signpost } from '../drawings/props.tsx';
import type { Lit } from '../drawings/scene-kit.tsx';
import { Placed, PropUse, treeSway, useMotion, useSceneIds } from '../drawings/scene-kit.tsx';
import type { Weather } from '../light/calendar.ts';
import type { Palette } from '../light/palette-tables.ts';
import { creekPoint } from '../world/ground.ts';
import type { Growth } from '../world/growth.ts';
import { placeAt } from '../world/path-text.ts';
import { PLACE_SPOTS, PLACES } from '../world/places.ts';
import type { TreeKind } from '../world/prop-spots.ts';
import {
  BED_SPOTS,
  BENCH_SPOTS,
  BUNTING_LINES,
  BUSH_SPOTS,
  FENCE_SPOTS,
  FLOWER_ROWS,
  GROVES,
  HEDGE_SPOTS,
  LAMP_SPOTS,
  PINE_SPOTS,
  RABBIT_SPOT,
  ROCK_SPOTS,
  SIGNPOST_SPOT,
  TREE_SPOTS,
} from '../world/prop-spots.ts';
import type { Places } from './places/place-slot.tsx';
import { PlaceSlot } from './places/place-slot.tsx';

/**
 * SVG paints in document order, so this order is the depth: the hills in front can cover the
 * castle's foot, and the windmill and the lighthouse come on top of them. As it is memoized, it
 * draws again only when `p` or `places` is another object.
 */
export const MidLayer = memo(function MidLayer({ p, places }: Lit & { places: Places }) {
  return (
    <>
      <HillRidge p={p} />
      <PlaceSlot p={p} id="castle" places={places} />
      <MidHills p={p} />
      <PlaceSlot p={p} id="windmill" places={places} />
      <PlaceSlot p={p} id="lighthouse" places={places} />
    </>
  );
});

/** Something that stands on the meadow, and how far forward. */
interface Standing {
  /**
   * Taken from the spot a thing stands on; the ground has 0, which puts it behind what stands
   * further down.
   */
  y: number;
  node: ReactElement;
}

/** The meadow with all that is no vorl's. Made once for a palette, so that a vorl's doings draw none of it again. */
export function meadowScenery(p: Palette, growth: Growth, places: Places, weather: Weather): Standing[] {
  // False without an id, so a tree whose spot names no building is never taken away.
  const stands = (id?: string) => id !== undefined && places.buildings.includes(id);
  // A spot's fourth entry may name a building to wait for; a spot without one is due from the
  // start.
  const isDue = ([, , , after]: [number, number, number, string?]) => !after || stands(after);
  // The same `y` places the drawing and tells its depth, so the two can't drift apart. The next
  // two helpers keep to this as well.
  const prop = (name: string, [x, y, scale]: [number, number, number, ...unknown[]]) => ({
    y,
    node: <PropUse name={name} x={x} y={y} scale={scale} />,
  });
  const placed = (x: number, y: number, drawing: ReactElement) => ({
    y,
    node: <Placed at={{ x, y }}>{drawing}</Placed>,
  });
  const tree = ([x, y, scale]: [number, number, number, ...unknown[]], kind: TreeKind) => ({
    y,
    node: <SwayingTree kind={kind} base={placeAt(x, y, scale)} />,
  });

  // Growth takes each list from its front, so the order of the spots is the order in which they
  // appear: with 2 lamps, the first two spots are lit. Beds and fences are cut before isDue is
  // asked, so one that waits for its building keeps its share and no later one moves up. Trees
  // work the other way round, as a tree goes once the building in its fifth entry stands. The
  // stepping stones give way to the bridge, and any snow at all removes the flower rows.
  const scenery: Standing[] = [
    { y: 0, node: <Ground p={p} growth={growth} rain={weather === 'rain'} /> },
    ...(stands('bridge') ? [] : [{ y: 0, node: <SteppingStones p={p} /> }]),
    { y: 410, node: <CreekLife p={p} /> },
    ...TREE_SPOTS.filter((spot) => !stands(spot[4])).map((spot) => tree(spot, spot[3])),
    ...PINE_SPOTS.map((spot) => prop('pine', spot)),
    ...BUSH_SPOTS.map((spot) => prop(spot[3] ? 'bushFlowers' : 'bush', spot)),
    ...ROCK_SPOTS.map((spot) => prop('rock', spot)),
    ...GROVES.slice(0, growth.groves)
      .flat()
      .map((spot) => (spot[3] === 'pine' ? prop('pine', spot) : tree(spot, spot[3]))),
    ...LAMP_SPOTS.slice(0, growth.lamps).map((spot) => prop('lamp', spot)),
    ...BENCH_SPOTS.slice(0, growth.benches).map((spot) => prop('bench', spot)),
    ...BED_SPOTS.slice(0, growth.beds)
      .filter(isDue)
      .map((spot, at) => prop(`bed${at % 3}`, spot)),
    ...FENCE_SPOTS.slice(0, growth.fence)
      .filter(isDue)
      .map(([x, y, length]) => placed(x, y, <Fence p={p} length={length} />)),
    ...HEDGE_SPOTS.map(([x, y, length]) => placed(x, y, <Hedge p={p} length={length} />)),
    ...BUNTING_LINES.slice(0, growth.bunting).map((line, seed) => ({
      y: line.ground,
      node: <Bunting p={p} line={line} seed={seed} />,
    })),
    ...(p.snow > 0 ? [] : FLOWER_ROWS).map((row, at) => ({
      y: row.y,
      node: <FlowerRow p={p} {...row} row={at} />,
    })),
    placed(SIGNPOST_SPOT.x, SIGNPOST_SPOT.y, <Signpost p={p} />),
    placed(RABBIT_SPOT.x, RABBIT_SPOT.y, <Rabbit p={p} />),
  ];

  // Places of another layer are left out, or they would be drawn here as well.
  const onMeadow = PLACES.filter(({ id }) => PLACE_SPOTS[id].layer === 'main');
  // Scenery is keyed by number and places by id, so the two can't clash in one list. Nothing is
  // sorted here: ordering by `y` is left to the caller, and since places come last, a stable sort
  // puts them in front of scenery with the same `y`.
  return [
    // biome-ignore lint/suspicious/noArrayIndexKey: scenery has no state that could go astray
    ...scenery.map(({ y, node }, at) => ({ y, node: cloneElement(node, { key: at }) })),
    ...onMeadow.map(({ id }) => ({
      y: PLACE_SPOTS[id].y,
      node: <PlaceSlot key={id} p={p} id={id} places={places} />,
    })),
  ];
}

/**
 * One node for all three, because their order is fixed: the path lies over the meadow, and the
 * creek over both.
 */
function Ground({ p, growth, rain }: Lit & { growth: Growth; rain: boolean }) {
  return (
    <>
      <MeadowGround p={p} flowers={growth.flowers} />
      <PathBand p={p} cobbles={growth.cobbles} />
      <Creek p={p} rain={rain} />
    </>
  );
}

/**
 * One duck stays through the snow, while the other and the fish need a `snow` of exactly 0. Their
 * different periods and phases keep the ducks from swimming in step.
 */
function CreekLife({ p }: Lit) {
  return (
    <>
      <Duck p={p} at={creekPoint(500, 0.42)} reach={34} period={46} phase={0.1} />
      {p.snow === 0 && <Duck p={p} at={creekPoint(752, 0.5)} reach={30} period={39} phase={0.55} />}
      {p.snow === 0 && <Fish at={creekPoint(850, 0.45)} />}
    </>
  );
}

/** It leans from its foot, which stays on the ground. */
function SwayingTree({ kind, base }: { kind: TreeKind; base: string }) {
  // The place and scale are in `base`, so the foot is the drawing's own origin, 0, 0. The tree
  // refers to a shared drawing by its scene id, and its kind must have one defined under that
  // name.
  return (
    <use ref={useMotion({ ...treeSway(base, [0, 0]), base })} href={`#${useSceneIds().id(`tree${kind}`)}`} />
  );
}
