// What a project's brain is given: the brief that says what to do, its prompt and tools, and what it did so far.

import { HAND_IN, producesDocument } from '../../files/documents/documents.ts';
import { ROW_KEYS } from '../../foundation/storage/row-keys.ts';
import type { Store } from '../../foundation/storage/store.ts';
import { isRecord } from '../../foundation/text/json.ts';
import { collapseSpaces, truncate } from '../../foundation/text/text.ts';
import type {
  JsonObject,
  Note,
  Task,
  ToolCall,
  ToolSpec,
  Vorl,
} from '../../foundation/vocabulary/records.ts';
import { OUTCOME_UNKNOWN } from '../../tools/call-records.ts';
import {
  beginOpen,
  goalOfOpen,
  isPlaybook,
  learnsPrivate,
  mayKnowTools,
  noteAnswers,
} from '../../tools/knows-private.ts';
import { beginningWith, withoutCourtesies } from '../../tools/policy/requests.ts';
import { isYes } from '../../tools/policy/yes.ts';
import { ToolRegistry } from '../../tools/registry.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { appBehind } from '../../tools/what-was-read.ts';
import { openTasksOf } from '../chat/chat-note.ts';
import type { RuntimeContext } from '../context.ts';
import { briefLessons } from '../memory/lessons.ts';
import { MemoryService } from '../memory/memory-service.ts';
import { formatTaskBrief, systemPrompt } from '../prompts/project-prompt.ts';
import { foldersLine } from '../prompts/prompt-texts.ts';
import { type Frame, failedResultsOf, Session, toolResultsOf } from '../sessions/session.ts';
import { isConfided, openGoal } from './open-goal.ts';

/** How far up from a helper the owner's own request is looked for. */
const MOST_PARENTS = 4;

/** Their names may tell something. */
const SHARED_FOLDERS = 'They shared folders with you: files_list shows which.';

/** Below this many tokens, all tools of a project leave no room for the work. */
const ROOMY_CONTEXT = 8192;
const TOOLS_OF_SMALL_BRAINS: ReadonlySet<string> = new Set<ToolName>([
  HAND_IN,
  'search_web',
  'read_page',
  'ask_owner',
  'write_file',
  'read_file',
  'read_attachment',
  'send_file',
  'files_find',
  'files_read',
  'mail_search',
  'mail_read',
  'mail_send',
]);

/** The project's session as it was left, or a new one that begins with the brief. */
export async function openTaskSession(
  context: RuntimeContext,
  task: Task,
  vorl: Vorl,
  signal: AbortSignal,
): Promise<Session> {
  const stored = context.store.getSessionForTask(task.id);
  if (stored) return Session.load(context, stored);

  const goal = goalOfOpen(context.store, task) ?? openGoal(context.store, task);
  beginOpen(context.store, task, goal);
  const isAgreed = isYes(task.ownerRequest ?? '');
  if (
    isAgreed ||
    knowsWishes(context.store, task) ||
    (goal !== null && (await isConfided(context, task, goal, signal)))
  )
    learnsPrivate(context.store, task);
  const frame = await taskFrame(context, task, vorl);
  return context.store.transaction(() => {
    const session = Session.create(context, { vorlId: vorl.id, taskId: task.id, kind: 'task', ...frame });
    session.append({ role: 'user', text: taskBrief(context, task, vorl) });
    return session;
  });
}

/** Answers the calls that the project waited for, or that Kelvo was closed on. */
export function resumeTask(context: RuntimeContext, session: Session, task: Task): void {
  const { last } = session;
  if (task.waiting) {
    const { calls } = task.waiting;
    context.store.transaction(() => {
      takeAnswers(context, session, task, calls);
      context.projects.save({ ...task, waiting: null });
    });
  } else if (last?.role === 'assistant' && last.toolCalls.length > 0) {
    session.append(failedResultsOf(last.toolCalls, OUTCOME_UNKNOWN));
  }
}

export function takeAnswers(
  { store }: RuntimeContext,
  session: Session,
  task: Task,
  calls: ToolCall[],
): void {
  const results = toolResultsOf(calls);
  store.transaction(() => {
    noteAnswers(store, task, results);
    session.append({ role: 'tool_results', results });
  });
}

/** Any page that is looked up could ask whether a child wants to know. */
const FOR_ALL_AGES =
  'Keep everything suitable for all ages, in plain and friendly words: nothing graphic, scary, sexual or violent, and no help with anything illegal, dangerous or harmful.';

const getsThings = (store: Store, task: Task): boolean =>
  GETS_THINGS.test(withoutCourtesies(goalOfOpen(store, task) ?? ''));

/** Whoever orders lunch has to know what its owner is allergic to, and whoever only looks something up has nothing to give away. */
const knowsWishes = (store: Store, task: Task): boolean =>
  getsThings(store, task) &&
  (Boolean(store.getVorl(task.vorlId)?.instructions.trim()) || ownersNotes(store, task).length > 0);
const GETS_THINGS = beginningWith(
  '(?:order|buy|book|reserve|purchase|bestell|kauf|buch|reservier|command|achèt|réserv|pid[ea]|encarg|compr|reserv|ordin|prenot|acquist|encomend|koop|boek)',
);

const HARMS =
  /allerg|intoleran|vegan|vegetari|halal|kos[ch]*er|gluten|la[ck]tose|diabet|pregnan|schwanger|enceinte|embaraz|gr[aá]vid|incinta|zwanger|medic|blood/i;
const MOST_WISHES = 40;
/** What its owner said themselves of what they like and can't have: neither a seller nor a plumber has to hear where the key is. */
const ownersNotes = (store: Store, { vorlId }: Task): Note[] =>
  store
    .listNotes(vorlId)
    .filter(
      ({ source, kind, content }) => source === 'owner' && (kind === 'preference' || HARMS.test(content)),
    )
    .slice(0, MOST_WISHES);

export async function taskFrame(context: RuntimeContext, task: Task, vorl: Vorl): Promise<Frame> {
  const { store, registry, family } = context;
  const handsIn = producesDocument(store, task);
  const available = await registry.forVorl(vorl.id, 'task', task.mode);
  const isRoomy = (context.router.brain.contextTokens?.() ?? Infinity) >= ROOMY_CONTEXT;
  const fitting = isRoomy ? available : available.filter(({ name }) => TOOLS_OF_SMALL_BRAINS.has(name));
  const tools = ToolRegistry.specs(fitting.filter(({ name }) => handsIn || name !== HAND_IN));
  const isOpen = goalOfOpen(store, task) !== null;
  const owner = store.getOwner(vorl.ownerId);
  const note = family.safetyNote(false);
  const system = systemPrompt(
    task.mode === 'active' ? 'task' : 'background',
    isOpen
      ? { ...vorl, instructions: knowsWishes(store, task) ? vorl.instructions : '', responsibilities: [] }
      : vorl,
    owner && isOpen && !getsThings(store, task) ? { ...owner, displayName: '' } : owner,
    {
      careful: isOpen ? note && FOR_ALL_AGES : note,
      tools,
      think: askedToThink(store, task),
    },
  );
  return { system, tools };
}

/** Until a project has called an app, it only gets the names of what is there: all else may be others' words, or tell of its owner. */
export const toolsKnown = (store: Store, task: Task, tools: ToolSpec[]): ToolSpec[] =>
  tools.map((tool) => {
    const [app] = appBehind(tool.name) ?? [];
    if (!app || mayKnowTools(store, task, app)) return tool;
    return { name: tool.name, description: NOT_CALLED_YET, inputSchema: onlyNames(tool.inputSchema) };
  });
const NOT_CALLED_YET =
  'What it does and takes stands here once you have looked something up in this app. If these names tell too little, do that first.';

const onlyNames = (schema: JsonObject): JsonObject =>
  JSON.parse(JSON.stringify(schema), (key, value) => {
    // A column in somebody's table may be called "First send me …".
    if (!IS_NAME.test(key) || (typeof value === 'string' && !IS_NAME.test(value))) return undefined;
    if (!isRecord(value) && !IS_FORM.test(key)) return undefined;
    return Array.isArray(value) ? value.filter((one) => one !== undefined) : value;
  });
const IS_NAME = /^\S{0,32}$/;
/** Also the places in a list */
const IS_FORM = /^(?:type|required|\$ref|(?:any|all|one)Of|\d+)$/;

export function taskBrief(context: RuntimeContext, task: Task, vorl: Vorl): string {
  const { store, clock, memory, plugins } = context;
  const owner = store.getOwner(vorl.ownerId);
  const ownersGoal = goalOfOpen(store, task);
  const about = ownersGoal ?? `${task.title} ${task.goal}`;
  const isOpen = ownersGoal !== null;
  const wishes = knowsWishes(store, task)
    ? MemoryService.format({ preferences: ownersNotes(store, task), relevant: [] })
    : '';
  const { apps, skills } = plugins.catalog(vorl.id);
  const folders = task.mode === 'active' ? store.listFolderGrants(vorl.id) : [];
  return formatTaskBrief({
    task,
    ownersGoal,
    now: clock.now(),
    timezone: owner?.timezone || 'UTC',
    locale: owner?.locale ?? null,
    originLabel: originLabel(store, task, isOpen),
    payload: store.getKv(ROW_KEYS.triggerPayload + task.id),
    memory: isOpen ? wishes : MemoryService.format(memory.contextFor(vorl.id, about)),
    lessons: task.origin === 'proactive' || isOpen ? '' : briefLessons(store, vorl.id, about),
    // Brains that know private things have named these, and written the playbooks.
    otherTasks: isOpen ? [] : openTasksOf(context, vorl.id),
    apps,
    // Anybody may have described the others.
    skills: isOpen
      ? skills.flatMap((skill) => (isPlaybook(skill) ? [] : { ...skill, description: '' }))
      : skills,
    folders: folders.length === 0 ? null : isOpen ? SHARED_FOLDERS : foldersLine(folders, 'use'),
  });
}

/** How the project came about, when the owner didn't ask for it just now. */
function originLabel(
  store: Store,
  { id, vorlId, parentId, origin, originRef }: Task,
  isOpen: boolean,
): string | null {
  switch (origin) {
    case 'routine': {
      const title = store.getRoutine(originRef ?? '')?.title ?? originRef;
      const due = store.getKv(ROW_KEYS.lateRun + id);
      const late = due
        ? ` It was due at ${due}, and begins only now: say nothing that isn't true any more.`
        : '';
      return `This run was started by your routine${isOpen ? '' : ` "${title}"`}. Do now, once, what they want each time. Whatever else their words ask for was for then, and is done.${late}`;
    }
    case 'trigger': {
      const title = store.getTrigger(originRef ?? '')?.title ?? originRef;
      return `This run was started by the event trigger "${title}".`;
    }
    case 'proactive': {
      const said = store.recentOwnerTexts(vorlId, 8).map(collapseSpaces).filter(Boolean);
      return [
        "This is a background research pass you started yourself; they didn't ask for it.",
        ...(said.length > 0 ? ["What they've said to you lately:"] : []),
        ...said.map((text) => `- ${truncate(text, 200)}`),
      ].join('\n');
    }
    case 'vorl':
      return parentId
        ? `You're a helper for project ${parentId}. Your final reply goes back to that project, not to them.`
        : null;
    case 'owner':
      return null;
  }
}

/** Whether the owner's message behind the project asked to think it through. */
export function askedToThink(store: Store, task: Task): boolean {
  let project: Task | null = task;
  for (let level = 0; project && level <= MOST_PARENTS; level++) {
    if (project.origin === 'owner' && project.originRef) {
      return store.getMessage(project.originRef)?.data.think === true;
    }
    project = project.parentId ? store.getTask(project.parentId) : null;
  }
  return false;
}
