import { asSaid } from '../../foundation/text/pasted.ts';
import type { Message, Task, ToolCallResult, Vorl } from '../../foundation/vocabulary/records.ts';
import { withoutName } from '../../tools/policy/requests.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { openTasksOf } from '../chat/chat-note.ts';
import type { RuntimeContext } from '../context.ts';
import { ALARM_TOOLS, CHANGING_TOOLS, STARTED_WORK_TOOLS, WEB_SOURCE_TOOLS } from './telling-tools.ts';

/** What a reply is judged by. */
export interface TurnSoFar {
  vorl: Vorl;
  /** What the owner wrote this time, and all of it in one. */
  messages: Message[];
  asked: string;
  /** How many messages the owner had written before; ten stand for any more. */
  heard: number;
  /** What the vorl last said here, oldest first. */
  said: string[];
  /** The projects that were open when the turn began. */
  projects: Task[];
  canSearch: boolean;
  /** What tools answered in this turn. */
  results: ToolCallResult[];
  /** Which alarms and routines the brain wanted to change, also where it wasn't let. */
  triedToChange: string[];
}

/** What a turn that answers these messages knows before its first reply. */
export function startOfTurn(
  context: RuntimeContext,
  vorl: Vorl,
  { chat, messages, canSearch }: { chat: string; messages: Message[]; canSearch: boolean },
): TurnSoFar {
  const { store } = context;
  return {
    vorl,
    messages,
    asked: messages.map(({ text }) => withoutName(text, vorl.name)).join('\n'),
    heard: store.countOwnerMessages(chat, { most: messages.length + 10 }) - messages.length,
    said: store.recentVorlTexts(chat, 8),
    projects: openTasksOf(context, vorl.id),
    canSearch,
    results: [],
    triedToChange: [],
  };
}

/** The turn without what the owner pasted: nothing is done for that. */
export function inOwnWords(turn: TurnSoFar): TurnSoFar {
  const messages = turn.messages.map(asSaid);
  return {
    ...turn,
    messages,
    asked: messages.map(({ text }) => withoutName(text, turn.vorl.name)).join('\n'),
  };
}

/** What the owner wrote just before this turn, oldest first and without what they pasted. */
export const ownerBefore = ({ store }: RuntimeContext, { vorl, messages }: TurnSoFar): Message[] =>
  store
    .listMessages(vorl.id, { before: messages[0]?.createdAt, limit: MESSAGES_READ })
    .filter(({ role }) => role === 'owner')
    .map(asSaid);
const MESSAGES_READ = 16;

const hasUsed =
  (tools: ReadonlySet<string>) =>
  ({ results }: TurnSoFar): boolean =>
    results.some(({ name, isError }) => tools.has(name) && !isError);

export const hasBegunWork = hasUsed(STARTED_WORK_TOOLS);
export const hasSetAlarm = hasUsed(ALARM_TOOLS);
export const hasSetRoutine = hasUsed(new Set<ToolName>(['create_routine', 'update_routine']));
export const hasNoted = hasUsed(new Set<ToolName>(['remember']));
export const hasChangedRoutine = hasUsed(new Set<ToolName>(['update_routine']));

/** Something that is neither an alarm nor a routine was ended or changed, as far as the names of tools tell. */
export const hasDoneOther = ({ results }: TurnSoFar): boolean =>
  results.some(
    ({ name, isError }) =>
      !isError && (name.includes('__') || (CHANGING_TOOLS.has(name) && !ALARM_TOOLS.has(name))),
  );

const hasStartedTask = hasUsed(new Set<ToolName>(['start_task']));

/** In this turn, or before a stop that cut it off. */
export function hasBegunProject(turn: TurnSoFar): boolean {
  const { projects, messages } = turn;
  return (
    hasStartedTask(turn) || projects.some(({ originRef }) => messages.some(({ id }) => id === originRef))
  );
}

/** Also when nothing was found. */
export function hasSearched({ results }: TurnSoFar): boolean {
  return results.some(({ name }) => WEB_SOURCE_TOOLS.has(name));
}

/** What tools did, in the chat and in projects. */
export const callsSince = (store: RuntimeContext['store'], vorlId: string, since: string) =>
  store
    .listActivity({ vorlId, since, limit: 1000 })
    .filter(({ type, data }) => type === 'tool' && !data.isError);
