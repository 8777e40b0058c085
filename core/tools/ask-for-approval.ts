// A call that needs the owner's word: its approval, and the card that shows it.

import { newId } from '../foundation/identifiers.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { redact } from '../foundation/text/sensitive-data.ts';
import { stableStringify, truncateMiddle } from '../foundation/text/text.ts';
import { type ApprovalCardData, tellingReason } from '../foundation/vocabulary/cards/approval-card.ts';
import { writePageStep } from '../foundation/vocabulary/cards/page-words.ts';
import type { Approval, JsonObject, Task, ToolCall } from '../foundation/vocabulary/records.ts';
import { keepApprovalPrint } from './approval-print.ts';
import { failedCall, pendingCall } from './call-records.ts';
import type { CheckedCall } from './check-call.ts';
import { codeRemark, LETS_IN, mayLetIn } from './codes-asked-for.ts';
import type { CallContext } from './context.ts';
import { cardsLike, paidBefore, wasAsked } from './done-before.ts';
import { recordCall, type Verdict } from './judge-calls.ts';
import { payeeRemarks, payeesTold } from './payees-read.ts';
import { wishToSee } from './policy/shown-first.ts';
import { REVIEWED_EFFECTS, takesStandingYes } from './policy/tables.ts';
import { redactDetails } from './private-text.ts';
import { textsIn } from './private-words.ts';
import type { ToolDescription, ToolTurn } from './tool.ts';
import { CARRIES_PRIVATE } from './what-others-learn.ts';
import { appBehind } from './what-was-read.ts';

/** More than a brain writes in one reply: what is cut out of a card could be what does harm. */
const LONGEST_DETAILS = 100_000;

const ASKED_BEFORE =
  "Not done: for the same order they are being asked just this already, or have said no to it. Go on without it, and don't ask again.";

type ProjectTurn = ToolTurn & { task: Task };

/** Answers the call as it waits for the decision. */
export function askForApproval(
  context: CallContext,
  turn: ProjectTurn,
  checked: CheckedCall,
  kind: Approval['kind'],
  verdict: Verdict,
): ToolCall {
  const { call, tool } = checked;
  const approval = requestApproval(context, turn, checked, { ...verdict, kind });
  if (!approval) return failedCall(call, ASKED_BEFORE);
  const asked = kind === 'handoff' ? 'Handed to owner' : 'Asked for approval';
  const { reason, source } = approval;
  const facts = { approvalId: approval.id, tool: tool.name, reason, source };
  recordCall(context, turn, 'approval_requested', `${asked}: ${approval.summary}`, facts);
  return { ...pendingCall(call), wait: 'approval', approvalId: approval.id };
}

/** Puts a call before the owner, on a card in the vorl's chat; null if they were asked just that for the same order. */
function requestApproval(
  context: CallContext,
  turn: ProjectTurn,
  checked: CheckedCall,
  { kind, reason, source }: Pick<Approval, 'kind' | 'reason' | 'source'>,
): Approval | null {
  const { store } = context;
  const { vorl, task } = turn;
  const { call, tool, description } = checked;
  const { app, effect, preview, pin, picture } = description;
  const savedSecrets = context.vault.values(vorl.id);
  const summary = redact(description.summary, savedSecrets);
  const details = detailsBelow(store, turn, checked, summary);
  const asked: Approval = {
    kind,
    reason,
    source,
    id: newId('apr'),
    vorlId: vorl.id,
    taskId: task.id,
    callId: call.id,
    tool: tool.name,
    app,
    effect,
    summary,
    details: shownDetails({ preview, details }, call.input, savedSecrets),
    status: 'pending',
    note: null,
    createdAt: context.clock.now().toISOString(),
    decidedAt: null,
  };
  const before = cardsLike(store, asked);
  if (wasAsked(store, turn, asked, before)) return null;
  const approval = withRemarks(store, turn, checked, asked, before);
  store.insertApproval(approval);
  if (pin !== undefined) keepApprovalPrint(context, approval.id, description);
  if (picture) store.setKv(ROW_KEYS.approvalPicture + approval.id, picture);
  context.bus.emit({ type: 'approval.created', vorlId: vorl.id, approval });
  const data = cardOf(approval, description, details !== null);
  context.writing.postMessage({
    vorlId: vorl.id,
    kind: 'approval',
    text: summary,
    taskId: task.id,
    data: { ...data, taskTitle: task.title },
  });
  return approval;
}

/** What stands below the summary: what a page says, whom money reaches, and all that is done. */
function detailsBelow(
  store: Store,
  turn: ProjectTurn,
  { call, tool, description }: CheckedCall,
  summary: string,
): string | null {
  const { effect, pageSays, pageAlsoSays = [] } = description;
  // Brains read the summary, and the chat list shows it. What is left out there stands whole below it.
  const whole = description.details ?? (summary === description.summary ? null : description.summary);
  // What pays on a page has this from there.
  const isToldHere = !pageSays && (effect === 'purchase' || appBehind(tool.name) !== undefined);
  const payees = isToldHere ? payeeRemarks(store, payeesTold(call.input), turn) : '';
  const known = [payees, whole].filter(Boolean).join('\n') || null;
  return pageSays ? writePageStep({ filledIn: known ?? '', says: [...pageSays, ...pageAlsoSays] }) : known;
}

/** The same with what the owner should know first: a code that may let others in, whom it reaches, and what was before. */
function withRemarks(
  store: Store,
  turn: ProjectTurn,
  { call, tool, description }: CheckedCall,
  approval: Approval,
  before: Approval[],
): Approval {
  const { vorl } = turn;
  const { effect, reason, source } = approval;
  const isMessage = effect === 'communicate';
  const said = isMessage ? `${call.input.message ?? call.input.body ?? ''}` : '';
  // An app calls its fields as it likes. Ids have no blanks.
  const inApp =
    isMessage && appBehind(tool.name) ? textsIn(call.input).filter((text) => /\s/.test(text)) : [];
  const mayTellCode = mayLetIn([said, ...inApp].join('\n'));
  const code = codeRemark(store, turn, call, description) ?? (mayTellCode && LETS_IN);
  const timeZone = store.ownerOfVorl(vorl.id)?.timezone ?? 'UTC';
  const wish = source !== 'request' && wishToSee(store, vorl, description);
  const remarks = [
    payeeRemarks(store, said, turn),
    effect === 'purchase' && paidBefore(store, before, timeZone),
    wish && `You wrote: “${wish}”`,
  ].filter(Boolean);
  if (!code && remarks.length === 0) return approval;
  // Of what is asked by default, a card shows no reason, but always whom it may be for. Whose code it is says more than that it may be
  // private.
  const why = code && reason === CARRIES_PRIVATE ? null : tellingReason(approval);
  return { ...approval, reason: [code, why, ...remarks].filter(Boolean).join(' '), source: 'read' };
}

function cardOf(
  { id: approvalId, kind, tool, app, effect, details, reason, source, status }: Approval,
  { preview, recipients, always, asksEachTime }: ToolDescription,
  hasDetails: boolean,
): Omit<ApprovalCardData, 'taskTitle'> {
  // It is about what this one call holds, or was read before it.
  const noRuleHelps = source === 'read' || (source === 'review' && !REVIEWED_EFFECTS.has(effect));
  const canRemember = !asksEachTime && !noRuleHelps && takesStandingYes(tool, effect);
  return {
    approvalId,
    kind,
    tool,
    app,
    effect,
    reason,
    source,
    status,
    preview: preview === undefined ? undefined : details,
    detail: preview === undefined && hasDetails ? details : undefined,
    canRemember: canRemember ? undefined : false,
    recipients,
    always: canRemember ? always : undefined,
  };
}

function shownDetails(
  { preview, details }: Pick<ToolDescription, 'preview' | 'details'>,
  input: JsonObject,
  savedSecrets: string[],
): string {
  if (preview !== undefined) return redactDetails(preview, savedSecrets);
  // The page leaves out what is only the call itself, so nothing else begins like that.
  const text = details?.replace(/^(?=\{["}])/, ' ') ?? stableStringify(input);
  return truncateMiddle(redactDetails(text, savedSecrets, 'used'), LONGEST_DETAILS);
}
