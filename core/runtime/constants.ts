import type { ProactiveSettings } from '../foundation/vocabulary/records.ts';

/** A new vorl looks for things to suggest only when its owner wants it to. */
export const DEFAULT_PROACTIVE: ProactiveSettings = {
  enabled: false,
  intervalMinutes: 180,
  quietHours: { start: '21:00', end: '08:00' },
};

/** The owner's reactions that count as feedback on a message. */
export const REACTION_RATINGS: ReadonlyMap<string, 1 | -1> = new Map([
  ['👍', 1],
  ['❤️', 1],
  ['👎', -1],
]);

/** Least time between two warm-ups of one vorl, and between two looks at whether a chat wants compacting. */
export const WARM_GAP_MS = 60_000;

/** How much longer a chat is left alone after a compaction that could only cut it. */
export const CUT_PAUSE_MS = 30 * 60_000;

export const DEFAULT_LOCAL_MODEL = 'qwen3.5';
export const DEFAULT_LOCAL_BASE_URL = 'http://127.0.0.1:11434/v1';
