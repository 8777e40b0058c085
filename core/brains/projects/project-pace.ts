import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import { durationText } from '../../foundation/text/local-time.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import type { RuntimeContext } from '../context.ts';
import type { Session } from '../sessions/session.ts';
import { stretchNote, timeUpNote, wrapUpNote } from './project-notes.ts';

/** How much longer a project may take when its owner asked to think it through. */
const THINKING_TIME = 2.5;

export interface PaceOptions {
  task: Task;
  thinks: boolean;
  handsIn: boolean;
}

/** Knows how long a project has been worked on, over all its runs, and reminds it to come to an end. */
export class ProjectPace {
  readonly #context: RuntimeContext;
  readonly #session: Session;
  readonly #options: PaceOptions;
  readonly #clockKey: string;
  #since: number;
  #isWrappingUp = false;
  #isOutOfTime = false;
  #notedSteps = 0;

  constructor(context: RuntimeContext, session: Session, options: PaceOptions) {
    this.#context = context;
    this.#session = session;
    this.#options = options;
    this.#clockKey = ROW_KEYS.taskClock + options.task.id;
    this.#since = context.clock.now().getTime();
  }

  get isOutOfTime(): boolean {
    return this.#isOutOfTime;
  }

  remind(steps: number): void {
    const { taskWrapUpMs, taskLimitMs, maxStepsPerTask } = this.#context.config;
    const worked = this.count();
    const workedText = durationText(worked);
    const pace = this.#options.thinks ? THINKING_TIME : 1;

    if (!this.#isWrappingUp && worked >= taskWrapUpMs * pace) {
      this.#isWrappingUp = true;
      this.#tell(`${workedText} in: wrapping up with what it has.`, wrapUpNote(workedText));
    }
    if (!this.#isOutOfTime && worked >= taskLimitMs * pace) {
      this.#isOutOfTime = true;
      const note = timeUpNote(this.#options.handsIn, workedText);
      this.#tell('Out of time: writing up what it found.', note);
    }
    if (steps > this.#notedSteps && steps % maxStepsPerTask === 0) {
      this.#notedSteps = steps;
      this.#tell(`Carrying on: ${steps} steps in so far.`, stretchNote(steps));
    }
  }

  /** Adds the time since the last look, and answers all of it in milliseconds. */
  count(): number {
    const { store, clock } = this.#context;
    const now = clock.now().getTime();
    const worked = Number(store.getKv(this.#clockKey) ?? 0) + Math.max(0, now - this.#since);
    this.#since = now;
    store.setKv(this.#clockKey, String(worked));
    return worked;
  }

  /** Leaves out the time since the last look: the project had to wait. */
  skip(): void {
    this.#since = this.#context.clock.now().getTime();
  }

  /** Tells the owner what happens, and the brain what to do about it. */
  #tell(progress: string, note: string): void {
    const { vorlId, id } = this.#options.task;
    this.#context.writing.recordActivity(vorlId, id, 'progress', progress);
    this.#session.append({ role: 'note', text: note });
  }
}
