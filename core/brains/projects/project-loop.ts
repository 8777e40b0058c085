// Works on one project, step by step, until it is done, has to wait for somebody, or can't go on.

import { bestDraft, HAND_IN, isNote, noteFrom, producesDocument } from '../../files/documents/documents.ts';
import { errorMessage, truncate } from '../../foundation/text/text.ts';
import { EFFECTS, type Effect } from '../../foundation/vocabulary/effects.ts';
import type { Task, ToolCall, Vorl } from '../../foundation/vocabulary/records.ts';
import { pendingCallsOf } from '../../foundation/vocabulary/waiting-on.ts';
import type { TurnResult } from '../../models/model.ts';
import { timingLine } from '../../models/timing-words.ts';
import { hearsOwner } from '../../tools/knows-private.ts';
import { correctionsFor } from '../../tools/policy/taken-back.ts';
import { type DoneCalls, runToolCalls } from '../../tools/run-calls.ts';
import { isLostInCalls, isMachineTalk } from '../chat/fumbles.ts';
import type { RuntimeContext } from '../context.ts';
import { offers } from '../prompts/prompt-texts.ts';
import { withMissingWork } from '../replies/undone.ts';
import { failedResultsOf, type Session } from '../sessions/session.ts';
import { ProjectBrain } from './project-brain.ts';
import { finishTask, ProjectFailed } from './project-end.ts';
import {
  CALL_CUT_OFF,
  CALL_DECLINED,
  CUT_OFF_NOTE,
  DOCUMENT_CUT_OFF,
  EMPTY_REPLY_NOTE,
  HAND_IN_NOTES,
  saidSinceNote,
  TOO_LONG_NOTE,
} from './project-notes.ts';
import { ProjectPace } from './project-pace.ts';
import { askedToThink, openTaskSession, resumeTask, takeAnswers } from './project-session.ts';

/**
 * Counted in a row: the sixth fails the project, and a reply that arrives whole sets the count
 * back to 0.
 */
const MOST_CUT_OFFS = 5;

/** Calls in a row that made no sense. */
const MOST_SENSELESS_ROUNDS = 6;

/** What a project that is out of time may still say. */
const MOST_LAST_REPLIES = 4;

/**
 * Put below the best draft or the last words, so the owner can tell a partial answer from a
 * finished one.
 */
const OUT_OF_TIME =
  "(I ran out of time, so this is what I had by then. Ask me to carry on if you'd like more.)";
/**
 * For a project out of time that has no document, no draft and no words.
 */
const NOTHING_IN_TIME =
  'I ran out of time before I had anything to show. Tell me to carry on, or to look at just one part of it.';
/**
 * For a brain that stays silent although it was asked again, and that did nothing beyond reading.
 */
const NOTHING_WRITTEN =
  "My brain didn't write anything that I could give you. Ask me to try again; if that happens often, a stronger brain helps (Settings → Brain).";
const LOST_IN_CALLS =
  'My brain kept getting its tools wrong, so I stopped. Ask me for just one part of it, or give me a stronger brain (Settings → Brain).';
/**
 * The result when the steps run out after the document was handed in but before a closing reply.
 */
const ONLY_DOCUMENT =
  "I've put my work in a document, but ran out of steps before I could add a note. Ask me if you'd like anything changed.";

/** The run was stopped from outside; the project itself may go on later. */
export class TaskAborted extends Error {
  constructor() {
    super('Task aborted');
    this.name = 'TaskAborted';
  }
}

/**
 * Takes a project from queued to whatever ends this run. ProjectFailed is stored as the project's
 * own failure; anything else is thrown on to the caller, with the status left as it is here.
 */
export async function runTask(context: RuntimeContext, taskId: string, signal: AbortSignal): Promise<void> {
  const { store, clock } = context;
  const task = store.getTask(taskId);
  const vorl = task && store.getVorl(task.vorlId);
  // Also covers a project that no longer exists. That of a paused vorl stays queued, untouched.
  if (task?.status !== 'queued' || vorl?.status === 'paused') return;
  if (!vorl) {
    finishTask(context, { ...task, status: 'failed', error: 'The vorl no longer exists.' });
    return;
  }

  // Calls without an answer can't be followed by another model step, so the project goes back to
  // waiting before its waiting calls are looked at.
  if (pendingCallsOf(task).length > 0) {
    // Another of the owner's devices queued it too early.
    context.waitingCalls.lookAgain(context.projects.save({ ...task, status: 'waiting' }).id);
    return;
  }

  // The first start is kept when a project comes back from waiting.
  context.projects.save({
    ...task,
    status: 'running',
    startedAt: task.startedAt ?? clock.now().toISOString(),
  });
  try {
    const session = await openTaskSession(context, task, vorl, signal);
    await new ProjectRun(context, session, { task, vorl, signal }).work();
  } catch (error) {
    // Read anew because steps and denials were saved during the run; spreading the task from above
    // would set them back.
    const stopped = store.getTask(taskId);
    if (error instanceof ProjectFailed && stopped) {
      finishTask(context, { ...stopped, status: 'failed', error: error.message });
    } else {
      // An abort may surface as all sorts of errors from whatever was being awaited, so the signal
      // decides, not the error.
      throw signal.aborted ? new TaskAborted() : error;
    }
  }
}

/**
 * One run over one project. Each round asks ProjectBrain for a reply, stores it, then either runs
 * its tools or tries to conclude. The run ends by completing, by waiting or by throwing. The
 * counters live only as long as the run; steps and denials are stored with the project and outlast
 * it.
 */
class ProjectRun {
  readonly #context: RuntimeContext;
  readonly #session: Session;
  /**
   * Only the id is kept, so that nobody works with an outdated copy; #task reads the project each
   * time.
   */
  readonly #taskId: string;
  readonly #vorl: Vorl;
  readonly #signal: AbortSignal;
  readonly #pace: ProjectPace;
  readonly #brain: ProjectBrain;
  readonly #handsIn: boolean;
  /**
   * Shared by all tool rounds of this run; a project that is resumed begins with an empty one.
   */
  readonly #done: DoneCalls = new Map();

  /** Its last words, and those of them that could be the work itself. */
  #lastText = '';
  readonly #drafts: string[] = [];
  /** The step at which the work was done; what follows is only talk. */
  #doneAtStep: number | null = null;

  /** The beginning of a reply that came in several parts. */
  #unfinished = '';
  #cutOffs = 0;
  /**
   * How often the brain was asked for missing work, and so also the index of the next note in
   * HAND_IN_NOTES.
   */
  #nudges = 0;
  /**
   * Replies that came after the time was up; at MOST_LAST_REPLIES the project ends with what it
   * has.
   */
  #lastReplies = 0;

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
    this.#handsIn = producesDocument(context.store, task);
    const thinks = askedToThink(context.store, task);
    // #canHandIn reads the session and #handsIn, so both have to be set by now; the brain in turn
    // needs the pace.
    this.#pace = new ProjectPace(context, session, { task, thinks, handsIn: this.#canHandIn });
    this.#brain = new ProjectBrain(context, session, { task, vorl, thinks, pace: this.#pace, signal });
  }

  async work(): Promise<void> {
    resumeTask(this.#context, this.#session, this.#task);
    // The stored count may have reached the limit already, for a project that comes back from
    // waiting.
    this.#stopAfterRefusals();
    // Kelvo was closed between the last reply and what should have come of it.
    const { last } = this.#session;
    if (last?.role === 'assistant' && this.#conclude(last.text)) return;

    // A null reply goes round again without using up a step, because only #keep counts them.
    while (this.#stepsLeft > 0) {
      this.#signal.throwIfAborted();
      this.#hearCorrections();
      this.#pace.remind(this.#task.steps);
      if (this.#lastReplies === MOST_LAST_REPLIES) return this.#giveUp();
      const reply = await this.#brain.nextReply();
      // Checked again since the run may have been stopped during the call; the reply is then
      // dropped before anything of it is stored.
      this.#signal.throwIfAborted();
      if (reply && (await this.#take(reply))) return;
    }
    this.#runOutOfSteps();
  }

  /** The project as it is stored by now. Nothing more may be written for one that was cancelled meanwhile. */
  get #task(): Task {
    // Every write goes through here, by way of #save or directly, so a project that was cancelled
    // while the brain was thinking throws instead of being overwritten.
    const task = this.#context.store.getTask(this.#taskId);
    if (task?.status !== 'running') throw new TaskAborted();
    return task;
  }

  /**
   * Wanting a document isn't enough: the tool must also be among those that the session was opened
   * with.
   */
  get #canHandIn(): boolean {
    return this.#handsIn && offers(this.#session.record.tools, HAND_IN);
  }

  get #stepsLeft(): number {
    // With 10 steps per stretch, 3 stretches and 25 steps taken, 5 are left. Zero stretches count
    // as one, or the project couldn't take a single step.
    const { maxStepsPerTask, maxStretchesPerTask } = this.#context.config;
    return maxStepsPerTask * Math.max(1, maxStretchesPerTask) - this.#task.steps;
  }

  #save(change: Partial<Task>): Task {
    return this.#context.projects.save({ ...this.#task, ...change });
  }

  #tell(note: string): void {
    this.#session.append({ role: 'note', text: note });
  }

  /** "Sorry, Thursday!", which the owner wrote in the chat. */
  #hearCorrections(): void {
    const words = correctionsFor(this.#context.store, this.#task);
    const note = saidSinceNote(words);
    // The note is recognised by its exact text, so the same corrections aren't told again at each
    // step.
    const isKnown = this.#session.transcript.some((entry) => entry.role === 'note' && entry.text === note);
    if (words.length === 0 || isKnown) return;
    hearsOwner(this.#context.store, this.#task, note);
    this.#tell(note);
  }

  #record(type: 'progress' | 'waiting', summary: string): void {
    this.#context.writing.recordActivity(this.#vorl.id, this.#taskId, type, summary);
  }

  /** Does what the reply asks for. Answers whether the run ends with it. */
  async #take(reply: TurnResult): Promise<boolean> {
    // Stored before anything is decided, so a refused or cut-off reply counts as a step and stands
    // in the transcript too.
    this.#keep(reply);
    const { stopReason, toolCalls, detail } = reply;
    if (stopReason === 'refusal') {
      // Each call needs a result in the transcript, even when the project fails right after it.
      if (toolCalls.length > 0) this.#session.append(failedResultsOf(toolCalls, CALL_DECLINED));
      throw new ProjectFailed(`My model declined to continue this project${detail ? `: ${detail}` : '.'}`);
    }
    if (stopReason === 'max_tokens') {
      this.#goOnAfterCutOff(reply);
      return false;
    }
    this.#cutOffs = 0;
    // Joins the parts of a reply that was cut off before; the buffer is emptied at once so that
    // they don't turn up in a later one.
    const text = this.#unfinished + reply.text;
    this.#unfinished = '';
    return toolCalls.length > 0 ? this.#runTools(reply) : this.#conclude(text);
  }

  #keep({ message, text, toolCalls, progress, timing }: TurnResult): void {
    // Saving comes first: it throws for a cancelled project, and then nothing is appended either.
    const { title, steps } = this.#save({ steps: this.#task.steps + 1 });
    this.#session.append(message);
    // An empty reply leaves the earlier words in place, which #giveUp may still need.
    this.#lastText = text.trim() || this.#lastText;
    if (this.#pace.isOutOfTime) this.#lastReplies += 1;
    const looksDone = toolCalls.length === 0 || toolCalls.some(({ name }) => name === HAND_IN);
    // Only the first such step is kept. Three replies without a call, the last of which ends the
    // project, are stored as 1 step, not 3.
    if (this.#handsIn && looksDone) this.#doneAtStep ??= steps;
    for (const line of progress) this.#record('progress', line);
    if (timing) {
      const project = `${this.#vorl.name}'s project “${truncate(title, 40)}”`;
      this.#context.log.info(`${project}, step ${steps}: ${timingLine(timing)}`);
    }
  }

  #goOnAfterCutOff({ text, toolCalls }: TurnResult): void {
    // A call that was cut off may lack part of its input, so it isn't run but answered as failed.
    // Plain text is kept, to be joined with what follows.
    if (toolCalls.length > 0) {
      const why = ({ name }: { name: string }) => (name === HAND_IN ? DOCUMENT_CUT_OFF : CALL_CUT_OFF);
      this.#session.append(failedResultsOf(toolCalls, why));
    } else {
      this.#unfinished += text;
      this.#tell(CUT_OFF_NOTE);
    }
    this.#cutOffs += 1;
    if (this.#cutOffs > MOST_CUT_OFFS) throw new ProjectFailed('My replies kept getting cut off.');
    // From the second cut-off in a row on, the brain is also told about the length.
    if (this.#cutOffs > 1) this.#tell(TOO_LONG_NOTE);
  }

  async #runTools({ toolCalls }: TurnResult): Promise<boolean> {
    const task = this.#task;
    const handled = await runToolCalls(
      this.#context,
      {
        vorl: this.#vorl,
        task,
        session: 'task',
        mode: task.mode,
        ownerMessage: null,
        signal: this.#signal,
      },
      toolCalls,
      this.#done,
    );
    const calls = handled.map(({ call }) => call);
    const blocked = handled.filter(({ denied }) => denied).length;
    const hasRunSome = handled.some(({ call, denied }) => !denied && call.state === 'done');
    // Read again after the calls, which may have taken long; it throws if the project was
    // cancelled meanwhile.
    const { denials } = this.#task;
    // From 2 denials, one more blocked call makes 3, even if another call of the same reply ran.
    // With none blocked, a call that ran sets 0, while calls that merely wait leave the 2.
    const denialsNow = blocked > 0 ? denials + blocked : hasRunSome ? 0 : denials;
    if (denialsNow !== denials) this.#save({ denials: denialsNow });

    // At the limit the project doesn't wait for pending calls any more; it falls through to
    // #stopAfterRefusals, which ends it.
    const mayGoOn = denialsNow < this.#context.config.breakerThreshold;
    if (mayGoOn && calls.some(({ state }) => state === 'pending')) {
      this.#wait(calls);
      return true;
    }
    // Has to come before the two checks below: they may throw, and the transcript should hold the
    // answers by then.
    takeAnswers(this.#context, this.#session, task, calls);
    this.#stopAfterRefusals();
    if (isLostInCalls(this.#session.transcript, MOST_SENSELESS_ROUNDS))
      throw new ProjectFailed(LOST_IN_CALLS);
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
    // From the save below on the project isn't running, so #task and #save would throw. The rest
    // therefore uses the record that the save returned.
    this.#pace.count();
    const waiting = this.#save({ status: 'waiting', waiting: { calls } });
    this.#record('waiting', waitingText(pendingCallsOf(waiting)));
    this.#context.waitingCalls.lookAgain(waiting.id);
  }

  /** Takes a reply without tool calls as the last one, unless the work is still missing. */
  #conclude(reply: string): boolean {
    const { goal, ownerRequest, mode } = this.#task;
    const { tools } = this.#session.record;
    // Calls or JSON written out as text count as silence, so they can't become a result or a
    // draft.
    const text = isMachineTalk(reply, `${goal} ${ownerRequest}`, tools) ? '' : reply.trim();
    if (!this.#handsIn) {
      // Research of its own may well find nothing.
      if (mode === 'background') return this.#complete(text || 'Done.');
      // One empty reply is asked about once; a second is settled by whether anything was done.
      if (text || this.#nudges > 0) return this.#complete(text || this.#onlyDone());
      this.#nudges += 1;
      this.#tell(EMPTY_REPLY_NOTE);
      return false;
    }
    const document = this.#context.store.getDocumentForTask(this.#taskId);
    // The work is already in the store, so the reply serves only as the note to it, with the
    // summary in its place if it's empty.
    if (document) return this.#complete(noteFrom(text) || document.summary);
    // "Sent!" says it all: who had something done wants no document about it.
    if (text && isNote(text) && this.#nudges === 0 && this.#hasDoneMoreThan('workspace'))
      return this.#complete(text);

    if (text) this.#drafts.push(text);
    // Asking takes at least two steps, one to hand in and one for the closing words. Past the last
    // note the index gives undefined, which ends the asking.
    const nudge = this.#canHandIn && this.#stepsLeft >= 2 && HAND_IN_NOTES[this.#nudges];
    if (!nudge) return this.#complete(this.#drafts.length > 0 ? this.#handInDraft() : this.#onlyDone());
    this.#nudges += 1;
    this.#tell(nudge);
    return false;
  }

  /** For a brain without a word: that is enough when it did something, and nothing at all when it only looked. */
  #onlyDone(): string {
    if (!this.#hasDoneMoreThan('read')) throw new ProjectFailed(NOTHING_WRITTEN);
    return 'Done.';
  }

  #hasDoneMoreThan(effect: Effect): boolean {
    const activity = this.#context.store.listActivity({ taskId: this.#taskId, limit: 1000 });
    // Compares the ranks in EFFECTS. Failed calls don't count, and neither does an effect without
    // a rank, as a comparison with undefined is false.
    return activity.some(
      ({ type, data }) =>
        type === 'tool' && !data.isError && EFFECTS[data.effect as Effect] > EFFECTS[effect],
    );
  }

  /** Hands in for a brain that only ever wrote its work into its replies. */
  #handInDraft(): string {
    const { documents, log } = this.#context;
    const task = this.#task;
    const body = bestDraft(this.#drafts);
    try {
      const document = documents.handIn({ task, title: task.title, summary: '', body });
      return noteFrom(body) || document.summary;
    } catch (error) {
      // The work mustn't be lost with the document, so the whole draft becomes the result.
      log.warn("couldn't write a document", { taskId: task.id, error: errorMessage(error) });
      return body;
    }
  }

  #giveUp(): void {
    const document = this.#handsIn && this.#context.store.getDocumentForTask(this.#taskId);
    if (document) {
      this.#complete(document.summary);
      return;
    }
    // Drafts exist only if some reply came without calls; a brain that called tools to the end is
    // left with its last words.
    const text = bestDraft(this.#drafts) || this.#lastText;
    if (!text) throw new ProjectFailed(NOTHING_IN_TIME);
    this.#complete(`${text}\n\n${OUT_OF_TIME}`);
  }

  #runOutOfSteps(): void {
    const { steps } = this.#task;
    // Unlike running out of time, running out of steps without a document is a failure, whatever
    // drafts there are.
    if (this.#handsIn && this.#context.store.getDocumentForTask(this.#taskId)) {
      this.#complete(ONLY_DOCUMENT);
      return;
    }
    throw new ProjectFailed(
      `I've worked on this for ${steps} steps and still haven't finished, so I'm stopping here rather than going on for ever. Tell me to carry on if you'd like, or what to do differently.`,
    );
  }

  /**
   * Returns true so that #conclude can pass it on as the sign that the run is over.
   */
  #complete(text: string): true {
    const task = this.#task;
    // The result is first compared with what was really done, so that claims of undone work get
    // their correction, and then goes through writing.shown.
    finishTask(this.#context, {
      ...task,
      status: 'completed',
      result: this.#context.writing.shown(withMissingWork(this.#context, task, text), task.id),
      steps: this.#doneAtStep ?? task.steps,
    });
    return true;
  }
}

function waitingText(pending: ToolCall[]): string {
  // Calls of one reply may wait for different things, and the owner's part is named first: an
  // approval next to helper tasks reads as waiting for approval.
  const waits = new Set(pending.map(({ wait }) => wait));
  if (waits.has('approval')) return 'Waiting for your approval.';
  if (waits.has('answer')) return 'Waiting for your answer.';
  if (waits.has('tasks')) return 'Waiting for helper tasks.';
  return "Sleeping until it's time to check back.";
}
