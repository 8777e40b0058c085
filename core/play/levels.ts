// How the village grows with all the sparkles ever earned.

import type { VillageInfo } from '../foundation/vocabulary/play.ts';

const LEVELS = [
  { from: 0, building: 'home' },
  { from: 20, building: 'garden' },
  { from: 60, building: 'well' },
  { from: 120, building: 'windmill' },
  { from: 200, building: 'market' },
  { from: 320, building: 'lighthouse' },
  { from: 480, building: 'bridge' },
  { from: 700, building: 'park' },
  { from: 1000, building: 'treehouse' },
  { from: 1500, building: 'castle' },
];

export function villageFor(earned: number): VillageInfo {
  const reached = LEVELS.filter(({ from }) => earned >= from);
  const from = reached.at(-1)?.from ?? 0;
  const next = LEVELS[reached.length]?.from;
  return {
    level: reached.length,
    maxLevel: LEVELS.length,
    toNext: next ? next - earned : null,
    progress: next ? (earned - from) / (next - from) : 1,
    buildings: reached.map(({ building }) => building),
  };
}
