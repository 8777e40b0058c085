// Which places stand, which comes next, and what is said of them.

import type { VillageInfo } from '../../../../core/foundation/vocabulary/play.ts';
import { formatCounted } from '../../../kit/words/counts.ts';
import type { PlaceId, VillagePlace } from '../../world/places.ts';
import { PLACES } from '../../world/places.ts';

export type PlaceState = 'arrived' | 'next' | 'later';

export const nextPlace = (buildings: readonly string[]) => PLACES.find(({ id }) => !buildings.includes(id));

export function placeState(id: PlaceId, buildings: readonly string[]): PlaceState {
  if (id === 'home' || buildings.includes(id)) return 'arrived';
  return nextPlace(buildings)?.id === id ? 'next' : 'later';
}

/** What is said of a place's level: when it came, or when it will. */
export function placeWhen({ id, level }: VillagePlace, { buildings, toNext }: VillageInfo): string {
  const state = placeState(id, buildings);
  if (state === 'arrived') return id === 'home' ? 'There from the very start' : `Arrived at level ${level}`;
  if (state === 'later' || toNext === null) return `Arrives at level ${level}`;
  return `Arrives at level ${level}, in ${formatCounted(toNext, 'sparkle')}`;
}

export function placeButtonLabel({ id, name, level }: VillagePlace, state: PlaceState): string {
  if (id === 'home') return 'Home: there from the start';
  return `${name}: ${state === 'arrived' ? 'arrived' : 'arrives'} at level ${level}`;
}
