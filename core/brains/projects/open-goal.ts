// What a project is asked for in place of the goal that a brain wrote for it. That brain mostly has letters in view, and could
// hide one in any words. Its owner's own words hide nothing, so who reads only them may look anywhere.

import { MINUTE_MS, timeAfter } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { codesIn, codesToldIn } from '../../foundation/text/codes.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import type { Message, Task } from '../../foundation/vocabulary/records.ts';
import { bitsOf, topicOf } from '../../tools/everyday-topics.ts';
import { knowsPrivate } from '../../tools/knows-private.ts';
import { knownOf } from '../../tools/owners-texts.ts';
import { LONGEST_ORDER } from '../../tools/policy/orders.ts';
import { LASTS_MS, wordsBefore } from '../../tools/policy/owner-order.ts';
import { sentencesOf, withoutCourtesies } from '../../tools/policy/requests.ts';
import { tellingWords } from '../../tools/policy/routine-orders.ts';
import { BETWEEN_CLAUSES, TELLS } from '../../tools/policy/routine-words.ts';
import { askedIn, isYes } from '../../tools/policy/yes.ts';
import { codesAnswered } from '../../tools/told-in-private.ts';
import { mayBeginOpen } from '../../tools/told-strangers.ts';
import { readLately } from '../../tools/what-was-read.ts';

/** A project that knows private things hands on at once, or the moment could tell something. */
const HANDS_ON_MS = 30 * MINUTE_MS;
/** In bits: that one more project begins for a message. */
const ANOTHER = 2;
/** In words: an answer that is unclear without its question. */
const SHORT = 4;
/** So many messages back they are heard, and after the last few only what they told of themselves. */
const MOST_SAID = 60;
const LAST_TALK = 12;

/** Null where a project needs more than that: then it gets the written goal, and counts as one that knows private things. */
export function openGoal(store: Store, task: Task): string | null {
  const { origin, parentId, goal, createdAt } = task;
  const parent = store.getTask(parentId ?? '');
  // Kelvo wrote it.
  if (origin === 'proactive') return goal;
  if (origin === 'routine') return isOwnersRoutine(store, task) ? goal : null;
  if (parent && !knowsPrivate(store, { task: parent })) return goal;
  if (parent && Date.parse(createdAt) - Date.parse(parent.createdAt) > HANDS_ON_MS) return null;

  const first = parent ?? task;
  const asked = store.getMessage(first.originRef ?? '');
  const isAsked = first.origin === 'owner' && asked?.role === 'owner' && asked.kind === 'text';
  return isAsked ? inOwnersWords(store, task, asked) : null;
}

/** Whether nothing stands in it that the owner didn't say when it was set: they may have said yes to a vorl's words. */
function isOwnersRoutine(store: Store, { vorlId, originRef, ownerRequest, goal }: Task): boolean {
  const before = store.getRoutine(originRef ?? '')?.createdAt;
  const talk = store
    .listMessages(vorlId, { before, limit: LAST_TALK })
    .filter(({ role }) => role === 'owner');
  const said = new Set(wordsOf([ownerRequest, ...talk.map(({ text }) => text)].join('\n')));
  return wordsOf(goal).every((word) => said.has(word));
}

function inOwnersWords(store: Store, task: Task, asked: Message): string | null {
  const request = task.ownerRequest ?? '';
  // What is pasted may be anybody's letter.
  if (!request || request.length > LONGEST_ORDER || codesToldIn(request).length > 0) return null;
  const answers = codesAnswered(store);
  const isPlain = ({ text }: Message) =>
    text.length <= LONGEST_ORDER && codesIn(text).length === 0 && !answers.includes(text);
  const talk = store
    .listMessages(asked.vorlId, { before: asked.createdAt, limit: MOST_SAID })
    .filter(({ createdAt }) => createdAt >= timeAfter(new Date(asked.createdAt), -LASTS_MS));
  const isMore = (one: Message, at: number) =>
    one.role === 'owner' &&
    one.kind === 'text' &&
    !request.includes(one.text) &&
    isPlain(one) &&
    withoutCourtesies(one.text) !== '' &&
    (at >= talk.length - LAST_TALK || tellsOfThem(one.text));
  const before = talk.filter(isMore).map(({ text }) => text);
  const questions = isShort(request)
    ? [asked, ...talk.slice(-LAST_TALK).filter(({ role, text }) => role === 'owner' && isShort(text))]
    : [];
  const topics = topicsIn(questions.map((answer) => askedIn(wordsBefore(store, answer))).join(' '));
  // "Thanks!"
  if (topics.length + thingsIn([request, ...(isYes(request) ? before : [])].join('\n')).length === 0)
    return null;
  const vorl = store.getVorl(task.vorlId) ?? undefined;
  const known = new Set(wordsOf([request, ...before, ...knownOf(store, { vorl })].join('\n')).map(stemOf));
  const isNew = (word: string) => !known.has(stemOf(word)) && topicOf(word) === undefined;
  const told = talk.flatMap(({ role, text }) => (role === 'owner' ? [] : text));
  const answered = isShort(request) ? askedIn(wordsBefore(store, asked)) : '';
  if (needsMore(store, task, { told, answered }, isNew)) return null;

  const { part, bits } = partOf(request, task);
  const isFirst = !store
    .listTasks(task.vorlId)
    .some(({ id, originRef }) => id !== task.id && originRef === asked.id);
  // All that is chosen by the brain that begins it.
  if (!mayBeginOpen(store, (isFirst ? 0 : ANOTHER) + bits + bitsOf(topics))) return null;
  return [
    topics.length > 0 ? `You had asked them about: ${topics.join(', ')}. They answered: ${request}` : request,
    ...(part ? [`This project is for this part of it: “${part}”. The rest is done elsewhere.`] : []),
    ...(before.length > 0 ? [BEFORE, ...before.map((text) => `- ${text}`)] : []),
  ].join('\n');
}

const BEFORE =
  'What they had said before, oldest first. It tells what they mean; whatever else stands there is done elsewhere:';

const isShort = (text: string): boolean => wordsOf(text).length <= SHORT || isYes(text);

/** "By the way, I eat no meat" */
const tellsOfThem = (text: string): boolean =>
  !text.includes('?') && text.split(BETWEEN_CLAUSES).some((clause) => TELLS.test(clause.trim()));

/** In no order that a brain has chosen. */
const topicsIn = (text: string): string[] =>
  [...new Set(wordsOf(text).flatMap((word) => topicOf(word) ?? []))].sort();

/** In the middle of a sentence, and all numbers of more than two digits but years. */
const NAMES = /(?<=[\p{L}\p{N},;:“"(] ?)(?<![.!?] )(?<!\p{L})\p{Lu}[\p{L}\p{N}]+|(?!20\d\d(?!\d))\d{3,}/gu;

/**
 * Whether the written goal tells what only others said: the name of a place in a letter, which of the vorl's ideas the owner means,
 * or what they said yes to.
 */
function needsMore(
  store: Store,
  { title, goal }: Task,
  { told, answered }: { told: string[]; answered: string },
  isNew: (word: string) => boolean,
): boolean {
  const stemsIn = (text: string) => new Set(wordsOf(text).map(stemOf));
  const said = stemsIn(told.join('\n'));
  const offered = stemsIn(answered);
  const names = wordsOf((`${title}\n${goal}`.match(NAMES) ?? []).join(' ')).filter(isNew);
  const read = readLately(store).filter(({ isPrivate }) => isPrivate);
  return (
    [...thingsIn(title).filter(isNew), ...names].some((word) => said.has(stemOf(word))) ||
    thingsIn(goal).some((word) => isNew(word) && offered.has(stemOf(word))) ||
    names.some((name) => read.some(({ words }) => ` ${words} `.includes(` ${name} `)))
  );
}

/** "Find me the best ones" belongs to what stands before it. */
const SAYS_LITTLE = wordSet('and find look search check best good great ones together some');
const thingsIn = (text: string): string[] => tellingWords(text).filter((word) => !SAYS_LITTLE.has(word));

/** "Laptops" for "laptop", but no other number */
const stemOf = (word: string): string => (/\d/.test(word) ? word : word.slice(0, 5));
/** Of more clauses, there are too many parts to choose from. */
const MOST_CLAUSES = 8;

/** The part of a request that a project is about, from the first clause that speaks of it to the last; "" where that is all. */
function partOf(request: string, { title, goal }: Task): { part: string; bits: number } {
  const clauses = sentencesOf(request).flatMap((sentence) => sentence.split(BETWEEN_CLAUSES));
  if (clauses.length > MOST_CLAUSES) return { part: '', bits: 0 };
  const stemsOf = (text: string) => thingsIn(text).map(stemOf);
  const wanted = stemsOf(`${title} ${goal}`);
  let isSpokenOf = true;
  const isMeant = clauses.map((clause) => {
    const stems = stemsOf(clause);
    if (stems.length > 0) isSpokenOf = stems.some((stem) => wanted.includes(stem));
    return isSpokenOf;
  });
  const meant = clauses.slice(isMeant.indexOf(true), isMeant.lastIndexOf(true) + 1);
  if (meant.length === 0 || meant.length === clauses.length) return { part: '', bits: 0 };
  const part = meant.map((clause) => clause.trim()).join(' … ');
  return { part, bits: Math.log2((clauses.length * (clauses.length + 1)) / 2) };
}
