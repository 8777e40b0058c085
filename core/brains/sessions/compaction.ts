// A chat goes on for good, but a brain reads only so much of it. Before a turn the older part is cut to short lines at
// once; while the owner is away the memory keeper writes it up properly.

import type { Message, TranscriptEntry, Vorl } from '../../foundation/vocabulary/records.ts';
import { OUTCOME_UNKNOWN } from '../../tools/call-records.ts';
import { withoutQuotes } from '../../tools/policy/requests.ts';
import type { ToolName } from '../../tools/tool-names.ts';
import { ownChatView } from '../chat/chat-entries.ts';
import { conversationFrame, withQuestionsLast } from '../chat/chat-frame.ts';
import type { RuntimeContext } from '../context.ts';
import { chatLessons } from '../memory/lessons.ts';
import {
  asSeen,
  type ChatMemory,
  cutAtSentence,
  cutBrief,
  isCutBrief,
  isMemoryBrief,
  memoryBrief,
  ownersPart,
  settled,
} from '../memory/memory-brief.ts';
import { askMemoryKeeper, memoryKeeperPrompt } from '../memory/memory-keeper.ts';
import { STARTED_WORK_TOOLS } from '../replies/telling-tools.ts';
import { briefLimits, type ChatLimits, chatLimits, cutBriefRoom, turnReserve } from './chat-limits.ts';
import { type Frame, failedResultsOf, linesBy, Session } from './session.ts';
import { transcriptSize } from './shortening.ts';
import { takeIn, unreadOf, type VisibleChat } from './unread.ts';

/** What is kept short in the same way: a vorl's own chat, and a group's as one member remembers it. */
export interface KeptChat {
  vorl: Vorl;
  session: Session;
  frame: Frame;
  /** Opens the text about the part that was left out. */
  intro: string;
  /** More for the memory keeper to know. */
  keeperNote?: string;
}

/** What the vorl noted about its owner's tastes, and what it learned. */
export function savedNotesBlock({ store, shortMode }: RuntimeContext, vorl: Vorl): string {
  const [count, room] = shortMode.short ? [6, 600] : [15, 1800];
  const notes = store.listNotes(vorl.id, 'preference', count);
  const lines = notes.map(({ id, content }) => `- ${content} [${id}]`).join('\n');
  const lessons = chatLessons(store, vorl.id, shortMode.short);
  const left = lessons ? room - lessons.length - 2 : room;
  return [cutAtSentence(lines, left), lessons].filter(Boolean).join('\n\n');
}

/** The vorl's chat as its brain will read it, with all that came into it since, and what it is to answer. */
export async function openConversation(
  context: RuntimeContext,
  vorl: Vorl,
  answering: Message[] = [],
): Promise<Session> {
  return openWithFrame(context, vorl, await conversationFrame(context, vorl), answering);
}

/** Without a pause, so that nothing else can write to the chat in between. */
function openWithFrame(
  context: RuntimeContext,
  vorl: Vorl,
  frame: Frame,
  answering: Message[] = [],
): Session {
  const { store } = context;
  return store.transaction(() => {
    const record = store.getConversationSession(vorl.id);
    const session = record
      ? Session.load(context, record)
      : Session.create(context, { vorlId: vorl.id, taskId: null, kind: 'conversation', ...frame });
    catchUp(context, ownChat(vorl, session, frame), ownChatView(context, vorl), answering);
    return session;
  });
}

/** Tells the brain what it hasn't read of its chat, and makes room for that. */
export function catchUp(
  context: RuntimeContext,
  chat: KeptChat,
  view: VisibleChat,
  answering: Message[],
): void {
  const room = chatLimits(context, chat.frame).keep;
  const unread = unreadOf(context, chat.session, view, { answering, room });
  makeRoom(context, chat, transcriptSize(unread.entries));
  takeIn(chat.session, unread);
}

function ownChat(vorl: Vorl, session: Session, frame: Frame): KeptChat {
  return { vorl, session, frame, intro: 'This is a continuation of your conversation with them.' };
}

/** Readies a chat for a turn that adds `extra` characters: cuts it where it would grow too long. */
function makeRoom(context: RuntimeContext, chat: KeptChat, extra: number): void {
  const { session, frame } = chat;
  answerOpenCalls(session);
  const limits = chatLimits(context, frame);
  const isTooLong = session.chatSize() + extra + turnReserve(limits) > limits.trimAt;
  if (isTooLong && cutChat(context, chat, limits)) return;
  if (!isSameFrame(session.record, frame)) session.reframe(frame);
}

/** Kelvo was closed while tools ran: a brain refuses to go on before their calls are answered. */
function answerOpenCalls(session: Session): void {
  const { last } = session;
  if (last?.role !== 'assistant' || session.atBoundary()) return;
  session.append(
    failedResultsOf(last.toolCalls, ({ name }) =>
      STARTED_WORK_TOOLS.has(name) || name === ('whatsapp_send' satisfies ToolName)
        ? OUTCOME_UNKNOWN
        : 'Not executed (the app was closed).',
    ),
  );
}

function cutChat(context: RuntimeContext, chat: KeptChat, { keep }: ChatLimits): boolean {
  const { session, frame } = chat;
  const { cut, kept } = session.split(keep);
  if (cut.length === 0) return false;
  const memory = cutBrief(session.memory(), cut, cutBriefRoom(keep));
  session.restartChat(frame, continuationBrief(context, chat, memory), kept);
  return true;
}

function isSameFrame(a: Frame, b: Frame): boolean {
  return a.system === b.system && JSON.stringify(a.tools) === JSON.stringify(b.tools);
}

function continuationBrief(context: RuntimeContext, { intro, vorl }: KeptChat, memory: ChatMemory): string {
  return memoryBrief(intro, memory, savedNotesBlock(context, vorl));
}

/** Looks after a vorl's own chat while its owner is away. */
export async function compactChat(
  context: RuntimeContext,
  vorlId: string,
  signal: AbortSignal,
): Promise<CompactionOutcome> {
  const vorl = context.store.getVorl(vorlId);
  const record = context.store.getConversationSession(vorlId);
  if (!vorl || !record) return false;
  const frame = await conversationFrame(context, vorl);
  const session = Session.load(context, record);
  // What is about to be written up could no longer be told from what the brain hasn't read.
  if (session.atBoundary()) {
    const room = chatLimits(context, frame).keep;
    takeIn(session, unreadOf(context, session, ownChatView(context, vorl), { answering: [], room }));
  }
  return compactKeptChat(context, ownChat(vorl, session, frame), signal);
}

/** False when there was nothing to do; `cut` when the memory keeper couldn't be asked and short lines had to do. */
export type CompactionOutcome = 'written' | 'cut' | false;

/** Writes up the older part of a chat that has grown long. */
export async function compactKeptChat(
  context: RuntimeContext,
  chat: KeptChat,
  signal: AbortSignal,
): Promise<CompactionOutcome> {
  const { session, frame } = chat;
  if (!isCompactionDue(context, session, frame)) return false;
  const { keep } = chatLimits(context, frame);
  const { cut, kept } = session.split(keep);
  // A chat can't get shorter than its newest part and what is already written up.
  if (cut.every(isMemoryBrief) && !isCutBrief(session.memory())) return false;

  const inShort = cutBrief(session.memory(), cut, cutBriefRoom(keep));
  const written = await writeUp(context, chat, cut, signal);
  if (signal.aborted) throw new Error('Compaction aborted.');
  const memory = written === 'nothing' ? settled(inShort) : (written ?? inShort);
  session.restartChat(frame, continuationBrief(context, chat, memory), kept);
  return written ? 'written' : 'cut';
}

export function isCompactionDue(context: RuntimeContext, session: Session, frame: Frame): boolean {
  const isLong = session.chatSize() > chatLimits(context, frame).compactAt;
  return session.atBoundary() && (isLong || isCutBrief(session.memory()));
}

/** Null when the memory keeper fails; one that answered `nothing` of use won't know better the next time. */
async function writeUp(
  context: RuntimeContext,
  { vorl, session, keeperNote }: KeptChat,
  cut: TranscriptEntry[],
  signal: AbortSignal,
): Promise<ChatMemory | 'nothing' | null> {
  const limits = briefLimits(context);
  const request = {
    system: [memoryKeeperPrompt(limits), keeperNote].filter(Boolean).join('\n\n'),
    memory: session.memory(),
    lines: chatLines(cut, session.record.tools),
    limits,
    signal,
  };
  const { groupId } = session.record;
  try {
    const route = { vorlId: vorl.id, taskId: null, groupId };
    return (await askMemoryKeeper(context.router, request, route)) ?? 'nothing';
  } catch (error) {
    if (signal.aborted) throw error;
    return null;
  }
}

/**
 * What was said, for the memory keeper. Of calls it reads only which tools there were: nobody saw what else a brain wrote into them,
 * such as a name that it made up, and it would stay for good.
 */
function chatLines(entries: TranscriptEntry[], tools: Frame['tools']): string {
  const known = tools.map(({ name }) => name);
  return entries
    .map((entry) => linesOf(entry, known))
    .filter(Boolean)
    .join('\n\n');
}

function linesOf(entry: TranscriptEntry, known: string[]): string {
  if (entry.role === 'user') {
    if (isMemoryBrief(entry)) return '';
    const [, name = '', text = ''] = (entry.fromVorl && /^(.*?): (.*)$/s.exec(entry.text)) || [];
    return name ? linesBy(name, text) : linesBy('THEM', ownersPart(entry.text));
  }
  if (entry.role !== 'assistant') return '';
  const names = entry.toolCalls.map(({ name }) => name).filter((name) => known.includes(name));
  const calls = names.length > 0 && `[called: ${names.join(', ')}]`;
  return [linesBy('YOU', withoutQuotes(asSeen(entry.text))), calls].filter(Boolean).join('\n');
}

/** Has the brain read the chat ahead of time, so that the next reply starts at once. */
export async function warmConversation(
  context: RuntimeContext,
  vorlId: string,
  signal: AbortSignal,
  forCall = false,
): Promise<void> {
  const vorl = context.store.getVorl(vorlId);
  if (!vorl) return;
  const frame = await conversationFrame(context, vorl);
  // A conversation may have begun meanwhile, and then the chat is its own.
  if (signal.aborted || context.conversations.isThinking(vorlId)) return;
  const { record, transcript: chat } = openWithFrame(context, vorl, frame);
  const transcript = context.shortMode.short ? withQuestionsLast(chat) : chat;
  await context.router.warm(
    'conversation',
    { system: record.system, tools: record.tools, transcript, effort: 'low', signal, forCall },
    { vorlId, taskId: null },
  );
}
