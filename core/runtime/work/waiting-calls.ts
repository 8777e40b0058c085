/*
 * Turns what has happened since a task began to wait into results for its pending tool calls. A
 * look at the task checks each call against the store: an approval goes to the approvals service,
 * while an answered question or finished helpers become text. Timers are handled apart, by
 * comparing wake times with the present. Text results go through settleCall, which queues the task
 * with its last call. The class keeps no progress of its own, so whatever should count has to be
 * in the store before the look.
 */
import type { RuntimeContext } from '../../brains/context.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { formatLocalTime } from '../../foundation/text/local-time.ts';
import { firstChars } from '../../foundation/text/text.ts';
import type { QuestionCardData } from '../../foundation/vocabulary/cards/project-cards.ts';
import { FINISHED_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { Message, Task, ToolCall, Vorl } from '../../foundation/vocabulary/records.ts';
import { pendingCallsOf } from '../../foundation/vocabulary/waiting-on.ts';
import type { Writing } from '../../foundation/writing.ts';
import { isHere } from '../devices/runs-here.ts';
import type { Approvals } from './approvals.ts';
import { settleCall } from './settle-call.ts';

const LONGEST_ANSWER = 8000;

export interface WaitingCallsOptions {
  store: Store;
  writing: Writing;
  approvals: Approvals;
  context: Pick<RuntimeContext, 'projects'>;
}

/** Brings waiting projects what they wait for: a decision, an answer, a time, or the work of their helpers. */
export class WaitingCalls {
  readonly #needs: WaitingCallsOptions;

  constructor(options: WaitingCallsOptions) {
    this.#needs = options;
  }

  /** Gives the project's calls whatever is there by now. */
  lookAgain(taskId: string): void {
    const task = this.#needs.store.getTask(taskId);
    if (!task) return;
    // Several calls may be settled in this loop although `task` grows stale: settleCall reads the
    // task again each time, so one result doesn't overwrite another.
    for (const call of pendingCallsOf(task)) {
      const approval = this.#needs.store.getApproval(call.approvalId ?? '');
      if (approval) this.#needs.approvals.carryOut(approval);
      else this.#settle(task, call, this.#answerFor(call) ?? this.#helpersWork(task, call));
    }
  }

  /** Wakes the projects whose time has come. */
  wakeTimers(now: Date): void {
    const { store } = this.#needs;
    // Times are compared as text below. That follows the order of time only while wakeAt has the
    // same UTC form as toISOString; a wakeAt equal to `due` rings.
    const due = now.toISOString();
    for (const task of store.tasksWithStatus(['waiting'])) {
      const ringing = pendingCallsOf(task).filter(({ wakeAt }) => wakeAt !== null && wakeAt <= due);
      // The vorl is looked up only when something rings, and is needed for the owner's time zone.
      const vorl = ringing.length > 0 && store.getVorl(task.vorlId);
      if (!vorl || !isHere(store, task.id)) continue;
      const text = `It's now ${this.#timeFor(vorl, now)}. Time to continue.`;
      for (const call of ringing) this.#settle(task, call, text);
    }
  }

  askQuestion({ id, vorlId, title }: Task, callId: string, question: string, options: string[]): Message {
    const data: QuestionCardData = { status: 'open', options, callId, taskTitle: title };
    return this.#needs.writing.postMessage({ vorlId, kind: 'question', text: question, taskId: id, data });
  }

  /** False when the question isn't open any more, or the answer is empty. */
  answerQuestion(questionId: string, answer: string, vorlId: string, isGuess = false): boolean {
    const card = this.#needs.store.getMessage(questionId);
    // Trimmed before it is cut, so an answer of mere spaces becomes empty and is refused below.
    const words = firstChars(answer.trim(), LONGEST_ANSWER);
    if (card?.vorlId !== vorlId || card.kind !== 'question' || !card.taskId) return false;
    if (card.data.status !== 'open' || !words) return false;

    const answered: Partial<QuestionCardData> = {
      status: 'answered',
      answer: words,
      ...(isGuess && { isGuess }),
    };
    // The card must be saved as answered before the look, because #answerFor reads its status and
    // words from the store.
    this.#needs.writing.mergeMessageData(card, answered);
    this.lookAgain(card.taskId);
    return true;
  }

  /**
   * Null means there is nothing to give yet and leaves the call pending. An empty string is a
   * result and settles it.
   */
  #settle(task: Task, call: ToolCall, content: string | null): void {
    if (content !== null) settleCall(this.#needs, task.id, call.id, { content, isError: false });
  }

  #answerFor({ questionId }: ToolCall): string | null {
    const card = this.#needs.store.getMessage(questionId ?? '');
    if (card?.kind !== 'question' || card.data.status !== 'answered') return null;
    return `The owner answered (verbatim): """${card.data.answer}"""`;
  }

  /** Null while a helper is still at it. */
  #helpersWork(task: Task, { taskIds }: ToolCall): string | null {
    // No list means the call doesn't wait for tasks. An empty list counts as done at once and
    // gives an empty text.
    if (!taskIds) return null;
    const { store } = this.#needs;
    const helpers = taskIds.map((id) => ({ id, helper: store.getTask(id) }));
    // An id without a task counts as done, or a mistaken id would block the project for good. One
    // helper still at work holds back the report on all of them.
    const isDone = helpers.every(
      ({ helper }) => !helper || FINISHED_STATUSES.has(helper.status) || this.#waitsFor(helper, task.id),
    );
    if (!isDone) return null;
    return helpers.map(({ id, helper }) => (helper ? workOf(helper) : `${id} — not found`)).join('\n\n');
  }

  /** Projects that wait for each other would do so for ever. */
  #waitsFor(helper: Task, taskId: string, seen = new Set<string>()): boolean {
    // If A waits for B, B for C and C for A, the search from A goes through B and C and arrives
    // back here. A task that waits for itself ends here at once.
    if (helper.id === taskId) return true;
    // Stops at loops that leave out the task asked about: when A waits for B, and B and C wait for
    // each other, the search would otherwise go round without end.
    if (seen.has(helper.id)) return false;
    seen.add(helper.id);
    const awaited = pendingCallsOf(helper).flatMap(({ taskIds }) => taskIds ?? []);
    return awaited.some((id) => {
      const next = this.#needs.store.getTask(id);
      return next !== null && this.#waitsFor(next, taskId, seen);
    });
  }

  #timeFor({ ownerId }: Vorl, now: Date): string {
    const owner = this.#needs.store.getOwner(ownerId);
    return formatLocalTime(now, owner?.timezone || 'UTC', owner?.locale);
  }
}

function workOf({ id, title, status, result, error }: Task): string {
  // A helper let through because of a loop isn't finished, so its line can read "waiting:" with
  // nothing after it.
  return `${id} "${title}" — ${status}:\n${(status === 'completed' ? result : error) ?? ''}`;
}
