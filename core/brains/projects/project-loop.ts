// Works on one project, step by step, until it is done, has to wait for somebody, or can't go on.

import { bestDraft, HAND_IN, noteFrom, producesDocument } from '../../files/documents.ts';
import { sleep } from '../../foundation/clock.ts';
import { durationText } from '../../foundation/local-time.ts';
import type { Task, ToolCall, Vorl } from '../../foundation/records.ts';
import { errorMessage, truncate } from '../../foundation/text.ts';
import type { RuntimeContext } from '../../runtime/context.ts';
import { guardSentClaims, NOTHING_SENT_NOTE } from '../../runtime/talk/reply-claims.ts';
import { runToolCalls } from '../../runtime/tools/run-calls.ts';
import { failedResultsOf, type Session } from '../chat/session.ts';
import { ModelError, type ModelJob, type TurnResult } from '../models/model.ts';
import { timingLine } from '../prompts/runtime-note.ts';
import {
  CALL_CUT_OFF,
  CUT_OFF_NOTE,
  DOCUMENT_CUT_OFF,
  HAND_IN_NOTES,
  stretchNote,
  TOO_LONG_NOTE,
  timeUpNote,
  wrapUpNote,
} from './project-notes.ts';
import {
  askedToThink,
  openTaskSession,
  resumeTask,
  taskBrief,
  taskFrame,
  toolResultsOf,
} from './project-session.ts';
import { WorkingTime } from './working-time.ts';

/** Pauses before a failed call to the brain is tried again. */
const RETRY_AFTER_MS = [2000, 4000, 8000];

const MOST_CUT_OFFS = 5;

/** What a project that is out of time may still say. */
const MOST_LAST_REPLIES = 4;

/** How much longer a project may take when its owner asked to think it through. */
const THINKING_TIME = 2.5;

const OUT_OF_TIME =
  "(I ran out of time, so this is what I had by then. Ask me to carry on if you'd like more.)";
const NOTHING_IN_TIME =
  'I ran out of time before I had anything to show. Tell me to carry on, or to look at just one part of it.';
const ONLY_DOCUMENT =
  "I've put my work in a document, but ran out of steps before I could add a note. Ask me if you'd like anything changed.";

/** The run was stopped from outside; the project itself may go on later. */
export class TaskAborted extends Error {
  constructor() {
    super('Task aborted');
    this.name = 'TaskAborted';
  }
}

/** The project can't go on; the message tells its owner why. */
class ProjectFailed extends Error {}

export async function runTask(context: RuntimeContext, taskId: string, signal: AbortSignal): Promise<void> {
  const { store, clock } = context;
  const task = store.getTask(taskId);
  const vorl = task && store.getVorl(task.vorlId);
  if (task?.status !== 'queued' || vorl?.status === 'paused') return;
  if (!vorl) {
    finishTask(context, { ...task, status: 'failed', error: 'The vorl no longer exists.' });
    return;
  }

  context.saveTask({ ...task, status: 'running', startedAt: task.startedAt ?? clock.now().toISOString() });
  try {
    const session = await openTaskSession(context, task, vorl);
    await new ProjectRun(context, session, { task, vorl, signal }).work();
  } catch (error) {
    const stopped = store.getTask(taskId);
    if (error instanceof ProjectFailed && stopped) {
      finishTask(context, { ...stopped, status: 'failed', error: error.message });
    } else {
      throw signal.aborted ? new TaskAborted() : error;
    }
  }
}

/** Stores how the project ended together with all that follows from it. */
export function finishTask(context: RuntimeContext, task: Task): Task {
  return context.store.transaction(() => {
    const completedAt = context.clock.now().toISOString();
    const finished = context.saveTask({ ...task, waiting: null, completedAt });
    context.onTaskFinished(finished);
    return finished;
  });
}

/** Whether the project's brain is the one that the owner chats with. */
export function sharesChatBrain({ router }: RuntimeContext, job: ModelJob, { boost }: Vorl): boolean {
  if (router.cloud) return false;
  try {
    return router.pick(job, { boost }) === router.brain;
  } catch {
    return true;
  }
}

class ProjectRun {
  readonly #context: RuntimeContext;
  readonly #session: Session;
  readonly #taskId: string;
  readonly #vorl: Vorl;
  readonly #signal: AbortSignal;
  readonly #job: ModelJob;
  readonly #time: WorkingTime;
  readonly #handsIn: boolean;
  readonly #thinks: boolean;

  /** Its last words, and those of them that could be the work itself. */
  #lastText = '';
  readonly #drafts: string[] = [];
  /** The step at which the work was done; what follows is only talk. */
  #doneAtStep: number | null = null;

  #retries = 0;
  #cutOffs = 0;
  #nudges = 0;
  #isWrappingUp = false;
  #isOutOfTime = false;
  #lastReplies = 0;
  #notedSteps = 0;

  constructor(
    context: RuntimeContext,
    session: Session,
    { task, vorl, signal }: { task: Task; vorl: Vorl; signal: AbortSignal },
  ) {
    this.#context = context;
    this.#session = session;
    this.#taskId = task.id;
    this.#vorl = vorl;
    this.#signal = signal;
    this.#job = task.mode === 'background' ? 'proactive' : 'task';
    this.#time = new WorkingTime(context, task.id);
    this.#handsIn = producesDocument(context.store, task);
    this.#thinks = askedToThink(context.store, task);
  }

  async work(): Promise<void> {
    resumeTask(this.#context, this.#session, this.#task);
    this.#stopAfterRefusals();
    // Kelvo was closed between the last reply and what should have come of it.
    const { last } = this.#session;
    if (last?.role === 'assistant' && this.#conclude(last.text)) return;

    while (this.#stepsLeft > 0) {
      this.#signal.throwIfAborted();
      this.#mindTheTime();
      if (this.#lastReplies === MOST_LAST_REPLIES) return this.#giveUp();
      const reply = await this.#nextReply();
      if (reply && (await this.#take(reply))) return;
    }
    this.#runOutOfSteps();
  }

  /** The project as it is stored by now. Nothing more may be written for one that was cancelled meanwhile. */
  get #task(): Task {
    const task = this.#context.store.getTask(this.#taskId);
    if (task?.status !== 'running') throw new TaskAborted();
    return task;
  }

  get #stepsLeft(): number {
    const { maxStepsPerTask, maxStretchesPerTask } = this.#context.config;
    return maxStepsPerTask * Math.max(1, maxStretchesPerTask) - this.#task.steps;
  }

  #save(change: Partial<Task>): Task {
    return this.#context.saveTask({ ...this.#task, ...change });
  }

  #tell(note: string): void {
    this.#session.append({ role: 'note', text: note });
  }

  #record(type: string, summary: string): void {
    this.#context.activity(this.#vorl.id, this.#taskId, type, summary);
  }

  /** Reminds a project that takes long to come to an end. */
  #mindTheTime(): void {
    const { taskWrapUpMs, taskLimitMs, maxStepsPerTask } = this.#context.config;
    const { steps } = this.#task;
    const worked = this.#time.count();
    const workedText = durationText(worked);
    const pace = this.#thinks ? THINKING_TIME : 1;

    if (!this.#isWrappingUp && worked >= taskWrapUpMs * pace) {
      this.#isWrappingUp = true;
      this.#record('progress', `${workedText} in: wrapping up with what it has.`);
      this.#tell(wrapUpNote(workedText));
    }
    if (!this.#isOutOfTime && worked >= taskLimitMs * pace) {
      this.#isOutOfTime = true;
      this.#record('progress', 'Out of time: writing up what it found.');
      this.#tell(timeUpNote(this.#canHandIn, workedText));
    }
    if (steps > this.#notedSteps && steps % maxStepsPerTask === 0) {
      this.#notedSteps = steps;
      this.#record('progress', `Carrying on: ${steps} steps in so far.`);
      this.#tell(stretchNote(steps));
    }
  }

  get #canHandIn(): boolean {
    return this.#handsIn && this.#session.record.tools.some(({ name }) => name === HAND_IN);
  }

  /** Asks the brain, once nobody chats with it. Null when it has to be asked again. */
  async #nextReply(): Promise<TurnResult | null> {
    const { chat, config } = this.#context;
    const isTooLong = this.#session.size() > config.compactAtChars;
    const jobs: ModelJob[] = isTooLong ? ['summarize', this.#job] : [this.#job];
    const stops = [this.#signal];
    if (jobs.some((job) => sharesChatBrain(this.#context, job, this.#vorl))) {
      await chat.quiet(this.#signal);
      this.#time.skip();
      stops.push(chat.interruptions());
    }

    const signal = AbortSignal.any(stops);
    try {
      if (isTooLong) await this.#compact(signal);
      const reply = await this.#askBrain(signal);
      this.#signal.throwIfAborted();
      this.#retries = 0;
      return reply;
    } catch (error) {
      this.#signal.throwIfAborted();
      if (!signal.aborted) await this.#pauseAfter(error);
      return null;
    }
  }

  #askBrain(signal: AbortSignal): Promise<TurnResult> {
    const { router, bus, config } = this.#context;
    const { system, tools } = this.#session.record;
    const vorlId = this.#vorl.id;
    return router.run(
      this.#job,
      {
        system,
        tools: this.#isOutOfTime ? tools.filter(({ name }) => name === HAND_IN) : tools,
        transcript: this.#session.transcript,
        maxOutputTokens: config.maxOutputTokens,
        effort: this.#thinks ? 'medium' : 'low',
        signal,
        onText: (delta) => bus.emit({ type: 'vorl.typing', vorlId, taskId: this.#taskId, delta }),
      },
      this.#route,
    );
  }

  get #route() {
    return { vorlId: this.#vorl.id, taskId: this.#taskId, boost: this.#vorl.boost };
  }

  /** Goes on with a summary of the work so far. */
  async #compact(signal: AbortSignal): Promise<void> {
    const task = this.#task;
    const frame = await taskFrame(this.#context, task, this.#vorl);
    const intro = `Continue this project.\n\n${taskBrief(this.#context, task, this.#vorl)}`;
    const options = { maxSummaryTokens: 900, signal };
    await this.#session.compact('summarize', frame, intro, this.#route, options);
    this.#record('compacted', 'Compacted the working context to keep going.');
  }

  async #pauseAfter(error: unknown): Promise<void> {
    const pause = error instanceof ModelError && error.retryable && RETRY_AFTER_MS[this.#retries++];
    if (!pause) throw new ProjectFailed(`I couldn't reach my model: ${errorMessage(error)}`);
    this.#context.log.warn('model call failed, retrying', {
      taskId: this.#taskId,
      error: errorMessage(error),
    });
    await sleep(pause, this.#signal);
  }

  /** Does what the reply asks for. Answers whether the run ends with it. */
  async #take(reply: TurnResult): Promise<boolean> {
    this.#keep(reply);
    const { stopReason, toolCalls, detail } = reply;
    if (stopReason === 'refusal') {
      throw new ProjectFailed(`My model declined to continue this project${detail ? `: ${detail}` : '.'}`);
    }
    if (stopReason === 'max_tokens') {
      this.#goOnAfterCutOff(reply);
      return false;
    }
    this.#cutOffs = 0;
    return toolCalls.length > 0 ? this.#runTools(reply) : this.#conclude(reply.text);
  }

  #keep({ message, text, toolCalls, progress, timing }: TurnResult): void {
    const { title, steps } = this.#save({ steps: this.#task.steps + 1 });
    this.#session.append(message);
    this.#lastText = text.trim() || this.#lastText;
    if (this.#isOutOfTime) this.#lastReplies += 1;
    const looksDone = toolCalls.length === 0 || toolCalls.some(({ name }) => name === HAND_IN);
    if (this.#handsIn && looksDone) this.#doneAtStep ??= steps;
    for (const line of progress) this.#record('progress', line);
    if (timing) {
      const project = `${this.#vorl.name}'s project “${truncate(title, 40)}”`;
      this.#context.log.info(`${project}, step ${steps}: ${timingLine(timing)}`);
    }
  }

  #goOnAfterCutOff({ toolCalls }: TurnResult): void {
    if (toolCalls.length > 0) {
      const why = ({ name }: { name: string }) => (name === HAND_IN ? DOCUMENT_CUT_OFF : CALL_CUT_OFF);
      this.#session.append(failedResultsOf(toolCalls, why));
    } else {
      this.#tell(CUT_OFF_NOTE);
    }
    this.#cutOffs += 1;
    if (this.#cutOffs > MOST_CUT_OFFS) throw new ProjectFailed('My replies kept getting cut off.');
    if (this.#cutOffs > 1) this.#tell(TOO_LONG_NOTE);
  }

  async #runTools({ text, toolCalls }: TurnResult): Promise<boolean> {
    const task = this.#task;
    const handled = await runToolCalls(
      this.#context,
      {
        vorl: this.#vorl,
        task,
        session: 'task',
        mode: task.mode,
        ownerMessage: null,
        vorlReason: text,
        signal: this.#signal,
      },
      toolCalls,
    );
    const calls = handled.map(({ call }) => call);
    const blocked = handled.filter(({ denied }) => denied).length;
    const hasRunSome = handled.some(({ call, denied }) => !denied && call.state === 'done');
    const { denials } = this.#task;
    this.#save({ denials: blocked > 0 ? denials + blocked : hasRunSome ? 0 : denials });
    this.#stopAfterRefusals();

    if (calls.some(({ state }) => state === 'pending')) {
      this.#wait(calls);
      return true;
    }
    this.#session.append(toolResultsOf(calls));
    return false;
  }

  /** A brain that keeps running into a no should ask what its owner wants instead. */
  #stopAfterRefusals(): void {
    const { denials } = this.#task;
    if (denials < this.#context.config.breakerThreshold) return;
    throw new ProjectFailed(
      `I stopped after ${denials} blocked or declined actions in a row. Tell me how you'd like me to proceed.`,
    );
  }

  #wait(calls: ToolCall[]): void {
    this.#time.count();
    const waiting = this.#save({ status: 'waiting', waiting: { calls } });
    this.#record('waiting', waitingText(calls));
    this.#context.onTaskWaiting(waiting);
  }

  /** Takes a reply without tool calls as the last one, unless the work is still missing. */
  #conclude(reply: string): boolean {
    const text = reply.trim();
    if (!this.#handsIn) return this.#complete(text || 'Done.');
    const document = this.#context.store.getDocumentForTask(this.#taskId);
    if (document) return this.#complete(noteFrom(text) || document.summary);

    if (text) this.#drafts.push(text);
    const nudge = this.#canHandIn && this.#stepsLeft >= 2 && HAND_IN_NOTES[this.#nudges];
    if (!nudge) return this.#complete(this.#handInDraft());
    this.#nudges += 1;
    this.#tell(nudge);
    return false;
  }

  /** Hands in for a brain that only ever wrote its work into its replies. */
  #handInDraft(): string {
    const { services, log } = this.#context;
    const task = this.#task;
    const body = bestDraft(this.#drafts) || 'Done.';
    try {
      const document = services.handIn({ task, title: task.title, summary: '', body });
      return noteFrom(body) || document.summary;
    } catch (error) {
      log.warn("couldn't write a document", { taskId: task.id, error: errorMessage(error) });
      return body;
    }
  }

  #giveUp(): void {
    const text = bestDraft(this.#drafts) || this.#lastText;
    if (!text) throw new ProjectFailed(NOTHING_IN_TIME);
    this.#complete(`${text}\n\n${OUT_OF_TIME}`);
  }

  #runOutOfSteps(): void {
    const { steps } = this.#task;
    if (this.#handsIn && this.#context.store.getDocumentForTask(this.#taskId)) {
      this.#complete(ONLY_DOCUMENT);
      return;
    }
    throw new ProjectFailed(
      `I've worked on this for ${steps} steps and still haven't finished, so I'm stopping here rather than going on for ever. Tell me to carry on if you'd like, or what to do differently.`,
    );
  }

  #complete(text: string): true {
    const task = this.#task;
    const activity = this.#context.store.listActivity({ taskId: task.id, limit: 1000 });
    finishTask(this.#context, {
      ...task,
      status: 'completed',
      result: guardSentClaims(text, activity, NOTHING_SENT_NOTE),
      steps: this.#doneAtStep ?? task.steps,
    });
    return true;
  }
}

function waitingText(calls: ToolCall[]): string {
  const waits = new Set(calls.filter(({ state }) => state === 'pending').map(({ wait }) => wait));
  if (waits.has('approval')) return 'Waiting for your approval.';
  if (waits.has('answer')) return 'Waiting for your answer.';
  if (waits.has('tasks')) return 'Waiting for helper tasks.';
  return "Sleeping until it's time to check back.";
}
