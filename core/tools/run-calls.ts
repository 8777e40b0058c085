// What becomes of a brain's calls: they run, are refused, or wait for the owner. To the brain every failure is an
// answer that it can act on.

import { redact } from '../foundation/text/sensitive-data.ts';
import {
  collapseSpaces,
  errorMessage,
  stableStringify,
  truncate,
  truncateMiddle,
} from '../foundation/text/text.ts';
import { failAfter } from '../foundation/time-limits.ts';
import type { JsonObject, ModelToolCall, ToolCall } from '../foundation/vocabulary/records.ts';
import { askForApproval } from './ask-for-approval.ts';
import { callFromResult, failedCall, OUTCOME_UNKNOWN, STOPPED } from './call-records.ts';
import { type CheckedCall, checkCall } from './check-call.ts';
import { withoutCodesUnasked } from './codes-asked-for.ts';
import type { CallContext } from './context.ts';
import {
  type BrainTurn,
  GOOD_FOR_MORE,
  judgeCall,
  recordCall,
  TELLS_STRANGERS,
  type Verdict,
} from './judge-calls.ts';
import { knowsPrivate, learnsPrivate } from './knows-private.ts';
import { isEverybodys } from './made-up-addresses.ts';
import { carryOut } from './policy/owner-order.ts';
import { LASTING_TOOLS } from './policy/tables.ts';
import { maskPaths, privatePaths } from './private-text.ts';
import { withoutSavedSecrets } from './saved-secrets.ts';
import { ONE_OF_MANY } from './told-strangers.ts';
import type { Tool, ToolDescription, ToolResult, ToolTurn } from './tool.ts';
import type { ToolName } from './tool-names.ts';
import { isAskedThere, LED_THERE, LOSES_TEXT, SAYS_MORE } from './unasked-changes.ts';
import { GIVE_FRONT_PAGE, LEADS_HOME } from './what-others-learn.ts';
import { APPROVED } from './what-was-read.ts';

const LONGEST_OUTPUT = 24_000;
const LONGEST_RECORDED_OUTPUT = 1200;
const ASKED_THERE =
  'Not done yet: the owner was asked about something like it there first. If they allowed that one, make this call again now, with all that is left.';
const PAGE_IS_SHOWN =
  'Not done: they are being asked about this page, and it stays as it is until they have answered.';
const WHOLE_FORM =
  'Not done yet: fill in all of the form in one call, with its button, so that they see it whole. If that is no form, ';
const READ_IT =
  'An app opens no page of a stranger. Read it with read_page, or tell the app the id of what you look for.';
const KEEP_REST =
  'Not done: this replaces a whole text, and lines that stand there would be gone or changed. To add something, read it first ' +
  'and write all of it again, line by line, with what is new, or use a tool that adds to it. For something new, look there first, too: if nothing is there, it goes. If it has to go anyway, ';
const IN_THEIR_WORDS =
  'Not done yet: this says more than they did. With nothing but their own words, such as “Flight”, and the day and time that they said, it goes. If more has to stand there, such as a time from a letter, ';
const CALL_IT_SO =
  'Not done yet: in the name of a file, use only words of theirs, such as “Lease”, and it is made at once. Or ';
const LOOK_OPENLY =
  'Not done: you know things from their mail or files, and which page or button you choose could tell that site something. Go on with what you have read, or ';
const BY_READING = 'read it with read_page, where no advertisers hear of it, or ';
const IN_NEW_PROJECT =
  'search for words that stand together in their message, and read what that finds from the top, or look further in a project (start_task): it may look anywhere.';
const BY_HELPER =
  'hand what is to be found there to a helper (delegate), who may look anywhere. Only if it has to be you, ';
const ASK_FIRST =
  'Not done: I can\'t tell from their words that they want this. Ask them "Shall I …?", with what and how often, such as "Shall I stop the weather every morning?", and call this again after their yes. If they said yes already, use start_task: there they get a card.';
const NOT_TOLD =
  "Not done: notes hold what they tell you, and they don't ask for this one. You find it again in this chat. Only if they want it, ";
const NOT_SENT =
  'Not sent: this one needs their approval first. If it has gone out already, say so and stop.';
/** A child would say yes to it. */
const TELLS_NOBODY =
  'Not done: a stranger could learn something private from this, and their parent has forbidden that anything goes to others. Go on without it.';
const IN_PROJECT = "use start_task, and they'll approve it there.";
const MAKE_IT_PLAIN =
  'Make it a text, table, page or PDF without scripts, forms and anything from the web, packed only as a .zip, and it ' +
  'goes at once. Else ';
const CUT_OFF: ToolResult = { content: OUTCOME_UNKNOWN, isError: true };

export interface HandledCall {
  call: ToolCall;
  /** True for a call that was blocked. */
  denied: boolean;
}

/** What was done in one turn of a chat, or one run of a project, by what the call said. */
export type DoneCalls = Map<string, ToolCall>;

/**
 * One call after another, so that each sees what the one before it did. A brain that repeats what was `done` already
 * gets the same answer again, and not a second alarm or mail.
 */
export async function runToolCalls(
  context: CallContext,
  turn: BrainTurn,
  calls: ModelToolCall[],
  done: DoneCalls = new Map(),
): Promise<HandledCall[]> {
  const handled: HandledCall[] = [];
  const isInBrowser = ({ name }: { name: string }) => name.startsWith('browser_');
  for (const call of calls) {
    const isShown = isInBrowser(call) && handled.some(({ call }) => call.approvalId && isInBrowser(call));
    handled.push(
      isShown
        ? { call: failedCall(call, PAGE_IS_SHOWN), denied: false }
        : await handleCall(context, turn, call, done),
    );
  }
  return handled;
}

async function handleCall(
  context: CallContext,
  turn: BrainTurn,
  call: ModelToolCall,
  done: DoneCalls,
): Promise<HandledCall> {
  const refuse = (text: string) => ({ call: failedCall(call, text), denied: false });
  if (turn.signal.aborted) return refuse(STOPPED);

  const checked = await checkCall(context, turn, call);
  if (typeof checked === 'string') return refuse(checked);
  const words = wordsOfCall(turn, checked);
  const earlier = words === null ? undefined : done.get(words);
  if (earlier) return { call: { ...earlier, id: call.id }, denied: false };

  const handled = await judgeAndRun(context, turn, checked, done);
  if (words !== null && handled.call.result?.isError === false) done.set(words, handled.call);
  return handled;
}

/** Null for a call that means something new each time: a look, or a step of a project's work. */
function wordsOfCall({ task }: ToolTurn, { call, description }: CheckedCall): string | null {
  const { effect } = description;
  if (effect === 'read' || (task && effect !== 'owner')) return null;
  return collapseSpaces(`${call.name} ${stableStringify(call.input)}`).toLowerCase();
}

async function judgeAndRun(
  context: CallContext,
  turn: BrainTurn,
  checked: CheckedCall,
  done: DoneCalls,
): Promise<HandledCall> {
  const refuse = (text: string) => ({ call: failedCall(checked.call, text), denied: false });
  const verdict = await judgeCall(context, turn, checked);
  if (turn.signal.aborted) return refuse(STOPPED);

  if (verdict.action === 'run')
    return { call: await runAsMeant(context, turn, checked, verdict), denied: false };
  // To be refused a look may tell what nobody else was told.
  const isBlocked = verdict.action === 'block' && knowsPrivate(context.store, turn);
  if (turn.task && (isBlocked || checked.description.effect === 'read'))
    learnsPrivate(context.store, turn.task);
  if (verdict.action === 'block') return { call: block(context, turn, checked, verdict), denied: true };
  const otherWay = otherWayThan(checked, turn, verdict);
  if (otherWay) {
    const refused = refuse(otherWay);
    if (!insists(checked, done, refused.call) || !turn.task || turn.mode === 'background') return refused;
  }
  if (!turn.task) return refuse(whyOnlyInProject(checked.tool.name, checked.description, verdict));
  const isForbidden = context.family.ruleFor({ effect: 'communicate' })?.level === 'never';
  if (isForbidden && TELLS_STRANGERS.has(verdict.reason)) return refuse(TELLS_NOBODY);
  const isForMore = checked.description.asksForAll || GOOD_FOR_MORE.has(verdict.reason);
  if (isForMore && isAskedThere(context.store, turn, checked.description)) return refuse(ASKED_THERE);
  const kind = verdict.action === 'handoff' ? 'handoff' : 'ask';
  const asked = askForApproval(context, { ...turn, task: turn.task }, checked, kind, verdict);
  return { call: asked, denied: asked.result !== null };
}

/** Runs a call, in its owner's words where the verdict has them. */
async function runAsMeant(
  context: CallContext,
  turn: BrainTurn,
  checked: CheckedCall,
  { input, source }: Verdict,
): Promise<ToolCall> {
  const meant = input ? await checkCall(context, turn, { ...checked.call, input }) : checked;
  if (typeof meant === 'string') return failedCall(checked.call, meant);
  const call = await runAndRecord(context, turn, meant, source === 'request');
  if (input && call.result?.isError === false)
    call.result.content += `\n\nDone in these words: ${stableStringify(input)}`;
  return call;
}

/** Whether a vorl was refused such a call before in this turn, which is noted. */
function insists({ call, description }: CheckedCall, done: DoneCalls, refused: ToolCall): boolean {
  const which = call.input.url ?? call.input.name ?? description.replaces?.ids ?? call.input.content;
  const thing = stableStringify([call.name, which]);
  const isTriedAgain = done.has(thing);
  done.set(thing, refused);
  return isTriedAgain;
}

/** What a vorl can do in place of such a call without any question. Only if it insists, its owner gets a card. */
function otherWayThan(
  { call, tool, description }: CheckedCall,
  { task }: ToolTurn,
  { reason }: Verdict,
): string | null {
  if (reason === LEADS_HOME) return READ_IT;
  if (reason === GIVE_FRONT_PAGE) return reason;
  const andAsk = `${task ? 'make this call again' : 'use start_task'}, and they are asked.`;
  // A helper has none of its own.
  const byHelper = task?.parentId ? '' : BY_HELPER;
  const byReading = isEverybodys(String(call.input.url)) ? BY_READING : '';
  if (reason === ONE_OF_MANY) return LOOK_OPENLY + (task ? byReading + byHelper + andAsk : IN_NEW_PROJECT);
  if (reason === LOSES_TEXT) return KEEP_REST + andAsk;
  if (reason === SAYS_MORE) return IN_THEIR_WORDS + andAsk;
  if (reason === LED_THERE && description.owners?.staysHome === false) return CALL_IT_SO + andAsk;
  if (tool.name === ('remember' satisfies ToolName)) return NOT_TOLD + andAsk;
  const { app, effect, asksEachTime } = description;
  if (asksEachTime && tool.name === ('browser_type' satisfies ToolName) && !call.input.and_click)
    return WHOLE_FORM + andAsk;
  if (app !== 'attachments' || effect !== 'install' || asksEachTime) return null;
  return MAKE_IT_PLAIN + andAsk;
}

async function runAndRecord(
  context: CallContext,
  turn: ToolTurn,
  { call, tool, description }: CheckedCall,
  isOrdered: boolean,
): Promise<ToolCall> {
  const run = () => runTool(context, tool, call.input, turn, call.id);
  showWorking(context, turn, tool.name);
  const result = await (isOrdered ? carryOut(context, turn, description, run) : run());
  showWorking(context, turn, null);

  // The activity page tells of the vorl's own chat and projects.
  if (!turn.groupId) {
    recordCall(context, turn, 'tool', description.summary, {
      tool: tool.name,
      app: description.app,
      effect: description.effect,
      isError: result.isError ?? false,
      output: recordedOutput(context, turn.vorl.id, result.content),
    });
  }
  return callFromResult(call, result);
}

function showWorking({ bus }: CallContext, { vorl, task, groupId }: ToolTurn, tool: string | null): void {
  bus.emit({
    type: 'vorl.typing',
    vorlId: groupId ?? vorl.id,
    taskId: task?.id ?? null,
    delta: '',
    tool,
    ...(groupId && { authorId: vorl.id }),
  });
}

/** A tool's output as the activity page keeps it. */
export function recordedOutput({ vault }: CallContext, vorlId: string, output: string): string {
  return truncate(redact(output, vault.values(vorlId)), LONGEST_RECORDED_OUTPUT);
}

function block(
  context: CallContext,
  turn: ToolTurn,
  { call, tool, description }: CheckedCall,
  { reason, source }: Verdict,
): ToolCall {
  recordCall(context, turn, 'blocked', `Blocked: ${description.summary}`, {
    tool: tool.name,
    reason,
    source,
  });
  // The second brain knows what its owner said before, and a project may not.
  const told =
    source === 'review' && !knowsPrivate(context.store, turn) ? "They don't ask for this." : reason;
  return failedCall(call, `Blocked: ${told} Don't retry this action; adjust your plan or ask the owner.`);
}

function whyOnlyInProject(
  tool: string,
  { answering, recipients, chat }: ToolDescription,
  { source, reason }: Verdict,
): string {
  const isJudged = source === 'read' || source === 'review';
  if (isJudged && LASTING_TOOLS.has(tool)) return ASK_FIRST;
  if (source === 'read')
    return `Not done: others could learn something private from this. Try it without that, or ${IN_PROJECT}`;
  if (source === 'review') return `Not done: ${reason} Try it without that, or ${IN_PROJECT}`;
  if (answering) return `${NOT_SENT} You know the address, so don't ask for it: ${IN_PROJECT}`;
  if (recipients)
    return `${NOT_SENT} If you aren't sure of the address, ask them for it. Otherwise ${IN_PROJECT}`;
  if (chat)
    return `${NOT_SENT} If you aren't sure which chat they mean, ask them for its name. Otherwise ${IN_PROJECT}`;
  return "This action needs the owner's approval, so it must run inside a project. Use start_task.";
}

/** Runs a tool within its time and cleans what it says: no secrets, no folders of the owner, not too much. */
export async function runTool(
  context: CallContext,
  tool: Tool,
  input: JsonObject,
  turn: ToolTurn & { approved?: boolean },
  callId: string,
): Promise<ToolResult> {
  const { services, config } = context;
  const clean = (text: string, isError?: boolean) => {
    const masked = isError ? maskPaths(text, privatePaths(context, turn.vorl.id)) : text;
    const answer = { callId, name: tool.name, isError: isError ?? false, content: masked };
    const redacted = withoutSavedSecrets(context, turn.vorl.id, answer, JSON.stringify(input));
    const content = truncateMiddle(redacted, LONGEST_OUTPUT);
    return isError
      ? content
      : withoutCodesUnasked(context.store, turn, { callId, name: tool.name, isError: false, content });
  };
  try {
    const run = tool.run(input, { approved: false, ...turn, services, callId });
    const late = `${tool.name} timed out after ${Math.round(config.toolTimeoutMs / 1000)}s`;
    const result = await failAfter(config.toolTimeoutMs, run, late);
    if (result.isError && turn.signal.aborted) return CUT_OFF;
    const content = clean(result.content || '(no output)', result.isError);
    // Others may have written it.
    return { ...result, content: content.startsWith(APPROVED) ? `\n${content}` : content };
  } catch (error) {
    if (turn.signal.aborted) return CUT_OFF;
    return { content: clean(`Tool error: ${errorMessage(error)}`, true), isError: true };
  }
}
