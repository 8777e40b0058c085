/*
 * Runs tool calls that the owner has approved and hands each outcome to settleCall, which answers
 * the waiting task. begin starts a run in the background and registers it in
 * state.approvedActions, where stopOf finds the controller to abort. Before the tool is touched,
 * the run checks the call again against the stored print, the present rules and the abort signal.
 * Refusals and crashes become a CallResult as well, so the brain is told of them. settleCutOff
 * answers approved calls left from an earlier process, without running anything.
 */
import { tellsMoreNow } from '../../apps/told-since.ts';
import type { RuntimeContext } from '../../brains/context.ts';
import type { Logger } from '../../foundation/logger.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { errorMessage } from '../../foundation/text/text.ts';
import type { Approval, Task, ToolCall, Vorl } from '../../foundation/vocabulary/records.ts';
import { pendingCallsOf } from '../../foundation/vocabulary/waiting-on.ts';
import {
  approvalStillMatches,
  CHANGED,
  clearApprovalPrint,
  takeApprovalPrint,
} from '../../tools/approval-print.ts';
import { OUTCOME_UNKNOWN, STOPPED } from '../../tools/call-records.ts';
import { recordCall } from '../../tools/judge-calls.ts';
import { notePeople } from '../../tools/policy/known-people.ts';
import { carryOut, introduction } from '../../tools/policy/owner-order.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import { recordedOutput, runTool } from '../../tools/run-calls.ts';
import type { ToolTurn } from '../../tools/tool.ts';
import { APPROVED } from '../../tools/what-was-read.ts';
import type { RuntimeState } from '../ground/state.ts';
import type { Computers } from '../world/computers.ts';
import type { CallResult } from './settle-call.ts';
import { settleCall } from './settle-call.ts';

const GONE = 'Approved, but this tool is no longer available.';

/** An approved call with all that it takes to run it. */
interface ApprovedCall {
  approval: Approval;
  call: ToolCall;
  /**
   * Its task is the one that holdFor hands over, not the one that begin was given.
   */
  turn: ToolTurn;
}

export interface ApprovedActionsOptions {
  store: Store;
  log: Logger;
  state: RuntimeState;
  registry: ToolRegistry;
  context: RuntimeContext;
  computers: Pick<Computers, 'holdFor'>;
}

/** Carries out what the owner approved: once, and only while it is still what their card showed. */
export class ApprovedActions {
  readonly #needs: ApprovedActionsOptions;
  /** Every approved action that was begun. None is ever begun twice. */
  readonly #begun = new Set<string>();

  constructor(options: ApprovedActionsOptions) {
    this.#needs = options;
  }

  /** Runs in the background, and settles the call when it has ended. */
  begin(approval: Approval, call: ToolCall, task: Task, vorl: Vorl): void {
    const { state, computers } = this.#needs;
    const { approvedActions, stopping, removing } = state;
    // While the runtime stops or the vorl is being removed nothing starts, and the call is left
    // unsettled.
    const mayBegin = !stopping.signal.aborted && !removing.has(vorl.id);
    if (!mayBegin || this.#begun.has(approval.id)) return;
    // Marked before any asynchronous work and never unmarked, so a second begin returns above even
    // when the first run failed. The set lives in memory only; after a restart the stored status
    // is what settleCutOff goes by.
    this.#begun.add(approval.id);

    const controller = new AbortController();
    const { signal } = controller;
    const { mode } = task;
    const turn: ToolTurn = { vorl, task, session: 'task', mode, ownerMessage: null, signal };
    const run = (held: Task) => this.#run({ approval, call, turn: { ...turn, task: held } });
    // Starting from a resolved promise sends a synchronous throw of holdFor to the catch as well.
    // The catch stands before the settling, so a crash still gives the call an answer.
    const done = Promise.resolve()
      .then(() => computers.holdFor(task, run))
      .catch((error) => this.#afterCrash(approval, error))
      .then((result) => void settleCall(this.#needs, task.id, call.id, result))
      .finally(() => approvedActions.delete(approval.id));
    // Runs before the first step of the chain can, so stopOf finds the controller from the start
    // and the cleanup can't come before the entry exists.
    approvedActions.set(approval.id, { vorlId: vorl.id, taskId: task.id, controller, done });
    state.inBackground(done);
  }

  /** Answers approved calls that were cut off when Kelvo was closed: they may have done their work. */
  settleCutOff(task: Task): void {
    for (const { id, approvalId } of pendingCallsOf(task)) {
      const approval = this.#needs.store.getApproval(approvalId ?? '');
      // A call whose approval is still pending stays open, so its card can be answered after the
      // restart.
      if (approval?.status !== 'approved') continue;
      clearApprovalPrint(this.#needs, approval.id);
      settleCall(this.#needs, task.id, id, { content: OUTCOME_UNKNOWN, isError: true });
    }
  }

  /** Cuts off the approved actions of a project that is being cancelled. */
  stopOf(taskId: string): void {
    for (const action of this.#needs.state.approvedActions.values()) {
      // This only raises the signal. The entry leaves the map when its own chain has ended.
      if (action.taskId === taskId) action.controller.abort();
    }
  }

  async #run({ approval, call, turn }: ApprovedCall): Promise<CallResult> {
    const { registry, context } = this.#needs;
    const print = takeApprovalPrint(this.#needs, approval.id);
    const tool = await registry.lookup(turn.vorl.id, call.name);
    if (!tool) return { content: GONE, isError: true };
    // Age of the approval in seconds: asked at 12:00:00 and run at 12:01:30 gives 90,000 ms / 1000
    // = 90.
    const seconds = (context.clock.now().getTime() - Date.parse(approval.createdAt)) / 1000;
    const isSame =
      print === null || (await approvalStillMatches(context, print, tool, call.input, turn, seconds));
    // tellsMoreNow is asked only when the print matched or there was none to compare.
    if (!isSame || (await tellsMoreNow(context, turn, tool, call.input))) {
      const facts = { tool: tool.name, reason: 'changed since the owner was asked', source: 'approval' };
      recordCall(context, turn, 'blocked', `Not done, it changed: ${approval.summary}`, facts);
      return { content: CHANGED, isError: true };
    }
    const described = await ToolRegistry.describe(tool, call.input, { ...context, ...turn });
    // The rules are asked again because they may have changed since the approval. Only 'never'
    // stops the call here; any other level has been met by the owner's yes.
    const guardian = context.family.ruleFor(described);
    if (guardian?.level === 'never') {
      const reason = `${guardian.by} has forbidden this`;
      const facts = { tool: tool.name, reason, source: 'rule' };
      recordCall(context, turn, 'blocked', `Not done, ${reason}: ${approval.summary}`, facts);
      return { content: `Not done: ${reason} since they were asked. Tell them so.`, isError: true };
    }
    // Last look at the signal after all the awaits above: a project cancelled during the checks
    // ends here with nothing done. Later on it is up to what runs to heed the signal.
    if (turn.signal.aborted) return { content: STOPPED, isError: true };

    const { app, effect } = approval;
    const approved = { ...turn, approved: true };
    const run = () => runTool(context, tool, call.input, approved, call.id);
    // Unnoted, what was ordered could go out a second time.
    const message = effect === 'communicate' && described;
    const whom = message && (await introduction(context, turn, message));
    // People are noted only if the reason worked out now equals the one kept on the approval, and
    // before the message goes out.
    if (whom && whom.reason === approval.reason) notePeople(this.#needs.store, turn.vorl, whom.people);
    const { content, isError = false } = await (message ? carryOut(context, approved, message, run) : run());
    const output = recordedOutput(context, turn.vorl.id, content);
    const facts = { tool: tool.name, app, effect, isError, output, approved: true } as const;
    recordCall(context, turn, 'tool', approval.summary, facts);
    return {
      content: `${APPROVED}${noteOf(approval)}\n\n${content}`,
      isError,
    };
  }

  /**
   * The error may have come after the tool began its work, so the brain hears that the outcome is
   * unknown, not that it failed. The error itself goes only to the log.
   */
  #afterCrash({ id, taskId }: Approval, error: unknown): CallResult {
    const facts = { approvalId: id, taskId, error: errorMessage(error) };
    this.#needs.log.error("couldn't carry out an approved action", facts);
    return { content: OUTCOME_UNKNOWN, isError: true };
  }
}

/** The owner's note on their decision, as a brain reads it. */
export function noteOf({ note }: Approval): string {
  // Blank lines inside the note are closed up, since a blank line is what parts the note from the
  // tool's output: "Yes.\n\nBe brief" becomes "Yes.\nBe brief".
  return note ? ` Note from the owner: "${note.replace(/\n\s*\n/g, '\n')}"` : '';
}
