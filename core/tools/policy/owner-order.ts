// The order behind a message that goes out unasked: what the owner wrote, what they added since, and what has been sent
// for it. It is good for one message to each of the people that it names.

import { type Clock, HOUR_MS, isRecent, MINUTE_MS } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { asSaid, withoutPasted, writtenBy } from '../../foundation/text/pasted.ts';
import { withoutLetter } from '../../foundation/vocabulary/cards/mail-preview.ts';
import { isCallChannel, isSlackChannel, isSlackThread } from '../../foundation/vocabulary/channels.ts';
import { withoutFiles } from '../../foundation/vocabulary/frames.ts';
import { quoteIn } from '../../foundation/vocabulary/message-data.ts';
import type { Approval, Message, Task, Vorl } from '../../foundation/vocabulary/records.ts';
import { signOfAddress } from '../payees.ts';
import { type ToolDescription, type ToolResult, undone } from '../tool.ts';
import { draftedFor, leavesOrder, passesItOn } from './follow-ups.ts';
import { introduce, knownAs, type Named, namesFor, noteTyped, noteWritten } from './known-people.ts';
import { isPronoun, orderedPeople, withoutText } from './orders.ts';
import { addressesIn } from './owner-words.ts';
import { withoutQuotes } from './requests.ts';
import { agreedTo, isSpoken, isYes, onlyFills } from './yes.ts';

/** A project can take a while, but "I'm late" isn't true any more the day after. */
export const LASTS_MS = 12 * HOUR_MS;
/** A message is ordered for now: whoever has it wait may have written below what it is to answer. */
const SENT_WITHIN_MS = 15 * MINUTE_MS;
const MOST_SINCE = 50;
const LAST_TALK = 12;
/** To read a question and answer it takes longer. */
const READING_MS = 4000;

const JUST_SENT =
  "That message is going out from elsewhere just now, so it wasn't sent a second time. Don't try again.";

export interface OwnersTurn {
  vorl: Vorl;
  task: Task | null;
  ownerMessage: Message | null;
}

interface Needs {
  readonly store: Store;
  readonly clock: Clock;
}

/** What the owner said after an order, and the vorl before that. */
interface Answer {
  text: string;
  question: string;
}

interface Order {
  message: Message;
  /** As the owner named them. */
  names: string[];
}

/**
 * Whom the owner ordered a message to be sent to that hasn't gone out yet, as they named them; "" for somebody whom they
 * left unnamed. Null without such an order.
 */
export function orderedNames(context: Needs, turn: OwnersTurn): string[] | null {
  const order = orderBehind(context, turn);
  const isOld = order && !isRecent(SENT_WITHIN_MS, order.message.createdAt, context.clock.now());
  if (!order || isOld || wasRefused(context, order) || wasCalledOff(context, turn, order)) return null;
  const { message, names } = order;
  const sent = [...sentFor(message), ...names.filter((name) => onTheWay.has(`${message.id} ${name}`))];
  return sent.length < names.length ? names.filter((name) => !sent.includes(name)) : null;
}

/** An order with those whom the owner's own words name for one message. */
export type Ordered = Omit<Order, 'names'> & { to: string[] };

/** The order behind a message. */
export function orderFor(store: Needs['store'], turn: OwnersTurn, call: ToolDescription): Ordered | null {
  const order = orderBehind({ store }, turn);
  if (!order) return null;
  return {
    ...order,
    to: namesIn(store, turn, order, call).filter((name) => order.message.text.includes(name)),
  };
}

/** Whether the owner ordered this message, and means the one who gets it. Of several, each would learn who the others are. */
export function isOrdered(context: Needs, turn: OwnersTurn, call: ToolDescription): boolean {
  const open = orderedNames(context, turn);
  const order = open && orderBehind(context, turn);
  const [name, ...others] = order ? namesFor(context.store, turn.vorl, namedIn(order), call) : [];
  return name !== undefined && others.length === 0 && open?.includes(name) === true;
}

const namesIn = (store: Needs['store'], { vorl }: OwnersTurn, order: Order, call: ToolDescription) =>
  namesFor(store, vorl, namedIn(order), call).filter((name) => name !== undefined);

const namedIn = ({ message, names }: Order): Named[] =>
  names.map((name) => ({
    name,
    words: withoutText(message.text),
    isHeard: isCallChannel(message.channel) || Boolean(message.data.voiceNote),
  }));

/**
 * Whether a vorl has put an address before its owner, in whatever it said or made: they may have typed it off, and a stranger may have
 * written it. It is theirs once they have allowed it on a card, or written there.
 */
export function wasTold(store: Needs['store'], address: string, before = '~'): boolean {
  const told = 'SELECT 1 FROM payee_sources WHERE ending = ? AND created_at < ?';
  if (!store.db.get(told, signOfAddress(address), before)) return false;
  const isAllowed = ({ details }: Approval) => addressesIn(withoutLetter(details)).includes(address);
  const isTheirs = (vorl: Vorl) =>
    knownAs(store, vorl, [address]).length > 0 || store.listApprovals(vorl.id, 'approved').some(isAllowed);
  return !store.listVorls().some(isTheirs);
}

/** What the card of a message says of whom the owner named, which is noted once they say yes to it. */
export async function introduction(
  context: Parameters<typeof introduce>[0],
  turn: OwnersTurn,
  call: ToolDescription,
) {
  const { store } = context;
  const asked = messageBehind(store, turn);
  if (!asked || call.effect !== 'communicate') return null;
  const names = draftedFor(asked.text).filter((name) => !isPronoun(name));
  const order = orderBehind({ store }, turn) ?? { message: asked, names };
  const open = namedIn(order).filter(({ name }) => !sentFor(order.message).includes(name));
  return introduce(context, turn.vorl, open, call, asked.createdAt);
}

/** What the owner said for what is being done: an order for a message, or else what is answered. */
export function wordsBehind(store: Needs['store'], turn: OwnersTurn): string {
  const { task, ownerMessage } = turn;
  const answers = task ? answersIn(store, task).map(({ text }) => text) : [];
  const asked = [ownerMessage?.text ?? requestOf(task), ...answers].join('\n');
  return orderBehind({ store }, turn)?.message.text ?? asked;
}

/** What a project is asked for whose idea its owner took up. Only the title stood there as what would be done. */
export const ideaTakenUp = (title: string, why: string): string =>
  `Yes, go ahead with your suggestion "${title}"${why && `: ${why}`}`;
const IDEA_TAKEN_UP = /^Yes, go ahead with your suggestion "(.*?)"(?::|$)/s;

/** What the owner asked a project for, without what a vorl wrote. */
export const requestOf = (task: Task | null | undefined): string => withoutPasted(writtenRequest(task));

/** The same without the title of an idea, which a vorl wrote, too. */
export const typedFor = (task: Task | null | undefined): string =>
  IDEA_TAKEN_UP.test(task?.ownerRequest ?? '') ? '' : requestOf(task);

/** All that the owner wrote for it, with what they pasted between ❝ and ❞. */
export const writtenFor = ({ ownerMessage, task }: Partial<OwnersTurn>): string =>
  ownerMessage ? writtenBy(ownerMessage) : writtenRequest(task);

function writtenRequest(task: Task | null | undefined): string {
  const request = withoutFiles(task?.ownerRequest ?? '');
  return IDEA_TAKEN_UP.exec(request)?.[1] ?? request;
}

/** To whom a message is on its way, for which order. */
const onTheWay = new Set<string>();

/**
 * Sends what was ordered or approved, and notes it with the order unless nothing went out. If the turn is cut off and
 * begins anew, the mail tools know what became of their first try. A chat doesn't, so there it is noted before.
 */
export async function carryOut(
  context: Needs,
  turn: OwnersTurn & { signal: AbortSignal; approved?: boolean },
  call: ToolDescription,
  send: () => Promise<ToolResult>,
): Promise<ToolResult> {
  const { store } = context;
  const order = orderBehind(context, turn);
  if (!order) return send();
  const { id } = order.message;
  const named = namesIn(store, turn, order, call);
  const open = orderedNames(context, turn) ?? [];
  const meant = named.filter((name) => open.includes(name));
  // Since it was judged, another project may have sent it.
  if (!turn.approved && meant.length < named.length) return undone(JUST_SENT);
  const ways = meant.map((name) => `${id} ${name}`);
  for (const way of ways) onTheWay.add(way);
  const note = (isSent: boolean) => {
    const message = store.getMessage(id);
    if (message?.kind !== 'text') return;
    const others = sentFor(message).filter((name) => !meant.includes(name));
    const sent = isSent ? [...others, ...meant] : others;
    store.updateMessage({ ...message, data: { ...message.data, sentFor: sent } });
  };
  if (call.chat !== undefined) note(true);
  const result = await send();
  for (const way of ways) onTheWay.delete(way);

  const isCutOff = turn.signal.aborted && result.isError;
  if (result.isUndone) note(false);
  else if (!isCutOff) note(true);
  if (!result.isError) {
    noteTyped(store, turn.vorl, named.flatMap(addressesIn), order.message.createdAt);
    noteWritten(store, turn.vorl, call, order.message.createdAt);
  }
  return result;
}

/**
 * As it is stored by now. Neither what a routine repeats, nor what was passed on, nor what a button stands for is an order
 * of the owner.
 */
function messageBehind(store: Needs['store'], { task, ownerMessage }: OwnersTurn): Message | null {
  if (task && task.origin !== 'owner') return null;
  const asked = store.getMessage((task ? task.originRef : ownerMessage?.id) ?? '');
  return asked?.role === 'owner' ? asSaid(asked) : null;
}

/** What the owner wrote last, if it orders a message. */
function orderBehind({ store }: Pick<Needs, 'store'>, turn: OwnersTurn): Order | null {
  const message = messageBehind(store, turn);
  // It is carried out there, and Slack doesn't tell who wrote a line that they paste.
  if (!message || message.data.answeredElsewhere || isSlackChannel(message.channel)) return null;
  if (turn.task && !answersIn(store, turn.task).every(({ text }) => leavesOrder(text))) return null;

  // "Tell her": the vorl may have spoken of somebody else since, or a mail have come. Nobody guesses, so a card asks.
  const names = orderedPeople(message.text, turn.vorl.name);
  return names && !names.some(isPronoun) ? { message, names } : null;
}

/** The message that the owner chose to answer. What was said since is about something else. */
const quotedBy = (store: Needs['store'], { data }: Message): Message | null =>
  store.getMessage(quoteIn(data)?.id ?? '');

/** What comes from cards, projects and public threads at any time may be a stranger's: no draft, and no question of the vorl's. */
const isTalk = ({ role, kind, taskId, channel }: Message): boolean =>
  role === 'vorl' && kind === 'text' && !taskId && !isSlackThread(channel);

/**
 * What "Yes" answers, and "it" means in "Send it to Ana": all that the vorl has said since its owner last spoke, in the same
 * place. Nothing where it asked more than one thing, or where the last came up just as they answered: they may mean the first.
 */
export function wordsBefore(store: Needs['store'], answer: Message): string {
  const { channel } = answer;
  // A notice may tell what the vorl noted beside its words.
  const talk = talkBefore(store, answer).filter(({ kind }) => kind !== 'notice');
  const quoted = quotedBy(store, answer);
  const since = quoted ? [quoted] : talk.slice(talk.findLastIndex(({ role }) => role === 'owner') + 1);
  const last = since.at(-1);
  if (!last || !isTalk(last) || last.channel !== channel) return '';
  const here = since.filter((message) => message.channel === channel && !onlyFills(message.text));
  const isHurried = !isCallChannel(channel) && isRecent(READING_MS, last.createdAt, answer.createdAt);
  if (since.length > 1 && isHurried) return '';
  if (here.filter(({ text }) => withoutQuotes(text).includes('?')).length > 1) return '';
  const said = here.filter(isTalk).map(heard).join('\n\n');
  const isHeard = isCallChannel(channel) || here.some(({ data }) => data.voiceReply);
  if (isHeard && !isSpoken(said)) return '';
  // Neither the chat nor a voice tells all that follows where code begins.
  return said.replace(/(```|~~~)[\s\S]*$/, '$1');
}

/** On a card, whichever project asked: the message mustn't go another way. */
const wasRefused = ({ store }: Pick<Needs, 'store'>, { message }: Order): boolean =>
  store
    .listVorls()
    .flatMap(({ id }) => store.listApprovals(id))
    .some(
      ({ status, effect, decidedAt }) =>
        status === 'denied' && effect === 'communicate' && String(decidedAt) >= message.createdAt,
    );

/** While the vorl was still at it. What they tell the same person then may be that they changed their mind. */
function wasCalledOff({ store }: Pick<Needs, 'store'>, turn: OwnersTurn, { names }: Order): boolean {
  const asked = messageBehind(store, turn);
  if (!asked) return false;
  const isSame = (name: string) => names.some((one) => one.toLowerCase() === name.toLowerCase());
  // What was ordered in a group is carried out from the vorl's own chat.
  return [asked.vorlId, turn.vorl.id].some((chat) => {
    const since = store.listMessagesAfter(chat, asked, { limit: MOST_SINCE }).map(asSaid);
    const said = since.filter(({ role, kind }) => role === 'owner' && kind === 'text');
    return said.some(({ text }) => !leavesOrder(text) || orderedPeople(text)?.some(isSame));
  });
}

/** Ends the order behind what the owner stopped. */
export function callOff(store: Needs['store'], turn: OwnersTurn): void {
  const order = orderBehind({ store }, turn);
  if (order?.message.kind !== 'text') return;
  const { message, names } = order;
  store.updateMessage({ ...message, data: { ...message.data, sentFor: names } });
}

export function answersIn(store: Needs['store'], { id }: Task): Answer[] {
  return store.cardsOfTask(id, 'question').flatMap(({ text, data }) => {
    const answer = withoutFiles(withoutPasted(String(data.answer ?? '')));
    // The vorl wrote what there was to choose.
    const isTheirs = isYes(answer) || [data.options ?? []].flat().length === 0;
    return answer ? [{ text: isTheirs ? answer : '', question: data.isGuess ? '' : text }] : [];
  });
}

/** What the vorl had just told its owner, where they ask for that to be passed on: "Send it to Ana" */
export function passedOn(store: Needs['store'], turn: OwnersTurn): string {
  const asked = messageBehind(store, turn);
  const told = asked ? wordsBefore(store, asked) : '';
  // "The flight is at 9:25. Shall I put it into your calendar?"
  return asked && passesItOn(`${asked.text}\n${agreedTo(asked.text, told)}`) ? told : '';
}

/** What stood last in the chat when its owner wrote that message, oldest first. */
export const talkBefore = (store: Needs['store'], { vorlId, createdAt }: Message): Message[] =>
  store.listMessages(vorlId, { before: createdAt, limit: LAST_TALK }).map(asSaid);

/** Nobody knows how much the owner heard of what they talked over, so it asks and offers nothing. */
const heard = ({ text, data }: Message): string => (data.talkedOver ? '' : text);

/** For whom something went out on the order of this message, as it names them. */
export const sentFor = ({ data }: Message): string[] =>
  Array.isArray(data.sentFor) ? data.sentFor.map(String) : [];
