// What the engines and tools know of the runtime. Types only, so that nobody imports the runtime itself.

import type { MemoryService } from '../brains/memory/memory-service.ts';
import type { NamedSource } from '../files/sources.ts';
import type { Clock } from '../foundation/clock.ts';
import type { EventBus } from '../foundation/events.ts';
import type { Logger } from '../foundation/logger.ts';
import type { RuntimeConfig } from '../foundation/runtime-config.ts';
import type { Store } from '../foundation/storage/store.ts';
import type { Vault } from '../foundation/storage/vault.ts';
import type {
  Activity,
  Document,
  JsonObject,
  Message,
  MessageKind,
  MessageRole,
  Routine,
  Rule,
  Schedule,
  SessionMode,
  Task,
  TaskOrigin,
  Vorl,
} from '../foundation/vocabulary/records.ts';
import type { Region } from '../foundation/vocabulary/region.ts';
import type { WebmailProvider } from '../foundation/vocabulary/webmail-providers.ts';
import type { ReplyTiming } from '../models/model.ts';
import type { ModelRouter } from '../models/router.ts';
import type { AutoReviewer } from '../tools/policy/reviewer.ts';
import type { ToolRegistry } from '../tools/registry.ts';
import type {
  Account,
  AppCatalog,
  Attachments,
  Computer,
  Family,
  Groups,
  Learned,
  Play,
  Relationship,
  SearchResult,
  Shop,
} from './neighbours.ts';
import type { RuntimeState } from './state.ts';
import type { Writing } from './writing.ts';

/**
 * Only the vorl and the text are required. taskId may be left out or be null, so whoever reads it
 * must treat both as no task.
 */
export interface NewMessage {
  vorlId: string;
  text: string;
  role?: MessageRole;
  kind?: MessageKind;
  data?: JsonObject;
  channel?: string;
  taskId?: string | null;
  authorId?: string;
}

/**
 * A task can have a parent, named by parentId. title, goal and origin must be given by the caller,
 * while the owner's own words may be missing.
 */
export interface NewTask {
  vorlId: string;
  title: string;
  goal: string;
  origin: TaskOrigin;
  originRef?: string | null;
  ownerRequest?: string | null;
  mode?: SessionMode;
  parentId?: string | null;
}

/**
 * ownerRequest can be null here but not left out, unlike in NewTask: whoever creates a routine has
 * to state whether the owner asked for it.
 */
export interface NewRoutine {
  vorlId: string;
  title: string;
  instructions: string;
  schedule: Schedule;
  ownerRequest: string | null;
  notify?: boolean;
  timezone?: string;
}

/**
 * Carries the whole task and not only its id. Sources may mix plain strings with named ones, so a
 * reader has to tell the two apart by type.
 */
export interface HandedIn {
  task: Task;
  title: string;
  summary: string;
  body: string;
  sources?: (NamedSource | string)[];
}

/** `dropped` when nobody was there any more. */
export type CallEnder = 'owner' | 'vorl' | 'dropped';

/** How fast a chat reply came; `thinking` tells whether deeper thinking was asked for. */
export type ReplySpeed = ReplyTiming & { thinking: boolean };

/**
 * Everything taken from Rule is optional and only level is required. It is typed as a plain
 * string, so the compiler doesn't hold callers to a fixed set of levels.
 */
export type RuleInput = Partial<Pick<Rule, 'effect' | 'app' | 'tool' | 'note'>> & {
  level: string;
  match?: { to: string[] } | null;
};

/** The operations of the runtime that tools and engines may call. */
export interface RuntimeServices {
  readonly store: Store;
  readonly clock: Clock;
  readonly config: RuntimeConfig;
  readonly memory: MemoryService;
  readonly groups: Groups;

  postMessage(input: NewMessage): Message;
  isThinking(vorlId: string): boolean;
  /**
   * The ender is one of the three in CallEnder and can be left out, as can the reason. The result
   * is a message, so the end of a call leaves something that can be shown.
   */
  endCall(vorlId: string, callId: string, endedBy?: CallEnder, why?: string): Message;

  startTask(input: NewTask): Task;
  /**
   * Null is a possible answer here and in getTask, so callers can't count on a task for an id that
   * they hold.
   */
  cancelTask(taskId: string, reason?: string): Task | null;
  getTask(taskId: string): Task | null;
  /**
   * Takes the whole task, while answerQuestion takes ids and gives back only a boolean. Check that
   * boolean before treating the answer as accepted.
   */
  askQuestion(task: Task, callId: string, question: string, options: string[]): Message;
  answerQuestion(questionId: string, answer: string, vorlId: string): boolean;
  handIn(input: HandedIn): Document;

  updateVorlProfile(vorlId: string, changes: { bio: string }): Vorl;
  computerFor(vorlId: string): Computer;
  region(): Region | null;

  addRule(vorlId: string, input: RuleInput): Rule;
  createRoutine(input: NewRoutine): Routine;
  setRoutineStatus(
    vorlId: string,
    routineId: string,
    status: 'active' | 'paused' | 'deleted',
  ): Routine | null;
  react(messageId: string, who: string, emoji: string | null): Message;

  /**
   * Gives the page as text, while fetchHtml keeps the markup and lets the caller add headers. Both
   * carry the status, so a resolved promise alone doesn't mean that the page was found.
   */
  fetchUrl(url: string, signal?: AbortSignal): Promise<FetchedText>;
  fetchHtml(
    url: string,
    signal?: AbortSignal,
    options?: { headers?: Record<string, string> },
  ): Promise<FetchedPage>;
  webSearchEnabled(): boolean;
  /**
   * Names the engine next to the results, so that a caller can tell where they came from.
   */
  searchWeb(
    query: string,
    count: number,
    signal?: AbortSignal,
    options?: { country?: string },
  ): Promise<{ results: SearchResult[]; engine: string }>;
  signInTarget(vorlId: string, url: string): Promise<SignInTarget>;

  mailAddresses(vorlId: string): string[];
  webmail(vorlId: string): WebmailProvider[];
}

export interface FetchedText {
  url: string;
  status: number;
  contentType: string;
  text: string;
}

export interface FetchedPage {
  url: string;
  status: number;
  contentType: string;
  html: string;
}

/**
 * Check ok first: the address, host, site and signedIn exist only when it is true, and the reason
 * only when it is false.
 */
export type SignInTarget =
  { ok: true; url: string; host: string; site: string; signedIn: boolean } | { ok: false; reason: string };

/** What the runtime's own services receive: all that engines have, and what only the runtime may touch. */
export interface ServiceContext extends RuntimeContext {
  /**
   * These fields are missing from RuntimeContext, so code that is typed with that one can't reach
   * them without a compile error. Moving one of them there opens it to every engine.
   */
  readonly state: RuntimeState;
  readonly writing: Writing;
  readonly play: Play;
  readonly shop: Shop;
  readonly learned: Learned;
  readonly account: Account;
  readonly relationship: Relationship;
}

/** The one object that every engine receives. */
export interface RuntimeContext {
  readonly store: Store;
  readonly bus: EventBus;
  readonly router: ModelRouter;
  readonly registry: ToolRegistry;
  readonly reviewer: AutoReviewer;
  readonly memory: MemoryService;
  readonly vault: Vault;
  readonly clock: Clock;
  readonly config: RuntimeConfig;
  readonly log: Logger;
  readonly services: RuntimeServices;
  readonly family: Family;
  /**
   * Null is a regular value here, so engines have to work without attachments.
   */
  readonly attachments: Attachments | null;
  /** `short` is true while a small local brain needs short prompts. */
  readonly brain: { readonly short: boolean };
  /**
   * Meant to be used together by work that should give way to the chat: wait for quiet, then run
   * with the signal of interruptions, which the next owner message aborts. Since an aborted signal
   * stays aborted, take a new one for each piece of work.
   */
  readonly chat: {
    /** Resolves when no conversation runs and none waits. */
    quiet(signal?: AbortSignal): Promise<void>;
    /** Aborted by the next owner message. */
    interruptions(): AbortSignal;
  };

  saveTask(task: Task): Task;
  activity(vorlId: string, taskId: string | null, type: string, summary: string, data?: JsonObject): Activity;
  postMessage(input: NewMessage): Message;
  onTaskFinished(task: Task): void;
  onTaskWaiting(task: Task): void;
  recordReply(vorlId: string, timing: ReplySpeed): void;

  catalog(vorlId: string): AppCatalog;
  canSignIn(): boolean;
  mailAddresses(vorlId: string): string[];
  mailReadable(vorlId: string): boolean;
  /**
   * Gives a text or null, so the caller can leave the note out when there is none. The time zone
   * is required, the locale isn't.
   */
  mailWaits(vorlId: string, timeZone: string, locale?: string): string | null;
  vorlsNote(vorlId: string): string | null;
  whatsappFor(vorlId: string): { on: boolean; state: string } | null;
  warmWhatsApp(vorlId: string): void;
  webmail(vorlId: string): WebmailProvider[];
}
