// Whether a brain has anything private before it. Whoever looks at strangers' pages tells them something by each choice, of a
// page, a button or a moment. So a project begins with nothing that it could give away, and may then look wherever it wants.

import { ROW_KEYS } from '../foundation/storage/row-keys.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Plugin, Skill, Task, ToolCallResult } from '../foundation/vocabulary/records.ts';
import type { ToolName } from './tool-names.ts';
import { readsIn, sitesSignedInTo } from './what-was-read.ts';

/** A project that began with words of its owner's, and what it was asked for in them. */
interface Open {
  goal: string;
  /** True as soon as it has read something private. */
  knowsPrivate?: boolean;
}

/** These tell a project nothing but what it did itself. Even a file's name may be taken, or a note known. */
const TELL_NOTHING: ReadonlySet<string> = new Set<ToolName>([
  'delegate',
  'hand_in',
  'message_owner',
  'wait_until',
]);

/** What the owner says may be a password. */
const ANSWERS: ReadonlySet<string> = new Set<ToolName>(['ask_owner', 'recall']);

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
  if (answers.some((answer) => isPrivate(store, task, answer))) learnsPrivate(store, task);
}

/** From now on, a project knows something private. */
export function learnsPrivate(store: Store, task: Task): void {
  const goal = goalOfOpen(store, task);
  if (goal !== null) store.setKvJson(keyOf(task), { goal, knowsPrivate: true } satisfies Open);
}

function isPrivate(store: Store, { id, vorlId }: Task, answer: ToolCallResult): boolean {
  const { name, content } = answer;
  if (TELL_NOTHING.has(name)) return false;
  if (name === ('wait_for_tasks' satisfies ToolName)) {
    const helpers = store.listTasks(vorlId).filter(({ parentId }) => parentId === id);
    return helpers.some((task) => knowsPrivate(store, { task }));
  }
  const isOwnSkill = ({ skills }: Plugin) =>
    skills.some((skill) => isPlaybook(skill) && content.includes(skill.name));
  if (name === ('use_skill' satisfies ToolName)) return store.listPlugins(vorlId).some(isOwnSkill);
  return ANSWERS.has(name) || readsIn(answer, sitesSignedInTo(store, vorlId)).some((read) => read.isPrivate);
}

/** A vorl has written it, after a project that may have known anything. */
export const isPlaybook = ({ content }: Skill): boolean => content !== undefined;
