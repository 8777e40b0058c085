import { bodyIn, HAND_IN } from '../../files/documents/documents.ts';
import { MINUTE_MS, sleep } from '../../foundation/clock.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Task, Vorl } from '../../foundation/vocabulary/records.ts';
import type { ModelJob, TurnResult } from '../../models/model.ts';
import { pauseBeforeRetry } from '../chat/brain-trouble.ts';
import { withText } from '../chat/chat-frame.ts';
import { unwrapped } from '../chat/fumbles.ts';
import type { RuntimeContext } from '../context.ts';
import { ownWords } from '../replies/own-words.ts';
import { isWorkTooLong } from '../sessions/chat-limits.ts';
import type { Session } from '../sessions/session.ts';
import { ProjectFailed } from './project-end.ts';
import type { ProjectPace } from './project-pace.ts';
import { taskBrief, taskFrame, toolsKnown } from './project-session.ts';

/** So long the owner has to be silent before a step that they cut off twice is begun once more. */
const CALM_MS = 20_000;

export interface ProjectBrainOptions {
  task: Task;
  vorl: Vorl;
  thinks: boolean;
  pace: ProjectPace;
  signal: AbortSignal;
}

/** Asks the brain for a project's next step, without getting in the way of those who chat with it. */
export class ProjectBrain {
  readonly #context: RuntimeContext;
  readonly #session: Session;
  readonly #options: ProjectBrainOptions;
  readonly #job: ModelJob;
  #retries = 0;
  #hasWaited = false;
  /** How many steps in a row the owner's messages cut off. */
  #cutOff = 0;

  constructor(context: RuntimeContext, session: Session, options: ProjectBrainOptions) {
    this.#context = context;
    this.#session = session;
    this.#options = options;
    this.#job = options.task.mode === 'background' ? 'proactive' : 'task';
  }

  /** Null when it has to be asked again: the owner wanted the brain, or it stumbled. */
  async nextReply(): Promise<TurnResult | null> {
    const { signal, pace, vorl } = this.#options;
    const { state } = this.#context;
    const isTooLong = isWorkTooLong(this.#context, this.#session);
    const jobs: ModelJob[] = isTooLong ? ['summarize', this.#job] : [this.#job];
    const stops = [signal];
    if (jobs.some((job) => sharesChatBrain(this.#context, job, vorl))) {
      await this.#untilCalm();
      pace.skip();
      stops.push(state.interruptions());
    }

    const stop = AbortSignal.any(stops);
    try {
      if (isTooLong) await this.#compact(stop);
      const reply = await this.#ask(stop);
      this.#retries = 0;
      this.#hasWaited = false;
      this.#cutOff = 0;
      return reply;
    } catch (error) {
      if (!stop.aborted) await this.#pauseAfter(error);
      else {
        // What the owner's message cut off is lost, so it isn't held against the project.
        pace.skip();
        this.#cutOff += 1;
      }
      return null;
    }
  }

  /** In a lively chat each step would be lost, and the chat be slower for it: a local server reads all anew each time. */
  async #untilCalm(): Promise<void> {
    const { signal } = this.#options;
    const { state } = this.#context;
    await state.untilNotBusy(signal);
    while (this.#cutOff > 1) {
      const interruption = state.interruptions();
      await sleep(CALM_MS, AbortSignal.any([signal, interruption]));
      signal.throwIfAborted();
      if (!interruption.aborted) return;
      await state.untilNotBusy(signal);
    }
  }

  async #ask(signal: AbortSignal): Promise<TurnResult> {
    const { router, bus, config } = this.#context;
    const { task, thinks, pace } = this.#options;
    const { transcript, record } = this.#session;
    const { system } = record;
    const tools = toolsKnown(this.#context.store, task, record.tools);
    const reply = await router.run(
      this.#job,
      {
        system,
        tools: pace.isOutOfTime ? tools.filter(({ name }) => name === HAND_IN) : tools,
        transcript,
        maxOutputTokens: config.maxOutputTokens,
        effort: thinks ? 'medium' : 'low',
        signal,
        onText: (delta) => bus.emit({ type: 'vorl.typing', vorlId: task.vorlId, taskId: task.id, delta }),
      },
      this.#route,
    );
    const said = unwrapped(reply, tools, transcript);
    const { name: vorlName } = this.#options.vorl;
    return withText(said, ownWords(bodyIn(said.text.trim(), task), { vorlName, transcript, toOwner: true }));
  }

  /** Goes on with a summary of the work so far. */
  async #compact(signal: AbortSignal): Promise<void> {
    const { task, vorl } = this.#options;
    const frame = await taskFrame(this.#context, task, vorl);
    const intro = `Continue this project.\n\n${taskBrief(this.#context, task, vorl)}`;
    await this.#session.compact(frame, intro, this.#route, signal);
    this.#context.writing.recordActivity(
      vorl.id,
      task.id,
      'compacted',
      'Compacted the working context to keep going.',
    );
  }

  get #route() {
    const { task, vorl } = this.#options;
    return { vorlId: vorl.id, taskId: task.id, boost: vorl.boost };
  }

  async #pauseAfter(error: unknown): Promise<void> {
    const message = errorMessage(error);
    const pause = pauseBeforeRetry(error, this.#retries++, 'project');
    const { task, vorl, signal, pace } = this.#options;
    if (!pause) {
      if (!(await this.#hasReturned())) throw new ProjectFailed(`I couldn't reach my model: ${message}`);
      return pace.skip();
    }
    this.#context.log.warn('model call failed, retrying', { taskId: task.id, error: message });
    if (pause > MINUTE_MS) {
      const news = `${message} I'll go on then.`;
      this.#context.writing.recordActivity(vorl.id, task.id, 'progress', news);
    }
    await sleep(pause, signal);
    pace.skip();
  }

  /** Waits for the brain on this computer when it has gone; not again for the same step, which may be what ends it. */
  async #hasReturned(): Promise<boolean> {
    const { task, vorl, signal } = this.#options;
    if (this.#hasWaited || !sharesChatBrain(this.#context, this.#job, vorl)) return false;
    this.#retries = 0;
    this.#hasWaited = true;
    return this.#context.brainWait.hasReturned(task.id, signal);
  }
}

/** Whether the project's brain is the one that the owner chats with. */
function sharesChatBrain({ router }: RuntimeContext, job: ModelJob, { boost }: Vorl): boolean {
  if (router.cloud) return false;
  try {
    return router.pick(job, { boost }) === router.brain;
  } catch {
    return true;
  }
}
