// What play mode, the shop and the time together look like to the owner.

import type { ShopItem } from './item-catalogue.ts';

export interface StreakInfo {
  /** Days in the running streak. */
  current: number;
  best: number;
  /** Whether the owner wrote today. */
  today: boolean;
  /** Each covers one missed day. */
  restDays: number;
  nextMilestone: number | null;
}

/** What a village gains, one with each level. */
export const BUILDINGS = [
  'home',
  'garden',
  'well',
  'windmill',
  'market',
  'lighthouse',
  'bridge',
  'park',
  'treehouse',
  'castle',
] as const;
export type Building = (typeof BUILDINGS)[number];

export interface VillageInfo {
  level: number;
  maxLevel: number;
  /** Sparkles to the next level; null at the last. */
  toNext: number | null;
  /** 0 to 1 within the level. */
  progress: number;
  buildings: Building[];
}

export interface Playing {
  enabled: true;
  /** The owner's date: "2026-01-31". */
  day: string;
  streak: StreakInfo;
  sparkles: { earned: number; spent: number; balance: number; today: number };
  village: VillageInfo;
}

export type PlayView = Playing | { enabled: false; allowed: boolean };

export interface ShopEntry {
  item: ShopItem;
  owned: boolean;
  canUnlock: boolean;
  /** Why it can't be had yet. */
  note: string | null;
}

export interface ShopView {
  entries: ShopEntry[];
  sparkles: number;
  /** False when a guardian turned the shop off. */
  allowed: boolean;
}

export interface RelationshipView {
  since: string;
  daysTogether: number;
  daysTalked: number;
  lastTalkedAt: string | null;
  checkIns: boolean;
}
