// Whether a brain has anything private before it. Whoever looks at strangers' pages tells them something by each choice, of a
// page, a button or a moment. So a project begins with nothing that it could give away, and may then look wherever it wants.

import { timeAfter } from '../foundation/clock.ts';
import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import { codesIn } from '../foundation/text/codes.ts';
import type { Note, Skill, Task, ToolCallResult } from '../foundation/vocabulary/records.ts';
import { LASTS_MS } from './policy/owner-order.ts';
import type { ToolName } from './tool-names.ts';
import { readsIn, sitesSignedInTo } from './what-was-read.ts';

/** A project that began with words of its owner's, and what it was asked for in them. */
interface Open {
  goal: string;
  /** True as soon as it has read something private. */
  knowsPrivate?: boolean;
}

/** These tell a project nothing but what it did itself. */
const TELL_NOTHING: ReadonlySet<string> = new Set<ToolName>([
  'delegate',
  'forget',
  'hand_in',
  'make_pdf',
  'make_spreadsheet',
  'message_owner',
  'remember',
  'send_file',
  'suggest',
  'wait_until',
  'write_file',
]);

const keyOf = ({ id }: Task): string => ROW_KEYS.openProject + id;

/** In a chat, letters, files and what other projects found are mostly in view. */
export const knowsPrivate = (store: Store, { task }: { task?: Task | null }): boolean =>
  !task || goalOfOpen(store, task) === null || store.getKvRecord(keyOf(task)).knowsPrivate === true;

/** What a project is asked for that began without anything private; null for others. */
export function goalOfOpen(store: Store, task: Task): string | null {
  const { goal } = store.getKvRecord(keyOf(task));
  return typeof goal === 'string' ? goal : null;
}

export const beginOpen = (store: Store, task: Task, goal: string): void =>
  store.setKvJson(keyOf(task), { goal } satisfies Open);

/** Looks whether these answers tell a project something private. */
export function noteAnswers(store: Store, task: Task, answers: ToolCallResult[]): void {
  const goal = goalOfOpen(store, task);
  if (goal !== null && answers.some((answer) => isPrivate(store, task, answer)))
    store.setKvJson(keyOf(task), { goal, knowsPrivate: true } satisfies Open);
}

function isPrivate(store: Store, task: Task, answer: ToolCallResult): boolean {
  const { id, vorlId } = task;
  const { name, content } = answer;
  if (TELL_NOTHING.has(name)) return false;
  switch (name as ToolName) {
    case 'ask_owner':
      // It may be a code.
      return /\d{4}/.test(content);
    case 'recall':
      return [...content.matchAll(/^\[(\w+)\] \(/gm)]
        .map(([, note = '']) => store.getNote(note))
        .some((note) => !note || !isOpenNote(note, task));
    case 'use_skill':
      return store
        .listPlugins(vorlId)
        .some(({ skills }) => skills.some((skill) => isPlaybook(skill) && content.includes(skill.name)));
    case 'wait_for_tasks':
      return store
        .listTasks(vorlId)
        .some((helper) => helper.parentId === id && knowsPrivate(store, { task: helper }));
    default:
      return readsIn(answer, sitesSignedInTo(store, vorlId)).some((read) => read.isPrivate);
  }
}

/** A vorl has written it, after a project that may have known anything. */
export const isPlaybook = ({ content }: Skill): boolean => content !== undefined;

/**
 * Whether a note tells a project only what its owner said, and not by its being there: a brain that has just read a code could spell
 * it with what it notes. What they said lately stands in the project's goal.
 */
export const isOpenNote = ({ source, content, createdAt }: Note, task: Task): boolean =>
  source !== 'vorl' &&
  codesIn(content).length === 0 &&
  createdAt < timeAfter(new Date(task.createdAt), -LASTS_MS);
