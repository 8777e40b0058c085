// Whether a brain's call makes sense, and what the owner's rules, words and reviewer make of it.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { holdsPasted, writtenBy } from '../foundation/text/pasted.ts';
import { isPrivateHostname } from '../foundation/text/private-hosts.ts';
import { bankAccountsIn, redact } from '../foundation/text/sensitive-data.ts';
import { siteOf } from '../foundation/text/sites.ts';
import { domainOf, stableStringify, truncate } from '../foundation/text/text.ts';
import type { ActivityData, ActivityType } from '../foundation/vocabulary/activity.ts';
import type { Approval, JsonObject, ModelToolCall, Rule, Task } from '../foundation/vocabulary/records.ts';
import { allowedIn, isWanted, knowsOwner, stepsAllowed } from './chosen-sites.ts';
import { codeRemark } from './codes-asked-for.ts';
import type { CallContext } from './context.ts';
import { wasDone } from './done-before.ts';
import { tellsStranger } from './filled-in.ts';
import { isGreatHost } from './great-sites.ts';
import { hearsOnlyOwner, knowsPrivate, noteTold, placeBehind } from './knows-private.ts';
import { LISTED, whyListedMatters } from './listed-on-page.ts';
import { losesText } from './lost-text.ts';
import { hasLogin, isEverybodys, isFound, isFrontPage, usesLogin } from './made-up-addresses.ts';
import { inOwnersWords } from './ordered-messages.ts';
import { NEW_PLACE, whyPlaceMatters } from './places-allowed.ts';
import { decideWithGuardian, type PolicyDecision, type PolicyInput } from './policy/decide.ts';
import { introduction, isOrdered, passedOn, wordsBehind, writtenFor } from './policy/owner-order.ts';
import { addressesIn } from './policy/owner-words.ts';
import { saidFor } from './policy/owners-say.ts';
import { AutoReviewer } from './policy/reviewer.ts';
import {
  ordersAlarm,
  ordersRoutine,
  inOwnersWords as routineInOwnersWords,
} from './policy/routine-orders.ts';
import { saidSinceYes } from './policy/said-since.ts';
import { wishToSee } from './policy/shown-first.ts';
import { fillsApps, LASTING_TOOLS, leavesHome, ON_ORDER_TOOLS, visitsSites } from './policy/tables.ts';
import { takenBackBy } from './policy/taken-back.ts';
import { addressesInApps, asksStranger, carriedBy, namesStranger } from './private-words.ts';
import { ToolRegistry } from './registry.ts';
import { isAllowedThere, isNamed, isSaid, LED, mayChange } from './spoken-of.ts';
import { isTheirs, mayLookAround, ONE_OF_MANY } from './told-strangers.ts';
import { routineBehind, type Tool, type ToolDescription, type ToolTurn } from './tool.ts';
import type { ToolName } from './tool-names.ts';
import { leadsElsewhere, signedByVorl } from './unread-mail.ts';
import { appBehind, hasRead, Read, readLately } from './what-was-read.ts';

export interface BrainTurn extends ToolTurn {
  /** Kelvo makes the calls itself, by the owner's words alone: what was read has no say in them. */
  isOwners?: boolean;
}

/** A call that makes sense: its input is checked, with defaults filled in. */
export interface CheckedCall {
  call: ModelToolCall;
  tool: Tool;
  description: ToolDescription;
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
const CARRIES_PRIVATE =
  'This may hold something from your mail, your files or another private text, and others would see it.';
export const GIVE_FRONT_PAGE = 'Give only the front page of that site, such as https://www.shop.example.';

/** Kelvo's own look at a page is kept from there. */
export const LEADS_HOME =
  "This page could send the app on to a device in your home, such as your router. If you know the page, that's fine.";

const SWITCHES =
  'This is a device in your home, and its address may switch something. Somebody else may have written it.';

const NEW_LOOK =
  'This may tell others something from your mail or files. If you allow it, I go on with such looks there, also with other words.';

const THEIR_LINK = `Somebody else wrote this link. Opening it may confirm something, or tell them that you got it. ${ONE_OF_MANY}`;

const THEIR_FORM =
  'The site would learn this about you. If you allow it, I also look around there for this project, and ask again before I write more.';

const NOT_CHOSEN =
  "I'm not sure that you want this done with your account there. If you allow it, I go on there for this project, and still ask before I buy, send or delete anything.";

const NOT_WANTED =
  "You didn't mention this site. If you allow it, I sign in and look around there for this project, and still ask before I change anything.";

const NOT_SPOKEN_OF = "I'm not sure that you asked for this.";

const GOES_ON = ' If you allow it, I make more such changes there for this project.';

/** Here, too. */
export const LOSES_TEXT = 'This replaces a text in your app, and what it leaves out is gone.';

const LONGEST_QUOTE = 100;

const AGAIN = 'I have done just this before for the same order, and it went through.';

const LEADS_ELSEWHERE =
  'This holds an address, a link or a number that you neither wrote nor allowed in an email before.';

/** After a yes to such a card, a project may do more of the same. */
export const GOOD_FOR_MORE: ReadonlySet<string> = new Set([
  NOT_SPOKEN_OF + GOES_ON,
  LED + GOES_ON,
  NEW_PLACE,
  LISTED,
  NEW_LOOK,
  THEIR_LINK,
  ONE_OF_MANY,
  THEIR_FORM,
]);

/** Why a stranger would learn something that only the owner and their vorl know. */
export const TELLS_STRANGERS: ReadonlySet<string> = new Set([
  CARRIES_PRIVATE,
  ONE_OF_MANY,
  THEIR_FORM,
  THEIR_LINK,
]);

/** How the answers to calls begin that no tool could have run. */
export const MADE_NO_SENSE = /^(?:Unknown tool|The tool arguments were not valid|Invalid input for)\b/;

/** The call as it can be judged, or why it can't. */
export async function checkCall(
  context: CallContext,
  { vorl, task, ownerMessage, session, mode }: ToolTurn,
  call: ModelToolCall,
): Promise<CheckedCall | string> {
  const tool = await context.registry.lookup(vorl.id, call.name, session);
  const offered = tool?.sessions.includes(session) && !(tool.activeOnly && mode === 'background');
  if (!tool || !offered) return `Unknown tool "${call.name}".`;
  if (call.parseError !== undefined) {
    return 'The tool arguments were not valid JSON. Re-issue the call with valid JSON.';
  }
  const input = ToolRegistry.validate(tool, call.input);
  if (!input.ok) return input.error;

  const description = await ToolRegistry.describe(tool, input.value, {
    services: context.services,
    vorl,
    task,
    ownerMessage,
  });
  return description.problem ?? { call: { ...call, input: input.value }, tool, description };
}

/**
 * The policy's word. In a project the reviewer has the last one where the policy leaves it to a review, and nothing
 * private leaves the house unasked, not even in an address.
 */
export async function judgeCall(
  context: CallContext,
  turn: BrainTurn,
  checked: CheckedCall,
): Promise<Verdict> {
  const { vorl, task, signal } = turn;
  const { call, tool, description } = checked;
  const { effect, summary } = description;
  if (task && !knowsPrivate(context.store, turn)) noteWordsTold(context.store, task, checked);
  // Who was never told a password would learn it from a search that isn't allowed.
  const isLook = effect === 'read' && !knowsPrivate(context.store, turn);
  const about = { input: call.input, savedSecrets: isLook ? [] : context.vault.values(vorl.id) };
  // Read for each call: the owner may have made one while the call before it ran.
  const rules = context.store.listRules(vorl.id);
  const asked = policyInput(context, turn, rules, checked);
  const guardian = context.family.ruleFor(description);
  let decision = decideWithGuardian(asked, guardian);
  const since = /^(?:run|review)$/.test(decision.action)
    ? saidSinceYes(context.store, turn, description)
    : [];
  const reviewed = async (input?: JsonObject): Promise<Verdict> => {
    const { verdict, reason, ...scores } = await context.reviewer.review({
      ...about,
      ...(input && { input }),
      vorl,
      task,
      said: saidFor(context.store, turn),
      allowed: stepsAllowed(context.store, turn),
      since,
      rules,
      tool,
      description,
      level: decision.level,
      signal,
    });
    if (!signal.aborted) {
      const facts = { tool: tool.name, verdict, reason, ...scores };
      recordCall(context, turn, 'review', `Auto-review: ${verdict} — ${summary}`, facts);
    }
    if (verdict === 'proceed') return { ...decision, action: 'run', ...(input && { input }) };
    return { action: verdict, reason: reason || decision.reason, source: 'review' };
  };
  const isOnce =
    /^(?:communicate|purchase)$/.test(effect) || (effect !== 'read' && description.owners?.places);
  const isAgain = isOnce && task && placeBehind(tool.name) && wasDone(context.store, task, call);
  const letsIn = (input: JsonObject) =>
    (effect === 'communicate' || fillsApps(placeOf(checked), effect)) &&
    codeRemark(context.store, turn, { ...call, input }, description);
  if (!/^(?:block|handoff)$/.test(decision.action) && (isAgain || letsIn(call.input)))
    return { action: 'ask', reason: isAgain ? AGAIN : CARRIES_PRIVATE, source: 'read' };
  if (decision.source === 'request') {
    const input = await inOwnersWords(context, turn, call.input, description);
    const found = input && AutoReviewer.checks({ ...about, effect, input });
    if (found) return { action: found.verdict, reason: found.reason, source: 'review' };
    if (input && letsIn(input)) return { action: 'ask', reason: CARRIES_PRIVATE, source: 'read' };
    if (input) return since.length > 0 ? reviewed(input) : { ...decision, input };
    decision = decideWithGuardian({ ...asked, isOrdered: false }, guardian);
  }
  const whom = decision.action === 'ask' && (await introduction(context, turn, description));
  if (whom) return { ...decision, reason: whom.reason, source: 'request' };
  if (decision.action === 'run' && leavesHome(placeOf(checked), effect)) {
    const found = AutoReviewer.checks({ ...about, effect });
    if (found) return { action: found.verdict, reason: found.reason, source: 'review' };
  }
  if (decision.action === 'run' || decision.action === 'review') {
    const reason =
      whyReadingMatters(context, turn, checked) ??
      whySiteMatters(context, turn, checked) ??
      whyWordsSinceMatter(context, turn, checked);
    if (reason) return { action: 'ask', reason, source: 'read' };
  }
  const isRoutine = tool.name === ('create_routine' satisfies ToolName) && decision.action === 'run';
  const routine = isRoutine && routineInOwnersWords(context.store, turn, call.input);
  if (isRoutine && !routine) return { action: 'ask', reason: NOT_ORDERED, source: 'read' };
  const isFree = /^(?:run|review)$/.test(decision.action);
  const isUnread = isFree && decision.source === 'rule' && description.recipients;
  // "Always" was said of the weather, and what else stands in the mail nobody reads first.
  if (isUnread && knowsPrivate(context.store, turn))
    return { action: 'ask', reason: CARRIES_PRIVATE, source: 'read' };
  // On the owner's other computer there may only be the mailbox at work.
  if (isUnread && description.newFrom)
    return { action: 'ask', reason: `This would go out from ${description.newFrom}.`, source: 'read' };
  if (isUnread && leadsElsewhere(context.store, turn, call.input))
    return { action: 'ask', reason: LEADS_ELSEWHERE, source: 'read' };
  const written = isUnread ? signedByVorl(context.store, turn, call.input) : routine || undefined;
  const isDoubted =
    (isUnread && since.length > 0) ||
    (isFree && LASTING_TOOLS.has(tool.name) && !turn.isOwners && !isSurelyMeant(context, turn, checked));
  if (isDoubted || (decision.action === 'review' && task)) return reviewed(written);
  return { ...decision, ...(written && { input: written }) };
}

function noteWordsTold(store: Store, task: Task, checked: CheckedCall): void {
  const { effect, pin = '' } = checked.description;
  const { query, url, text, also } = checked.call.input;
  if (!visitsSites(placeOf(checked), effect)) return;
  const page = String(url ?? pin);
  // An address that it found tells its site nothing new.
  const link = isFrontPage(page) || isFound(page, readLately(store, task)) ? '' : url;
  const isStrangers = page !== '' && !isEverybodys(page);
  noteTold(store, task, siteOf(page), stableStringify([query, text, also, link]), isStrangers);
}

/** Whether the owner's words ask for what is to last, or nobody else can have asked for it. */
const isSurelyMeant = (
  { store }: CallContext,
  turn: BrainTurn,
  { call, description }: CheckedCall,
): boolean =>
  call.name === ('set_alarm' satisfies ToolName)
    ? ordersAlarm(store, turn) && description.isSaid === true
    : !ON_ORDER_TOOLS.has(call.name) && !hasRead(store, turn.task) && !holdsPasted(writtenFor(turn));

/** Why the owner is asked before the vorl signs in: a stranger may have led it into their account. */
function whySiteMatters(
  { store }: CallContext,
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
function whyWordsSinceMatter(
  { store }: CallContext,
  turn: ToolTurn,
  { description }: CheckedCall,
): string | null {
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

/** Why the owner is asked because of what the vorl has read: it may have been talked into this, or give it away. */
function whyReadingMatters({ store }: CallContext, turn: BrainTurn, checked: CheckedCall): string | null {
  const { replaces, owners } = checked.description;
  if (replaces && losesText(store, turn, replaces)) return LOSES_TEXT;
  // In an app, a yes is good for no other thing.
  const more = owners?.places ? '' : GOES_ON;
  const aboutChange =
    (isLed(store, turn, checked) && LED + more) ||
    // A standing yes saves questions about what they order, and orders nothing.
    (!mayChange(store, turn, checked) && NOT_SPOKEN_OF + more) ||
    whyPlaceMatters(store, turn, checked);
  if (aboutChange) {
    const aboutList = whyListedMatters(store, turn, checked.call.input, checked);
    return aboutList === undefined ? aboutChange : aboutList;
  }
  if (!ON_ORDER_TOOLS.has(checked.tool.name)) {
    const reason = whatOthersLearn(store, turn, checked);
    return reason && !wasAllowed(store, turn, checked) ? reason : null;
  }
  return turn.isOwners || ordersRoutine(store, turn, checked.call.input) ? null : NOT_ORDERED;
}

/** Whether what others wrote elsewhere may have given a project the idea to change something here, or what it says. */
function isLed(store: Store, turn: ToolTurn, { call, tool, description }: CheckedCall): boolean {
  const { app, owners, effect } = description;
  if (!owners || owners.staysHome || effect !== 'modify') return false;
  if (hearsOnlyOwner(store, turn, placeBehind(tool.name))) return false;
  const isTheirs = owners.isNew && isNamed(store, turn, app) && isSaid(store, turn, call.input);
  return !isTheirs && !isAllowedThere(store, turn, description);
}

/** Whether the owner has allowed just this look before: a routine takes the same at each run. */
const wasAllowed = (store: Store, turn: ToolTurn, { call, tool, description }: CheckedCall): boolean =>
  description.effect === 'read' &&
  allowedIn(store, turn, true).some(
    ({ tool: name, details }) => name === tool.name && details === stableStringify(call.input),
  );

/** What the owner is told of what others would learn from a call; null where that is nothing new. */
function whatOthersLearn(store: Store, turn: BrainTurn, checked: CheckedCall): string | null {
  const { pin, alsoTold = [] } = checked.description;
  const isNameless = (site: string) => domainOf(site) === '' && knowsPrivate(store, turn);
  if (!alsoTold.every((site) => !isNameless(site) && mayLookAround(store, site, turn)))
    return checked.call.input.text ? THEIR_FORM : ONE_OF_MANY;
  for (const page of [...alsoTold, pin]) {
    const reason = whatPageLearns(store, turn, {
      ...checked,
      description: { ...checked.description, pin: page },
    });
    if (reason) return reason;
  }
  return null;
}

function whatPageLearns(store: Store, turn: BrainTurn, checked: CheckedCall): string | null {
  const { call, tool, description } = checked;
  const { effect, pin: page, recipients, typedInto, isSign, opens = [], asksFor = [] } = description;
  const place = placeOf(checked);
  const app = appBehind(tool.name);
  const to = app ?? recipients ?? (typedInto === 'text' ? ['anybody'] : undefined);
  if (visitsSites(place, effect)) {
    if (opens.some((site) => !isGreatHost(site) && !knowsOwner(store, turn, site))) return LEADS_HOME;
    if (asksStranger(store, turn, asksFor)) return CARRIES_PRIVATE;
    if (mayTellBot(store, turn, checked)) return NEW_LOOK;
    const { url, target, text = typedInto ? target : '' } = call.input;
    // What a search opens by itself, it weighs by itself, and "plan.md" is no page to an app.
    const isShown = tool.name === ('connect_account' satisfies ToolName);
    const inBrowser = place === 'browser';
    const isOpened = !isShown && (inBrowser || (!app && typeof url === 'string'));
    const site = domainOf(String(url));
    if (isOpened && url && isPrivateHostname(site) && !isTheirs(store, site, turn)) return SWITCHES;
    // A project can't tell what it doesn't know, and might learn it from what it isn't allowed.
    const mayLook = !knowsPrivate(store, turn) && effect === 'read' && !app && !typedInto;
    const carried = mayLook ? null : carriedBy(store, call.input, { ...turn, to, page, isOpened, inBrowser });
    if (carried === 'code') return CARRIES_PRIVATE;
    // There the vorl is signed in: a site may let in whoever is named, or pay them.
    const isTold = carried || (inBrowser && namesStranger(store, call.input, turn, peopleIn(call.input)));
    if (isTold && !app && effect === 'read' && typeof url === 'string') {
      if (isShown) return GIVE_FRONT_PAGE;
      const letters = readLately(store, turn.task).filter(({ author }) => author === 'letter');
      const isSent = [new Read(writtenFor(turn)), ...letters].some(({ links }) => links.has(url));
      return !isFrontPage(url) && isSent ? THEIR_LINK : ONE_OF_MANY;
    }
    if (isSign) return ONE_OF_MANY;
    const texts = [text, ...[call.input.also ?? []].flat().map((field) => Object(field).text)];
    if (page && texts.some((one) => tellsStranger(store, page, String(one), turn, typedInto)))
      return THEIR_FORM;
    return isTold ? CARRIES_PRIVATE : null;
  }
  const order = wordsBehind(store, turn);
  const asked = { ...turn, to, shown: passedOn(store, turn) };
  if (fillsApps(place, effect)) {
    const isTold =
      namesStranger(store, call.input, { ...asked, order }, addressesInApps) ||
      carriedBy(store, call.input, asked);
    return isTold ? CARRIES_PRIVATE : null;
  }
  if (effect !== 'communicate') return null;
  const { id: _, ...words } = call.input;
  return carriedBy(store, app ? call.input : words, { ...asked, order }) ? CARRIES_PRIVATE : null;
}

/**
 * Whether others may have had a say in a look in an app, which then holds more than the owner's words and one thing out of that app:
 * somebody's bot may hear it. To have allowed one that differs in no more than one thing is enough.
 */
function mayTellBot(store: Store, turn: BrainTurn, { tool, description }: CheckedCall): boolean {
  const { effect, looksFor = [] } = description;
  const given = looksFor.filter(({ text }) => !isSaid(store, turn, { text }));
  const [first] = given;
  if (effect !== 'read' || !first) return false;
  const isInHouse = first.isTold || hearsOnlyOwner(store, turn, placeBehind(tool.name));
  const isNew =
    ({ details }: Approval) =>
    ({ text }: { text: string }) =>
      ![`: ${text}\n`, `: ${text} (`, `"${text}"`].some((shown) => `${details}\n`.includes(shown));
  const allowed = store.listApprovals(turn.vorl.id, 'approved').filter((card) => card.tool === tool.name);
  return (given.length > 1 || !isInHouse) && !allowed.some((card) => given.filter(isNew(card)).length < 2);
}

/**
 * Mail addresses, also those that are written as codes, as in the address of a page, and where money could go; and in the field
 * for it a phone number, to which a site may send its codes.
 */
function peopleIn({ target, also }: JsonObject): (text: string) => string[] {
  const isPhone = PHONE.test(stableStringify([target, also]));
  return (text) => {
    const opened = openedText(text);
    const numbers = isPhone ? (opened.match(/\d[\d ()./-]{5,}\d/g) ?? []) : [];
    return [
      ...addressesIn(opened),
      ...bankAccountsIn(opened),
      ...numbers.map((number) => number.replace(/\D/g, '').slice(-7)),
    ];
  };
}

const PHONE = /phone|mobile|mobil|handy|telefon|teléfono|móvil|celular|portable|cellulare/i;

/** The app as the policy knows it. One that was added by hand may call itself "mail", like Kelvo's own. */
const placeOf = ({ tool, description }: CheckedCall): string =>
  appBehind(tool.name) ? tool.name : description.app;

function policyInput(
  context: CallContext,
  turn: ToolTurn,
  rules: Rule[],
  { tool, description }: CheckedCall,
): PolicyInput {
  const { app, effect, recipients, asksEachTime } = description;
  return {
    tool: tool.name,
    app,
    effect,
    mode: turn.mode,
    rules,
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
