// What the village says about levels, streaks and rest days.

import type { Playing, StreakInfo, VillageInfo } from '../../../core/foundation/vocabulary/play.ts';
import { formatCounted } from '../../kit/words/counts.ts';
import { PLACES } from '../world/places.ts';

export const nextLevelText = ({ toNext }: VillageInfo): string =>
  toNext === null ? 'The village is fully grown.' : `Next level in ${formatCounted(toNext, 'sparkle')}`;

/**
 * Looks for a place exactly one level up: at level 4 only a place of level 5 will do. A level that
 * brings nothing gives null, which is not the same as a fully grown village.
 */
export function levelBringsText({ level }: VillageInfo): string | null {
  const place = PLACES.find((one) => one.level === level + 1);
  return place ? `Brings ${place.label}.` : null;
}

/**
 * The nudge is used only while today doesn't count yet, and it tells starting a streak at 0 from
 * keeping one alive.
 */
export function streakSummary({ current, today }: StreakInfo): { headline: string; detail: string } {
  const nudge = current === 0 ? 'Say hello to a vorl to start one.' : 'Say hello today to keep it going.';
  return {
    headline: current === 0 ? 'No streak yet' : `${formatCounted(current, 'day')} in a row`,
    detail: today ? "You've been here today." : nudge,
  };
}

export const restDaysText = ({ restDays }: StreakInfo): string =>
  `${restDays === 0 ? 'No rest days' : formatCounted(restDays, 'rest day')} saved`;

/**
 * With a milestone of 30 and a streak of 26 there are 4 to go; the floor of 0 keeps a streak
 * beyond its milestone from giving a negative number.
 */
export const milestoneText = ({ nextMilestone, current }: StreakInfo): string =>
  nextMilestone === null
    ? "You've passed every milestone."
    : `Next milestone: ${nextMilestone} days, ${Math.max(nextMilestone - current, 0)} to go`;

const TIPS = [
  'Ask a vorl for a project: every one it finishes for you adds sparkles.',
  'A new vorl brings a home of its own, and some sparkles.',
  'A few words with a vorl each day is all a streak needs.',
];

/** Changes from day to day, and never within one. */
export function streakTip({ streak, day }: Playing): string {
  if (!streak.today) return 'Say hello to a vorl today to keep your streak going.';
  // Multiplies by 31 for each letter and wraps to an unsigned 32-bit number, so the same day
  // string picks the same tip again.
  const hash = [...day].reduce((sum, letter) => (sum * 31 + letter.charCodeAt(0)) >>> 0, 0);
  // With three tips the remainder runs from 0 to 3, and the index from -1 to 2. Index -1 finds
  // nothing in the array, which is how the rest day tip gets its turn.
  return TIPS[(hash % (TIPS.length + 1)) - 1] ?? restDayTip(streak);
}

/**
 * The order matters: a saved day comes first, then the way to a first one, and the last line is
 * left for streaks of seven or more with none saved.
 */
function restDayTip({ restDays, current }: StreakInfo): string {
  if (restDays > 0) return "You have a rest day saved, so one missed day won't end your streak.";
  if (current < 7) return 'Seven days in a row earns a rest day, which covers a day you miss.';
  return 'Rest days come every seven days in a row, and you can keep two.';
}
