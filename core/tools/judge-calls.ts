// What the owner's rules, words and reviewer make of a brain's call.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { formatLocalTime } from '../foundation/text/local-time.ts';
import { writtenBy } from '../foundation/text/pasted.ts';
import { redact } from '../foundation/text/sensitive-data.ts';
import { truncate } from '../foundation/text/text.ts';
import type { ActivityData, ActivityType } from '../foundation/vocabulary/activity.ts';
import type { JsonObject, Task } from '../foundation/vocabulary/records.ts';
import type { CheckedCall } from './check-call.ts';
import { allowedIn, isWanted, stepsAllowed } from './chosen-sites.ts';
import { codeRemark } from './codes-asked-for.ts';
import type { CallContext } from './context.ts';
import { wasDone } from './done-before.ts';
import { isInThread, knowsPrivate, placeBehind } from './knows-private.ts';
import { hasLogin, usesLogin } from './made-up-addresses.ts';
import { inOwnersWords } from './ordered-messages.ts';
import { decideWithGuardian, type PolicyDecision, type PolicyInput } from './policy/decide.ts';
import { introduction, isOrdered } from './policy/owner-order.ts';
import { saidFor } from './policy/owners-say.ts';
import { AutoReviewer } from './policy/reviewer.ts';
import {
  ordersAlarm,
  ordersRoutine,
  inOwnersWords as routineInOwnersWords,
} from './policy/routine-orders.ts';
import { saidSinceYes } from './policy/said-since.ts';
import { wishToSee } from './policy/shown-first.ts';
import { fillsApps, LASTING_TOOLS, leavesHome, ON_ORDER_TOOLS } from './policy/tables.ts';
import { takenBackBy } from './policy/taken-back.ts';
import { secretsHeldBack } from './saved-secrets.ts';
import { LISTED } from './seen-on-cards.ts';
import { ONE_OF_MANY } from './told-strangers.ts';
import { routineBehind, type ToolTurn } from './tool.ts';
import type { ToolName } from './tool-names.ts';
import {
  LED_THERE,
  NEW_PLACE,
  NOT_SPOKEN_OF,
  NOT_SPOKEN_OF_THERE,
  whyChangeMatters,
} from './unasked-changes.ts';
import { signedByVorl, whyUnreadMatters } from './unread-mail.ts';
import {
  CARRIES_PRIVATE,
  NEW_LOOK,
  noteWordsTold,
  placeOf,
  THEIR_CODE,
  THEIR_FORM,
  THEIR_LINK,
  THEIR_SEARCH,
  whatOthersLearn,
} from './what-others-learn.ts';

export interface BrainTurn extends ToolTurn {
  /** Kelvo makes the calls itself, by the owner's words alone: what was read has no say in them. */
  isOwners?: boolean;
}

export interface Verdict {
  action: PolicyDecision['action'];
  reason: string;
  /** What was `read` may have led to it: no standing yes is offered then. */
  source: PolicyDecision['source'] | 'review' | 'read';
  /** What is done in place of what the brain wanted: a message or a routine in its owner's words. */
  input?: JsonObject;
}

const NOT_ORDERED = "I'm not sure that you want this: something that I read may have given me the idea.";

const NOT_CHOSEN =
  "I'm not sure that you want this done with your account there. If you allow it, I go on there for this project, and still ask before I buy, send or delete anything.";

const NOT_WANTED =
  "You didn't mention this site. If you allow it, I sign in and look around there for this project or routine, and still ask before I change anything.";

const LONGEST_QUOTE = 100;

const AGAIN = 'I have tried just this before for the same order, and it may have gone through.';

/** After a yes to such a card, a project may do more of the same. */
export const GOOD_FOR_MORE: ReadonlySet<string> = new Set([
  NOT_SPOKEN_OF_THERE,
  LED_THERE,
  NEW_PLACE,
  LISTED,
  NEW_LOOK,
  THEIR_LINK,
  ONE_OF_MANY,
  THEIR_FORM,
  THEIR_SEARCH,
]);

/** Why a stranger would learn something that only the owner and their vorl know. */
export const TELLS_STRANGERS: ReadonlySet<string> = new Set([
  CARRIES_PRIVATE,
  ONE_OF_MANY,
  THEIR_CODE,
  THEIR_FORM,
  THEIR_LINK,
  THEIR_SEARCH,
]);

/**
 * The owner's rules come first. What these leave free runs only if nothing that others wrote can have led to it, and if nobody learns
 * anything private by it. Where that hangs on what the owner meant, the reviewer has the last word.
 */
export async function judgeCall(
  context: CallContext,
  turn: BrainTurn,
  checked: CheckedCall,
): Promise<Verdict> {
  const { store, family } = context;
  const { call, description } = checked;
  const ask = (reason: string): Verdict => ({ action: 'ask', reason, source: 'read' });
  noteWordsTold(store, turn, checked);

  const asked = policyInput(context, turn, checked);
  const guardian = family.ruleFor(description);
  let decision = decideWithGuardian(asked, guardian);
  // Others read there what couldn't be done. If that hung on anything that only the owner's own chat knows, it would tell them.
  if (isInThread(turn)) return decision;
  if (/^(?:block|handoff)$/.test(decision.action)) return decision;
  if (isDoneAgain(store, turn, checked)) return ask(whyChangeMatters(store, turn, checked) ?? AGAIN);

  const isOrder = decision.source === 'request';
  const order = isOrder ? await inOwnersWords(context, turn, call.input, description) : null;
  if (isOrder && !order) decision = decideWithGuardian({ ...asked, isOrdered: false }, guardian);
  const meant = order ? { ...checked, call: { ...call, input: order } } : checked;
  const isCode = passesCode(store, turn, meant);
  if (isCode || decision.action === 'ask') {
    const whom = await introduction(context, turn, description);
    if (whom) return { action: 'ask', reason: whom.reason, source: 'request' };
    return isCode ? ask(CARRIES_PRIVATE) : decision;
  }
  const { effect } = description;
  const savedSecrets = secretsHeldBack(context, turn);
  const isOut = decision.action === 'run' && leavesHome(placeOf(checked), effect);
  const found = isOut && AutoReviewer.checks({ input: meant.call.input, savedSecrets, effect });
  if (found) return { action: found.verdict, reason: found.reason, source: 'review' };

  const isUnread = decision.source === 'rule' && description.recipients !== undefined;
  const reason = order ? null : whyReadingMatters(store, turn, checked, isUnread);
  if (reason) return ask(reason);

  const input = order ?? wordsFor(store, turn, checked, isUnread);
  const since = saidSinceYes(store, turn, description);
  const isDoubted =
    ((order || isUnread) && since.length > 0) ||
    (!turn.isOwners && mayBeMeantOtherwise(store, turn, checked));
  if (!isDoubted && (decision.action === 'run' || !turn.task))
    return { ...decision, ...(input && { input }) };
  return reviewed(context, turn, checked, decision, since, input);
}

/** Why the owner is asked because of what the vorl has read: it may have been talked into this, or give it away. */
const whyReadingMatters = (
  store: Store,
  turn: BrainTurn,
  checked: CheckedCall,
  isUnread: boolean,
): string | null =>
  whyChangeMatters(store, turn, checked) ??
  whyRoutineMatters(store, turn, checked) ??
  whatOthersLearn(store, turn, checked) ??
  whySiteMatters(store, turn, checked) ??
  whyWordsSinceMatter(store, turn, checked) ??
  (isUnread ? whyUnreadMatters(store, turn, checked) : null);

/** What nobody reads before it goes on is signed, or in the owner's own words. */
function wordsFor(store: Store, turn: ToolTurn, { call }: CheckedCall, isUnread: boolean): JsonObject | null {
  if (isUnread) return signedByVorl(store, turn, call.input);
  return call.name === CREATES_ROUTINE ? routineInOwnersWords(store, turn, call.input) : null;
}
const CREATES_ROUTINE: string = 'create_routine' satisfies ToolName;

async function reviewed(
  context: CallContext,
  turn: BrainTurn,
  { call, tool, description }: CheckedCall,
  decision: PolicyDecision,
  since: string[],
  input: JsonObject | null,
): Promise<Verdict> {
  const { store, reviewer } = context;
  const { vorl, task, ownerMessage, signal } = turn;
  const saidAt = new Date((ownerMessage ?? task)?.createdAt ?? context.clock.now());
  const said = saidFor(store, turn);
  const { verdict, reason, ...scores } = await reviewer.review({
    input: input ?? call.input,
    savedSecrets: secretsHeldBack(context, turn),
    vorl,
    task,
    // A project that doesn't know what they said before would learn it from what it isn't allowed.
    said: knowsPrivate(store, turn) ? said : { ...said, before: [] },
    saidAt: formatLocalTime(saidAt, store.ownerOfVorl(vorl.id)?.timezone ?? 'UTC'),
    allowed: stepsAllowed(store, turn),
    since,
    rules: store.listRules(vorl.id),
    tool,
    description,
    level: decision.level,
    signal,
  });
  if (!signal.aborted) {
    const facts = { tool: tool.name, verdict, reason, ...scores };
    recordCall(context, turn, 'review', `Auto-review: ${verdict} — ${description.summary}`, facts);
  }
  if (verdict === 'proceed') return { ...decision, action: 'run', ...(input && { input }) };
  return { action: verdict, reason: reason || NOT_SPOKEN_OF, source: 'review' };
}

/** What can be done but once: a message, a payment, something in an app */
function isDoneAgain(store: Store, { task }: ToolTurn, { call, tool, description }: CheckedCall): boolean {
  const { effect, owners } = description;
  const isOnce = /^(?:communicate|purchase)$/.test(effect) || (effect !== 'read' && owners?.places);
  return Boolean(isOnce && task && placeBehind(tool.name)) && wasDone(store, task as Task, call);
}

/** Whether others would get a code that may sign them in as the owner. */
const passesCode = (store: Store, turn: ToolTurn, checked: CheckedCall): boolean =>
  (checked.description.effect === 'communicate' || fillsApps(placeOf(checked), checked.description.effect)) &&
  codeRemark(store, turn, checked.call, checked.description) !== null;

/** Whether something is to last, and is no alarm at a time that the owner said. */
const mayBeMeantOtherwise = (store: Store, turn: BrainTurn, { call, description }: CheckedCall): boolean =>
  LASTING_TOOLS.has(call.name) && !(description.isSaid && ordersAlarm(store, turn));

function whyRoutineMatters(store: Store, turn: BrainTurn, { call }: CheckedCall): string | null {
  if (turn.isOwners) return null;
  if (!ON_ORDER_TOOLS.has(call.name)) return null;
  const isOrdered = ordersRoutine(store, turn, call.input);
  const isTold = call.name !== CREATES_ROUTINE || routineInOwnersWords(store, turn, call.input);
  return isOrdered && isTold ? null : NOT_ORDERED;
}

/** Why the owner is asked before the vorl signs in: a stranger may have led it into their account. */
function whySiteMatters(
  store: Store,
  turn: ToolTurn,
  { call, tool, description }: CheckedCall,
): string | null {
  if (tool.name === ('browser_open' satisfies ToolName)) {
    const link = String(call.input.url);
    const isNew = call.input.signed_in === true && hasLogin(store, turn.vorl.id, link);
    return isNew && !usesLogin(store, link, turn) ? NOT_CHOSEN : null;
  }
  const signsIn = tool.name === ('browser_login' satisfies ToolName);
  return signsIn && !description.accounts?.every((site) => isWanted(store, turn, site)) ? NOT_WANTED : null;
}

/** Why the owner is asked because of what they wrote while the project was at work. A yes since then was to that. */
function whyWordsSinceMatter(store: Store, turn: ToolTurn, { description }: CheckedCall): string | null {
  const { effect, owners, accounts = [] } = description;
  if (effect !== 'modify' || !(owners || accounts.length > 0)) return null;
  const message = takenBackBy(store, turn);
  const isAllowed = allowedIn(store, turn).some(
    ({ decidedAt }) => String(decidedAt) > String(message?.createdAt),
  );
  return message && !isAllowed
    ? `You wrote since then: “${truncate(writtenBy(message), LONGEST_QUOTE)}”`
    : null;
}

function policyInput(context: CallContext, turn: ToolTurn, { tool, description }: CheckedCall): PolicyInput {
  const { app, effect, recipients, asksEachTime } = description;
  return {
    tool: tool.name,
    app,
    effect,
    mode: turn.mode,
    // Read for each call: the owner may have made one while the call before it ran.
    rules: context.store.listRules(turn.vorl.id),
    asksEachTime: asksEachTime || wishToSee(context.store, turn.vorl, description) !== undefined,
    recipients,
    // "I'm leaving work now" isn't true any more the next morning.
    routineId: context.store.getKv(ROW_KEYS.lateRun + turn.task?.id) ? undefined : routineBehind(turn.task),
    isOrdered: effect === 'communicate' && isOrdered(context, turn, description),
  };
}

/** Notes what became of a call, without the secrets in its summary. */
export function recordCall(
  context: CallContext,
  { vorl, task }: ToolTurn,
  type: ActivityType,
  summary: string,
  data: ActivityData,
): void {
  context.writing.recordActivity(
    vorl.id,
    task?.id ?? null,
    type,
    redact(summary, context.vault.values(vorl.id)),
    data,
  );
}
