// A call that needs the owner's word: its approval, and the card that shows it.

import { newId } from '../foundation/identifiers.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import { redact } from '../foundation/text/sensitive-data.ts';
import { stableStringify, truncateMiddle } from '../foundation/text/text.ts';
import { type ApprovalCardData, tellingReason } from '../foundation/vocabulary/cards/approval-card.ts';
import { writePageStep } from '../foundation/vocabulary/cards/page-words.ts';
import type {
  Approval,
  JsonObject,
  ModelToolCall,
  Task,
  ToolCall,
} from '../foundation/vocabulary/records.ts';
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
import type { Tool, ToolDescription, ToolTurn } from './tool.ts';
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
  { call, tool, description }: CheckedCall,
  kind: Approval['kind'],
  verdict: Verdict,
): ToolCall {
  const approval = requestApproval(context, turn, call, tool, description, { ...verdict, kind });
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
  call: ModelToolCall,
  { name: tool }: Tool,
  description: ToolDescription,
  { kind, reason, source }: Pick<Approval, 'kind' | 'reason' | 'source'>,
): Approval | null {
  const { vorl, task } = turn;
  const savedSecrets = context.vault.values(vorl.id);
  const { app, effect, preview, pageSays, pageAlsoSays = [], recipients, always, asksEachTime } = description;
  const summary = redact(description.summary, savedSecrets);
  // Brains read the summary, and the chat list shows it. What is left out there stands whole below it.
  const whole = description.details ?? (summary === description.summary ? null : description.summary);
  const says = pageSays && [...pageSays, ...pageAlsoSays];
  // What pays on a page has this from there.
  const isToldHere = effect === 'purchase' || appBehind(tool) !== undefined;
  const payees = isToldHere && !says ? payeeRemarks(context.store, payeesTold(call.input), turn) : '';
  const known = [payees, whole].filter(Boolean).join('\n') || null;
  const details = says ? writePageStep({ filledIn: known ?? '', says }) : known;
  const approval: Approval = {
    id: newId('apr'),
    vorlId: vorl.id,
    taskId: task.id,
    callId: call.id,
    tool,
    app,
    effect,
    kind,
    summary,
    details: shownDetails({ preview, details }, call.input, savedSecrets),
    reason,
    source,
    status: 'pending',
    note: null,
    createdAt: context.clock.now().toISOString(),
    decidedAt: null,
  };
  const before = cardsLike(context.store, approval);
  if (wasAsked(context.store, turn, approval, before)) return null;
  const timeZone = context.store.ownerOfVorl(vorl.id)?.timezone ?? 'UTC';
  const paid = effect === 'purchase' && paidBefore(context.store, before, timeZone);
  const wish = approval.source !== 'request' && wishToSee(context.store, vorl, description);
  const wished = wish && `You wrote: “${wish}”`;
  const isMessage = effect === 'communicate';
  const said = isMessage ? `${call.input.message ?? call.input.body ?? ''}` : '';
  // An app calls its fields as it likes. Ids have no blanks.
  const inApp = isMessage && appBehind(tool) ? textsIn(call.input).filter((text) => /\s/.test(text)) : [];
  const mayTellCode = mayLetIn([said, ...inApp].join('\n'));
  const code = codeRemark(context.store, turn, call, description) ?? (mayTellCode && LETS_IN);
  const passed = payeeRemarks(context.store, said, turn);
  const remarks = [passed, paid, wished].filter(Boolean);
  // Of what is asked by default, a card shows no reason, but always whom it may be for.
  if (code || remarks.length > 0) {
    // Whose code it is says more than that it may be private.
    const why = code && approval.reason === CARRIES_PRIVATE ? null : tellingReason(approval);
    approval.reason = [code, why, ...remarks].filter(Boolean).join(' ');
    approval.source = 'read';
  }
  // It is about what this one call holds, or was read before it.
  const noRuleHelps =
    approval.source === 'read' || (approval.source === 'review' && !REVIEWED_EFFECTS.has(effect));
  context.store.insertApproval(approval);
  if (description.pin !== undefined) keepApprovalPrint(context, approval.id, description);
  if (description.picture) context.store.setKv(ROW_KEYS.approvalPicture + approval.id, description.picture);
  context.bus.emit({ type: 'approval.created', vorlId: vorl.id, approval });

  const canRemember = !asksEachTime && !noRuleHelps && takesStandingYes(tool, effect);
  const data: ApprovalCardData = {
    approvalId: approval.id,
    kind,
    tool,
    app,
    effect,
    reason: approval.reason,
    source: approval.source,
    status: approval.status,
    taskTitle: task.title,
    preview: preview === undefined ? undefined : approval.details,
    detail: preview === undefined && details !== null ? approval.details : undefined,
    canRemember: canRemember ? undefined : false,
    recipients,
    always: canRemember ? always : undefined,
  };
  context.writing.postMessage({
    vorlId: vorl.id,
    kind: 'approval',
    text: approval.summary,
    taskId: task.id,
    data,
  });
  return approval;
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
