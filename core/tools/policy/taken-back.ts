// An owner writes "Stop! Don't cancel it" or "Sorry, Thursday!" in the chat, and their project is at work already.

import type { Store } from '../../foundation/storage/store.ts';
import { asSaid, writtenBy } from '../../foundation/text/pasted.ts';
import { wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import type { Message, Task } from '../../foundation/vocabulary/records.ts';
import { isCourtesy, isMessage, mayBeAboutIt } from './follow-ups.ts';
import { callsBack } from './held-back.ts';
import { AND, NO } from './order-words.ts';
import { peopleIn } from './orders.ts';
import { answersIn, type OwnersTurn, requestOf } from './owner-order.ts';
import { ordersIn } from './owners-say.ts';
import { clausesOf, ownWordsOf, pointsBack, QUESTION, sentencesOf, withoutCourtesies } from './requests.ts';
import { BETWEEN_CLAUSES, ENDS_WORK, TIMES } from './routine-words.ts';
import { heardBefore } from './said-before.ts';
import { isOtherTime, speaksOnlyOf, tellingWords } from './telling-words.ts';

/** Longer texts are about more than a project. */
const LONGEST = 200;

/** All that was said since the owner ordered a project, or the one that it helps: there, and in the vorl's own chat. */
function talkSince(store: Store, task: Task | null): Message[] {
  const first = store.mainProjectOf(task);
  const asked = first?.origin === 'owner' ? store.getMessage(first.originRef ?? '') : null;
  const chats = first && asked ? new Set([asked.vorlId, first.vorlId]) : [];
  return [...chats]
    .flatMap((chat) => store.listMessagesAfter(chat, asked).map(asSaid))
    .sort((a, b) => a.createdAt.localeCompare(b.createdAt));
}

/** What the owner has written since they ordered a project that may take that back or change it; null if nothing does. */
export function takenBackBy(store: Store, { task }: Pick<OwnersTurn, 'task'>): Message | null {
  const about = tellingWords(requestOf(store.mainProjectOf(task)));
  const since = talkSince(store, task);
  const takesBack = ({ role, kind, text }: Message, at: number) => {
    if (role !== 'owner' || kind !== 'text' || !mayTakeBack(text)) return false;
    // "No" to "Anything else?" is about nothing of this.
    const question = since.slice(0, at).findLast((message) => message.role === 'vorl')?.text ?? '';
    const isAnswer = question.includes('?') && tellingWords(text).length === 0;
    return !isAnswer || tellingWords(question).some((word) => about.includes(word));
  };
  return since.findLast(takesBack) ?? null;
}

const mayTakeBack = (text: string): boolean => isOtherTime(text) || stops(text);

/** "Stop it!", "No, wait", "Never mind" */
const stops = (text: string): boolean =>
  sentencesOf(withoutCourtesies(text))
    .flatMap((sentence) => sentence.split(', '))
    .flatMap(clausesOf)
    .some(callsBack);

const isOwners = ({ role, kind }: Message) => role === 'owner' && kind === 'text';

/**
 * What may correct the order: "Sorry, Thursday!" Once the owner has ordered another project, they mean that, unless they speak of this
 * one. What a project asked them reaches it as their answer.
 */
export function correctionsFor(store: Store, task: Task): string[] {
  const talk = talkSince(store, task);
  const said = talk.filter(isOwners);
  const orders = store.listTasks(task.vorlId).map(({ originRef }) => originRef);
  const next = said.find(({ id }) => orders.includes(id))?.createdAt ?? '~';
  const answers = answersIn(store, task).map(({ text }) => text);
  const about = tellingWords(requestOf(task));
  const speaksOfIt = ({ id, text }: Message) =>
    !orders.includes(id) && tellingWords(text).some((word) => about.includes(word));
  const calls = store
    .listActivity({ vorlId: task.vorlId, since: task.createdAt })
    .filter(({ type, taskId }) => type === 'tool' && taskId === null);
  // "Add breakfast": the vorl has only nodded, since it has nothing to add it to.
  const isLeft = ({ text, createdAt }: Message) => {
    const until = said.find((other) => other.createdAt > createdAt)?.createdAt ?? '~';
    const isThen = (one: { createdAt: string }) => one.createdAt >= createdAt && one.createdAt < until;
    const isAnswered = talk.some((message) => message.role === 'vorl' && isThen(message));
    const isOrder =
      ordersIn(text).length > 0 || peopleIn(withoutCourtesies(text)) !== null || GOES_ON.test(text);
    return isOrder && isAnswered && !calls.some(isThen);
  };
  return (
    said
      .filter(({ text }) => text.length <= LONGEST && !answers.includes(text.trim()))
      .filter(({ text }) => !isMessage(text) && !isCourtesy(text))
      // "Eve comes on Thursday. Is that fine?", "Make it Friday"
      .filter((message) => {
        const heard = heardBefore(store, message);
        const isAbout = tellingWords(heard).some((word) => about.includes(word));
        return !heard.includes('?') || isAbout || speaksOfIt(message);
      })
      .filter(
        (message) =>
          speaksOfIt(message) ||
          (message.createdAt < next && (mayBeAboutIt(message.text) || isLeft(message))),
      )
      .map((message) => writtenBy(message).trim())
  );
}
/** "And compare it with gas" */
const GOES_ON = new RegExp(`^(?:${AND}|plus|en) `, 'i');

/**
 * Whether the owner ends a project, and can mean nothing else: neither have they spoken of other things since, nor did the
 * vorl ask them something. "Who sang that? Never mind" is about a song.
 */
export function surelyEnds(store: Store, task: Task, message: Message): boolean {
  const before = talkSince(store, task).filter(
    (other) => isOwners(other) && other.createdAt < message.createdAt,
  );
  const endings = endingsIn(task, message.text);
  return (
    // But not "Stop, without breakfast"
    endings.length > 0 &&
    !endings.includes(false) &&
    !sentencesOf(message.text).some((sentence) => QUESTION.test(sentence)) &&
    !heardBefore(store, message).includes('?') &&
    before.every(({ text }) => isCourtesy(text) || mayTakeBack(text))
  );
}

/** "Forget the eggs", after "Buy milk, eggs and bread": the rest is still wanted. */
function endsPart(request: string, ended: string): boolean {
  const [verb] = wordsOf(request);
  const named = tellingWords(ended).filter((word) => word !== verb);
  const others = request
    .split(BETWEEN_CLAUSES)
    .filter((part) => !tellingWords(part).some((word) => named.includes(word)))
    // "Find a hotel and book it"
    .filter((part) => tellingWords(part).length > 0 && !pointsBack(part));
  return named.length > 0 && others.length > 0;
}

const BEFORE_END = new RegExp(`^(?:${NO}|wait|warte)(?:\\W+|$)`, 'i');

/** Whether each clause of a text ends a project: "Stop! Don't cancel it", but not "Cancel my alarm" or "Don't book before 5" */
function endingsIn(task: Task, text: string): boolean[] {
  if (text.length > LONGEST || isMessage(text)) return [];
  const request = requestOf(task);
  const isEnd = (clause: string) => {
    const [verb = '', ...things] = wordsOf(inEnglish(clause));
    // "Cancel it" only repeats "Cancel my yoga class".
    const isRepeated = things.length > 0 && wordsOf(request).includes(verb);
    return (
      ENDS_WORK.test(clause) &&
      !isRepeated &&
      !things.some((word) => TIMES.test(word)) &&
      // "Don't book it yet", "Never mind the time"
      !/\b(?:yet|time)\b/i.test(clause) &&
      !endsPart(request, clause.replace(ENDS_WORK, '')) &&
      speaksOnlyOf(clause.replace(ENDS_WORK, ''), `${task.title} ${request} project task`)
    );
  };
  return ownWordsOf(text)
    .split('\n')
    .flatMap((sentence) => sentence.split(BETWEEN_CLAUSES))
    .map((clause) => withoutCourtesies(clause).replace(BEFORE_END, ''))
    .filter((clause) => /\p{L}/u.test(clause))
    .map(isEnd);
}
