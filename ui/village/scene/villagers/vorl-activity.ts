// What each vorl is up to, as far as the village shows it.

import { useEffect, useState } from 'react';
import type { EventView } from '../../../../api/views.ts';
import { collapseSpaces, cutAtWord } from '../../../../core/foundation/text/text.ts';
import type { Task } from '../../../../core/foundation/vocabulary/records.ts';
import { toolActivity } from '../../../chat/tasks/tool-activity.ts';
import { onChanges } from '../../../client/events/event-stream.ts';
import { api } from '../../../client/requests/api.ts';
import { transport } from '../../../client/transport.ts';
import type { Work } from './village-vorl.ts';

/** How long a vorl stays out after a chat or a call. */
export const OUT_WINDOW_MS = 20 * 60_000;

/**
 * Never changed in place: every update makes a new object, and an unchanged one tells React that
 * there is nothing to draw.
 */
export interface Activity {
  /** Its open projects. */
  tasks: Task[];
  /** What its running project is using. */
  tool: string | null;
  thinking: boolean;
  /**
   * In milliseconds, or null while no chat is known.
   */
  lastChatAt: number | null;
}

export const EMPTY_ACTIVITY: Activity = { tasks: [], tool: null, thinking: false, lastChatAt: null };

/** The open states, by which of them the sign tells first. */
const WORK_ORDER = ['running', 'waiting', 'queued'];

export function workSummary({ tasks, tool }: Pick<Activity, 'tasks' | 'tool'>): Work | null {
  // Both are date texts that are compared as text, so the latest start comes first among projects
  // of the same status.
  const started = (task: Task) => task.startedAt ?? task.createdAt;
  // `filter` makes a copy, so the sort doesn't touch the list in the state.
  const [first, ...others] = tasks
    .filter(({ origin, status }) => origin !== 'proactive' && WORK_ORDER.includes(status))
    .sort(
      (a, b) =>
        WORK_ORDER.indexOf(a.status) - WORK_ORDER.indexOf(b.status) || started(b).localeCompare(started(a)),
    );
  if (!first) return null;
  // Falls back when no tool is in use or the tool has no label.
  const running = (tool && toolActivity(tool)?.label) || 'Working on it';
  const doing =
    first.status === 'running' ? running : first.status === 'waiting' ? 'Waiting for you' : 'About to start';
  return {
    title: shortTitle(first.title || first.goal),
    detail: others.length > 0 ? `${doing} · ${others.length} more after this` : doing,
  };
}

/**
 * Up to 44 characters stay as they are. A longer title is cut to 43, which leaves room for the
 * ellipsis.
 */
function shortTitle(text: string, max = 44): string {
  const words = collapseSpaces(text);
  return words.length <= max ? words : cutAtWord(words, max - 1, max * 0.6);
}

/**
 * An open project keeps a vorl out however long ago the chat was. After exactly twenty minutes the
 * window is over.
 */
export function isOut(activity: Activity, now: number): boolean {
  const { thinking, lastChatAt } = activity;
  return (
    thinking || workSummary(activity) !== null || (lastChatAt !== null && now - lastChatAt < OUT_WINDOW_MS)
  );
}

/** What an event changes, if anything. */
export function foldActivity(activity: Activity, event: EventView, now: number): Activity {
  // The task is taken out and added again, so an update never doubles it. One that is no longer
  // open stays out and clears the tool.
  if (event.type === 'task.updated') {
    const others = activity.tasks.filter(({ id }) => id !== event.task.id);
    const isOpen = WORK_ORDER.includes(event.task.status);
    return isOpen
      ? { ...activity, tasks: [...others, event.task] }
      : { ...activity, tasks: others, tool: null };
  }
  // An event without a `tool` field changes nothing, while an empty one says that the tool is
  // done.
  if (event.type === 'vorl.typing' && event.taskId && event.tool !== undefined)
    return { ...activity, tool: event.tool || null };
  if (event.type !== 'message.created') return activity;
  const { role, taskId } = event.message;
  // The owner's message starts the thinking and a reply in the chat ends it. A message that
  // belongs to a task leaves it as it was, but still counts as the last chat.
  return {
    ...activity,
    lastChatAt: now,
    thinking: role === 'owner' || (taskId !== null && activity.thinking),
  };
}

/** By vorl, always up to date. */
export function useVorlActivity(vorlIds: string[]): Record<string, Activity> {
  const [all, setAll] = useState<Record<string, Activity>>({});
  // Callers may pass a new array on every render. The joined text stays equal for the same ids, so
  // the stream isn't opened again. Ids must not contain a comma.
  const key = vorlIds.join();

  useEffect(() => {
    if (!key) return;
    const ids = key.split(',');
    // Answers that arrive after the cleanup are dropped.
    let isOpen = true;
    function change(id: string, changed: (activity: Activity) => Activity): void {
      if (!isOpen || !ids.includes(id)) return;
      // The updater works from the latest state, so answers and events that arrive close together
      // don't undo each other's fields.
      setAll((known) => {
        const before = known[id] ?? EMPTY_ACTIVITY;
        const after = changed(before);
        return after === before ? known : { ...known, [id]: after };
      });
    }
    async function loadChats(): Promise<void> {
      for (const { vorl, thinking, last } of await api.chats())
        change(vorl.id, (known) => ({
          ...known,
          thinking,
          lastChatAt: last ? Date.parse(last.at) : known.lastChatAt,
        }));
    }
    async function loadTasks(id: string): Promise<void> {
      const tasks = await api.openTasks(id);
      change(id, (known) => ({ ...known, tasks }));
    }
    // Without an answer a vorl shows no work until an event tells of some, or the stream opens again.
    const load = () => void Promise.allSettled([loadChats(), ...ids.map(loadTasks)]);

    // Loading waits for 'ready', when the stream is already listening, so a change made after the
    // answer still arrives as an event.
    const stream = transport().events(api.eventsUrl());
    stream.addEventListener('ready', load);
    onChanges(stream, ['task.updated', 'vorl.typing', 'message.created'], (event) =>
      change(event.vorlId, (known) => foldActivity(known, event, Date.now())),
    );
    return () => {
      isOpen = false;
      stream.close();
    };
  }, [key]);

  // A vorl has no entry until something is known of it, so a reader must expect undefined.
  return all;
}
