// What the API answers about brains and the settings that all vorls share.

import type { Effect } from '../core/foundation/vocabulary/effects.ts';
import type { UsageSummaryRow } from '../core/foundation/vocabulary/records.ts';
import type { CloudState } from '../core/models/cloud/cloud-setup.ts';
import type { ComputerInfo } from '../core/models/local/computer-info.ts';
import type { ModelChoice, ProcessorShare } from '../core/models/local/local-models.ts';
import type { PullProgress } from '../core/models/local/ollama-download.ts';
import type { ProviderHealth, ReplySpeed } from '../core/models/model.ts';
import type { BudgetView } from '../core/models/router.ts';

export type { BudgetView, PullProgress };

export interface StatusView {
  model: {
    provider: string;
    model: string;
    boostModel: string | null;
    /** The health of whichever brain answers chats. */
    local: ProviderHealth;
    boost: ProviderHealth | null;
  };
  claude: { source: CloudState['source']; canAdd: boolean };
  cloud: CloudView;
  budget: BudgetView;
  /** Of the last 30 days. */
  usage: UsageSummaryRow[];
  browser: { available: boolean };
  web: WebSettingsView;
}

export interface WebSettingsView {
  search: boolean;
  engines: string[];
}

export interface VorlsSettingsView {
  /** Whether vorls may write to each other. */
  talk: boolean;
  others: number;
}

export interface ToolView {
  name: string;
  app: string;
  effect: Effect | 'dynamic';
  description: string;
}

export type CloudView = ({ available: false } & Partial<Record<keyof CloudState, never>>) | AvailableCloud;

export interface AvailableCloud extends CloudState {
  available: true;
  /** A guardian manages this device. */
  managed: boolean;
  /** This device has no other brain. */
  required?: boolean;
  /** Those of the own key, when asked for. */
  models?: string[];
}

/** The local brain; not `managed` where the app has no say in it. */
export type SetupView = { managed: false } | ManagedSetup;

export interface ManagedSetup {
  managed: true;
  ollama: { running: boolean; version: string | null };
  model: string;
  ready: boolean;
  installed: string[];
  computer: ComputerInfo;
  recommended: string;
  /** Smallest first. */
  choices: BrainChoice[];
  /** The current one, or the last. */
  download: PullProgress | null;
  processor: ProcessorShare | null;
  shortMode: boolean;
  /** Oldest first. */
  speed: ReplySpeed[];
}

export interface BrainChoice extends ModelChoice {
  fits: boolean;
  needsNewerOllama: boolean;
}
