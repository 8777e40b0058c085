/*
 * Turns an owner's decision into a stored status, a changed card and an answer for the tool call
 * that waits. `decide` checks the decision, then stores it in one transaction with its rule,
 * activity and count of denials; after that `carryOut` either starts the approved action or
 * settles the call with a text for the brain. `expire` takes the same last two steps for what
 * stayed unanswered. The order matters: a status is stored before anything is carried out, and a
 * decision that fails midway leaves the approval pending.
 */
import type { RuntimeContext } from '../../brains/context.ts';
import { HOUR_MS, timeAfter } from '../../foundation/clock.ts';
import { RuntimeError } from '../../foundation/errors.ts';
import type { EventBus } from '../../foundation/events.ts';
import type { RuntimeConfig } from '../../foundation/runtime-config.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';
import type { ApprovalCardData } from '../../foundation/vocabulary/cards/approval-card.ts';
import { FINISHED_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { Approval, Message, Task, ToolCall } from '../../foundation/vocabulary/records.ts';
import type { Stored } from '../../foundation/vocabulary/stored.ts';
import { pendingCallsOf } from '../../foundation/vocabulary/waiting-on.ts';
import type { Writing } from '../../foundation/writing.ts';
import { clearApprovalPrint } from '../../tools/approval-print.ts';
import { takesStandingYes } from '../../tools/policy/tables.ts';
import type { ToolRegistry } from '../../tools/registry.ts';
import { routineBehind } from '../../tools/tool.ts';
import type { RuntimeState } from '../ground/state.ts';
import { type ApprovedActions, noteOf } from './approved-actions.ts';
import type { Rules } from './rules.ts';
import type { CallResult } from './settle-call.ts';
import { settleCall } from './settle-call.ts';

export type Decision = 'approve' | 'deny' | 'done' | 'skip';

export interface DecisionOptions {
  note?: string;
  /** Whether the same shall hold for such actions from now on. */
  remember?: 'always' | 'never';
}

/** What each decision makes of an approval, and how the activity page tells it. */
interface DecisionEffect {
  status: Exclude<Approval['status'], 'pending'>;
  kinds: Approval['kind'][];
  told: string;
}

/**
 * `kinds` says which cards a decision fits. An `ask` can be approved or denied, a `handoff` can be
 * done, skipped or denied; other pairs are refused in `decide`.
 */
const DECISIONS: Record<Decision, DecisionEffect> = {
  approve: { status: 'approved', kinds: ['ask'], told: 'You approved' },
  deny: { status: 'denied', kinds: ['ask', 'handoff'], told: 'You declined' },
  done: { status: 'done_by_owner', kinds: ['handoff'], told: 'You did it yourself' },
  skip: { status: 'skipped', kinds: ['handoff'], told: 'You skipped' },
};

export interface ApprovalsOptions {
  store: Store;
  bus: EventBus;
  config: RuntimeConfig;
  state: RuntimeState;
  writing: Writing;
  registry: ToolRegistry;
  /**
   * Held as the context and read when a decision comes, because Projects is built after Approvals
   * and is handed it.
   */
  context: Pick<RuntimeContext, 'projects'>;
  rules: Rules;
  actions: ApprovedActions;
  /**
   * Null where there is no browser; `setStatus` then has no handoff to finish.
   */
  browser: { finishHandoff(approval: Approval): Promise<void> } | null;
  learning: { approvalDecided(approval: Approval): void };
}

/** Takes the owner's decisions on what projects asked them, and hands each to the call that waits for it. */
export class Approvals {
  readonly #needs: ApprovalsOptions;

  constructor(options: ApprovalsOptions) {
    this.#needs = options;
  }

  /**
   * Throws for an unknown or already decided approval and for a decision that doesn't fit its
   * kind. It returns as soon as the decision is stored, without waiting for an approved action to
   * finish.
   */
  decide(approvalId: string, decision: Decision, { note, remember }: DecisionOptions = {}): Approval {
    const { store, context, writing, learning } = this.#needs;
    const approval = store.getApproval(approvalId);
    if (!approval) throw this.#whyUnknown(approvalId);
    if (approval.status !== 'pending') throw new RuntimeError('This approval was already decided.', 409);

    // A note of blanks alone becomes null, so it is stored as no note.
    const words = note?.trim() || null;
    const task = store.getTask(approval.taskId);
    // With the project ended, or the project or vorl gone, nothing is left to act on: the approval
    // is closed as cancelled, with no rule, no learning and no action. This comes before the check
    // of kinds, so even a decision that doesn't fit closes the card.
    if (!task || FINISHED_STATUSES.has(task.status) || !store.getVorl(approval.vorlId)) {
      return this.setStatus(approval, 'cancelled', words);
    }

    const { status, kinds, told } = DECISIONS[decision];
    if (!kinds.includes(approval.kind)) throw new RuntimeError(whatFits(approval));
    // In one step: a decision that can't be stored whole is left to be taken again.
    const decided = store.transaction(() => {
      // A rule that can't be made throws here and undoes the transaction, so the owner can decide
      // again.
      if (remember) this.#remember(approval, task, decision, remember);
      const stored = this.setStatus(approval, status, words);
      writing.recordActivity(approval.vorlId, task.id, status, `${told}: ${approval.summary}`);
      // Counts towards the limit at which a project stops: with 2 before, this no makes 3. Saving
      // through Projects and not the store lets them act on the new count.
      if (status === 'denied') context.projects.save({ ...task, denials: task.denials + 1 });
      learning.approvalDecided(stored);
      return stored;
    });
    // Outside the transaction, so that no action starts on a decision that could still be rolled
    // back.
    this.carryOut(decided);
    return decided;
  }

  /** In one step with the card: it would ask for ever if Kelvo were killed in between. */
  setStatus(approval: Approval, status: Approval['status'], note: string | null): Approval {
    const { store, bus, writing, state, browser } = this.#needs;
    const decided = { ...approval, status, note, decidedAt: writing.now() };
    // Runs inside the transaction of `decide` when called from there, and stands alone for a
    // cancelled or expired approval.
    store.transaction(() => {
      store.updateApproval(decided);
      store.deleteKv(ROW_KEYS.approvalPicture + approval.id);
      // The print is kept for an approved action, which has yet to run; for any other outcome it
      // has served its purpose.
      if (status !== 'approved') clearApprovalPrint(this.#needs, approval.id);
      const card = this.#cardOf(approval);
      // An approval without a card can still be decided; there is then just nothing to update.
      if (card) writing.mergeMessageData(card, { status, note });
    });
    bus.emit({ type: 'approval.updated', vorlId: approval.vorlId, approval: decided });
    // Left to the background, so the decision doesn't wait for the browser.
    if (browser) state.inBackground(browser.finishHandoff(decided));
    return decided;
  }

  /** Hands the decision to the call that waits for it; an approved action runs first. */
  carryOut(approval: Approval): void {
    if (approval.status === 'pending') return;
    const { store } = this.#needs;
    const task = store.getTask(approval.taskId);
    const vorl = store.getVorl(approval.vorlId);
    // Finds the call among those the project still waits for. If it was settled before, or the
    // project or vorl is gone, there is no one to answer and nothing happens.
    const call = task && pendingCallsOf(task).find(({ id }) => id === approval.callId);
    if (!vorl || !call) return;

    if (approval.status === 'approved') this.#needs.actions.begin(approval, call, task, vorl);
    else settleCall(this.#needs, task.id, call.id, this.#answerOf(approval, call));
  }

  /** Gives up on what the owner left unanswered for days. */
  expire(now: Date): void {
    const { store, config } = this.#needs;
    // With a limit of 72 hours, an approval made exactly 72 hours ago is not yet older than
    // `oldest` and stays; one made a second earlier expires.
    const oldest = timeAfter(now, -config.approvalTtlHours * HOUR_MS);
    // Looks at waiting projects alone. A pending call need not have an approval, which is why a
    // missing one is skipped below.
    const asked = store.tasksWithStatus(['waiting']).flatMap(pendingCallsOf);
    for (const { approvalId } of asked) {
      const approval = store.getApproval(approvalId ?? '');
      if (approval?.status !== 'pending' || approval.createdAt >= oldest) continue;
      // The status is stored first, because `carryOut` ignores a pending approval and picks its
      // answer by the new status.
      this.carryOut(this.setStatus(approval, 'expired', null));
    }
  }

  /** What the brain is told of an action that the runtime doesn't run. */
  #answerOf(approval: Approval, call: ToolCall): CallResult {
    const note = noteOf(approval);
    switch (approval.status) {
      case 'denied':
        return {
          content: `The owner declined this action.${note} Don't retry it; adjust your plan or ask them.`,
          isError: true,
        };
      // Done and skipped are not errors, as the project can go on; denied, expired and cancelled
      // are.
      case 'done_by_owner':
        return {
          content: `The owner did this step themselves.${note}${this.#afterHandoff(call)}`,
          isError: false,
        };
      case 'skipped':
        return { content: `The owner chose to skip this step.${note} Continue without it.`, isError: false };
      case 'expired':
        return {
          content:
            "The approval request expired without an answer. Don't retry automatically; mention it in your result.",
          isError: true,
        };
      // Reached for a cancelled approval. An approved one goes to the actions in `carryOut`
      // instead.
      default:
        return { content: 'The approval request was cancelled.', isError: true };
    }
  }

  /**
   * The tool may have left the registry since it asked, or its hint may fail. Either way the hint
   * is left out, so that the call still gets its answer.
   */
  #afterHandoff({ name, input }: ToolCall): string {
    try {
      return this.#needs.registry.get(name)?.afterHandoff?.(input) ?? '';
    } catch {
      return '';
    }
  }

  /** Makes a rule of the decision, where there may be one. It holds for the card's effect alone: one tool can have many. */
  #remember(approval: Approval, task: Task, decision: Decision, remember: 'always' | 'never'): void {
    const { vorlId, tool, app, effect, kind } = approval;
    const { rules } = this.#needs;
    // A handed-over step can be declined too, but no rule comes of it.
    if (kind !== 'ask') return;
    // "never" needs a no and "always" a yes. A mixed pair, such as "always" with "deny", makes no
    // rule and raises no error.
    if (remember === 'never' && decision === 'deny') {
      rules.add(vorlId, { tool, app, effect, level: 'never', note: 'Blocked from an approval card' });
    }
    // A "never" ends here as well, after its rule was made. Actions that take no standing yes
    // still count as approved this once.
    if (remember !== 'always' || decision !== 'approve' || !takesStandingYes(tool, effect)) return;

    const card = this.#cardOf(approval);
    if (card?.data.canRemember === false) return;
    // A card that names no recipients gives a rule without a `match`, for this tool, app and
    // effect in general.
    if (!card?.data.recipients) {
      rules.add(vorlId, { tool, app, effect, level: 'auto', note: 'Allowed from an approval card' });
      return;
    }
    const to = offeredRecipients(card);
    // The card names recipients but offers none to remember, so a rule would reach further than
    // what the owner was shown.
    if (to.length === 0) return;
    const routineId = routineBehind(task);
    const where = routineId ? ` and in “${task.title}”` : '';
    const note = `Allowed from an approval card, only to ${to.join(', ')}${where}`;
    rules.add(vorlId, { tool, app, effect, level: 'auto', note, match: { to, routineId } });
  }

  /** An approval's card travels to the owner's other devices, but the approval stays with its project. */
  #whyUnknown(approvalId: string): RuntimeError {
    // Searches the pending cards of all vorls. A card without its approval means that the project
    // runs on another device, a 409; with no card either, the approval is unknown here, a 404.
    const { store } = this.#needs;
    const cards = store
      .listVorls()
      .flatMap(({ id }) => store.findMessages(id, { kind: 'approval', status: 'pending' }));
    return cards.some(({ data }) => data.approvalId === approvalId)
      ? new RuntimeError('This is decided on the device where the project runs.', 409)
      : new RuntimeError('Approval not found.', 404);
  }

  /**
   * Goes by the approval's id, since one project can have several approval cards.
   */
  #cardOf({ id, taskId }: Approval): Message<'approval'> | undefined {
    return this.#needs.store.cardsOfTask(taskId, 'approval').find(({ data }) => data.approvalId === id);
  }
}

function whatFits({ kind }: Approval): string {
  return kind === 'handoff'
    ? 'This step is handed to you; mark it done or skip it.'
    : 'Approve or decline this action instead.';
}

/**
 * Card data comes from storage, so its shape is checked and not assumed: a missing or odd list
 * gives an empty one, and entries that aren't strings are dropped.
 */
function offeredRecipients({ data }: Message<'approval'>): string[] {
  const always = data.always as Stored<ApprovalCardData['always']>;
  return Array.isArray(always?.to) ? always.to.filter((address) => typeof address === 'string') : [];
}
