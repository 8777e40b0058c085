// How the village grows with all the sparkles ever earned.

import { BUILDINGS, type Building, type VillageInfo } from '../foundation/vocabulary/play.ts';

/** With how many sparkles, all that were ever earned. */
const ARRIVES_AT: Record<Building, number> = {
  home: 0,
  garden: 20,
  well: 60,
  windmill: 120,
  market: 200,
  lighthouse: 320,
  bridge: 480,
  park: 700,
  treehouse: 1000,
  castle: 1500,
};

export function villageFor(earned: number): VillageInfo {
  const buildings = BUILDINGS.filter((building) => earned >= ARRIVES_AT[building]);
  const from = ARRIVES_AT[buildings.at(-1) ?? 'home'];
  const next = BUILDINGS[buildings.length];
  return {
    level: buildings.length,
    maxLevel: BUILDINGS.length,
    toNext: next ? ARRIVES_AT[next] - earned : null,
    progress: next ? (earned - from) / (ARRIVES_AT[next] - from) : 1,
    buildings,
  };
}
