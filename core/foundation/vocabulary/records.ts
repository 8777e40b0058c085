// The records that the Store keeps and everything else passes around. Types only.

import type { ActivityData, ActivityType } from './activity.ts';
import type { ApprovalStatus } from './cards/approval-card.ts';
import type { Effect, Level } from './effects.ts';
import type { GroupReplyMode } from './group-names.ts';
import type { Look } from './look.ts';
import type { DataOfKind, DataRead, MessageKind } from './message-kinds.ts';
import type { WrittenNoteKind } from './note-kinds.ts';
import type { TaskOrigin, TaskStatus } from './project-statuses.ts';
import type { Stored } from './stored.ts';

export type JsonObject = Record<string, unknown>;

/** Each is missing until the owner changes it. */
export interface OwnerPrefs {
  /** Whether their vorls may talk with each other. */
  relays?: boolean;
  play?: boolean;
}

export interface Owner {
  id: string;
  handle: string;
  displayName: string;
  timezone: string;
  country: string | null;
  currency: string | null;
  locale: string | null;
  prefs: OwnerPrefs;
  createdAt: string;
}

export interface QuietHours {
  /** "HH:MM" */
  start: string;
  end: string;
}

export interface ProactiveSettings {
  enabled: boolean;
  intervalMinutes: number;
  quietHours: QuietHours | null;
  checkIns?: boolean;
}

export type VorlStatus = 'active' | 'paused';

export interface Vorl {
  id: string;
  ownerId: string;
  name: string;
  handle: string;
  look: Look;
  tone: string;
  instructions: string;
  responsibilities: string[];
  bio: string;
  status: VorlStatus;
  proactive: ProactiveSettings;
  boost: boolean;
  voice: string;
  createdAt: string;
  updatedAt: string;
}

export type MessageRole = 'owner' | 'vorl';

interface MessageOf<Kind extends MessageKind> {
  id: string;
  /** The vorl's id, or the group's for a message of a group chat. */
  vorlId: string;
  role: MessageRole;
  kind: Kind;
  text: string;
  data: DataRead<Kind>;
  channel: string;
  taskId: string | null;
  createdAt: string;
  /** The vorl that wrote it; only in group chats. */
  authorId?: string;
}

/** Of one kind, as in `Message<'mail'>`, or of any: then its `kind` tells what `data` can hold. */
export type Message<Kind extends MessageKind = MessageKind> = { [Each in Kind]: MessageOf<Each> }[Kind];

export type SessionKind = 'conversation' | 'task' | 'group';
export type SessionMode = 'active' | 'background';

export interface Task {
  id: string;
  vorlId: string;
  parentId: string | null;
  title: string;
  goal: string;
  origin: TaskOrigin;
  originRef: string | null;
  ownerRequest: string | null;
  mode: SessionMode;
  status: TaskStatus;
  waiting: { calls: ToolCall[] } | null;
  result: string | null;
  error: string | null;
  steps: number;
  denials: number;
  createdAt: string;
  startedAt: string | null;
  updatedAt: string;
  completedAt: string | null;
}

export interface DocumentSource {
  url: string;
  title: string;
}

export interface Document {
  id: string;
  vorlId: string;
  taskId: string | null;
  title: string;
  summary: string;
  body: string;
  sources: DocumentSource[];
  createdAt: string;
  updatedAt: string;
}

/** A document as lists show it, without its body. */
export interface DocumentItem {
  id: string;
  vorlId: string;
  taskId: string | null;
  title: string;
  summary: string;
  words: number;
  createdAt: string;
  updatedAt: string;
}

export interface Activity {
  id: string;
  vorlId: string;
  taskId: string | null;
  type: ActivityType;
  summary: string;
  data: Stored<ActivityData>;
  createdAt: string;
}

export interface Approval {
  id: string;
  vorlId: string;
  taskId: string;
  callId: string;
  tool: string;
  app: string;
  effect: Effect;
  kind: 'ask' | 'handoff';
  summary: string;
  details: string;
  reason: string;
  source: string;
  status: ApprovalStatus;
  note: string | null;
  createdAt: string;
  decidedAt: string | null;
}

export interface RuleMatch {
  to: string[];
  /** Set when it holds for the runs of one routine alone. */
  routineId?: string;
}

export interface Rule {
  id: string;
  vorlId: string;
  effect: Effect | null;
  app: string | null;
  tool: string | null;
  level: Level;
  note: string;
  createdAt: string;
  match: RuleMatch | null;
}

export type Schedule = { kind: 'once'; at: string } | { kind: 'cron'; expr: string };

/** `completed` after its last run. */
export type RoutineStatus = 'active' | 'paused' | 'completed';

export interface Routine {
  id: string;
  vorlId: string;
  title: string;
  instructions: string;
  ownerRequest: string | null;
  schedule: Schedule;
  timezone: string;
  status: RoutineStatus;
  notify: boolean;
  nextRunAt: string | null;
  lastRunAt: string | null;
  createdAt: string;
}

export interface Trigger {
  id: string;
  vorlId: string;
  title: string;
  instructions: string;
  /** Sealed text as the Store keeps it. */
  secret: string;
  status: string;
  lastFiredAt: string | null;
  createdAt: string;
}

export interface Note {
  id: string;
  vorlId: string;
  kind: WrittenNoteKind | 'lesson';
  content: string;
  source: 'owner' | 'vorl' | 'feedback';
  createdAt: string;
  updatedAt: string;
}

export interface Feedback {
  id: string;
  vorlId: string;
  messageId: string | null;
  taskId: string | null;
  rating: 1 | -1;
  comment: string;
  processed: boolean;
  createdAt: string;
}

/** A saved secret as stored; only the Vault handles it. */
export interface SecretRecord {
  id: string;
  vorlId: string;
  name: string;
  kind: string;
  origin: string | null;
  username: string | null;
  ciphertext: string;
  createdAt: string;
}

/** One MCP server of an app. */
export type ServerSpec =
  | { type: 'http'; url: string; headers: Record<string, string> }
  | { type: 'stdio'; command: string; args: string[]; env: Record<string, string>; cwd: string | null };

export interface Skill {
  name: string;
  description: string;
  /** Absolute path of its SKILL.md; "" for a playbook. */
  path: string;
  content?: string;
}

export interface Plugin {
  id: string;
  vorlId: string;
  name: string;
  title: string;
  description: string;
  source: string;
  root: string | null;
  servers: Record<string, ServerSpec>;
  skills: Skill[];
  effects: Record<string, Effect>;
  enabled: boolean;
  createdAt: string;
}

export type FolderAccess = 'read' | 'readwrite';

export interface FolderGrant {
  id: string;
  vorlId: string;
  path: string;
  label: string;
  access: FolderAccess;
  createdAt: string;
}

export interface GroupMember {
  vorlId: string;
  position: number;
  joinedAt: string;
}

export interface Group {
  id: string;
  ownerId: string;
  name: string;
  replyMode: GroupReplyMode;
  members: GroupMember[];
  createdAt: string;
  updatedAt: string;
}

export interface UsageRow {
  id: string;
  vorlId: string | null;
  taskId: string | null;
  job: string;
  provider: string;
  model: string;
  inputTokens: number;
  outputTokens: number;
  costUsd: number;
  createdAt: string;
}

export interface UsageSummaryRow {
  provider: string;
  model: string;
  calls: number;
  inputTokens: number;
  outputTokens: number;
  costUsd: number;
}

/** What a brain is told of one tool. */
export interface ToolSpec {
  name: string;
  description: string;
  inputSchema: JsonObject;
}

/** A tool call as the brain made it. */
export interface ModelToolCall {
  id: string;
  name: string;
  input: JsonObject;
  /** The start of arguments that were no valid JSON; `input` is then empty. */
  parseError?: string;
}

export interface ToolCallResult {
  callId: string;
  name: string;
  content: string;
  isError: boolean;
}

export interface TranscriptImage {
  id: string;
  mime: string;
  /** Base64; added just before a call to a brain that can see, never stored. */
  data?: string;
}

export interface AssistantEntry {
  role: 'assistant';
  text: string;
  toolCalls: ModelToolCall[];
  /** The provider's own form of the reply, replayed only to the same provider. */
  native?: { provider: string; model: string; data: unknown };
}

export interface UserEntry {
  role: 'user';
  text: string;
  images?: TranscriptImage[];
  /** The owner's message that it is, in a vorl's own chat. */
  messageId?: string;
  /** Set when another vorl of the group said it; its name opens the text. */
  fromVorl?: true;
}

export type TranscriptEntry =
  | UserEntry
  | { role: 'note'; text: string }
  | AssistantEntry
  | { role: 'tool_results'; results: ToolCallResult[] };

export interface SessionRecord {
  id: string;
  vorlId: string;
  taskId: string | null;
  kind: SessionKind;
  system: string;
  tools: ToolSpec[];
  epoch: number;
  createdAt: string;
  /** Up to which message a chat has been read. */
  seenTo: string | null;
  /** Only in sessions of kind `group`. */
  groupId?: string;
}

/** A tool call as a project keeps it while it waits. */
export interface ToolCall {
  id: string;
  name: string;
  input: JsonObject;
  state: 'pending' | 'done';
  wait: 'approval' | 'answer' | 'timer' | 'tasks' | null;
  approvalId: string | null;
  questionId: string | null;
  wakeAt: string | null;
  taskIds: string[] | null;
  result: { content: string; isError: boolean } | null;
}

export interface NewMessage<Kind extends MessageKind = 'text'> {
  /** For a message that two devices may both write. */
  id?: string;
  vorlId: string;
  text: string;
  role?: MessageRole;
  /** Without one it is plain words. */
  kind?: Kind;
  data?: DataOfKind[Kind];
  channel?: string;
  taskId?: string | null;
  authorId?: string;
}
