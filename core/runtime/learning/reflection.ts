/*
 * Decides when a vorl is due for a look back, asks a brain about the notes gathered since the last
 * one, and stores what comes out of it. nextDue picks a vorl and reflect does the work: it builds
 * the digest, waits for the answer, then keeps the lessons and marks the notes as used in one
 * transaction. The learning state in the store holds the times and the junk count that decide when
 * the next attempt may come. An interrupted or failed attempt changes just the retry time and
 * leaves the notes unmarked.
 */
import type { LessonService } from '../../brains/memory/lessons.ts';
import { HOUR_MS, isRecent, MINUTE_MS, timeAfter } from '../../foundation/clock.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Vorl } from '../../foundation/vocabulary/records.ts';
import { cleanerFor, formRequest, type LearningContext } from './context.ts';
import type { OutcomeService } from './outcomes.ts';
import { parseReflection, type Reflection, reflectionForm } from './reflection-form.ts';
import { provenanceOf, type ReflectionDigest, reflectionDigest } from './reflection-notes.ts';
import { learningEnabled, leaveToLearn, readLearningState, saveLearningState } from './switch.ts';

const REFLECT_EVERY_MS = 6 * HOUR_MS;
/**
 * Either is enough to make a look back worthwhile: three ended projects, or two strong signals.
 */
const MIN_OUTCOMES = 3;
const MIN_STRONG = 2;
const AFTER_INTERRUPTION_MS = 10 * MINUTE_MS;
const AFTER_FAILURE_MS = 30 * MINUTE_MS;

export interface ReflectionOptions extends LearningContext {
  outcomes: OutcomeService;
  lessons: LessonService;
}

/** Now and then a vorl looks back over how things went, and writes down how its owner likes them done. */
export class ReflectionService {
  readonly #needs: ReflectionOptions;

  constructor(options: ReflectionOptions) {
    this.#needs = options;
  }

  /**
   * Gives the first due vorl in the store's order, or undefined when none is due.
   */
  nextDue(now: Date): string | undefined {
    return this.#needs.store.listVorls().find((vorl) => this.#isDue(vorl, now))?.id;
  }

  /** One look back. When it is cut off or fails, its notes stay for a later one. */
  async reflect(vorlId: string, signal: AbortSignal): Promise<void> {
    const { store, router, outcomes, lessons, log } = this.#needs;
    const ended = outcomes.outcomes(vorlId, { unreflected: true });
    const signals = outcomes.unusedSignals(vorlId);
    const clean = cleanerFor(this.#needs, vorlId);
    const digest = reflectionDigest(ended, signals, lessons.list(vorlId), (id) =>
      clean(store.getTask(id)?.title ?? '', 120),
    );
    // Marks exactly what was read before the brain was asked. Anything that comes in during the
    // wait isn't in these lists and stays for the next look back.
    const markDone = () =>
      outcomes.markReflected(
        ended.map(({ id }) => id),
        signals.map(({ id }) => id),
      );

    // Taken before the wait, so that switching learning off or asking to forget in the meantime is
    // noticed.
    const mayLearn = leaveToLearn(store, vorlId);
    const answer = await router
      .run('reflect', formRequest(reflectionForm(), digest.text, signal), { vorlId, taskId: null })
      .catch((error) => {
        if (!signal.aborted) log.warn("couldn't look back", { vorlId, error: errorMessage(error) });
        return null;
      });
    // Comes first, so that a vorl that may no longer learn gets no retry time written either. The
    // abort check comes next, as an aborted call also leaves the answer null and would otherwise
    // wait the longer time.
    if (!mayLearn()) return;
    if (signal.aborted) return this.#retryIn(vorlId, AFTER_INTERRUPTION_MS);
    if (!answer) return this.#retryIn(vorlId, AFTER_FAILURE_MS);

    try {
      // Lessons, marks and state belong in one transaction: lessons kept without the marks would
      // be drawn from the same notes again.
      store.transaction(() => this.#conclude(vorlId, parseReflection(answer.text), digest, markDone));
    } catch (error) {
      log.warn("couldn't keep what it learned", { vorlId, error: errorMessage(error) });
      this.#retryIn(vorlId, AFTER_FAILURE_MS);
    }
  }

  #isDue({ id, status }: Vorl, now: Date): boolean {
    const { store, outcomes } = this.#needs;
    if (status !== 'active' || !learningEnabled(store, id)) return false;
    const { retryAt, reflectedAt } = readLearningState(store, id);
    // A retry that is far off was planned before the clock was set back.
    const waits = retryAt !== null && retryAt > now.toISOString() && isRecent(REFLECT_EVERY_MS, retryAt, now);
    if (waits || isRecent(REFLECT_EVERY_MS, reflectedAt, now)) return false;
    // The limit stops the query at three, so a full result means at least three.
    return (
      outcomes.outcomes(id, { unreflected: true, limit: MIN_OUTCOMES }).length === MIN_OUTCOMES ||
      outcomes.unusedSignals(id).filter(({ strong }) => strong).length >= MIN_STRONG
    );
  }

  /** After a second unreadable answer the notes are given up, or a stubborn brain would read them for ever. */
  #conclude(
    vorlId: string,
    reflection: Reflection | null,
    digest: ReflectionDigest,
    markDone: () => void,
  ): void {
    const { store, clock, outcomes } = this.#needs;
    // Read before the state is saved below, which overwrites the count. First unreadable answer:
    // junk is 0, so the notes stay unmarked and junk becomes 1. A second in a row: junk is 1, so
    // the notes are marked and junk goes back to 0. A readable answer also resets it.
    const isFirstJunk = !reflection && readLearningState(store, vorlId).junk === 0;
    if (reflection) this.#keep(vorlId, reflection, digest);
    if (!isFirstJunk) markDone();
    // reflectedAt is set even after an unreadable answer, so the second try waits the full
    // interval.
    saveLearningState(store, vorlId, {
      reflectedAt: clock.now().toISOString(),
      retryAt: null,
      junk: Number(isFirstJunk),
    });
    outcomes.prune(vorlId);
  }

  #keep(vorlId: string, reflection: Reflection, digest: ReflectionDigest): void {
    const { store, lessons, log } = this.#needs;
    // Places count from 1, so 1 is known[0]. A number beyond the list finds nothing and is
    // skipped.
    const known = (places: number[]) => places.flatMap((place) => digest.known[place - 1]?.id ?? []);
    const results = [
      ...reflection.lessons.map(
        ({ text, from }) => lessons.add(vorlId, text, provenanceOf(from, digest)).status,
      ),
      ...known(reflection.agree).map((id) => lessons.agree(vorlId, id) && 'agreed'),
      ...known(reflection.contradict).map((id) => lessons.contradict(vorlId, id)),
    ];
    const [added, agreed, dropped] = ['added', 'agreed', 'dropped'].map(
      (what) => results.filter((result) => result === what).length,
    );
    // Logged once the transaction has gone through, so the log doesn't report lessons that were
    // rolled back.
    if (added || agreed || dropped)
      store.afterCommit(() => log.info('learned from how things went', { vorlId, added, agreed, dropped }));
  }

  /**
   * Leaves reflectedAt and junk as they were, so a failed call doesn't count as an unreadable
   * answer.
   */
  #retryIn(vorlId: string, ms: number): void {
    const { store, clock } = this.#needs;
    saveLearningState(store, vorlId, { retryAt: timeAfter(clock.now(), ms) });
  }
}
