// What the runtime and its engines ask of the services in other rooms. Types only.

import type { Effect, Level } from '../foundation/vocabulary/effects.ts';
import type { Look } from '../foundation/vocabulary/look.ts';
import type {
  Approval,
  Feedback,
  Group,
  JsonObject,
  Message,
  MessageKind,
  MessageRole,
  QuietHours,
  Skill,
  Task,
  Vorl,
} from '../foundation/vocabulary/records.ts';

export type FamilySwitch = 'web' | 'play' | 'shop' | 'checkIns';

export interface GuardianRule {
  effect: Effect;
  level: Level;
  by: string;
}

export interface FamilyLimits {
  managed: boolean;
  guardianName: string | null;
  /** Null when there is no limit. */
  vorlsLeft: number | null;
  maxVorls: number | null;
  allows: Record<FamilySwitch, boolean>;
  rules: GuardianRule[];
  quietHours: QuietHours | null;
}

export interface Family {
  allows(what: FamilySwitch): boolean;
  rules(): GuardianRule[];
  safetyNote(short: boolean): string | null;
  quietNow(): boolean;
  limits(vorlCount: number): FamilyLimits;
  /** Lets the parent who set a reminder know that it was ticked off. */
  reminderDone(reminderId: string): void;
}

export interface Play {
  onOwnerMessage(message: Message): void;
  onVorlCreated(vorl: Vorl): void;
  onTaskCompleted(task: Task): void;
}

export interface Shop {
  canWear(look: Look, worn?: Vorl): { ok: true } | { ok: false; names: string[] };
}

/** Listens to what the owner says and how work ends, to learn from it. */
export interface Learned {
  ownerSaid(message: Message): void;
  taskFinished(task: Task): void;
  approvalDecided(approval: Approval): void;
  feedbackGiven(feedback: Feedback): void;
  /** Takes up what it offered on a card; answers what changes on the card. */
  accept(card: Message): JsonObject;
  dismiss(card: Message): void;
}

/** The owner's account, which keeps their devices in step. */
export interface Account {
  signedIn(): boolean;
}

export interface Relationship {
  due(): { vorl: Vorl; awayMs: number } | null;
  brief(awayMs: number, short: boolean): string;
  couldntCheckIn(): void;
}

/** The last thing said in a chat, in one line. */
export interface LastWords {
  role: MessageRole;
  kind: MessageKind;
  text: string;
  at: string;
}

/** A group's row in the list of chats. */
export interface GroupSummary {
  group: Group;
  members: Vorl[];
  /** `by` is the id of the vorl that wrote it. */
  last: (LastWords & { by: string | null }) | null;
  unread: number;
  thinking: boolean;
}

/** Chats of several vorls with their owner. */
export interface Groups {
  summaries(ownerId: string): GroupSummary[];
  summary(groupId: string): GroupSummary | null;
  create(ownerId: string, vorlIds: string[], name?: string): Group;
  update(groupId: string, name?: string, replyMode?: string): Group;
  delete(groupId: string): Promise<void>;
  addMember(groupId: string, vorlId: string): Group;
  removeMember(groupId: string, vorlId: string): Group;
  markRead(groupId: string): GroupSummary;
  send(groupId: string, text: string, replyTo: string | null): Message;
  /** Answers what the owner wrote before Kelvo was closed. */
  recover(): void;
  compactionDue(groupId: string, vorlId: string): boolean;
  compact(groupId: string, vorlId: string, signal: AbortSignal): Promise<'written' | 'cut' | false>;
}

/** A vorl's own computer: a workspace folder, or a container. */
export interface Computer {
  readonly kind: 'local' | 'docker';
  readonly root: string;
  exec(command: string, options: CommandOptions): Promise<CommandOutcome>;
  readFile(path: string): Promise<string>;
  writeFile(path: string, text: string): Promise<{ path: string; bytes: number }>;
  listFiles(path: string, depth: number): Promise<WorkspaceEntry[]>;
  reset(): Promise<void>;
}

export interface CommandOptions {
  timeoutMs: number;
  signal?: AbortSignal;
  reach?: Reach;
}

/** What a command gets besides its workspace, as far as the system can tell: nothing, the network too, or everything. */
export type Reach = 'workspace' | 'network' | 'computer';

export interface CommandOutcome {
  /** Null when the process gave none. */
  exitCode: number | null;
  stdout: string;
  stderr: string;
  timedOut: boolean;
}

export interface WorkspaceEntry {
  path: string;
  type: 'dir' | 'file';
  size: number;
}

export interface SearchResult {
  title: string;
  url: string;
  snippet: string;
}

/** The owner's files sent with messages; only where the device keeps any. */
export interface Attachments {
  claim(vorlId: string, ids: string[]): Attachment[];
  link(ids: string[], messageId: string): void;
  ofVorl(vorlId: string, id: string): Attachment | null;
  add(vorlId: string, file: NewAttachment): Promise<Attachment>;
  remove(attachment: Attachment): Promise<void>;
  /** The picture as a brain may be shown it, or null. */
  picture(attachment: Attachment): Promise<{ mime: string; data: string } | null>;
  removeForVorl(vorlId: string): Promise<void>;
}

export interface NewAttachment {
  name: string;
  bytes: Uint8Array;
  source: 'owner' | 'vorl';
  /** The most bytes that it may have, where that is less than usual. */
  limit?: number;
}

export interface Attachment {
  id: string;
  vorlId: string;
  messageId: string | null;
  name: string;
  type: string;
  bytes: number;
  source: string;
  createdAt: string;
}

/** The apps whose tools a vorl's projects can use, and the skills they can load. */
export interface AppCatalog {
  apps: { title: string; description: string }[];
  skills: Skill[];
}
