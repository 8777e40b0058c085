// How a project stands, in words: on its card, in its sheet and on the activity page.

import { durationText } from '../../../core/foundation/text/local-time.ts';
import type { TaskCardData } from '../../../core/foundation/vocabulary/cards/project-cards.ts';
import type { TaskOrigin } from '../../../core/foundation/vocabulary/project-statuses.ts';
import type { Task } from '../../../core/foundation/vocabulary/records.ts';
import type { Stored } from '../../../core/foundation/vocabulary/stored.ts';
import { waitingOn } from '../../../core/foundation/vocabulary/waiting-on.ts';
import { nonBlankText } from '../../client/messages/values.ts';
import { isSameDay, ownerTimeZone, timeUntil, toLocalInput } from '../../kit/words/times.ts';

/**
 * Record asks for the whole union, so a new origin doesn't compile until it has words here.
 */
export const TASK_ORIGINS: Record<TaskOrigin, string> = {
  owner: 'You asked',
  routine: 'Routine',
  trigger: 'Event',
  proactive: 'Background research',
  vorl: 'Helper',
};

export type TaskGlyphName = 'spinner' | 'clock' | 'hand' | 'check' | 'bang' | 'cross';

export interface TaskState {
  label: string;
  tone: 'accent' | 'muted' | 'orange' | 'green' | 'red';
  glyph: TaskGlyphName;
  /** The step that a running project is on. */
  doing: string | null;
}

/** What a project's card carries in its data. */
export type TaskFields = Stored<TaskCardData>;

/**
 * Below this the label tells no time: after 29 s it is "Working on it", after 30 s "Working on it
 * · 30 s".
 */
const SHOWS_TIME_AFTER_MS = 30_000;

/**
 * Works on stored fields, which may be missing or malformed. A status that is absent or unknown
 * ends in the default, which is also where "queued" gets its "Up next". Only the running case can
 * fill doing.
 */
export function taskState(task: TaskFields, now = Date.now()): TaskState {
  switch (task.status) {
    case 'running': {
      // A start that is missing or can't be read becomes NaN, and NaN >= 30000 is false, so the
      // label just leaves the time out.
      const elapsed = now - Date.parse(nonBlankText(task.startedAt) ?? '');
      const time = elapsed >= SHOWS_TIME_AFTER_MS ? ` · ${durationText(elapsed)}` : '';
      const doing = nonBlankText(task.now)?.trim() ?? null;
      return { label: `Working on it${time}`, tone: 'accent', glyph: 'spinner', doing };
    }
    case 'waiting':
      return waitingState(task, now);
    case 'completed':
      return { label: 'Done', tone: 'green', glyph: 'check', doing: null };
    case 'failed':
      return { label: "Couldn't finish", tone: 'red', glyph: 'bang', doing: null };
    case 'cancelled':
      return { label: 'Stopped', tone: 'muted', glyph: 'cross', doing: null };
    default:
      return { label: 'Up next', tone: 'muted', glyph: 'clock', doing: null };
  }
}

function waitingState({ waitingOn, until }: TaskFields, now: number): TaskState {
  const waiting = { tone: 'muted', glyph: 'clock', doing: null } as const;
  if (waitingOn === 'timer') return { label: `Checking back ${wakeTime(until, now)}`, ...waiting };
  if (waitingOn === 'helper') return { label: 'Waiting for a helper', ...waiting };
  // Also catches a waitingOn that is missing or unknown. Of the waits, only this one gets the
  // orange hand.
  return { label: 'Waiting for you', tone: 'orange', glyph: 'hand', doing: null };
}

/** "at 14:05", and with its day when that is another one. */
function wakeTime(until: unknown, now: number): string {
  const instant = nonBlankText(until) ?? '';
  // The last five characters are the clock time, as in "15:05". An instant that can't be read
  // leaves an empty string, and the label says "later".
  const clock = toLocalInput(instant, ownerTimeZone()).slice(-5);
  if (!clock) return 'later';
  // The day is the owner's: 23:30 UTC on 5 October is already the 6th in Lisbon, so the text comes
  // from timeUntil and begins with "tomorrow at".
  return isSameDay(instant, now) ? `at ${clock}` : timeUntil(instant, now);
}

/** For whom or what a project waits, as its card carries it. */
function taskWaitState(task: Task): Pick<TaskFields, 'waitingOn' | 'until'> | null {
  const wait = waitingOn(task);
  // null adds no fields when stateOfTask spreads it, and until is filled for a timer only.
  return wait && { waitingOn: wait.on, until: wait.on === 'timer' ? wait.until : null };
}

/**
 * Passes no step, so doing is null here even for a running task. When now is left out, undefined
 * sets off the Date.now() default in taskState.
 */
export const stateOfTask = (task: Task, now?: number): TaskState =>
  taskState({ status: task.status, startedAt: task.startedAt, ...taskWaitState(task) }, now);

/**
 * Decides whether the sheet keeps asking and offers to stop; a status that isn't listed counts as
 * over.
 */
export const isOpenTask = ({ status }: Task): boolean =>
  status === 'queued' || status === 'running' || status === 'waiting';
