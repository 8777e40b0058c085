// Whether a brain has anything private before it. Whoever looks at strangers' pages tells them something by each choice, of a
// page, a button or a moment. So a project begins with nothing that it could give away, and may then look wherever it wants.
// Nobody but its owner has told it what to do by then, either: until it reads what others wrote, its orders are theirs.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { codesHeldBy, DATES, PRICES } from '../foundation/text/codes.ts';
import { DAY_NAMES } from '../foundation/text/day-names.ts';
import { openedText } from '../foundation/text/opened-text.ts';
import { holdsLetter } from '../foundation/text/pasted.ts';
import { SAVED_SECRET } from '../foundation/text/sensitive-data.ts';
import { domainOf, wordSet, wordsOf } from '../foundation/text/text.ts';
import { isSlackThread } from '../foundation/vocabulary/channels.ts';
import type {
  Message,
  ModelToolCall,
  Note,
  Skill,
  Task,
  ToolCallResult,
} from '../foundation/vocabulary/records.ts';
import { toolCallsIn } from '../foundation/vocabulary/transcript.ts';
import { topicOf } from './everyday-topics.ts';
import { publisherOf } from './great-sites.ts';
import { SMALL_WORDS } from './policy/routine-words.ts';
import type { ToolName } from './tool-names.ts';
import { addressOf, appBehind, Read, readsIn, sitesSignedInTo, WITHOUT_LOGIN } from './what-was-read.ts';

interface Open {
  /** What a project was asked for in its owner's words, if it began with these alone. */
  goal?: string;
  /** True as soon as it has read something private. */
  knowsPrivate?: boolean;
  /** Where that was. */
  learnedAt?: string[];
  /** The apps, folders, mailboxes and sites in which it has read what others may have written. */
  heard?: string[];
  /** What it told sites before any other could ask for more. */
  needed?: string;
}

/** These tell a project nothing but what it did itself. Even a note may be known. */
const TELL_NOTHING: ReadonlySet<string> = new Set<ToolName>([
  'delegate',
  'message_owner',
  'wait_until',
  'write_file',
]);

/** But how these end may hang on what its helpers do, or an earlier run of its routine has left. */
const SHARE: ReadonlySet<string> = new Set<ToolName>(['delegate', 'wait_for_tasks', 'write_file']);

/** What the owner says may be a password. */
const ANSWERS: ReadonlySet<string> = new Set<ToolName>(['ask_owner', 'recall']);

const keyOf = ({ id }: Task): string => ROW_KEYS.openProject + id;

interface Turn {
  task?: Task | null;
  ownerMessage?: Message | null;
}

/** In a chat, letters, files and what other projects found are mostly in view. */
export const knowsPrivate = (store: Store, { task, ownerMessage }: Turn): boolean =>
  task
    ? goalOfOpen(store, task) === null || store.getKvRecord(keyOf(task)).knowsPrivate === true
    : !isInThread({ ownerMessage });

/** Whether a brain answers where others read along, and has only what stands there before it. */
export const isInThread = ({ ownerMessage }: Turn): boolean => isSlackThread(ownerMessage?.channel ?? '');

/** What a project is asked for that began without anything private; null for others. */
export function goalOfOpen(store: Store, task: Task): string | null {
  const { goal } = store.getKvRecord(keyOf(task));
  return typeof goal === 'string' ? goal : null;
}

/**
 * Notes what a project is asked for in its owner's words, or null if it needs more. A helper that has its goal from another project may
 * do what that one was told by others.
 */
export function beginOpen(store: Store, task: Task, goal: string | null): void {
  const isOwners = goal !== null && (goal !== task.goal || task.ownerRequest?.includes(goal));
  const parent = isOwners ? null : store.getTask(task.parentId ?? '');
  const { heard = [], needed = '' }: Open = parent ? store.getKvRecord(keyOf(parent)) : {};
  if (holdsLetter(goal ?? '')) heard.push(PASTED);
  // What sets off a trigger may hold anybody's words.
  if (task.origin === 'trigger') heard.push(ANYWHERE);
  store.setKvJson(keyOf(task), { ...(goal !== null && { goal }), heard, needed } satisfies Open);
}

/** Where a project has read what others may have written. */
function heardBy(store: Store, task: Task): string[] {
  const { heard = [] }: Open = store.getKvRecord(keyOf(task));
  return heard;
}

/** Whether a project has read nothing since it began, but on these sites. */
export const hasReadOnly = (store: Store, task: Task, sites: string[]): boolean =>
  heardBy(store, task).every((one) => sites.includes(one));

/** Looks whether these answers tell a project something private. */
export function noteAnswers(store: Store, task: Task, all: ToolCallResult[]): void {
  // A long project's steps are read again only where something was made.
  const calls = all.some(({ name }) => MAKES.test(name)) ? toolCallsIn(store.getTaskTranscript(task.id)) : [];
  const answers = all.filter((answer) => !onlySaysDone(answer, calls));
  const signedIn = sitesSignedInTo(store, task.vorlId);
  const read = answers.map((answer) => ({ answer, reads: readsIn(answer, signedIn) }));
  const told = read.filter(({ answer, reads }) => isPrivate(store, task, answer, reads));
  if (told.length > 0)
    learnsPrivate(
      store,
      task,
      told.flatMap(({ answer, reads }) => (SHARE.has(answer.name) ? ANYWHERE : placesOf(answer, reads))),
    );
  const recalled = answers.filter(({ name }) => name === ('recall' satisfies ToolName));
  const isFoundIn = ({ source, content }: Note) =>
    source === 'vorl' && recalled.some((answer) => answer.content.includes(content));
  const recallsOthers = recalled.length > 0 && store.listNotes(task.vorlId).some(isFoundIn);
  const heard = read.flatMap(({ answer, reads }) => placesOf(answer, reads));
  note(store, task, { heard: recallsOthers ? [...heard, ANYWHERE] : heard });
}

/** "Added eggs": an app that answers so to a change tells nothing that its project didn't say. */
function onlySaysDone({ callId, name, content }: ToolCallResult, calls: ModelToolCall[]): boolean {
  const call = calls.findLast(({ id }) => id === callId);
  if (call?.name !== name || !MAKES.test(name)) return false;
  const said = new Set(wordsOf(JSON.stringify(call.input)));
  return wordsOf(content).every((word) => said.has(word) || IS_DONE.test(word));
}
const MAKES = /__(?:add|create|make|save)(?![a-z])/;
/** "Task created successfully". But by an id, others may get in, as into a video call. */
const IS_DONE =
  /^(?:added|created|saved|made|done|ok|okay|successfully?|true|false|null|open|active|confirmed|new|the|a|an|to|in|has|been|was|with|id|task|item|event|note|list|calendar)$/;

/** From now on, a project knows something private, which is from these apps or sites. */
export const learnsPrivate = (store: Store, task: Task, learnedAt = [ANYWHERE]): void =>
  note(store, task, { knowsPrivate: true, learnedAt });

/** What its owner writes to a project may be private, and what they paste is others' words. */
export function hearsOwner(store: Store, task: Task, written: string): void {
  learnsPrivate(store, task);
  if (holdsLetter(written)) note(store, task, { heard: [PASTED] });
}

/** Whether a brain knows anything private that it didn't learn or write on this site. */
export function knowsMoreThan(store: Store, { task }: { task?: Task | null }, site: string): boolean {
  if (!task || goalOfOpen(store, task) === null) return true;
  const { knowsPrivate = false, learnedAt = [ANYWHERE] }: Open = store.getKvRecord(keyOf(task));
  return knowsPrivate && learnedAt.some((one) => one !== site);
}

/** The same, if anybody but its owner and who writes there can have spoken of it. */
export const knowsFromElsewhere = (store: Store, turn: { task?: Task | null }, site: string): boolean =>
  knowsMoreThan(store, turn, site) &&
  !(turn.task && goalOfOpen(store, turn.task) !== null && hasReadOnly(store, turn.task, [site]));

/**
 * Notes what a site is told of the owner's request. What is looked for first, and what the first site gets, is what the work needs. Others
 * can have asked for more: a project that gives them that counts as one that knows private things.
 */
export function noteTold(store: Store, task: Task, site: string, text: string, isStrangers: boolean): void {
  const { needed = '' }: Open = store.getKvRecord(keyOf(task));
  const told = wordsOf(openedText(text)).join('');
  // "Hotels" for "hotel"
  const isMore = (word: string) =>
    !isUsual(word) && told.includes(word.slice(0, 4)) && !needed.includes(word.slice(0, 4));
  if (heardBy(store, task).every((one) => one === site || one === PASTED))
    note(store, task, { needed: needed + told });
  else if (isStrangers && wordsOf(`${task.ownerRequest} ${goalOfOpen(store, task)}`).some(isMore))
    learnsPrivate(store, task);
}

/** It tells nothing, whoever adds it to what they look for. But a hotel may hear so that its guest is ill. */
const isUsual = (word: string): boolean =>
  word.length < 3 ||
  SMALL_WORDS.has(word) ||
  DAY_NAMES.has(word) ||
  ![undefined, 'a doctor'].includes(topicOf(word));

function note(store: Store, task: Task, { heard = [], learnedAt = [], ...more }: Open): void {
  const before: Open = store.getKvRecord(keyOf(task));
  const all = (known: string[] = [], added: string[]) => [...new Set([...known, ...added])];
  const places = { heard: all(before.heard, heard), learnedAt: all(before.learnedAt, learnedAt) };
  store.setKvJson(keyOf(task), { ...before, ...more, ...places } satisfies Open);
}

/** Whether nobody but its owner, and who writes there, can have told a project to change something in an app, a mailbox or on a site. */
export function hearsOnlyOwner(
  store: Store,
  { task }: { task?: Task | null },
  place: string | undefined,
): boolean {
  if (!task || goalOfOpen(store, task) === null) return false;
  const isTheirs = (one: string) => one === OWNER || (one === PASTED && place !== undefined);
  return heardBy(store, task).every((one) => one === place || isTheirs(one));
}

/** Whether a project may read what an app writes into its tools: whose account that is, and what others there call theirs. */
export const mayKnowTools = (store: Store, task: Task, app: string): boolean =>
  goalOfOpen(store, task) === null || heardBy(store, task).includes(app);

/** The app, the mailbox or the folders that a tool belongs to. */
export const placeBehind = (tool: string): string | undefined =>
  appBehind(tool)?.[0] ?? /^(?:earlier|files|mail|whatsapp)(?=_)/.exec(tool)?.[0];

const ANYWHERE = 'anywhere';
const OWNER = 'owner';
const PASTED = 'pasted';

function placesOf({ name, content }: ToolCallResult, reads: Read[]): string[] {
  // As a project's workspace is when it begins.
  if (TELL_NOTHING.has(name) || content === '(empty)') return [];
  if (ANSWERS.has(name)) return [holdsLetter(content) ? PASTED : OWNER];
  if (name === ('search_web' satisfies ToolName)) return [ANYWHERE];
  const place = placeBehind(name);
  if (place) return [place];
  const sites = reads.flatMap(({ hosts }) => hosts.map(publisherOf));
  return sites.length > 0 ? sites : [ANYWHERE];
}

/** Notes what a project types on a page: for the number of a parcel or a bill, it shows what is their owner's alone. */
export function noteTyped(store: Store, task: Task, text: string, site: string): void {
  if (holdsTheirs(store, task, text) || givesTheirNumber(store, task, text))
    learnsPrivate(store, task, [site]);
}

/** Whether a text holds what a project was asked for by: a code, a mail address or its owner's name. */
function holdsTheirs(store: Store, task: Task, text: string): boolean {
  const goal = goalOfOpen(store, task) ?? '';
  const opened = openedText(text).toLowerCase();
  const asked = new Set(wordsOf(goal));
  const names = wordsOf(store.ownerOfVorl(task.vorlId)?.displayName ?? '').filter((name) => asked.has(name));
  return (
    codesHeldBy(text, new Read(goal).codes).length > 0 ||
    (goal.toLowerCase().match(/[^\s<(]+@[\w.-]+\w/g) ?? []).some((address) => opened.includes(address)) ||
    (names.length > 0 && wordsOf(opened).some((word) => names.includes(word)))
  );
}

/** Whether an address or what is typed holds a number that the owner gave for what is theirs, in any form but a day, a price or a count. */
function givesTheirNumber(store: Store, task: Task, text: string): boolean {
  const goal = goalOfOpen(store, task) ?? '';
  if (!wordsOf(goal).some((word) => MINE.has(word))) return false;
  const numbers = wordsOf(goal.replace(PRICES, '|').replace(DATES, '|')).filter((word) => NUMBER.test(word));
  const given = wordsOf(openedText(text)).join('');
  return numbers.some((number) => given.includes(number));
}
/** "AB12", "4711", but neither "2" nor "2026" */
const NUMBER = /^(?!20\d\d$)(?=.*\d).{3,}/;

const MINE = wordSet(
  'my our mein meine meinen unser unsere mon ma mes notre mi mis nuestro meu minha meus nosso mio mia miei mijn',
);

/** Many a contract or album is open to whoever has its link, wherever that leads on. */
export const isTheirLink = (address: string): boolean =>
  !/^https?:\/\/[^/]*\/$/.test(address) || domainOf(address) !== publisherOf(address);

/** Whose workspace a project uses: that of the one it helps, or of all runs of its routine or trigger. */
export function workspaceOf(store: Store, task: Task): string {
  const { id, origin, originRef } = store.mainProjectOf(task);
  return (/^(?:routine|trigger)$/.test(origin) && originRef) || id;
}

function isPrivate(store: Store, task: Task, { name, content }: ToolCallResult, reads: Read[]): boolean {
  if (SHARE.has(name)) {
    const workspace = workspaceOf(store, task);
    const others = store.listTasks(task.vorlId).filter((one) => workspaceOf(store, one) === workspace);
    return others.some((task) => knowsPrivate(store, { task }));
  }
  if (TELL_NOTHING.has(name)) return false;
  // It may be a folder of its owner's.
  if (name === ('use_skill' satisfies ToolName)) return true;
  const isTheirs = ({ isPrivate, author, text }: Read) =>
    isPrivate ||
    (author === 'page' && (holdsTheirs(store, task, text) || givesTheirNumber(store, task, addressOf(text))));
  // What is left out tells which password they have, and the others where they have an account, or have none.
  const tellsOfLogin =
    name === ('browser_login' satisfies ToolName) ||
    content.includes(SAVED_SECRET) ||
    reads.some(({ text }) => text.startsWith(WITHOUT_LOGIN));
  return ANSWERS.has(name) || tellsOfLogin || reads.some(isTheirs);
}

/** A vorl has written it, after a project that may have known anything. */
export const isPlaybook = ({ content }: Skill): boolean => content !== undefined;
