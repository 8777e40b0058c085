import { newId } from '../../foundation/identifiers.ts';
import { truncateMiddle } from '../../foundation/text/text.ts';
import type {
  ModelToolCall,
  SessionKind,
  SessionRecord,
  ToolCall,
  ToolCallResult,
  TranscriptEntry,
} from '../../foundation/vocabulary/records.ts';
import type { TurnResult } from '../../models/model.ts';
import type { RouteOptions } from '../../models/router.ts';
import type { RuntimeContext } from '../context.ts';
import { type ChatMemory, memoryBriefOf, WORK_SUMMARY_HEADING } from '../memory/memory-brief.ts';
import { entrySize, inShort, transcriptSize } from './shortening.ts';

/** What a brain is told before the transcript. */
export type Frame = Pick<SessionRecord, 'system' | 'tools'>;

type SessionContext = Pick<RuntimeContext, 'store' | 'clock' | 'router'>;

export interface NewSession extends Frame {
  vorlId: string;
  taskId: string | null;
  kind: SessionKind;
  groupId?: string;
}

const SUMMARY_PROMPT =
  "You compress an agent's working transcript into a faithful summary so the work can continue in a fresh context. " +
  "Keep: the goal, the person's own words, decisions made, what was done (with results, file paths, ids, numbers), " +
  'what failed, open questions, and the next steps. Drop pleasantries and redundant tool output. Write compact plain ' +
  'text, under 350 words: a summary that takes long to write costs the project more time than it saves.';

/**
 * What a brain sees of one chat, project or group seat. When it grows too long it starts a new epoch with a
 * summary of the old one; the old entries stay stored.
 */
export class Session {
  readonly #context: SessionContext;
  #record: SessionRecord;
  #transcript: TranscriptEntry[];

  constructor(context: SessionContext, record: SessionRecord, transcript: TranscriptEntry[]) {
    this.#context = context;
    this.#record = record;
    this.#transcript = transcript;
  }

  static create(context: SessionContext, { groupId, ...session }: NewSession): Session {
    const record: SessionRecord = {
      id: newId('ses'),
      ...session,
      epoch: 0,
      createdAt: context.clock.now().toISOString(),
      seenTo: null,
      ...(groupId && { groupId }),
    };
    context.store.insertSession(record);
    return new Session(context, record, []);
  }

  static load(context: SessionContext, record: SessionRecord): Session {
    return new Session(context, record, context.store.getTranscript(record.id, record.epoch));
  }

  get record(): SessionRecord {
    return this.#record;
  }

  /** A new list after every change, so that a call to a brain keeps the one it was given. */
  get transcript(): TranscriptEntry[] {
    return this.#transcript;
  }

  get last(): TranscriptEntry | undefined {
    return this.#transcript.at(-1);
  }

  append(...entries: TranscriptEntry[]): void {
    if (entries.length === 0) return;
    const { store, clock } = this.#context;
    store.appendTranscript(this.#record.id, this.#record.epoch, entries, clock.now().toISOString());
    this.#transcript = [...this.#transcript, ...entries];
  }

  /** Takes in the reply that ends a turn. Calls in it will never run, and are answered so. */
  appendLastReply({ message, toolCalls }: TurnResult): void {
    const notRun = failedResultsOf(toolCalls, 'Not executed (the reply was cut off or declined).');
    this.append(message, ...(toolCalls.length > 0 ? [notRun] : []));
  }

  /** False while tool calls wait for their results. */
  atBoundary(): boolean {
    return this.last?.role !== 'assistant' || this.last.toolCalls.length === 0;
  }

  size(): number {
    return this.#record.system.length + this.chatSize();
  }

  chatSize(): number {
    return transcriptSize(this.#transcript);
  }

  /**
   * The newest entries of about `room` characters, from a user entry on, and what is older. A memory brief is always
   * cut, and runtime notes are not kept. What is kept stays word for word, unless nothing would be kept then.
   */
  split(room: number): { cut: TranscriptEntry[]; kept: TranscriptEntry[] } {
    const whole = this.#transcript;
    const shortResults = whole.map((entry) => (entry.role === 'tool_results' ? inShort(entry, room) : entry));
    const allShort = whole.map((entry) => inShort(entry, room));
    for (const entries of [whole, shortResults, allShort]) {
      const start = startOfNewest(entries, room, this.memory() ? 1 : 0);
      const kept = withRepliesJoined(entries.slice(start).filter(({ role }) => role !== 'note'));
      if (kept.length > 0) return { cut: whole.slice(0, start), kept };
    }
    return { cut: whole, kept: [] };
  }

  reframe(frame: Frame): void {
    const record = { ...this.#record, ...frame };
    this.#context.store.updateSessionFrame(record);
    this.#record = record;
  }

  /** Starts a new epoch with a first text about the old one. */
  restartChat(frame: Frame, text: string, kept: TranscriptEntry[]): void {
    const { store, clock } = this.#context;
    const record = { ...this.#record, ...frame, epoch: this.#record.epoch + 1 };
    const entries: TranscriptEntry[] = [{ role: 'user', text }, ...kept];
    store.transaction(() => {
      store.updateSessionFrame(record);
      store.appendTranscript(record.id, record.epoch, entries, clock.now().toISOString());
    });
    this.#record = record;
    this.#transcript = entries;
  }

  /** Replaces the transcript by a summary that a brain writes. An abort leaves the session as it was. */
  async compact(frame: Frame, intro: string, route: RouteOptions, signal?: AbortSignal): Promise<void> {
    const summary = await this.#summary(route, signal);
    if (signal?.aborted) throw new Error('Compaction aborted.');
    this.restartChat(frame, `${intro}\n\n${WORK_SUMMARY_HEADING}\n${summary}`, []);
  }

  /** What the first entry says of the time before it. */
  memory(): ChatMemory | null {
    // Before that, anybody may have written it.
    return this.#record.epoch > 0 ? memoryBriefOf(this.#transcript[0]) : null;
  }

  /** Remembers up to which message the visible chat was taken in. */
  markSeen(cursor: string): void {
    this.#context.store.setSessionSeen(this.#record.id, cursor);
    this.#record = { ...this.#record, seenTo: cursor };
  }

  async #summary(route: RouteOptions, signal?: AbortSignal): Promise<string> {
    const text = this.#transcript.map(writtenOut).join('\n\n');
    const transcript: TranscriptEntry[] = [{ role: 'user', text: truncateMiddle(text, 200_000) }];
    let summary = '';
    try {
      const reply = await this.#context.router.run(
        'summarize',
        { system: SUMMARY_PROMPT, tools: [], transcript, effort: 'low', maxOutputTokens: 900, signal },
        route,
      );
      summary = reply.text.trim();
    } catch (error) {
      if (signal?.aborted) throw error;
    }
    return summary || truncateMiddle(text, 6000);
  }
}

/** What became of the calls, as the brain reads it. */
export function toolResultsOf(calls: ToolCall[]): ToolCallResult[] {
  return calls.map(({ id, name, result }) => ({
    callId: id,
    name,
    content: result?.content ?? '(no result)',
    isError: result?.isError ?? true,
  }));
}

/** Answers calls that never ran, or whose end nobody saw: a brain refuses to go on while one is open. */
export function failedResultsOf<Call extends Pick<ModelToolCall, 'id' | 'name'>>(
  calls: Call[],
  text: string | ((call: Call) => string),
): TranscriptEntry {
  const results = calls.map((call) => ({
    callId: call.id,
    name: call.name,
    content: typeof text === 'string' ? text : text(call),
    isError: true,
  }));
  return { role: 'tool_results', results };
}

/** The tool calls of a reply for a summary, each with at most `longest` characters of its input. */
function calledLine(calls: ModelToolCall[]): string {
  const written = calls.map(({ name, input }) => `${name} ${JSON.stringify(input)}`);
  return `[called: ${written.join('; ')}]`;
}

/** Without the notes between them, two replies would follow each other, which some brains refuse. */
function withRepliesJoined(entries: TranscriptEntry[]): TranscriptEntry[] {
  const joined: TranscriptEntry[] = [];
  for (const entry of entries) {
    const last = joined.at(-1);
    if (last?.role !== 'assistant' || last.toolCalls.length > 0 || entry.role !== 'assistant') {
      joined.push(entry);
      continue;
    }
    const text = `${last.text}\n\n${entry.text}`.trim();
    joined[joined.length - 1] = { role: 'assistant', text, toolCalls: entry.toolCalls };
  }
  return joined;
}

/** Where the newest part begins. It starts with a user entry, and may reach twice the room to find one. */
function startOfNewest(entries: TranscriptEntry[], room: number, first: number): number {
  let start = entries.length;
  let size = 0;
  for (const [at, entry] of [...entries.entries()].slice(first).reverse()) {
    if (entry.role !== 'note') size += entrySize(entry);
    if (size > room && (start < entries.length || size > 2 * room)) break;
    if (entry.role === 'user') start = at;
  }
  return start;
}

function writtenOut(entry: TranscriptEntry): string {
  switch (entry.role) {
    case 'user':
      return linesBy('THEM', entry.text);
    case 'note':
      return linesBy('RUNTIME NOTE', entry.text);
    case 'assistant':
      return [linesBy('VORL', entry.text), entry.toolCalls.length > 0 && calledLine(entry.toolCalls)]
        .filter(Boolean)
        .join('\n');
    case 'tool_results':
      return entry.results
        .map(({ name, content, isError }) =>
          linesBy(`RESULT ${name}${isError ? ' (error)' : ''}`, truncateMiddle(content, 2000)),
        )
        .join('\n');
  }
}

/** With who says it before each line: nobody can go on as somebody else. */
export const linesBy = (who: string, text: string): string => text.replace(/^(?=.)/gm, `${who}: `);
