import type { Store } from '../../foundation/storage/store.ts';

/** The owner's word on a vorl's learning, which follows them to their other devices. */
export interface LearningSwitch {
  enabled: boolean;
  /** When they last asked it to forget. */
  forgotAt: string | null;
}

/** How far a vorl's learning is on this device. */
export interface LearningState {
  reflectedAt: string | null;
  /** No look back before this. */
  retryAt: string | null;
  /** Unreadable answers in a row. */
  junk: number;
  /** The last wish to forget that was carried out here. */
  forgotSeenAt: string | null;
}

export function learningEnabled(store: Store, vorlId: string): boolean {
  return readLearningSwitch(store, vorlId).enabled;
}

export function readLearningSwitch(store: Store, vorlId: string): LearningSwitch {
  const row = store.db.get<{ enabled: number; forgot_at: string | null }>(
    'SELECT enabled, forgot_at FROM learning_switch WHERE id = ?',
    vorlId,
  );
  return { enabled: row?.enabled !== 0, forgotAt: row?.forgot_at ?? null };
}

export function saveLearningSwitch(
  store: Store,
  vorlId: string,
  change: Partial<LearningSwitch>,
  now: string,
): void {
  const { enabled, forgotAt } = { ...readLearningSwitch(store, vorlId), ...change };
  store.db.run(
    `INSERT INTO learning_switch (id, vorl_id, enabled, forgot_at, updated_at) VALUES (?, ?, ?, ?, ?)
     ON CONFLICT (id) DO UPDATE
     SET enabled = excluded.enabled, forgot_at = excluded.forgot_at, updated_at = excluded.updated_at`,
    vorlId,
    vorlId,
    Number(enabled),
    forgotAt,
    now,
  );
}

/**
 * Taken before a brain is asked. Tells afterwards whether its answer may be kept: not when the owner has meanwhile
 * switched learning off, asked the vorl to forget, or deleted it.
 */
export function leaveToLearn(store: Store, vorlId: string): () => boolean {
  const before = readLearningSwitch(store, vorlId);
  return () => {
    const { enabled, forgotAt } = readLearningSwitch(store, vorlId);
    return enabled && forgotAt === before.forgotAt && store.getVorl(vorlId) !== null;
  };
}

export function readLearningState(store: Store, vorlId: string): LearningState {
  const state = store.db.get<LearningState>(
    `SELECT reflected_at AS reflectedAt, retry_at AS retryAt, junk, forgot_seen_at AS forgotSeenAt
     FROM learning_state WHERE vorl_id = ?`,
    vorlId,
  );
  return state ?? { reflectedAt: null, retryAt: null, junk: 0, forgotSeenAt: null };
}

export function saveLearningState(store: Store, vorlId: string, change: Partial<LearningState>): void {
  const { reflectedAt, retryAt, junk, forgotSeenAt } = { ...readLearningState(store, vorlId), ...change };
  store.db.run(
    `INSERT OR REPLACE INTO learning_state (vorl_id, reflected_at, retry_at, junk, forgot_seen_at)
     VALUES (?, ?, ?, ?, ?)`,
    vorlId,
    reflectedAt,
    retryAt,
    junk,
    forgotSeenAt,
  );
}
