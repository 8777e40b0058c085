/*
 * Receives what happens elsewhere in the runtime, such as ended projects, feedback, approvals and
 * owner messages, and passes it to the services that note it or make offers from it. Two entries
 * that are given the current time, learnFromFeedback and reflect, start brain work in the
 * background once the owner is away, and a shared flag keeps them to one job at a time. Failures
 * while noting or offering are logged and swallowed unless the disk is full. A forget asked for
 * here or on another device ends in the same clearing, which records the wish as seen so that it
 * isn't repeated.
 */
import { tombstoneLesson } from '../../brains/memory/lesson-tombstones.ts';
import type { Lesson } from '../../brains/memory/lessons.ts';
import { LessonService } from '../../brains/memory/lessons.ts';
import { isRecent } from '../../foundation/clock.ts';
import type { Service } from '../../foundation/service.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Approval, Feedback, Message, Task } from '../../foundation/vocabulary/records.ts';
import type { Writing } from '../../foundation/writing.ts';
import { ownerIsAway } from '../ground/owner-away.ts';
import type { RuntimeState } from '../ground/state.ts';
import { FeedbackNotes, type FeedbackNotesOptions } from './feedback-notes.ts';
import { type OfferOptions, OfferService } from './offers.ts';
import { OutcomeService } from './outcomes.ts';
import { type PlaybookOptions, PlaybookService, type PlaybookView } from './playbooks.ts';
import { ReflectionService } from './reflection.ts';
import { SenderScores, type SenderSignal, type SenderView } from './senders.ts';
import {
  learningEnabled,
  readLearningState,
  readLearningSwitch,
  saveLearningState,
  saveLearningSwitch,
} from './switch.ts';

/**
 * The least time between two looks for work, unless a newly noted event resets the wait.
 */
const LOOK_EVERY_MS = 30_000;

export interface LearnedView {
  lessons: Lesson[];
  playbooks: PlaybookView[];
  senders: SenderView[];
  enabled: boolean;
}

/** How many of each went. */
export interface Forgotten {
  lessons: number;
  playbooks: number;
}

export interface LearningOptions extends FeedbackNotesOptions, PlaybookOptions, Pick<OfferOptions, 'rules'> {
  state: RuntimeState;
  writing: Writing;
  /** False on a phone, which leaves the learning to the computer. */
  noting: boolean;
}

/** Hears how things go, and learns from it while the owner is away. Nothing else ever fails or waits because of it. */
export class Learning implements Service {
  readonly outcomes: OutcomeService;
  readonly senders: SenderScores;
  readonly lessons: LessonService;
  readonly playbooks: PlaybookService;
  readonly #reflection: ReflectionService;
  readonly #offers: OfferService;
  readonly #feedback: FeedbackNotes;
  readonly #needs: LearningOptions;
  /**
   * Callers of #work must check this first, since #work doesn't refuse a second job itself.
   */
  #isWorking = false;
  /**
   * Null lets the next reflect look without waiting, as it does after a start.
   */
  #lookedAt: Date | null = null;

  constructor(options: LearningOptions) {
    const { store, clock, vault, memory } = options;
    this.#needs = options;
    this.outcomes = new OutcomeService(options);
    this.senders = new SenderScores(options);
    // The vault is read at each call, so a secret added later is known too.
    this.lessons = new LessonService(store, clock, (vorlId) => vault.values(vorlId));
    this.playbooks = new PlaybookService(options);
    // Reflection and offers get these same instances rather than their own, so they have to be
    // built after them.
    const { outcomes, lessons, playbooks } = this;
    this.#reflection = new ReflectionService({ ...options, outcomes, lessons });
    this.#offers = new OfferService({ ...options, outcomes, playbooks });
    this.#feedback = new FeedbackNotes(options);
    // The tombstone keeps a later look back from learning the removed lesson again.
    memory.onForget = ({ vorlId, kind, content }) => {
      if (kind === 'lesson') tombstoneLesson(store, clock, vorlId, content);
    };
  }

  // What it hears

  projectEnded(task: Task): void {
    this.#note('noting an outcome', () => this.outcomes.taskFinished(task));
  }

  feedbackGiven(feedback: Feedback): void {
    this.#note('noting feedback', () => this.outcomes.feedbackGiven(feedback));
    // What is said while learning is off isn't learned when it is switched on again.
    if (!this.enabled(feedback.vorlId)) this.#needs.store.markFeedbackProcessed(feedback.id);
  }

  approvalDecided(approval: Approval): void {
    this.#note('noting an approval', () => this.outcomes.approvalDecided(approval));
    // Comes after the noting, so that the outcomes shared with the offers already hold this
    // decision.
    this.#guarded('offering', () => this.#offers.considerRule(approval));
  }

  ownerSaid(message: Message): void {
    this.#note('reading what they said', () => this.outcomes.ownerSaid(message));
  }

  /** What the owner decided about a sender's message in their inbox. */
  recordSignal(vorlId: string, signal: SenderSignal): void {
    this.#guarded('noting a sender', () => this.senders.record(vorlId, signal));
    this.#needs.writing.listsChanged(vorlId);
  }

  /** Takes up what a card offered. */
  accept(card: Message<'suggestion'>): void {
    // Not guarded, so a failure reaches the caller instead of passing for an accepted offer.
    this.#offers.accepted(card);
  }

  dismiss(card: Message): void {
    this.#guarded('noting a no', () => this.#offers.cards.answered(card, 'dismissed'));
  }

  // The owner's page

  view(vorlId: string): LearnedView {
    return {
      lessons: this.lessons.list(vorlId),
      playbooks: this.playbooks.list(vorlId),
      senders: this.senders.list(vorlId),
      enabled: this.enabled(vorlId),
    };
  }

  enabled(vorlId: string): boolean {
    return learningEnabled(this.#needs.store, vorlId);
  }

  /** Off, it keeps what it has learned. */
  setEnabled(vorlId: string, enabled: boolean): void {
    const { store, writing } = this.#needs;
    saveLearningSwitch(store, vorlId, { enabled }, writing.now());
  }

  /** Forgets here at once, and on the owner's other devices when they hear of it. */
  forget(vorlId: string): Forgotten {
    const { store, writing } = this.#needs;
    const now = writing.now();
    // The wish and the clearing are stored together or not at all. The same time is saved as
    // wished and as seen, so the next look on this device doesn't clear again what was learned in
    // between.
    return store.transaction(() => {
      saveLearningSwitch(store, vorlId, { forgotAt: now }, now);
      return this.#clear(vorlId, now);
    });
  }

  // While the owner is away

  get isWorking(): boolean {
    return this.#isWorking;
  }

  learnFromFeedback(now: Date): void {
    // Unlike reflect, this doesn't wait for running tasks or side jobs to end, only for the owner
    // to be away and for no other learning job to run.
    if (this.#isWorking || !this.#feedback.hasPending() || !ownerIsAway(this.#needs, now)) return;
    this.#work('learning failed', (signal) => this.#feedback.processNext(signal));
  }

  /** Writes a playbook or else looks back, when nothing else has the brain. */
  reflect(now: Date): void {
    const { inboxPass, runningTasks, sideJobs } = this.#needs.state;
    const brainIsTaken = this.#isWorking || inboxPass !== null || runningTasks.size > 0 || sideJobs.size > 0;
    if (brainIsTaken || isRecent(LOOK_EVERY_MS, this.#lookedAt, now)) return;
    if (!ownerIsAway(this.#needs, now)) return;
    // Set before the search, so a look that finds nothing still waits out the interval. A look
    // refused because the owner is present doesn't use it up.
    this.#lookedAt = now;
    this.#lookForWork(now);
  }

  #lookForWork(now: Date): void {
    const offers = this.#offers;
    // Forgetting goes first, so that nothing below makes an offer from what should be gone. Each
    // step has its own guard, so one failure doesn't stop the rest.
    this.#guarded('carrying out a forget', () => this.#forgetAsAskedElsewhere());
    this.#guarded('reading how cards were answered', () => offers.cards.reconcile());
    this.#guarded('offering', () => offers.offerPlaybooks(now));

    // A failure gives undefined, just like having nothing to write, and the search goes on to the
    // look back.
    const next = this.#guarded('finding a playbook to write', () => offers.nextToWrite());
    if (next) {
      this.#work(
        'learning: writing a playbook failed',
        (signal) => offers.write(next, signal),
        next.offer.vorlId,
      );
      return;
    }
    // The id of the vorl whose turn it is, used both for the look back and to announce its changed
    // lists afterwards.
    const due = this.#guarded("checking whether it's time to look back", () => this.#reflection.nextDue(now));
    if (due)
      this.#work('learning: looking back failed', (signal) => this.#reflection.reflect(due, signal), due);
  }

  /** It gives up the brain as soon as the owner writes. */
  #work(whenItFails: string, work: (signal: AbortSignal) => Promise<void>, changesVorl?: string): void {
    const { state, writing, log } = this.#needs;
    // Set before the job starts, so another call in the same tick already finds the brain taken.
    this.#isWorking = true;
    // The job is cut off by an interruption or by the runtime stopping, whichever comes first. An
    // error is logged before the last step, so the flag is released after success, failure and
    // abort alike.
    state.inBackground(
      work(AbortSignal.any([state.interruptions(), state.stopping.signal]))
        .catch((error) => log.warn(whenItFails, { error: errorMessage(error) }))
        .finally(() => {
          this.#isWorking = false;
          if (changesVorl) writing.listsChanged(changesVorl);
        }),
    );
  }

  #forgetAsAskedElsewhere(): void {
    const { store, writing } = this.#needs;
    for (const { id } of store.listVorls()) {
      const { forgotAt } = readLearningSwitch(store, id);
      // Carried out only if the wish is newer than the last one seen here, or if none has been
      // seen; an equal time means it is already done. Comparing text works because ISO times of
      // one form sort in time order.
      if (!forgotAt || forgotAt <= (readLearningState(store, id).forgotSeenAt ?? '')) continue;
      // Records the wish's own time instead of the present one, so a wish made later still counts
      // as new.
      store.transaction(() => this.#clear(id, forgotAt));
      writing.listsChanged(id);
    }
  }

  /**
   * Callers wrap this in a transaction, because a half-finished clearing would leave some of the
   * learning behind. Retry and junk counts are reset as well, so earlier failed looks don't weigh
   * on what comes next.
   */
  #clear(vorlId: string, forgotSeenAt: string): Forgotten {
    this.outcomes.forget(vorlId);
    this.senders.clear(vorlId);
    this.#offers.forget(vorlId);
    saveLearningState(this.#needs.store, vorlId, { reflectedAt: null, retryAt: null, junk: 0, forgotSeenAt });
    return { lessons: this.lessons.clear(vorlId), playbooks: this.playbooks.clear(vorlId) };
  }

  /** After something new, the next quiet tick looks for work at once. */
  #note(what: string, note: () => void): void {
    if (!this.#needs.noting) return;
    this.#guarded(what, note);
    // Also reached when the noting failed and was logged, but not when a full disk made the guard
    // throw.
    this.#lookedAt = null;
  }

  /**
   * Gives the step's result, or undefined when it failed. Only synchronous errors are caught: a
   * promise that rejects later passes through, which is why background jobs have their own catch
   * in #work.
   */
  #guarded<Result>(what: string, step: () => Result): Result | undefined {
    const { store, log } = this.#needs;
    try {
      return step();
    } catch (error) {
      // A full disk has already undone the caller's transaction, which must not pass for stored.
      if (store.db.isFull) throw error;
      log.warn(`learning: ${what} failed`, { error: errorMessage(error) });
      return undefined;
    }
  }
}
