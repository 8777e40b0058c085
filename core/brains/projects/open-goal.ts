// What a project is asked for in place of the goal that a brain wrote for it. That brain mostly has letters in view, and could
// hide one in any words. Its owner's own words hide nothing, so who reads only them may look anywhere.

import { MINUTE_MS, timeAfter } from '../../foundation/clock.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { codesIn, codesToldIn } from '../../foundation/text/codes.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import type { Message, Task } from '../../foundation/vocabulary/records.ts';
import { goalOfOpen, knowsPrivate } from '../../tools/knows-private.ts';
import { knownOf } from '../../tools/owners-texts.ts';
import { LONGEST_ORDER } from '../../tools/policy/orders.ts';
import { LASTS_MS, wordsBefore } from '../../tools/policy/owner-order.ts';
import { sentencesOf, withoutCourtesies } from '../../tools/policy/requests.ts';
import { tellingWords } from '../../tools/policy/routine-orders.ts';
import { BETWEEN_CLAUSES, TELLS } from '../../tools/policy/routine-words.ts';
import { askedIn, isYes } from '../../tools/policy/yes.ts';
import { codesAnswered } from '../../tools/told-in-private.ts';
import { readLately } from '../../tools/what-was-read.ts';

/** For one message. How many there are, and which part of it each does, tells something, too. */
const MOST_ALIKE = 3;
/** So does the moment at which a project hands on a part of its work. */
const HANDS_ON_MS = 30 * MINUTE_MS;
/** In words: an answer that is unclear without its question. */
const SHORT = 4;
/** So many messages back they are heard, and after the last few only what they told of themselves. */
const MOST_SAID = 60;
const LAST_TALK = 12;
/** In letters that the owner hadn't said. */
const LONGEST_TOPIC = 30;

/** Null where a project needs more than that: then it gets the written goal, and counts as one that knows private things. */
export function openGoal(store: Store, task: Task): string | null {
  const { origin, parentId, goal, createdAt } = task;
  const parent = store.getTask(parentId ?? '');
  // Kelvo wrote it, or the owner did.
  if (origin === 'routine' || origin === 'proactive') return goal;
  if (parent && !knowsPrivate(store, { task: parent })) return goal;
  if (parent && Date.parse(createdAt) - Date.parse(parent.createdAt) > HANDS_ON_MS) return null;

  const first = parent ?? task;
  const asked = store.getMessage(first.originRef ?? '');
  if (first.origin !== 'owner' || asked?.role !== 'owner' || asked.kind !== 'text') return null;
  const isAlike = (other: Task) =>
    [other, store.getTask(other.parentId ?? '')].some((one) => one?.originRef === asked.id) &&
    other.id !== task.id &&
    goalOfOpen(store, other) !== null;
  if (store.listTasks(task.vorlId).filter(isAlike).length >= MOST_ALIKE) return null;
  return inOwnersWords(store, task, asked);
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
    (at >= talk.length - LAST_TALK || tellsOfThem(one.text));
  const before = talk.filter(isMore);

  const vorl = store.getVorl(task.vorlId) ?? undefined;
  const words = [request, ...before.map(({ text }) => text), ...knownOf(store, { vorl })];
  const known = new Set(wordsOf(words.join('\n')));
  const topic = topicOf(request, wordsBefore(store, asked), known);
  // "Thanks!"
  if (topic === null || thingsIn(withoutCourtesies(request)).length + topic.length === 0) return null;
  for (const word of topic) known.add(word);
  const told = [
    wordsBefore(store, asked),
    ...talk.flatMap(({ role, text }) => (role === 'owner' ? [] : text)),
  ];
  if (needsMore(store, task, told, known)) return null;

  const part = partOf(request, task);
  const earlier = before.flatMap((one) => {
    const about = topicOf(one.text, wordsBefore(store, one), known) ?? [];
    return thingsIn(withoutCourtesies(one.text)).length + about.length > 0
      ? `- ${answered(one.text, about)}`
      : [];
  });
  return [
    answered(request, topic),
    ...(part ? [`This project is for this part of it: “${part}”. The rest is done elsewhere.`] : []),
    ...(earlier.length > 0 ? [BEFORE, ...earlier] : []),
  ].join('\n');
}

/** "By the way, I eat no meat" */
const tellsOfThem = (text: string): boolean =>
  !text.includes('?') && text.split(BETWEEN_CLAUSES).some((clause) => TELLS.test(clause.trim()));

const BEFORE =
  'What they had said before, oldest first. It tells what they mean; whatever else stands there is done elsewhere:';

const answered = (words: string, topic: string[]): string =>
  topic.length > 0
    ? `You had asked them something about: ${topic.join(', ')}. They answered: ${words}`
    : words;

/**
 * What a short answer was about. Of the vorl's question only a few words go on, in no order that it chose; null if it takes more to
 * understand a yes.
 */
function topicOf(answer: string, question: string, known: ReadonlySet<string>): string[] | null {
  const asked = wordsOf(answer).length <= SHORT || isYes(answer) ? askedIn(question) : '';
  const words = [...new Set(thingsIn(asked))].sort();
  const unsaid = words.filter((word) => !known.has(word)).join('');
  return unsaid.length > LONGEST_TOPIC || /\d/.test(unsaid) ? null : words;
}

/** In the middle of a sentence, and all numbers of more than two digits but years. */
const NAMES = /(?<=[\p{L}\p{N},;:“"(] ?)(?<![.!?] )(?<!\p{L})\p{Lu}[\p{L}\p{N}]+|(?!20\d\d(?!\d))\d{3,}/gu;

/** Whether the written goal tells what only others said: the name of a place in a letter, or which of its ideas the owner means. */
function needsMore(store: Store, { title, goal }: Task, told: string[], known: ReadonlySet<string>): boolean {
  const isNew = (word: string) => !known.has(word);
  const said = new Set(wordsOf(told.join('\n')));
  const names = wordsOf((`${title}\n${goal}`.match(NAMES) ?? []).join(' ')).filter(isNew);
  if ([...tellingWords(title).filter(isNew), ...names].some((word) => said.has(word))) return true;
  const read = readLately(store).filter(({ isPrivate }) => isPrivate);
  return names.some((name) => read.some(({ words }) => ` ${words} `.includes(` ${name} `)));
}

/** "Find me the best ones" belongs to what stands before it. */
const SAYS_LITTLE = wordSet('and find look search check best good great ones');
const thingsIn = (text: string): string[] => tellingWords(text).filter((word) => !SAYS_LITTLE.has(word));
const STEM = 5;
/** Of more clauses, there are too many parts to choose from. */
const MOST_CLAUSES = 8;

/** The part of a request that a project is about, from the first clause that speaks of it to the last; "" where that is all. */
function partOf(request: string, { title, goal }: Task): string {
  const stemsOf = (text: string) => thingsIn(text).map((word) => word.slice(0, STEM));
  const wanted = stemsOf(`${title} ${goal}`);
  const clauses = sentencesOf(request).flatMap((sentence) => sentence.split(BETWEEN_CLAUSES));
  let isSpokenOf = true;
  const isMeant = clauses.map((clause) => {
    const stems = stemsOf(clause);
    if (stems.length > 0) isSpokenOf = stems.some((stem) => wanted.includes(stem));
    return isSpokenOf;
  });
  const part = clauses.slice(isMeant.indexOf(true), isMeant.lastIndexOf(true) + 1);
  const isAll = clauses.length > MOST_CLAUSES || part.length === clauses.length;
  return isAll ? '' : part.map((clause) => clause.trim()).join(' … ');
}
