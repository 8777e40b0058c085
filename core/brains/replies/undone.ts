// Holds what the owner asked for against what the vorl's tools did. Whatever else a brain says is its own: in a film a
// letter was sent, and a pilot is on it.

import { DAY_MS, HOUR_MS, timeAfter } from '../../foundation/clock.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import type { Activity, Task } from '../../foundation/vocabulary/records.ts';
import { ordersDeed } from '../../tools/policy/deeds.ts';
import { isGoAhead, mayBeAboutIt } from '../../tools/policy/follow-ups.ts';
import { forbidsSending } from '../../tools/policy/held-back.ts';
import { peopleIn } from '../../tools/policy/orders.ts';
import { says } from '../../tools/policy/requests.ts';
import { wantsItRegularly } from '../../tools/policy/routine-orders.ts';
import { agreedTo, isYes } from '../../tools/policy/yes.ts';
import { speaksOf, thingsIn } from '../../tools/spoken-of.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import type { RuntimeContext } from '../context.ts';
import { asksForAlarm } from './alarm-requests.ts';
import {
  asksForProject,
  asksForWork,
  asksToCall,
  asksToRemember,
  asksToWrite,
  asksWhetherSent,
  requests,
  wantsWords,
  writesDown,
} from './requests.ts';
import { ALARM_TOOLS, CHANGING_TOOLS, SENDING_TOOLS } from './telling-tools.ts';
import {
  callsSince,
  hasBegunProject,
  hasBegunWork,
  hasDoneOther,
  hasNoted,
  hasSetAlarm,
  hasSetRoutine,
  inOwnWords,
  ownerBefore,
  type TurnSoFar,
} from './turn-so-far.ts';

interface Undone {
  /** Told to the brain, once. */
  doIt: string;
  /** What the owner reads if it is still undone then. */
  denial: string;
}

const NOTHING_SENT: Undone = {
  doIt: "They told you to write to somebody, or ask whether you did, and nothing has been sent. If it should go out, call the tool that sends it now, or start_task. If something is missing, ask for it; if you can't, say so plainly. Never say that it's sent unless it is.",
  denial:
    "Nothing has been sent. Tell me who it is for (their email address, or the WhatsApp chat), and I'll send it. If your email or WhatsApp isn't connected yet, ask me to connect it.",
};
const NOT_STARTED: Undone = {
  doIt: "They want you to do something that nothing is running for: you haven't started a project. If it takes more than a few seconds (browsing, researching, making or changing something in one of their accounts), call start_task now with a self-contained goal that says what done looks like. If you can't do it, say so plainly. Never say you're on it, that it'll be ready soon, or that you'll ping them, unless you've really started it.",
  denial: "I haven't started on that yet. Tell me to go ahead and I'll start it now.",
};
const NOT_SET_UP: Undone = {
  doIt: "They want that at regular times, and no routine is set. Call create_routine now, with a title, instructions and a schedule. If they named no time, choose one and tell them. Never say that it's set up unless it is.",
  denial: "I haven't set that up yet. Tell me at what time you want it, and I'll try again.",
};
const NOT_DONE: Undone = {
  doIt: "They want something done, and none of your tools has done it. If one can, call it now; if it takes more than a moment, call start_task. If you can't do it, say so plainly. Never say that something is done unless a tool did it.",
  denial:
    "I haven't done that yet: nothing was changed in any app or account of yours. If I need one for it that isn't connected, ask me to connect it.",
};
const NOBODY_CALLED: Undone = {
  doIt: "They want somebody called, and you can't phone anybody. Tell them so, and that they should call themselves: at once if somebody is in danger.",
  denial: "I can't phone anybody, so nobody has been called. If it's urgent, please call them yourself now.",
};
const NOTHING_SENT_NOTE = 'Nothing was actually sent: no email or message went out from this project.';
/** "Send the power company my reading" may have gone out by a form. */
const NOBODY_WRITTEN_NOTE = 'No email or message went out from this project.';
const NOTHING_SET_NOTE = 'No alarm or reminder was actually set by this project.';

const NOTHING_DONE_NOTE =
  'Nothing was actually done: this project changed nothing in any app or account of yours.';

const LONGEST_QUESTION = 300;

/** "Noon it is!", in words. A longer reply that promises nothing is the answer: a letter, or why the sky is blue. */
const LONGEST_NOD = 12;

const SAYS_SO =
  /\b(?:done|sent|told|texted|e-?mailed|messaged|started|begun|on its way|will do|right away|sending|back to you|(?:I'll|I will|let me|I'm) (?:\w+ )?(?:look|check|find|search|research|see what|work|start|get|put together|tell|let \w+ know|send|text|write|mail|message|do it|remind|wake)(?:ing)?|(?:^\W*|I'm |right )on (?:it|that)(?=\W*$)|(?:one|a) (?:sec|second|moment|minute)|erledigt|wird gemacht|(?:mache|sage|schreibe|schicke) ich|geschickt|envoyé|je (?:vais|lui|m'en)|enviado|hecho|le (?:digo|aviso)|feito|vou)\b/i;

/** Nothing but a yes. */
const AGREES = /^\W*(?:sure|ok(?:ay)?|yes|of course|certainly|gladly|gerne|claro|bien sûr)\W*$/i;

/** Asks for nothing that is missing. */
const SMALL_TALK =
  /\b(?:how(?:'s| is| was| are| did)|else|wie (?:war|geht|läuft)|sonst noch|ça va|autre chose|qué tal|cómo (?:est|te|va)|algo más|como (?:est|foi|vai)|mais alguma)/i;

const ADMITS =
  /^\W*(?:no|nope|not yet|none|sorry|nein|non|não)\b(?! (?:problem|worries))|\bI (?:(?:ca|could|have|did|wo)n't|don't have|cannot|have not|did not)\b|\b(?:not|isn't|aren't) (?:\w+ )?(?:connected|set|sent|able)\b|\bno (?:alarm|timer|reminder)|\bich (?:kann|konnte|habe) [^.!?]{0,80}\bnicht\b|\bje n(?:e|'ai)\b|\bno (?:puedo|he|hay)\b|\bnão (?:posso|consigo|há)\b|\b(?:scam|fraud|phishing|careful|betrug|vorsicht|arnaque|attention|estafa|cuidado|burla|truffa|attenzione)\b/i;

/** Some brains write curly apostrophes. */
const plain = (reply: string) => reply.replaceAll('’', "'").trim();

/** What the owner asked for, or asks about, that nobody has done while the reply lets them think so. */
export function leftUndone(context: RuntimeContext, written: TurnSoFar, reply: string): Undone | null {
  const turn = inOwnWords(written);
  const { asked, projects } = turn;
  const text = plain(reply);
  if (admits(text)) return null;
  if (asksToCall(asked) && nods(text)) return NOBODY_CALLED;
  if (asksWhetherSent(asked))
    return callsBehind(context, turn, DAY_MS).some(isSending) || showsSent(context, turn)
      ? null
      : NOTHING_SENT;
  if (hasBegunProject(turn) || (wantsWords(asked) && !nods(text))) return null;
  // "Send it" is for the card that waits.
  if (isGoAhead(asked) && context.store.listApprovals(turn.vorl.id, 'pending').length > 0) return null;
  if (asksBack(text)) return null;
  if (ordersMessage(context, turn)) {
    // "Text Mum happy birthday on the 11th"
    const isToCome = hasSetRoutine(turn);
    // "I already sent him that."
    const isSent = IS_OLD.test(text) && callsBehind(context, turn, DAY_MS).some(isSending);
    return isToCome || isSent || isWritten([asked], callsBehind(context, turn)) ? null : NOTHING_SENT;
  }
  if (asksForProject(asked)) return NOT_STARTED;
  const wish = wishBehind(context, turn);
  if (ordersDeed(wish)) return isUnderWay(context, turn, wish, text) ? null : NOT_DONE;
  const [lastWords = ''] = /[^.!?…\n]*[.!\s]*$/.exec(beforeQuestion(text).told) ?? [];
  const isPromised = SAYS_SO.test(lastWords) || AGREES.test(text);
  // "Remember that I run every morning"
  if (isPromised && wantsItRegularly(asked) && !asksForAlarm(asked) && !asksToRemember(asked))
    return hasSetAlarm(turn) || hasNoted(turn) || hasDoneOther(turn) ? null : NOT_SET_UP;
  if (isPromised && asksForWork(asked)) {
    const isWorking =
      hasBegunWork(turn) || projects.length > 0 || callsBehind(context, turn).some(hasChanged);
    return isWorking ? null : NOT_STARTED;
  }
  return null;
}

/** "I can't send it", "No, there is none", "Careful, that's a scam" */
export const admits = (reply: string) => ADMITS.test(plain(reply));

/** Whether a reply could pass for having done it. */
export const nods = (reply: string) => wordsOf(reply).length <= LONGEST_NOD || SAYS_SO.test(plain(reply));

/** Whether the owner's message completes what they asked for before: "When?" "At five" */
export const answersQuestion = ({ said, asked }: TurnSoFar) =>
  said.at(-1)?.trim().endsWith('?') === true && mayBeAboutIt(asked) && !forbidsSending(asked);

/** What the owner wants, which an answer or a yes only completes: "Lock the door", "Which one?", "The front door" */
function wishBehind(context: RuntimeContext, turn: TurnSoFar): string {
  const { asked, said } = turn;
  const offer = agreedTo(asked, said.at(-1) ?? '')
    .replace(OFFERS, '')
    .replace('?', '');
  if (offer) return offer;
  const completes = answersQuestion(turn) || isGoAhead(asked);
  return (completes && ownerBefore(context, turn).at(-1)?.text) || asked;
}

/** Whether a tool did it or a project is at it, or it was so already, or all of it takes place in a text or a game. */
function isUnderWay(context: RuntimeContext, turn: TurnSoFar, wish: string, reply: string): boolean {
  const { asked, said, projects } = turn;
  const isOlder = wish !== asked;
  return (
    callsBehind(context, turn, isOlder ? HOUR_MS : 0).some(isBehind(wish)) ||
    projects.some(({ title, goal }) => speaksOf(thingsIn(wish), `${title} ${goal}`)) ||
    (IS_OLD.test(reply) && callsBehind(context, turn, DAY_MS).some(showsState)) ||
    (said.at(-1)?.includes('\n') === true && /\n|: /.test(reply)) ||
    ownerBefore(context, turn).some(({ text }) => plays(text))
  );
}

/** "Shall I lock the front door?" */
const OFFERS = /^.*?(?:(?:shall|should|can|may) I|(?:want|like) me to) /i;

/** In a game, doors are locked with words. */
const plays = says(
  "play an?|(?:let's|can we|want to) play|pretend|role-?play\\p{L}*|text adventure|you(?:'re| are) an?|rollenspiel|spielen wir|lass uns .*spielen|jouons|juguemos|giochiamo|vamos jogar",
);

/** "It's already off", "I sent it a minute ago" */
const IS_OLD = /(?<!\p{L})(?:already|still|ago|schon|bereits|noch|déjà|ya|già|já|al)(?!\p{L})/iu;

function ordersMessage(context: RuntimeContext, turn: TurnSoFar): boolean {
  const { asked, said } = turn;
  if (asksToWrite(asked)) return true;
  if (!answersQuestion(turn) && !isGoAhead(asked)) return false;
  const before = ownerBefore(context, turn).at(-1)?.text ?? '';
  const offer = agreedTo(asked, said.at(-1) ?? '').replace(OFFERS, '');
  return [before, offer].flatMap(requests).some((order) => peopleIn(order));
}

/** "Sure! How late will you be?", but not "It's locked. Is there much traffic?" or "Sure! How was your day?" */
export function asksBack(reply: string): boolean {
  const { told, question } = beforeQuestion(plain(reply));
  return (
    question !== '' &&
    !SMALL_TALK.test(question) &&
    !SAYS_SO.test(told) &&
    !IS_SO.test(told.slice(-LONGEST_CLAIM))
  );
}

const LONGEST_CLAIM = 60;
/** "Booked.", "It's open!", "Alles bezahlt." */
const IS_SO =
  /(?:(?<!inde)ed|paid|bought|shut|on|off|open|set|(?<!\p{L})\p{L}*ge\p{L}+(?:t|en)|bezahlt|aus|zu|auf|ée?|[aiu]d[oa]s?)[.!]\s*$/iu;

function beforeQuestion(text: string): { told: string; question: string } {
  const question = /[^.!?\n]*\?\W*$/.exec(text.slice(-LONGEST_QUESTION))?.[0] ?? '';
  return { told: text.slice(0, text.length - question.length), question };
}

/** Whether the chat shows, however long ago, that something went to whom they ask about. */
function showsSent({ store }: RuntimeContext, { vorl, asked }: TurnSoFar): boolean {
  const words = wordsOf(asked);
  const cards = (['mail', 'notice'] as const).flatMap((kind) => store.findMessages(vorl.id, { kind }));
  const addressees = cards
    .flatMap(({ text }) => SENT.exec(text)?.[1] ?? [])
    .map((name) => wordsOf(name).filter((word) => word.length > 2));
  const isNamed = addressees.some((names) => names.some((name) => words.includes(name)));
  return isNamed || (addressees.length > 0 && words.length < 5);
}

const SENT = /^(?:Replied|Sent|WhatsApp) to ([^—:]*)/;

function callsBehind({ store, clock }: RuntimeContext, { vorl, messages }: TurnSoFar, ago = 0): Activity[] {
  const asked = messages[0] ? new Date(messages[0].createdAt) : clock.now();
  return callsSince(store, vorl.id, timeAfter(asked, -ago));
}

/** Whether a message went out, or what an order such as "Write a guide to Vienna" is about stands somewhere else. */
const isWritten = (asked: string[], done: Activity[]): boolean =>
  done.some(isSending) || (asked.filter(asksToWrite).every(writesDown) && done.some(leavesText));

/** A project's last words, with a note for each thing that it was asked to do and nobody did. */
export function withMissingWork({ store }: Pick<RuntimeContext, 'store'>, task: Task, text: string): string {
  const { vorlId, originRef, ownerRequest, goal, createdAt } = task;
  const done = callsSince(store, vorlId, store.getMessage(originRef ?? '')?.createdAt ?? createdAt);
  const asked = [ownerRequest ?? '', goal];
  const isOwners = store.listApprovals(vorlId, 'done_by_owner').some(({ taskId }) => taskId === task.id);
  const wish = ownerRequest && !isYes(ownerRequest) ? ownerRequest : goal;
  const isOnSite = store
    .listApprovals(vorlId, 'approved')
    .some(({ taskId, tool }) => taskId === task.id && /^browser_(?:click|type)$/.test(tool));
  const notes = [
    asked.some(asksToWrite) &&
      !isWritten(asked, done) &&
      (isOnSite ? NOBODY_WRITTEN_NOTE : NOTHING_SENT_NOTE),
    asked.some(asksForAlarm) &&
      !done.some(({ data }) => ALARM_TOOLS.has(String(data.tool))) &&
      NOTHING_SET_NOTE,
    ordersDeed(wish) && !isOwners && !admits(text) && !done.some(isBehind(wish)) && NOTHING_DONE_NOTE,
  ];
  return [text.trimEnd(), ...notes].filter(Boolean).join('\n\n');
}

const hasChanged = ({ data }: Activity) =>
  CHANGING_TOOLS.has(String(data.tool)) || !['read', 'owner'].includes(String(data.effect));
/** "Add milk to my shopping list" may only take a note. */
const isBehind = (wish: string) => (call: Activity) =>
  hasChanged(call) || (call.data.tool === ('remember' satisfies ToolName) && KEEPS.test(wish));
const KEEPS = /list|note|notiz|zettel|lijst/i;
const showsState = (call: Activity) => hasChanged(call) || String(call.data.tool).includes('__');
const leavesText = (call: Activity) => hasChanged(call) || call.data.tool === ('hand_in' satisfies ToolName);
const isSending = ({ data }: Activity) =>
  SENDING_TOOLS.has(String(data.tool)) || data.effect === 'communicate';
