// What a project is asked for in place of the goal that a brain wrote for it. That brain mostly has letters in view, and could
// hide one in any words. A project that reads nothing but its owner's request can't give anything else away, so it may look anywhere.

import type { Store } from '../../foundation/storage/store.ts';
import { codesToldIn } from '../../foundation/text/codes.ts';
import { DAY_NAMES } from '../../foundation/text/day-names.ts';
import { holdsPasted } from '../../foundation/text/pasted.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import type { Message, Task } from '../../foundation/vocabulary/records.ts';
import { topicOf } from '../../tools/everyday-topics.ts';
import { knowsPrivate } from '../../tools/knows-private.ts';
import { LATER } from '../../tools/policy/order-words.ts';
import { LONGEST_ORDER } from '../../tools/policy/orders.ts';
import { says, sentencesOf, withoutCourtesies } from '../../tools/policy/requests.ts';
import { tellingWords } from '../../tools/policy/routine-orders.ts';
import { BETWEEN_CLAUSES, TELLS } from '../../tools/policy/routine-words.ts';
import { isYes } from '../../tools/policy/yes.ts';
import { readLately } from '../../tools/what-was-read.ts';

/** What was said just before may tell what a request means. */
const LAST_TALK = 20;

/** Null where a project needs more than that: then it gets the written goal, and counts as one that knows private things. */
export function openGoal(store: Store, task: Task): string | null {
  const { origin, originRef, parentId, goal, ownerRequest } = task;
  const parent = store.getTask(parentId ?? '');
  if (origin === 'routine') return isSaidIn(ownerRequest ?? '', goal) ? goal : null;
  if (parent && !knowsPrivate(store, { task: parent })) return goal;

  const asked = store.getMessage((parent ? parent.originRef : originRef) ?? '');
  const isAsked = (parent ?? task).origin === 'owner' && asked?.role === 'owner' && asked.kind === 'text';
  return isAsked ? inOwnersWords(store, task, asked) : null;
}

/** They may have said yes to a routine in a vorl's words. */
const isSaidIn = (request: string, goal: string): boolean => {
  const said = new Set(wordsOf(request));
  return wordsOf(goal).every((word) => said.has(word));
};

function inOwnersWords(store: Store, task: Task, asked: Message): string | null {
  const request = task.ownerRequest ?? '';
  const isPlain =
    request.length <= LONGEST_ORDER && codesToldIn(request).length === 0 && isAllTheirs(request);
  const isClear = !isYes(request) && thingsIn(withoutCourtesies(request)).length > 0;
  if (!isPlain || !isClear || needsMore(store, task, asked)) return null;

  const clauses = request
    .split('\n')
    .flatMap((said, line) =>
      sentencesOf(said).flatMap((sentence) =>
        sentence.split(BETWEEN_CLAUSES).map((words) => ({ words: words.trim(), line })),
      ),
    );
  return partOf(clauses, task);
}

/** What is pasted, and what a file is called, may be anybody's. A few words in a line or in quotes are typed. */
const isAllTheirs = (request: string): boolean =>
  [...request.split('\n').slice(1), ...(request.match(/["“„«][^"”»]*/g) ?? [])].every(
    (part) => wordsOf(part).length <= LONGEST_PART && !part.startsWith('[Attached: '),
  ) && !request.startsWith('[Attached: ');
const LONGEST_PART = 5;

/** In the middle of a sentence, and all numbers of more than two digits but years. */
const NAMES = /(?<=[\p{L}\p{N},;:“"(] ?)(?<![.!?] )(?<!\p{L})\p{Lu}[\p{L}\p{N}]+|(?!20\d\d(?!\d))\d{3,}/gu;

const saysWhen = says(LATER);

/**
 * Whether the written goal tells what doesn't stand in the request: the name of a place in a letter, which of the vorl's ideas the
 * owner means, or that they eat no meat. Their city it knows by their time, and "on Friday" is a day in October.
 */
function needsMore(store: Store, { vorlId, title, goal, ownerRequest }: Task, asked: Message): boolean {
  const stemsIn = (text: string) => new Set(wordsOf(text).map(stemOf));
  const { displayName, timezone } = store.ownerOfVorl(vorlId) ?? {};
  const known = stemsIn(`${ownerRequest} ${displayName} ${timezone}`);
  const isDated = saysWhen(inEnglish(ownerRequest ?? ''));
  const isNew = (word: string) =>
    !known.has(stemOf(word)) && topicOf(word) === undefined && !(isDated && DAY_NAMES.has(word));
  // "Fit Club" is fitclub.
  const runTogether = wordsOf(ownerRequest ?? '').join('');
  const names = wordsOf((`${title}\n${goal}`.match(NAMES) ?? []).join(' ')).filter(
    (name) => isNew(name) && !runTogether.includes(name),
  );

  const talk = store.listMessages(asked.vorlId, { before: asked.createdAt, limit: LAST_TALK });
  const saidBy = (isOwner: boolean) =>
    stemsIn(talk.flatMap(({ role, text }) => ((role === 'owner') === isOwner ? text : [])).join('\n'));
  const told = [
    store.getVorl(vorlId)?.instructions,
    ...store.listNotes(vorlId).map(({ content }) => content),
  ];
  const owners = new Set([...saidBy(true), ...stemsIn(told.join('\n'))]);
  const vorls = saidBy(false);
  const read = readLately(store).filter(({ isPrivate }) => isPrivate);
  return (
    [...thingsIn(`${title} ${goal}`).filter(isNew), ...names].some((word) => owners.has(stemOf(word))) ||
    [...thingsIn(title).filter(isNew), ...names].some((word) => vorls.has(stemOf(word))) ||
    names.some((name) => read.some(({ words }) => ` ${words} `.includes(` ${name} `)))
  );
}

/** "Find me the best ones" belongs to what stands before it. */
const SAYS_LITTLE = wordSet('and find look search check best good great ones together some');
const thingsIn = (text: string): string[] => tellingWords(text).filter((word) => !SAYS_LITTLE.has(word));

/** "Laptops" for "laptop", but no other number */
const stemOf = (word: string): string => (/\d/.test(word) ? word : word.slice(0, 5));

/**
 * The part of a request that a project is about, from the first clause that speaks of it to the last, with what is told beside it:
 * "She is allergic to nuts". What else they want is done elsewhere, and what they wrote before in a message of its own isn't for this.
 */
function partOf(
  clauses: { words: string; line: number }[],
  { title, goal, ownerRequest }: Task,
): string | null {
  const request = ownerRequest ?? '';
  const wanted = thingsIn(`${title} ${goal}`).map(stemOf);
  let isSpokenOf = true;
  const isMeant = clauses.map(({ words }) => {
    const stems = thingsIn(words).map(stemOf);
    if (stems.length > 0) isSpokenOf = stems.some((stem) => wanted.includes(stem));
    return isSpokenOf;
  });
  const [first, last] = [isMeant.indexOf(true), isMeant.lastIndexOf(true)];
  if (first >= 0 && holdsPasted(request)) return request;
  const firstLine = clauses[first]?.line ?? 0;
  // A goal in another language has none of its words. Then it is for all that they ask, and not for "My biopsy is on Friday".
  const meant = clauses.filter(({ words, line }, at) => {
    const isTold = TELLS.test(words);
    return first < 0 ? !isTold : (at >= first && at <= last) || (line >= firstLine && isTold);
  });
  if (meant.length === clauses.length) return request;
  const part = meant.map(({ words }) => words).join(', ');
  return part.replace(/(?<=[.!?]), /g, ' ') || null;
}
