// The raw material of learning: how projects ended, and what the owner did about things.

import { DAY_MS, HOUR_MS, timeAfter } from '../../foundation/clock.ts';
import { newId } from '../../foundation/identifiers.ts';
import { parseJsonOr } from '../../foundation/storage/row-mapping.ts';
import { asSaid } from '../../foundation/text/pasted.ts';
import { isSurelyOwners } from '../../foundation/vocabulary/channels.ts';
import { quoteIn } from '../../foundation/vocabulary/message-data.ts';
import { FINISHED_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { Approval, Feedback, Message, Task } from '../../foundation/vocabulary/records.ts';
import { typedFor } from '../../tools/policy/owner-order.ts';
import { firstLineOf } from '../../tools/policy/requests.ts';
import { cleanerFor, type LearningContext } from './context.ts';
import { asksAgain, looksLikeCorrection, looksLikeThanks } from './owner-signals.ts';
import { learningEnabled } from './switch.ts';

/**
 * Its id is the row's own, which markReflected expects; taskId is the project's, which
 * allSignalsFor expects.
 */
export interface Outcome extends Pick<Task, 'id' | 'title' | 'goal' | 'origin' | 'status' | 'steps'> {
  taskId: string;
  /** The owner's own words that started it; may be empty. */
  request: string;
  /**
   * Counts tool activities marked as errors, among at most 2000 that are read.
   */
  toolErrors: number;
  /**
   * From the start, or from creation if no start is known; never below zero.
   */
  durationMs: number;
  /**
   * Stored as created_at, so sorting and pruning go by the project's end and not by when the row
   * was written.
   */
  finishedAt: string;
}

/**
 * The kind tells which shape data has. Rows read back are cast to this without a check, so what
 * #add stores must keep to it.
 */
type SignalContent =
  | { kind: 'thumbs'; data: { rating: 1 | -1; comment: string } }
  | {
      kind: 'approval';
      data: Pick<Approval, 'tool' | 'app' | 'effect' | 'status' | 'summary'> & { note: string };
    }
  | { kind: 'correction'; data: { said: string; replyId: string } }
  | { kind: 'repeat' | 'thanks'; data: { said: string } };

type NewSignal = SignalContent & {
  /** Null for something in the chat. */
  taskId: string | null;
  /**
   * Null for an approval, which is recorded without a message.
   */
  messageId: string | null;
  /** Evidence enough by itself for a look back. */
  strong: boolean;
};

export type LearningSignal = NewSignal & { id: string };

/**
 * A decision with any other status leaves no signal.
 */
const DECIDED_BY_OWNER = ['approved', 'denied', 'done_by_owner', 'skipped'];
/**
 * A suggestion card, for one, can't be corrected, so a "no" after it isn't taken as criticism of
 * the work.
 */
const CORRECTABLE_KINDS = ['text', 'result', 'checkin'];
/** For so long after a project's end, what the owner says may be about it. */
const AFTERMATH_MS = 4 * HOUR_MS;
/**
 * Holds only for rows already marked as used; the others are limited by number alone.
 */
const KEPT_MS = 90 * DAY_MS;

const OUTCOMES = `SELECT id, task_id AS taskId, title, goal, request, origin, status, steps, tool_errors AS toolErrors,
  duration_ms AS durationMs, created_at AS finishedAt FROM outcomes`;
/**
 * The id settles ties between equal times, so the order stays the same from one query to the next,
 * also where prune decides which rows to drop.
 */
const NEWEST_FIRST = 'ORDER BY created_at DESC, id DESC';

/** Keeps only the owner's own words and decisions, cleaned and cut short, and nothing while learning is off. */
export class OutcomeService {
  readonly #needs: LearningContext;

  constructor(options: LearningContext) {
    this.#needs = options;
  }

  /**
   * Sub-projects and proactive ones are left out, as is a project whose status isn't a finished
   * one. What remains becomes one row, with its texts cleaned before they are stored.
   */
  taskFinished(task: Task): void {
    const { store, clock } = this.#needs;
    const { id, vorlId, origin, status } = task;
    if (
      task.parentId ||
      origin === 'proactive' ||
      !FINISHED_STATUSES.has(status) ||
      !learningEnabled(store, vorlId)
    )
      return;

    const clean = cleanerFor(this.#needs, vorlId);
    const activity = store.listActivity({ taskId: id, limit: 2000 });
    // The channel of the message that started the project decides whether its words are kept:
    // unless they are surely the owner's, no request is stored.
    const asked = store.getMessage(task.originRef ?? '')?.channel ?? '';
    // One value serves as both the row's date and the end of its duration, so the two agree even
    // when completedAt is missing.
    const finishedAt = task.completedAt ?? clock.now().toISOString();
    // OR IGNORE skips a row that collides with a unique key instead of throwing. The duration is
    // in milliseconds: 10:00:00 to 10:02:30 gives 150000, and an end before the start gives 0.
    store.db.run(
      `INSERT OR IGNORE INTO outcomes
       (id, vorl_id, task_id, title, goal, request, origin, status, steps, tool_errors, duration_ms, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
      newId('out'),
      vorlId,
      id,
      clean(task.title, 120),
      clean(task.goal, 300),
      clean(isSurelyOwners(asked) ? firstLineOf(typedFor(task)) : '', 300),
      origin,
      status,
      task.steps,
      activity.filter(({ type, data }) => type === 'tool' && data.isError === true).length,
      Math.max(0, Date.parse(finishedAt) - Date.parse(task.startedAt ?? task.createdAt)),
      finishedAt,
    );
    this.prune(vorlId);
  }

  feedbackGiven({ vorlId, rating, messageId, taskId, comment: written }: Feedback): void {
    const clean = cleanerFor(this.#needs, vorlId);
    // Strong depends on what is left after cleaning, so a comment that is cleaned away counts like
    // a bare thumb.
    const comment = clean(written, 300);
    this.#add(vorlId, {
      kind: 'thumbs',
      data: { rating, comment },
      taskId,
      messageId,
      strong: comment !== '',
    });
  }

  /**
   * Only a denial with a reason is strong. A plain denial, or an approval with a note, still gets
   * stored but isn't evidence enough by itself.
   */
  approvalDecided({ vorlId, taskId, tool, app, effect, status, note, summary }: Approval): void {
    if (!DECIDED_BY_OWNER.includes(status)) return;
    const clean = cleanerFor(this.#needs, vorlId);
    const data = { tool, app, effect, status, note: clean(note, 200), summary: clean(summary, 120) };
    this.#add(vorlId, {
      kind: 'approval',
      data,
      taskId,
      messageId: null,
      strong: status === 'denied' && data.note !== '',
    });
  }

  /** Listens for a correction, for thanks, or for the same wish again. */
  ownerSaid(sent: Message): void {
    // Everything below works on this form of the message and not on the one that was passed in.
    const message = asSaid(sent);
    const { id: messageId, vorlId, role, kind, channel, text, createdAt } = message;
    if (role !== 'owner' || kind !== 'text' || !isSurelyOwners(channel)) return;
    // Cleans on demand, because each kind of signal keeps a different length; only the first line
    // is ever kept.
    const said = (length: number) => cleanerFor(this.#needs, vorlId)(firstLineOf(text), length);

    // Corrections come first and end the method, so one message never counts as both a correction
    // and thanks or a repeat.
    const corrected = this.#correctedBy(message);
    if (corrected) {
      // The project is taken from the reply being corrected, not from the owner's message.
      const { id: replyId, taskId } = corrected;
      this.#add(vorlId, {
        kind: 'correction',
        data: { said: said(200), replyId },
        taskId,
        messageId,
        strong: true,
      });
      return;
    }

    // BETWEEN includes both ends: a message sent at 15:00 looks at the owner's projects that ended
    // from 11:00 to 15:00.
    const recent = this.#needs.store.db.all<Outcome>(
      `${OUTCOMES} WHERE vorl_id = ? AND origin = 'owner' AND created_at BETWEEN ? AND ? ${NEWEST_FIRST}`,
      vorlId,
      timeAfter(createdAt, -AFTERMATH_MS),
      createdAt,
    );
    // Checks the stored signals, so a project gets each of these kinds once at most, however many
    // messages say it.
    const noteOnce = (kind: 'thanks' | 'repeat', { taskId }: Outcome, length: number) => {
      if (this.allSignalsFor(taskId).some((signal) => signal.kind === kind)) return;
      this.#add(vorlId, { kind, data: { said: said(length) }, taskId, messageId, strong: false });
    };
    // Thanks go to one project only, the newest completed one. The method ends here even if there
    // is none, so thanks are never tested as a repeated wish.
    if (looksLikeThanks(text)) {
      const thankedFor = recent.find(({ status }) => status === 'completed');
      if (thankedFor) noteOnce('thanks', thankedFor, 120);
      return;
    }
    // Unlike thanks, a repeated wish may be noted for several projects. Each is compared by its
    // request, or by goal and then title where that is empty, and cancelled ones are passed over.
    for (const outcome of recent) {
      const { status, request, goal, title } = outcome;
      if (status !== 'cancelled' && asksAgain(request || goal || title, text))
        noteOnce('repeat', outcome, 160);
    }
  }

  /** Newest first. */
  outcomes(vorlId: string, { unreflected = false, limit = 200 } = {}): Outcome[] {
    // Picks between two fixed pieces of SQL; the values themselves are bound.
    const which = unreflected ? 'AND reflected = 0' : '';
    return this.#needs.store.db.all<Outcome>(
      `${OUTCOMES} WHERE vorl_id = ? ${which} ${NEWEST_FIRST} LIMIT ?`,
      vorlId,
      limit,
    );
  }

  /** Oldest first, like the next. */
  unusedSignals(vorlId: string): LearningSignal[] {
    return this.#signals('vorl_id = ? AND used = 0', vorlId);
  }

  /**
   * Includes signals already used, which is what lets noteOnce and the playbook check see a
   * project's whole record.
   */
  allSignalsFor(taskId: string): LearningSignal[] {
    return this.#signals('task_id = ?', taskId);
  }

  /**
   * Both kinds are marked in one transaction, so a failure can't leave the outcomes marked and
   * their signals still waiting. Marking also lets prune drop them once they are old enough.
   */
  markReflected(outcomeIds: string[], signalIds: string[]): void {
    const { db } = this.#needs.store;
    db.transaction(() => {
      for (const id of outcomeIds) db.run('UPDATE outcomes SET reflected = 1 WHERE id = ?', id);
      for (const id of signalIds) db.run('UPDATE learning_signals SET used = 1 WHERE id = ?', id);
    });
  }

  /** Drops what was used long ago, and the oldest of too many. */
  prune(vorlId: string): void {
    const { store, clock } = this.#needs;
    // Table and column names can't be bound as parameters, so they come from this fixed list.
    for (const [table, isUsed, most] of [
      ['outcomes', 'reflected', 300],
      ['learning_signals', 'used', 800],
    ] as const) {
      const longAgo = timeAfter(clock.now(), -KEPT_MS);
      // Spares rows that weren't used yet, whatever their age.
      store.db.run(
        `DELETE FROM ${table} WHERE vorl_id = ? AND ${isUsed} = 1 AND created_at < ?`,
        vorlId,
        longAgo,
      );
      // In SQLite LIMIT -1 means no limit, so this skips the newest ones and deletes the rest,
      // used or not: of 305 outcomes the 5 oldest go.
      store.db.run(
        `DELETE FROM ${table} WHERE id IN (SELECT id FROM ${table} WHERE vorl_id = ? ${NEWEST_FIRST} LIMIT -1 OFFSET ?)`,
        vorlId,
        most,
      );
    }
  }

  forget(vorlId: string): void {
    const { db } = this.#needs.store;
    db.run('DELETE FROM outcomes WHERE vorl_id = ?', vorlId);
    db.run('DELETE FROM learning_signals WHERE vorl_id = ?', vorlId);
  }

  /** The vorl's message that this one corrects: the one it quotes, or else the one before it. */
  #correctedBy({ id, vorlId, text, data }: Message): Message | null {
    const { store } = this.#needs;
    // A warning about this very message may already stand after it.
    const last = store.listMessages(vorlId, { limit: 3 });
    // If the message is first in the list, or not in it, the index is -1 or -2 and there is no
    // previous message.
    const previous = last[last.findIndex((other) => other.id === id) - 1];
    // Judges by the message just before, even when another is quoted: if that one ends in a
    // question, a "no" is an answer.
    if (!looksLikeCorrection(text, previous?.text ?? null)) return null;
    const quoted = store.getMessage(quoteIn(data)?.id ?? '');
    // A quote counts only if the vorl wrote what is quoted; otherwise the message before is taken.
    const answered = quoted?.role === 'vorl' ? quoted : previous;
    return answered?.role === 'vorl' && CORRECTABLE_KINDS.includes(answered.kind) ? answered : null;
  }

  /**
   * Signals of every kind pass through here, so this one check of the switch keeps them all out
   * while learning is off.
   */
  #add(vorlId: string, { kind, taskId, messageId, strong, data }: NewSignal): void {
    const { store, clock } = this.#needs;
    if (!learningEnabled(store, vorlId)) return;
    // SQLite has no boolean type, so strong is stored as 0 or 1, and #signals turns it back.
    store.db.run(
      `INSERT INTO learning_signals (id, vorl_id, kind, task_id, message_id, strong, data_json, created_at)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      newId('sig'),
      vorlId,
      kind,
      taskId,
      messageId,
      Number(strong),
      JSON.stringify(data),
      clock.now().toISOString(),
    );
    this.prune(vorlId);
  }

  /**
   * The condition goes into the SQL as it is, so it must be a fixed text with one placeholder, as
   * both callers pass; the id is bound.
   */
  #signals(condition: string, id: string): LearningSignal[] {
    return this.#needs.store.db
      .all(
        `SELECT id, kind, task_id AS taskId, message_id AS messageId, strong, data_json AS data
         FROM learning_signals WHERE ${condition} ORDER BY created_at, id`,
        id,
      )
      .map(
        (row) => ({ ...row, strong: row.strong === 1, data: parseJsonOr(row.data, {}) }) as LearningSignal,
      );
  }
}

/**
 * Checks the kind first, which also narrows data to the shape that has a rating.
 */
export const isThumbs = (signal: LearningSignal, rating: 1 | -1): boolean =>
  signal.kind === 'thumbs' && signal.data.rating === rating;

export const isDecided = (signal: LearningSignal, status: string): boolean =>
  signal.kind === 'approval' && signal.data.status === status;
