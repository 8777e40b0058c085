// What a village gains level by level, and where each place stands.

import { BUILDINGS, type Building } from '../../../core/foundation/vocabulary/play.ts';

/**
 * Each new member of Building must also get an entry in villagePlaces and, unless it is home, in
 * PLACE_SPOTS, or the types no longer check.
 */
export type PlaceId = Building;
/**
 * The prop tables use this type for the places that trees, fences and beds wait for, so a misspelt
 * name there fails to compile.
 */
export type BuiltPlaceId = Exclude<PlaceId, 'home'>;

/** The places after home, in the order in which they arrive. */
export const PLACES = BUILDINGS.flatMap((id, at) =>
  id === 'home' ? [] : { id, level: at + 1, label: `a ${id}` },
);

/**
 * Left and top are offsets from the middle of the ground line, with up as negative. Home's [-47,
 * -89, 94, 91] thus runs from -47 to 47 across and from -89 to 2 down, ending two units below the
 * ground.
 */
export type Box = readonly [left: number, top: number, width: number, height: number];

export interface VillagePlace {
  id: PlaceId;
  /**
   * Home is 1, and any other place has its index in BUILDINGS plus one. The index counts home as
   * well, so leaving home out of PLACES shifts no level.
   */
  level: number;
  name: string;
  blurb: string;
  /** Around the middle of its ground line, in its own units. */
  box: Box;
  /** What it looks like before it arrives. */
  outline: string;
}

/**
 * Outlines share the origin of their box: the well's roof tip at -73 is also its box's top. Change
 * the two together.
 */
export const villagePlaces: Record<PlaceId, Omit<VillagePlace, 'id' | 'level'>> = {
  home: {
    name: 'Home',
    blurb: "Every vorl has a house with a roof in its own color. When the window glows, someone's up.",
    box: [-47, -89, 94, 91],
    outline: 'M-34 0V-42H-47L0-86L15-72V-89H29V-59L47-42H34V0Z',
  },
  garden: {
    name: 'Garden',
    blurb: 'A raised bed of flowers, cabbages and seedlings. Something is always growing in it.',
    box: [-47, -35, 94, 39],
    outline: 'M-47 4L-39-22H-34Q-26-36-18-22Q-9-40 0-22Q9-38 18-22Q26-35 34-22H39L47 4Z',
  },
  well: {
    name: 'Well',
    blurb: 'A little stone well with a bucket on a rope. Nobody is quite sure how deep it goes.',
    box: [-28, -73, 56, 75],
    outline: 'M-22 0V-53H-28L0-73L28-53H22V0ZM-17-24H17V-53H-17Z',
  },
  windmill: {
    name: 'Windmill',
    blurb: 'Its sails turn slowly all day. It always looks very busy, whatever it is doing.',
    box: [-47, -115, 94, 117],
    outline:
      'M-22 0L-18-38L-35-21L-47-33L-15-64V-72L-47-103L-35-115L-7-77Q0-80 7-77L35-115L47-103L15-72V-64L47-33L35-21L18-38L22 0Z',
  },
  market: {
    name: 'Market',
    blurb: 'A stripy stall with fruit piled high. Your vorls are sure it is always open.',
    box: [-45, -66, 90, 68],
    outline: 'M-37 0V-50H-45L-37-66H37L45-50H37V0Z',
  },
  lighthouse: {
    name: 'Lighthouse',
    blurb: 'A friendly light by the water. After dark its beam sweeps slowly over the hills.',
    box: [-34, -115, 68, 117],
    outline: 'M-34 0Q-26-13-12-9L-9-78H-13V-83H-7.5V-98H-11L0-113L11-98H7.5V-83H13V-78H9L12-9Q26-13 34 0Z',
  },
  bridge: {
    name: 'Bridge',
    blurb: 'A stone bridge where the path crosses the creek. Ducks go under it, vorls go over.',
    box: [-66, -34, 132, 40],
    outline: 'M-66 6Q-64-14-48-23Q0-41 48-23Q64-14 66 6H30Q30-11 0-13Q-30-11-30 6Z',
  },
  park: {
    name: 'Park',
    blurb: 'A bench, a lamp post and a shady tree: a good place to sit and think. The lamp comes on at dusk.',
    box: [-53, -76, 100, 78],
    outline:
      'M25 0V-33A13 13 0 1 1 9-52A20 20 0 0 1 14-63A15 15 0 0 1 43-63A20 20 0 0 1 48-52A13 13 0 1 1 32-33V0Z' +
      'M-33-2V-24H3V-2ZM-49 0V-50H-52V-60L-47.2-66L-42.4-60V-50H-45.4V0Z',
  },
  treehouse: {
    name: 'Treehouse',
    blurb: 'A hideaway in the branches, with a rope ladder and a flag. Perfect for secrets.',
    box: [-59, -136, 118, 138],
    outline:
      'M-10 0L-6-64L-17-66A25 25 0 1 1-44-107A22 22 0 0 1-32-114A33 33 0 0 1 32-114A22 22 0 0 1 44-107A25 25 0 1 1 17-66L8-64L13 0Z',
  },
  castle: {
    name: 'Castle',
    blurb: 'The grandest thing in the village. Once it is here, there are lanterns after dark.',
    box: [-62, -126, 124, 128],
    outline: 'M-58 0V-84H-62L-46-111V-126H-44V-111L-28-84H-32V-62H32V-84H28L44-111V-126H46V-111L62-84H58V0Z',
  },
};

/**
 * PLACES leaves home out, so it is put back in front here. The "as const" keeps its id the literal
 * 'home'; widened to string, it could not index villagePlaces. Picking only id and level drops the
 * label that PLACES carries.
 */
export const ALL_PLACES: VillagePlace[] = [{ id: 'home', level: 1 } as const, ...PLACES].map(
  ({ id, level }) => ({ id, level, ...villagePlaces[id] }),
);

/** Where something stands in the world, and how large. */
export interface Spot {
  x: number;
  /**
   * A height in the world, already stretched. PLACE_SPOTS writes it directly, whereas HOME_SPOTS
   * gets it from depthY. Passing the garden's 600 through depthY again would push it down to 803.
   */
  y: number;
  /**
   * Multiplies the place's own units. villageFocus allows 50 of them on either side of x, so the
   * garden at 452 with scale 0.95 takes up 404.5 to 499.5.
   */
  scale: number;
}

/** Home has no spot: every vorl has a house of its own. */
export const PLACE_SPOTS: Record<BuiltPlaceId, Spot & { layer: 'mid' | 'main'; slant?: string }> = {
  castle: { x: 600, y: 246, scale: 0.8, layer: 'mid' },
  windmill: { x: 468, y: 284, scale: 0.9, layer: 'mid' },
  lighthouse: { x: 748, y: 294, scale: 0.9, layer: 'mid' },
  park: { x: 518, y: 358, scale: 0.85, layer: 'main' },
  market: { x: 706, y: 358, scale: 0.85, layer: 'main' },
  treehouse: { x: 814, y: 379, scale: 0.74, layer: 'main' },
  // Slanted, so that one foot stands on each bank.
  bridge: { x: 641, y: 420, scale: 0.92, layer: 'main', slant: 'skewY(-21)' },
  garden: { x: 452, y: 600, scale: 0.95, layer: 'main' },
  well: { x: 792, y: 607, scale: 0.9, layer: 'main' },
};
