// What the API answers, for those who ask it. Types only; a record answered as it is stored has its type in records.ts.

import type { SlackStatus } from '../core/channels/slack/slack-channel.ts';
import type { slackManifest } from '../core/channels/slack/slack-manifest.ts';
import type { AccountDevices } from '../core/devices/account/client.ts';
import type { FamilyView } from '../core/devices/family/links/link-view.ts';
import type { CycleResult } from '../core/devices/family/relay/cycle.ts';
import type { ComputerStatus } from '../core/devices/sync/client.ts';
import type { PairedPhone } from '../core/devices/sync/host.ts';
import type { FileFacts, FolderSuggestion } from '../core/files/folders/shared-folders.ts';
import type { RuntimeEvent, TypingEvent } from '../core/foundation/events.ts';
import type { DocumentRef } from '../core/foundation/vocabulary/message-data.ts';
import type {
  Activity,
  Approval,
  Document,
  DocumentSource,
  FolderGrant,
  Message,
  Owner,
  Task,
  Vorl,
} from '../core/foundation/vocabulary/records.ts';
import type { LastWords } from '../core/runtime/groups/group-summary.ts';

export type { AppChange, AppToolView, AppView } from '../core/apps/plugin-manager.ts';
export type { SecretMeta } from '../core/foundation/storage/vault.ts';
export type { PlayView, RelationshipView, ShopView } from '../core/foundation/vocabulary/play.ts';
export type { GroupSummary, LastWords } from '../core/runtime/groups/group-summary.ts';
export type { Forgotten, LearnedView } from '../core/runtime/learning/learning.ts';
export type { Decision } from '../core/runtime/work/approvals.ts';
export type {
  OpenedWindow,
  SignedOut,
  SiteView,
  WebsiteAccountsView,
} from '../core/web/browser/sign-in/website-accounts.ts';
export type * from './brain-views.ts';

/** Any failed request. */
export interface ErrorView {
  /** A sentence for the owner. */
  error: string;
  kind?: string;
  retryAfterSeconds?: number;
}

export interface HealthView {
  ok: true;
  version: string;
}

/** The owner is null until they were welcomed. */
export interface StateView {
  owner: Owner | null;
  vorls: Vorl[];
  /** Set while those of another device are on their way here. */
  awaitsVorls?: true;
}

/** One vorl's row in the list of chats. */
export interface ChatSummary {
  vorl: Vorl;
  last: LastWords | null;
  unread: number;
  /** Questions and approvals that wait for the owner. */
  needsYou: number;
  thinking: boolean;
}

export interface VorlView {
  vorl: Vorl;
  owner: Owner | null;
  counts: { pendingApprovals: number; openTasks: number; running: number };
  thinking: boolean;
}

/** A call that has just begun. */
export interface CallView {
  call: Message<'call'>;
  greeting: Message<'text'>;
}

/** A project with all that belongs to it. */
export interface TaskView {
  task: Task;
  /** From the beginning, oldest first. */
  activity: Activity[];
  approvals: Approval[];
  /** The projects that it started to help with its own. */
  helpers: Task[];
  document: DocumentRef | null;
}

export interface DocumentView extends Document {
  sources: (DocumentSource & { site: string })[];
  /** Null when the project is gone. */
  projectTitle: string | null;
}

/** The first event of every stream; null on the stream of everything. */
export interface ReadyView {
  vorlId: string | null;
}

/** A change as the event streams tell it. */
export type EventView = Exclude<RuntimeEvent, TypingEvent> | TypingView;

/** With `replace`, which only polls bring, `delta` is the whole reply so far. */
export type TypingView = TypingEvent & { replace?: true };

export interface PollView {
  /** Ask for what comes after it next time. */
  last: number;
  /** `data` is an `EventView` as JSON text. */
  events: { id: number; type: string; data: string }[];
  /** Events were missed: read everything again. */
  reset: boolean;
}

export type DevicesView = Pick<AccountDevices, 'email' | 'devices'> & { thisDevice: string };

export type RefreshedFamilyView = FamilyView & CycleResult;

/** How far the pairing has come that this phone began. */
export interface ConnectState {
  phase: 'idle' | 'connecting' | 'done' | 'failed';
  received: number;
  error: string | null;
}

export type SyncView =
  | { role: 'computer'; name: string; listening: boolean; phones: PairedPhone[] }
  | ({ role: 'phone'; connecting: ConnectState } & ComputerStatus)
  | { role: null };

export interface FoldersView {
  folders: FolderGrant[];
  suggestions: FolderSuggestion[];
}

export type FileInfoView = Pick<FileFacts, 'absolute' | 'name' | 'bytes' | 'type'>;

/** The status is there when the server was started with Slack's tokens. */
export type SlackView = {
  configured: boolean;
  manifest: ReturnType<typeof slackManifest>;
} & Partial<SlackStatus>;
