// What the page knows of one vorl, and how each event changes it.

import type { EventView } from '../../../api/views.ts';
import type { Approval, Owner, Task, Vorl } from '../../../core/foundation/vocabulary/records.ts';
import type { AvatarMood } from '../../avatar/moods.ts';
import { formatCounted } from '../../kit/words/counts.ts';
import { byTime, type ChatState, foldChatEvent, put, UNKNOWN_CHAT } from './chat-state.ts';

export interface VorlState extends ChatState {
  vorl: Vorl;
  owner: Owner | null;
  /** Newest first. */
  tasks: Task[];
  /** Those that wait for the owner. */
  approvals: Approval[];
  /** How many projects were completed since the vorl is on screen. */
  successes: number;
  /** Grows when routines, triggers, rules or notes change, so that whoever shows them reads them again. */
  version: number;
}

/** Before anything but the vorl itself is loaded. */
export const unknownVorl = (vorl: Vorl): VorlState => ({
  ...UNKNOWN_CHAT,
  vorl,
  owner: null,
  tasks: [],
  approvals: [],
  successes: 0,
  version: 0,
});

export function foldVorlEvent(state: VorlState, event: EventView): VorlState {
  switch (event.type) {
    case 'task.updated':
      return withTask(state, event.task);
    case 'approval.created':
    case 'approval.updated':
      return { ...state, approvals: withApproval(state.approvals, event.approval) };
    case 'vorl.updated':
      return { ...state, vorl: event.vorl };
    case 'routine.updated':
    case 'routine.deleted':
    case 'lists.changed':
      return { ...state, version: state.version + 1 };
    case 'activity.created':
      return event.activity.type === 'rule_added' || event.activity.type === 'feedback'
        ? { ...state, version: state.version + 1 }
        : state;
    default:
      return foldChatEvent(state, event);
  }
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

export const IDLE_STATUS = 'Here for you';

/** How the vorl looks, and what it is up to in a few words. */
export function demeanour(
  { vorl, messages, tasks, approvals }: VorlState,
  { thinking, happy }: { thinking: boolean; happy: boolean },
): { mood: AvatarMood; statusText: string } {
  if (vorl.status === 'paused') return { mood: 'paused', statusText: 'Paused' };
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
    statusText: active > 0 ? `Working on ${formatCounted(active, 'project')}` : IDLE_STATUS,
  };
}
