/*
 * Posts and updates the chat cards of a project. post makes the task card, showStatus and
 * showProgress change it while the project lives, and postResult adds a separate card for the end.
 * Both kinds of change go through one private method, which finds the cards by task id and writes
 * only where something watched differs. Progress is also held back by a time per task, kept in
 * memory.
 */
import { documentRefOf } from '../../files/documents/documents.ts';
import type { Clock } from '../../foundation/clock.ts';
import { isRecent } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { ResultCardData, TaskCardData } from '../../foundation/vocabulary/cards/project-cards.ts';
import type { TaskOrigin } from '../../foundation/vocabulary/project-statuses.ts';
import type { JsonObject, Task } from '../../foundation/vocabulary/records.ts';
import { waitingOn } from '../../foundation/vocabulary/waiting-on.ts';
import type { Writing } from '../../foundation/writing.ts';

/**
 * A project of another origin gets no task card, so later changes find nothing to write; its
 * result is posted all the same.
 */
const ORIGINS_WITH_CARD: ReadonlySet<TaskOrigin> = new Set(['owner', 'routine', 'trigger']);

/** Least time between two changes of what a card shows its project doing. */
const PROGRESS_GAP_MS = 2000;

export interface ProjectCardsOptions {
  store: Store;
  clock: Clock;
  writing: Writing;
}

/** The cards in the chat on which the owner follows a project. */
export class ProjectCards {
  readonly #needs: ProjectCardsOptions;
  /**
   * When each task last showed progress, in milliseconds. The entry goes once the project no
   * longer runs, so its next run can show a line at once.
   */
  readonly #shownAt = new Map<string, number>();

  constructor(options: ProjectCardsOptions) {
    this.#needs = options;
  }

  post({ id, vorlId, title, status, origin }: Task): void {
    if (!ORIGINS_WITH_CARD.has(origin)) return;
    const data: TaskCardData = { taskId: id, title, status, origin };
    this.#needs.writing.postMessage({ vorlId, kind: 'task', text: title, taskId: id, data });
  }

  /** Shows whether the project runs, waits or has ended. */
  showStatus(task: Task): void {
    const { id, status, startedAt, steps } = task;
    const wait = waitingOn(task);
    const state: Partial<TaskCardData> = {
      status,
      startedAt,
      waitingOn: wait?.on ?? null,
      until: wait?.on === 'timer' ? wait.until : null,
    };
    // The line about current work is cleared unless the project runs. Spreading false adds
    // nothing, so a running project keeps its line.
    const rest = { steps, ...(status !== 'running' && { now: null }) };
    // The steps are written along but not watched: a new count alone doesn't rewrite the card.
    this.#change(id, state, { ...state, ...rest });
    if (status !== 'running') this.#shownAt.delete(id);
  }

  /** Shows what the project is doing right now. */
  showProgress(taskId: string, line: string): void {
    const now = this.#needs.clock.now().getTime();
    // Lines that come too soon are dropped, not saved for later: after one shown at 10,000 ms, one
    // at 11,500 is lost. This stands before the store is read, so dropped lines cost little.
    if (isRecent(PROGRESS_GAP_MS, this.#shownAt.get(taskId), now)) return;
    const task = this.#needs.store.getTask(taskId);
    // A late line must not bring back what showStatus cleared.
    if (task?.status !== 'running') return;

    // Noted only now, so a line refused above doesn't use up the gap.
    this.#shownAt.set(taskId, now);
    const { steps, startedAt } = task;
    this.#change(taskId, { now: line, steps }, { now: line, steps, startedAt });
  }

  postResult({ id, vorlId, title, status }: Task, text: string): void {
    const { store, writing } = this.#needs;
    // Work handed in by a project that didn't complete is not linked on its card.
    const document = status === 'completed' ? store.getDocumentForTask(id) : null;
    const data: ResultCardData = {
      taskId: id,
      title,
      status,
      document: document ? documentRefOf(document) : undefined,
    };
    writing.postMessage({ vorlId, kind: 'result', text, taskId: id, data });
  }

  /** Changes only the cards that differ in one of the watched fields. */
  #change(taskId: string, watched: Partial<TaskCardData>, fields: Partial<TaskCardData>): void {
    const { store, writing } = this.#needs;
    for (const card of store.cardsOfTask(taskId, 'task')) {
      const shown: JsonObject = card.data;
      // A field missing from the card counts as null, so a card without "until" doesn't differ
      // from a null one.
      const differs = Object.entries(watched).some(([name, value]) => (shown[name] ?? null) !== value);
      if (differs) writing.mergeMessageData(card, fields);
    }
  }
}
