/*
 * Keeps the queue of projects and takes each from 'queued' to a finished status. The queue itself
 * lives in the store; memory holds only the current runs, in `state.runningTasks`, which both
 * counts the places taken and lets a run be aborted. Whatever queues a project or frees a place
 * asks for a scheduling one microtask later, where `#pick` chooses and `#run` starts. A run that
 * throws goes to `#afterBreak`, which queues it again or fails it. `#letGo` clears up after an
 * end, whether it came about here or on another device.
 */
import type { RuntimeContext } from '../../brains/context.ts';
import { finishTask } from '../../brains/projects/project-end.ts';
import { runTask, TaskAborted } from '../../brains/projects/project-loop.ts';
import type { Clock } from '../../foundation/clock.ts';
import type { EventBus } from '../../foundation/events.ts';
import { newId } from '../../foundation/identifiers.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import type { Service } from '../../foundation/service.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage, firstChars, truncate } from '../../foundation/text/text.ts';
import type { TaskOrigin, TaskStatus } from '../../foundation/vocabulary/project-statuses.ts';
import { FINISHED_STATUSES, OPEN_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { Routine, SessionMode, Task, Vorl } from '../../foundation/vocabulary/records.ts';
import { pendingCallsOf } from '../../foundation/vocabulary/waiting-on.ts';
import type { Writing } from '../../foundation/writing.ts';
import { callOff } from '../../tools/policy/owner-order.ts';
import { isHere, markHere, projectsHere, unmarkHere } from '../devices/runs-here.ts';
import type { RuntimeState } from '../ground/state.ts';
import type { Approvals } from './approvals.ts';
import type { ApprovedActions } from './approved-actions.ts';
import { ProjectCards } from './project-cards.ts';
import type { WaitingCalls } from './waiting-calls.ts';

/**
 * `originRef` holds the routine's id when the origin is 'routine'. A `parentId` makes the project
 * a helper: it is cancelled along with its parent, and its result isn't posted to the chat.
 */
export interface NewTask {
  vorlId: string;
  title: string;
  goal: string;
  origin: TaskOrigin;
  originRef?: string | null;
  ownerRequest?: string | null;
  mode?: SessionMode;
  parentId?: string | null;
}

export interface ProjectsOptions {
  store: Store;
  bus: EventBus;
  clock: Clock;
  config: RuntimeConfig;
  log: Logger;
  state: RuntimeState;
  writing: Writing;
  approvals: Approvals;
  actions: ApprovedActions;
  context: RuntimeContext;
  waitingCalls: WaitingCalls;
  /**
   * Called at each end that is let go here, also for cancelled projects, helpers and those that
   * another device ended.
   */
  onEnded: (task: Task) => void;
  play: { onTaskCompleted(task: Task): void };
}

/**
 * Sort ranks for the queue, lowest first. An origin that isn't listed counts as 0, between
 * routines and triggers.
 */
const TURNS: Partial<Record<Task['origin'], number>> = { routine: -1, trigger: 1 };

/** Starts the vorls' projects, lets as many work at once as may, and sees each to its end. */
export class Projects implements Service {
  readonly #needs: ProjectsOptions;
  readonly cards: ProjectCards;

  constructor(options: ProjectsOptions) {
    this.#needs = options;
    this.cards = new ProjectCards(options);
  }

  /** Queues a new project; it begins once the caller has it. */
  begin(input: NewTask): Task {
    const { vorlId, origin, parentId = null } = input;
    const { store, bus, writing } = this.#needs;
    writing.requireVorl(vorlId);
    const now = writing.now();
    // A blank title becomes 'Project', and the goal is cut at 20,000 characters. Without a given
    // mode, only 'proactive' work runs in the background.
    const task: Task = {
      id: newId('task'),
      vorlId,
      parentId,
      title: truncate(input.title.trim() || 'Project', 80),
      goal: firstChars(input.goal.trim(), 20_000),
      origin,
      originRef: input.originRef ?? null,
      ownerRequest: input.ownerRequest ?? null,
      mode: input.mode ?? (origin === 'proactive' ? 'background' : 'active'),
      status: 'queued',
      waiting: null,
      result: null,
      error: null,
      steps: 0,
      denials: 0,
      createdAt: now,
      startedAt: null,
      updatedAt: now,
      completedAt: null,
    };
    // Record, device mark, card and activity are stored together or not at all. Without the mark
    // `#mayRun` would refuse the project, and it would stay queued.
    store.transaction(() => {
      store.insertTask(task);
      markHere(store, task.id, vorlId);
      bus.emit({ type: 'task.updated', vorlId, task });
      this.cards.post(task);
      const facts = { origin, mode: task.mode, parentId };
      writing.recordActivity(vorlId, task.id, 'task_created', `New project: ${task.title}`, facts);
    });
    // Comes after the transaction and works a microtask later, so the caller gets the record while
    // it is still 'queued' and can begin several before the first is picked.
    this.#scheduleSoon();
    return task;
  }

  /** Ends the project and its helpers. Null when there is nothing left to end. */
  cancel(taskId: string, reason = 'Cancelled by the owner'): Task | null {
    const { store, state } = this.#needs;
    const task = store.getTask(taskId);
    // A second cancel ends here and changes nothing, so the first reason stays.
    if (!task || FINISHED_STATUSES.has(task.status)) return null;

    // The run notices the abort later. By then the status is 'cancelled', and `#afterBreak` puts
    // only 'running' projects back into the queue.
    state.runningTasks.get(taskId)?.controller.abort();
    // Approved actions have a stop of their own: they can go on while the project waits and has no
    // entry in `runningTasks`.
    this.#needs.actions.stopOf(taskId);
    return store.transaction(() => {
      // Each helper passes through `cancel` itself, so its own helpers end too, all within this
      // transaction.
      this.#cancelHelpers(task);
      const vorl = store.getVorl(task.vorlId);
      // The vorl may be gone already; the project is finished all the same.
      if (vorl) callOff(store, { vorl, task, ownerMessage: null });
      return finishTask(this.#needs.context, { ...task, status: 'cancelled', error: reason });
    });
  }

  #cancelHelpers({ id, vorlId }: Task): void {
    // Only open projects of the same vorl are searched, so helpers that have finished keep their
    // status and result.
    const open = this.#needs.store.listTasks(vorlId, { statuses: OPEN_STATUSES });
    for (const helper of open.filter(({ parentId }) => parentId === id))
      this.cancel(helper.id, 'The parent project was cancelled');
  }

  /** Stores a change of a project and shows it. One that is queued again goes on as soon as it may. */
  save(task: Task): Task {
    const { store, bus, writing } = this.#needs;
    // The time is set on a copy. Callers should go on with the returned record, as the one they
    // passed in keeps its old `updatedAt`.
    const saved = { ...task, updatedAt: writing.now() };
    store.transaction(() => {
      store.updateTask(saved);
      this.cards.showStatus(saved);
    });
    // Sent once the change is stored, so a listener that reads the store finds it there.
    bus.emit({ type: 'task.updated', vorlId: saved.vorlId, task: saved });
    if (saved.status === 'queued') this.#scheduleSoon();
    return saved;
  }

  /** Lets every queued project begin that may begin now. */
  schedule(): void {
    // `#pick` has already counted its own choices against the limits, so all of them can start
    // without another look.
    for (const task of this.#pick()) this.#run(task);
  }

  /**
   * True only if something could begin right now. Queued projects of a paused vorl, or ones
   * without a free place, don't count.
   */
  hasWorkWaiting(): boolean {
    return this.#pick().length > 0;
  }

  /** Puts the running projects of a paused vorl back into the queue, on whichever device it was paused. */
  interruptIfPaused({ id, status }: Vorl): void {
    if (status !== 'paused') return;
    for (const running of this.#needs.state.runningTasks.values()) {
      // This only aborts. `#afterBreak` queues the project when the run breaks off, and `#mayRun`
      // holds it there until the vorl is active again.
      if (running.vorlId === id) running.controller.abort();
    }
  }

  /** Goes on with what the last run of Kelvo left unfinished on this device. */
  recover(): void {
    const { store, waitingCalls } = this.#needs;
    // Ends stored elsewhere are dealt with first; letting go removes their marks.
    for (const id of projectsHere(store)) {
      const task = store.getTask(id);
      if (task) this.letGoIfEnded(task);
    }
    // The store can also hold projects that run on other devices. Without this filter they would
    // be queued again in the middle of their work.
    const leftHere = (status: TaskStatus) =>
      store.tasksWithStatus([status]).filter(({ id }) => isHere(store, id));
    for (const task of leftHere('running')) {
      // Their calls were cut off before the project could wait for the answers.
      this.#withdrawRequests(task);
      this.save({ ...task, status: 'queued' });
    }
    // These keep their status. Their cut-off actions are settled first, and `lookAgain` then takes
    // up whether they can go on.
    for (const task of leftHere('waiting')) {
      this.#needs.actions.settleCutOff(task);
      waitingCalls.lookAgain(task.id);
    }
  }

  /** Stops a project of this device that another has ended. The owner was told there. */
  letGoIfEnded(task: Task): void {
    const { store, state, actions } = this.#needs;
    // The other device may not know of them yet.
    if (task.status === 'cancelled') this.#cancelHelpers(task);
    // The helpers come before this check, since a helper may be here though its parent wasn't.
    // Letting go removes the mark, so a second call for the same project stops at this line.
    if (!FINISHED_STATUSES.has(task.status) || !isHere(store, task.id)) return;
    state.runningTasks.get(task.id)?.controller.abort();
    actions.stopOf(task.id);
    store.transaction(() => {
      this.cards.showStatus(task);
      this.#letGo(task);
    });
  }

  /** All that follows from a project's end. */
  onFinished(task: Task): void {
    const { writing, play } = this.#needs;
    // Clearing up and the activity entry happen at every end. What comes after the check below is
    // only for ends that the owner is told of.
    this.#letGo(task);
    const { status, title } = task;
    const ended =
      status === 'completed' ? 'Finished' : status === 'cancelled' ? 'Cancelled' : "Couldn't finish";
    writing.recordActivity(task.vorlId, task.id, 'task_finished', `${ended}: ${title}`, { status });

    if (!this.#isAnnounced(task)) return;
    if (status === 'completed' && task.origin === 'owner') play.onTaskCompleted(task);
    this.cards.postResult(task, this.#resultText(task));
  }

  #letGo(task: Task): void {
    const { store, onEnded, waitingCalls } = this.#needs;
    unmarkHere(store, task.id);
    onEnded(task);
    // Also after a success: a question that is still open would otherwise invite an answer that no
    // project takes.
    this.#withdrawRequests(task);
    // A parent may be waiting for exactly this helper, so each waiting project that names it is
    // looked at again.
    for (const other of store.tasksWithStatus(['waiting'])) {
      if (waitsFor(other, task.id)) waitingCalls.lookAgain(other.id);
    }
  }

  /**
   * The oldest first; a busy or paused vorl holds back no other. Runs of routines go before the rest and have a place more,
   * since a warning can't wait until long projects end. What other systems start comes last: anybody may fill in a form.
   */
  #pick(): Task[] {
    const { store, config, state } = this.#needs;
    const { runningTasks, stopping } = state;
    // Once the runtime is stopping nothing new starts, though ending runs still ask for a
    // scheduling.
    if (stopping.signal.aborted) return [];

    const picked: Task[] = [];
    const morePlaces = ({ origin }: Task) => (origin === 'routine' ? 1 : 0);
    // The sort is stable, so projects of the same rank keep the order in which the store gave
    // them.
    const queued = store
      .tasksWithStatus(['queued'])
      .sort((one, other) => (TURNS[one.origin] ?? 0) - (TURNS[other.origin] ?? 0));
    for (const task of queued) {
      // Those picked in this round count as busy too; otherwise one round could go past both
      // limits.
      const busy = [...runningTasks.values(), ...picked];
      // Stopping altogether is right because routines come first: whatever follows has no more
      // places than this one. With a limit of 8 and eight busy, a routine still passes (8 < 9) and
      // the next ordinary project ends the loop.
      if (busy.length >= config.maxConcurrentTasks + morePlaces(task)) break;
      const busyHere = busy.filter(({ vorlId }) => vorlId === task.vorlId);
      const most = config.maxConcurrentTasksPerVorl + morePlaces(task);
      // A full vorl is only skipped, so the loop goes on to the projects of others.
      if (busyHere.length < most && this.#mayRun(task)) picked.push(task);
    }
    return picked;
  }

  #run({ id, vorlId }: Task): void {
    const { runningTasks } = this.#needs.state;
    this.#needs.state.stopWarming();
    const controller = new AbortController();
    // The run starts a microtask later, when its entry in `runningTasks` is already set, and an
    // error thrown at once becomes a rejection too. The entry goes only after `#afterBreak` is
    // through, and the scheduling follows it, because `#mayRun` refuses a project that still has
    // one. `done` itself doesn't reject when storing the end fails: that is logged.
    const done = Promise.resolve()
      .then(() => runTask(this.#needs.context, id, controller.signal))
      .catch((error) => this.#afterBreak(id, error))
      .finally(() => runningTasks.delete(id))
      // One whose end can't even be stored may still be queued: it waits for the next tick, or it would spin.
      .then(
        () => this.#scheduleSoon(),
        (error) => this.#logCrash(id, error),
      );
    runningTasks.set(id, { vorlId, controller, done });
  }

  #afterBreak(taskId: string, error: unknown): void {
    const { store } = this.#needs;
    // With a full database nothing is written, and the project keeps the status it has.
    if (store.db.isFull) return;
    // Read again, since the project may have been cancelled or finished while it ran.
    const task = store.getTask(taskId);
    if (error instanceof TaskAborted) {
      if (task?.status === 'running') this.save({ ...task, status: 'queued' });
      return;
    }
    this.#logCrash(taskId, error);
    // An error that comes after the end is logged but doesn't turn a finished project into a
    // failed one.
    if (!task || FINISHED_STATUSES.has(task.status)) return;
    const why = `Something went wrong on my side: ${truncate(errorMessage(error), 300)}`;
    // If this throws as well, the error goes on to the last handler in `#run`, which logs it.
    finishTask(this.#needs.context, { ...task, status: 'failed', error: why });
  }

  #logCrash(taskId: string, error: unknown): void {
    this.#needs.log.error('task crashed', { taskId, error: errorMessage(error) });
  }

  #scheduleSoon(): void {
    // Several calls in a row do no harm: the first round fills `runningTasks`, and the next ones
    // find those places taken.
    const scheduled = Promise.resolve().then(() => this.schedule());
    scheduled.catch((error) => this.#needs.log.error('scheduling failed', { error: errorMessage(error) }));
  }

  #mayRun({ id, vorlId }: Task): boolean {
    const { store, state } = this.#needs;
    const { runningTasks, removing } = state;
    // Only the device that holds the mark runs the project, and none begins for a vorl that is
    // being removed.
    if (runningTasks.has(id) || removing.has(vorlId) || !isHere(store, id)) return false;
    return store.getVorl(vorlId)?.status === 'active';
  }

  /** Nobody would hear the answers any more. */
  #withdrawRequests({ id }: Task): void {
    const { store, writing } = this.#needs;
    // Only what is still undecided is withdrawn. Approvals already given or refused, and answered
    // questions, stay as they are.
    for (const approval of store.approvalsForTask(id)) {
      if (approval.status === 'pending') this.#needs.approvals.setStatus(approval, 'cancelled', null);
    }
    for (const card of store.cardsOfTask(id, 'question')) {
      if (card.data.status === 'open') writing.mergeMessageData(card, { status: 'closed' });
    }
  }

  #isAnnounced(task: Task): boolean {
    const { vorlId, parentId, origin, status } = task;
    const { store } = this.#needs;
    if (status === 'cancelled' || parentId || origin === 'proactive' || !store.getVorl(vorlId)) return false;
    // `notify: false` silences successes only, so a routine that failed is still reported. A
    // routine that no longer exists counts as one that notifies.
    return status !== 'completed' || this.#routineOf(task)?.notify !== false;
  }

  #resultText(task: Task): string {
    const { status, result, error } = task;
    if (status === 'completed') return result || 'Done.';
    const why = error || "I couldn't finish this.";
    const routine = this.#routineOf(task);
    if (!routine) return why;
    // A failed routine also says what was due, in the owner's words if there are any and otherwise
    // by its title.
    return `${why}\n\nThis is what I was meant to do now: ${routine.ownerRequest?.trim() || routine.title}`;
  }

  #routineOf({ origin, originRef }: Task): Routine | null {
    return origin === 'routine' && originRef ? this.#needs.store.getRoutine(originRef) : null;
  }
}

/**
 * True when at least one pending call lists the helper. Calls that wait for something else may
 * have no `taskIds`.
 */
function waitsFor(task: Task, helperId: string): boolean {
  return pendingCallsOf(task).some(({ taskIds }) => taskIds?.includes(helperId));
}
