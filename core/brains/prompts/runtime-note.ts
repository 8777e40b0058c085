// The note that comes with the owner's messages: the time, what is under way, and what is worth remembering.

import { durationText, formatLocalTime, zoneClock } from '../../foundation/text/local-time.ts';
import { collapseSpaces, counted, truncate } from '../../foundation/text/text.ts';
import { ANSWER_THIS, BRAIN_LINES, NO_PROJECTS, nowLine } from '../../foundation/vocabulary/frames.ts';
import type { Task } from '../../foundation/vocabulary/records.ts';
import { waitingOn } from '../../foundation/vocabulary/waiting-on.ts';

export interface RuntimeNote {
  now: Date;
  timezone: string;
  locale?: string | null;
  channel: string;
  /** Where the vorl thinks; left out when it is neither here nor with Kelvo's own service. */
  brain?: 'cloud' | 'device' | null;
  /** On a voice call; `again` when the chat already holds this call's instructions. */
  call?: { greeting: string; again: boolean } | null;
  openTasks: Task[];
  /** How each project is going, by its id. */
  taskDetail?: Map<string, string>;
  openQuestions: { id: string; question: string; taskTitle: string }[];
  pendingApprovals: number;
  apps: string[];
  folders?: string | null;
  connect?: string | null;
  mailWaits?: string | null;
  vorls?: string | null;
  style?: string | null;
  /** Older messages that match what the owner writes about. */
  recalled?: string | null;
  memory: string;
}

/** Opens the instructions of a voice call; its greeting follows in double quotes. */
export const CALL_OPENING = 'Live voice call: you picked up with';

export function runtimeNote(note: RuntimeNote): string {
  const { openQuestions, pendingApprovals, apps, recalled, memory } = note;
  const lines = [
    nowLine(formatLocalTime(note.now, note.timezone, note.locale), note.channel),
    note.brain && BRAIN_LINES[note.brain],
    note.call && callLine(note.call),
    ...openTaskLines(note),
    openQuestions.length > 0 && 'Questions waiting for their answer:',
    ...openQuestions.map(({ id, question, taskTitle }) => `- ${id} (project "${taskTitle}"): ${question}`),
    pendingApprovals > 0 && `Approvals waiting on them: ${pendingApprovals}`,
    apps.length > 0 && `Apps your projects can use: ${apps.join(', ')}`,
    note.folders,
    note.connect,
    note.mailWaits,
    note.vorls,
    note.style,
    recalled && `From earlier in your chats (no longer in view; use it as your own memory):\n${recalled}`,
    memory && `Notes that may be relevant:\n${memory}`,
  ];
  return lines.filter(Boolean).join('\n');
}

function callLine({ greeting, again }: { greeting: string; again: boolean }): string {
  if (again)
    return "Still on the voice call: spoken aloud, one to three short sentences, the first one short; no lists, links, markdown or emoji. Don't deliberate: think for at most one very short sentence, then answer. When it's over (goodbye, that's all, or they ask you to hang up), say a short goodbye and call end_call in the same reply; never while they still want something.";
  return `${CALL_OPENING} "${greeting}" and everything you write is spoken aloud. Answer in one to three short, natural sentences, with no lists, links, markdown, emoji or reactions. Put the answer first, in a short first sentence (a handful of words), because it is spoken the moment it is written. Don't deliberate: think for at most one very short sentence, then answer. Anything long becomes a project that you follow up on in the chat. When the call comes to its natural end (they say goodbye or that's all, ask you to hang up, or have what they rang for), say a short goodbye and call end_call in the same reply. Never hang up on someone who still wants something; when unsure, ask if there is anything else.`;
}

function openTaskLines({ openTasks, taskDetail }: RuntimeNote): string[] {
  if (openTasks.length === 0) return [NO_PROJECTS];
  const lines = openTasks.slice(0, 12).map(({ id, status, title }) => {
    const detail = taskDetail?.get(id);
    return `- ${id} · ${status} · ${title}${detail ? ` · ${detail}` : ''}`;
  });
  const honesty =
    "When they ask how a project is going, say only what these lines show: how long, what it did last, what it waits for. Don't guess what it is waiting on, or when it will be done.";
  return ['Open projects:', ...lines, ...(taskDetail ? [honesty] : [])];
}

/** Brings the brain back from the note to what the owner wrote. */
export function answerThisNote(texts: string[]): string {
  const lines = texts.map((text) => truncate(collapseSpaces(text), 120)).filter(Boolean);
  if (lines.length === 0) return '';
  return [ANSWER_THIS, ...lines.map((line) => `"${line}"`)].join('\n');
}

/** How a project is going, in one line. `last` is what it did last. */
export function taskStatusLine(
  task: Task,
  { now, last, timeZone }: { now: Date; last: string | null; timeZone: string },
): string {
  if (task.status === 'queued') return 'not started yet';
  const wait = waitingOn(task);
  if (!wait) {
    const worked = task.startedAt ? now.getTime() - Date.parse(task.startedAt) : 0;
    return `working for ${durationText(worked)}, ${counted(task.steps, 'step')} so far${last ? `; last: ${last}` : ''}`;
  }
  if (wait.on === 'timer') {
    const wake = zoneClock(new Date(wait.until), timeZone);
    return `asleep on a timer until ${wake} (it will carry on by itself; it is not waiting for them)`;
  }
  if (wait.on === 'helper') return 'waiting for helper projects it started (not for them)';
  return 'waiting for them: an approval or an answer';
}
