// Days in a row, and what they are worth.

import { dayNumber } from '../foundation/text/local-time.ts';
import type { StreakInfo } from '../foundation/vocabulary/play.ts';

/** Sparkles for reaching so many days, paid once ever. */
export const STREAK_REWARDS: Record<number, number> = {
  3: 10,
  7: 25,
  14: 50,
  30: 100,
  60: 200,
  100: 500,
  365: 1000,
};
const STREAK_MILESTONES = Object.keys(STREAK_REWARDS).map(Number);

const DAYS_FOR_A_REST = 7;
const MOST_REST_DAYS = 2;

const dayDiff = (from: string, to: string): number => dayNumber(to) - dayNumber(from);

/** The streak of someone who wrote on these days. Today isn't missed until it is over. */
export function streakOf(days: string[], today: string): StreakInfo {
  const active = [...new Set(days)].filter((day) => /^\d{4}-\d\d-\d\d$/.test(day) && day <= today).sort();
  let current = 0;
  let restDays = 0;
  let best = 0;
  let last: string | undefined;

  function coverDaysUntil(day: string): void {
    const missed = last ? dayDiff(last, day) - 1 : 0;
    if (missed > restDays) current = 0;
    if (missed > 0) restDays = Math.max(0, restDays - missed);
  }

  for (const day of active) {
    coverDaysUntil(day);
    current += 1;
    if (current % DAYS_FOR_A_REST === 0) restDays = Math.min(MOST_REST_DAYS, restDays + 1);
    best = Math.max(best, current);
    last = day;
  }
  coverDaysUntil(today);

  const nextMilestone = STREAK_MILESTONES.find((milestone) => milestone > current) ?? null;
  return { current, best, today: last === today, restDays, nextMilestone };
}
