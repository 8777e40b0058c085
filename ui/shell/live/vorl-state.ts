// What the page knows of one vorl, and how each event changes it.

import type { EventView, TypingView } from '../../../api/views.ts';
import type { Approval, Message, Owner, Task, Vorl } from '../../../core/foundation/records.ts';
import type { AvatarMood } from '../../village/avatar/moods.ts';

export interface VorlState {
  vorl: Vorl | null;
  owner: Owner | null;
  /** Oldest first, from the newest page back to the earliest that was asked for. */
  messages: Message[];
  hasEarlier: boolean;
  /** Newest first. */
  tasks: Task[];
  /** Those that wait for the owner. */
  approvals: Approval[];
  /** The reply so far. */
  typing: string | null;
  pondering: boolean;
  /** The tool in use. */
  doing: string | null;
  /** How many projects were completed since the vorl is on screen. */
  successes: number;
  /** Grows when routines or rules change, so that whoever shows them reads them again. */
  version: number;
}

const SILENT = { typing: null, pondering: false, doing: null };

export const UNKNOWN_VORL: VorlState = {
  vorl: null,
  owner: null,
  messages: [],
  hasEarlier: false,
  tasks: [],
  approvals: [],
  ...SILENT,
  successes: 0,
  version: 0,
};

export type LoadedVorl = Pick<
  VorlState,
  'vorl' | 'owner' | 'messages' | 'hasEarlier' | 'tasks' | 'approvals'
>;

/** Takes what was loaded, and the events that came while it was on its way. */
export function withLoaded(state: VorlState, loaded: LoadedVorl, missed: EventView[]): VorlState {
  const continues = state.messages.some(({ id }) => id === loaded.messages[0]?.id);
  const next = continues
    ? { ...loaded, messages: joinPages(state.messages, loaded.messages), hasEarlier: state.hasEarlier }
    : loaded;
  return missed.reduce(foldVorlEvent, { ...state, ...next, ...SILENT });
}

/** Both pages without what stands in both. */
export function joinPages(earlier: Message[], later: Message[]): Message[] {
  const overlap = earlier.findIndex(({ id }) => id === later[0]?.id);
  return [...(overlap < 0 ? earlier : earlier.slice(0, overlap)), ...later];
}

export function foldVorlEvent(state: VorlState, event: EventView): VorlState {
  switch (event.type) {
    case 'message.created':
    case 'message.updated':
      return withMessage(state, event.message, event.type === 'message.created');
    case 'task.updated':
      return withTask(state, event.task);
    case 'approval.created':
    case 'approval.updated':
      return { ...state, approvals: withApproval(state.approvals, event.approval) };
    case 'vorl.updated':
      return { ...state, vorl: event.vorl };
    case 'vorl.typing':
      return event.taskId === null ? { ...state, ...typingAfter(state, event) } : state;
    case 'routine.updated':
    case 'routine.deleted':
      return { ...state, version: state.version + 1 };
    case 'activity.created':
      return /^rule|^feedback$/.test(event.activity.type) ? { ...state, version: state.version + 1 } : state;
    default:
      return state;
  }
}

function withMessage(state: VorlState, message: Message, isNew: boolean): VorlState {
  const isBeforeFirstPage = state.hasEarlier && message.createdAt < (state.messages[0]?.createdAt ?? '');
  if (isBeforeFirstPage) return state;
  const isReply = isNew && message.role === 'vorl' && message.taskId === null;
  return { ...state, messages: put(state.messages, message).sort(byTime), ...(isReply && SILENT) };
}

function withTask(state: VorlState, task: Task): VorlState {
  const before = state.tasks.find(({ id }) => id === task.id);
  const succeeded =
    task.status === 'completed' && before?.status !== 'completed' && task.origin !== 'proactive';
  return {
    ...state,
    tasks: put(state.tasks, task).sort((a, b) => byTime(b, a)),
    successes: state.successes + Number(succeeded),
  };
}

const withApproval = (approvals: Approval[], approval: Approval): Approval[] =>
  approval.status === 'pending' ? put(approvals, approval) : approvals.filter(({ id }) => id !== approval.id);

function typingAfter({ typing }: VorlState, event: TypingView): Partial<VorlState> {
  if (event.tool !== undefined) return { doing: event.tool };
  if (event.reset) return { typing: null };
  if (event.thinking) return { pondering: true };
  return { pondering: false, typing: event.replace ? event.delta : (typing ?? '') + event.delta };
}

/** The list with the record in place of its older self, or at the end. */
function put<Kept extends { id: string }>(list: Kept[], record: Kept): Kept[] {
  const isKnown = list.some(({ id }) => id === record.id);
  return isKnown ? list.map((each) => (each.id === record.id ? record : each)) : [...list, record];
}

function byTime(a: { createdAt: string; id: string }, b: { createdAt: string; id: string }): number {
  if (a.createdAt !== b.createdAt) return a.createdAt < b.createdAt ? -1 : 1;
  return a.id < b.id ? -1 : 1;
}

/** How the vorl looks, and what it is up to in a few words. */
export function demeanour(
  { vorl, messages, tasks, approvals }: VorlState,
  { thinking, happy }: { thinking: boolean; happy: boolean },
): { mood: AvatarMood; statusText: string } {
  if (vorl?.status === 'paused') return { mood: 'paused', statusText: 'Paused' };
  if (thinking) return { mood: 'thinking', statusText: 'Thinking…' };

  const questions = messages.filter(({ kind, data }) => kind === 'question' && data.status === 'open');
  const open = approvals.length + questions.length;
  if (open > 0)
    return { mood: 'waiting', statusText: `Needs you for ${open === 1 ? 'one thing' : `${open} things`}` };

  const projects = tasks.filter(({ origin }) => origin !== 'proactive');
  const running = projects.filter(({ status }) => status === 'running').length;
  const active = running + projects.filter(({ status }) => status === 'queued').length;
  return {
    mood: happy ? 'happy' : running > 0 ? 'working' : 'idle',
    statusText: active > 0 ? `Working on ${active} project${active === 1 ? '' : 's'}` : 'Here for you',
  };
}
