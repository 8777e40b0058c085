// Gathers what the runtime note of a chat tells the brain.

import { isCallChannel } from '../../foundation/vocabulary/channels.ts';
import { STYLE_MARK } from '../../foundation/vocabulary/frames.ts';
import { OPEN_STATUSES } from '../../foundation/vocabulary/project-statuses.ts';
import type { FolderGrant, Message, Task, Vorl } from '../../foundation/vocabulary/records.ts';
import { pendingCallsOf } from '../../foundation/vocabulary/waiting-on.ts';
import type { RuntimeContext } from '../context.ts';
import { CHAT_LESSONS_HEADING, chatLessons } from '../memory/lessons.ts';
import { isMemoryBrief } from '../memory/memory-brief.ts';
import { MemoryService } from '../memory/memory-service.ts';
import { connectNote } from '../prompts/connect-notes.ts';
import { ownerText } from '../prompts/owner-message.ts';
import { firstNameOf, foldersLine } from '../prompts/prompt-texts.ts';
import { CALL_OPENING, type RuntimeNote, runtimeNote, taskStatusLine } from '../prompts/runtime-note.ts';
import { chatLimits, recallBudget } from '../sessions/chat-limits.ts';
import { recallLines } from '../sessions/recall.ts';
import type { Session } from '../sessions/session.ts';
import { styleLine, type WritingStyle, writingStyle } from '../tone/writing-style.ts';

const FOLDERS_START = 'Folders you may look in:';
const NO_FOLDERS_LINE = `${FOLDERS_START} none now`;

export interface ChatTurn {
  /** What the owner wrote, oldest first. */
  messages: Message[];
  channel: string;
  /** What the vorl said when it picked up; only on a voice call. */
  greeting?: string | null;
  /** How the owner writes to this vorl. */
  style: WritingStyle | null;
}

/** The runtime note that follows the owner's messages. */
export function turnNote(context: RuntimeContext, session: Session, vorl: Vorl, turn: ChatTurn): string {
  const { messages, channel, greeting, style } = turn;
  const owner = context.store.getOwner(vorl.ownerId);
  const about = messages.length > 0 ? messages.map(({ text }) => text) : vorl.responsibilities;
  const facts = chatFacts(context, session, vorl, { channel, about: about.join(' '), style });
  const { timezone, locale } = facts;
  return runtimeNote({
    ...facts,
    brain: whereItThinks(context),
    call: greeting ? { greeting, again: knowsCall(session, greeting) } : null,
    folders: foldersOnce(session, context.store.listFolderGrants(vorl.id)),
    connect: connectGuidance(context, session, vorl.id, messages),
    mailWaits: context.mailUpkeep.waitsNote(vorl.id, timezone, locale ?? undefined),
    vorls: context.shortMode.short ? null : context.relay.note(vorl.id),
    recalled: recallLines(context, session, {
      chat: vorl.id,
      writerOf: ({ role }) => (role === 'owner' ? (firstNameOf(owner) ?? 'them') : 'you'),
      timeZone: timezone,
      messages,
      budget: recallBudget(chatLimits(context, session.record)),
    }),
  });
}

/** What every note of a chat tells, whoever speaks first. */
export function chatFacts(
  context: RuntimeContext,
  session: Session,
  vorl: Vorl,
  { channel, about, style }: { channel: string; about: string; style: WritingStyle | null },
): RuntimeNote {
  const { store, clock } = context;
  const owner = store.getOwner(vorl.ownerId);
  const timezone = owner?.timezone ?? 'UTC';
  const openTasks = openTasksOf(context, vorl.id);
  return {
    now: clock.now(),
    timezone,
    locale: owner?.locale,
    channel,
    openTasks,
    taskDetail: taskDetails(context, openTasks, timezone),
    openQuestions: openQuestions(context, vorl.id),
    pendingApprovals: store.listApprovals(vorl.id, 'pending').length,
    apps: context.plugins.catalog(vorl.id).apps,
    style: styleOnce(session, styleLine(style, vorl.tone, firstNameOf(owner))),
    memory: [memoryNote(context, session, vorl.id, about), lessonsOnce(context, session, vorl.id)]
      .filter(Boolean)
      .join('\n'),
  };
}

/** The notes that matter now and that the chat doesn't show yet. */
export function memoryNote(context: RuntimeContext, session: Session, vorlId: string, text: string): string {
  const { preferences, relevant } = context.memory.contextFor(vorlId, text);
  if (preferences.length + relevant.length === 0) return '';

  const shown = notesShown(session);
  const isNew = ({ id }: { id: string }) => !shown.includes(`[${id}]`);
  const { short } = context.shortMode;
  const left = {
    preferences: preferences.filter(isNew).slice(0, short ? 6 : 25),
    relevant: relevant.filter(isNew).slice(0, short ? 3 : 8),
  };
  if (left.preferences.length + left.relevant.length === 0) return '(nothing new since earlier in this chat)';
  return MemoryService.format(left);
}

/** What the vorl has learned, when that is not what the chat last heard of it. */
function lessonsOnce({ store, shortMode }: RuntimeContext, session: Session, vorlId: string): string {
  const lessons = chatLessons(store, vorlId, shortMode.short);
  const [, ...lists] = notesShown(session).split(CHAT_LESSONS_HEADING);
  const last = lists.at(-1);
  if (last === undefined) return lessons;
  if (CHAT_LESSONS_HEADING + /^(?:\n- .*)*/.exec(last)?.[0] === (lessons || CHAT_LESSONS_HEADING)) return '';
  return `${lessons || `${CHAT_LESSONS_HEADING} nothing now`}\n(This replaces what you had learned before.)`;
}

function notesShown({ transcript }: Session): string {
  return transcript
    .flatMap((entry) =>
      entry.role === 'note' || (entry.role === 'user' && isMemoryBrief(entry)) ? [entry.text] : [],
    )
    .join('\n');
}

/** The newest first. Read by status: there are few open projects, and more and more finished ones. */
export function openTasksOf({ store }: RuntimeContext, vorlId: string): Task[] {
  return store
    .tasksWithStatus(OPEN_STATUSES)
    .filter((task) => task.vorlId === vorlId && task.origin !== 'proactive')
    .reverse()
    .slice(0, 12);
}

/** How each project is going, by its id. */
function taskDetails({ store, clock }: RuntimeContext, tasks: Task[], timeZone: string): Map<string, string> {
  const now = clock.now();
  return new Map(
    tasks.map((task) => {
      const last = store.lastActivity(task.id)?.summary ?? null;
      return [task.id, taskStatusLine(task, { now, last, timeZone })];
    }),
  );
}

/** What projects wait to hear from their owner. */
function openQuestions({ store }: RuntimeContext, vorlId: string): RuntimeNote['openQuestions'] {
  const waiting = store.tasksWithStatus(['waiting']).filter((task) => task.vorlId === vorlId);
  return waiting.flatMap((task) => {
    const cards = pendingCallsOf(task).map(({ questionId }) => questionId && store.getMessage(questionId));
    return cards.flatMap((card) =>
      card ? [{ id: card.id, question: card.text, taskTitle: task.title }] : [],
    );
  });
}

/** How the owner writes to this vorl; nobody writes on a call. */
export function ownerStyle({ store }: RuntimeContext, vorlId: string, channel: string): WritingStyle | null {
  return isCallChannel(channel) ? null : writingStyle(store.recentOwnerTexts(vorlId, 60));
}

/** The style line, unless the chat already holds the same one. */
export function styleOnce(session: Session, line: string): string | null {
  return line && line !== lastNoted(session, (noted) => noted.includes(STYLE_MARK)) ? line : null;
}

/** The shared folders, when they are not what the chat last heard of them. */
export function foldersOnce(session: Session, grants: FolderGrant[]): string | null {
  const noted = lastNoted(session, (line) => line.startsWith(FOLDERS_START));
  const line = grants.length > 0 ? foldersLine(grants, 'look in') : noted && NO_FOLDERS_LINE;
  return line && line !== noted ? line : null;
}

/** The newest line of its kind in the chat's runtime notes. */
function lastNoted(session: Session, isWanted: (line: string) => boolean): string | undefined {
  for (const entry of session.transcript.toReversed()) {
    const line = entry.role === 'note' ? entry.text.split('\n').find(isWanted) : undefined;
    if (line) return line;
  }
  return undefined;
}

function whereItThinks({ router }: RuntimeContext): RuntimeNote['brain'] {
  if (router.brain.id === 'vorls') return 'cloud';
  return router.brain.onThisDevice ? 'device' : null;
}

function knowsCall(session: Session, greeting: string): boolean {
  return session.transcript.some(
    (entry) => entry.role === 'note' && entry.text.includes(`${CALL_OPENING} "${greeting}"`),
  );
}

function connectGuidance(
  context: RuntimeContext,
  session: Session,
  vorlId: string,
  messages: Message[],
): string | null {
  const said = session.transcript.flatMap((entry) =>
    entry.role === 'user' || entry.role === 'assistant' ? [entry.text] : [],
  );
  return connectNote({
    ownerTexts: messages.map(ownerText),
    recent: said.slice(-6),
    whatsapp: context.whatsappOnDemand.factsFor(vorlId),
    emailConnected: context.mail.accounts.has(vorlId),
    emailReadable: context.mail.accounts.canRead(vorlId),
    canSignIn: context.websiteAccounts.canSignIn(),
    webmail: context.signIns.webmail(vorlId).map(({ name, url }) => `${name} (${new URL(url).host})`),
  });
}
