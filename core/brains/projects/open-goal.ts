// What a project is asked for in place of the goal that a brain wrote for it. That brain mostly has letters in view, and could
// hide one in any words. A project that reads nothing but its owner's request can't give anything else away, so it may look anywhere.

import type { Store } from '../../foundation/storage/store.ts';
import { codesIn } from '../../foundation/text/codes.ts';
import { DAY_NAMES } from '../../foundation/text/day-names.ts';
import { areShort, holdsPasted, partsPasted, pastedIn } from '../../foundation/text/pasted.ts';
import { looksLikePassword } from '../../foundation/text/sensitive-data.ts';
import { wordSet, wordsOf } from '../../foundation/text/text.ts';
import { inEnglish } from '../../foundation/text/time-words.ts';
import type { Message, Task } from '../../foundation/vocabulary/records.ts';
import { topicOf } from '../../tools/everyday-topics.ts';
import { goalOfOpen, isTheirLink, knowsPrivate } from '../../tools/knows-private.ts';
import { linksGiven } from '../../tools/links-meant.ts';
import { isCourtesy } from '../../tools/policy/follow-ups.ts';
import { AND, LATER, LOOKS, SENDS } from '../../tools/policy/order-words.ts';
import { LONGEST_ORDER } from '../../tools/policy/orders.ts';
import { wordsBefore } from '../../tools/policy/owner-order.ts';
import {
  beginningWith,
  END,
  pointsBack,
  says,
  saysAlso,
  sentencesOf,
  withoutCourtesies,
} from '../../tools/policy/requests.ts';
import { BETWEEN_CLAUSES, CHANGES, TELLS } from '../../tools/policy/routine-words.ts';
import { tellingWords } from '../../tools/policy/telling-words.ts';
import { agreedTo, isYes } from '../../tools/policy/yes.ts';
import { namesOneOf, thingsIn as thingsNamed } from '../../tools/spoken-of.ts';
import { readLately } from '../../tools/what-was-read.ts';
import type { RuntimeContext } from '../context.ts';

/** What was said just before may tell what a request means. */
const LAST_TALK = 20;

type Work = Pick<Task, 'vorlId' | 'title' | 'goal' | 'origin' | 'originRef' | 'parentId' | 'ownerRequest'>;

/** Null where a project needs more than that: then it gets the written goal, and counts as one that knows private things. */
export function openGoal(store: Store, task: Work): string | null {
  const { origin, originRef, parentId, goal } = task;
  const parent = store.getTask(parentId ?? '');
  if (parent && !knowsPrivate(store, { task: parent })) return goal;
  const request = task.ownerRequest ?? '';
  if (!isOneLine(request)) return null;
  // They may have said yes to a routine in a vorl's words.
  const said = new Set(wordsOf(request));
  if (origin === 'routine') return wordsOf(goal).every((word) => said.has(word)) ? goal : null;

  const asked = store.getMessage((parent ? parent.originRef : originRef) ?? '');
  const isAsked = (parent ?? task).origin === 'owner' && asked?.role === 'owner' && asked.kind === 'text';
  if (isAsked && isYes(request)) return agreedGoal(store, task, asked);
  if (!isAsked || thingsIn(withoutCourtesies(request)).length === 0) return null;
  const part = partOf(store, request, task);
  if (!needsMore(store, task, asked)) return part;
  const before = goesOn(request) && orderedBefore(store, asked);
  const both = `${part}${GOES_ON}${before}`;
  // "And a hotel there": why they go there is nothing for the hotel.
  const isSame =
    before && (CHANGES.test(request) || !saysMore(before.replaceAll(GOES_ON, ' '), wantedFor(store, task)));
  return part && isSame && !needsMore(store, { ...task, ownerRequest: both }, asked) ? both : null;
}
const GOES_ON = '\n\nThat goes on from what they asked for before, which another project sees to: ';

/**
 * "Did I leave the light on?", "Yes, it's on. Shall I turn it off?", "Yes": nothing but what they had asked about can be meant. A vorl has
 * written a part of that, so the project counts as one that knows private things.
 */
function agreedGoal(store: Store, task: Work, asked: Message): string | null {
  const told = wordsBefore(store, asked);
  const offer = agreedTo(asked.text, told);
  const before = lastWordsBefore(store, asked);
  if (!before || !isOneLine(before.text) || pastedIn(before.data).length > 0) return null;
  const isAsked = namesOneOf(thingsNamed(before.text));
  // Of "the newsletter about the heating", either could be "it".
  const isAboutIt =
    pointsBack(offer) &&
    !/(?<!\p{L})(?:about|from|of|über|von)(?!\p{L})/iu.test(before.text) &&
    thingsNamed(told.replace(offer, '')).every(isAsked);
  const goal = `${before.text}\n\nYou asked them: ${offer}\nThey said: ${asked.text}`;
  return isAboutIt && !needsMore(store, { ...task, ownerRequest: goal }, asked) ? goal : null;
}

/** "And flights", "Make that Milan". Who wants a cheap kite wants nothing of the lawyer whom they looked for before. */
const goesOn = (request: string): boolean =>
  thingsIn(withoutCourtesies(request)).length < 2 &&
  (pointsBack(request) || saysAlso(request) || ADDS.test(request));

const ADDS = new RegExp(`^(?:${AND}|or|oder|ou|o|en|of)\\s`, 'i');

/** "Make that Milan" goes on from "Find a hotel in Rome", if that project began with their words alone. */
function orderedBefore(store: Store, asked: Message): string | null {
  const last = lastWordsBefore(store, asked);
  const task = store.listTasks(asked.vorlId).find(({ originRef }) => last && originRef === last.id);
  return task ? goalOfOpen(store, task) : null;
}

const lastWordsBefore = (store: Store, { vorlId, createdAt }: Message): Message | undefined =>
  store
    .listMessages(vorlId, { before: createdAt, limit: LAST_TALK })
    .findLast(({ role, kind, text }) => role === 'owner' && kind === 'text' && !isCourtesy(text));

/**
 * The whole request, since a limit or a condition can stand in any words. Null if they may want or tell something else, too, which is no
 * page's business: what neither the project's title nor its goal speaks of. Where that surely is another order, a helper of who knows all
 * gets the rest. "I'm bored" asks for nothing, so what is done then is the vorl's idea.
 */
function partOf(store: Store, request: string, task: Work): string | null {
  const wanted = wantedFor(store, task);
  const wantedIn = (words: string) => thingsIn(words).filter((word) => wanted.has(stemOf(word))).length;
  if (wantedIn(request) === 0 && TELLS.test(request)) return null;
  if (holdsPasted(request)) return request;
  const clauses = sentencesOf(request.replace(/https?:\/\//g, ''))
    .flatMap((sentence) => sentence.split(BETWEEN_WISHES))
    .map((words) => withoutCourtesies(words.trim()));
  const [first, ...more] = clauses.toSorted((a, b) => wantedIn(b) - wantedIn(a));
  const others = more.filter((words) => saysMore(words, wanted));
  if (others.length === 0) return request;
  const areOrders = others.every((words) => wantedIn(words) === 0 && ORDERS.test(words));
  const isAbout = wantedIn(first ?? '') > 0;
  return task.parentId && isAbout && areOrders
    ? clauses.filter((words) => !others.includes(words)).join(', ')
    : null;
}
const ORDERS = beginningWith(`(?:${SENDS}|${LOOKS}|note|remember|merk|trag)${END}`);
/** Also "Find a room & wake me", "Find a room (I have an exam)" */
const BETWEEN_WISHES = new RegExp(
  `${BETWEEN_CLAUSES.source}|\\s[^\\p{L}\\p{N}\\s]+\\s|[()]|(?<!\\p{L})(?:plus|or|aber|dann|puis|luego|poi|depois)(?!\\p{L})`,
  'u',
);

/** What the title and goal of a project speak of, and those of the one that it helps */
function wantedFor(store: Store, { title, goal, parentId }: Work): Set<string> {
  const parent = store.getTask(parentId ?? '');
  return new Set(thingsIn([title, goal, parent?.title, parent?.goal].join(' ')).map(stemOf));
}

const saysMore = (text: string, wanted: Set<string>): boolean =>
  thingsIn(text).some((word) => !wanted.has(stemOf(word)) && !topicOf(word) && !TELLS_LITTLE.has(word));
/** Brains put these in other words: "not too expensive" is "affordable". */
const TELLS_LITTLE =
  wordSet(`which not too should must may maybe ideally preferably possible soon urgent nothing something anything someone
  somewhere fancy expensive affordable fine max maximum least under euros dollars pounds pay bring getting skip without else other allergic
  nicht zu sehr ohne höchstens möglichst teuer dringend etwas jemand kommt brauche frag
  pas trop très près sans moins elle besoin no muy sin cerca máximo algo não muito sem perto non troppo senza vicino niet zonder`);

/** What is quoted, and what a file is called, may be anybody's. On another line stands what else they wrote meanwhile. */
const isOneLine = (request: string): boolean =>
  request.length <= LONGEST_ORDER &&
  !/\n|^\[Attached: /.test(request) &&
  areShort(request.match(/["“„«][^"“”»]*["“”»]?/g) ?? []);

/**
 * Whether a goal holds more than any page that is found may ask for: what somebody wrote to them, or what lets others in. No rule
 * knows how people write that down, as in "my loans, login 20481 / Tulip7". So a brain tells that has nothing else before it.
 */
export async function isConfided(
  { router, vault }: RuntimeContext,
  { vorlId, id: taskId }: Task,
  goal: string,
  signal: AbortSignal,
): Promise<boolean> {
  const isCode = codesIn(goal).length > 0 || looksLikePassword(goal, vault.values(vorlId));
  if (isCode || !areShort(partsPasted(goal)) || linksGiven(goal).some(isTheirLink)) return true;
  // "Find a cheap train to Porto" needs no second look, which takes a small brain seconds, and may end in nonsense.
  if (!LOOKS_LIKE_KEY.test(goal)) return false;
  const transcript = [{ role: 'user' as const, text: `${KEYS_IN}${goal}` }];
  const request = { system: KEYS_PROMPT, tools: [], transcript, noThinking: true, signal };
  const answer = await router.run('triage', request, { vorlId, taskId }).catch(() => null);
  signal.throwIfAborted();
  return !/^\W*nothing\b/i.test(answer?.text ?? '');
}
/** A digit behind letters, a long number that is no year, or a "/" as between a name and its password */
const LOOKS_LIKE_KEY = /\p{L}\d|(?!20\d\d(?!\d))\d{4}|[/=]/u;
const KEYS_IN = 'WHAT THEY ASK FOR:\n';
const KEYS_PROMPT = `Somebody asks their assistant for something. Find what nobody else may know, since it lets others into an account, a booking, a device or a building, or lets them pass for somebody: a login, a password, a PIN, a code, or the number of a card, an account, a passport, a tax office or an insurance.
Names, places, days, prices and the numbers of products, flights, parcels and shops don't count.
Answer with just that, or with the one word "nothing".`;

/** In the middle of a sentence, and all numbers of more than two digits but years. */
const NAMES = /(?<=[\p{L}\p{N},;:“"(] ?)(?<![.!?] )(?<!\p{L})\p{Lu}[\p{L}\p{N}]+|(?!20\d\d(?!\d))\d{3,}/gu;

const saysWhen = says(LATER);

/**
 * Whether the written goal tells what doesn't stand in the request: the name of a place in a letter, which of the vorl's ideas the
 * owner means, or that they eat no meat. Their city it knows by their time, and "on Friday" is a day in October.
 */
function needsMore(store: Store, { vorlId, title, goal, ownerRequest }: Work, asked: Message): boolean {
  const stemsIn = (text: string) => new Set(wordsOf(text).map(stemOf));
  const { displayName, timezone } = store.ownerOfVorl(vorlId) ?? {};
  const known = stemsIn(`${ownerRequest} ${displayName} ${timezone}`);
  const isDated = saysWhen(inEnglish(ownerRequest ?? ''));
  // "What's a good laptop?", "Find the cheapest"
  const before = stemsIn(lastWordsBefore(store, asked)?.text ?? '');
  const topics = wordsOf(ownerRequest ?? '').map(topicOf);
  const isUsual = (word: string) =>
    topicOf(word) !== undefined && (topics.includes(topicOf(word)) || !before.has(stemOf(word)));
  const isNew = (word: string) =>
    !known.has(stemOf(word)) && !isUsual(word) && !(isDated && DAY_NAMES.has(word));
  // "Fit Club" is fitclub.
  const runTogether = wordsOf(ownerRequest ?? '').join('');
  const names = wordsOf((`${title}\n${goal}`.match(NAMES) ?? []).join(' ')).filter(
    (name) => isNew(name) && !runTogether.includes(name),
  );

  const talk = store.listMessages(asked.vorlId, { before: asked.createdAt, limit: LAST_TALK });
  const saidBy = (who: Message['role']) =>
    talk.flatMap(({ role, text }) => (role === who ? text : [])).join('\n');
  const told = [
    store.getVorl(vorlId)?.instructions,
    ...store.listNotes(vorlId).map(({ content }) => content),
  ];
  const owners = stemsIn([saidBy('owner'), ...told].join('\n'));
  const vorls = stemsIn(saidBy('vorl'));
  const saidNumbers = numbersIn(saidBy('owner'));
  const read = readLately(store).filter(({ isPrivate }) => isPrivate);
  return (
    [...thingsIn(`${title} ${goal}`).filter(isNew), ...names].some((word) => owners.has(stemOf(word))) ||
    [...thingsIn(title).filter(isNew), ...names].some((word) => vorls.has(stemOf(word))) ||
    names.some((name) => read.some(({ words }) => ` ${words} `.includes(` ${name} `))) ||
    // "We are five", "Order pizza"
    numbersIn(`${title}\n${goal}`).some(
      (number) => !numbersIn(ownerRequest ?? '').includes(number) && saidNumbers.includes(number),
    )
  );
}
/** But not the day in "2 October"; "may" is mostly no month. */
const isMonth = (word = 'may'): boolean => word !== 'may' && DAY_NAMES.has(word);
const numbersIn = (text: string): string[] =>
  wordsOf(inEnglish(text)).filter(
    (word, at, all) => /^\d/.test(word) && !isMonth(all[at - 1]) && !isMonth(all[at + 1]),
  );

/** "Find me the best ones" belongs to what stands before it. */
const SAYS_LITTLE = wordSet('and find look search check best good great ones together some');
const thingsIn = (text: string): string[] => tellingWords(text).filter((word) => !SAYS_LITTLE.has(word));

/** "Laptops" for "laptop" and "nut" for "nuts", but no other number */
const stemOf = (word: string): string => (/\d/.test(word) ? word : word.replace(/s$/, '').slice(0, 5));
